#include "gui/editing/objectstates.h"

#include "core/attributes/attributes.h"
#include "core/database/jobbinding.h"
#include "gui/editing/gmultieditobj.h"
#include "gui/editing/selectobjsdlg.h"
#include "gui/shell/configuration.h"
#include "gui/shell/tesseraapp.h"
#include "qvcontrols/dialogs/errordlg.h"

using namespace Qt::StringLiterals;

namespace {

using Objects = std::vector<OBJHANDLE>;

CQvError MarkUnchanged(CGDatabase& database, const MapObject& object)
{
    if (!object.flags.Has(ObjectFlag::Entered))
        database.SetObjectFlags(object.handle, AnyChange, {});
    if (object.flags.Has(ObjectFlag::Accepted))
        return {};
    MapObject counted = object;
    if (SetAttrValue(database, counted, "_counter", "0") == SetResult::Refused)
        return {}; // its code counts no changes
    database.SetChangeTracking(false);
    const CQvError error = database.CommitObjectChange(std::move(counted));
    database.SetChangeTracking(true);
    return error;
}

// What counts as exported belongs to the stage.
CQvError AddToStage(CGDatabase& database, const MapObject& object)
{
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
    database.SetObjectFlags(
        object.handle, ObjectFlag::ChangedExported | ObjectFlag::RelationChangedExported | ObjectFlag::GraphicExported,
        {});
    return {};
}

CQvError Restore(CGDatabase& database, const MapObject& object)
{
    const CQvError refusal = database.CheckRestoreObject(object);
    return refusal.IsError() ? refusal : database.RestoreObject(object.handle);
}

using Change = CQvError (*)(CGDatabase&, const MapObject&);

// Gives those that were changed. Errors of single objects do not keep the others from their turn, and need not be
// shown for each.
Objects ChangeAll(CGDatabase& database, Objects objects, Change change)
{
    // In table order points are back before the lines and areas that stand on them.
    std::ranges::sort(objects);
    bool isQuiet = false;
    Objects changed;
    CGDatabase::Transaction together(database);
    for (const OBJHANDLE handle : objects) {
        const MapObject* object = database.GetLiveObject(handle);
        if (!object)
            continue;
        const CQvError error = change(database, *object);
        if (!error.IsError())
            changed.push_back(handle);
        else if (!isQuiet)
            DisplayError(error,
                         {.icon = QvIcon::Warning, .checked = &isQuiet, .checkText = u"Nie wyświetlaj błędów"_s});
    }
    together.Commit();
    return changed;
}

void OfferList(CTesseraApp& program, const Objects& restored)
{
    if (!restored.empty() && QvAskYesNo(u"Czy wyświetlić listę przywróconych obiektów?"_s))
        OpenMultiEditObj(program, restored);
}

void RestoreAll(CTesseraApp& program, Objects objects)
{
    CGDatabase& database = program.Document().Database();
    std::erase_if(objects, [&](OBJHANDLE handle) {
        const MapObject* object = database.GetLiveObject(handle);
        return !object || object->active;
    });
    // Once the window with the choice is gone.
    QMetaObject::invokeMethod(
        &program,
        [&program, restored = ChangeAll(database, std::move(objects), Restore)] { OfferList(program, restored); },
        Qt::QueuedConnection);
}

void ChooseFor(CTesseraApp& program, Command command, const QString& title, std::function<void(Objects)> change)
{
    auto running = std::make_shared<RunningCommand>(program.Frame().Running(), command);
    ObjectChoice choice;
    choice.title = title;
    choice.chosen = std::move(change);
    choice.ended = [running]() mutable { running.reset(); };
    SelectObjectsModeless(program.Document(), program.View(), std::move(choice));
}

void RegisterRestoring(CTesseraApp& program)
{
    program.Frame().Commands().SetHandler(
        Command::RestoreObjects, {[&program] {
            if (qv::RequireCoordinateSystem(program))
                ChooseFor(program, Command::RestoreObjects, u"Przywróć wybrane obiekty"_s,
                          [&program](Objects objects) { RestoreAll(program, std::move(objects)); });
        }});
}

// What the documentation centre knows of the job decides which of these make sense.
void RegisterStages(CTesseraApp& program)
{
    CommandTable& commands = program.Frame().Commands();
    const auto isRejected = [&program] { return IsRejected(program.Document().Database().GetJob()); };
    const auto isBound = [&program] { return IsBoundToJob(program.Document().Database().GetJob()); };
    const auto set = [&](Command command, const QString& title, Change change, std::function<bool()> isEnabled) {
        const auto choose = [&program, command, title, change] {
            ChooseFor(program, command, title, [&program, change](Objects objects) {
                ChangeAll(program.Document().Database(), std::move(objects), change);
            });
        };
        commands.SetHandler(command, {choose, std::move(isEnabled)});
    };
    set(Command::MarkUnchanged, u"Wybrane obiekty oznacz jako niezmodyfikowane"_s, MarkUnchanged, isBound);
    set(Command::AddToStage, u"Wybrane obiekty dodaj do zbioru obiektów poprawianego etapu pracy geodezyjnej"_s,
        AddToStage, isRejected);
    set(Command::DropFromStage, u"Wybrane obiekty wyłącz ze zbioru obiektów poprawianego etapu pracy geodezyjnej"_s,
        DropFromStage, isRejected);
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
