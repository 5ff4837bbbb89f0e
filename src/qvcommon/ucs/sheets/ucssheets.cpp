// The map sheets of a coordinate system, as callers ask for them.
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/texttable.h"
#include "qvcommon/ucs/sheets/systemsheets.h"
#include "qvcommon/ucs/ucstexts.h"

#include <numbers>

using qv::MapEmblemType;
using qv::sheets::SystemSheets;

namespace {

// Replaces only the schemes. Grid and units still follow the system's own kind, so callers must
// first know that it follows parallels, as MapNameTopography checks.
SystemSheets InternationalSheets(const CQvUcs& ucs)
{
    return {ucs, qv::sheets::WorldSchemes(MapEmblemType::Topographic)};
}

using CornersOfName = qv::Result<CQvUcs::SheetCorners> (CQvUcs::*)(std::string_view) const;

// Names the sheet at the point, then hands that name to `cornersOf`. The scale must therefore be
// an allowed one, and an error from naming is passed on before `cornersOf` can refuse the system.
// A system without sheets gets through as well: MapName gives it the Unknown text without an
// error, and the functions passed here answer with default corners whatever the name.
qv::Result<CQvUcs::SheetCorners> CornersAt(const CQvUcs& ucs, const CQvPoint2& point, CQvBaseScale::QvScales scale,
                                           CornersOfName cornersOf)
{
    const auto [name, error] = ucs.MapName(point, scale);
    return error.IsError() ? qv::Result<CQvUcs::SheetCorners>(error) : (ucs.*cornersOf)(name);
}

} // namespace

QvPoints3 CQvUcs::SheetCorners::Outline() const
{
    const auto point = [](const CQvPoint2& p, VertexFlags flags = {}) { return CQvPoint3(p.x, p.y, 0, flags); };
    // A closed ring that begins and ends at the upper left. The two arc starts stand before the
    // middles of the upper and lower edges, where parallels may bend; the sides between them have
    // no middle and stay straight.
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
    // The middles are left out, so this suits sheets with straight edges; the first corner is
    // repeated to close the ring.
    return {CQvPoint3(upperLeft), CQvPoint3(upperRight), CQvPoint3(lowerRight), CQvPoint3(lowerLeft),
            CQvPoint3(upperLeft)};
}

qv::Result<std::string> CQvUcs::MapName(const CQvPoint2& point, CQvBaseScale::QvScales scale) const
{
    if (!GetAllowedScales().HasAny(scale))
        return CQvError(qv::CommonText(qv::ucstexts::WrongScale)).SetErrFileAndLine();
    const SystemSheets sheets(*this);
    // Having no schemes is not an error: the caller receives the Unknown text as an ordinary name.
    return sheets.IsEmpty() ? std::string(qv::CommonText(qv::ucstexts::Unknown)) : sheets.Name(point, scale);
}

qv::Result<std::string> CQvUcs::MapNameTopography(const CQvPoint2& point, CQvBaseScale::QvScales scale) const
{
    if (!SystemSheets(*this).FollowParallels())
        return CQvError(qv::CommonText(qv::ucstexts::NoSheetNames)).SetErrFileAndLine();
    return InternationalSheets(*this).Name(point, scale);
}

double CQvUcs::GetAngleToFrame(const CQvPoint2& point, CQvBaseScale::QvScales scale) const
{
    // Naming also serves as the test that the system follows parallels and that the point lies in
    // its extent. If it fails, the result is a right angle in radians, that between the x and y
    // axes.
    const auto name = MapNameTopography(point, scale);
    if (name.IsError())
        return std::numbers::pi / 2;
    // Taking the value directly relies on the name having just come from the same international
    // schemes.
    const SheetCorners corners = InternationalSheets(*this).Corners(name.value).value;
    return GMVectAngle(corners.upperLeft, corners.upperRight);
}

bool CQvUcs::MapNameCtrl(std::string_view emblem, CQvBaseScale::QvScales scale) const
{
    const auto sheet = SystemSheets(*this).Read(emblem);
    // ScaleNone accepts a sheet of whatever scale. Only the reading counts: the `exists` flag that
    // Corners asks for is not consulted.
    return sheet && (scale == CQvBaseScale::ScaleNone || scale == sheet->scale);
}

