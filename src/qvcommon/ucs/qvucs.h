// A coordinate system of maps: its name, ellipsoid, projection, window of valid coordinates and map scales.
// A system is a small value; make it once per job or per transformation and use it from any thread.
#pragma once

#include "qvcommon/base/qverror.h"
#include "qvcommon/base/qvpoint.h"
#include "qvcommon/base/qvvector.h"
#include "qvcommon/base/result.h"
#include "qvcommon/ucs/geocentric.h"
#include "qvcommon/ucs/projection.h"
#include "qvcommon/ucs/ucsdefinition.h"

#include <span>
#include <string>
#include <string_view>
#include <vector>

class CQvUcs
{
public:
    using MapEmblemType = qv::MapEmblemType;
    using MapProjectionType = qv::MapProjectionType;

    struct CNameDescription
    {
        std::string name;
        std::string description;
    };

    // x runs north: `top` is the largest x, `right` the largest y.
    struct Window
    {
        double bottom = 0;
        double top = 0;
        double left = 0;
        double right = 0;

        constexpr bool Contains(const CQvPoint2& point) const
        {
            return point.x >= bottom && point.x <= top && point.y >= left && point.y <= right;
        }
    };

    // A map sheet. Its upper and lower edges may be arcs.
    struct SheetCorners
    {
        CQvPoint2 upperLeft;
        CQvPoint2 upperMiddle;
        CQvPoint2 upperRight;
        CQvPoint2 lowerLeft;
        CQvPoint2 lowerMiddle;
        CQvPoint2 lowerRight;

        // Closed, clockwise from the upper left corner, each edge middle in the middle of an arc.
        QvPoints3 Outline() const;
        // The corners alone, closed.
        QvPoints3 Rectangle() const;
    };

    static constexpr int CodeOutsideWindow = 12;

    // No system chosen yet.
    CQvUcs() = default;
    explicit CQvUcs(const qv::UcsDefinition& definition);

    // The built-in system of exactly that name.
    static qv::Result<CQvUcs> GetQvUcs(std::string_view name);
    static std::vector<CNameDescription> GetNameUcsArr();

    bool IsSet() const { return definition_.emblemType != MapEmblemType::None; }
    std::string_view GetName() const { return definition_.name; }
    std::string_view GetDescription() const { return definition_.description; }
    MapEmblemType GetMapEmblemType() const { return definition_.emblemType; }
    MapProjectionType GetMapProjectionType() const { return definition_.projectionType; }
    const qv::Ellipsoid& GetEllipsoid() const { return definition_.ellipsoid; }
    std::string_view GetSpheroidName() const { return definition_.ellipsoid.name; }
    double GetSemiMajorAxis() const { return definition_.ellipsoid.semiMajorAxis; }
    double GetInverseFlattening() const { return definition_.ellipsoid.inverseFlattening; }
    QvScaleSet GetAllowedScales() const { return definition_.allowedScales; }
    double GetXSectionSize() const { return definition_.xSectionSize; }
    double GetYSectionSize() const { return definition_.ySectionSize; }
    double GetXFrameSize() const { return definition_.xFrameSize; }
    double GetYFrameSize() const { return definition_.yFrameSize; }
    double GetFromB() const { return definition_.fromB; }
    double GetToB() const { return definition_.toB; }
    double GetFromL() const { return definition_.fromL; }
    double GetToL() const { return definition_.toL; }
    std::span<const double, 7> GetParams() const { return definition_.parameters; }
    double GetFalseEasting() const { return definition_.parameters[qv::UcsDefinition::FalseEasting]; }
    double GetFalseNorthing() const { return definition_.parameters[qv::UcsDefinition::FalseNorthing]; }
    int GetEpsgCode() const { return definition_.epsgCode; }

    double GetTop() const { return window_.top; }
    double GetBottom() const { return window_.bottom; }
    double GetLeft() const { return window_.left; }
    double GetRight() const { return window_.right; }
    // Callers narrow the window to their working area.
    void SetTop(double x) { window_.top = x; }
    void SetBottom(double x) { window_.bottom = x; }
    void SetLeft(double y) { window_.left = y; }
    void SetRight(double y) { window_.right = y; }

    // The same geometry and sheets; names, extents and windows may differ.
    bool IsSameAs(const CQvUcs& other) const;
    // Plane lengths and areas differ from those on the ellipsoid by a known correction.
    bool IsCorrection() const;
    bool IsGeodesic() const;
    // The sheets follow the international topographic scheme.
    bool IsTopography() const;
    bool IsLocal() const { return definition_.projectionType == MapProjectionType::Local; }
    // The zone of a 1965 system, the central meridian in degrees of the other zoned systems, otherwise 0.
    int GetZone() const;
    // 1 to 5 for the systems of 1965, otherwise 0.
    int GetUcsZone() const;

    qv::Result<Window> UcsWindow() const;
    CQvError CheckCoordinates(const CQvPoint2& point) const;

