// Reading the field books of total stations, whatever recorder wrote them:
//
//     auto [book, error] = qv::ReadFieldBook(*format, bytes, ucs);
//
// A reader takes the bytes of the file and gives observations, in the order of the file.
#pragma once

#include "core/fieldbook/observation.h"
#include "qvcommon/base/result.h"
#include "qvcommon/ucs/qvucs.h"

#include <filesystem>
#include <span>

namespace qv {

struct FieldBook
{
    Observations records;
    // Lines that said something, and lines that could not be used. Empty ones do not count.
    std::size_t linesRead = 0;
    std::size_t linesSkipped = 0;
};

struct FieldBookFormat
{
    using Reader = Result<FieldBook> (*)(std::string_view bytes);

    int number;                   // kept in the settings
    int text;                     // the number of its name
    std::string_view extension;   // several as "txt *.gsi"
    bool isInPieces = false;      // one point may take several lines
    bool isCoordinates = false;   // points, no observations
    bool mayExchangeAxes = false; // some instruments of the kind write the easting first
    Reader read;

    const char* Name() const;
    bool IsText() const { return extension != "db"; }
};

inline constexpr int CoordinateList = 6;      // "Numer   X   Y   H"
inline constexpr int PlainCoordinateList = 7; // "X   Y   H"

// In the order in which they are offered.
std::span<const FieldBookFormat> FieldBookFormats();
// Null for a number that no format has.
const FieldBookFormat* FindFieldBookFormat(int number);

// The code of the error when the file looks like one of another format: nothing of it can be used.
inline constexpr int ErrorOtherFormat = 3;
// The system of the job tells which coordinate is the northing where a recorder leaves that open.
Result<FieldBook> ReadFieldBook(const FieldBookFormat& format, std::string_view bytes, const CQvUcs& ucs);
Result<FieldBook> LoadFieldBook(const FieldBookFormat& format, const std::filesystem::path& file, const CQvUcs& ucs);

} // namespace qv
