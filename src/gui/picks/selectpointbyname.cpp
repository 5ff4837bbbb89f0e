/*
 * Looks up the points that bear a name and turns the find into a question that steps can await.
 * None or one is answered at once; several open a chooser, and the steps go on when it is
 * finished.
 */
#include "gui/picks/selectpointbyname.h"

#include "core/selection/areaselection.h"
#include "gui/picks/selectsingleobjdlg.h"
#include "qvcontrols/dialogs/modeless.h"

#include <QPointer>

qv::MapQuestion<std::optional<OBJHANDLE>> qv::SelectPointByName(Workplace& place, QWidget& caller,
                                                                std::string_view name, std::string_view code)
{
    using Question = MapQuestion<std::optional<OBJHANDLE>>;
    // The search runs before anything is awaited, and the question keeps its own list, so `name`
    // and `code` need not outlive this call.
    const std::vector<OBJHANDLE> found = FindPointsByName(place.Database(), name, code);
    return Question([found, &place, window = QPointer(caller.window())](const Question::Wait& wait) {
        if (found.size() < 2 || !window) {
            if (!found.empty())
                *wait->Given() = found.front();
            wait->End();
            return;
        }
        const auto choose = [wait](OBJHANDLE point) { *wait->Given() = point; };
        auto* chooser = OpenModeless<CGSelectSingleObjDlg>(nullptr, place.Document(), place.View(), found, CodeRights(),
                                                           choose, &place.Frame());
        window->setEnabled(false);
        QObject::connect(chooser, &QDialog::finished, chooser, [wait, window] {
            // The steps go on inside End(), so the caller's window has to be usable before that.
            if (window)
                window->setEnabled(true);
            wait->End();
        });
    });
}
