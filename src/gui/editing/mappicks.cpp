#include "gui/editing/mappicks.h"

#include "core/presentation/placementedits.h"
#include "gui/editing/selectobjsdlg.h"
#include "gui/map/hittest.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcontrols/dialogs/errordlg.h"

using namespace Qt::StringLiterals;

qv::MapPicks::MapPicks(CTesseraDoc& document, CTesseraView& view, const MapBinding& map, CommandTable& commands,
                       CommandCount& running)
    : document_(document), view_(view), map_(map), running_(running)
{
    const auto set = [&](Command command, std::function<void()> run) {
        commands.SetHandler(command, {std::move(run), [&document] { return document.HasCoordinateSystem(); }});
    };
    set(Command::RotateSymbol, [this] { RotateSymbols(); });
    set(Command::DeleteSymbol, [this] { DeleteSymbols(); });
    set(Command::PlaceSymbols, [this] { ResetSymbols(); });
    set(Command::InsertSideLengths, [this] { SetSideLengths(true); });
    set(Command::RemoveSideLengths, [this] { SetSideLengths(false); });
}

void qv::MapPicks::Start(Command command, ViewMode mode, const QString& prompt,
                         std::function<void(const ViewClick&)> clicked)
{
    auto running = std::make_shared<RunningCommand>(running_, command);
    view_.Commands().Push({.mode = mode, .prompt = prompt, .owner = {this, std::move(clicked), [running]() mutable {
                                                                         running.reset();
                                                                     }}});
}

std::optional<qv::MapPicks::PickedSymbol> qv::MapPicks::SymbolAt(const ViewClick& click) const
{
    const HitTest test(click.window, *view_.GetTextMeasure());
    std::optional<PickedSymbol> found;
    // What is drawn last lies on top.
    for (const DrawnObject& drawn : map_.Source().Query(click.window))
        for (const OBJSYMBSTC& symbol : map_.Content().GetPresentation(drawn.key.object).symbols)
            if (symbol.symbol && symbol.drawn && !symbol.position.IsNull() &&
                test.Test(SymbolItem{symbol.symbol, symbol.position, symbol.angle, symbol.scaleX, symbol.scaleY}).found)
                found = PickedSymbol{drawn.key.object, symbol};
    return found;
}

void qv::MapPicks::RotateSymbols()
{
    const QString prompt = u"Wskaż symbol do obrócenia"_s;
    turned_.reset();
    Start(Command::RotateSymbol, ViewMode::PickSymbol, prompt, [this, prompt](const ViewClick& click) {
        if (!turned_) {
            turned_ = SymbolAt(click);
            if (turned_) {
                view_.Commands().ChangeTop(ViewMode::RotateSymbol, turned_->symbol.position);
                view_.Commands().SetPrompt(this, u"Wskaż kierunek symbolu"_s);
            }
            return;
        }
        const double angle = GMVectAngle(turned_->symbol.position, click.position);
        const CQvError error = SetSymbolAngle(document_.Database(), turned_->object, turned_->symbol, angle);
        turned_.reset();
        view_.Commands().ChangeTop(ViewMode::PickSymbol);
        view_.Commands().SetPrompt(this, prompt);
        if (error.IsError())
            DisplayError(error);
    });
}

void qv::MapPicks::DeleteSymbols()
{
    Start(Command::DeleteSymbol, ViewMode::PickSymbol, u"Wskaż symbol do usunięcia"_s, [this](const ViewClick& click) {
        const auto picked = SymbolAt(click);
        if (!picked)
            return;
        if (const CQvError error = UpdateSymbolPlacement(document_.Database(), picked->object, picked->symbol);
            error.IsError())
            DisplayError(error);
    });
}

void qv::MapPicks::ChangeChosen(Command command, const QString& title, const SelectionLimits& limits,
                                std::function<CQvError(OBJHANDLE)> change)
{
    auto running = std::make_shared<RunningCommand>(running_, command);
    const auto changeAll = [this, change = std::move(change)](const std::vector<OBJHANDLE>& objects) {
        CGDatabase::Transaction together(document_.Database());
        for (const OBJHANDLE object : objects)
            if (const CQvError error = change(object); error.IsError()) {
                DisplayError(error);
                break;
            }
        together.Commit();
    };
    SelectObjectsModeless(document_, view_, {limits, title, changeAll, [running]() mutable { running.reset(); }});
}

void qv::MapPicks::ResetSymbols()
{
    ChangeChosen(Command::PlaceSymbols, u"Wybierz obiekty którym przywrócić domyślne symbole"_s,
                 {.rights = CodeRight::Edit},
                 [this](OBJHANDLE object) { return ResetSymbolPlacements(document_.Database(), object); });
}

void qv::MapPicks::SetSideLengths(bool shown)
{
    ChangeChosen(shown ? Command::InsertSideLengths : Command::RemoveSideLengths, u"Wybierz struktury"_s,
                 {.kind = OBJSEL::Areas}, [this, shown](OBJHANDLE object) {
                     const ObjectFlags mark = ObjectFlag::EdgeLengths;
                     document_.Database().SetObjectFlags(object, mark, shown ? mark : ObjectFlags());
                     return CQvError();
                 });
}
