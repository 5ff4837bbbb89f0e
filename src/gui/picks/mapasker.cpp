#include "gui/picks/mapasker.h"

#include "core/database/geometry.h"
#include "gui/map/highlight.h"
#include "gui/map/selection.h"
#include "gui/picks/objectchooser.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/qvdialog.h"

#include <QApplication>
#include <QDialog>

#include <algorithm>
#include <set>
#include <tuple>

using namespace Qt::StringLiterals;

namespace {

std::vector<OBJHANDLE> Find(qv::Workplace& place, const qv::ObjectFilter& filter, const CQvRect& window)
{
    AreaSelection selection;
    selection.window = window;
    selection.single = true;
    selection.codeTypes = filter.codeTypes;
    selection.codes = filter.codes;
    selection.withRemoved = filter.withRemoved;
    return SelectInRect(*place.View().GetSource(), place.Database(), place.View().GetStyle(), selection);
}

bool IsAllowed(qv::Workplace& place, OBJHANDLE object, CodeRights rights)
{
    const CQvError refused = place.Database().CheckObjectRights(*place.Database().GetObjectByHandle(object), rights);
    if (refused.IsError())
        DisplayError(refused);
    return !refused.IsError();
}

void TellNothingFound(qv::Workplace& place, const QObject* owner, const qv::VIEW_COMMAND& asked)
{
    QApplication::beep();
    place.View().Commands().SetPrompt(owner, (asked.takesPoints ? u"Błędne wskazanie! "_s : u"Błędne wskazanie. "_s) +
                                                 asked.prompt);
}

// What a click may mean: an object to choose, and the answer that it gives.
template <typename Answer>
struct Choice
{
    OBJHANDLE object; // none: a free place
    Answer answer;
};

using Points = std::vector<qv::PickedPoint>;

std::vector<Choice<Points>> PointsUnder(qv::Workplace& place, const qv::PointAsk& ask, const qv::ViewClick& click)
{
    std::vector<Choice<Points>> choices;
    for (const OBJHANDLE found : Find(place, ask.filter, click.window))
        if (found.Kind() == ObjectKind::Point)
            choices.push_back({found, {qv::PickedPoint(*place.Database().GetObjectByHandle(found))}});
    return choices;
}

// Neighbours have their sides in common; one of them stands for the side.
std::vector<Choice<Points>> SidesUnder(qv::Workplace& place, const qv::ViewClick& click)
{
    const CGDatabase& database = place.Database();
    qv::ObjectFilter lines;
    lines.codeTypes = qv::LinesAndAreas;
    const double reach = click.window.maxY - click.window.minY;
    std::set<std::pair<std::uint32_t, std::uint32_t>> known;
    std::vector<Choice<Points>> choices;
    for (const OBJHANDLE line : Find(place, lines, click.window)) {
        const auto side = FindNearestSegment(database, *database.GetObjectByHandle(line), click.position, reach);
        if (side && known.insert(std::minmax({side->from.Index(), side->to.Index()})).second)
            choices.push_back({line,
                               {qv::PickedPoint(*database.GetObjectByHandle(side->from)),
                                qv::PickedPoint(*database.GetObjectByHandle(side->to))}});
    }
    return choices;
}

// A place that was typed, snapped to or clicked freely stays what it is: only a point that stands there is meant, too.
std::vector<Choice<Points>> PointOn(const CGDatabase& database, const qv::PointAsk& ask, const CQvPoint2& place)
{
    constexpr double samePlace = 0.0051; // each coordinate is typed to the centimetre: half of one off at most
    const AreaSelection wanted{.codeTypes = ask.filter.codeTypes, .codes = ask.filter.codes, .visibleCodesOnly = false};
    std::vector<OBJHANDLE> found = database.FindPointsNear(place, samePlace);
    std::erase_if(found, [&](OBJHANDLE handle) {
        return !AreaQueryMatchesObject(database, wanted, *database.GetObjectByHandle(handle));
    });
    if (found.empty())
        return {};
    const OBJHANDLE best = std::ranges::min(found, {}, [&](OBJHANDLE handle) {
        const MapObject& point = *database.GetObjectByHandle(handle);
        const bool isPreferred = std::ranges::find(ask.preferred, point.code->number) != ask.preferred.end();
        return std::tuple(!isPreferred, point.IsVertexPoint(), GMVectLen(place, point.position));
    });
    return {Choice<Points>{best, {qv::PickedPoint(*database.GetObjectByHandle(best))}}};
}

std::vector<Choice<Points>> PointsMeant(qv::Workplace& place, const qv::PointAsk& ask, const qv::ViewClick& click,
                                        bool takesSides)
{
    const bool isExact = click.window.IsEmpty();
    std::vector<Choice<Points>> choices =
        isExact ? PointOn(place.Database(), ask, click.position) : PointsUnder(place, ask, click);
    if (choices.empty() && takesSides && !isExact)
        choices = SidesUnder(place, click);
    if (choices.empty() && ask.takesPlaces)
        choices.push_back({{}, {qv::PickedPoint(click.position)}});
    return choices;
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

template <typename Answer, typename Find>
qv::MapQuestion<Answer> qv::MapAsker::AskForOne(VIEW_COMMAND command, CodeRights rights, Find find) const
{
    const auto chooser = std::make_shared<ObjectChooser>();
    const auto clicked = [place = place_, owner = owner_, command, rights, find, chooser](const Wait<Answer>& wait,
                                                                                          const ViewClick& click) {
        const bool isExact = click.window.IsEmpty();
        if (chooser->IsOpen() && !isExact)
            return false;
        chooser->Close(); // a place was typed instead
        const auto choices = find(click);
        if (!wait->Given())
            return false; // the search took its time, and the question has ended meanwhile
        if (choices.empty()) {
            TellNothingFound(*place, owner, command);
        } else if (choices.size() > 1) {
            std::vector<OBJHANDLE> objects;
            for (const auto& choice : choices)
                objects.push_back(choice.object);
            const auto take = [place, choices, asked = std::weak_ptr(wait)](OBJHANDLE one) {
                const auto wait = asked.lock();
                if (!wait || !wait->Given())
                    return;
                *wait->Given() = std::ranges::find(choices, one, &Choice<Answer>::object)->answer;
                place->View().Commands().End(ViewModes::Picks);
            };
            chooser->Open(*place, place->Frame(), objects, rights, take);
        } else if (!choices.front().object || IsAllowed(*place, choices.front().object, rights)) {
            *wait->Given() = choices.front().answer;
            return true;
        }
        return false;
    };
    return Ask<Answer>(std::move(command), clicked, [chooser] { chooser->Close(); });
}

template <typename Answer>
qv::MapQuestion<Answer> qv::MapAsker::AskForPoint(const PointAsk& ask, bool takesSides) const
{
    if (!place_)
        return MapQuestion<Answer>(nullptr);
    const CTesseraView::PickWays& ways = place_->View().GetPickWays();
    const PickWay way = ask.way ? ask.way : ask.takesPlaces ? ways.points : ways.mapPoints;
    if (!ask.takesPlaces && *way == ViewMode::FreePoint)
        *way = ViewMode::PickObject; // no free click meets a point
    VIEW_COMMAND command{.mode = *way, .prompt = ask.prompt, .start = ask.from};
    command.takesPoints = true;
    command.way = way;
    return AskForOne<Answer>(std::move(command), ask.filter.rights,
                             [place = place_, ask, takesSides](const ViewClick& click) {
                                 std::vector<Choice<Answer>> choices;
                                 for (const auto& [object, points] : PointsMeant(*place, ask, click, takesSides))
                                     if constexpr (std::is_same_v<Answer, Points>)
                                         choices.push_back({object, points});
                                     else
                                         choices.push_back({object, points.front()});
                                 return choices;
                             });
}

qv::MapQuestion<std::optional<qv::PickedPoint>> qv::MapAsker::PickPoint(PointAsk ask) const
{
    return AskForPoint<std::optional<PickedPoint>>(ask, false);
}

qv::MapQuestion<std::vector<qv::PickedPoint>> qv::MapAsker::PickPointOrSide(PointAsk ask) const
{
    return AskForPoint<Points>(ask, true);
}

qv::MapQuestion<std::optional<OBJHANDLE>> qv::MapAsker::PickObject(ObjectAsk ask) const
{
    using Answer = std::optional<OBJHANDLE>;
    return AskForOne<Answer>({.mode = ViewMode::PickObject, .prompt = ask.prompt}, ask.filter.rights,
                             [place = place_, filter = ask.filter](const ViewClick& click) {
                                 std::vector<OBJHANDLE> found = Find(*place, filter, click.window);
                                 if (found.empty() && !filter.rights.IsEmpty()) {
                                     // The user hears that what he sees there is removed.
                                     ObjectFilter all = filter;
                                     all.withRemoved = true;
                                     found = Find(*place, all, click.window);
                                 }
                                 std::vector<Choice<Answer>> choices;
                                 for (const OBJHANDLE object : found)
                                     choices.push_back({object, object});
                                 return choices;
                             });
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
    if (auto* view = window ? window->findChild<CTesseraView*>() : nullptr)
        view->TakeKeyboard();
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
        if (const auto* dialog = qobject_cast<CQvDialog*>(hidden->window); dialog && !dialog->IsLeaving()) {
            hidden->window->restoreGeometry(hidden->placement);
            hidden->window->show();
        }
}
