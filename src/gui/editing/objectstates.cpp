/*
 * Registers commands that restore removed objects, mark objects as unchanged, or put them into a
 * corrected stage and take them out. These let the user choose objects first and then go through
 * ChangeAll, which calls one function for each object within the transaction of ChangeObjects.
 * Command::CorrectStage needs no objects and only flips the database's export state.
 */
#include "gui/editing/objectstates.h"

#include "core/attributes/attributes.h"
#include "core/database/jobbinding.h"
#include "gui/editing/gmultieditobj.h"
#include "gui/editing/objectchanges.h"
#include "gui/editing/selectobjsdlg.h"
#include "gui/shell/configuration.h"
#include "gui/shell/tesseraapp.h"

using namespace Qt::StringLiterals;

namespace {

using Objects = std::vector<OBJHANDLE>;

CQvError MarkUnchanged(CGDatabase& database, const MapObject& object)
{
    // Objects flagged Entered keep their change flags, but their counter can still be reset below.
    if (!object.flags.Has(ObjectFlag::Entered))
        database.SetObjectFlags(object.handle, AnyChange, {});
    if (object.flags.Has(ObjectFlag::Accepted))
        return {};
    MapObject counted = object;
    if (SetAttrValue(database, counted, "_counter", "0") == SetResult::Refused)
        return {}; // its code counts no changes
    // Setting the counter back must not itself be tracked as a change. The error is held in a
    // variable so that tracking is on again before the return, whether or not the commit
    // succeeded.
    database.SetChangeTracking(false);
    const CQvError error = database.CommitObjectChange(std::move(counted));
    database.SetChangeTracking(true);
    return error;
}

// What counts as exported belongs to the stage.
CQvError AddToStage(CGDatabase& database, const MapObject& object)
{
    // The order is a ranking, since the loop stops at the first match. An object with both Changed
    // and Graphic gets only ChangedExported, and one with none of the three is left as it is.
    static constexpr std::pair<ObjectFlag, ObjectFlag> states[] = {
        {ObjectFlag::Changed, ObjectFlag::ChangedExported},
        {ObjectFlag::RelationChanged, ObjectFlag::RelationChangedExported},
        {ObjectFlag::Graphic, ObjectFlag::GraphicExported}};
    for (const auto& [change, exported] : states)
        if (object.flags.Has(change)) {
            database.SetObjectFlags(object.handle, {}, exported);
            break;
        }
    return {};
}

CQvError DropFromStage(CGDatabase& database, const MapObject& object)
{
    // Clears all three marks, whichever of them AddToStage has set, and leaves the change flags
    // alone.
    database.SetObjectFlags(
        object.handle, ObjectFlag::ChangedExported | ObjectFlag::RelationChangedExported | ObjectFlag::GraphicExported,
        {});
    return {};
}

using Change = CQvError (*)(CGDatabase&, const MapObject&);

Objects ChangeAll(CGDatabase& database, Objects objects, Change change)
{
    // ShowRefusals is called anew for each batch, so asking for silence holds only until this
    // batch ends.
    return qv::ChangeObjects(
        database, qv::FromPointsUp(std::move(objects)),
        [&](const MapObject& object) { return change(database, object); }, qv::ShowRefusals());
}

void RestoreAll(CTesseraApp& program, Objects objects)
{
    CGDatabase& database = program.Document().Database();
    // Only objects that are live in the database but not active can be restored; dropping the
    // others here keeps them from raising refusals.
    std::erase_if(objects, [&](OBJHANDLE handle) {
        const MapObject* object = database.GetLiveObject(handle);
        return !object || object->active;
    });
    const Objects restored = ChangeAll(database, std::move(objects), qv::RestoreRemoved);
    // The list offers what was really restored, without the refused ones, and the question is left
    // out when nothing was.
    if (!restored.empty() && QvAskYesNo(u"Czy wyświetlić listę przywróconych obiektów?"_s))
        OpenMultiEditObj(program, restored);
}

void RegisterRestoring(CTesseraApp& program)
{
    program.Frame().Commands().SetHandler(
        Command::RestoreObjects, {[&program] {
            if (qv::RequireCoordinateSystem(program))
                SelectObjectsFor(program, Command::RestoreObjects,
                                 {.title = u"Przywróć wybrane obiekty"_s,
                                  .chosen = [&program](const Objects& objects) { RestoreAll(program, objects); }});
        }});
}

// What the documentation centre knows of the job decides which of these make sense.
void RegisterStages(CTesseraApp& program)
{
    CommandTable& commands = program.Frame().Commands();
    // Both conditions look at the job each time they are called, so they follow a job that changes
    // after registration.
    const auto isRejected = [&program] { return IsRejected(program.Document().Database().GetJob()); };
    const auto isBound = [&program] { return IsBoundToJob(program.Document().Database().GetJob()); };
    const auto set = [&](Command command, const QString& title, Change change, std::function<bool()> isEnabled) {
        // Captures `command`, `title` and `change` by value, because the handler outlives this
        // call; only `set` itself may hold references.
        const auto choose = [&program, command, title, change] {
            SelectObjectsFor(program, command, {.title = title, .chosen = [&program, change](const Objects& objects) {
                                                    ChangeAll(program.Document().Database(), objects, change);
                                                }});
        };
        commands.SetHandler(command, {choose, std::move(isEnabled)});
    };
    set(Command::MarkUnchanged, u"Wybrane obiekty oznacz jako niezmodyfikowane"_s, MarkUnchanged, isBound);
    set(Command::AddToStage, u"Wybrane obiekty dodaj do zbioru obiektów poprawianego etapu pracy geodezyjnej"_s,
        AddToStage, isRejected);
    set(Command::DropFromStage, u"Wybrane obiekty wyłącz ze zbioru obiektów poprawianego etapu pracy geodezyjnej"_s,
        DropFromStage, isRejected);
    // The last function repeats isRejected, so the command does not count as switched on for a job
    // that is not rejected, even if the export state is still set.
    commands.SetHandler(
        Command::CorrectStage,
        {[&program] {
             CGDatabase& database = program.Document().Database();
             database.SetExportState(!database.GetExportState());
         },
         isRejected,
         [&program, isRejected] { return isRejected() && program.Document().Database().GetExportState(); }});
}

} // namespace

void qv::RegisterObjectStates(CTesseraApp& program)
{
    RegisterRestoring(program);
    RegisterStages(program);
}
