#include "qvcommon/ucs/qvucs.h"

#include "qvcommon/files/filemessage.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/gmround.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/texttable.h"
#include "qvcommon/ucs/ucstexts.h"

#include <algorithm>
#include <cmath>

using qv::MapEmblemType;
using qv::MapProjectionType;
using qv::UcsDefinition;

namespace {

// Windows of the systems without a projection, in map sections from the origin of their sheets.
struct SectionWindow
{
    MapEmblemType emblemType;
    int bottom;
    int top;
    int left;
    int right;
};

constexpr SectionWindow sectionWindows[] = {
    {MapEmblemType::Local, -20000, 20000, -12500, 12500},
    {MapEmblemType::Poznan, -50, 50, -50, 50},
    {MapEmblemType::Opm, 0, 100, 0, 100},
    {MapEmblemType::ZielonaGora, 0, 30, 0, 20},
    {MapEmblemType::Radom, -20, 20, -20, 20},
    {MapEmblemType::Warszawa, -70, 65, -70, 45},
    {MapEmblemType::Szczecin, 0, 80, -30, 10},
    {MapEmblemType::Lodz, -40, 50, -50, 50},
    {MapEmblemType::Pyrzyce, 0, 50, 0, 50},
    {MapEmblemType::Olsztyn, 0, 60, 0, 50},
    {MapEmblemType::Opole, -40, 0, 0, 30},
    {MapEmblemType::Sgrow, 0, 73, 0, 43},
    {MapEmblemType::Rauenberg, -20, 0, 0, 10},
    {MapEmblemType::OstrowWlkp, -16, 0, 0, 14},
    {MapEmblemType::BielskoBiala, 0, 30, 0, 30},
    {MapEmblemType::Krakow, -19, 0, 0, 20},
};

bool Is1965Zone(MapEmblemType type)
{
    return type >= MapEmblemType::System1965Zone1 && type <= MapEmblemType::System1965Zone5;
}

// Systems whose zone is named by its central meridian.
bool IsMeridianZone(MapEmblemType type)
{
    switch (type) {
    case MapEmblemType::System2000:
    case MapEmblemType::System1942By3:
    case MapEmblemType::System1942By6:
    case MapEmblemType::Utm:
    case MapEmblemType::LibyanUtm:
    case MapEmblemType::LibyanEld:
        return true;
    default:
        return false;
    }
}

bool HasGeodeticExtent(MapEmblemType type)
{
    return IsMeridianZone(type) || Is1965Zone(type) || type == MapEmblemType::System1992 ||
           type == MapEmblemType::Topographic;
}

qv::Projection MakeProjection(const UcsDefinition& definition)
{
    const auto& parameters = definition.parameters;
    const qv::GeodeticPoint centre{parameters[UcsDefinition::OriginLatitude],
                                   parameters[UcsDefinition::CentralMeridian]};
    const double scale = parameters[UcsDefinition::Scale];
    CQvPoint2 origin{parameters[UcsDefinition::FalseNorthing], parameters[UcsDefinition::FalseEasting]};

    switch (definition.projectionType) {
    case MapProjectionType::Series:
        if (Is1965Zone(definition.emblemType))
            return qv::Projection::QuasiStereographic(definition.ellipsoid, centre, scale, origin);
        // The Libyan systems, which take this way, count their false northing southward.
        origin.x = -origin.x;
        if (qv::EqualNoCase(definition.name, "LUCS") && definition.ellipsoid == qv::Wgs84)
            return qv::Projection::ConformalConic({definition.ellipsoid, centre, scale, origin});
        [[fallthrough]];
    case MapProjectionType::GaussKrueger:
        return qv::Projection::GaussKrueger(definition.ellipsoid, centre.longitude, scale, origin);
    case MapProjectionType::QuasiStereographic:
        return qv::Projection::QuasiStereographic(definition.ellipsoid, centre, scale, origin);
    default:
        return {};
    }
}

} // namespace

CQvUcs::CQvUcs(const UcsDefinition& definition) : definition_(definition), projection_(MakeProjection(definition))
{
    // A system without a window accepts no point, which says enough.
    window_ = UcsWindow().value;
}

qv::Result<CQvUcs> CQvUcs::GetQvUcs(std::string_view name)
{
    const auto systems = qv::BuiltInSystems();
    const auto found = std::ranges::find(systems, name, &UcsDefinition::name);
    if (found == systems.end())
        return CQvError(qv::FilledText(6001, {name})).SetErrFileAndLine();
    return CQvUcs(*found);
}

std::vector<CQvUcs::CNameDescription> CQvUcs::GetNameUcsArr()
{
    std::vector<CNameDescription> names;
    for (const UcsDefinition& system : qv::BuiltInSystems())
        names.push_back({std::string(system.name), std::string(system.description)});
    return names;
}

bool CQvUcs::IsSameAs(const CQvUcs& other) const
{
    const UcsDefinition& a = definition_;
    const UcsDefinition& b = other.definition_;
    return a.ellipsoid.semiMajorAxis == b.ellipsoid.semiMajorAxis &&
           a.ellipsoid.inverseFlattening == b.ellipsoid.inverseFlattening && a.primeMeridian == b.primeMeridian &&
           a.allowedScales == b.allowedScales && a.emblemType == b.emblemType && a.projectionType == b.projectionType &&
           a.parameters == b.parameters && a.xSectionSize == b.xSectionSize && a.ySectionSize == b.ySectionSize &&
           a.xFrameSize == b.xFrameSize && a.yFrameSize == b.yFrameSize;
}

