// Recorders that write every line in fixed columns: a point with up to three typed values, or the heights of
// instrument and reflector.
#include "core/fieldbook/readers.h"
#include "core/fieldbook/recorderunits.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"
#include "qvcommon/text/valuetests.h"

#include <algorithm>
#include <array>

namespace {

// Columns are counted from 1, as the makers' tables do.
struct Columns
{
    std::size_t first = 1;
    std::size_t count = 0;

    std::string_view In(std::string_view line) const { return line.substr(first - 1, count); }
    std::string_view Of(std::string_view line) const { return StrTrim(In(line)); }
};

struct Fixed
{
    std::size_t column;
    std::string_view text;
};

struct ValueColumns
{
    Columns type;
    Columns value;
    Columns unit;
};

struct Marking
{
    Columns number;
    Columns code;
};

struct MarkingText
{
    std::string_view number;
    std::string_view code;
    bool isCodeInFirstColumn = false;
};

struct Layout
{
    std::size_t length; // what stands behind it is the recorder's own business
    std::array<Fixed, 6> fixed;
    Columns lineType;
    std::string_view pointLine; // empty: the recorder has no line types, only remarks in their place
    Marking marking;
    // Instruments write the number right-aligned, surveyors' own settings mostly left-aligned in other columns. Which
    // of both a line has shows in the last column of the right-aligned number.
    Marking rightAligned;
    Columns freeMarking; // where the surveyor may put both as he likes
    // Some instruments write the code right behind the number, without a gap.
    Marking adjacent;
    std::array<ValueColumns, 3> values;
    bool hasStations; // the surveyor marks them by '#' before the code
};

constexpr Layout m5{118,
                    {{{1, "For M5|Adr "}, {17, "|"}, {49, "|"}, {72, "|"}, {95, "|"}, {118, "|"}}},
                    {18, 3},
                    "PI1",
                    {{22, 12}, {35, 5}},
                    {{37, 12}, {32, 5}},
                    {22, 27},
                    {{29, 12}, {41, 5}},
                    {{{{50, 2}, {52, 15}, {67, 5}}, {{73, 2}, {75, 15}, {90, 5}}, {{96, 2}, {98, 15}, {113, 5}}}},
                    true};
// Its lines have 79 or 81 columns: the third value then begins one column earlier.
constexpr Layout rec500{81,
                        {{{1, "   "}, {8, " "}, {36, " "}, {51, " "}, {1, ""}, {1, ""}}},
                        {28, 8},
                        "",
                        {{9, 12}, {22, 5}},
                        {{16, 12}, {28, 5}},
                        {},
                        {},
                        {{{{37, 2}, {39, 12}, {}}, {{52, 2}, {54, 13}, {}}, {{67, 3}, {70, 11}, {}}}},
                        true};
constexpr Layout r5{87,
                    {{{1, "For R5|Adr "}, {16, "|"}, {27, "|"}, {47, "|"}, {67, "|"}, {87, "|"}}},
                    {17, 2},
                    "KR",
                    {{23, 4}, {20, 3}},
                    {{23, 4}, {20, 3}},
                    {},
                    {},
                    {{{{28, 2}, {30, 12}, {42, 5}}, {{48, 2}, {50, 12}, {62, 5}}, {{68, 2}, {70, 12}, {82, 5}}}},
                    false};
constexpr Layout r4{78,
                    {{{1, "For R4|"}, {18, "|"}, {38, "|"}, {58, "|"}, {78, "|"}, {1, ""}}},
                    {8, 2},
                    "KR",
                    {{14, 4}, {11, 3}},
                    {{14, 4}, {11, 3}},
                    {},
                    {},
                    {{{{19, 2}, {21, 12}, {33, 5}}, {{39, 2}, {41, 12}, {53, 5}}, {{59, 2}, {61, 12}, {73, 5}}}},
                    false};

// Which kind of point a line tells of. The surveyor marks it by '#', the instrument's own programs mark the points of a
// set-up by the letter "S" or "A" in the first column of the code, which may also be the code of a detail.
enum class Mark : std::uint8_t
{
    None,
    Station,
    Reference,
    SetUpStation,
    SetUpReference
};

class ZeissLines : public qv::FieldBookLines
{
public:
    explicit ZeissLines(const Layout& layout) : layout_(layout) {}

private:
    struct Values
    {
        std::string height; // of the place
        std::string targetHeight;
        std::string instrHeight;
        bool isAny = false;
    };

