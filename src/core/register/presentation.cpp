/*
 * Turns the rows of register files into the look of every code at one map scale. Gather picks the
 * rows out once and stores them with their code, file version and scale; Read builds a new
 * presentation from these entries, so another scale needs no second pass over the files. Codes are
 * held as positions in the catalogue, so Read must get the catalogue that Gather saw, in the same
 * order. The Make functions each turn one row into a record, or into nothing when the row is too
 * short or does not apply. Paper measures become metres of ground on the way.
 */
#include "core/register/presentation.h"

#include "qvcommon/base/qvscale.h"
#include "qvcommon/files/linereader.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/tokenizer.h"
#include "qvcommon/text/trim.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

// Styles of line rows that also say how their symbols stand.
constexpr std::uint32_t bandStyle = 0x1000;
// In a directional code this bit lets a symbol row stand without a symbol name.
constexpr std::uint32_t hatchStyle = 0x8000;
// The low five bits, which a symbol row keeps as the edges it follows.
constexpr std::uint32_t edgeStyles = 0x1F;

constexpr std::string_view nameAttribute = "0.0";

// All four parts must be there. At 1:500 a millimetre is 0.5 m, so "0;0;10;20" gives steps of 5 m
// and 10 m.
std::optional<FillGrid> ParseGrid(std::string_view text, double ground)
{
    std::array<double, 4> numbers{};
    qv::Tokenizer tokenizer(text);
    for (double& number : numbers) {
        const auto part = tokenizer.StrTok(';', true);
        if (!part)
            return std::nullopt;
        number = qv::LeadingReal(*part) * ground;
    }
    const auto [offsetX, offsetY, stepX, stepY] = numbers;
    // A grid that advances in neither direction cannot fill anything; one step of zero is
    // accepted.
    if (stepX == 0 && stepY == 0)
        return std::nullopt;
    return FillGrid{offsetX, offsetY, stepX, stepY};
}

std::optional<CODEPRIMITIVESTC> MakeSymbol(const qv::LineValues& values, int version, double ground)
{
    // Rows up to version 2 have no value for turning by hand: it is taken as the opposite of
    // upright, and the parameter stands one place earlier, at 6 instead of 7.
    const bool isOld = version <= 2;
    if (values.Count() < (isOld ? 5 : 6))
        return std::nullopt;
    CODEPRIMITIVESTC symbol;
    symbol.key = values.Integer(2);
    symbol.symbol = CQvDescriptionFormat(values.Text(3));
    symbol.placement = SymbolPlacements::FromBits(values.Bits(4));
    symbol.upright = values.Integer(5) != 0;
    symbol.rotatable = isOld ? !symbol.upright : values.Integer(6) != 0;
    symbol.parameter = values.Integer(isOld ? 6 : 7);
    if (version >= 7)
        symbol.grid = ParseGrid(values.Text(8), ground);
    return symbol;
}

// The name of a pattern in a line row: version 4 brought description formats, where a plain name is quoted.
void SetPattern(CODELINESTC& line, const std::string& text, int version, const qv::LinePatterns& patterns)
{
    // Three characters are the least that leave a name between the quotes. From version 4 on,
    // 'DASH' in quotes gives the name DASH, while unquoted text gives no name and is kept as a
    // format.
    const bool isQuoted = text.size() >= 3 && text.starts_with('\'') && text.ends_with('\'');
    const std::string name = version <= 3 ? text : isQuoted ? text.substr(1, text.size() - 2) : std::string();
    if (name == "CONTINUOUS")
        return;
    // A name without a pattern leaves an old line solid; from version 4 on the text stays as a
    // format. The line keeps an address inside `patterns`, which must outlive the presentation.
    const auto pattern = name.empty() ? patterns.end() : patterns.find(name);
    if (pattern != patterns.end())
        line.pattern = &pattern->second;
    else if (version > 3)
        line.patternFormat = CQvDescriptionFormat(text);
}

std::optional<CODELINESTC> MakeLine(const qv::LineValues& values, int version, double ground, const CODESTC& code,
                                    const qv::LinePatterns& patterns)
{
    constexpr double thinnest = 0.01;
    // Without a pattern value the row draws no line, but MakeSymbolLine may still get symbols from
    // it.
    if (!values.Has(5))
        return std::nullopt;
    CODELINESTC line;
    line.style = values.Bits(2);
    // A width below 0.01 mm, also a missing one that reads as zero, means the width of the code.
    line.width = values.Real(3) < thinnest ? code.width : values.Real(3);
    line.colour = {values.Bits(4)};
    line.offset = values.Real(6) * ground;
    SetPattern(line, values.Text(5), version, patterns);
    return line;
}

