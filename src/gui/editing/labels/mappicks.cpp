/*
 * Six map commands work here in two ways. Turning and deleting symbols push a command onto the
 * view, and each click on the map is resolved to a symbol, checked against rights and placement,
 * and handed to a database edit. The resets and the edge lengths open a modeless choice of objects
 * instead and run one change for each chosen object, with progress and a single message about
 * refusals. Either way the running token moves into the callback for the end, so the command
 * counts as running until its pick or choice is over.
 */
#include "gui/editing/labels/mappicks.h"

#include "core/presentation/maptexts.h"
#include "core/presentation/placementedits.h"
#include "gui/editing/lists/refusals.h"
#include "gui/editing/selection/selectobjsdlg.h"
#include "gui/map/hittest.h"
#include "gui/shell/labelediting.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"

using namespace Qt::StringLiterals;

namespace {

const QString pickSymbol = u"Wskaż symbol do obrócenia"_s;

// Rows, fillings and the like follow their object.
bool CanChange(const MapObject& object, const CODEPRIMITIVESTC& symbol, bool turns)
{
    using enum SymbolPlacement;
    // Compares the whole set of places, so a symbol placed at LabelPoint and somewhere else as
    // well does not pass.
    const auto stands = [&symbol](SymbolPlacement place) { return symbol.placement == SymbolPlacements(place); };
    // Turning is stricter than removing: symbols at Start or End can be removed but not turned,
    // and a TurnedArea symbol turns only when its object is an area.
    if (turns)
        return symbol.rotatable && (stands(LabelPoint) || (stands(TurnedArea) && object.Kind() == ObjectKind::Area));
    return stands(LabelPoint) || stands(Start) || stands(End) || stands(TurnedArea);
}

// As it stands when turned north. An unset point parts two lines.
QvPoints2 OutlineOf(const OBJSYMBSTC& symbol)
{
    // Only the angle is replaced, by 0. Position and scales stay those of the symbol, so the
    // outline has its real size and place on the map.
    const qv::SymbolItem upright{symbol.symbol, symbol.position, 0, symbol.scaleX, symbol.scaleY};
    QvPoints2 outline;
    const auto add = [&](const QvPoints2& line) {
        for (const CQvPoint2& point : line)
            outline.push_back(qv::PlaceOfSymbolPoint(upright, point));
        // Added after the last line too: lines of 3 and 2 points give 3 + 1 + 2 + 1 = 7 entries,
        // the final one unset.
        outline.emplace_back();
    };
    for (const def_symbolline& line : symbol.symbol->lines)
        add(line.points);
    // A solid adds its contours as further lines, parted in the same way.
    for (const def_symbolsolid& solid : symbol.symbol->solids)
        std::ranges::for_each(solid.contours, add);
    return outline;
}

// Whoever has arranged a sheet for hours and then chooses all objects has nothing to go back to.
template <typename Placement>
bool MayLosePlaces(const CGDatabase& database, const std::vector<OBJHANDLE>& objects,
                   PartList<Placement> PartsView::*placements, const QString& loss)
{
    // Up to 10 objects are reset without a question, 11 bring it up. An object counts once however
    // many of its placements belong to the current scale, and not at all when it has placements
    // for other scales only.
    constexpr std::ptrdiff_t arrangedSoonAgain = 10;
    const auto count = std::ranges::count_if(objects, [&](OBJHANDLE handle) {
        const MapObject* object = database.GetLiveObject(handle);
        return object && std::ranges::any_of(object->Parts().*placements, [&](const Placement& one) {
                   return one.scaleName == database.GetScaleName();
               });
    });
    // The %1 in the loss text becomes the count. No is the default button, so a hasty Enter keeps
    // the arrangement.
    return count <= arrangedSoonAgain || QvAskYesNo(loss.arg(count) + u"\nKontynuować?"_s, QvButton::No);
}

} // namespace

