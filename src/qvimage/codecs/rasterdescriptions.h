// The placed rasters of a folder: where each lies and how it must be turned, found by the files beside them or inside
// of them.
#pragma once

#include "qvcommon/base/qvpoint.h"
#include "qvimage/data/georeference.h"

#include <array>
#include <filesystem>
#include <utility>
#include <variant>
#include <vector>

namespace qv {

// Nothing: all rasters; a point: those over it; an area: those that it meets.
using RasterFilter = std::variant<std::monostate, CQvPoint2, QvPoints3>;

// Sixteen times the number that TIFF has for it: quarter turns clockwise, and 2 for a mirrored picture.
int GetOrientationByMirrorAndRotation(int rotation, int mirror);

} // namespace qv

class CDBTImageDescription
{
public:
    struct Parameters
    {
        std::filesystem::path path;
        std::filesystem::path name;
        std::array<CQvPoint2, 4> corners; // from the lower left one on clockwise
    };

    virtual ~CDBTImageDescription() = default;

    virtual void setPathAndName(const std::filesystem::path& path, const std::filesystem::path& name);
    virtual std::pair<std::filesystem::path, std::filesystem::path> getPathAndName() const;
    // Takes what the file tells: one of those beside a picture, or the picture itself. False, with nothing changed,
    // when that is no place or the filter does not want it.
    virtual bool ReadDescription(const std::filesystem::path& folder, const std::filesystem::path& file,
                                 qv::GeoreferenceFile kind, const qv::RasterFilter& filter = {});
    virtual bool isInside(const CQvPoint2& point) const;
    // More than an edge in common.
    bool hasIntersect(const QvPoints3& area) const;

    const Parameters& GetParameters() const { return parameters_; }
    CQvPoint3 getOrigin() const { return {parameters_.corners[0].x, parameters_.corners[0].y, 0.}; }
    double getRotation() const;
    int getOrientation() const { return orientation_; }

private:
    bool IsWanted(const qv::RasterFilter& filter) const;

    Parameters parameters_;
    int orientation_ = qv::GetOrientationByMirrorAndRotation(0, 0);
};

class ImageContainer
{
public:
    virtual ~ImageContainer() = default;

    // These three give the number of rasters found. One with several descriptions is listed once, by the most trusted
    // one. What cannot be read is passed over.
    virtual int LoadDescriptions(const std::filesystem::path& folder, const qv::RasterFilter& filter = {});
    virtual int LoadByArea(const std::filesystem::path& folder, const QvPoints3& area); // an empty one is everywhere
    virtual int LoadByPoint(const std::filesystem::path& folder, const CQvPoint2& point);
    virtual const CDBTImageDescription& GetDescription(int index) const
    {
        return found_[static_cast<std::size_t>(index)];
    }
    virtual int GetCount() const { return static_cast<int>(found_.size()); }

private:
    std::vector<CDBTImageDescription> found_;
};