qv::Result<CQvBaseScale::QvScales> CQvUcs::Scale4MapName(std::string_view emblem) const
{
    const SystemSheets sheets(*this);
    // A system without sheets yields ScaleNone and no error, so callers can tell it from a name
    // that could not be read.
    if (sheets.IsEmpty())
        return CQvBaseScale::ScaleNone;
    const auto sheet = sheets.Read(emblem);
    return sheet ? qv::Result(sheet->scale)
                 : CQvError(qv::CommonText(qv::ucstexts::WrongSheetName)).SetErrFileAndLine();
}

qv::Result<CQvUcs::SheetCorners> CQvUcs::GetVertex(std::string_view emblem) const
{
    return IsTopography() ? GetVertexNoRectangular(emblem) : GetVertexRectangular(emblem);
}

qv::Result<CQvUcs::SheetCorners> CQvUcs::GetVertex(const CQvPoint2& point, CQvBaseScale::QvScales scale) const
{
    // The parameter type of CornersAt picks the overload that takes a name; the one that takes a
    // point would call itself again.
    return CornersAt(*this, point, scale, &CQvUcs::GetVertex);
}

qv::Result<CQvUcs::SheetCorners> CQvUcs::GetVertexRectangular(std::string_view emblem) const
{
    const SystemSheets sheets(*this);
    // This comes before the test of the kind, so a system without sheets returns default corners
    // instead of an error.
    if (sheets.IsEmpty())
        return SheetCorners();
    return sheets.FollowParallels() ? CQvError(qv::CommonText(qv::ucstexts::WrongSystem)).SetErrFileAndLine()
                                    : sheets.Corners(emblem);
}

qv::Result<CQvUcs::SheetCorners> CQvUcs::GetVertexRectangular(const CQvPoint2& point,
                                                              CQvBaseScale::QvScales scale) const
{
    return CornersAt(*this, point, scale, &CQvUcs::GetVertexRectangular);
}

qv::Result<CQvUcs::SheetCorners> CQvUcs::GetVertexNoRectangular(std::string_view emblem) const
{
    const SystemSheets sheets(*this);
    // As in GetVertexRectangular, a system without sheets gets default corners and no error; the
    // two functions differ only in which kind of system they refuse.
    if (sheets.IsEmpty())
        return SheetCorners();
    return sheets.FollowParallels() ? sheets.Corners(emblem)
                                    : CQvError(qv::CommonText(qv::ucstexts::WrongSystem)).SetErrFileAndLine();
}

qv::Result<CQvUcs::SheetCorners> CQvUcs::GetVertexNoRectangular(const CQvPoint2& point,
                                                                CQvBaseScale::QvScales scale) const
{
    return CornersAt(*this, point, scale, &CQvUcs::GetVertexNoRectangular);
}

qv::Result<std::string> CQvUcs::MapNameJS(const CQvPoint2& point) const
{
    // Cadastral schemes take precedence over the system's own and are asked directly, without
    // MapName's test of the allowed scales.
    if (const SystemSheets serial(*this, qv::sheets::CadastralSchemes(GetMapEmblemType())); !serial.IsEmpty())
        return serial.Name(point, CQvBaseScale::Scale10000);
    const SystemSheets sheets(*this);
    if (sheets.IsEmpty() || GetMapEmblemType() == MapEmblemType::Topographic)
        return std::string(qv::CommonText(qv::ucstexts::Unknown));
    // Without cadastral schemes the name comes from the ordinary sheets, at 1:2000 for this one
    // kind and 1:10000 for the others, and the scale must be allowed.
    const bool isKrakow = GetMapEmblemType() == MapEmblemType::Krakow;
    return MapName(point, isKrakow ? CQvBaseScale::Scale2000 : CQvBaseScale::Scale10000);
}

qv::Result<QvPoints3> CQvUcs::GetVertexJS(std::string_view emblem) const
{
    const SystemSheets serial(*this, qv::sheets::CadastralSchemes(GetMapEmblemType()));
    // Makes the same choice as MapNameJS, so that cadastral names are read by the schemes that
    // made them. The fallback refuses systems that follow parallels.
    const auto [corners, error] = serial.IsEmpty() ? GetVertexRectangular(emblem) : serial.Corners(emblem);
    return error.IsError() ? qv::Result<QvPoints3>(error) : corners.Rectangle();
}
