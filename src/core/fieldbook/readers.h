// One function for each recorder, and what they share.
#pragma once

#include "core/fieldbook/fieldbook.h"

namespace qv {

Result<FieldBook> ReadRecEM5File(std::string_view bytes);
Result<FieldBook> ReadRec500File(std::string_view bytes);
Result<FieldBook> ReadZeissR5File(std::string_view bytes);
Result<FieldBook> ReadZeissR4File(std::string_view bytes);
Result<FieldBook> ReadMGeoFile(std::string_view bytes);
Result<FieldBook> ReadGsiFile(std::string_view bytes);
Result<FieldBook> ReadGts210File(std::string_view bytes);
Result<FieldBook> ReadGts700File(std::string_view bytes);
Result<FieldBook> ReadNikon300File(std::string_view bytes);
Result<FieldBook> ReadNikon400File(std::string_view bytes);
Result<FieldBook> ReadGeodimeterFile(std::string_view bytes);
Result<FieldBook> ReadPentaxFile(std::string_view bytes);
// "Numer X Y H", "X Y H", "Kod Numer X Y H" and "Kod X Y H".
Result<FieldBook> ReadNumberedPoints(std::string_view bytes);
Result<FieldBook> ReadPlainPoints(std::string_view bytes);
Result<FieldBook> ReadCodedNumberedPoints(std::string_view bytes);
Result<FieldBook> ReadCodedPoints(std::string_view bytes);
Result<FieldBook> ReadCGeoTable(std::string_view bytes);

// A reader that takes one line after the other and keeps what holds for those that follow.
class FieldBookLines
{
public:
    virtual ~FieldBookLines() = default;

    // Line by line, without empty ones.
    Result<FieldBook> Read(std::string_view bytes);
    // For recorders whose values have no fixed width: the line in which the transfer broke off counts as skipped.
    Result<FieldBook> ReadWhole(std::string_view bytes);
    Result<FieldBook> ReadBefore(std::string_view bytes, std::string_view unfinished);

protected:
    // False for a line that cannot be used.
    virtual bool Take(std::string_view line) = 0;
    virtual void End() {}

    // Instruments write the place that they computed from a sighting behind it. False for a place of its own.
    bool TakeOwnPlace(const REGISTERDATA_STC& place);
    static bool IsOwnPlace(const REGISTERDATA_STC& sighting, const REGISTERDATA_STC& place);

    Observations records_;
    CQvError refusal_; // ends the reading
};

// Headings and remarks that a reader does not know are no loss.
bool HoldsData(std::string_view text);

// Codes are upper case; both are cut to the length that the list has for them.
std::string PointCode(std::string_view text);
std::string PointNumber(std::string_view text);

} // namespace qv
