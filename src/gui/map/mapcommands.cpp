/*
 * Ties menu commands to the map view. A switch has an action and a test that gives its tick, and
 * both ask the view for the current state, so no copy is kept here that could fall behind. Modes
 * are pushed on and popped off the view's command stack, while display switches take a copy of the
 * settings, change it and hand it back.
 */
#include "gui/map/mapcommands.h"

#include "gui/map/tesseraview.h"
#include "gui/shell/commandtable.h"

using namespace Qt::StringLiterals;

namespace qv {

namespace {

void RegisterNavigation(CommandTable& table, CTesseraView& view)
{
    table.SetHandler(Command::ZoomIn, {[&view] { view.ZoomIn(); }});
    table.SetHandler(Command::ZoomOut, {[&view] { view.ZoomOut(); }});
    table.SetHandler(Command::ZoomAll, {[&view] { view.ZoomAll(); }});
    table.SetHandler(Command::PreviousView, {[&view] { view.PreviousView(); }});
    const auto setMode = [&](Command command, ViewMode mode, const QString& prompt) {
        // On means on top of the stack: a mode covered by another has no tick, and its command
        // pushes it once more instead of ending it. An empty stack gives null.
        const auto isOn = [&view, mode] {
            const VIEW_COMMAND* top = view.Commands().Top();
            return top && top->mode == mode;
        };
        // The handlers outlive this call, so mode, prompt and test are captured by value and only
        // the view by reference.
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

} // namespace

void RegisterMapCommands(CommandTable& table, CTesseraView& view)
{
    RegisterNavigation(table, view);
    table.SetHandler(Command::ColourChanges,
                     {.run =
                          [&view] {
                              ViewSettings changed = view.GetSettings();
                              changed.changeColouring.Set(ChangeColouring::On,
                                                          !changed.changeColouring.Has(ChangeColouring::On));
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
        Command::PointNames, [](DocumentSettings& settings) { settings.showPointNames = !settings.showPointNames; },
        [](const DocumentSettings& settings) { return settings.showPointNames; });
    setSwitch(
        Command::Transparency,
        [](DocumentSettings& settings) {
            settings.showTransparentObjects = !settings.showTransparentObjects;
            // Labels take the new value of the objects instead of being flipped themselves, so
            // both agree afterwards: objects on with labels off becomes both off.
            settings.showTransparentLabels = settings.showTransparentObjects;
        },
        [](const DocumentSettings& settings) { return settings.showTransparentObjects; });
    // Modes also end without a menu command, as when JobMap closes a job, so the table is told and
    // the ticks can follow.
    QObject::connect(&view, &CTesseraView::modeChanged, &table, [&table] { table.StatesMayHaveChanged(); });
}

} // namespace qv
