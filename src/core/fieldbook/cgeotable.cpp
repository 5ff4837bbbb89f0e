// The point table of the surveying program C-Geo.
#include "core/coretext.h"
#include "core/fieldbook/paradoxtable.h"
#include "core/fieldbook/readers.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"

namespace {

// The reason's own message becomes part of the text, so the caller gets one error that says both
// which step failed and why.
CQvError Failure(int text, const CQvError& reason)
{
    return CQvError(qv::Format(qv::CoreText(text), reason.GetMessage())).SetErrFileAndLine();
}

REGISTERDATA_STC ToRecord(const std::vector<std::string>& row)
{
    constexpr double noHeight = 10000000; // and more stand for a missing one
    const std::string& code = row[0];
    // The height is turned into a number only for the comparison below. The record takes the text
    // itself, so its digits stay as the table has them.
    const auto height = qv::NumberIn(row[4]);
    REGISTERDATA_STC record{.kind = RegisterKind::Measured,
                            .heightSource = RegisterHeight::H,
                            .number = qv::PointNumber(row[1]),
                            .x = row[2],
                            .y = row[3]};
    // A code for which LeadingInteger gives a negative result is left out, and a longer one is cut
    // to CodeLength.
    if (qv::LeadingInteger(code) >= 0)
        record.code = code.substr(0, REGISTERDATA_STC::CodeLength);
    // 9999999 is kept, 10000000 leaves h empty, and so does a text that is no number.
    if (height && *height < noHeight)
        record.h = row[4];
    return record;
}

} // namespace

qv::Result<qv::FieldBook> qv::ReadCGeoTable(std::string_view bytes)
{
    constexpr int textCannotOpen = 1130;
    constexpr int textCannotRead = 1131;
    const Result<ParadoxTable> table = ParadoxTable::Open(bytes);
    if (table.IsError())
        return Failure(textCannotOpen, table.error);
    // The order of these names fixes the indexes in ToRecord: row[0] is the code, row[4] the
    // height. Change both together.
    const auto rows = table.value.Read({"Kod", "Numer", "X", "Y", "H"});
    if (rows.IsError())
        return Failure(textCannotRead, rows.error);
    FieldBook book;
    for (const std::vector<std::string>& row : rows.value)
        book.records.push_back(ToRecord(row));
    book.linesRead = book.records.size();
    return book;
}
