/*
 * Registers six map commands and runs them in two ways. Turning and deleting a symbol push a pick
 * onto the view's commands, and a click has to get through PickSymbol before anything changes.
 * Resetting symbols or labels and switching side lengths let the user choose objects in a modeless
 * dialog, after which ChangeChosen applies one change to the chosen ones in a single transaction.
 * Both ways hold a RunningCommand and release it when the pick or the dialog ends.
 */
#include "gui/editing/mappicks.h"

#include "core/presentation/placementedits.h"
#include "gui/editing/selectobjsdlg.h"
#include "gui/shell/labelediting.h"
#include "qvcommon/geometry/angles.h"
#include "qvcontrols/dialogs/errordlg.h"

using namespace Qt::StringLiterals;

namespace {

const QString pickSymbol = u"Wskaż symbol do obrócenia"_s;

// Rows, fillings and the like follow their object.
bool CanChange(const MapObject& object, const CODEPRIMITIVESTC& symbol, bool turns)
{
    using enum SymbolPlacement;
    // Compares the whole set, so a symbol with a second placement besides this one does not match.
    const auto stands = [&symbol](SymbolPlacement place) { return symbol.placement == SymbolPlacements(place); };
    // Turning is stricter than removing: Start and End symbols are refused even if they are
    // rotatable, and a TurnedArea symbol turns only on an object that is itself an area.
    if (turns)
        return symbol.rotatable && (stands(LabelPoint) || (stands(TurnedArea) && object.Kind() == ObjectKind::Area));
    return stands(LabelPoint) || stands(Start) || stands(End) || stands(TurnedArea);
}

} // namespace

qv::MapPicks::MapPicks(CTesseraDoc& document, CTesseraView& view, const MapBinding& map, DirectionPick& direction,
                       CommandTable& commands, CommandCount& running, std::function<bool()> hasSystem)
    : document_(document), view_(view), map_(map), direction_(direction), running_(running)
{
    // The handlers capture this object's bare pointer, so it must live as long as the table can
    // call them.
    const auto set = [&](Command command, std::function<void()> run) {
        // The condition is asked at each call and not at registration; while it is false the
        // command does nothing.
        commands.SetHandler(command, {[run = std::move(run), hasSystem] {
                                if (hasSystem())
                                    run();
                            }});
    };
    set(Command::RotateSymbol, [this] { RotateSymbols(); });
    set(Command::DeleteSymbol, [this] { DeleteSymbols(); });
    set(Command::PlaceSymbols, [this] { ResetSymbols(); });
    set(Command::PlaceLabels, [this] { ResetLabels(); });
    set(Command::InsertSideLengths, [this] { SetSideLengths(true); });
    set(Command::RemoveSideLengths, [this] { SetSideLengths(false); });
}

void qv::MapPicks::Start(Command command, ViewMode mode, const QString& prompt,
                         std::function<void(const ViewClick&)> clicked)
{
    // A std::function has to be copyable. Through the shared pointer, copies of the end handler
    // refer to one RunningCommand instead of counting the command again.
    auto running = std::make_shared<RunningCommand>(running_, command);
    view_.Commands().Push({.mode = mode, .prompt = prompt, .owner = {this, std::move(clicked), [running]() mutable {
                                                                         running.reset();
                                                                     }}});
}

std::optional<qv::SymbolOfObject> qv::MapPicks::PickSymbol(const ViewClick& click, bool turns) const
{
    // A click that hits no symbol returns without a message, unlike the two refusals below.
    const auto picked = FindSymbolAt(map_.Shown(), click.window);
    if (!picked)
        return {};
    const CGDatabase& database = document_.Database();
    const MapObject& object = *database.GetObjectByHandle(picked->object);
    if (const CQvError error = database.CheckObjectRights(object, CodeRight::Edit); error.IsError()) {
        DisplayError(error);
        return {};
    }
    // The null test has to come first, since CanChange takes a reference. Turn dereferences the
    // primitive without a test because it gets only symbols that passed here.
    if (!picked->symbol.primitive || !CanChange(object, *picked->symbol.primitive, turns)) {
        QvMessageBox(u"Wskazany symbol jest niemodyfikowalny."_s);
        return {};
    }
    return picked;
}

void qv::MapPicks::RotateSymbols()
{
    // One handler serves both phases: the direction pick is offered the click first, and only a
    // click it does not take picks a symbol.
    Start(Command::RotateSymbol, ViewMode::PickSymbol, pickSymbol, [this](const ViewClick& click) {
        if (!direction_.TakeClick(click))
            TurnPicked(click);
    });
}

