/*
 * Drives the line readers: Read hands each line that is not blank to Take of the derived class,
 * counts the outcome, and calls End before it moves the gathered records into the book. ReadWhole
 * and ReadBefore first cut off an unfinished end. The reader's state is not reset, so each file
 * needs a new object.
 */
#include "core/fieldbook/readers.h"

#include "qvcommon/files/linereader.h"
#include "qvcommon/files/unfinishedline.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"

#include <algorithm>

qv::Result<qv::FieldBook> qv::FieldBookLines::Read(std::string_view bytes)
{
    // Transfers and old programs end with these signs.
    constexpr std::string_view nothing = " \t\x1A\x04";
    FieldBook book;
    LineReader lines(bytes);
    for (std::string_view line; lines.Next(line) && !refusal_.IsError();)
        if (!Trim(line, nothing).empty())
            ++(Take(line) || !HoldsData(line) ? book.linesRead : book.linesSkipped);
    if (refusal_.IsError())
        return refusal_;
    End();
    book.records = std::move(records_);
    return book;
}

qv::Result<qv::FieldBook> qv::FieldBookLines::ReadWhole(std::string_view bytes)
{
    return ReadBefore(bytes, UnfinishedLine(bytes));
}

qv::Result<qv::FieldBook> qv::FieldBookLines::ReadBefore(std::string_view bytes, std::string_view unfinished)
{
    // Only the length of the unfinished part is used, so it must be the very end of these bytes.
    Result<FieldBook> book = Read(bytes.substr(0, bytes.size() - unfinished.size()));
    book.value.linesSkipped += !unfinished.empty();
    return book;
}

bool qv::FieldBookLines::IsOwnPlace(const REGISTERDATA_STC& sighting, const REGISTERDATA_STC& place)
{
    // The sighting needs a distance and must have no x yet, so a second place cannot replace the
    // first.
    return sighting.kind != RegisterKind::Station && !sighting.dist.empty() && sighting.x.empty() &&
           place.dist.empty() && place.direction.empty() && HasCoordinates(place) && IsSamePoint(sighting, place);
}

bool qv::FieldBookLines::TakeOwnPlace(const REGISTERDATA_STC& place)
{
    // Only the last record is looked at: the place must follow its sighting directly.
    if (records_.empty() || !IsOwnPlace(records_.back(), place))
        return false;
    REGISTERDATA_STC& sighting = records_.back();
    sighting.x = place.x;
    sighting.y = place.y;
    sighting.h = place.h;
    sighting.recorded = true;
    return true;
}

bool qv::HoldsData(std::string_view text)
{
    return std::ranges::any_of(text, [](char c) { return c >= '0' && c <= '9'; });
}

std::string qv::PointCode(std::string_view text)
{
    return ToUpper(text.substr(0, REGISTERDATA_STC::CodeLength));
}

std::string qv::PointNumber(std::string_view text)
{
    return std::string(text.substr(0, REGISTERDATA_STC::NumberLength));
}