std::optional<CODEPRIMITIVESTC> MakeSymbolLine(const qv::LineValues& values, int version, double ground,
                                               const CODESTC& code)
{
    // Reads the same kind of row as MakeLine, for the symbols along the line. Up to version 3 the
    // symbol is a plain name, so it is put in quotes to make a constant format. A spacing of 10 at
    // 1:500 is 5 m when the row has an offset, else 10 m.
    CODEPRIMITIVESTC symbol;
    const std::uint32_t style = values.Bits(2);
    const bool isSlope = code.flags.Has(CodeFlag::Directional);
    symbol.symbol = CQvDescriptionFormat(values.Has(7) && version <= 3 ? "'" + values.Text(7) + "'" : values.Text(7));
    // Without an offset the spacing is in metres.
    symbol.spacing = values.Real(8) * (values.Has(6) ? ground : 1);
    // Rows without a positive spacing are plain lines. A missing symbol is accepted only for the
    // hatching of a directional code.
    if (symbol.spacing <= 0 || (symbol.symbol.IsEmpty() && !(isSlope && (style & hatchStyle))))
        return std::nullopt;
    // The band bit counts for directional codes only; in others the symbols simply follow the
    // line.
    symbol.placement = isSlope && (style & bandStyle) ? SymbolPlacement::Band : SymbolPlacement::AlongLine;
    symbol.scaling = values.Integer(9);
    symbol.lineStyle = style & edgeStyles;
    return symbol;
}

std::optional<CODEDESCSTC> MakeDescription(const qv::LineValues& values, int version, double ground, double nameHeight)
{
    // Version 6 put a colour at place 12 and so moved the format to 13.
    const std::size_t formatValue = version >= 6 ? 13 : 12;
    if (values.Count() < formatValue)
        return std::nullopt;
    constexpr double usualHeight = 1.5;
    CODEDESCSTC description;
    description.attribute = values.Text(2);
    description.label = values.Text(3);
    description.horizontalAlignment = values.Integer(4);
    description.verticalAlignment = values.Integer(5);
    description.offsetX = values.Real(6) * ground;
    description.offsetY = values.Real(7) * ground;
    // A missing placement or turn keeps the default of the record.
    description.placement = static_cast<LabelPlacement>(values.Integer(8, static_cast<int>(description.placement)));
    description.turn = static_cast<LabelTurn>(values.Integer(9, static_cast<int>(description.turn)));
    // The height of a name comes from the caller, not from the row, but only if the row has a
    // height at all. Without one the label gets 1.5 m at every scale. At 1:500 a name height of 2
    // mm gives 1 m.
    description.height = !values.Has(10)                          ? usualHeight
                         : description.attribute == nameAttribute ? nameHeight * ground
                                                                  : values.Real(10) * ground;
    description.flags = qv::Flags<CODEDESCSTC::Flag>::FromBits(static_cast<std::uint8_t>(values.Bits(11)));
    // The default only sets the starting state; ShownNow is the bit for the present one.
    if (description.flags.Has(CODEDESCSTC::Flag::ShownByDefault))
        description.flags |= CODEDESCSTC::Flag::ShownNow;
    if (version >= 6)
        description.colour = {values.Bits(12)};
    description.format = CQvDescriptionFormat(values.Rest(formatValue));
    return description;
}

} // namespace

double qv::GroundPerMillimetre(int scaleBit)
{
    // Millimetres of paper to metres of ground: 1:500 gives 0.5, 1:2000 gives 2.
    return ScaleDenominator(scaleBit) / 1000.0;
}

int qv::ScaleDenominator(int scaleBit)
{
    const auto scale = static_cast<CQvBaseScale::QvScales>(scaleBit);
    // A bit beyond 1:10000 gives 0, and with it every ground measure derived from it becomes 0.
    return scale <= CQvBaseScale::Scale10000 ? CQvScale::GetScaleDenom(scale) : 0;
}

qv::LinePatterns qv::ParseLinePatterns(std::string_view text, double groundPerMillimetre)
{
    constexpr std::size_t mostDashes = 255;
    constexpr std::size_t longestName = 31;
    LinePatterns patterns;
    LineReader reader(text);
    for (std::string_view line; reader.Next(line);) {
        line = Trim(line);
        if (line.empty() || line.starts_with(';'))
            continue;
        Tokenizer tokenizer(line);
        LINEPATTERNDEFSTC pattern;
        pattern.name = ToUpper(tokenizer.StrTok(',', true)->substr(0, longestName));
        // Parts that are no numbers are passed over, and lengths after the 255th are dropped.
        // Signs are lost: "DASH,5,-3" at 1:500 gives 2.5 and 1.5.
        while (const auto value = tokenizer.StrTok(',', true))
            if (const auto length = ParseReal(*value); length && pattern.dashes.size() < mostDashes)
                pattern.dashes.push_back(std::abs(*length) * groundPerMillimetre);
        // The key is a copy because the pattern, with its own name, is moved in the same call. Of
        // equal names the first stays.
        std::string name = pattern.name;
        patterns.try_emplace(std::move(name), std::move(pattern));
    }
    return patterns;
}