void qv::MapPicks::TurnPicked(const ViewClick& click)
{
    if (const auto picked = PickSymbol(click, true))
        direction_.Begin({.mode = ViewMode::RotateSymbol,
                          .prompt = u"Wskaż kąt obrotu symbolu"_s,
                          .pivot = picked->symbol.position,
                          .chosen = [this, picked = *picked](std::optional<double> angle) { Turn(picked, angle); }});
}

// To the frame is as the symbol was drawn in its file; one that always stands upright does so again.
void qv::MapPicks::Turn(const SymbolOfObject& picked, std::optional<double> angle)
{
    constexpr double east = Pi / 2;
    // The test is on the optional and not on its value, so a given angle of 0 passes unchanged.
    // Without an angle, an upright symbol hands the empty value on to SetSymbolAngle, and any
    // other gets Pi / 2.
    if (!angle && !picked.symbol.primitive->upright)
        angle = east;
    const CQvError error = SetSymbolAngle(document_.Database(), picked.object, picked.symbol, angle);
    // Back to picking before an error is shown, so that the command goes on with the next symbol
    // whether or not this one was turned.
    view_.Commands().ChangeTop(ViewMode::PickSymbol);
    view_.Commands().SetPrompt(this, pickSymbol);
    if (error.IsError())
        DisplayError(error);
}

void qv::MapPicks::DeleteSymbols()
{
    Start(Command::DeleteSymbol, ViewMode::PickSymbol, u"Wskaż symbol do usunięcia"_s, [this](const ViewClick& click) {
        const auto picked = PickSymbol(click, false);
        if (!picked)
            return;
        if (const CQvError error = UpdateSymbolPlacement(document_.Database(), picked->object, picked->symbol);
            error.IsError())
            DisplayError(error);
    });
}

void qv::MapPicks::ChangeChosen(Command command, const QString& title, const SelectionLimits& limits,
                                std::function<CQvError(OBJHANDLE)> change, std::function<void()> ended)
{
    auto running = std::make_shared<RunningCommand>(running_, command);
    const auto changeAll = [this, change = std::move(change)](const std::vector<OBJHANDLE>& objects) {
        // The commit below is reached after a refusal, too. If the third of five objects is
        // refused, the first two stay changed and the last two are not tried.
        CGDatabase::Transaction together(document_.Database());
        for (const OBJHANDLE object : objects)
            if (const CQvError error = change(object); error.IsError()) {
                DisplayError(error);
                break;
            }
        together.Commit();
    };
    SelectObjectsModeless(document_, view_, {limits, title, changeAll, [running, ended = std::move(ended)]() mutable {
                                                 running.reset();
                                                 if (ended)
                                                     ended();
                                             }});
}

void qv::MapPicks::ResetSymbols()
{
    ChangeChosen(Command::PlaceSymbols, u"Wybierz obiekty którym przywrócić domyślne symbole"_s,
                 {.rights = CodeRight::Edit},
                 [this](OBJHANDLE object) { return ResetSymbolPlacements(document_.Database(), object); });
}

void qv::MapPicks::ResetLabels()
{
    if (ConfirmLabelEditing(document_))
        ChangeChosen(Command::PlaceLabels, u"Wybierz obiekty którym przywrócić domyślne opisy"_s,
                     {.rights = CodeRight::Edit},
                     [this](OBJHANDLE object) { return ResetDescPlacements(document_.Database(), object); });
}

void qv::MapPicks::SetSideLengths(bool shown)
{
    // The flag is shared by inserting and removing, so either command is ignored while the choice
    // for the other is open. It is cleared only by the end handler below.
    if (std::exchange(isChoosingSides_, true))
        return;
    ChangeChosen(
        shown ? Command::InsertSideLengths : Command::RemoveSideLengths, u"Wybierz struktury"_s,
        {.kind = OBJSEL::Areas},
        [this, shown](OBJHANDLE object) {
            // The mark is cleared in both cases and set again only for `shown`; the object's other
            // flags are not named and so keep their state.
            const ObjectFlags mark = ObjectFlag::EdgeLengths;
            document_.Database().SetObjectFlags(object, mark, shown ? mark : ObjectFlags());
            return CQvError();
        },
        [self = QPointer(this)] {
            // The choice is modeless and may end after this object has been destroyed.
            if (self)
                self->isChoosingSides_ = false;
        });
}
