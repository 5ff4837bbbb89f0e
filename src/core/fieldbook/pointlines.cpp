// Coordinate lists: one point on every line, its fields separated by semicolons, tabs or blanks.
#include "core/fieldbook/readers.h"
#include "qvcommon/files/unfinishedline.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/trim.h"

#include <algorithm>

namespace {

using Fields = std::vector<std::string>;

// Without joinsRuns "a;;b" gives three fields, the middle one empty; with it, two. As start may
// equal the size, "a;" still ends with an empty field.
Fields Split(std::string_view line, char separator, bool joinsRuns)
{
    Fields fields;
    for (std::size_t start = 0; start <= line.size();) {
        // At the last field find gives npos; cut to the line's size, it lets start pass the end
        // and stops the loop.
        const std::size_t end = std::min(line.find(separator, start), line.size());
        if (end > start || !joinsRuns)
            fields.emplace_back(line.substr(start, end - start));
        start = end + 1;
    }
    return fields;
}

// One reader for all four layouts: the flags tell whether a code and a number stand before x, y
// and h.
class PointLines : public qv::FieldBookLines
{
public:
    PointLines(bool hasCode, bool hasNumber) : hasCode_(hasCode), hasNumber_(hasNumber) {}

private:
    bool Take(std::string_view line) override
    {
        Fields fields = FieldsOf(line);
        // Short lines are filled up with empty fields, so that the iterator below stays in range.
        // A missing height is thus accepted, and fields beyond the columns are ignored.
        fields.resize(std::max(fields.size(), CountColumns()));
        auto field = fields.begin();
        REGISTERDATA_STC record{.kind = RegisterKind::Measured, .heightSource = RegisterHeight::HAndUpper};
        if (hasCode_)
            record.code = qv::PointCode(*field++);
        if (hasNumber_)
            record.number = qv::PointNumber(*field++);
        record.x = NumberText(*field++);
        record.y = NumberText(*field++);
        record.h = NumberText(*field);
        // The height may be missing, but one that is there and cannot be read refuses the line.
        if (!qv::HasCoordinates(record) || (!record.h.empty() && !qv::NumberIn(record.h)))
            return false;
        records_.push_back(std::move(record));
        return true;
    }

    std::size_t CountColumns() const { return 3 + (hasCode_ ? 1 : 0) + (hasNumber_ ? 1 : 0); }

    // An empty field between two semicolons is an empty value. Tabs are also typed in rows, to line up columns: then
    // there are more of them than the list has columns.
    Fields FieldsOf(std::string_view line) const
    {
        const char separator = line.find(';') != line.npos ? ';' : line.find('\t') != line.npos ? '\t' : ' ';
        if (separator == ' ') {
            Fields fields = Split(StrTrim(line), separator, true);
            for (std::string& field : fields) // typed as a list: "501, 5701102, 6498105"
                field.resize(field.find_last_not_of(',') + 1);
            // A comma standing alone between blanks has just become empty and would shift the
            // columns.
            std::erase(fields, "");
            return fields;
        }
        std::string packed(line);
        constexpr char unbroken = '\xA0'; // spreadsheets put it between thousands
        // Done before splitting, so "5 701 102.50" becomes one number; blanks within codes and
        // point numbers vanish as well.
        std::erase_if(packed, [](char sign) { return sign == ' ' || sign == unbroken; });
        Fields fields = Split(packed, separator, false);
        // With four columns, "7", two tabs, "10", tab, "20", tab, "5" gives five fields and is
        // split again into four. With no more fields than columns, an empty one stays an empty
        // value.
        if (separator == '\t' && fields.size() > CountColumns())
            fields = Split(packed, separator, true);
        return fields;
    }

    // WithPoint gets only what is not yet a number; Take then checks its result.
    static std::string NumberText(const std::string& text) { return qv::NumberIn(text) ? text : qv::WithPoint(text); }

    bool hasCode_;
    bool hasNumber_;
};

qv::Result<qv::FieldBook> ReadPoints(PointLines lines, std::string_view bytes)
{
    // What UnfinishedPoint finds at the end is cut off and counted as a skipped line.
    return lines.ReadBefore(bytes, qv::UnfinishedPoint(bytes));
}

} // namespace

qv::Result<qv::FieldBook> qv::ReadNumberedPoints(std::string_view bytes)
{
    return ReadPoints(PointLines(false, true), bytes);
}

qv::Result<qv::FieldBook> qv::ReadPlainPoints(std::string_view bytes)
{
    return ReadPoints(PointLines(false, false), bytes);
}

qv::Result<qv::FieldBook> qv::ReadCodedNumberedPoints(std::string_view bytes)
{
    return ReadPoints(PointLines(true, true), bytes);
}

qv::Result<qv::FieldBook> qv::ReadCodedPoints(std::string_view bytes)
{
    return ReadPoints(PointLines(true, false), bytes);
}
