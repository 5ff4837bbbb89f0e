// What defines a coordinate system, and the list of the built-in ones.
#pragma once

#include "qvcommon/base/qvscale.h"
#include "qvcommon/ucs/ellipsoid.h"

#include <array>
#include <span>
#include <string_view>

namespace qv {

// The kind of a system decides its map sheets, its window and its corrections.
enum class MapEmblemType
{
    None = 0,
    Local = 1,
    Poznan = 2,
    Opm = 3,
    ZielonaGora = 4,
    Radom = 5,
    Warszawa = 6,
    Szczecin = 7,
    Lodz = 8,
    System2000 = 9,
    System1992 = 13,
    System1942By3 = 14,
    System1942By6 = 18,
    Utm = 19,
    System1965Zone1 = 22,
    System1965Zone2 = 23,
    System1965Zone3 = 24,
    System1965Zone4 = 25,
    System1965Zone5 = 26,
    Topographic = 27,
    LibyanUtm = 28,
    LibyanEld = 29,
    Pyrzyce = 30,
    Olsztyn = 31,
    Opole = 32,
    Sgrow = 33,
    Rauenberg = 34,
    OstrowWlkp = 35,
    BielskoBiala = 36,
    Krakow = 37,
};

enum class MapProjectionType
{
    None = 0,
    GaussKrueger = 1,
    QuasiStereographic = 6,
    Series = 8, // quasi-stereographic in the 1965 zones 1 to 4, Gauss-Krüger elsewhere
    Local = 9,  // no way to latitude and longitude
};

// The texts are literals: a system keeps only views of them.
struct UcsDefinition
{
    // Places in `parameters`. The two between them are read by no computation, but tell systems apart.
    enum Parameter
    {
        OriginLatitude = 0,
        CentralMeridian = 1,
        Scale = 4,
        FalseEasting = 5,
        FalseNorthing = 6
    };

    std::string_view name;
    std::string_view description;
    MapEmblemType emblemType = MapEmblemType::None;
    MapProjectionType projectionType = MapProjectionType::None;
    Ellipsoid ellipsoid;
    double primeMeridian = NotSet; // radians
    QvScaleSet allowedScales;
    std::array<double, 7> parameters{};
    double xSectionSize = 0;
    double ySectionSize = 0;
    double xFrameSize = 0;
    double yFrameSize = 0;
    // The geodetic extent, arc-seconds.
    double fromB = 0;
    double toB = 0;
    double fromL = 0;
    double toL = 0;
    int epsgCode = 0;
};

std::span<const UcsDefinition> BuiltInSystems();

} // namespace qv
