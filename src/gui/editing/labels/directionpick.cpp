/*
 * Gets an angle in radians from a click, from a line of the map or, as an empty value, from the
 * frame command, and hands it to the callback of the current DirectionChoice. Begin puts the
 * choice into the top view command and notes which pick it belongs to. TakeClick then reads a
 * click by the top mode: as a direction seen from the pivot, or, once FollowLine has switched to
 * PickObject, as a pointer to a segment. Choose ends the choice.
 */
#include "gui/editing/labels/directionpick.h"

#include "core/database/geometry.h"
#include "gui/shell/documentdrawing.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/lines.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/messagebox.h"

#include <cmath>

using namespace Qt::StringLiterals;

qv::DirectionPick::DirectionPick(Workplace& place) : document_(place.Document()), view_(place.View())
{
    connect(&document_, &CTesseraDoc::presentationChanged, this, &DirectionPick::Forget);
    connect(&document_, &CTesseraDoc::aboutToReplaceJob, this, &DirectionPick::Forget);
    // IsOn comes first: it makes sure that Top() and choice_ can be dereferenced.
    const auto isTurning = [this] { return IsOn() && view_.Commands().Top()->mode == choice_->mode; };
    place.Commands().SetHandler(Command::RotateToFrame, {[this] { Choose({}); }, isTurning});
    place.Commands().SetHandler(Command::RotateAlongLine, {[this] { FollowLine(); }, isTurning});
}

void qv::DirectionPick::Begin(DirectionChoice choice)
{
    view_.Commands().ChangeTop(choice.mode, choice.pivot, choice.outline);
    view_.Commands().SetPrompt(view_.Commands().Top()->owner.object, choice.prompt);
    choice_ = std::move(choice);
    pick_ = view_.Commands().PicksBegun();
}

// Whatever ended the pick, or led it to another step, ended this too.
bool qv::DirectionPick::IsOn() const
{
    // PickObject counts too, since FollowLine leads there; pick_ keeps out a PickObject step of a
    // later pick.
    const VIEW_COMMAND* top = view_.Commands().Top();
    return choice_ && top && view_.Commands().PicksBegun() == pick_ &&
           (top->mode == choice_->mode || top->mode == ViewMode::PickObject);
}

// What turns belongs to the code set and scale in which it was picked.
void qv::DirectionPick::Forget()
{
    if (IsOn())
        view_.Commands().End(ViewModes::Picks);
    choice_.reset();
}

bool qv::DirectionPick::TakeClick(const ViewClick& click)
{
    if (!IsOn())
        return false;
    if (view_.Commands().Top()->mode == choice_->mode)
        Choose(GMVectAngle(choice_->pivot, click.position));
    else if (const std::optional<Segment> line = SegmentAt(click))
        TurnAlong(*line);
    // A click that meets no line is taken as well, so the user can try again and the owner does
    // not misread it.
    return true;
}

void qv::DirectionPick::FollowLine()
{
    view_.Commands().ChangeTop(ViewMode::PickObject);
    view_.Commands().SetPrompt(view_.Commands().Top()->owner.object, u"Wskaż segment linii"_s);
}

std::optional<qv::DirectionPick::Segment> qv::DirectionPick::SegmentAt(const ViewClick& click) const
{
    const CGDatabase& database = document_.Database();
    // Half the diagonal of the click window: 6 by 8 gives a reach of 5. It goes down to the
    // distance of each segment found, so a later object has to come nearer to replace it.
    double reach = std::hypot(click.window.maxX - click.window.minX, click.window.maxY - click.window.minY) / 2;
    std::optional<Segment> nearest;
    for (const OBJHANDLE handle : database.FindInExtent(click.window, OBJSEL::LinesAndAreas)) {
        const MapObject& object = *database.GetObjectByHandle(handle);
        if (!object.code->settings.visible)
            continue;
        const auto found = FindNearestSegment(database, object, click.position, reach);
        if (!found)
            continue;
        nearest = {database.GetObjectByHandle(found->from)->position, database.GetObjectByHandle(found->to)->position};
        reach = std::min(reach, std::abs(GMPntFromLineDistance(click.position, nearest->from, nearest->to)));
    }
    return nearest;
}

void qv::DirectionPick::TurnAlong(const Segment& line)
{
    // A line has two directions, so the angle is brought below 200 grads and the user may add them
    // back: 250 grads become 50, and Yes makes them 250 again.
    const double angle = std::fmod(GMVectAngle(line.from, line.to), Pi);
    if (!choice_->hasTwoWays) {
        Choose(angle);
        return;
    }
    const PRIMHANDLE mark =
        AddToDrawing(document_, MarkLayer,
                     CPrimPolyline{{document_.GetSettings().markColour}, {CQvPoint3(line.from), CQvPoint3(line.to)}});
    const QvButton answer =
        QvMessageBox(u"Wyznaczono kąt %1g, obrócić go o 200g?"_s.arg(ToQt(FormatFixed(GMRad2Grad(angle), 2))),
                     {.icon = QvIcon::Question,
                      .buttons = {QvButton::Yes, QvButton::No, QvButton::Cancel},
                      .defaultButton = QvButton::No});
    RemoveFromDrawing(document_, {&mark, 1});
    if (answer == QvButton::Cancel)
        view_.Commands().End(ViewModes::All);
    else
        Choose(answer == QvButton::Yes ? angle + Pi : angle);
}

// The owner may begin the next choice at once.
void qv::DirectionPick::Choose(std::optional<double> angle)
{
    // choice_ is emptied before the call; clearing it afterwards would wipe out a choice begun by
    // the callback.
    std::exchange(choice_, std::nullopt)->chosen(angle);
}