    struct PointLine
    {
        REGISTERDATA_STC record;
        Mark mark;
        std::string height;
        bool isOfSetUp = false;

        bool IsSighting() const { return !record.dist.empty() || !record.direction.empty() || !record.vert.empty(); }
        bool HasPlace() const { return !record.x.empty(); }
    };

    bool Take(std::string_view text) override
    {
        std::string line(text);
        line.resize(std::max(line.size(), layout_.length), ' ');
        const auto isInPlace = [&](const Fixed& fixed) {
            return std::string_view(line).substr(fixed.column - 1, fixed.text.size()) == fixed.text;
        };
        if (!std::ranges::all_of(layout_.fixed, isInPlace))
            return false;
        REGISTERDATA_STC record{.kind = RegisterKind::Measured, .heightSource = RegisterHeight::H};
        const Values values = ReadValues(line, record);
        const bool hasHeights = !values.targetHeight.empty() || !values.instrHeight.empty();
        if (!values.targetHeight.empty())
            targetHeight_ = values.targetHeight;
        if (!values.instrHeight.empty())
            instrHeight_ = values.instrHeight;
        const bool hasType = !layout_.pointLine.empty() || !IsRightAligned(line);
        if (hasHeights || (hasType && layout_.lineType.Of(line) != layout_.pointLine))
            return true; // headings, remarks and settings, too
        const Mark mark = ReadMarking(line, record);
        // Without a line type of its own, a heading looks like a number.
        const bool mayBeHeading = !values.isAny && (mark == Mark::None || mark == Mark::SetUpStation);
        if (layout_.pointLine.empty() && (record.number.empty() || mayBeHeading))
            return true;
        record.targetHeight = targetHeight_;
        record.instrHeight = instrHeight_;
        lines_.push_back({std::move(record), mark, values.height});
        return true;
    }

    void End() override
    {
        FindSetUps();
        for (auto& [record, mark, height, isOfSetUp] : lines_) {
            const bool isLetter = mark == Mark::SetUpStation || mark == Mark::SetUpReference;
            if (isOfSetUp)
                record.code.clear();
            AddPoint(std::move(record), isLetter && !isOfSetUp ? Mark::None : mark, height);
        }
        if (!layout_.hasStations)
            JoinOwnPlaces();
    }

    // A station of the program for setting up has a place and no sighting; its height may follow, and its backsights
    // stand right above it. Every other line with one of the two letters is a detail.
    void FindSetUps()
    {
        const bool hasLengths =
            std::ranges::any_of(lines_, [](const PointLine& line) { return !line.record.dist.empty(); });
        bool hasDetail = false;
        for (std::size_t i = 0; i < lines_.size(); ++i) {
            PointLine& line = lines_[i];
            const PointLine* above = i > 0 ? &lines_[i - 1] : nullptr;
            if (line.mark == Mark::SetUpStation && !line.IsSighting())
                line.isOfSetUp = line.HasPlace() ? IsStation(line, above, hasLengths || !hasDetail)
                                                 : above && above->isOfSetUp && !line.height.empty();
            for (std::size_t k = i; line.isOfSetUp && k > 0 && lines_[k - 1].mark == Mark::SetUpReference; --k)
                lines_[k - 1].isOfSetUp = true;
            hasDetail |= line.mark == Mark::None || (line.mark == Mark::SetUpStation && !line.isOfSetUp);
        }
    }

