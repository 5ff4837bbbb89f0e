// Topcon GTS-210: fields that begin with '_' and a type, one behind the other without regard to lines.
#include "core/fieldbook/readers.h"
#include "core/fieldbook/recorderunits.h"
#include "qvcommon/files/linereader.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/trim.h"
#include "qvcommon/text/valuetests.h"

#include <algorithm>

namespace {

// The digits of a measurement, at places counted from 0. What lies beyond the end of the field is absent.
class Digits
{
public:
    // Keeps only a view, so the text behind it has to outlive the object.
    explicit Digits(std::string_view data) : data_(data) {}

    std::size_t Count() const { return data_.size(); }
    // Beyond the end this gives '\0', so a unit or a meaning can be asked for without a test of
    // the size first.
    char At(std::size_t place) const { return place < data_.size() ? data_[place] : '\0'; }

    // Reads count characters from place as a whole number and leaves the decimal point and the
    // unit to RegDist2Metre. The unit stands at a place of its own, often behind several values
    // that share it. Empty when the number is absent or unreadable, which the setters below take
    // as nothing to store.
    std::string Length(std::size_t place, std::size_t count, std::size_t unitAt, int decimals = 3) const
    {
        const auto value = Value(place, count);
        return value ? RegDist2Metre(*value, decimals, At(unitAt)) : std::string();
    }

    // Mils have one decimal less.
    std::string Angle(std::size_t place, std::size_t count, std::size_t unitAt, int decimals = 4) const
    {
        const auto value = Value(place, count);
        const char unit = At(unitAt);
        return value ? RegAngle2Grad(*value, unit == 'm' ? decimals - 1 : decimals, unit) : std::string();
    }

private:
    // A span that runs past the end gives nothing instead of a shortened number: place 10 with
    // count 7 needs at least 17 characters.
    std::optional<std::int64_t> Value(std::size_t place, std::size_t count) const
    {
        if (place + count > data_.size())
            return {};
        std::string_view text = StrTrim(data_.substr(place, count));
        // One leading plus is dropped before the test for an integer; a minus stays with the
        // number.
        text.remove_prefix(text.starts_with('+') ? 1 : 0);
        return IsIntegerText(text) ? qv::ParseInteger(text) : std::nullopt;
    }

