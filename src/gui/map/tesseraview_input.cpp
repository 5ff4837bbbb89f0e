// The pointer and the keys of the map view.
#include "gui/map/cursors.h"
#include "gui/map/tesseraview.h"
#include "qvcommon/geometry/vectors.h"

#include <QContextMenuEvent>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QTimer>
#include <QWheelEvent>

#include <algorithm>
#include <cmath>

using namespace Qt::StringLiterals;
using qv::ViewMode;
using qv::ViewModes;

namespace {

constexpr double wheelZoom = 1.5;
// Qt gives turns in eighths of a degree, and a usual notch is 15 degrees.
constexpr int wheelNotch = 120;

// A side without length counts as one pixel.
CQvRect WindowBetween(const CQvPoint2& a, const CQvPoint2& b, double pixel)
{
    // The corners may come in any order. Two clicks on one spot with a pixel of 0.1 give a window
    // of 0.1 by 0.1.
    CQvRect window;
    window.Include(a);
    window.Include(b);
    window.maxX = std::max(window.maxX, window.minX + pixel);
    window.maxY = std::max(window.maxY, window.minY + pixel);
    return window;
}

} // namespace

void CTesseraView::ModesChanged()
{
    // A pick begun since the wait started ends the wait. EndWait calls back into this method, but
    // by then waitEnded_ is empty and the nested call goes no deeper.
    if (commands_.PicksBegun() != picksBeforeWait_)
        EndWait();
    // Read after EndWait, whose callback may have changed the stack. A pick kept below a wait
    // shows neither its cursor nor its prompt.
    const qv::VIEW_COMMAND* top = IsWaiting() ? nullptr : commands_.Top();
    setCursor(qv::CursorFor(top ? std::optional(top->mode) : std::nullopt, settings_.largePickSquare));
    emit modeChanged(top ? top->prompt : waitPrompt_);
    UpdateRubberBand();
}

void CTesseraView::WaitForClick(const QString& prompt, QObject* owner, std::function<void()> then, bool keepsPick)
{
    EndWait();
    waitPrompt_ = prompt.isEmpty() ? u"Naciśnij Enter lub kliknij."_s : prompt;
    waitOwner_ = owner;
    waitEnded_ = std::move(then);
    // Taken before End and ModesChanged, since an old count would end the new wait at once.
    picksBeforeWait_ = commands_.PicksBegun();
    if (!keepsPick)
        commands_.End(ViewModes::All);
    ModesChanged();
}

void CTesseraView::TakeKeyboard()
{
    window()->activateWindow();
    // When a window comes or goes, the desktop gives the keyboard to one of its own choice, a moment later.
    constexpr int moment = 100; // milliseconds
    // With the view as context the call is dropped if the view is gone by then. The state is read
    // afresh: while a point is typed, the keyboard stays where it is.
    QTimer::singleShot(moment, this, [this] {
        const qv::VIEW_COMMAND* top = commands_.Top();
        if (top ? top->mode != ViewMode::TypedPoint : waitEnded_ != nullptr)
            window()->activateWindow();
    });
}

// The user may pan and zoom before the click that ends the wait.
bool CTesseraView::IsWaiting() const
{
    const qv::VIEW_COMMAND* top = commands_.Top();
    return waitEnded_ && !(top && qv::Includes(ViewModes::Navigation, top->mode));
}

void CTesseraView::EndWait()
{
    // Emptied before the call, so the callback may start another wait. The prompt is cleared first
    // for the same reason, or the new one would be lost.
    const auto ended = std::exchange(waitEnded_, nullptr);
    if (!ended)
        return;
    waitPrompt_.clear();
    // Null once the owner is destroyed; the callback is then dropped without a call.
    if (waitOwner_)
        ended();
    ModesChanged();
}

// --- The pointer

void CTesseraView::mousePressEvent(QMouseEvent* event)
{
    // One press does one thing: a click that ends a wait does not also reach the pick below it.
    const qv::VIEW_COMMAND* top = commands_.Top();
    const auto isOn = [top](ViewMode mode) { return top && top->mode == mode; };
    pointer_ = event->position();
    if (event->button() == Qt::MiddleButton && !isOn(ViewMode::Pan) && !isOn(ViewMode::Panning))
        StartPan(ViewMode::MiddlePan);
    else if (event->button() == Qt::RightButton && isOn(ViewMode::MiddlePan))
        FinishPan();
    else if (event->button() != Qt::LeftButton)
        return;
    else if (IsWaiting())
        EndWait();
    else if (isOn(ViewMode::Pan))
        StartPan(ViewMode::Panning);
    else if (top)
        Click(top->mode, frame_.ToMap(pointer_));
}

