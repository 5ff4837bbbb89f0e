// Commands that change how objects look on the map: turning and removing symbols, one after another until Escape, and
// resetting symbols or showing lengths of edges for chosen objects.
#pragma once

#include "core/selection/selectionoffer.h"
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
    MapPicks(CTesseraDoc& document, CTesseraView& view, const MapBinding& map, CommandTable& commands,
             CommandCount& running, std::function<bool()> hasSystem);

private:
    struct Segment
    {
        CQvPoint2 from, to;
    };

    void RotateSymbols();
    bool IsTurning() const;
    void TakeTurnedSymbol(const ViewClick& click);
    std::optional<Segment> SegmentAt(const ViewClick& click) const;
    void TurnAlongLine(const ViewClick& click);
    void TurnToFrame();
    void ForgetTurnedSymbol();
    void Turn(std::optional<double> angle); // none: as the code says
    void DeleteSymbols();
    void ResetSymbols();
    void SetSideLengths(bool shown);
    void ChangeChosen(Command command, const QString& title, const SelectionLimits& limits,
                      std::function<CQvError(OBJHANDLE)> change, std::function<void()> ended = {});

    // Starts a pick that counts as a running command until it ends.
    void Start(Command command, ViewMode mode, const QString& prompt, std::function<void(const ViewClick&)> clicked);

    CTesseraDoc& document_;
    CTesseraView& view_;
    const MapBinding& map_;
    CommandCount& running_;
    std::optional<SymbolOfObject> turned_; // waits for its direction
    bool isAlongLine_ = false;             // which a line will give
    bool isChoosingSides_ = false;         // one choice at a time
};

} // namespace qv
