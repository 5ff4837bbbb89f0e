// The head of a job file: what the job is called and bound to, and where every table of the file lies.
//
// Versions 7 to 12 share one layout of 567 bytes. Versions 3 to 6 had 243 bytes in another order and could be cut
// short; what they lack is empty.
#pragma once

#include "qvcommon/base/result.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace qv {

struct TablePlace
{
    std::uint32_t count = 0;
    std::uint32_t offset = 0;
};

struct JobHeader
{
    static constexpr int CurrentVersion = 12;
    static constexpr std::size_t Size = 567;
    static constexpr std::size_t LongestPlace = 15; // of the three cadastral texts
    static constexpr std::size_t LongestStamp = 127;

    int version = CurrentVersion;
    std::size_t length = Size; // as the file says; later versions may add to it
    std::string ucs;
    std::string scale;   // the denominator
    double viewEast = 0; // the lower left corner of the window
    double viewNorth = 0;
    double zoom = 0;
    std::string cadastralUnit;
    std::string cadastralPrecinct;
    std::string cadastralSheet;
    std::string jobIdentifier;
    std::int32_t stage = -1;
    std::int32_t state = 0;
    std::string lastExport;
    std::string lastUpdate;
    std::string lastSubmission;
    std::string printStamp;
    std::string serviceAddress;
    std::int32_t materialCode = 0;

    TablePlace names;
    TablePlace rasters;
    TablePlace objects;
    TablePlace primitives; // offset 0: behind the last object
    TablePlace blocks;
    TablePlace patterns;
    TablePlace layers;
    TablePlace jobTexts;

    // Whatever else its writer wants to say of the file. It stands behind the fields, where every reader passes over
    // it.
    std::string note;
};

Result<JobHeader> ReadJobHeader(std::string_view file);
// Fails when a text or a count is too large for its field.
Result<std::string> WriteJobHeader(const JobHeader& header);

} // namespace qv
