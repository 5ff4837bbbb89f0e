// Commands that move, copy, turn and remove labels, one after another until Escape. Each exists twice: kept with the
// object, or only for the map as it is shown now, to print it for example.
#pragma once

#include "gui/editing/labels/directionpick.h"
#include "gui/map/snapping.h"
#include "gui/shell/workplace.h"

#include <optional>

namespace qv {

class LabelPicks : public QObject
{
    Q_OBJECT

public:
    LabelPicks(Workplace& place, DirectionPick& direction);

private:
    enum class Edit
    {
        Move,
        Copy,
        Rotate,
        Delete
    };
    struct Running
    {
        Edit edit;
        bool onlyOnMap;
        QString prompt;
    };
    struct Picked
    {
        OBJHANDLE object;
        std::size_t index = 0; // among the labels of the object
        OBJDESCSTC label;      // as it is now
        CQvPoint2 from;        // where it was taken
    };

    void Start(RunningToken token, const Running& running);
    bool ConfirmMode(bool onlyOnMap);
    void Click(const ViewClick& click);
    void Take(const ViewClick& click);
    void Drop(const CQvPoint2& place);
    void AskForLeader();
    void AskForDirection();
    void ChooseDirection();
    void PickNext();

    // Stored with the object, or shown only.
    CQvError MoveTo(const CQvPoint2& position);
    CQvError CopyTo(const CQvPoint2& position);
    CQvError SetLeader(const CQvPoint2& leader);
    CQvError Turn(std::optional<double> angle);
    CQvError Delete();
    CQvError ShowChanged();

    CTesseraDoc& document_;
    CTesseraView& view_;
    MapBinding& map_;
    DirectionPick& direction_;
    Running running_{};
    std::optional<Picked> picked_;
};

} // namespace qv