    // Behind the sighting of its number stands the place that the instrument computed from it. Books that hold nothing
    // but places have details everywhere: there a station shows by its backsight.
    static bool IsStation(const PointLine& line, const PointLine* above, bool isFirstOrBesideSightings)
    {
        const bool isOwnPlace = above && !above->record.dist.empty() && above->record.number == line.record.number;
        return !isOwnPlace && (isFirstOrBesideSightings || (above && above->mark == Mark::SetUpReference));
    }

    bool IsRightAligned(std::string_view line) const
    {
        const Columns& number = layout_.rightAligned.number;
        return number.In(line).back() != ' ';
    }

    bool IsAdjacent(std::string_view line) const
    {
        const auto& [number, code] = layout_.adjacent;
        const std::string_view digits = number.Of(line);
        return !digits.empty() && IsDigitsOnly(digits) && number.In(line).back() != ' ' && !code.Of(line).empty() &&
               layout_.freeMarking.Of(line) == StrTrim(line.substr(number.first - 1, number.count + code.count));
    }

    MarkingText FindMarking(std::string_view line) const
    {
        const Marking& marking = IsRightAligned(line) ? layout_.rightAligned
                                 : IsAdjacent(line)   ? layout_.adjacent
                                                      : layout_.marking;
        const MarkingText found{marking.number.Of(line), marking.code.Of(line), marking.code.In(line).front() != ' '};
        if (&marking == &layout_.adjacent)
            return found;
        const std::string_view free = layout_.freeMarking.Of(line);
        const auto countSigns = [](std::string_view text) { return text.size() - std::ranges::count(text, ' '); };
        const bool isAll = countSigns(free) == countSigns(found.number) + countSigns(found.code);
        if (free.empty() || (isAll && !found.number.empty()) || (isAll && !IsDigitsOnly(found.code)))
            return found;
        const std::size_t numberAt = free.rfind(' ') + 1;
        return {free.substr(numberAt), StrTrim(free.substr(0, numberAt))};
    }

    Mark ReadMarking(std::string_view line, REGISTERDATA_STC& record) const
    {
        const MarkingText marking = FindMarking(line);
        record.number = qv::PointNumber(marking.number);
        std::string_view code = marking.code;
        Mark mark = Mark::None;
        if (marking.isCodeInFirstColumn && (code == "S" || code == "A")) {
            mark = code == "S" ? Mark::SetUpStation : Mark::SetUpReference;
        } else if (layout_.hasStations && code.starts_with('#')) {
            mark = code.starts_with("##") ? Mark::Station : Mark::Reference;
            code.remove_prefix(mark == Mark::Station ? 2 : 1);
        }
        record.code = qv::PointCode(code);
        return mark;
    }

    Values ReadValues(std::string_view line, REGISTERDATA_STC& record) const
    {
        Values values;
        for (const ValueColumns& columns : layout_.values) {
            const std::string_view type = columns.type.Of(line);
            const std::string unit = qv::ToUpper(columns.unit.Of(line));
            const std::string_view text = columns.value.Of(line);
            if (type.empty() || !qv::NumberIn(text))
                continue;
            values.isAny = true;
            const auto length = [&] { return unit == "FT" ? RegDistText2Metre(text, 'F') : std::string(text); };
            const auto angle = [&] {
                return unit == "DMS"   ? RegAngleText2Grad(text, 'D')
                       : unit == "DEG" ? qv::FormatFixed(*qv::NumberIn(text) * 400 / 360, 5)
                       : unit == "MIL" ? RegAngleText2Grad(text, 'M')
                                       : std::string(text);
            };
            const auto setVertical = [&](RegisterVertical kind, std::string value) {
                record.vertKind = kind;
                record.vert = std::move(value);
            };
            if (type == "HD" || type == "SD") {
                record.distKind = type == "HD" ? RegisterDistance::Horizontal : RegisterDistance::Slope;
                record.dist = length();
            } else if (type == "Hz") {
                record.direction = angle();
            } else if (type == "V1" || type == "V2") {
                setVertical(type == "V1" ? RegisterVertical::Zenith : RegisterVertical::Elevation, angle());
            } else if (type == "h") {
                setVertical(RegisterVertical::HeightDifference, length());
            } else if (type == "X" || type == "Y") {
                (type == "X" ? record.x : record.y) = length();
            } else if (type == "Z") {
                values.height = length();
            } else if (type == "th" || type == "ih") {
                (type == "th" ? values.targetHeight : values.instrHeight) = length();
            }
        }
        if (qv::HasCoordinates(record))
            record.h = values.height;
        else
            record.x = record.y = {};
        return values;
    }

