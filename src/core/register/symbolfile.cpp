/*
 * Converts between the bytes of a symbol file and def_symbol values. TransferSymbol lists the
 * fields once and serves both the reader and the writer, so the two directions cannot drift apart.
 * LoadSymbolFile reads a file, has ReadSymbols parse all of it and only then adds to the caller's
 * set, which therefore stays unchanged on failure. WriteSymbols measures each symbol anew before
 * writing it, so extents in memory need not be up to date.
 */
#include "core/register/symbolfile.h"

#include "core/coretext.h"
#include "core/register/symbolrecord.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/recordstream.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace {

constexpr std::string_view formatTag = "#3.0";
// The header takes 8 + 32 + 8 = 48 bytes; these widths fix where the first symbol begins.
constexpr std::size_t tagWidth = 8;
constexpr std::size_t descriptionWidth = 32;
constexpr std::size_t reservedWidth = 8;
constexpr std::size_t nameWidth = 32;

// The order of the calls is the layout of the file, including the highest x before the lowest;
// swapping two of them makes existing files unreadable.
template <typename Stream, typename Symbol>
void TransferSymbol(Stream& stream, Symbol& symbol)
{
    stream.Text(symbol.name, nameWidth);
    stream.template Hundredths<std::int32_t>(symbol.size);
    stream.template Hundredths<std::int32_t>(symbol.highest.x);
    stream.template Hundredths<std::int32_t>(symbol.lowest.x);
    stream.template Hundredths<std::int32_t>(symbol.lowest.y);
    stream.template Hundredths<std::int32_t>(symbol.highest.y);
    stream.template List<std::int16_t>(symbol.lines, 8, [](auto& s, auto& line) { qv::TransferLine(s, line); });
    stream.template List<std::int16_t>(symbol.solids, 6, [](auto& s, auto& solid) { qv::TransferSolid(s, solid); });
    stream.template List<std::int16_t>(symbol.texts, 188, [](auto& s, auto& text) { qv::TransferText(s, text); });
}

void Include(def_symbol& symbol, const CQvPoint2& point)
{
    // A null `lowest` means that no point has been seen, so the first one sets both corners.
    if (symbol.lowest.IsNull())
        symbol.lowest = symbol.highest = point;
    symbol.lowest = {std::min(symbol.lowest.x, point.x), std::min(symbol.lowest.y, point.y)};
    symbol.highest = {std::max(symbol.highest.x, point.x), std::max(symbol.highest.y, point.y)};
}

// Points (1,2) and (4,3) give the corners (1,2) and (4,3) and the size max(3, 1) = 3. Stroke
// widths are left out, and a text counts only with its position, not with the space its letters
// take.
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
    // A symbol without points gets a zero extent, so that the null mark does not reach the file.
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
    RecordReader reader(content);
    std::string tag;
    reader.Text(tag, tagWidth);
    if (!EqualNoCase(tag, formatTag))
        return CQvError("Błędna wersja formatu pliku z symbolami!\n'"_pl + TextFromPath(name) +
                        "'\nWymagany jest format '" + std::string(formatTag) + "'.")
            .SetErrFileAndLine();
    reader.Skip(descriptionWidth + reservedWidth);

    std::vector<def_symbol> symbols;
    // A file with nothing after its header gives an empty list, not an error.
    while (reader.IsValid() && !reader.AtEnd()) {
        TransferSymbol(reader, symbols.emplace_back());
        if (symbols.back().name.empty())
            return DamagedFile(name);
    }
    // The loop also ends when a record breaks off, so reaching this point does not yet mean
    // success.
    if (!reader.IsValid())
        return DamagedFile(name);
    return symbols;
}

CQvError qv::LoadSymbolFile(const std::filesystem::path& path, SymbolSet& symbols)
{
    constexpr std::uint64_t sizeLimit = 256 << 20;
    std::string content;
    if (const CQvError error = ReadWholeFile(path, content, sizeLimit); error.IsError())
        return CQvError(CoreText(1051) + (":\n" + TextFromPath(path)), error.GetMessageExt()).SetErrFileAndLine();
    Result<std::vector<def_symbol>> read = ReadSymbols(content, path);
    if (read.IsError())
        return read.error;
    for (def_symbol& symbol : read.value) {
        // The key needs its own copy, because the symbol is moved into the map in the same call.
        // Of several symbols whose names differ at most in case, the first stays.
        std::string name = symbol.name;
        symbols.try_emplace(std::move(name), std::move(symbol));
    }
    return {};
}

qv::Result<std::string> qv::WriteSymbols(std::span<const def_symbol> symbols, std::string_view description)
{
    RecordWriter writer;
    writer.Text(formatTag, tagWidth);
    writer.Text(description, descriptionWidth);
    writer.Skip(reservedWidth);
    // A copy, since measuring changes the symbol and the caller's are constant.
    for (def_symbol symbol : symbols) {
        MeasureExtent(symbol);
        TransferSymbol(writer, std::as_const(symbol));
        // One symbol that does not fit discards the whole output. An empty name is refused because
        // ReadSymbols would report such a file as damaged.
        if (!writer.IsValid() || symbol.name.empty())
            return CQvError("Symbolu '"_pl + symbol.name + "' nie można zapisać w pliku z symbolami."_pl)
                .SetErrFileAndLine();
    }
    return writer.Take();
}