void CTesseraView::Click(ViewMode mode, const CQvPoint2& place)
{
    // Copied, because changing the top command replaces its start.
    const CQvPoint2 start = commands_.Top()->start;
    const CQvRect window = qv::IsSet(start.x) ? WindowBetween(start, place, 1 / frame_.Scale()) : CQvRect();
    switch (mode) {
    case ViewMode::ZoomWindow:
        commands_.ChangeTop(ViewMode::ZoomWindowEnd, place);
        break;
    case ViewMode::PickObjectsInWindow:
        commands_.ChangeTop(ViewMode::PickObjectsWindowEnd, place);
        break;
    case ViewMode::PickWindow:
        commands_.ChangeTop(ViewMode::PickWindowEnd, place);
        break;
    case ViewMode::ZoomWindowEnd:
        ZoomToRect(window);
        break;
    case ViewMode::PickObjectsWindowEnd:
        // Back to the first corner before the click is reported, as whoever receives it may change
        // the stack.
        commands_.ChangeTop(ViewMode::PickObjectsInWindow);
        commands_.Click({place, window});
        break;
    case ViewMode::PickWindowEnd:
        commands_.Click({place, window});
        break;
    case ViewMode::Panning:
    case ViewMode::MiddlePan:
    case ViewMode::TypedPoint:
        break;
    default: {
        const qv::ViewClick click{place, GetPickRect(place)};
        if (!qv::PicksPoint(mode)) {
            commands_.Click(click);
            break;
        }
        // When snapping finds nothing the click is ignored and the question stays open.
        if (const auto exact = snapping_ ? snapping_(mode, click) : place)
            commands_.Click({*exact});
        break;
    }
    }
}

void CTesseraView::SetPointMode(ViewMode mode)
{
    const qv::VIEW_COMMAND* top = commands_.Top();
    // With no pick open, the choice holds for later questions about places and points.
    if (!top || !qv::Includes(ViewModes::Picks, top->mode)) {
        *pickWays_.places = *pickWays_.points = mode;
        return;
    }
    if (top->way)
        *top->way = mode;
    else if (qv::PicksPoint(mode))
        *pickWays_.places = mode;
    if (top->mode == mode)
        return;
    // A question for a point keeps its start, and with it the rubber band.
    if (qv::AsksForPoint(*top))
        commands_.ChangeTop(mode, top->start);
    else
        commands_.ChangeTop(mode); // a window that was begun
}

void CTesseraView::StartPan(ViewMode mode)
{
    // Saved once for the whole drag, so that FinishPan adds a single step to the history.
    beforePan_ = GetView();
    panFrom_ = pointer_;
    // The middle button lays its pan over the running command, which goes on afterwards; the left
    // one changes the Pan command itself.
    if (mode == ViewMode::MiddlePan)
        commands_.Push({.mode = mode, .prompt = u"Przesuń widok"_s});
    else
        commands_.ChangeTop(mode);
}

void CTesseraView::FinishPan()
{
    Remember(beforePan_);
    if (commands_.Top()->mode == ViewMode::Panning)
        commands_.ChangeTop(ViewMode::Pan);
    else
        commands_.Pop();
}

void CTesseraView::mouseReleaseEvent(QMouseEvent* event)
{
    const qv::VIEW_COMMAND* top = commands_.Top();
    if (top && ((event->button() == Qt::LeftButton && top->mode == ViewMode::Panning) ||
                (event->button() == Qt::MiddleButton && top->mode == ViewMode::MiddlePan)))
        FinishPan();
}

void CTesseraView::mouseMoveEvent(QMouseEvent* event)
{
    pointer_ = event->position();
    const qv::VIEW_COMMAND* top = commands_.Top();
    if (top && (top->mode == ViewMode::Panning || top->mode == ViewMode::MiddlePan)) {
        frame_.MoveBy(pointer_ - panFrom_);
        // Each event moves the map by the way since the last one: from 100 over 110 to 115 that is
        // 10, then 5.
        panFrom_ = pointer_;
        ViewMoved();
    }
    emit pointerMoved(frame_.ToMap(pointer_));
    UpdateRubberBand();
}

