#include "gui/map/jobrasters.h"

#include "core/database/place.h"
#include "gui/map/tesseraview.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/files/errorlog.h"
#include "qvcommon/text/codepage.h"

#include <QtConcurrentRun>

#include <algorithm>
#include <new>
#include <tuple>

namespace qv {

namespace {

std::optional<Colour> TransparentOf(const RASTERSTC& raster)
{
    return raster.transparentColor < 0 ? std::nullopt
                                       : std::optional(Colour{static_cast<std::uint32_t>(raster.transparentColor)});
}

std::shared_ptr<const RasterPyramid> Prepare(const RASTERSTC& raster)
{
    const auto image = raster.picture->GetImage();
    if (image.IsError())
        return nullptr;
    try {
        return std::make_shared<RasterPyramid>(image.value, TransparentOf(raster));
    } catch (const std::bad_alloc&) { // a picture too large for the memory must not take the unsaved work with it
        return nullptr;
    }
}

bool IsVisible(const RASTERSTC& raster)
{
    return raster.shown && raster.picture;
}

bool IsPlaced(const RASTERSTC& raster)
{
    return IsOnEarth({raster.x0, raster.y0}) && IsOnEarth({raster.pixelSizeX, raster.pixelSizeY}) &&
           raster.pixelSizeX > 0 && raster.pixelSizeY > 0;
}

auto LookOf(const RASTERSTC& raster)
{
    return std::tie(raster.picture, raster.transparentColor);
}

bool ShowAlike(const RASTERSTC& one, const RASTERSTC& other)
{
    return LookOf(one) == LookOf(other) && GeoreferenceOf(one) == GeoreferenceOf(other) && one.shown == other.shown;
}

} // namespace

Result<ShownRasters> UnpackRasters(const std::vector<RASTERSTC>& rasters, const ShownRasters& known)
{
    ShownRasters shown(rasters.size());
    ForBlocks(rasters.size(), 1, [&](std::size_t i, std::size_t) {
        const RASTERSTC& raster = rasters[i];
        if (!IsVisible(raster) || !IsPlaced(raster))
            return;
        const auto same =
            std::ranges::find_if(known, [&](const ShownRaster& old) { return LookOf(old.raster) == LookOf(raster); });
        if (auto picture = same == known.end() ? Prepare(raster) : same->drawn->GetPicture())
            shown[i] = {raster, std::make_shared<MapRaster>(std::move(picture), GeoreferenceOf(raster))};
    });
    CQvError leftOut;
    for (std::size_t i = 0; i < rasters.size(); ++i)
        if (IsVisible(rasters[i]) && !shown[i].drawn)
            leftOut.Merge(CQvError::Warning("Nie można pokazać rastra: "_pl + rasters[i].name));
    std::erase_if(shown, [](const ShownRaster& raster) { return !raster.drawn; });
    return {std::move(shown), std::move(leftOut)};
}

JobRasters::JobRasters(CTesseraView& view) : view_(view)
{
    QObject::connect(&unpacking_, &QFutureWatcherBase::finished, &unpacking_, [this] { Unpacked(); });
}

void JobRasters::Show(const std::vector<RASTERSTC>& rasters)
{
    if (std::ranges::equal(rasters, wanted_, ShowAlike))
        return;
    wanted_ = rasters;
    if (std::ranges::any_of(rasters, IsVisible)) {
        unpacking_.setFuture(QtConcurrent::run([rasters, known = shown_] { return UnpackRasters(rasters, known); }));
        return;
    }
    unpacking_.setFuture({}); // what is still being unpacked comes too late
    Take({});
}

void JobRasters::Take(ShownRasters shown)
{
    shown_ = std::move(shown);
    std::vector<std::shared_ptr<const MapRaster>> drawn;
    for (const ShownRaster& raster : shown_)
        drawn.push_back(raster.drawn);
    view_.SetRasters(std::move(drawn));
}

void JobRasters::Unpacked()
{
    if (unpacking_.isCanceled())
        return;
    auto [rasters, leftOut] = unpacking_.result();
    if (leftOut.IsWarning())
        // The map is complete without the log.
        [[maybe_unused]]
        const CQvError ignored = WriteToErrorLogFile(leftOut);
    Take(std::move(rasters));
}

} // namespace qv