// Entries are added to those already there, so several files can be gathered one after another;
// each entry carries the version of its own file.
void qv::PresentationLines::Gather(const RegisterFile& file, int version, const Catalogue& catalogue)
{
    std::unordered_map<long long, std::size_t> codesByNumber;
    // Of codes with the same number the first one counts.
    for (std::size_t i = 0; i < catalogue.codes.size(); ++i)
        codesByNumber.try_emplace(catalogue.codes[i]->number, i);
    // One that was left out has the number of another.
    const auto isCode = [&](std::size_t known, std::string_view value) {
        // A row that gives no name is matched by its number alone.
        const LineValues values(value);
        return !values.Has(2) || EqualNoCase(catalogue.codes[known]->name, values.Name(2));
    };

    constexpr std::size_t none = static_cast<std::size_t>(-1);
    std::size_t code = none;
    const auto add = [&](Kind kind, std::string_view value) {
        // Rows outside a known code are dropped. The leading number is the scale bit, except in a
        // new code's row, where it is the code's number and Read does not use it.
        if (code != none && !value.empty())
            entries_.push_back(
                {kind, static_cast<std::uint8_t>(version), static_cast<int>(LeadingInteger(value)), code, value});
    };
    for (const auto& [key, value] : file.GetLines()) {
        if (key == "KOD") {
            const auto known = codesByNumber.find(LeadingInteger(value));
            code = known == codesByNumber.end() || !isCode(known->second, value) ? none : known->second;
            // Stored although it draws nothing: it tells Read where a definition begins.
            add(Kind::NewCode, value);
        } else if (key == "GRUPA")
            code = none;
        else if (key == "KONFIGURACJA")
            add(Kind::Configuration, value);
        else if (key == "SYMBOL")
            add(Kind::Symbol, value);
        else if (key == "LINIA")
            add(Kind::Line, value);
        else if (key == "OPIS")
            add(Kind::Description, value);
    }
}

qv::ScalePresentation qv::PresentationLines::Read(int scaleBit, double nameHeight, const Catalogue& catalogue,
                                                  const LinePatterns& patterns) const
{
    const double ground = GroundPerMillimetre(scaleBit);
    ScalePresentation result;
    // One place for each code of the catalogue, so a code without rows gets an empty presentation.
    result.codes.resize(catalogue.codes.size());
    const auto append = [](auto& list, auto made) {
        if (made)
            list.push_back(std::move(*made));
    };
    for (const Entry& entry : entries_) {
        CodePresentation& presentation = result.codes[entry.code];
        // A later definition of a code replaces the earlier one whole, even when it has no rows
        // for this scale. The reset must therefore come before the scale is compared.
        if (entry.kind == Kind::NewCode)
            presentation = {};
        if (entry.kind == Kind::NewCode || entry.scaleBit != scaleBit)
            continue;
        const CODESTC& code = *catalogue.codes[entry.code];
        const LineValues values(entry.value);
        switch (entry.kind) {
        case Kind::NewCode:
            break;
        case Kind::Configuration:
            presentation.drawingOrder = values.Integer(2);
            // A missing value counts as 1, which leaves what lies beneath an area visible.
            presentation.display = values.Bits(3, 1);
            break;
        case Kind::Symbol:
            append(presentation.primitives, MakeSymbol(values, entry.version, ground));
            break;
        case Kind::Line:
            // One row may give a line, symbols along it, or both.
            append(presentation.lines, MakeLine(values, entry.version, ground, code, patterns));
            append(presentation.primitives, MakeSymbolLine(values, entry.version, ground, code));
            break;
        case Kind::Description:
            append(presentation.descriptions, MakeDescription(values, entry.version, ground, nameHeight));
            break;
        }
    }
    // Counted only at the end, since a later definition may have discarded labels that were read
    // before.
    for (const CodePresentation& presentation : result.codes)
        for (const CODEDESCSTC& description : presentation.descriptions)
            result.hasNameDescriptions |= description.attribute == nameAttribute;
    return result;
}
