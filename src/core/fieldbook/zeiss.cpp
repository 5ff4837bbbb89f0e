// Recorders that write every line in fixed columns: a point with up to three typed values, or the heights of
// instrument and reflector.
#include "core/fieldbook/readers.h"
#include "qvcommon/text/trim.h"

#include <algorithm>
#include <array>

namespace {

using qv::NumberIn;

// Columns are counted from 1, as the makers' tables do.
struct Columns
{
    std::size_t first;
    std::size_t count;

    std::string_view Of(std::string_view line) const { return StrTrim(line.substr(first - 1, count)); }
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
};

struct Layout
{
    std::size_t length;
    std::array<Fixed, 6> fixed;
    Columns lineType;
    std::string_view pointLine; // empty: told by the types of its values
    std::string_view heightsLine;
    Columns number;
    Columns code;
    std::array<ValueColumns, 3> values;
    bool hasStations; // marked by '#' before the code
};

constexpr Layout M5{118,     {{{1, "For M5|Adr "}, {17, "|"}, {49, "|"}, {72, "|"}, {95, "|"}, {118, "|"}}},
                    {18, 3}, "PI1",
                    "TI",    {22, 12},
                    {35, 5}, {{{{50, 2}, {53, 14}}, {{73, 2}, {76, 14}}, {{96, 2}, {99, 14}}}},
                    true};
constexpr Layout Rec500{
    81,      {{{1, "   "}, {8, " "}, {36, " "}, {51, " "}, {66, " "}, {81, " "}}}, {28, 8}, "", "", {9, 12},
    {22, 5}, {{{{37, 2}, {39, 12}}, {{52, 2}, {54, 12}}, {{67, 2}, {69, 12}}}},    true};
constexpr Layout R5{87,      {{{1, "For R5|Adr "}, {16, "|"}, {27, "|"}, {47, "|"}, {67, "|"}, {87, "|"}}},
                    {17, 2}, "KR",
                    "TR",    {23, 4},
                    {20, 3}, {{{{28, 2}, {30, 11}}, {{48, 2}, {50, 11}}, {{68, 2}, {70, 11}}}},
                    false};
constexpr Layout R4{
    78,      {{{1, "For R4|"}, {18, "|"}, {38, "|"}, {58, "|"}, {78, "|"}, {1, ""}}}, {8, 2}, "KR", "TR", {14, 4},
    {11, 3}, {{{{19, 2}, {21, 11}}, {{39, 2}, {41, 11}}, {{59, 2}, {61, 11}}}},       false};

class ZeissLines : public qv::FieldBookLines
{
public:
    explicit ZeissLines(const Layout& layout) : layout_(layout) {}

private:
    struct Value
    {
        std::string_view type;
        std::string_view text;

        bool IsNumber() const { return NumberIn(text).has_value(); }
    };
    using Values = std::array<Value, 3>;

    bool Take(std::string_view line) override
    {
        const auto isInPlace = [&](const Fixed& fixed) {
            return line.substr(fixed.column - 1, fixed.text.size()) == fixed.text;
        };
        if (line.size() != layout_.length || !std::ranges::all_of(layout_.fixed, isInPlace))
            return false;
        Values values;
        for (std::size_t i = 0; i < values.size(); ++i)
            values[i] = {layout_.values[i].type.Of(line), layout_.values[i].value.Of(line)};
        const std::string_view type = layout_.lineType.Of(line);
        const bool hasHeights = values[0].type == "th" && values[1].type == "ih";
        if (type == layout_.pointLine && !(layout_.pointLine.empty() && hasHeights)) {
            AddPoint(line, values);
            return true;
        }
        const bool isHeightsLine = layout_.heightsLine.empty() || type == layout_.heightsLine;
        if (!isHeightsLine || !hasHeights || !values[0].IsNumber() || !values[1].IsNumber())
            return false;
        targetHeight_ = values[0].text;
        instrHeight_ = values[1].text;
        return true;
    }

    void AddPoint(std::string_view line, const Values& values)
    {
        REGISTERDATA_STC record{.kind = RegisterKind::Measured, .heightSource = RegisterHeight::H};
        std::string_view code = layout_.code.Of(line);
        if (layout_.hasStations && code.starts_with('#')) {
            record.kind = code.starts_with("##") ? RegisterKind::Station : RegisterKind::Reference;
            code.remove_prefix(record.kind == RegisterKind::Station ? 2 : 1);
        }
        record.code = qv::PointCode(code);
        record.number = qv::PointNumber(layout_.number.Of(line));
        if (record.kind != RegisterKind::Station) {
            SetObservations(record, values);
            record.targetHeight = targetHeight_;
            record.instrHeight = instrHeight_;
        }
        SetCoordinates(record, values);
        records_.push_back(std::move(record));
    }

    static void SetObservations(REGISTERDATA_STC& record, const Values& values)
    {
        const auto& [first, second, third] = values;
        record.distKind = first.type == "HD"   ? RegisterDistance::Horizontal
                          : first.type == "SD" ? RegisterDistance::Slope
                                               : RegisterDistance::None;
        if (record.distKind != RegisterDistance::None && first.IsNumber())
            record.dist = first.text;
        if (second.type == "Hz" && second.IsNumber())
            record.direction = second.text;
        record.vertKind = third.type == "h"    ? RegisterVertical::HeightDifference
                          : third.type == "V1" ? RegisterVertical::Zenith
                          : third.type == "V2" ? RegisterVertical::Elevation
                                               : RegisterVertical::None;
        if (record.vertKind != RegisterVertical::None && third.IsNumber())
            record.vert = third.text;
    }

    static void SetCoordinates(REGISTERDATA_STC& record, const Values& values)
    {
        const auto& [x, y, z] = values;
        if (x.type != "X" || y.type != "Y" || !x.IsNumber() || !y.IsNumber())
            return;
        record.x = x.text;
        record.y = y.text;
        if (z.type == "Z" && z.IsNumber())
            record.h = z.text;
    }

    const Layout& layout_;
    std::string targetHeight_;
    std::string instrHeight_;
};

} // namespace

qv::Result<qv::FieldBook> qv::ReadRecEM5File(std::string_view bytes)
{
    return ZeissLines(M5).Read(bytes);
}

qv::Result<qv::FieldBook> qv::ReadRec500File(std::string_view bytes)
{
    return ZeissLines(Rec500).Read(bytes);
}

qv::Result<qv::FieldBook> qv::ReadZeissR5File(std::string_view bytes)
{
    return ZeissLines(R5).Read(bytes);
}

qv::Result<qv::FieldBook> qv::ReadZeissR4File(std::string_view bytes)
{
    return ZeissLines(R4).Read(bytes);
}
