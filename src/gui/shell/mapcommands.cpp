#include "gui/shell/mapcommands.h"

#include "gui/map/tesseraview.h"
#include "gui/shell/commandtable.h"
#include "qvcommon/files/settings.h"

#include <QMenu>

using namespace Qt::StringLiterals;

namespace qv {

namespace {

void RegisterNavigation(CommandTable& table, CTesseraView& view)
{
    table.SetHandler(Command::ZoomIn, {[&view] { view.ZoomIn(); }});
    table.SetHandler(Command::ZoomOut, {[&view] { view.ZoomOut(); }});
    table.SetHandler(Command::ZoomAll, {[&view] { view.ZoomAll(); }});
    table.SetHandler(Command::PreviousView,
                     {[&view] { view.PreviousView(); }, [&view] { return view.HasPreviousView(); }});
    table.SetHandler(Command::EndSelection, {[&view] { view.Commands().End(ViewModes::Picks); },
                                             [&view] {
                                                 const VIEW_COMMAND* top = view.Commands().Top();
                                                 return top && Includes(ViewModes::Picks, top->mode);
                                             }});
    const auto setMode = [&](Command command, ViewMode mode, const QString& prompt) {
        const auto isOn = [&view, mode] {
            const VIEW_COMMAND* top = view.Commands().Top();
            return top && top->mode == mode;
        };
        const auto toggle = [&view, isOn, mode, prompt] {
            if (isOn())
                view.Commands().Pop();
            else
                view.Commands().Push({.mode = mode, .prompt = prompt});
        };
        table.SetHandler(command, {.run = toggle, .isTicked = isOn});
    };
    setMode(Command::Pan, ViewMode::Pan, u"Przesuń widok"_s);
    setMode(Command::ZoomWindow, ViewMode::ZoomWindow, u"Zoom okno"_s);
}

// A pick of objects goes on by single clicks or by windows, as the user likes. Points may be picked singly, too.
void RegisterSelectionModes(CommandTable& table, CTesseraView& view)
{
    const auto isWindow = [&view] {
        const VIEW_COMMAND* top = view.Commands().Top();
        return top && (top->mode == ViewMode::PickObjectsInWindow || top->mode == ViewMode::PickObjectsWindowEnd);
    };
    const auto isSingle = [&view] {
        const VIEW_COMMAND* top = view.Commands().Top();
        return top && top->mode == ViewMode::PickObject;
    };
    const auto asksForPoint = [&view] {
        const VIEW_COMMAND* top = view.Commands().Top();
        return top && Includes(ViewModes::Picks, top->mode) && top->takesPoints;
    };
    table.SetHandler(Command::SelectSingle, {[&view] { view.SetPointMode(ViewMode::PickObject); },
                                             [=] { return isWindow() || isSingle() || asksForPoint(); }, isSingle});
    table.SetHandler(Command::SelectWindow, {[&view] { view.SetPointMode(ViewMode::PickObjectsInWindow); },
                                             [=] { return isWindow() || (isSingle() && !asksForPoint()); }, isWindow});
}

void RegisterPointModes(CommandTable& table, CTesseraView& view)
{
    static constexpr std::pair<Command, ViewMode> modes[] = {{Command::PickXY, ViewMode::FreePoint},
                                                             {Command::PickPoint, ViewMode::SnapToPoint},
                                                             {Command::PickNearest, ViewMode::SnapToNearest},
                                                             {Command::PickEnd, ViewMode::SnapToVertex},
                                                             {Command::PickIntersection, ViewMode::SnapToIntersection},
                                                             {Command::PickCentre, ViewMode::SnapToCentre},
                                                             {Command::EnterXY, ViewMode::TypedPoint}};
    const auto mode = [&view] {
        const VIEW_COMMAND* top = view.Commands().Top();
        return top ? std::optional(top->mode) : std::nullopt;
    };
    for (const auto& [command, pointMode] : modes)
        table.SetHandler(command, {[&view, pointMode] { view.SetPointMode(pointMode); },
                                   [&view] {
                                       const VIEW_COMMAND* top = view.Commands().Top();
                                       return top && AsksForPoint(*top);
                                   },
                                   [mode, pointMode] { return mode() == pointMode; }});
}

std::span<const Command> OwnCommands(const VIEW_COMMAND* top)
{
    using enum Command;
    static constexpr Command picking[] = {SelectSingle, SelectWindow,     None,       PickXY,  PickPoint, PickEnd,
                                          PickNearest,  PickIntersection, PickCentre, EnterXY, None,      EndSelection,
                                          None};
    static constexpr Command turning[] = {RotateToFrame, RotateAlongLine, None};
    static constexpr Command objects[] = {ObjectInfo, EditObject, ChangeCode, None};
    if (!top || Includes(ViewModes::Navigation, top->mode))
        return objects;
    switch (top->mode) {
    case ViewMode::RotateLabel:
    case ViewMode::RotateSymbol:
        return turning;
    case ViewMode::PickLabel:
    case ViewMode::DropLabel:
    case ViewMode::PickSymbol:
        return objects;
    default:
        return picking;
    }
}

// Commands of several menus meet in this one, where some need another letter.
QString TextInMapMenu(Command command, const QAction& action)
{
    switch (command) {
    case Command::ObjectInfo:
        return u"O o&biekcie..."_s;
    case Command::EditObject:
        return u"Zmi&eń obiekt..."_s;
    case Command::EnterXY:
        return action.text().replace(u"&Podaj"_s, u"Poda&j"_s); // a command may take another value, too
    case Command::EndSelection:
        return u"Z&akończ wybór\tEsc"_s;
    case Command::RotateToFrame:
        return u"do R&amki"_s;
    default:
        return action.text();
    }
}

void AddToMapMenu(QMenu& menu, Command command, QAction& action)
{
    QAction* own = menu.addAction(action.icon(), TextInMapMenu(command, action));
    own->setEnabled(action.isEnabled());
    own->setCheckable(action.isCheckable());
    own->setChecked(action.isChecked());
    own->setStatusTip(action.statusTip());
    QObject::connect(own, &QAction::triggered, &action, &QAction::trigger);
}

void ShowMenu(CommandTable& table, CTesseraView& view, const QPoint& place)
{
    table.UpdateStates();
    auto* menu = new QMenu(&view);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    const auto add = [&](std::span<const Command> commands) {
        for (const Command command : commands)
            if (QAction* action = table.GetAction(command)) {
                AddToMapMenu(*menu, command, *action);
            } else {
                menu->addSeparator();
            }
    };
    static constexpr Command zooming[] = {Command::ZoomIn,  Command::ZoomOut,      Command::ZoomWindow,
                                          Command::ZoomAll, Command::PreviousView, Command::Pan};
    add(OwnCommands(view.Commands().Top()));
    add(zooming);
    menu->popup(place);
}

} // namespace

void RegisterMapCommands(CommandTable& table, CTesseraView& view)
{
    RegisterNavigation(table, view);
    RegisterSelectionModes(table, view);
    RegisterPointModes(table, view);
    table.SetHandler(Command::ColourChanges,
                     {.run =
                          [&view] {
                              ViewSettings changed = view.GetSettings();
                              changed.changeColouring.Set(ChangeColouring::On,
                                                          !changed.changeColouring.Has(ChangeColouring::On));
                              Settings store;
                              changed.SaveChanges(view.GetSettings(), store);
                              view.SetSettings(changed);
                          },
                      .isTicked = [&view] { return view.GetSettings().changeColouring.Has(ChangeColouring::On); }});
    const auto setSwitch = [&](Command command, auto change, auto isOn) {
        table.SetHandler(command, {.run =
                                       [&view, change] {
                                           DocumentSettings settings = view.GetDocumentSettings();
                                           change(settings);
                                           view.ChangeDocumentSettings(settings);
                                       },
                                   .isTicked = [&view, isOn] { return isOn(view.GetDocumentSettings()); }});
    };
    setSwitch(
        Command::PointNames,
        [](DocumentSettings& settings) {
            settings.showPointNames = !settings.showPointNames;
            settings.editsLabelsUnasked = false; // what was answered held for the other way of showing points
        },
        [](const DocumentSettings& settings) { return settings.showPointNames; });
    setSwitch(
        Command::Transparency,
        [](DocumentSettings& settings) {
            settings.showTransparentObjects = !settings.showTransparentObjects;
            settings.showTransparentLabels = settings.showTransparentObjects;
        },
        [](const DocumentSettings& settings) { return settings.showTransparentObjects; });
    QObject::connect(&view, &CTesseraView::menuRequested, &table,
                     [&table, &view](const QPoint& place) { ShowMenu(table, view, place); });
    QObject::connect(&view, &CTesseraView::modeChanged, &table, [&table, &view] {
        const VIEW_COMMAND* top = view.Commands().Top();
        const QString otherValue = top && !top->name.isEmpty() ? u" lub "_s + top->name : QString();
        QAction* enterXY = table.GetAction(Command::EnterXY);
        enterXY->setText(u"&Podaj XY"_s + otherValue);
        enterXY->setStatusTip(u"Podaj współrzędne punktu"_s + otherValue);
        table.StatesMayHaveChanged();
    });
}

} // namespace qv
