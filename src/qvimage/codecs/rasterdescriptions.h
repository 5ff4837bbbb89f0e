// The placed rasters of a folder: where each lies and how it must be turned, found by the files beside them or inside
// of them.
#pragma once

#include "qvcommon/base/qvpoint.h"
#include "qvcommon/geometry/qvrect.h"
#include "qvimage/data/georeference.h"

#include <filesystem>
#include <variant>
#include <vector>

class CDBTImageDescription
{
public:
    // Sixteen times the number that TIFF has for it.
    static constexpr int UsualOrientation = 16;

    CDBTImageDescription(std::filesystem::path picture, const IMGGeoreference& place, const qv::RasterSize& size,
                         int orientation = UsualOrientation);

    const std::filesystem::path& GetPath() const { return picture_; }
    const CQvRect& GetExtent() const { return extent_; }
    int GetOrientation() const { return orientation_; }

    bool isInside(const CQvPoint2& point) const { return extent_.Contains(point); }
    // More than an edge in common.
    bool hasIntersect(const QvPoints3& area) const;

private:
    std::filesystem::path picture_;
    CQvRect extent_;
    int orientation_;
};

namespace qv {

// Nothing: all rasters; a point: those over it; an area: those that it meets.
using RasterFilter = std::variant<std::monostate, CQvPoint2, QvPoints3>;

// A raster with several descriptions is listed once, by the most trusted one. What cannot be read is passed over.
std::vector<CDBTImageDescription> LoadDescriptions(const std::filesystem::path& folder,
                                                   const RasterFilter& filter = {});

} // namespace qv
