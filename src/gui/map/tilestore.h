// The picture of the map in square tiles. Worker threads draw them; until a tile is ready, the canvas shows what it
// has. A tile whose objects changed stays visible until its successor is there.
#pragma once

#include "gui/map/mappainter.h"
#include "gui/map/mapsource.h"
#include "gui/map/packedtile.h"

#include <QImage>
#include <QObject>
#include <QRect>
#include <QThreadPool>
#include <QTimer>

#include <atomic>
#include <memory>
#include <unordered_map>
#include <vector>

class QPainter;

namespace qv {

// The part of the map that a window shows, in device pixels counted from a fixed place of the map.
struct PixelWindow
{
    double scale = 1; // device pixels per metre
    std::int64_t left = 0;
    std::int64_t top = 0;
    int width = 0;
    int height = 0;

    friend bool operator==(const PixelWindow&, const PixelWindow&) = default;
};

class TileStore : public QObject
{
    Q_OBJECT

public:
    explicit TileStore(QObject* parent = nullptr);
    ~TileStore() override;

    void SetSource(const MapSource* source);
    void SetStyle(std::shared_ptr<const MapStyle> style);
    // When the new style draws only some parts of the map in another way.
    void SetStyle(std::shared_ptr<const MapStyle> style, std::span<const CQvRect> changedParts);
    void SetRasters(std::vector<std::shared_ptr<const MapRaster>> rasters);
    // The map looks different here now.
    void Invalidate(const CQvRect& part);

    // Has the tiles of the window drawn, the middle first, and then those around it. Work for other scales stops.
    void Show(const PixelWindow& window);
    // Draws the tiles that are there.
    void Paint(QPainter& painter, const PixelWindow& window) const;
    // The window as tiles of other scales have it.
    QImage Preview(const PixelWindow& window) const;
    bool IsComplete(const PixelWindow& window) const; // though some tiles may be out of date
    bool IsSharp(const PixelWindow& window) const;

signals:
    // In device pixels of the window shown last.
    void tileReady(const QRect& place);
    void sharp();

private:
    struct Key
    {
        double scale;
        std::int64_t column;
        std::int64_t row;
        friend bool operator==(const Key&, const Key&) = default;
    };
    struct KeyHash
    {
        std::size_t operator()(const Key& key) const noexcept;
    };
    struct Tile
    {
        PackedTile picture;
        QImage image;             // the same, while the window shows it
        std::uint64_t drawn = 0;  // state of the map that the picture shows
        std::uint64_t wanted = 1; // state of the map now
        bool isBusy = false;
        std::uint64_t lastUse = 0;
    };

    static CQvRect PlaceOf(const Key& key);
    std::vector<Key> TilesOf(const PixelWindow& window) const;
    void StartNext();
    void Start(const Key& key);
    void Finish(const Key& key, std::uint64_t state, std::uint64_t epoch, PackedTile picture);
    void Forget();
    void Trim();
    bool IsInWindow(const Key& key) const;
    void InvalidateAll();
    void MarkChanged(const CQvRect& part);
    CQvRect Reach(const Key& key) const;

    const MapSource* source_ = nullptr;
    std::shared_ptr<const MapStyle> style_;
    std::vector<std::shared_ptr<const MapRaster>> rasters_;

    std::unordered_map<Key, Tile, KeyHash> tiles_;
    std::size_t mostBytes_ = 0;
    PixelWindow window_;
    std::vector<Key> queue_; // the next one last
    int running_ = 0;
    std::uint64_t uses_ = 0;
    std::uint64_t epoch_ = 0;
    std::shared_ptr<std::atomic<bool>> cancelled_;
    QTimer starter_;
    QTimer rest_; // runs out when nothing was drawn for a while
    QThreadPool threads_;
};

} // namespace qv
