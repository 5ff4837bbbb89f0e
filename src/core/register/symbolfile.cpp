#include "core/register/symbolfile.h"

#include "core/coretext.h"
#include "qvcommon/files/bytereader.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

namespace {

constexpr std::string_view formatTag = "#3.0";
constexpr std::size_t tagWidth = 8;
constexpr std::size_t descriptionWidth = 32;
constexpr std::size_t reservedWidth = 8;
constexpr std::size_t nameWidth = 32;

// Reader and writer share one list of fields for each record (the Transfer functions below).
class Reader
{
public:
    explicit Reader(std::string_view content) : in_(content) {}

    bool IsValid() const { return in_.IsValid(); }
    bool AtEnd() const { return in_.Left() == 0; }
    std::string_view Fixed(std::size_t width) { return in_.ReadFixedText(width); }

    void Text(std::string& text, std::size_t width) { text = in_.ReadFixedText(width); }
    template <typename Stored>
    void Hundredths(double& value)
    {
        value = in_.Read<Stored>() / 100.0;
    }
    // Negative widths are marks, not measures.
    void Width(double& value)
    {
        const int stored = in_.Read<std::int16_t>();
        value = stored < 0 ? stored : stored / 100.0;
    }
    template <typename Stored, typename Value>
    void Number(Value& value)
    {
        value = static_cast<Value>(in_.Read<Stored>());
    }
    template <typename Element>
    void List(std::vector<Element>& list, std::size_t smallestElement)
    {
        const int count = in_.Read<std::int16_t>();
        if (count < 0 || !in_.CanHold(static_cast<std::uint64_t>(count), smallestElement)) {
            in_.Skip(std::numeric_limits<std::uint64_t>::max());
            return;
        }
        list.resize(static_cast<std::size_t>(count));
        for (Element& element : list)
            Transfer(*this, element);
    }

private:
    qv::ByteReader in_;
};

class Writer
{
public:
    bool IsValid() const { return valid_; }
    std::string Take() { return std::move(out_); }

    void Text(const std::string& text, std::size_t width)
    {
        valid_ = valid_ && text.size() < width;
        std::string field = text;
        field.resize(width);
        out_ += field;
    }
    template <typename Stored>
    void Hundredths(double value)
    {
        Put<Stored>(std::round(value * 100));
    }
    void Width(double value) { Put<std::int16_t>(value < 0 ? value : std::round(value * 100)); }
    template <typename Stored, typename Value>
    void Number(Value value)
    {
        Put<Stored>(value);
    }
    template <typename Element>
    void List(const std::vector<Element>& list, std::size_t)
    {
        Put<std::int16_t>(static_cast<double>(list.size()));
        for (const Element& element : list)
            Transfer(*this, element);
    }

private:
    template <typename Stored, typename Value>
    void Put(Value value)
    {
        if constexpr (std::is_integral_v<Stored> && std::is_floating_point_v<Value>)
            valid_ = valid_ && value >= static_cast<Value>(std::numeric_limits<Stored>::min()) &&
                     value <= static_cast<Value>(std::numeric_limits<Stored>::max());
        const Stored stored = valid_ ? static_cast<Stored>(value) : Stored{};
        out_.append(reinterpret_cast<const char*>(&stored), sizeof stored);
    }

