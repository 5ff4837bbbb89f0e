// The sheets that an area, a line or a point touches.
#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/text/texttable.h"
#include "qvcommon/ucs/sheets/systemsheets.h"
#include "qvcommon/ucs/ucstexts.h"

#include <algorithm>
#include <unordered_set>

using qv::sheets::SystemSheets;

namespace {

using Names = std::vector<std::string>;

// Less of a sheet than this does not count; metres or square metres.
constexpr double leastShare = 0.01;

// The edges of sheets are arcs around the pole, and areas may have round corners.
QvPoints3 WithoutArcs(std::span<const CQvPoint3> line)
{
    return GMArcPoly2Poly(line, qv::Degree / 10);
}

// A contour of two points is a line and is measured by its length in the sheet, others by the area
// they share with it. NamesAround must measure the whole contour by the same test, or its
// subtraction would mix metres with square metres.
double ShareOf(std::span<const CQvPoint3> contour, std::span<const CQvPoint3> sheet)
{
    return contour.size() == 2 ? GMPolyIntLen1Seg(sheet, contour[0], contour[1]) : GMPolyIntArea(contour, sheet);
}

struct Share
{
    double size = 0;
    std::string name;
};

std::vector<Share> SharesOf(const SystemSheets& sheets, std::span<const CQvPoint3> contour,
                            CQvBaseScale::QvScales scale)
{
    const SystemSheets::Range range = sheets.SheetsAround(contour, scale);
    std::vector<Share> shares;
    for (int row = 0; row < range.size.rows; ++row)
        for (int column = 0; column < range.size.columns; ++column) {
            const auto cell = range.At({row, column});
            const double share = ShareOf(contour, WithoutArcs(sheets.CornersOf(cell).Outline()));
            // Cells of the range that the contour does not reach, or merely grazes, drop out here;
            // a share of exactly 0.01 does not count either.
            if (share <= leastShare)
                continue;
            // A cell without a name is passed over, so its share stays uncovered and NamesAround
            // can notice it.
            if (auto name = sheets.NameOf(cell, scale))
                shares.push_back({share, std::move(*name)});
        }
    return shares;
}

qv::Result<Names> NamesAround(const CQvUcs& ucs, std::span<const CQvPoint3> contour, CQvBaseScale::QvScales scale)
{
    const SystemSheets sheets(ucs);
    std::vector<Share> shares = SharesOf(sheets, contour, scale);
    // The largest share comes first. Equal shares are ordered by name, so that the result does not
    // depend on the order in which cells were visited.
    std::ranges::sort(
        shares, [](const Share& a, const Share& b) { return a.size != b.size ? a.size > b.size : a.name < b.name; });

    const double whole = contour.size() == 2 ? GMPolyLen(contour) : GMPolyArea(contour);
    double missing = whole;
    Names names;
    for (Share& share : shares) {
        missing -= share.size;
        names.push_back(std::move(share.name));
    }
    // Sheets that were left out for a small share, and rounding.
    const double tolerance = leastShare * (1 + static_cast<double>(names.size())) + whole * 1e-8;
    // For 3 names and an area of 1,000,000 square metres the tolerance is 0.04 + 0.01 = 0.05. If
    // more than that is uncovered, the names found are still returned, together with the error.
    if (missing > tolerance)
        return {std::move(names), sheets.OutsideError().SetErrFileAndLine()};
    return names;
}

qv::Result<Names> NamesOfContour(const CQvUcs& ucs, std::span<const CQvPoint3> contour, CQvBaseScale::QvScales scale)
{
    if (contour.size() > 1)
        return NamesAround(ucs, WithoutArcs(contour), scale);
    // A single point has neither length nor area, so its sheet is asked for directly. The contour
    // must not be empty here.
    auto [name, error] = ucs.MapName(contour.front(), scale);
    return error.IsError() ? qv::Result<Names>(error) : Names{std::move(name)};
}

} // namespace

// Names come contour by contour, in each by falling share, and a repeated name is dropped. An
// error ends the loop but keeps the names collected so far; an empty area gives an empty list and
// no error.
qv::Result<std::vector<std::string>> CQvUcs::GetMapEmblemArrFromArea(std::span<const CQvPoint3> area,
                                                                     CQvBaseScale::QvScales scale) const
{
    if (!GetAllowedScales().HasAny(scale))
        return CQvError(qv::CommonText(qv::ucstexts::WrongScale)).SetErrFileAndLine();
    if (std::ranges::any_of(area, &CQvPoint3::IsNull))
        return CQvError(qv::CommonText(qv::ucstexts::WrongPoint), {}, CodeOutsideWindow).SetErrFileAndLine();
    qv::Result<Names> all{Names()};
    std::unordered_set<std::string> known;
    // The search starts behind the first point, which may carry the flag itself. So each contour
    // has at least one point and the loop advances.
    for (auto rest = area; !rest.empty() && !all.IsError();) {
        // Holes belong to the contour before them.
        const auto next = std::find_if(rest.begin() + 1, rest.end(),
                                       [](const CQvPoint3& p) { return p.flags.Has(VertexFlag::OuterContour); });
        const auto length = static_cast<std::size_t>(next - rest.begin());
        auto [names, error] = NamesOfContour(*this, rest.first(length), scale);
        for (std::string& name : names)
            if (known.insert(name).second)
                all.value.push_back(std::move(name));
        all.error = std::move(error);
        rest = rest.subspan(length);
    }
    return all;
}