    std::string_view data_;
};

// Kind and value change together or not at all, so an unreadable distance leaves an earlier one
// with its own kind.
void SetDistance(REGISTERDATA_STC& record, RegisterDistance kind, std::string value)
{
    if (value.empty())
        return;
    record.distKind = kind;
    record.dist = std::move(value);
}

void SetVertical(REGISTERDATA_STC& record, RegisterVertical kind, std::string value)
{
    if (value.empty())
        return;
    record.vertKind = kind;
    record.vert = std::move(value);
}

void SetIfGiven(std::string& field, std::string value)
{
    if (!value.empty())
        field = std::move(value);
}

// A value whose meaning another character tells.
void SetSelected(REGISTERDATA_STC& record, char meaning, std::string value)
{
    switch (meaning) {
    case 'v':
        return SetVertical(record, RegisterVertical::HeightDifference, std::move(value));
    case 'h':
        return SetDistance(record, RegisterDistance::Horizontal, std::move(value));
    case 's':
        return SetDistance(record, RegisterDistance::Slope, std::move(value));
    // Any other sign, also the '\0' from beyond the end, stores the value but leaves distKind as
    // it was.
    default:
        return SetIfGiven(record.dist, std::move(value));
    }
}

// Each coordinate stands by itself: one that is empty leaves the record's earlier value, while the
// others are still stored.
void SetCoordinates(REGISTERDATA_STC& record, std::string x, std::string y, std::string h)
{
    SetIfGiven(record.x, std::move(x));
    SetIfGiven(record.y, std::move(y));
    SetIfGiven(record.h, std::move(h));
}

// Distance at 0 to 8 with its unit at 9, vertical angle at 10 to 16, direction at 17 to 24. Both
// angles share the unit at 25.
void SetPolar(REGISTERDATA_STC& record, RegisterDistance kind, const Digits& data)
{
    SetDistance(record, kind, data.Length(0, 9, 9));
    SetVertical(record, RegisterVertical::Elevation, data.Angle(10, 7, 25));
    SetIfGiven(record.direction, data.Angle(17, 8, 25));
}

// Direction, coordinates and one more value, in a short and a long form.
void SetDirectionAndPlace(REGISTERDATA_STC& record, const Digits& data)
{
    // An angle unit at place 8 marks the short form; in the long form that place still belongs to
    // the direction, whose unit follows at 9.
    const char shortUnit = data.At(8);
    const bool isShort = shortUnit == 'd' || shortUnit == 'g' || shortUnit == 'm';
    const std::size_t n = isShort ? 8 : 9;
    const std::size_t width = isShort ? 9 : 11;
    const int decimals = isShort ? 3 : 4;
    SetIfGiven(record.direction, data.Angle(0, n, n, isShort ? 4 : 5));
    // The unit shared by x and y, directly behind y. Short form: 8 + 2 * 9 + 1 = 27, with x at 9
    // to 17 and y at 18 to 26. Long form: 9 + 2 * 11 + 1 = 32.
    const std::size_t unitAt = n + 2 * width + 1;
    SetCoordinates(record, data.Length(n + 1, width, unitAt, decimals),
                   data.Length(n + width + 1, width, unitAt, decimals),
                   data.Length(unitAt + 1, width, unitAt + width + 1, decimals));
    // Skips the height and its unit. Short form: 27 + 9 + 2 = 38, so the value is at 38 to 46, its
    // unit at 47 and its meaning at 48, which makes the 49 characters that the table asks for.
    const std::size_t last = unitAt + width + 2;
    SetSelected(record, data.At(last + width + 1), data.Length(last, width, last + width, decimals));
}

// The coordinates end at place 61, which gives the least size of 62 in the table. Their unit is
// looked for at 73, so in a shorter field At hands on '\0' as the unit.
void SetAll(REGISTERDATA_STC& record, const Digits& data)
{
    SetDistance(record, RegisterDistance::Slope, data.Length(0, 10, 10, 4));
    SetVertical(record, RegisterVertical::Elevation, data.Angle(11, 8, 28, 5));
    SetIfGiven(record.direction, data.Angle(19, 9, 28, 5));
    SetCoordinates(record, data.Length(29, 11, 73, 4), data.Length(40, 11, 73, 4), data.Length(51, 11, 73, 4));
}

// One row for each type of field. The setters get their data only after TakeMeasurement has
// compared the size with least, and they have to be free functions or lambdas without captures to
// fit the pointer.
struct Measurement
{
    char type;
    std::size_t least; // digits that the field must have
    bool isOnlyFirst;  // counts only while the point has no other measurement
    void (*set)(REGISTERDATA_STC& record, const Digits& data);
};

// The type sign is not part of the data, so places and sizes count from the character behind it.
// For 'I' the last place read is the unit at 18, hence 19.
constexpr Measurement measurements[] = {
    {'/', 44, true,
     [](REGISTERDATA_STC& r, const Digits& d) {
         SetCoordinates(r, d.Length(0, 11, 44, 4), d.Length(11, 11, 44, 4), d.Length(22, 11, 44, 4));
     }},
    {'<', 21, false,
     [](REGISTERDATA_STC& r, const Digits& d) {
         SetVertical(r, RegisterVertical::Elevation, d.Angle(0, 7, 16));
         SetIfGiven(r.direction, d.Angle(7, 8, 20));
     }},
    {'?', 35, true, [](REGISTERDATA_STC& r, const Digits& d) { SetPolar(r, RegisterDistance::Slope, d); }},
    {'R', 35, true, [](REGISTERDATA_STC& r, const Digits& d) { SetPolar(r, RegisterDistance::Horizontal, d); }},
    {'A', 10, false,
     [](REGISTERDATA_STC& r, const Digits& d) { SetDistance(r, RegisterDistance::Horizontal, d.Length(0, 9, 9)); }},
    {'D', 10, false,
     [](REGISTERDATA_STC& r, const Digits& d) { SetDistance(r, RegisterDistance::Slope, d.Length(0, 9, 9)); }},
    {'E', 10, false,
     [](REGISTERDATA_STC& r, const Digits& d) {
         SetVertical(r, RegisterVertical::HeightDifference, d.Length(0, 9, 9));
     }},
    {'I', 19, false,
     [](REGISTERDATA_STC& r, const Digits& d) { SetCoordinates(r, d.Length(0, 9, 18), d.Length(9, 9, 18), {}); }},
    {'J', 10, false, [](REGISTERDATA_STC& r, const Digits& d) { SetIfGiven(r.direction, d.Angle(0, 8, 8)); }},
    {'K', 12, false,
     [](REGISTERDATA_STC& r, const Digits& d) {
         // Height is chosen here because SetSelected does not know 'z' and would store the value
         // as a distance.
         if (d.At(10) == 'z')
             SetIfGiven(r.h, d.Length(0, 9, 9));
         else
             SetSelected(r, d.At(10), d.Length(0, 9, 9));
     }},
    {'L', 49, true, SetDirectionAndPlace},
    {'U', 37, true,
     [](REGISTERDATA_STC& r, const Digits& d) {
         SetCoordinates(r, d.Length(0, 9, 36), d.Length(9, 9, 36), d.Length(18, 9, 36));
     }},
    {'W', 62, true, SetAll},
};

// Over the cable the data come in blocks between two signs, each with its number and a check sum at the end.
std::string_view DataOf(std::string_view line)
{
    constexpr char start = 0x02;
    constexpr char end = 0x03;
    constexpr std::size_t checkSize = 4;
    if (!line.starts_with(start))
        return line;
    // The position of the end sign counts the start sign too, so one less is the length between
    // them: with the end sign at 7, six characters remain. Without an end sign the rest of the
    // line is taken.
    line = line.substr(1, line.find(end) - 1);
    // The minimum keeps the subtraction from wrapping around when fewer than four characters are
    // left.
    const std::size_t dataSize = line.size() - std::min(line.size(), checkSize);
    return IsDigitsOnly(line.substr(dataSize)) ? line.substr(0, dataSize) : line;
}

// Builds one record at a time from fields in the order of the file. A new number closes the record
// before it, and the caller has to call End once more for the last. Heights and code outlive a
// record and hold for the following points until a new field replaces them.
class Gts210Fields
{
public:
    // False for a field that cannot be used.
    bool Take(std::string_view field)
    {
        // The field must not be empty; the reader leaves such fields out.
        const char type = field.front();
        const std::string_view text = StrTrim(field.substr(1, 10));
        switch (type) {
        case '\'':
        case '+':
            // Fields ahead of the very first number stay in the record that this number then
            // names, since there is no earlier point to close.
            if (hasNumber_)
                End();
            hasNumber_ = true;
            record_.number = qv::PointNumber(text);
            if (type == '\'')
                record_.kind = RegisterKind::Station;
            return true;
        case ')':
            return SetHeight(instrHeight_, field);
        case ',':
            return SetHeight(targetHeight_, field);
        case '*':
            record_.code = code_ = qv::PointCode(text);
            hasOwnCode_ = true;
            return true;
        case ' ':
            // A field that is not blank throughout has at least two characters here, so both
            // field[1] and substr(2) are within it.
            return StrTrim(field).empty() || TakeMeasurement(field[1], field.substr(2));
        default:
            return !qv::HoldsData(field);
        }
    }

