// Changes of a placed picture: parts cut out, areas emptied, the whole turned.
#pragma once

#include "qvcommon/base/qvpoint.h"
#include "qvimage/data/georeference.h"
#include "qvimage/data/rasterimage.h"

#include <optional>
#include <span>
#include <utility>
#include <vector>

namespace qv {

// Two opposite corners, in the axes of an IMGGeoreference.
struct CutRectangle
{
    double x1 = 0;
    double y1 = 0;
    double x2 = 0;
    double y2 = 0;
};

enum class Region
{
    Inside,
    Outside
};

struct PixelOffset
{
    int x = 0;
    int y = 0;
};

struct RowSpans
{
    int row = 0; // from the top
    std::vector<std::pair<int, int>> columns;
};

} // namespace qv

// Leaves the part that the rectangle covers and moves the place with it. False, with nothing changed, when they do not
// meet. The rectangle comes back in order.
bool IMGCutRectangle(qv::RasterImage& image, IMGGeoreference& place, qv::CutRectangle& rectangle);

// Paints white paper over the pixels whose centres lie inside or outside of the area, which may have several contours.
// Its x runs along the rows of the picture. `fill` replaces the paper.
void IMGEmptyInOrOutRegionEx(qv::RasterImage& image, const IMGGeoreference& place, std::span<const CQvPoint3> area,
                             qv::Region region, std::optional<std::uint32_t> fill = {});

// Paints white paper over the columns between start and end, both not counted.
void IMGEmptyInOrOutRegion(qv::RasterImage& image, std::span<const qv::RowSpans> spans);

// White paper in the form of the source, with the source itself on it when its place is given.
qv::RasterImage IMGCreateNewImage(const qv::RasterImage& source, int width, int height,
                                  const std::optional<qv::PixelOffset>& offset = {});

// Pictures of one bit only; others stay.
void IMGDoNegative(qv::RasterImage& image);

// Turns the picture clockwise, then mirrors it. The resolutions turn with it.
void IMGRotateFlip(qv::RasterImage& image, bool mirrorLeftRight, bool mirrorTopBottom, int quarterTurns);
