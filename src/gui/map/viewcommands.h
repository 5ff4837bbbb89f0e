// What the map view is doing: a stack of modes, so that the user can pan and zoom in the middle of a pick and come
// back to it. Plain state; the view shows it and feeds it with the pointer.
#pragma once

#include "qvcommon/base/qvpoint.h"
#include "qvcommon/geometry/qvrect.h"

#include <QObject>
#include <QPointer>
#include <QString>

#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace qv {

// The numbers name the modes in settings and messages.
enum class ViewMode : int
{
    Panning = 1, // the button is held
    Pan = 2,
    ZoomWindow = 3,
    MiddlePan = 4,
    ZoomWindowEnd = 5, // the first corner is there
    PickObject = 7,
    PickObjectsInWindow = 8,
    PickObjectsWindowEnd = 9,
    PickLabel = 10,
    DropLabel = 11,
    RotateLabel = 12,
    PickSymbol = 13,
    RotateSymbol = 14,
    FreePoint = 15,
    SnapToPoint = 16,
    SnapToIntersection = 17,
    SnapToNearest = 18,
    SnapToVertex = 19,
    SnapToCentre = 20,
    TypedPoint = 21,
    PickWindow = 22,
    PickWindowEnd = 23,
    PickDrawing = 24,
};

// Which modes a new one, or the user, puts an end to.
enum class ViewModes
{
    Navigation = 1,
    Picks = 2,
    All = 3
};

constexpr bool Includes(ViewModes modes, ViewMode mode)
{
    return modes == ViewModes::All || (mode <= ViewMode::ZoomWindowEnd) == (modes == ViewModes::Navigation);
}

constexpr bool PicksPoint(ViewMode mode)
{
    return mode >= ViewMode::FreePoint && mode <= ViewMode::TypedPoint;
}

// How the user answers one kind of question; the next of the kind begins with it.
using PickWay = std::shared_ptr<ViewMode>;

inline PickWay BeginningWith(ViewMode mode)
{
    return std::make_shared<ViewMode>(mode);
}

// Where the user clicked, or which window was drawn.
struct ViewClick
{
    CQvPoint2 position = {};
    CQvRect window = {};    // the square in which a click looks for things; empty: exactly this place is meant
    bool isEntered = false; // Enter in place of a click, for who takes it
};

// Who asked for a pick. `ended` is called exactly once, whichever way the pick ends, unless the owner is gone by then.
struct PickOwner
{
    QPointer<QObject> object;
    std::function<void(const ViewClick&)> clicked;
    std::function<void()> ended;
};

struct VIEW_COMMAND
{
    ViewMode mode = ViewMode::Pan;
    QString prompt = {};
    QString name = {};    // of another value that may be given instead of a point, a radius for one
    CQvPoint2 start = {}; // where a rubber band or a window begins; unset: none
    // Moves with the pointer, given for a pointer at the start; a label turns, given for a pointer north of it.
    QvPoints2 shape = {};
    PickOwner owner = {};
    bool takesEnter = false;  // Enter and Space are an answer, no end
    bool takesPoints = false; // of the map: besides all ways to a place, they may be picked singly
    PickWay way = {};         // null: that of all places; a pick of one object has none
};

constexpr bool AsksForPoint(const VIEW_COMMAND& command)
{
    return command.takesPoints || PicksPoint(command.mode);
}

class ViewCommandStack : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;
    ~ViewCommandStack() override;

    // Ends what the new mode replaces: navigation only other navigation, a pick everything.
    void Push(VIEW_COMMAND command);
    // Gives how many were ended.
    int End(ViewModes modes);
    void Pop();
    // The next step of the top command; it stays the same pick.
    void ChangeTop(ViewMode mode, const CQvPoint2& start = {}, QvPoints2 shape = {});
    void SetPrompt(const QObject* owner, const QString& prompt);

    const VIEW_COMMAND* Top() const { return commands_.empty() ? nullptr : &commands_.back(); }
    const std::vector<VIEW_COMMAND>& Commands() const { return commands_; }
    // How many picks have begun so far.
    int PicksBegun() const { return picksBegun_; }
    // Hands a click to the owner of the top command.
    void Click(const ViewClick& click);

signals:
    void changed();
    // A pick has begun in place of another, whose owner has heard of the end.
    void interrupted();

private:
    template <typename Ends>
    std::vector<VIEW_COMMAND> Take(Ends ends);
    int Finish(const std::vector<VIEW_COMMAND>& commands);
    void DropOrphans();

    std::vector<VIEW_COMMAND> commands_; // the top one last
    int picksBegun_ = 0;
};

} // namespace qv
