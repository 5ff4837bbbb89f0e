// Commands that change how objects look on the map: turning and removing symbols, one after another until Escape, and
// resetting symbols and labels or showing lengths of edges for chosen objects.
#pragma once

#include "core/selection/selectionoffer.h"
#include "gui/editing/labels/directionpick.h"
#include "gui/map/snapping.h"
#include "gui/map/tesseraview.h"
#include "gui/shell/workplace.h"

#include <QObject>

#include <functional>
#include <memory>
#include <optional>

namespace qv {

class MapPicks : public QObject
{
    Q_OBJECT

public:
    MapPicks(Workplace& place, DirectionPick& direction);

private:
    void RotateSymbols(RunningToken running);
    void TurnPicked(const ViewClick& click);
    void Turn(const SymbolOfObject& picked, std::optional<double> angle); // none: as the frame stands
    // One that the user may change. Refusals are told.
    std::optional<SymbolOfObject> PickSymbol(const ViewClick& click, bool turns) const;
    void DeleteSymbols(RunningToken running);
    void ResetSymbols(RunningToken running);
    void ResetLabels(RunningToken running);
    void SetSideLengths(RunningToken running, bool shown);
    void ChangeChosen(RunningToken running, const QString& title, const SelectionLimits& limits,
                      std::function<CQvError(OBJHANDLE)> change, std::function<void()> ended = {},
                      std::function<bool(const std::vector<OBJHANDLE>&)> mayChange = {});

    // Starts a pick that counts as a running command until it ends.
    void Start(RunningToken running, ViewMode mode, const QString& prompt,
               std::function<void(const ViewClick&)> clicked);

    CTesseraDoc& document_;
    CTesseraView& view_;
    const MapBinding& map_;
    DirectionPick& direction_;
    bool isChoosingSides_ = false; // one choice at a time
};

} // namespace qv
