/*
 * Keeps square map tiles of several scales and fills them in the background. Show turns a window
 * into a queue of tile keys; StartNext works it off in short steps on the window's thread, where
 * Start collects a tile's objects before a pool thread draws them. The picture returns through the
 * event loop to Finish, so the tiles need no lock as long as callers stay on that thread.
 * Comparing drawn with wanted tells whether a tile is up to date, a shared flag stops running
 * work, and the epoch sorts out results from before a reset.
 */
#include "gui/map/tilestore.h"

#include "gui/map/patientquery.h"
#include "qvcommon/base/freememory.h"
#include "qvcommon/base/hash.h"

#include <QElapsedTimer>
#include <QPainter>

#include <algorithm>
#include <bit>
#include <chrono>
#include <cmath>
#include <optional>

namespace qv {

namespace {

constexpr int tileSize = PackedTile::Side;
// Two rows of tiles around the window are drawn ahead, so that panning finds them.
constexpr int aheadTiles = 1;
constexpr std::size_t mostTiles = 600; // several views, also on the largest screens
// Whose pixels all tiles together may take: photographs hardly get smaller.
constexpr std::size_t mostWindows = 2;
constexpr double smallestPreview = 32;
// The window's thread collects objects for this long at a time, milliseconds.
constexpr int longestStep = 8;
constexpr std::chrono::seconds rest(2);

std::int64_t FloorDivide(std::int64_t value, int divisor)
{
    // Rounds down below zero too, where plain division would round towards zero and give tile 0
    // the pixels on both sides of the origin. With divisor 10, -1 gives -(10 / 10) = -1, -10 gives
    // -(19 / 10) = -1 and -11 gives -(20 / 10) = -2.
    return value >= 0 ? value / divisor : -((-value + divisor - 1) / divisor);
}

} // namespace

std::size_t TileStore::KeyHash::operator()(const Key& key) const noexcept
{
    return HashOf(BitsOfReal(key.scale), key.column, key.row);
}

TileStore::TileStore(QObject* parent)
    : QObject(parent), style_(std::make_shared<MapStyle>()), cancelled_(std::make_shared<std::atomic<bool>>(false))
{
    // Started with 0, it fires once when control is back in the event loop, so several calls of
    // Show in a row lead to one StartNext.
    starter_.setSingleShot(true);
    connect(&starter_, &QTimer::timeout, this, &TileStore::StartNext);
    rest_.setSingleShot(true);
    rest_.setInterval(rest);
    // Drawing leaves much behind on each thread.
    connect(&rest_, &QTimer::timeout, this, [this] { threads_.start(ReturnFreeMemory); });
}

TileStore::~TileStore()
{
    *cancelled_ = true;
    // Jobs hold `this` and post to it, so none may outlive the object; the flag set above makes
    // them give up early.
    threads_.waitForDone();
}

void TileStore::SetSource(const MapSource* source)
{
    source_ = source;
    Forget();
}

void TileStore::SetStyle(std::shared_ptr<const MapStyle> style)
{
    style_ = std::move(style);
    InvalidateAll();
}

void TileStore::SetStyle(std::shared_ptr<const MapStyle> style, std::span<const CQvRect> changedParts)
{
    // Comes before the marking, since Reach measures with style_.
    style_ = std::move(style);
    for (const CQvRect& part : changedParts)
        MarkChanged(part);
    Show(window_);
}

void TileStore::SetRasters(std::vector<std::shared_ptr<const MapRaster>> rasters)
{
    rasters_ = std::move(rasters);
    InvalidateAll();
}

// Jobs still running keep the old flag, now true, and the old epoch. Finish drops their results
// without counting running_ down, which is why the count can start from 0 here.
void TileStore::Forget()
{
    *cancelled_ = true;
    cancelled_ = std::make_shared<std::atomic<bool>>(false);
    ++epoch_;
    running_ = 0;
    tiles_.clear();
    queue_.clear();
}

void TileStore::InvalidateAll()
{
    for (auto& [key, tile] : tiles_)
        ++tile.wanted;
    Show(window_);
}

void TileStore::Invalidate(const CQvRect& part)
{
    MarkChanged(part);
    Show(window_);
}

void TileStore::MarkChanged(const CQvRect& part)
{
    // Asked at most once per call, and only when some tile's own square misses the part. While the
    // source is not ready, every tile counts as changed; without a source the pen width is 0.
    std::optional<bool> isReady; // else nobody knows how far pens reach
    const auto mayReach = [&](const Key& key) {
        if (!isReady)
            isReady = !source_ || source_->MakeReady();
        return !*isReady || Reach(key).Overlaps(part);
    };
    for (auto& [key, tile] : tiles_)
        if (PlaceOf(key).Overlaps(part) || mayReach(key))
            ++tile.wanted;
}

// What may be seen in a tile lies here.
CQvRect TileStore::Reach(const Key& key) const
{
    return WithReach(PlaceOf(key), *style_, key.scale, source_ ? source_->GetWidestPen() : 0);
}

// X points up and Y to the right, while rows count downwards: row 0 spans X from -size to 0, row
// -1 from 0 to size. At scale 2 a tile covers tileSize / 2 metres.
CQvRect TileStore::PlaceOf(const Key& key)
{
    const double size = tileSize / key.scale;
    const double top = -static_cast<double>(key.row) * size;
    const double left = static_cast<double>(key.column) * size;
    return {top - size, left, top, left + size};
}

std::vector<TileStore::Key> TileStore::TilesOf(const PixelWindow& window) const
{
    std::vector<Key> keys;
    if (window.width <= 0 || window.height <= 0)
        return keys;
    const std::int64_t lastColumn = FloorDivide(window.left + window.width - 1, tileSize);
    const std::int64_t lastRow = FloorDivide(window.top + window.height - 1, tileSize);
    for (std::int64_t row = FloorDivide(window.top, tileSize); row <= lastRow; ++row)
        for (std::int64_t column = FloorDivide(window.left, tileSize); column <= lastColumn; ++column)
            keys.push_back({window.scale, column, row});
    return keys;
}

bool TileStore::IsInWindow(const Key& key) const
{
    const auto overlaps = [](std::int64_t tile, std::int64_t begin, int size) {
        return (tile + 1) * tileSize > begin && tile * tileSize < begin + size;
    };
    return key.scale == window_.scale && overlaps(key.column, window_.left, window_.width) &&
           overlaps(key.row, window_.top, window_.height);
}

void TileStore::Show(const PixelWindow& window)
{
    if (window.scale != window_.scale) {
        // What was begun for another scale would only keep the threads busy.
        *cancelled_ = true;
        // The epoch stays as it is: cancelled jobs still report to Finish, which must count
        // running_ down and clear isBusy.
        cancelled_ = std::make_shared<std::atomic<bool>>(false);
    }
    window_ = window;
    constexpr int ahead = aheadTiles * tileSize;
    const double middleX = static_cast<double>(window.left) + window.width / 2.0;
    const double middleY = static_cast<double>(window.top) + window.height / 2.0;
    queue_ = TilesOf(
        {window.scale, window.left - ahead, window.top - ahead, window.width + 2 * ahead, window.height + 2 * ahead});
    // Pairs compare their first members first, so tiles outside the window rank behind those
    // inside, however near they are. Sorted with the greatest first, the next tile to draw stands
    // at the back, where StartNext pops it.
    const auto distance = [&](const Key& key) {
        const double dx = (static_cast<double>(key.column) + 0.5) * tileSize - middleX;
        const double dy = (static_cast<double>(key.row) + 0.5) * tileSize - middleY;
        return std::pair(!IsInWindow(key), dx * dx + dy * dy);
    };
    // A window of 4 by 3 whole tiles makes a queue of 6 by 5, so the packed pictures may take as
    // much as 60 unpacked tiles.
    mostBytes_ = mostWindows * queue_.size() * tileSize * tileSize * sizeof(QRgb);
    std::sort(queue_.begin(), queue_.end(), [&](const Key& a, const Key& b) { return distance(a) > distance(b); });
    for (auto& [key, tile] : tiles_)
        if (!IsInWindow(key))
            tile.image = {};
    for (const Key& key : TilesOf(window))
        if (const auto found = tiles_.find(key); found != tiles_.end()) {
            Tile& tile = found->second;
            tile.lastUse = ++uses_;
            if (tile.image.isNull() && !tile.picture.IsEmpty())
                tile.image = tile.picture.Unpack();
        }
    starter_.start(0); // whoever changed a million objects has kept the window waiting long enough
}

void TileStore::StartNext()
{
    if (!source_)
        return;
    QElapsedTimer time;
    time.start();
    while (!queue_.empty() && running_ < threads_.maxThreadCount() + 2) {
        if (time.elapsed() > longestStep) {
            starter_.start(0);
            return;
        }
        const Key key = queue_.back();
        queue_.pop_back();
        const auto found = tiles_.find(key);
        // A busy tile is just dropped from the queue, as a second job would run beside the first.
        // Finish queues it again if its result is out of date.
        if (found == tiles_.end() || (found->second.drawn != found->second.wanted && !found->second.isBusy))
            Start(key);
    }
}

// Both early returns put the key back at the end of the queue, so the loop in StartNext tries the
// same tile again, now or in the next step. The tile is entered in tiles_ only when its objects
// are there.
void TileStore::Start(const Key& key)
{
    if (!source_->MakeReady()) {
        queue_.push_back(key);
        return;
    }
    const CQvRect reach = Reach(key);
    const bool isOverview = IsOverview(*style_, key.scale, source_->GetTallestLabel());
    auto found = QueryPictureStep(*source_, reach, isOverview);
    if (!found) {
        queue_.push_back(key);
        return;
    }
    const CQvRect place = PlaceOf(key);
    const MapToDevice toDevice{{place.maxX, place.minY}, key.scale};
    auto picture = std::make_shared<MapPicture>(std::move(*found));
    picture->rasters = rasters_;

    Tile& tile = tiles_[key];
    tile.isBusy = true;
    tile.lastUse = ++uses_;
    ++running_;
    // The job takes copies and shared pointers instead of reading members, which the window's
    // thread may change meanwhile. `state` is the wanted of this moment: later changes raise
    // wanted, and the picture then counts as out of date.
    threads_.start(
        [this, key, toDevice, picture, style = style_, cancelled = cancelled_, state = tile.wanted, epoch = epoch_] {
            PackedTile drawn;
            if (!*cancelled) {
                QImage image(tileSize, tileSize, QImage::Format_RGB32);
                QPainter painter(&image);
                if (PaintMap(painter, toDevice, QRectF(image.rect()), *picture, *style,
                             [&](double) { return !cancelled->load(std::memory_order_relaxed); }))
                    drawn = PackedTile(image);
            }
            QMetaObject::invokeMethod(this, [this, key, state, epoch, drawn] { Finish(key, state, epoch, drawn); });
        });
}

void TileStore::Finish(const Key& key, std::uint64_t state, std::uint64_t epoch, PackedTile picture)
{
    if (epoch != epoch_)
        return;
    --running_;
    const auto found = tiles_.find(key);
    // Surely there: Trim spares busy tiles, and Forget changes the epoch checked above.
    Tile& tile = found->second;
    tile.isBusy = false;
    if (picture.IsEmpty()) {
        // Given up for another scale, which may be the right one again by now.
        if (key.scale == window_.scale)
            queue_.push_back(key);
        if (tile.picture.IsEmpty())
            tiles_.erase(found);
    } else {
        tile.picture = std::move(picture);
        tile.image = IsInWindow(key) ? tile.picture.Unpack() : QImage();
        // Not wanted itself: if the map went from state 3 to 4 during the drawing, drawn becomes
        // 3, the picture is shown and the tile is queued again.
        tile.drawn = state;
        if (key.scale == window_.scale) {
            if (tile.drawn != tile.wanted)
                queue_.push_back(key);
            emit tileReady({static_cast<int>(key.column * tileSize - window_.left),
                            static_cast<int>(key.row * tileSize - window_.top), tileSize, tileSize});
            if (IsSharp(window_))
                emit sharp();
        }
    }
    Trim();
    rest_.start();
    // When the window has nothing else to do: in a large job each start takes its time, and others end meanwhile.
    starter_.start(0);
}

// Goes down to three quarters of a limit, so that the next few tiles do not exceed it again: above
// 600 tiles, the longest unused go until 450 are left and the bytes are low enough too. Busy tiles
// stay, as Finish needs their entries.
void TileStore::Trim()
{
    std::size_t count = tiles_.size(), bytes = 0;
    for (const auto& [key, tile] : tiles_)
        bytes += tile.picture.Bytes();
    if (count <= mostTiles && bytes <= mostBytes_)
        return;
    std::vector<std::pair<std::uint64_t, Key>> idle;
    for (const auto& [key, tile] : tiles_)
        if (!tile.isBusy)
            idle.emplace_back(tile.lastUse, key);
    std::ranges::sort(idle, {}, [](const auto& one) { return one.first; });
    for (auto oldest = idle.begin(); oldest != idle.end() && (count > mostTiles * 3 / 4 || bytes > mostBytes_ * 3 / 4);
         ++oldest) {
        const auto tile = tiles_.find(oldest->second);
        bytes -= tile->second.picture.Bytes();
        --count;
        tiles_.erase(tile);
    }
}

void TileStore::Paint(QPainter& painter, const PixelWindow& window) const
{
    for (const Key& key : TilesOf(window))
        if (const auto tile = tiles_.find(key); tile != tiles_.end())
            painter.drawImage(QPoint(static_cast<int>(key.column * tileSize - window.left),
                                     static_cast<int>(key.row * tileSize - window.top)),
                              tile->second.image);
}

QImage TileStore::Preview(const PixelWindow& window) const
{
    const QRectF area(0, 0, window.width, window.height);
    std::vector<std::pair<const Key*, QRectF>> parts;
    for (const auto& [key, tile] : tiles_) {
        // A tile drawn at scale 1 for a window at scale 2 has factor 2 and covers twice tileSize
        // in each direction.
        const double factor = window.scale / key.scale;
        const double size = tileSize * factor;
        const QRectF place(static_cast<double>(key.column) * size - static_cast<double>(window.left),
                           static_cast<double>(key.row) * size - static_cast<double>(window.top), size, size);
        if (!tile.picture.IsEmpty() && tile.drawn == tile.wanted && key.scale != window.scale && place.intersects(area))
            parts.emplace_back(&key, place);
    }
    // The finest are drawn last; many small ones would take longer than the sharp picture.
    std::sort(parts.begin(), parts.end(), [](const auto& a, const auto& b) { return a.first->scale < b.first->scale; });
    QImage image(window.width, window.height, QImage::Format_RGB32);
    const Colour ground = style_->background;
    image.fill(qRgb(ground.Red(), ground.Green(), ground.Blue()));
    QPainter painter(&image);
    for (const auto& [key, place] : parts)
        if (const Tile& tile = tiles_.at(*key); place.width() >= smallestPreview)
            painter.drawImage(place, tile.image.isNull() ? tile.picture.Unpack() : tile.image);
    return image;
}

bool TileStore::IsComplete(const PixelWindow& window) const
{
    const std::vector<Key> keys = TilesOf(window);
    return std::all_of(keys.begin(), keys.end(), [this](const Key& key) {
        const auto tile = tiles_.find(key);
        return tile != tiles_.end() && !tile->second.picture.IsEmpty();
    });
}

bool TileStore::IsSharp(const PixelWindow& window) const
{
    const std::vector<Key> keys = TilesOf(window);
    return std::all_of(keys.begin(), keys.end(), [this](const Key& key) {
        const auto tile = tiles_.find(key);
        // A new tile has 0 against 1, and drawn changes only together with the picture, so
        // equality means that there is one.
        return tile != tiles_.end() && tile->second.drawn == tile->second.wanted;
    });
}

} // namespace qv