    // Heights are added only now, so a height that follows the measurement but precedes the next
    // number still counts for this point.
    void End()
    {
        if (record_.kind == RegisterKind::Measured) {
            record_.targetHeight = targetHeight_;
            record_.instrHeight = instrHeight_;
        }
        // The code that holds on is that of the details before.
        if (record_.kind == RegisterKind::Station && !hasOwnCode_)
            record_.code.clear();
        // A '+' number alone leaves the kind Empty, so a point without any measurement is dropped
        // here.
        if (record_.kind != RegisterKind::Empty)
            records.push_back(std::move(record_));
        record_ = {.heightSource = RegisterHeight::H, .code = code_};
        hasNumber_ = false;
        hasOwnCode_ = false;
        isMeasured_ = false;
    }

    qv::Observations records;

private:
    // An unreadable height clears the old one; otherwise the following points would silently get a
    // height that no longer holds.
    static bool SetHeight(std::string& height, std::string_view field)
    {
        const std::string_view text = StrTrim(field.substr(1, 8));
        const bool isNumber = qv::NumberIn(text).has_value();
        height = isNumber ? text : std::string_view();
        return isNumber;
    }

    bool TakeMeasurement(char type, std::string_view text)
    {
        const Digits data(text);
        if (type >= 'x' && type <= 'z') {
            (type == 'x' ? record_.x : type == 'y' ? record_.y : record_.h) = Plain(text);
            // Single coordinates do not change the kind of a station.
            if (record_.kind == RegisterKind::Empty)
                record_.kind = RegisterKind::Measured;
            isMeasured_ = true;
            return true;
        }
        const auto found = std::ranges::find(measurements, type, &Measurement::type);
        // The test for the end has to come first, as the others read the row. A refused field
        // leaves the record untouched: after '?' an 'R' is skipped, while a 'D' still replaces the
        // distance.
        if (found == std::end(measurements) || data.Count() < found->least || (found->isOnlyFirst && isMeasured_))
            return false;
        found->set(record_, data);
        record_.kind = RegisterKind::Measured;
        isMeasured_ = true;
        return true;
    }

