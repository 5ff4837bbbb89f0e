// The map sheets of a coordinate system: names, scales and corners.
#include "qvcommon/text/texttable.h"
#include "qvcommon/ucs/qvucs.h"
#include "qvcommon/ucs/sheets/schemes.h"

#include <cmath>

using qv::MapEmblemType;
using qv::sheets::Cell;
using qv::sheets::Form;
using qv::sheets::Grid;
using qv::sheets::NamedSheet;
using qv::sheets::Scheme;

namespace {

using Schemes = std::span<const Scheme>;

// In front of all names of the Libyan sheets.
constexpr char LibyanPrefix = 'N';

Schemes RectangularSchemes(const CQvUcs& ucs)
{
    const Schemes city = qv::sheets::CitySchemes(ucs.GetMapEmblemType());
    return city.empty() ? qv::sheets::StateSchemes(ucs.GetMapEmblemType()) : city;
}

Schemes WorldSchemes(const CQvUcs& ucs)
{
    return qv::sheets::WorldSchemes(ucs.GetMapEmblemType());
}

std::string ZoneOf(const Scheme& scheme, const CQvUcs& ucs)
{
    return scheme.zone ? std::to_string(scheme.zone(ucs)) : std::string();
}

Grid PlaneGrid(const Scheme& scheme, const CQvUcs& ucs)
{
    return {ucs.LeftUpUcs(), ucs.GetXSectionSize(), ucs.GetYSectionSize(), ZoneOf(scheme, ucs)};
}

// Latitudes and longitudes in place of x and y.
Grid GeodeticGrid(const CQvUcs& ucs)
{
    return {{0, 0}, ucs.GetXFrameSize(), ucs.GetYFrameSize(), {}};
}

bool HasSections(const CQvUcs& ucs)
{
    return ucs.GetXSectionSize() != 0 && ucs.GetYSectionSize() != 0;
}

CQvError Failure(int text, int code = CQvError::CodeFailed,
                 std::source_location where = std::source_location::current())
{
    return CQvError(qv::CommonText(text), {}, code).SetErrFileAndLine(where);
}

struct FormOfScheme
{
    const Scheme* scheme = nullptr;
    const Form* form = nullptr;
};

std::optional<FormOfScheme> FindForm(Schemes schemes, CQvBaseScale::QvScales scale)
{
    for (const Scheme& scheme : schemes)
        for (const Form& form : scheme.forms)
            if (form.scale == scale)
                return FormOfScheme{&scheme, &form};
    return std::nullopt;
}

qv::Result<std::string> PlaneName(const CQvUcs& ucs, Schemes schemes, const CQvPoint2& point,
                                  CQvBaseScale::QvScales scale)
{
    if (!HasSections(ucs))
        return Failure(3012);
    const auto found = FindForm(schemes, scale);
    if (!found)
        return Failure(3043);
    const auto name = SheetName(*found->scheme, PlaneGrid(*found->scheme, ucs), *found->form, point);
    return name ? qv::Result(*name) : Failure(3011, CQvUcs::CodeOutsideWindow);
}

bool IsInExtent(const CQvUcs& ucs, const qv::GeodeticPoint& place)
{
    // The extent of UTM holds for both hemispheres.
    const double latitude = ucs.GetMapEmblemType() == MapEmblemType::Utm ? std::abs(place.latitude) : place.latitude;
    return latitude >= ucs.GetFromB() && latitude <= ucs.GetToB() && place.longitude >= ucs.GetFromL() &&
           place.longitude <= ucs.GetToL();
}

qv::Result<std::string> WorldName(const CQvUcs& ucs, Schemes schemes, const CQvPoint2& point,
                                  CQvBaseScale::QvScales scale)
{
    const bool hasExtent = ucs.GetFromB() != 0 || ucs.GetToB() != 0 || ucs.GetFromL() != 0 || ucs.GetToL() != 0;
    if (schemes.empty() || !hasExtent)
        return Failure(3013);
    const auto found = FindForm(schemes, scale);
    if (!found)
        return Failure(3015);
    const qv::GeodeticPoint place = ucs.GeodesicXYZ2BLH(point);
    if (!IsInExtent(ucs, place))
        return Failure(3014);
    const auto name =
        SheetName(*found->scheme, GeodeticGrid(ucs), *found->form, CQvPoint2{place.latitude, place.longitude});
    return name ? qv::Result(*name) : Failure(3014);
}

std::optional<NamedSheet> ReadName(const CQvUcs& ucs, std::string_view emblem)
{
    for (const Scheme& scheme : RectangularSchemes(ucs))
        if (const auto sheet = ReadSheetName(scheme, PlaneGrid(scheme, ucs), emblem))
            return sheet;
    // The letter in front of a Libyan name says nothing about the sheet.
    if (ucs.GetMapEmblemType() == MapEmblemType::LibyanUtm)
        emblem.remove_prefix(std::min<std::size_t>(1, emblem.size()));
    for (const Scheme& scheme : WorldSchemes(ucs))
        if (const auto sheet = ReadSheetName(scheme, GeodeticGrid(ucs), emblem))
            return sheet;
    return std::nullopt;
}

CQvUcs::SheetCorners PlaneCorners(const Cell& cell)
{
    const double south = cell.north - cell.height;
    const double middle = cell.west + cell.width / 2, east = cell.west + cell.width;
    return {{cell.north, cell.west}, {cell.north, middle}, {cell.north, east},
            {south, cell.west},      {south, middle},      {south, east}};
}

CQvUcs::SheetCorners GeodeticCorners(const CQvUcs& ucs, const Cell& cell)
{
    CQvUcs::SheetCorners corners = PlaneCorners(cell);
    for (CQvPoint2* point : {&corners.upperLeft, &corners.upperMiddle, &corners.upperRight, &corners.lowerLeft,
                             &corners.lowerMiddle, &corners.lowerRight})
        *point = ucs.GeodesicBLH2XYZ({point->x, point->y});
    return corners;
}

} // namespace

