/*
 * Turns the raster list of a job into pictures for the view. Show compares the list with the last
 * one asked for and, if it differs in something that matters on the map, runs UnpackRasters on
 * another thread. When the watcher reports the end, Unpacked hands the result to the view and
 * tells what was left out. Until then the view keeps the earlier rasters. A newer request replaces
 * the one being watched, so the result of the older one is not taken.
 */
#include "gui/map/jobrasters.h"

#include "core/database/place.h"
#include "core/rasters/rasterpicture.h"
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

using Prepared = Result<std::shared_ptr<const RasterPyramid>>;

Prepared Prepare(const RASTERSTC& raster)
{
    const auto image = raster.picture->GetImage();
    if (image.IsError())
        return image.error;
    try {
        return Prepared(std::make_shared<RasterPyramid>(image.value, TransparentOf(raster)));
    } catch (const std::bad_alloc&) { // a picture too large for the memory must not take the unsaved work with it
        return CQvError("Brak pamięci na obraz rastra."_pl);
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

// Position is no part of this, so a raster that only moved finds its old picture in UnpackRasters
// and is not prepared again.
auto LookOf(const RASTERSTC& raster)
{
    return std::tie(raster.picture, raster.transparentColor);
}

// The name is not compared, so a new name alone starts no unpacking.
bool ShowAlike(const RASTERSTC& one, const RASTERSTC& other)
{
    return LookOf(one) == LookOf(other) && GeoreferenceOf(one) == GeoreferenceOf(other) && one.shown == other.shown;
}

} // namespace

Result<ShownRasters> UnpackRasters(const std::vector<RASTERSTC>& rasters, const ShownRasters& known)
{
    ShownRasters shown(rasters.size());
    std::vector<std::string> reasons(rasters.size());
    // Each call writes only to the slots of its own index, so calls can run side by side without a
    // lock and the rasters keep their order.
    ForBlocks(rasters.size(), 1, [&](std::size_t i, std::size_t) {
        const RASTERSTC& raster = rasters[i];
        if (!IsVisible(raster))
            return;
        if (!IsPlaced(raster)) {
            reasons[i] = "Błędne położenie rastra."_pl;
            return;
        }
        const auto same =
            std::ranges::find_if(known, [&](const ShownRaster& old) { return LookOf(old.raster) == LookOf(raster); });
        auto picture = same == known.end() ? Prepare(raster) : Prepared(same->drawn->GetPicture());
        if (picture.IsError())
            reasons[i] = picture.error.GetMessage();
        else
            shown[i] = {raster, std::make_shared<MapRaster>(std::move(picture.value), GeoreferenceOf(raster))};
    });
    CQvError leftOut;
    for (std::size_t i = 0; i < rasters.size(); ++i)
        if (!reasons[i].empty())
            leftOut.Merge(CQvError::Warning("Nie można pokazać rastra: "_pl + rasters[i].name + "\n" + reasons[i]));
    // Hidden rasters and failed ones both left an empty slot. Of three rasters with the second
    // hidden, the first and the third remain, in that order.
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
        // The thread gets copies of both lists, since wanted_ and shown_ may change here while it
        // works.
        unpacking_.setFuture(QtConcurrent::run([rasters, known = shown_] { return UnpackRasters(rasters, known); }));
        return;
    }
    unpacking_.setFuture({}); // what is still being unpacked comes too late
    // Forgotten, so that a raster that is shown again later and fails again is reported again.
    told_.clear();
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
    // The empty future that Show sets counts as cancelled and holds no result that could be read.
    if (unpacking_.isCanceled())
        return;
    auto [rasters, leftOut] = unpacking_.result();
    Take(std::move(rasters));
    TellOnce(leftOut);
}

// The rasters are brought again after each change; the message must not.
void JobRasters::TellOnce(const CQvError& leftOut)
{
    if (leftOut.GetMessage() == told_)
        return;
    told_ = leftOut.GetMessage();
    if (leftOut.IsWarning())
        ShowError(leftOut);
}

} // namespace qv
