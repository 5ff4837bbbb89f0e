// The questions that windows and commands ask on the map; see mapsteps.h. Every answer is empty when the user gave up
// with Escape, began something else, or closed the job.
#pragma once

#include "core/selection/areaselection.h"
#include "gui/map/highlight.h"
#include "gui/picks/mapsteps.h"
#include "gui/picks/pickedpoint.h"
#include "gui/shell/workplace.h"

#include <QPointer>

#include <optional>
#include <vector>

namespace qv {

struct PlaceAsk
{
    QString prompt;
    CQvPoint2 from = {};     // where a rubber band begins
    QString otherValue = {}; // that may be typed instead, a radius say
    QvPoints2 shape = {};    // moves with the pointer, given for a pointer at `from`
    bool takesEnter = false; // Enter and Space are an answer, too
};

struct PlaceAnswer
{
    CQvPoint2 place = {}; // not set: Enter, or the other value
    double otherValue = 0;
    bool isEntered = false;
};

// Bits of CodeType.
inline constexpr CodeTypes AllPoints = CodeType::Point | CodeType::Vertex;
inline constexpr CodeTypes LinesAndAreas = CodeType::Line | CodeType::Area;
inline constexpr CodeTypes DrawnObjects = LinesAndAreas | CodeType::Point | CodeType::Text;
inline constexpr CodeTypes AllButVertices = DrawnObjects | CodeType::Info;

// What of the map an answer may be.
struct ObjectFilter
{
    CodeTypes codeTypes = AllButVertices;
    std::vector<int> codes = {}; // by number; empty: all
    CodeRights rights = {};      // the user is told when they are missing
    bool withRemoved = false;    // where the map shows them
};

struct PointAsk
{
    QString prompt;
    CQvPoint2 from = {};
    ObjectFilter filter = {.codeTypes = AllPoints};
    bool takesPlaces = true;         // false: only points that are there
    std::vector<int> preferred = {}; // codes that go first where several points stand on one place
    PickWay way = {};                // null: as points were pointed at last
};

struct ObjectAsk
{
    QString prompt;
    ObjectFilter filter = {};
};

class MapAsker
{
public:
    // The questions end with their owner.
    MapAsker(Workplace& place, QObject* owner) : place_(&place), owner_(owner) {}
    explicit MapAsker(Workplace& place) : MapAsker(place, &place) {}

    // A place as the user's way of picking points gives it: free, snapped or typed.
    MapQuestion<std::optional<PlaceAnswer>> PickPlace(PlaceAsk ask) const;
    // The same, and the point of the map that stands exactly there. Who picks singly means the point under the click,
    // and the place only where there is none.
    MapQuestion<std::optional<PickedPoint>> PickPoint(PointAsk ask) const;
    // Who picks singly may also click on a line away from its points: that gives the two ends of the side there.
    MapQuestion<std::vector<PickedPoint>> PickPointOrSide(PointAsk ask) const;
    // Where several lie under the click, the user says which one is meant.
    MapQuestion<std::optional<OBJHANDLE>> PickObject(ObjectAsk ask) const;
    MapQuestion<std::optional<CQvRect>> PickWindow(QString prompt) const;
    // From the pivot towards a click, in radians from north; the outline turns with the pointer.
    MapQuestion<std::optional<double>> PickAngle(QString prompt, CQvPoint2 pivot, QvPoints2 outline = {}) const;
    // Shows the objects until the user has looked; true unless they are gone.
    MapQuestion<bool> Look(std::vector<OBJHANDLE> objects, QString prompt = {}) const;
    // The same for what the caller highlights in its own way.
    MapQuestion<bool> Look(std::shared_ptr<Highlight> shown, QString prompt = {}) const;

private:
    template <typename Answer>
    using Wait = typename MapQuestion<Answer>::Wait;
    template <typename Answer>
    using Clicked = std::function<bool(const Wait<Answer>& wait, const ViewClick& click)>; // true: that was all

    template <typename Answer>
    MapQuestion<Answer> Ask(VIEW_COMMAND command, Clicked<Answer> clicked, std::function<void()> ended = {}) const;
    // Where `find` gives several for a click, the user says which one is meant, while the pick goes on.
    template <typename Answer, typename Find>
    MapQuestion<Answer> AskForOne(VIEW_COMMAND command, CodeRights rights, Find find) const;
    template <typename Answer>
    MapQuestion<Answer> AskForPoint(const PointAsk& ask, bool takesSides) const;

    QPointer<Workplace> place_;
    QPointer<QObject> owner_;
};

// Hides a dialog and those that it was opened from while the map is used, and shows them again where they were.
class Suspended
{
public:
    explicit Suspended(QWidget& dialog);
    ~Suspended();
    Suspended(const Suspended&) = delete;
    Suspended& operator=(const Suspended&) = delete;

private:
    struct Hidden
    {
        QPointer<QWidget> window;
        QByteArray placement;
    };
    void Hide(QWidget& window);

    std::vector<Hidden> hidden_;
};

} // namespace qv
