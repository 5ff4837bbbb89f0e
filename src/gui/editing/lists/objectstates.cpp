/*
 * Registers commands that change the state of many chosen objects at once. Apart from the switch
 * for correcting a stage, each command opens the object selection and hands what the user picks to
 * a function here. That function may first drop objects it does not apply to, then ChangeAll runs
 * one small change per object with progress and refusals. The state of the job is asked anew
 * whenever a stage command needs to know whether it is enabled.
 */
#include "gui/editing/lists/objectstates.h"

#include "core/centre/jobstaterules.h"
#include "core/database/jobbinding.h"
#include "core/editing/objectchanges.h"
#include "gui/editing/lists/gmultieditobj.h"
#include "gui/editing/lists/refusals.h"
#include "gui/editing/selection/selectobjsdlg.h"
#include "gui/shell/configuration.h"
#include "gui/shell/workplace.h"
#include "qvcontrols/dialogs/messagebox.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using Objects = std::vector<OBJHANDLE>;

// Works by the handle alone and has no refusal of its own: the empty error tells ChangeAll that
// the object went well.
CQvError AddToStage(CGDatabase& database, const MapObject& object)
{
    qv::MarkAfter(database, object.handle, qv::StageEvent::PutIn);
    return {};
}

CQvError DropFromStage(CGDatabase& database, const MapObject& object)
{
    qv::MarkAfter(database, object.handle, qv::StageEvent::TakenOut);
    return {};
}

using Change = CQvError (*)(CGDatabase&, const MapObject&);

// Each run makes its own ShowRefusals, so a tick that silences the messages holds for this run
// only and not for the next command.
Objects ChangeAll(CGDatabase& database, Objects objects, Change change)
{
    return qv::ChangeWithProgress(
        u"Zmiana obiektów"_s, database, qv::FromPointsUp(std::move(objects)),
        [&](const MapObject& object) { return change(database, object); }, qv::ShowRefusals());
}

// These have no other version that could take their place.
bool IsOwn(const CGDatabase& database, const MapObject& object)
{
    // Either sign is enough: the Entered flag on the object, or the right to erase it.
    return object.flags.Has(ObjectFlag::Entered) || database.GetObjectRights(object).Has(CodeRight::Erase);
}

// The question counts changed objects only, but all that are left after the first step are passed
// on. Of 5 chosen objects with 2 own ones and 1 changed among the other 3, the question names 1
// and ChangeAll gets 3.
void MarkUnchanged(CGDatabase& database, Objects objects)
{
    std::erase_if(objects, [&](OBJHANDLE object) { return IsOwn(database, *database.GetLiveObject(object)); });
    const auto changed = std::ranges::count_if(objects, [&](OBJHANDLE object) {
        return database.GetLiveObject(object)->flags.HasAny(AnyChange | qv::AnyExportedChange);
    });
    // With nothing changed there is nothing to lose, so the short circuit skips the question. No
    // is the default answer because the user's changes would be gone.
    if (changed == 0 || QvAskYesNo(u"Zmiany wybranych obiektów (%1) przepadną. Najbliższa aktualizacja mapy przywróci "
                                   "ich wersje z ośrodka.\nKontynuować?"_s.arg(changed),
                                   QvButton::No))
        ChangeAll(database, std::move(objects), qv::GiveUpChanges);
}

void RestoreAll(qv::Workplace& place, Objects objects)
{
    CGDatabase& database = place.Database();
    // The selection offers active objects along with removed ones, so active ones are dropped
    // here, as are handles that no longer lead to an object.
    std::erase_if(objects, [&](OBJHANDLE handle) {
        const MapObject* object = database.GetLiveObject(handle);
        return !object || object->active;
    });
    const Objects restored = ChangeAll(database, std::move(objects), qv::RestoreRemoved);
    // An empty result brings no question, since there would be nothing to list.
    if (!restored.empty() && QvAskYesNo(u"Czy wyświetlić listę przywróconych obiektów?"_s, QvButton::Yes))
        OpenMultiEditObj(place, restored);
}

void RegisterRestoring(qv::Workplace& place)
{
    const auto choose = [&place](RunningToken running) {
        SelectObjectsFor(place, std::move(running),
                         {.limits = {.withRemoved = true},
                          .title = u"Przywróć wybrane obiekty"_s,
                          .chosen = [&place](const Objects& objects) { RestoreAll(place, objects); }});
    };
    place.Commands().SetHandler(Command::RestoreObjects, {.run = choose, .needs = CommandNeed::CoordinateSystem});
}

// What the documentation centre knows of the job decides which of these make sense.
void RegisterStages(qv::Workplace& place)
{
    CommandTable& commands = place.Commands();
    // A function and not a stored value, so the commands follow the job when its state changes
    // after registration.
    const auto isRejected = [&place] { return IsRejected(place.Database().GetJob()); };
    const auto isBound = [&place] { return IsBoundToJob(place.Database().GetJob()); };
    using ForAll = std::function<void(CGDatabase&, const Objects&)>;
    // This helper lives only as long as the registration. The handler it builds therefore holds
    // its own copies of title and change, and refers to nothing local but place.
    const auto set = [&](Command command, const QString& title, ForAll change, std::function<bool()> isEnabled) {
        const auto choose = [&place, title, change = std::move(change)](RunningToken running) {
            // The inner function copies change and does not move it, because the same command can
            // be run again.
            SelectObjectsFor(
                place, std::move(running),
                {.limits = {.withRemoved = true}, .title = title, .chosen = [&place, change](const Objects& objects) {
                     change(place.Database(), objects);
                 }});
        };
        commands.SetHandler(command, {choose, std::move(isEnabled)});
    };
    // Turns a change of one object into one for a whole list. MarkUnchanged does not need it, as
    // it takes the list itself and asks before it starts.
    const auto each = [](Change change) {
        return [change](CGDatabase& database, const Objects& objects) { ChangeAll(database, objects, change); };
    };
    set(Command::MarkUnchanged, u"Wybrane obiekty oznacz jako niezmodyfikowane"_s, MarkUnchanged, isBound);
    set(Command::AddToStage, u"Wybrane obiekty dodaj do zbioru obiektów poprawianego etapu pracy geodezyjnej"_s,
        each(AddToStage), isRejected);
    set(Command::DropFromStage, u"Wybrane obiekty wyłącz ze zbioru obiektów poprawianego etapu pracy geodezyjnej"_s,
        each(DropFromStage), isRejected);
    commands.SetHandler(Command::CorrectStage,
                        {[&place] {
                             // A switch without a selection: each run turns the export state
                             // round, and the last function below reports it as on only while the
                             // job is also rejected.
                             CGDatabase& database = place.Database();
                             database.SetExportState(!database.GetExportState());
                         },
                         isRejected,
                         [&place, isRejected] { return isRejected() && place.Database().GetExportState(); }});
}

} // namespace

// The handlers keep a reference to place, so it must live as long as its commands can be run.
void qv::RegisterObjectStates(qv::Workplace& place)
{
    RegisterRestoring(place);
    RegisterStages(place);
}
