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

} // namespace

void RegisterMapCommands(CommandTable& table, CTesseraView& view, DocumentSettings& settings)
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
    table.SetHandler(Command::PointNames, {.run =
                                               [&view, &settings] {
                                                   settings.showPointNames = !settings.showPointNames;
                                                   view.SetDocumentSettings(settings);
                                               },
                                           .isTicked = [&settings] { return settings.showPointNames; }});
    table.SetHandler(Command::Transparency, {.run =
                                                 [&view, &settings] {
                                                     settings.showTransparentObjects = !settings.showTransparentObjects;
                                                     settings.showTransparentLabels = settings.showTransparentObjects;
                                                     view.SetDocumentSettings(settings);
                                                 },
                                             .isTicked = [&settings] { return settings.showTransparentObjects; }});
    QObject::connect(&view, &CTesseraView::modeChanged, &table, [&table] { table.StatesMayHaveChanged(); });
}

} // namespace qv
