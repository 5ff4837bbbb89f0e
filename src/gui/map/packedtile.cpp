/*
 * Packs a tile into runs of equal pixels, row after row as one sequence, and fills a picture from
 * them again.
 */
#include "gui/map/packedtile.h"

#include <algorithm>
#include <span>

namespace qv {

namespace {

constexpr std::size_t pixelCount = std::size_t(PackedTile::Side) * PackedTile::Side;
constexpr std::ptrdiff_t longestRun = 256;
constexpr int countShift = 24;

} // namespace

PackedTile::PackedTile(const QImage& image)
{
    const std::span pixels(reinterpret_cast<const QRgb*>(image.constBits()), pixelCount);
    std::vector<QRgb> runs;
    for (auto pixel = pixels.begin(); pixel != pixels.end();) {
        const auto farthest = pixel + std::min(longestRun, pixels.end() - pixel);
        const auto next = std::find_if(pixel, farthest, [colour = *pixel](QRgb other) { return other != colour; });
        // The count is stored less one, so lengths 1 to 256 fit into the byte: 300 equal pixels
        // become runs of 256 and 44, stored as 255 and 43.
        runs.push_back((*pixel & RGB_MASK) | static_cast<QRgb>(next - pixel - 1) << countShift);
        pixel = next;
    }
    runs_.assign(runs.begin(), runs.end()); // without room to grow
}

QImage PackedTile::Unpack() const
{
    QImage image(Side, Side, QImage::Format_RGB32);
    auto* pixel = reinterpret_cast<QRgb*>(image.bits());
    // The byte of the count becomes full opacity again.
    for (const QRgb run : runs_)
        pixel = std::fill_n(pixel, (run >> countShift) + 1, run | ~RGB_MASK);
    return image;
}

} // namespace qv