    void AddPoint(REGISTERDATA_STC record, Mark mark, const std::string& height)
    {
        if (mark == Mark::Station || mark == Mark::SetUpStation)
            return AddStation(std::move(record), mark, height);
        if (mark != Mark::None)
            record.kind = RegisterKind::Reference;
        if (layout_.hasStations && mark != Mark::SetUpReference && TakeOwnPlace(record))
            return;
        const bool isForNextStation = mark == Mark::SetUpReference && !record.direction.empty();
        setUpReferences_ = isForNextStation ? setUpReferences_ + 1 : 0;
        records_.push_back(std::move(record));
    }

    void AddStation(REGISTERDATA_STC record, Mark mark, const std::string& height)
    {
        // The height is determined by itself, under the next number.
        if (mark == Mark::SetUpStation && record.x.empty() && station_ && !height.empty()) {
            records_[*station_].h = height;
            return;
        }
        // The program for setting up names the station last.
        const std::size_t place = records_.size() - (mark == Mark::SetUpStation ? setUpReferences_ : 0);
        setUpReferences_ = 0;
        station_ = place;
        records_.insert(records_.begin() + static_cast<std::ptrdiff_t>(place), {.kind = RegisterKind::Station,
                                                                                .heightSource = RegisterHeight::H,
                                                                                .code = record.code,
                                                                                .number = record.number,
                                                                                .x = record.x,
                                                                                .y = record.y,
                                                                                .h = record.h});
    }

    // Without marks, a place behind the sighting of a point may also be the next station's. The instrument writes its
    // own places behind every sighting or behind none.
    void JoinOwnPlaces()
    {
        std::size_t sightings = 0;
        for (std::size_t i = 0; i < records_.size(); ++i) {
            if (records_[i].dist.empty())
                continue;
            ++sightings;
            if (i + 1 == records_.size() || !IsOwnPlace(records_[i], records_[i + 1]))
                return;
        }
        if (sightings < 2)
            return;
        for (REGISTERDATA_STC& record : std::exchange(records_, {}))
            if (!TakeOwnPlace(record))
                records_.push_back(std::move(record));
    }

    const Layout& layout_;
    std::string targetHeight_;
    std::string instrHeight_;
    std::vector<PointLine> lines_;
    std::optional<std::size_t> station_;
    std::size_t setUpReferences_ = 0; // sighted last, for the station to come
};

} // namespace

qv::Result<qv::FieldBook> qv::ReadRecEM5File(std::string_view bytes)
{
    return ZeissLines(m5).ReadWhole(bytes);
}

qv::Result<qv::FieldBook> qv::ReadRec500File(std::string_view bytes)
{
    return ZeissLines(rec500).ReadWhole(bytes);
}

qv::Result<qv::FieldBook> qv::ReadZeissR5File(std::string_view bytes)
{
    return ZeissLines(r5).ReadWhole(bytes);
}

qv::Result<qv::FieldBook> qv::ReadZeissR4File(std::string_view bytes)
{
    return ZeissLines(r4).ReadWhole(bytes);
}
