#include "gui/picks/mapasker.h"

#include "core/database/geometry.h"
#include "gui/map/highlight.h"
#include "gui/map/selection.h"
#include "gui/picks/mapdialog.h"
#include "gui/picks/objectchooser.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcontrols/dialogs/errordlg.h"

#include <QApplication>
#include <QDialog>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

std::vector<OBJHANDLE> Find(qv::Workplace& place, const qv::ObjectFilter& filter, const CQvRect& window)
{
    AreaSelection selection;
    selection.window = window;
    selection.single = true;
    selection.codeTypes = filter.codeTypes;
    selection.codes = filter.codes;
    return SelectInRect(*place.View().GetSource(), place.Database(), *place.View().GetTextMeasure(), selection);
}

bool IsAllowed(qv::Workplace& place, OBJHANDLE object, CodeRights rights)
{
    const CQvError refused = place.Database().CheckObjectRights(*place.Database().GetObjectByHandle(object), rights);
    if (refused.IsError())
        DisplayError(refused);
    return !refused.IsError();
}

void TellNothingFound(qv::Workplace& place, const QObject* owner, const QString& prompt)
{
    QApplication::beep();
    place.View().Commands().SetPrompt(owner, u"Puste wskazanie! "_s + prompt);
}

// Of the map, under the click; nothing when the point may not be used.
std::optional<std::vector<qv::PickedPoint>> PointsAt(qv::Workplace& place, const qv::PointAsk& ask,
                                                     const qv::ViewClick& click, bool takesSides)
{
    const CGDatabase& database = place.Database();
    const std::vector<OBJHANDLE> points = Find(place, ask.filter, click.window);
    const auto point = std::ranges::find(points, ObjectKind::Point, &OBJHANDLE::Kind);
    if (point != points.end()) {
        if (!IsAllowed(place, *point, ask.filter.rights))
            return std::nullopt;
        return std::vector{qv::PickedPoint(*database.GetObjectByHandle(*point))};
    }
    if (!takesSides)
        return std::vector<qv::PickedPoint>();
    qv::ObjectFilter lines;
    lines.codeTypes = qv::LinesAndAreas;
    const double reach = click.window.maxY - click.window.minY;
    for (const OBJHANDLE line : Find(place, lines, click.window)) {
        const auto side = FindNearestSegment(database, *database.GetObjectByHandle(line), click.position, reach);
        if (!side)
            continue;
        if (!IsAllowed(place, side->from, ask.filter.rights) || !IsAllowed(place, side->to, ask.filter.rights))
            return std::nullopt;
        return std::vector{qv::PickedPoint(*database.GetObjectByHandle(side->from)),
                           qv::PickedPoint(*database.GetObjectByHandle(side->to))};
    }
    return std::vector<qv::PickedPoint>();
}

} // namespace

template <typename Answer>
qv::MapQuestion<Answer> qv::MapAsker::Ask(VIEW_COMMAND command, Clicked<Answer> clicked,
                                          std::function<void()> ended) const
{
    if (!place_ || !owner_)
        return MapQuestion<Answer>(nullptr);
    return MapQuestion<Answer>([place = place_, owner = owner_, command = std::move(command),
                                clicked = std::move(clicked), ended = std::move(ended)](const Wait<Answer>& wait) {
        ViewCommandStack& commands = place->View().Commands();
        VIEW_COMMAND asked = command;
        asked.owner = {owner,
                       [&commands, wait, clicked](const ViewClick& click) {
                           // The steps go on when the pick has left the stack, so that they find the map at rest.
                           if (wait->Given() && clicked(wait, click))
                               commands.End(ViewModes::Picks);
                       },
                       [wait, ended] {
                           if (ended)
                               ended();
                           wait->End();
                       }};
        commands.Push(std::move(asked));
    });
}

qv::MapQuestion<std::optional<qv::PlaceAnswer>> qv::MapAsker::PickPlace(PlaceAsk ask) const
{
    if (!place_)
        return MapQuestion<std::optional<PlaceAnswer>>(nullptr);
    VIEW_COMMAND command{.mode = place_->View().GetPointMode(),
                         .prompt = std::move(ask.prompt),
                         .name = std::move(ask.otherValue),
                         .start = ask.from,
                         .shape = std::move(ask.shape)};
    command.takesEnter = ask.takesEnter;
    return Ask<std::optional<PlaceAnswer>>(
        std::move(command), [](const Wait<std::optional<PlaceAnswer>>& wait, const ViewClick& click) {
            std::optional<PlaceAnswer>& answer = *wait->Given();
            if (click.isEntered)
                answer = PlaceAnswer{.isEntered = true};
            else if (!IsSet(click.position.y)) // one number was typed in place of two
                answer = PlaceAnswer{.otherValue = click.position.x};
            else
                answer = PlaceAnswer{.place = click.position};
            return true;
        });
}

qv::MapQuestion<std::optional<qv::PickedPoint>> qv::MapAsker::PickPoint(PointAsk ask) const
{
    if (!place_)
        return MapQuestion<std::optional<PickedPoint>>(nullptr);
    const VIEW_COMMAND command{.mode = place_->View().GetPointMode(), .prompt = ask.prompt, .start = ask.from};
    return Ask<std::optional<PickedPoint>>(
        command,
        [place = place_, owner = owner_, ask](const Wait<std::optional<PickedPoint>>& wait, const ViewClick& click) {
            std::optional<PickedPoint>& answer = *wait->Given();
            const auto found = PointsAt(*place, ask, click, false);
            if (!found)
                return false;
            if (!found->empty())
                answer = found->front();
            else if (ask.takesPlaces)
                answer = PickedPoint(click.position);
            else
                TellNothingFound(*place, owner, ask.prompt);
            return answer.has_value();
        });
}