    // A coordinate that may stand in fewer digits than its field.
    static std::string Plain(std::string_view text)
    {
        // Takes what there is of the first ten characters, where Digits would refuse a short
        // field: 12345 becomes 12.345 metres.
        text = StrTrim(text.substr(0, 10));
        text.remove_prefix(text.starts_with('+') ? 1 : 0);
        const auto value = IsIntegerText(text) ? qv::ParseInteger(text) : std::nullopt;
        return value ? RegDist2Metre(*value, 3, 'm') : std::string();
    }

    REGISTERDATA_STC record_{.heightSource = RegisterHeight::H};
    bool hasNumber_ = false;
    bool hasOwnCode_ = false;
    bool isMeasured_ = false;
    std::string code_;
    std::string targetHeight_;
    std::string instrHeight_;
};

} // namespace

// Works in two passes: all lines are joined first, because a field may run across a line end, and
// the text is then cut at each '_'. Both counters count fields from there on; only the lines ahead
// of the first '_' are counted as lines.
qv::Result<qv::FieldBook> qv::ReadGts210File(std::string_view bytes)
{
    FieldBook book;
    // Has to be complete before the first field is cut, since the fields are views into it and
    // appending could move it.
    std::string text;
    LineReader lines(bytes);
    for (std::string_view line; lines.Next(line);) {
        line = DataOf(qv::TrimRight(line, "\x04\x1A")); // the ends of a transfer and of a file
        const bool isBeforeFirst = text.empty() && line.find('_') == line.npos;
        book.linesSkipped += isBeforeFirst && qv::HoldsData(line);
        if (!isBeforeFirst)
            text += line;
    }
    Gts210Fields fields;
    std::size_t longestHeight = 0;
    for (std::size_t start = text.find('_'); start != text.npos;) {
        const std::size_t end = text.find('_', start + 1);
        // Without a further '_' the length becomes huge and substr cuts it to the rest of the
        // text.
        const std::string_view field = std::string_view(text).substr(start + 1, end - start - 1);
        const bool isHeight = field.starts_with(',') || field.starts_with(')');
        const std::size_t size = StrTrim(field).size();
        // Heights have no fixed width, so a transfer that breaks off in one would leave another height.
        const bool isCut = end == text.npos && isHeight && size < longestHeight;
        if (isHeight)
            longestHeight = std::max(longestHeight, size);
        // A cut height never reaches Take, so the height before it stays in force. Two '_' in a
        // row are counted neither as read nor as skipped.
        if (!field.empty())
            ++(!isCut && fields.Take(field) ? book.linesRead : book.linesSkipped);
        start = end;
    }
    // No number follows the last point, so it is closed here, before the records are moved out.
    fields.End();
    book.records = std::move(fields.records);
    return book;
}
