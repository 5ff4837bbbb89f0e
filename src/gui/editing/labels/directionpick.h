// Lets the user say how something on the map is turned: towards a click, along a line of the map, or as the frame
// stands. It is a step of another pick, whose owner hands over the clicks meanwhile.
#pragma once

#include "gui/shell/workplace.h"

#include <functional>
#include <optional>

namespace qv {

struct DirectionChoice
{
    ViewMode mode; // RotateLabel or RotateSymbol
    QString prompt;
    CQvPoint2 pivot;
    QvPoints2 outline = {};                            // of what turns, as it stands when turned north
    bool hasTwoWays = true;                            // turned by 200 grads it looks different
    std::function<void(std::optional<double>)> chosen; // nothing: as the frame stands
};

class DirectionPick : public QObject
{
    Q_OBJECT

public:
    explicit DirectionPick(Workplace& place);

    void Begin(DirectionChoice choice);
    // False: no direction is being chosen, so the click means something else.
    bool TakeClick(const ViewClick& click);

private:
    struct Segment
    {
        CQvPoint2 from, to;
    };

    bool IsOn() const;
    void Forget();
    void FollowLine();
    std::optional<Segment> SegmentAt(const ViewClick& click) const;
    void TurnAlong(const Segment& line);
    void Choose(std::optional<double> angle);

    CTesseraDoc& document_;
    CTesseraView& view_;
    std::optional<DirectionChoice> choice_;
    int pick_ = 0; // of which it is a step
};

} // namespace qv
