#include "core/fieldbook/readers.h"

#include "qvcommon/files/linereader.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"

qv::Result<qv::FieldBook> qv::FieldBookLines::Read(std::string_view bytes)
{
    // Old programs close their files with this sign.
    constexpr std::string_view nothing = " \t\x1A";
    FieldBook book;
    LineReader lines(bytes);
    for (std::string_view line; lines.Next(line) && !refusal_.IsError();)
        if (!Trim(line, nothing).empty())
            ++(Take(line) ? book.linesRead : book.linesSkipped);
    if (refusal_.IsError())
        return refusal_;
    End();
    book.records = std::move(records_);
    return book;
}

std::string qv::PointCode(std::string_view text)
{
    return ToUpper(text.substr(0, REGISTERDATA_STC::CodeLength));
}

std::string qv::PointNumber(std::string_view text)
{
    return std::string(text.substr(0, REGISTERDATA_STC::NumberLength));
}