bool CQvUcs::IsCorrection() const
{
    const MapEmblemType type = definition_.emblemType;
    if (type == MapEmblemType::Topographic)
        return definition_.projectionType == MapProjectionType::GaussKrueger;
    return HasGeodeticExtent(type);
}

bool CQvUcs::IsGeodesic() const
{
    const MapEmblemType type = definition_.emblemType;
    return (type >= MapEmblemType::Local && type <= MapEmblemType::System2000) || Is1965Zone(type) ||
           type >= MapEmblemType::LibyanEld;
}

bool CQvUcs::IsTopography() const
{
    switch (definition_.emblemType) {
    case MapEmblemType::System1992:
    case MapEmblemType::System1942By3:
    case MapEmblemType::System1942By6:
    case MapEmblemType::Utm:
    case MapEmblemType::LibyanUtm:
        return true;
    default:
        return false;
    }
}

int CQvUcs::GetZone() const
{
    if (IsMeridianZone(definition_.emblemType))
        return static_cast<int>(definition_.parameters[UcsDefinition::CentralMeridian] / 3600);
    return GetUcsZone();
}

int CQvUcs::GetUcsZone() const
{
    if (!Is1965Zone(definition_.emblemType))
        return 0;
    return static_cast<int>(definition_.emblemType) - static_cast<int>(MapEmblemType::System1965Zone1) + 1;
}

qv::GeocentricPoint CQvUcs::GeocentricBLH2XYZ(const qv::GeodeticPosition& position) const
{
    if (position.point.IsNull() || !qv::IsSet(definition_.ellipsoid.semiMajorAxis))
        return {};
    qv::GeodeticPosition fromGreenwich = position;
    fromGreenwich.point.longitude += definition_.primeMeridian * qv::RadiansToSeconds;
    return qv::ToGeocentric(fromGreenwich, definition_.ellipsoid);
}

qv::GeodeticPosition CQvUcs::GeocentricXYZ2BLH(const qv::GeocentricPoint& point) const
{
    if (!qv::IsSet(point.x) || !qv::IsSet(definition_.ellipsoid.semiMajorAxis))
        return {};
    qv::GeodeticPosition position = qv::FromGeocentric(point, definition_.ellipsoid);
    position.point.longitude -= definition_.primeMeridian * qv::RadiansToSeconds;
    return position;
}

CQvUcs::Window CQvUcs::ProjectedExtent() const
{
    // Meridians converge and parallels bend, so the extremes lie at the corners or on the central meridian.
    const double central =
        std::clamp(definition_.parameters[UcsDefinition::CentralMeridian], definition_.fromL, definition_.toL);
    Window window{qv::NotSet, -qv::NotSet, qv::NotSet, -qv::NotSet};
    for (const double latitude : {definition_.fromB, definition_.toB})
        for (const double longitude : {definition_.fromL, central, definition_.toL}) {
            const CQvPoint2 point = GeodesicBLH2XYZ({latitude, longitude});
            window.bottom = std::min(window.bottom, point.x);
            window.top = std::max(window.top, point.x);
            window.left = std::min(window.left, point.y);
            window.right = std::max(window.right, point.y);
        }
    return window;
}

qv::Result<CQvUcs::Window> CQvUcs::UcsWindow() const
{
    const UcsDefinition& d = definition_;
    if (d.xSectionSize == 0 || d.ySectionSize == 0)
        return CQvError(qv::CommonText(qv::ucstexts::WrongSystem)).SetErrFileAndLine();

    const auto sections = std::ranges::find(sectionWindows, d.emblemType, &SectionWindow::emblemType);
    if (sections != std::end(sectionWindows)) {
        const double x = GetFalseNorthing();
        const double y = GetFalseEasting();
        return Window{x + sections->bottom * d.xSectionSize, x + sections->top * d.xSectionSize,
                      y + sections->left * d.ySectionSize, y + sections->right * d.ySectionSize};
    }
    const bool emptyExtent = d.fromB == 0 && d.toB == 0 && d.fromL == 0 && d.toL == 0;
    if (!HasGeodeticExtent(d.emblemType) || emptyExtent)
        return CQvError(qv::CommonText(qv::ucstexts::WrongKind)).SetErrFileAndLine();
    return ProjectedExtent();
}

CQvError CQvUcs::CheckCoordinates(const CQvPoint2& point) const
{
    if (window_.Contains(point))
        return {};
    return CQvError(qv::CommonText(qv::ucstexts::WrongPoint), {}, CodeOutsideWindow).SetErrFileAndLine();
}

std::string CQvUcs::Sec2DegMinSecStr(double seconds)
{
    // Rounded before it is split, so that no 60 seconds appear.
    const long long parts = std::llround(std::abs(GMRound(seconds, -4)) * 10000);
    const auto twoDigits = [](long long number) { return (number < 10 ? "0" : "") + std::to_string(number); };
    const long long minutes = parts / 600000;
    return (seconds < 0 && parts != 0 ? "-" : "") + std::to_string(minutes / 60) + "° "_pl + twoDigits(minutes % 60) +
           "' " + twoDigits(parts % 600000 / 10000) + "." + std::to_string(10000 + parts % 10000).substr(1) + "\"";
}

CQvUcs::GeodeticTexts CQvUcs::GeodesicXYZ2BLHStr(const CQvPoint2& point, bool asDegMinSec) const
{
    const qv::GeodeticPoint place = GeodesicXYZ2BLH(point);
    if (place.IsNull())
        return {};
    const auto text = [&](double seconds) {
        return asDegMinSec ? Sec2DegMinSecStr(seconds) : qv::FormatGeneral(seconds / 3600);
    };
    return {text(place.latitude), text(place.longitude)};
}