void CTesseraView::wheelEvent(QWheelEvent* event)
{
    // Touchpads send many small turns; only whole notches count.
    wheelTurn_ += event->angleDelta().y();
    // Three turns of 50 give 0, 0 and 1 notch, with 30 left over. Division truncates towards zero,
    // so turning back works alike.
    const int notches = wheelTurn_ / wheelNotch;
    wheelTurn_ %= wheelNotch;
    event->accept();
    if (notches == 0)
        return;
    BeginNavigation();
    const double factor = std::pow(wheelZoom, notches);
    // The window stays at least one map unit wide: at 1200 pixels, going from scale 900 to 1350 is
    // refused.
    if (frame_.Scale() * factor <= std::max(1, width())) {
        frame_.ZoomBy(factor, event->position());
        ViewMoved();
    }
}

void CTesseraView::contextMenuEvent(QContextMenuEvent* event)
{
    emit menuRequested(event->globalPos());
}

// --- Keys

void CTesseraView::keyPressEvent(QKeyEvent* event)
{
    // Null during a wait, so that Enter ends the wait and is not given to the pick below.
    const qv::VIEW_COMMAND* top = IsWaiting() ? nullptr : commands_.Top();
    const bool enters =
        event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter || event->key() == Qt::Key_Space;
    if (top && top->takesEnter && enters) {
        commands_.Click({.isEntered = true});
        return;
    }
    switch (event->key()) {
    case Qt::Key_Left:
        Step(0, -1);
        break;
    case Qt::Key_Right:
        Step(0, 1);
        break;
    case Qt::Key_Up:
        Step(1, 0);
        break;
    case Qt::Key_Down:
        Step(-1, 0);
        break;
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Escape:
        // Tests the callback, not IsWaiting, so that one key ends both a pan or zoom and the wait
        // beneath it.
        if (waitEnded_) {
            commands_.End(ViewModes::Navigation);
            EndWait();
        } else {
            commands_.End(ViewModes::All);
        }
        break;
    default:
        QWidget::keyPressEvent(event);
    }
}

// --- The rubber band

std::vector<QPolygonF> CTesseraView::RubberBand() const
{
    const qv::VIEW_COMMAND* top = commands_.Top();
    if (!top || !qv::IsSet(top->start.x))
        return {};
    const QPointF start = frame_.ToScreen(top->start);
    const QPointF offset = pointer_ - start;
    if (top->mode == ViewMode::ZoomWindowEnd || top->mode == ViewMode::PickObjectsWindowEnd ||
        top->mode == ViewMode::PickWindowEnd)
        return {QPolygonF(QRectF(start, pointer_).normalized())};
    // An unset point in the shape starts a new line; the first line has to exist before any point
    // is added.
    std::vector<QPolygonF> shapes(1);
    const bool isTurned = top->mode == ViewMode::RotateLabel || top->mode == ViewMode::RotateSymbol;
    // Labels and symbols turn about the start by the angle to the pointer. Other shapes shift:
    // from (100, 100) to (130, 80) each point moves by (30, -20).
    const double turn = isTurned ? GMVectAngle(top->start, frame_.ToMap(pointer_)) : 0;
    for (const CQvPoint2& point : top->shape)
        if (!qv::IsSet(point.x))
            shapes.emplace_back();
        else
            shapes.back().append(isTurned ? frame_.ToScreen(GMRotatePoint(top->start, turn, point))
                                          : frame_.ToScreen(point) + offset);
    if (top->mode != ViewMode::DropLabel)
        shapes.push_back({start, pointer_});
    return shapes;
}

void CTesseraView::UpdateRubberBand()
{
    QRectF box;
    // Widened by a pixel for the pen, which also gives a flat line some height.
    for (const QPolygonF& line : RubberBand())
        box |= line.boundingRect().adjusted(-1, -1, 1, 1);
    // At the deepest zoom lines end beyond all numbers of dots.
    const QRectF nearby = box & QRectF(rect()).adjusted(-2, -2, 2, 2);
    const QRect now = nearby.toAlignedRect().adjusted(-1, -1, 1, 1) & rect();
    if (bandBox_.isEmpty() && box.isEmpty())
        return;
    // The old place is redrawn with the new one, or the last band would stay on the screen.
    update(bandBox_ | now);
    // Even without a band the widening leaves `now` a pixel in the corner, so an empty box is
    // stored as such.
    bandBox_ = box.isEmpty() ? QRect() : now;
}