    // Results are unset for an unset point and for a system without a projection.
    CQvPoint2 GeodesicBLH2XYZ(qv::GeodeticPoint point) const { return projection_.Forward(point); }
    qv::GeodeticPoint GeodesicXYZ2BLH(CQvPoint2 point) const { return projection_.Inverse(point); }
    // Many points at once; both spans have the same length.
    void GeodesicBLH2XYZ(std::span<const qv::GeodeticPoint> points, std::span<CQvPoint2> results) const
    {
        projection_.Forward(points, results);
    }
    void GeodesicXYZ2BLH(std::span<const CQvPoint2> points, std::span<qv::GeodeticPoint> results) const
    {
        projection_.Inverse(points, results);
    }
    // From the centre of the earth. Longitudes are those of the system, which may count from a meridian of its own.
    qv::GeocentricPoint GeocentricBLH2XYZ(const qv::GeodeticPosition& position) const;
    qv::GeodeticPosition GeocentricXYZ2BLH(const qv::GeocentricPoint& point) const;
    // The angle from grid north to true north, grads.
    double Convergence(qv::GeodeticPoint point) const { return projection_.Convergence(point); }

    // What a plane length or area at that place has too much against the ellipsoid; 0 where no correction applies.
    double LenCorrection(const CQvPoint2& point, double length) const;
    double AreaCorrection(const CQvPoint2& point, double area) const;
    // A plane length at that place as a tape would measure it.
    double GroundLength(const CQvPoint2& point, double length) const { return length - LenCorrection(point, length); }
    // The point from which map sheets are counted.
    CQvPoint2 LeftUpUcs() const;
    // The azimuth of the upper edge of the topographic sheet that holds the point, radians; a right angle where there
    // is no such sheet.
    double GetAngleToFrame(const CQvPoint2& point, CQvBaseScale::QvScales scale) const;

    // The name of the map sheet that holds the point. A system without sheets has one name for all places.
    qv::Result<std::string> MapName(const CQvPoint2& point, CQvBaseScale::QvScales scale) const;
    // The same on the international map, also at scales that the system does not have.
    qv::Result<std::string> MapNameTopography(const CQvPoint2& point, CQvBaseScale::QvScales scale) const;
    // Whether the text has the form of a sheet name of that scale, or of any for ScaleNone.
    bool MapNameCtrl(std::string_view emblem, CQvBaseScale::QvScales scale = CQvBaseScale::ScaleNone) const;
    // ScaleNone for a system without sheets.
    qv::Result<CQvBaseScale::QvScales> Scale4MapName(std::string_view emblem) const;
    // Not set for a system without sheets.
    qv::Result<SheetCorners> GetVertex(std::string_view emblem) const;
    qv::Result<SheetCorners> GetVertex(const CQvPoint2& point, CQvBaseScale::QvScales scale) const;
    // Only for systems whose sheets are rectangles, and only for those whose sheets follow the parallels.
    qv::Result<SheetCorners> GetVertexRectangular(std::string_view emblem) const;
    qv::Result<SheetCorners> GetVertexRectangular(const CQvPoint2& point, CQvBaseScale::QvScales scale) const;
    qv::Result<SheetCorners> GetVertexNoRectangular(std::string_view emblem) const;
    qv::Result<SheetCorners> GetVertexNoRectangular(const CQvPoint2& point, CQvBaseScale::QvScales scale) const;
    // The base cadastral sheet, under which objects are filed.
    qv::Result<std::string> MapNameJS(const CQvPoint2& point) const;
    qv::Result<QvPoints3> GetVertexJS(std::string_view emblem) const;
    // The names of all sheets that the contours of an area touch, those with the largest part of a contour first. A
    // contour of two points is a line, one of one point a place. Where a part lies on no sheet, the names of the others
    // come with an error.
    qv::Result<std::vector<std::string>> GetMapEmblemArrFromArea(std::span<const CQvPoint3> area,
                                                                 CQvBaseScale::QvScales scale) const;
    // The map's grid as crosses, each of two lines, every 10 cm of paper.
    std::vector<CQvVector> GridOfCrosses(const SheetCorners& sheet, CQvBaseScale::QvScales scale) const;
    std::vector<CQvVector> GridOfCrosses4Area(std::span<const CQvPoint3> area, CQvBaseScale::QvScales scale) const;

    // "52° 10' 15.5000"" of arc-seconds.
    static std::string Sec2DegMinSecStr(double seconds);
    // Latitude and longitude of a plane point as texts, in that form or in decimal degrees; empty when unset.
    struct GeodeticTexts
    {
        std::string latitude;
        std::string longitude;
    };
    GeodeticTexts GeodesicXYZ2BLHStr(const CQvPoint2& point, bool asDegMinSec) const;

private:
    Window ProjectedExtent() const;
    // Scale of the projection at that place, less one.
    double ScaleDeviation(const CQvPoint2& point) const;

    qv::UcsDefinition definition_;
    qv::Projection projection_;
    Window window_;
};
