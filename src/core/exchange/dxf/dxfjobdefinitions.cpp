#include "core/exchange/dxf/dxfjobdefinitions.h"

#include "core/exchange/dxf/dxfsymbols.h"
#include "core/presentation/symbols.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <cmath>

namespace qv {

namespace {

// Dashes and gaps take turns in patterns of the job: what is missing between two dashes, or two gaps, is put in as
// short as can be, and so is a dot.
std::vector<double> DashesOf(const CQvDxfLineType& type, double scale)
{
    constexpr double shortest = 0.01, longest = 327; // a job with others could not be saved
    constexpr std::size_t mostDashes = 254;
    std::vector<double> dashes;
    for (const CQvDxfLineType::Element& element : type.pattern) {
        if (element.IsShape())
            continue;
        const bool isGap = element.dash < 0, wantsGap = dashes.size() % 2 != 0;
        if (isGap != wantsGap)
            dashes.push_back(shortest);
        dashes.push_back(std::clamp(std::abs(element.dash * scale), shortest, longest));
    }
    if (dashes.size() % 2 != 0)
        dashes.push_back(shortest);
    dashes.resize(std::min(dashes.size(), mostDashes));
    return dashes;
}

// The job file keeps hundredths.
bool IsSame(const LINEPATTERNDEFSTC& a, const LINEPATTERNDEFSTC& b)
{
    constexpr double tolerance = 0.01;
    return std::ranges::equal(a.dashes, b.dashes, [](double x, double y) { return std::abs(x - y) < tolerance; });
}

// Blocks repeat the first point of a fill at its end, symbols need not.
std::span<const CQvPoint2> WithoutClosingPoint(const QvPoints2& contour)
{
    const bool isClosed = contour.size() > 1 && contour.front() == contour.back();
    return std::span(contour).first(contour.size() - isClosed);
}

bool IsSame(const def_symbol& a, const def_symbol& b)
{
    const auto sameLine = [](const def_symbolline& x, const def_symbolline& y) {
        return x.colour == y.colour && x.points == y.points;
    };
    const auto sameContour = [](const QvPoints2& x, const QvPoints2& y) {
        return std::ranges::equal(WithoutClosingPoint(x), WithoutClosingPoint(y));
    };
    const auto sameSolid = [&](const def_symbolsolid& x, const def_symbolsolid& y) {
        return x.colour == y.colour && std::ranges::equal(x.contours, y.contours, sameContour);
    };
    return std::ranges::equal(a.lines, b.lines, sameLine) && std::ranges::equal(a.solids, b.solids, sameSolid);
}

bool FitsJobFile(const def_symbol& symbol)
{
    constexpr std::size_t most = 65535;
    constexpr double farthest = 2e7; // metres
    const auto isShort = [](const auto& list) { return list.size() <= most; };
    const auto isNear = [](double place) { return std::abs(place) <= farthest; };
    return isShort(symbol.lines) && isShort(symbol.solids) && isShort(symbol.texts) && isNear(symbol.size) &&
           isNear(symbol.lowest.x) && isNear(symbol.lowest.y) && isNear(symbol.highest.x) && isNear(symbol.highest.y) &&
           std::ranges::all_of(symbol.lines, isShort, &def_symbolline::points) &&
           std::ranges::all_of(symbol.solids, [&](const def_symbolsolid& solid) {
               return isShort(solid.contours) && std::ranges::all_of(solid.contours, isShort);
           });
}

// Drawings call different things alike, above all "*U1" and "DASHED". The later one gets a number.
template <typename Definition, typename IsTaken>
const Definition* KeepDefinition(JobDrawing& drawing, Definition made, IsTaken isTaken,
                                 const Definition* (JobDrawing::*find)(std::string_view) const,
                                 const Definition* (JobDrawing::*add)(Definition))
{
    const std::string name = made.name;
    for (int number = 2;; ++number) {
        if (!isTaken(made.name)) {
            const Definition* known = (drawing.*find)(made.name);
            if (!known)
                return (drawing.*add)(std::move(made));
            if (IsSame(*known, made))
                return known;
        }
        const std::string ending = Format("~%i", number);
        made.name = name.substr(0, LongestDxfName - ending.size()) + ending;
    }
}

} // namespace

const LINEPATTERNDEFSTC* DxfJobDefinitions::PatternOf(const CQvDxfLineType& type, double scale)
{
    std::string name = type.name;
    if (scale != 1)
        name += Format("_%i", static_cast<int>(scale * 100));
    name = ToUpper(DxfName(name));
    const auto [place, isNew] = patterns_.try_emplace(name);
    if (isNew)
        place->second = KeepDefinition<LINEPATTERNDEFSTC>(
            database_.Drawing(), {name, DashesOf(type, scale)}, [](std::string_view) { return false; },
            &JobDrawing::FindLinePattern, &JobDrawing::AddLinePattern);
    return place->second;
}

const def_symbol* DxfJobDefinitions::SymbolOf(std::string_view name, const CQvDxfBlock* block)
{
    const auto [place, isNew] = symbols_.try_emplace(ToUpper(name));
    if (isNew)
        place->second = FindSymbol(name, block);
    return place->second;
}

const def_symbol* DxfJobDefinitions::FindSymbol(std::string_view name, const CQvDxfBlock* block)
{
    if (!block)
        return OwnSymbol(GetSymbolDef(database_, name));
    def_symbol symbol = SymbolFromBlock(*block);
    if (!FitsJobFile(symbol))
        return nullptr;
    // The map shows a name of the code set as the code set does, whatever the drawing meant by it.
    const auto ofCodeSet = [this](std::string_view wanted) {
        const def_symbol* known = GetSymbolDef(database_, wanted);
        return known == database_.Drawing().FindBlockDef(wanted) ? nullptr : known;
    };
    if (const def_symbol* known = ofCodeSet(symbol.name); known && IsSame(*known, symbol))
        return OwnSymbol(known);
    return KeepDefinition(
        database_.Drawing(), std::move(symbol), [&](std::string_view wanted) { return ofCodeSet(wanted) != nullptr; },
        &JobDrawing::FindBlockDef, &JobDrawing::AddBlockDef);
}

const def_symbol* DxfJobDefinitions::UnknownSymbol()
{
    return OwnSymbol(database_.GetRegister().GetCommonSymbolDef("UNKNOWN"));
}

// Elements of the drawing stand on symbols of its own, which do not change with the map scale.
const def_symbol* DxfJobDefinitions::OwnSymbol(const def_symbol* symbol)
{
    if (!symbol)
        return nullptr;
    JobDrawing& drawing = database_.Drawing();
    const def_symbol* own = drawing.FindBlockDef(symbol->name);
    return own ? own : drawing.AddBlockDef(*symbol);
}

} // namespace qv