qv::MapPicks::MapPicks(Workplace& place, DirectionPick& direction)
    : document_(place.Document()), view_(place.View()), map_(place.Map()), direction_(direction)
{
    // The handlers hold this object and not a copy, so it must live as long as the commands can be
    // run.
    const auto set = [&place](Command command, CommandAction run) {
        place.Commands().SetHandler(command, {.run = std::move(run), .needs = CommandNeed::CoordinateSystem});
    };
    set(Command::RotateSymbol, [this](RunningToken running) { RotateSymbols(std::move(running)); });
    set(Command::DeleteSymbol, [this](RunningToken running) { DeleteSymbols(std::move(running)); });
    set(Command::PlaceSymbols, [this](RunningToken running) { ResetSymbols(std::move(running)); });
    set(Command::PlaceLabels, [this](RunningToken running) { ResetLabels(std::move(running)); });
    set(Command::InsertSideLengths, [this](RunningToken running) { SetSideLengths(std::move(running), true); });
    set(Command::RemoveSideLengths, [this](RunningToken running) { SetSideLengths(std::move(running), false); });
}

void qv::MapPicks::Start(RunningToken running, ViewMode mode, const QString& prompt,
                         std::function<void(const ViewClick&)> clicked)
{
    // The token lives in the end callback and is let go there. The callback is mutable because
    // reset changes its captured copy. Naming this object as the owner is what lets Turn set the
    // prompt again later.
    view_.Commands().Push(
        {.mode = mode, .prompt = prompt, .owner = {this, std::move(clicked), [running = std::move(running)]() mutable {
                                                       running.reset();
                                                   }}});
}

std::optional<qv::SymbolOfObject> qv::MapPicks::PickSymbol(const ViewClick& click, bool turns) const
{
    // A click beside every symbol gives nothing and says nothing, so the pick just waits for the
    // next click. The two refusals below do tell the user why.
    const auto picked = FindSymbolAt(map_.Shown(), click.window);
    if (!picked)
        return {};
    const CGDatabase& database = document_.Database();
    const MapObject& object = *database.GetObjectByHandle(picked->object);
    if (const CQvError error = database.CheckObjectRights(object, CodeRight::Edit); error.IsError()) {
        DisplayError(error);
        return {};
    }
    // A symbol without a primitive is refused before CanChange, which needs one to read the
    // placement.
    if (!picked->symbol.primitive || !CanChange(object, *picked->symbol.primitive, turns)) {
        QvMessageBox(u"Wskazany symbol jest niemodyfikowalny."_s);
        return {};
    }
    return picked;
}

void qv::MapPicks::RotateSymbols(RunningToken running)
{
    Start(std::move(running), ViewMode::PickSymbol, pickSymbol, [this](const ViewClick& click) {
        // The direction pick gets each click first. While an angle is being chosen the click
        // belongs to it; otherwise the click would take hold of another symbol in the middle of
        // the turn.
        if (!direction_.TakeClick(click))
            TurnPicked(click);
    });
}

void qv::MapPicks::TurnPicked(const ViewClick& click)
{
    // The angle comes with a later click, when this function has long returned, so the callback
    // keeps its own copy of the picked symbol. The pivot is the symbol's position, the same point
    // around which the outline was placed.
    if (const auto picked = PickSymbol(click, true))
        direction_.Begin({.mode = ViewMode::RotateSymbol,
                          .prompt = u"Wskaż kąt obrotu symbolu"_s,
                          .pivot = picked->symbol.position,
                          .outline = OutlineOf(picked->symbol),
                          .chosen = [this, picked = *picked](std::optional<double> angle) { Turn(picked, angle); }});
}

// Without an angle it stands to the frame of the sheet: as drawn in its file, or upright if it always does.
void qv::MapPicks::Turn(const SymbolOfObject& picked, std::optional<double> angle)
{
    // A symbol that is not upright gets East as an explicit angle. For an upright one the angle
    // stays empty and is passed on as such.
    if (!angle && !picked.symbol.primitive->upright)
        angle = East;
    const CQvError error = SetSymbolAngle(document_.Database(), picked.object, picked.symbol, angle);
    // The view returns to picking symbols whether or not the angle was stored, so the next click
    // can take another symbol even after an error.
    view_.Commands().ChangeTop(ViewMode::PickSymbol);
    view_.Commands().SetPrompt(this, pickSymbol);
    if (error.IsError())
        DisplayError(error);
}

