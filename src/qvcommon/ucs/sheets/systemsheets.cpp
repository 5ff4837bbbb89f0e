/*
 * Turns points into names of map sheets and names back into corners, for one coordinate system and
 * its schemes. Both directions work on cells, whose north and west are latitude and longitude
 * where FollowParallels holds and plane x and y elsewhere; ToCells leads into that space and
 * CornersOf out of it. Name and Corners first ask CheckSystem whether the sizes or the extent are
 * there, then build a Grid for the scheme at hand. SheetsAround and NameOf belong together: one
 * gives a block of cells around some points, the other names a cell. The system is held by
 * reference and must outlive the object.
 */
#include "qvcommon/ucs/sheets/systemsheets.h"

#include "qvcommon/geometry/qvrect.h"
#include "qvcommon/text/texttable.h"
#include "qvcommon/ucs/ucstexts.h"

#include <algorithm>
#include <cmath>

namespace qv::sheets {

namespace {

CQvUcs::SheetCorners RectangleOf(const Cell& cell)
{
    const double south = cell.north - cell.height;
    const double middle = cell.west + cell.width / 2, east = cell.west + cell.width;
    return {{cell.north, cell.west}, {cell.north, middle}, {cell.north, east},
            {south, cell.west},      {south, middle},      {south, east}};
}

bool IsInExtent(const CQvUcs& ucs, const CQvPoint2& place)
{
    // The extent of UTM holds for both hemispheres.
    const double latitude = ucs.GetMapEmblemType() == MapEmblemType::Utm ? std::abs(place.x) : place.x;
    return latitude >= ucs.GetFromB() && latitude <= ucs.GetToB() && place.y >= ucs.GetFromL() &&
           place.y <= ucs.GetToL();
}

bool IsUsed(const Scheme& scheme, const Grid& grid, const CQvPoint2& place)
{
    // Only the southern and eastern limits are tested, and both are exclusive: with an origin at x
    // 10000, sections of 5000 and 3 used rows, x must be above -5000.
    return !scheme.used || (place.x > grid.origin.x - scheme.used->rows * grid.section &&
                            place.y < grid.origin.y + scheme.used->columns * grid.sectionWidth);
}

} // namespace

SystemSheets::SystemSheets(const CQvUcs& ucs) : ucs_(ucs), schemes_(SchemesOf(ucs.GetMapEmblemType())) {}

bool SystemSheets::FollowParallels() const
{
    // The system's kind decides this, not schemes_, so passing other schemes to the second
    // constructor leaves the units of cells as they were.
    return !WorldSchemes(ucs_.GetMapEmblemType()).empty();
}

Grid SystemSheets::GridOf(const Scheme& scheme) const
{
    if (FollowParallels())
        return {{0, 0}, ucs_.GetXFrameSize(), ucs_.GetYFrameSize(), scheme.prefix(ucs_)};
    return {ucs_.LeftUpUcs(), ucs_.GetXSectionSize(), ucs_.GetYSectionSize(), scheme.prefix(ucs_)};
}

std::optional<SystemSheets::FormOfScheme> SystemSheets::FindForm(CQvBaseScale::QvScales scale) const
{
    // The first scheme that has the scale wins, so the order of schemes_ matters. The result
    // refers to the scheme and form in that list and copies neither.
    for (const Scheme& scheme : schemes_)
        for (const Form& form : scheme.forms)
            if (form.scale == scale)
                return FormOfScheme{scheme, form};
    return std::nullopt;
}

CQvError SystemSheets::CheckSystem() const
{
    if (!FollowParallels())
        return ucs_.GetXSectionSize() != 0 && ucs_.GetYSectionSize() != 0
                   ? CQvError()
                   : CQvError(CommonText(ucstexts::WrongSystem)).SetErrFileAndLine();
    // Four zeros stand for an extent that was not given; a single value other than zero is enough
    // to pass.
    const bool hasExtent = ucs_.GetFromB() != 0 || ucs_.GetToB() != 0 || ucs_.GetFromL() != 0 || ucs_.GetToL() != 0;
    return hasExtent ? CQvError() : CQvError(CommonText(ucstexts::NoSheetNames)).SetErrFileAndLine();
}

CQvError SystemSheets::OutsideError() const
{
    return FollowParallels() ? CQvError(CommonText(ucstexts::OutsideSystem))
                             : CQvError(CommonText(ucstexts::WrongPoint), {}, CQvUcs::CodeOutsideWindow);
}

CQvPoint2 SystemSheets::ToCells(const CQvPoint2& point) const
{
    if (!FollowParallels())
        return point;
    const GeodeticPoint place = ucs_.GeodesicXYZ2BLH(point);
    return {place.latitude, place.longitude};
}

Result<std::string> SystemSheets::Name(const CQvPoint2& point, CQvBaseScale::QvScales scale) const
{
    if (CQvError error = CheckSystem(); error.IsError())
        return error;
    const auto found = FindForm(scale);
    if (!found)
        return CQvError(CommonText(FollowParallels() ? 3015 : 3043)).SetErrFileAndLine();
    const CQvPoint2 place = ToCells(point);
    // The extent is tested on latitude and longitude, hence after ToCells. Plane systems skip this
    // test and rely on IsUsed and SheetName.
    if (FollowParallels() && !IsInExtent(ucs_, place))
        return OutsideError().SetErrFileAndLine();
    const Grid grid = GridOf(found->scheme);
    const auto name =
        IsUsed(found->scheme, grid, place) ? SheetName(found->scheme, grid, found->form, place) : std::nullopt;
    return name ? Result(*name) : OutsideError().SetErrFileAndLine();
}

std::optional<NamedSheet> SystemSheets::Read(std::string_view name) const
{
    for (const Scheme& scheme : schemes_)
        if (const auto sheet = ReadSheetName(scheme, GridOf(scheme), name))
            return sheet;
    return std::nullopt;
}

Result<CQvUcs::SheetCorners> SystemSheets::Corners(std::string_view name) const
{
    if (CQvError error = CheckSystem(); error.IsError())
        return error;
    const auto sheet = Read(name);
    // A name can be well formed and yet mean no sheet: Read still returns it, with `exists` unset,
    // and it is refused here.
    return sheet && sheet->exists ? Result(CornersOf(sheet->cell))
                                  : CQvError(CommonText(ucstexts::WrongSheetName)).SetErrFileAndLine();
}

CQvUcs::SheetCorners SystemSheets::CornersOf(const Cell& cell) const
{
    CQvUcs::SheetCorners corners = RectangleOf(cell);
    // Each of the six points is converted on its own, so the middles land on the curved image of
    // the parallel instead of halfway along the chord between the corners.
    if (FollowParallels())
        for (CQvPoint2* point : {&corners.upperLeft, &corners.upperMiddle, &corners.upperRight, &corners.lowerLeft,
                                 &corners.lowerMiddle, &corners.lowerRight})
            *point = ucs_.GeodesicBLH2XYZ({point->x, point->y});
    return corners;
}

Cell SystemSheets::Range::At(const Index& index) const
{
    // Rows count southwards and columns eastwards: from a north of 6000 with a height of 500, row
    // 3 begins at 4500.
    return {first.north - index.row * first.height, first.west + index.column * first.width, first.height, first.width};
}

SystemSheets::Range SystemSheets::SheetsAround(std::span<const CQvPoint3> points, CQvBaseScale::QvScales scale) const
{
    const auto found = FindForm(scale);
    if (!found || points.empty())
        return {{}, {0, 0}};
    CQvRect box;
    for (const CQvPoint3& point : points)
        box.Include(ToCells(point));
    const SheetRows all = RowsOfSheets(found->scheme, GridOf(found->scheme), found->form);
    // A line along the edge of sheets touches those on both sides. Straight lines bend against the parallels, by less
    // than a sheet.
    const int margin = FollowParallels() ? 1 : 0;
    // First sheet touched, counted from the north or west edge. With sheets of 1000 and no margin,
    // an offset of 2300 gives 2, while 2000 lies on an edge and gives 1, the sheet before it.
    // Clamping comes before the cast, as a far point could exceed the range of int.
    const auto first = [&](double offset, double size, int count) {
        return static_cast<int>(std::clamp<double>(std::ceil(offset / size) - 1 - margin, 0, count));
    };
    // One past the last sheet touched: 2300 and 2000 both give 3, so a point on the edge at 2000
    // yields sheets 1 and 2. Without a margin, a box wholly outside gets equal ends and thus no
    // sheets.
    const auto end = [&](double offset, double size, int count) {
        return static_cast<int>(std::clamp<double>(std::floor(offset / size) + 1 + margin, 0, count));
    };
    // Offsets run south from the northern edge, so the largest x of the box gives the first row
    // and the smallest x the last.
    const int top = first(all.first.north - box.maxX, all.first.height, all.size.rows);
    const int bottom = end(all.first.north - box.minX, all.first.height, all.size.rows);
    const int left = first(box.minY - all.first.west, all.first.width, all.size.columns);
    const int right = end(box.maxY - all.first.west, all.first.width, all.size.columns);
    return {Range{all.first, {}}.At({top, left}), {bottom - top, right - left}};
}

std::optional<std::string> SystemSheets::NameOf(const Cell& sheet, CQvBaseScale::QvScales scale) const
{
    const auto found = FindForm(scale);
    // The middle lies in one sheet only, whereas corners and edges are shared with neighbours and
    // could round to either.
    const CQvPoint2 middle{sheet.north - sheet.height / 2, sheet.west + sheet.width / 2};
    return found ? SheetName(found->scheme, GridOf(found->scheme), found->form, middle) : std::nullopt;
}

} // namespace qv::sheets
