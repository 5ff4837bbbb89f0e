#include "gui/editing/objectstates.h"

#include "core/attributes/attributes.h"
#include "gui/editing/selectobjsdlg.h"
#include "gui/shell/tesseraapp.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/kit/cursors.h"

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
    if (object.active)
        return {};
    const CQvError refusal = database.CheckRestoreObject(object);
    return refusal.IsError() ? refusal : database.RestoreObject(object.handle);
}

// Errors of single objects do not keep the others from their turn, and need not be shown for each.
void ChangeAll(CGDatabase& database, Objects objects, CQvError (*change)(CGDatabase&, const MapObject&))
{
    // In table order points are back before the lines and areas that stand on them.
    std::ranges::sort(objects);
    bool isQuiet = false;
    CGDatabase::Transaction together(database);
    for (const OBJHANDLE handle : objects)
        if (const MapObject* object = database.GetLiveObject(handle))
            if (const CQvError error = change(database, *object); error.IsError() && !isQuiet)
                DisplayError(error,
                             {.icon = QvIcon::Warning, .checked = &isQuiet, .checkText = u"Nie wyświetlaj błędów"_s});
    together.Commit();
}

void Set(CTesseraApp& program, Command command, const QString& title, CQvError (*change)(CGDatabase&, const MapObject&))
{
    const auto choose = [&program, command, title, change] {
        auto running = std::make_shared<RunningCommand>(program.Frame().Running(), command);
        const auto changeAll = [&program, change](const Objects& objects) {
            ChangeAll(program.Document().Database(), objects, change);
        };
        ObjectChoice choice;
        choice.title = title;
        choice.chosen = changeAll;
        choice.ended = [running]() mutable { running.reset(); };
        SelectObjectsModeless(program.Document(), program.View(), std::move(choice));
    };
    program.Frame().Commands().SetHandler(command, {choose});
}

} // namespace

void qv::RegisterObjectStates(CTesseraApp& program)
{
    Set(program, Command::RestoreObjects, u"Przywróć wybrane obiekty"_s, Restore);
    Set(program, Command::MarkUnchanged, u"Wybrane obiekty oznacz jako niezmodyfikowane"_s, MarkUnchanged);
    Set(program, Command::AddToStage,
        u"Wybrane obiekty dodaj do zbioru obiektów poprawianego etapu pracy geodezyjnej"_s, AddToStage);
    Set(program, Command::DropFromStage,
        u"Wybrane obiekty wyłącz ze zbioru obiektów poprawianego etapu pracy geodezyjnej"_s, DropFromStage);
    program.Frame().Commands().SetHandler(Command::CorrectStage,
                                          {[&program] {
                                               CGDatabase& database = program.Document().Database();
                                               database.SetExportState(!database.GetExportState());
                                           },
                                           {},
                                           [&program] { return program.Document().Database().GetExportState(); }});
    program.Frame().Commands().SetHandler(Command::ResetMapLabels, {[&program] {
                                              const CQvWaitCursor wait;
                                              emit program.Document().presentationChanged();
                                          }});
}