void qv::MapPicks::DeleteSymbols(RunningToken running)
{
    Start(std::move(running), ViewMode::PickSymbol, u"Wskaż symbol do usunięcia"_s, [this](const ViewClick& click) {
        // With turns false, symbols at Start and End and those that are not rotatable can be
        // picked as well.
        const auto picked = PickSymbol(click, false);
        if (!picked)
            return;
        if (const CQvError error = UpdateSymbolPlacement(document_.Database(), picked->object, picked->symbol);
            error.IsError())
            DisplayError(error);
    });
}

void qv::MapPicks::ChangeChosen(RunningToken running, const QString& title, const SelectionLimits& limits,
                                std::function<CQvError(OBJHANDLE)> change, std::function<void()> ended,
                                std::function<bool(const std::vector<OBJHANDLE>&)> mayChange)
{
    const auto changeAll = [this, change = std::move(change),
                            mayChange = std::move(mayChange)](const std::vector<OBJHANDLE>& objects) {
        // Asked once for the whole choice and before the first change, so a No leaves every object
        // as it was.
        if (mayChange && !mayChange(objects))
            return;
        // Refusals are gathered by reason while the changes run, so many refused objects end in
        // one message, and in none when all were changed.
        ReasonCounts refusals;
        ChangeWithProgress(
            u"Zmiana obiektów"_s, document_.Database(), objects,
            [&change](const MapObject& object) { return change(object.handle); }, Collect(refusals));
        if (const Reasons reasons = refusals.List(); !reasons.empty())
            QvMessageBox(u"Obiekty, które zostały bez zmian:"_s + ToQt(ReasonLines(reasons)),
                         {.icon = QvIcon::Warning});
    };
    // The end callback runs when the choice is over, and lets the token go before it calls ended.
    // That step is optional, like mayChange.
    SelectObjectsModeless(
        document_, view_,
        {limits, title, changeAll, [running = std::move(running), ended = std::move(ended)]() mutable {
             running.reset();
             if (ended)
                 ended();
         }});
}

void qv::MapPicks::ResetSymbols(RunningToken running)
{
    ChangeChosen(
        std::move(running), u"Wybierz obiekty, którym przywrócić domyślne symbole"_s, {.rights = CodeRight::Edit},
        [this](OBJHANDLE object) { return ResetSymbolPlacements(document_.Database(), object); }, {},
        [this](const std::vector<OBJHANDLE>& objects) {
            // The member pointer tells both which placements to look through and, by deduction,
            // their type.
            return MayLosePlaces(document_.Database(), objects, &PartsView::symbolPlacements,
                                 u"Symbole obiektów (%1) ułożone w tej skali mapy wrócą do domyślnych."_s);
        });
}

void qv::MapPicks::ResetLabels(RunningToken running)
{
    // On a No the function returns with the token still in its parameter, which ends the command.
    if (ConfirmLabelEditing(document_))
        ChangeChosen(
            std::move(running), u"Wybierz obiekty, którym przywrócić domyślne opisy"_s, {.rights = CodeRight::Edit},
            [this](OBJHANDLE object) { return ResetDescPlacements(document_.Database(), object); }, {},
            [this](const std::vector<OBJHANDLE>& objects) {
                return MayLosePlaces(document_.Database(), objects, &PartsView::descriptionPlacements,
                                     u"Opisy obiektów (%1) ułożone w tej skali mapy wrócą do domyślnych."_s);
            });
}

void qv::MapPicks::SetSideLengths(RunningToken running, bool shown)
{
    // Inserting and removing share this flag, so neither can start while a choice for the other is
    // open. The exchange gives the old value: false for the first call, which goes on, true for a
    // second, which returns at once.
    if (std::exchange(isChoosingSides_, true))
        return;
    ChangeChosen(
        std::move(running), u"Wybierz struktury"_s, {.kind = OBJSEL::Areas},
        [this, shown](OBJHANDLE object) {
            // The same flag serves as mask and as value: shown passes it as the value, hidden
            // passes an empty set. No refusal is reported from here.
            const ObjectFlags mark = ObjectFlag::EdgeLengths;
            document_.Database().SetObjectFlags(object, mark, shown ? mark : ObjectFlags());
            return CQvError();
        },
        [self = QPointer(this)] {
            if (self)
                self->isChoosingSides_ = false;
        });
}
