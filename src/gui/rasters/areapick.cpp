/*
 * Gathers the corners of an area in a coroutine, redraws them after each pick and hands them to a
 * callback.
 */
#include "gui/rasters/areapick.h"

using namespace Qt::StringLiterals;

qv::MapSteps qv::PickArea(MapAsker map, CTesseraView& view, QvPoints3 outline, std::shared_ptr<const Suspended> hidden,
                          std::function<void(const QvPoints2&)> then)
{
    MapLines lines(view, {outline});
    QvPoints2 corners;
    QvPoints3 drawn;
    PlaceAsk ask{.prompt = u"Wskaż obszar:"_s};
    ask.takesEnter = true;
    while (true) {
        const auto corner = co_await map.PickPlace(ask);
        if (!corner || corner->isEntered)
            break;
        corners.push_back(corner->place);
        drawn.emplace_back(corner->place.x, corner->place.y);
        ask.from = corner->place;
        lines.Show({outline, drawn});
    }
    // Gives up this hold on the suspended window before the callback runs, not only when the
    // coroutine ends.
    hidden.reset();
    lines.Show({});
    then(corners);
}