QvPoints3 CQvUcs::SheetCorners::Outline() const
{
    const auto point = [](const CQvPoint2& p, VertexFlags flags = {}) { return CQvPoint3(p.x, p.y, 0, flags); };
    return {point(upperLeft, VertexFlag::OuterContour | VertexFlag::ArcStart),
            point(upperMiddle),
            point(upperRight),
            point(lowerRight, VertexFlag::ArcStart),
            point(lowerMiddle),
            point(lowerLeft),
            point(upperLeft)};
}

QvPoints3 CQvUcs::SheetCorners::Rectangle() const
{
    return {CQvPoint3(upperLeft), CQvPoint3(upperRight), CQvPoint3(lowerRight), CQvPoint3(lowerLeft),
            CQvPoint3(upperLeft)};
}

qv::Result<std::string> CQvUcs::MapName(const CQvPoint2& point, CQvBaseScale::QvScales scale) const
{
    if (!GetAllowedScales().HasAny(scale))
        return Failure(3043);
    if (const Schemes schemes = RectangularSchemes(*this); !schemes.empty())
        return PlaneName(*this, schemes, point, scale);
    const Schemes schemes = WorldSchemes(*this);
    if (schemes.empty())
        return std::string(qv::CommonText(3142));
    qv::Result<std::string> name = WorldName(*this, schemes, point, scale);
    if (!name.IsError() && GetMapEmblemType() == MapEmblemType::LibyanUtm)
        name.value.insert(name.value.begin(), LibyanPrefix);
    return name;
}

qv::Result<std::string> CQvUcs::MapNameTopography(const CQvPoint2& point, CQvBaseScale::QvScales scale) const
{
    return WorldName(*this, WorldSchemes(*this).empty() ? Schemes() : qv::sheets::InternationalScheme(), point, scale);
}

