#include "gui/map/drawingpick.h"

#include "gui/map/selection.h"
#include "gui/map/tesseraview.h"

void qv::PickFromDrawing(CTesseraView& view, const JobDrawing& drawing, QObject* owner, DrawingPick pick)
{
    const auto clicked = [&view, &drawing, kind = pick.kind, layer = pick.layer,
                          picked = std::move(pick.picked)](const ViewClick& click) {
        std::vector<PRIMHANDLE> found = GetPrimsInRect(drawing, click.window, *view.GetTextMeasure(), layer);
        std::erase_if(found, [kind](PRIMHANDLE element) { return element.GetKind() != kind; });
        if (found.empty())
            return;
        view.Commands().End(ViewModes::All);
        picked(found);
    };
    view.Commands().Push(
        {.mode = ViewMode::PickDrawing, .prompt = pick.prompt, .owner = {owner, clicked, std::move(pick.ended)}});
}
