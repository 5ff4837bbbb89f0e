// One tile of the map in little memory: runs of equal pixels, since most of a map is background.
#pragma once

#include <QImage>

#include <vector>

namespace qv {

class PackedTile
{
public:
    static constexpr int Side = 256; // pixels

    PackedTile() = default;
    explicit PackedTile(const QImage& image); // of 32 bits, without transparent pixels
    QImage Unpack() const;

    bool IsEmpty() const { return runs_.empty(); }
    std::size_t Bytes() const { return runs_.size() * sizeof(QRgb); }

private:
    // The highest byte, which says nothing in an opaque picture, counts the further pixels of this colour.
    std::vector<QRgb> runs_;
};

} // namespace qv
