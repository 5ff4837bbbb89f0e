/*
 * Applies one change to many objects in a single transaction and leaves it to the caller what a
 * refusal means. ChangeObjects asks `refused` after each failure whether to go on, and
 * ShowRefusals makes such a function from a message box.
 */
#include "gui/editing/objectchanges.h"

#include "qvcontrols/dialogs/errordlg.h"

#include <algorithm>

using namespace Qt::StringLiterals;

std::vector<OBJHANDLE> qv::ChangeObjects(CGDatabase& database, const std::vector<OBJHANDLE>& objects,
                                         const ObjectChange& change, const RefusalTold& refused)
{
    std::vector<OBJHANDLE> changed;
    CGDatabase::Transaction together(database);
    for (const OBJHANDLE handle : objects) {
        // Handles without a live object are skipped silently and are missing from the result.
        const MapObject* object = database.GetLiveObject(handle);
        if (!object)
            continue;
        const CQvError refusal = change(*object);
        if (!refusal.IsError())
            changed.push_back(handle);
        else if (!refused(refusal))
            break;
    }
    // Reached after a break, too, so changes made before it are kept.
    together.Commit();
    return changed;
}

qv::RefusalTold qv::ShowRefusals(std::vector<QvBoxButton> buttons)
{
    // The lambda owns `isQuiet`: once the box is ticked, later refusals return true unseen.
    return [buttons = std::move(buttons), isQuiet = false](const CQvError& refusal) mutable {
        const QvBoxOptions options{
            .icon = QvIcon::Warning, .buttons = buttons, .checked = &isQuiet, .checkText = u"Nie wyświetlaj błędów"_s};
        return isQuiet || DisplayError(refusal, options) != QvButton::Cancel;
    };
}

std::vector<OBJHANDLE> qv::FromPointsUp(std::vector<OBJHANDLE> objects)
{
    std::ranges::sort(objects);
    return objects;
}

std::vector<OBJHANDLE> qv::DownToPoints(std::vector<OBJHANDLE> objects)
{
    std::ranges::sort(objects, std::greater());
    return objects;
}

CQvError qv::RestoreRemoved(CGDatabase& database, const MapObject& object)
{
    const CQvError refusal = database.CheckRestoreObject(object);
    return refusal.IsError() ? refusal : database.RestoreObject(object.handle);
}