    std::string out_;
    bool valid_ = true;
};

template <typename Stream, typename Point>
requires std::same_as<std::remove_const_t<Point>, CQvPoint2>
void Transfer(Stream& stream, Point& point)
{
    stream.template Number<double>(point.x);
    stream.template Number<double>(point.y);
}

template <typename Stream, typename Line>
requires std::same_as<std::remove_const_t<Line>, def_symbolline>
void Transfer(Stream& stream, Line& line)
{
    stream.template Number<std::uint32_t>(line.colour.value);
    stream.Width(line.width);
    stream.List(line.points, 16);
}

template <typename Stream, typename Contour>
requires std::same_as<std::remove_const_t<Contour>, QvPoints2>
void Transfer(Stream& stream, Contour& contour)
{
    stream.List(contour, 16);
}

template <typename Stream, typename Solid>
requires std::same_as<std::remove_const_t<Solid>, def_symbolsolid>
void Transfer(Stream& stream, Solid& solid)
{
    stream.template Number<std::uint32_t>(solid.colour.value);
    stream.List(solid.contours, 2);
}

template <typename Stream, typename Text>
requires std::same_as<std::remove_const_t<Text>, def_symboltext>
void Transfer(Stream& stream, Text& text)
{
    stream.Text(text.text, 128);
    stream.Text(text.font, 32);
    stream.template Number<std::uint32_t>(text.colour.value);
    Transfer(stream, text.position);
    stream.template Hundredths<std::int16_t>(text.height);
    stream.template Number<float>(text.angle);
    stream.template Number<std::uint8_t>(text.alignment);
    stream.template Number<std::uint8_t>(text.style);
}

template <typename Stream, typename Symbol>
requires std::same_as<std::remove_const_t<Symbol>, def_symbol>
void Transfer(Stream& stream, Symbol& symbol)
{
    stream.Text(symbol.name, nameWidth);
    stream.template Hundredths<std::int32_t>(symbol.size);
    stream.template Hundredths<std::int32_t>(symbol.highest.x);
    stream.template Hundredths<std::int32_t>(symbol.lowest.x);
    stream.template Hundredths<std::int32_t>(symbol.lowest.y);
    stream.template Hundredths<std::int32_t>(symbol.highest.y);
    stream.List(symbol.lines, 8);
    stream.List(symbol.solids, 6);
    stream.List(symbol.texts, 188);
}

void Include(def_symbol& symbol, const CQvPoint2& point)
{
    if (symbol.lowest.IsNull())
        symbol.lowest = symbol.highest = point;
    symbol.lowest = {std::min(symbol.lowest.x, point.x), std::min(symbol.lowest.y, point.y)};
    symbol.highest = {std::max(symbol.highest.x, point.x), std::max(symbol.highest.y, point.y)};
}

void MeasureExtent(def_symbol& symbol)
{
    symbol.lowest.SetNull();
    for (const def_symbolline& line : symbol.lines)
        for (const CQvPoint2& point : line.points)
            Include(symbol, point);
    for (const def_symbolsolid& solid : symbol.solids)
        for (const QvPoints2& contour : solid.contours)
            for (const CQvPoint2& point : contour)
                Include(symbol, point);
    for (const def_symboltext& text : symbol.texts)
        Include(symbol, text.position);
    if (symbol.lowest.IsNull())
        symbol.lowest = symbol.highest = {0, 0};
    symbol.size = std::max(symbol.highest.x - symbol.lowest.x, symbol.highest.y - symbol.lowest.y);
}

CQvError DamagedFile(const std::filesystem::path& name)
{
    return CQvError("Błędny format pliku z symbolami!\n'"_pl + qv::TextFromPath(name) + "'").SetErrFileAndLine();
}

} // namespace

qv::Result<std::vector<def_symbol>> qv::ReadSymbols(std::string_view content, const std::filesystem::path& name)
{
    Reader reader(content);
    const bool hasTag = EqualNoCase(reader.Fixed(tagWidth), formatTag);
    if (!hasTag)
        return CQvError("Błędna wersja formatu pliku z symbolami!\n'"_pl + TextFromPath(name) +
                        "'\nWymagany jest format '" + std::string(formatTag) + "'.")
            .SetErrFileAndLine();
    reader.Fixed(descriptionWidth);
    reader.Fixed(reservedWidth);

    std::vector<def_symbol> symbols;
    while (reader.IsValid() && !reader.AtEnd()) {
        Transfer(reader, symbols.emplace_back());
        if (symbols.back().name.empty())
            return DamagedFile(name);
    }
    if (!reader.IsValid())
        return DamagedFile(name);
    return symbols;
}

CQvError qv::AddSymbolFile(const std::filesystem::path& path, SymbolSet& symbols)
{
    constexpr std::uint64_t sizeLimit = 256 << 20;
    std::string content;
    if (const CQvError error = ReadWholeFile(path, content, sizeLimit); error.IsError())
        return CQvError(CoreText(1051) + (":\n" + TextFromPath(path)), error.GetMessageExt()).SetErrFileAndLine();
    Result<std::vector<def_symbol>> read = ReadSymbols(content, path);
    if (read.IsError())
        return read.error;
    for (def_symbol& symbol : read.value) {
        std::string name = symbol.name;
        symbols.try_emplace(std::move(name), std::move(symbol));
    }
    return {};
}

qv::Result<std::string> qv::WriteSymbols(std::span<const def_symbol> symbols, std::string_view description)
{
    Writer writer;
    writer.Text(std::string(formatTag), tagWidth);
    writer.Text(std::string(description), descriptionWidth);
    writer.Text("", reservedWidth);
    for (def_symbol symbol : symbols) {
        MeasureExtent(symbol);
        Transfer(writer, std::as_const(symbol));
        if (!writer.IsValid() || symbol.name.empty())
            return CQvError("Symbolu '"_pl + symbol.name + "' nie można zapisać w pliku z symbolami."_pl)
                .SetErrFileAndLine();
    }
    return writer.Take();
}
