// Commands that change how objects look on the map: turning and removing symbols, one after another until Escape, and
// resetting symbols and labels or showing lengths of edges for chosen objects.
#pragma once

#include "core/selection/selectionoffer.h"
#include "gui/editing/directionpick.h"
#include "gui/map/snapping.h"
#include "gui/map/tesseraview.h"
#include "gui/shell/commandtable.h"
#include "gui/shell/mapbinding.h"
#include "gui/shell/tesseradoc.h"

#include <QObject>

#include <functional>
#include <memory>
#include <optional>

namespace qv {

class MapPicks : public QObject
{
    Q_OBJECT

public:
    MapPicks(CTesseraDoc& document, CTesseraView& view, const MapBinding& map, DirectionPick& direction,
             CommandTable& commands, CommandCount& running, std::function<bool()> hasSystem);

private:
    void RotateSymbols();
    void TurnPicked(const ViewClick& click);
    void Turn(const SymbolOfObject& picked, std::optional<double> angle); // none: as the frame stands
    // One that the user may change. Refusals are told.
    std::optional<SymbolOfObject> PickSymbol(const ViewClick& click, bool turns) const;
    void DeleteSymbols();
    void ResetSymbols();
    void ResetLabels();
    void SetSideLengths(bool shown);
    void ChangeChosen(Command command, const QString& title, const SelectionLimits& limits,
                      std::function<CQvError(OBJHANDLE)> change, std::function<void()> ended = {});

    // Starts a pick that counts as a running command until it ends.
    void Start(Command command, ViewMode mode, const QString& prompt, std::function<void(const ViewClick&)> clicked);

    CTesseraDoc& document_;
    CTesseraView& view_;
    const MapBinding& map_;
    DirectionPick& direction_;
    CommandCount& running_;
    bool isChoosingSides_ = false; // one choice at a time
};

} // namespace qv
