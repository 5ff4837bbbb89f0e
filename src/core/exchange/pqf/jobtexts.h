// The job texts of a job file: short tagged records with what has no place in the header.
#pragma once

#include "core/database/jobdata.h"
#include "qvcommon/files/bytereader.h"

#include <cstdint>
#include <set>
#include <string>
#include <vector>

namespace qv {

struct JobTexts
{
    std::vector<std::string> rightsLines;
    std::vector<CCityStreetsDictionary> addresses;
    std::vector<std::string> optionLines;
    std::string registerFile;
    std::string office;
    std::string configuration; // of visibility
    bool correctsStage = false;
    std::string lastDecision;
    std::string centreSystem;
    ChangedParts changedSince;
    std::set<std::string> drawingsHandedIn;
    std::set<std::string> decisions;
};

// Unknown records are passed over.
JobTexts ReadJobTexts(ByteReader& bytes, std::size_t count);

struct PackedTexts
{
    std::string bytes;
    std::uint32_t count = 0;
    // The first text that is too long for a record; empty when all fit.
    std::string tooLong;
};
// A register path that is too long is left out: the user is asked for the register instead.
PackedTexts PackJobTexts(const JobTexts& texts);

} // namespace qv