qv::MapQuestion<std::vector<qv::PickedPoint>> qv::MapAsker::PickPointOrSide(PointAsk ask) const
{
    if (!place_)
        return MapQuestion<std::vector<PickedPoint>>(nullptr);
    const VIEW_COMMAND command{.mode = place_->View().GetPointMode(), .prompt = ask.prompt, .start = ask.from};
    return Ask<std::vector<PickedPoint>>(
        command,
        [place = place_, owner = owner_, ask](const Wait<std::vector<PickedPoint>>& wait, const ViewClick& click) {
            std::vector<PickedPoint>& answer = *wait->Given();
            const auto found = PointsAt(*place, ask, click, true);
            if (!found)
                return false;
            answer = *found;
            if (answer.empty() && ask.takesPlaces)
                answer = {PickedPoint(click.position)};
            else if (answer.empty())
                TellNothingFound(*place, owner, ask.prompt);
            return !answer.empty();
        });
}

qv::MapQuestion<std::optional<OBJHANDLE>> qv::MapAsker::PickObject(ObjectAsk ask) const
{
    const auto chooser = std::make_shared<ObjectChooser>();
    const auto clicked = [place = place_, owner = owner_, ask, chooser](const Wait<std::optional<OBJHANDLE>>& wait,
                                                                        const ViewClick& click) {
        if (chooser->IsOpen())
            return false;
        const std::vector<OBJHANDLE> found = Find(*place, ask.filter, click.window);
        if (found.empty())
            TellNothingFound(*place, owner, ask.prompt);
        else if (found.size() > 1)
            chooser->Open(*place, found, ask.filter.rights, [place, asked = std::weak_ptr(wait)](OBJHANDLE one) {
                const auto wait = asked.lock();
                if (!wait || !wait->Given())
                    return;
                *wait->Given() = one;
                place->View().Commands().End(ViewModes::Picks);
            });
        else if (IsAllowed(*place, found.front(), ask.filter.rights))
            *wait->Given() = found.front();
        return wait->Given() && wait->Given()->has_value();
    };
    return Ask<std::optional<OBJHANDLE>>({.mode = ViewMode::PickObject, .prompt = ask.prompt}, clicked,
                                         [chooser] { chooser->Close(); });
}

qv::MapQuestion<std::optional<CQvRect>> qv::MapAsker::PickWindow(QString prompt) const
{
    return Ask<std::optional<CQvRect>>({.mode = ViewMode::PickWindow, .prompt = std::move(prompt)},
                                       [](const Wait<std::optional<CQvRect>>& wait, const ViewClick& click) {
                                           *wait->Given() = click.window;
                                           return true;
                                       });
}

qv::MapQuestion<std::optional<double>> qv::MapAsker::PickAngle(QString prompt, CQvPoint2 pivot, QvPoints2 outline) const
{
    return Ask<std::optional<double>>(
        {.mode = ViewMode::RotateLabel, .prompt = std::move(prompt), .start = pivot, .shape = std::move(outline)},
        [pivot](const Wait<std::optional<double>>& wait, const ViewClick& click) {
            *wait->Given() = GMVectAngle(pivot, click.position);
            return true;
        });
}

qv::MapQuestion<bool> qv::MapAsker::Look(std::vector<OBJHANDLE> objects, QString prompt) const
{
    if (!place_ || !owner_)
        return MapQuestion<bool>(nullptr);
    auto shown = std::make_shared<Highlight>(place_->View(), place_->Database(), objects,
                                             place_->Document().GetSettings().markColour);
    shown->BringIntoView();
    return Look(std::move(shown), std::move(prompt));
}

qv::MapQuestion<bool> qv::MapAsker::Look(std::shared_ptr<Highlight> shown, QString prompt) const
{
    if (!place_ || !owner_)
        return MapQuestion<bool>(nullptr);
    return MapQuestion<bool>(
        [place = place_, owner = owner_, shown = std::move(shown), prompt = std::move(prompt)](const Wait<bool>& wait) {
            *wait->Given() = true;
            place->View().WaitForClick(prompt, owner, [wait, shown]() mutable {
                shown.reset();
                wait->End();
            });
        });
}

qv::Suspended::Suspended(QWidget& dialog)
{
    QWidget* window = dialog.window();
    for (; window && window->inherits("QDialog");
         window = window->parentWidget() ? window->parentWidget()->window() : nullptr)
        if (window->isVisible()) {
            for (QDialog* companion : window->findChildren<QDialog*>())
                if (companion->isVisible())
                    Hide(*companion); // does not go with its parent on every desktop
            Hide(*window);
        }
    if (!window)
        return;
    // Another record, say, would lie on what is to be picked.
    QList<MapDialog*> others = window->findChildren<MapDialog*>();
    std::ranges::reverse(others); // parents come back first
    for (MapDialog* other : others)
        if (other->isVisible())
            Hide(*other);
}

void qv::Suspended::Hide(QWidget& window)
{
    hidden_.push_back({&window, window.saveGeometry()}); // some desktops place a window anew
    window.hide();
}

qv::Suspended::~Suspended()
{
    // A window that goes together with its question is no dialog any more, but the pointer still holds.
    for (auto hidden = hidden_.rbegin(); hidden != hidden_.rend(); ++hidden)
        if (qobject_cast<QDialog*>(hidden->window)) {
            hidden->window->restoreGeometry(hidden->placement);
            hidden->window->show();
        }
}
