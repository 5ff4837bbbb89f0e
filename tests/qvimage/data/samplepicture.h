// A picture in which every pixel can be told from its neighbours.
#pragma once

#include "qvimage/data/rasterimage.h"

namespace qv::test {

inline RasterImage SamplePicture(int width, int height, int depth)
{
    RasterImage image(width, height, depth);
    const std::uint32_t mask = depth == 32 ? 0xFFFFFF : (1u << depth) - 1;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            image.SetPixel(x, y, (static_cast<std::uint32_t>(x * 7919 + y * 104729 + x * y) * 2654435761u >> 7) & mask);
    image.SetResolution(11811, 11811);
    return image;
}

} // namespace qv::test