bool CQvUcs::MapNameCtrl(std::string_view emblem, CQvBaseScale::QvScales scale) const
{
    const auto sheet = ReadName(*this, emblem);
    return sheet && (scale == CQvBaseScale::ScaleNone || scale == sheet->scale);
}

qv::Result<CQvBaseScale::QvScales> CQvUcs::Scale4MapName(std::string_view emblem) const
{
    if (RectangularSchemes(*this).empty() && WorldSchemes(*this).empty())
        return CQvBaseScale::ScaleNone;
    const auto sheet = ReadName(*this, emblem);
    return sheet ? qv::Result(sheet->scale) : Failure(3010);
}

qv::Result<CQvUcs::SheetCorners> CQvUcs::GetVertex(std::string_view emblem) const
{
    return IsTopography() ? GetVertexNoRectangular(emblem) : GetVertexRectangular(emblem);
}

qv::Result<CQvUcs::SheetCorners> CQvUcs::GetVertex(const CQvPoint2& point, CQvBaseScale::QvScales scale) const
{
    const auto [emblem, error] = MapName(point, scale);
    return error.IsError() ? qv::Result<SheetCorners>(error) : GetVertex(emblem);
}

qv::Result<CQvUcs::SheetCorners> CQvUcs::GetVertexRectangular(std::string_view emblem) const
{
    if (!WorldSchemes(*this).empty())
        return Failure(3012);
    if (RectangularSchemes(*this).empty())
        return SheetCorners();
    if (!HasSections(*this))
        return Failure(3012);
    const auto sheet = ReadName(*this, emblem);
    return sheet && sheet->exists ? qv::Result(PlaneCorners(sheet->cell)) : Failure(3010);
}

qv::Result<CQvUcs::SheetCorners> CQvUcs::GetVertexNoRectangular(std::string_view emblem) const
{
    if (!RectangularSchemes(*this).empty())
        return Failure(3012);
    if (WorldSchemes(*this).empty())
        return SheetCorners();
    const auto sheet = ReadName(*this, emblem);
    return sheet && sheet->exists ? qv::Result(GeodeticCorners(*this, sheet->cell)) : Failure(3010);
}

qv::Result<CQvUcs::SheetCorners> CQvUcs::GetVertexNoRectangular(const CQvPoint2& point,
                                                                CQvBaseScale::QvScales scale) const
{
    const auto [emblem, error] = MapName(point, scale);
    return error.IsError() ? qv::Result<SheetCorners>(error) : GetVertexNoRectangular(emblem);
}

qv::Result<std::string> CQvUcs::MapNameJS(const CQvPoint2& point) const
{
    const auto schemes = qv::sheets::CadastralSchemes(GetMapEmblemType());
    if (!schemes.empty())
        return PlaneName(*this, schemes, point, CQvBaseScale::Scale10000);
    const bool hasSheets = !RectangularSchemes(*this).empty() || IsTopography();
    if (!hasSheets)
        return std::string(qv::CommonText(3142));
    const bool isKrakow = GetMapEmblemType() == MapEmblemType::Krakow;
    return MapName(point, isKrakow ? CQvBaseScale::Scale2000 : CQvBaseScale::Scale10000);
}

qv::Result<QvPoints3> CQvUcs::GetVertexJS(std::string_view emblem) const
{
    for (const Scheme& scheme : qv::sheets::CadastralSchemes(GetMapEmblemType())) {
        if (!HasSections(*this))
            return Failure(3012);
        const auto sheet = ReadSheetName(scheme, PlaneGrid(scheme, *this), emblem);
        return sheet ? qv::Result(PlaneCorners(sheet->cell).Rectangle()) : Failure(3010);
    }
    const auto [corners, error] = GetVertexRectangular(emblem);
    return error.IsError() ? qv::Result<QvPoints3>(error) : corners.Rectangle();
}
