/*
 * Opens the configuration dialog and spreads its result over the view, the frame and the stored
 * settings. RegisterConfiguration connects it to the command table and loads the view's settings;
 * the other entry points explain the need for a coordinate system first and then take the same
 * path.
 */
#include "gui/shell/configuration.h"

#include "gui/shell/configdlg.h"
#include "gui/shell/updatecheck.h"
#include "gui/shell/workplace.h"
#include "qvcommon/files/settings.h"
#include "qvcontrols/dialogs/errordlg.h"

using namespace Qt::StringLiterals;

namespace {

void Configure(qv::Workplace& place)
{
    const CTesseraDoc& document = place.Document();
    // Must be asked before the dialog, which may give the job its system.
    const bool hadSystem = document.HasCoordinateSystem();
    const qv::UpdateSettings updates = qv::UpdateSettings::Load();
    ProgramSettings settings{place.View().GetSettings(), !updates.address.isEmpty(), updates.check};
    if (CConfigDlg(place.Document(), settings).exec() != QDialog::Accepted)
        return;
    qv::Settings store;
    // Compares with the settings still in the view, so it has to come before SetSettings.
    settings.view.SaveChanges(place.View().GetSettings(), store);
    place.View().SetSettings(settings.view);
    place.Frame().SetAutoSaveInterval(document.GetSettings().autoSaveMinutes);
    qv::UpdateSettings::SetCheck(settings.checkForUpdate);
    if (const CQvError error = store.Save(); error.IsError())
        DisplayError(error);
    // A job that just got its system and is still empty has nothing to zoom to, so the system's
    // whole area is shown.
    if (!hadSystem && document.Database().GetWholeExtent().IsEmpty()) {
        const CQvUcs& ucs = document.Database().GetJob().ucs;
        place.View().ZoomToRect({ucs.GetBottom(), ucs.GetLeft(), ucs.GetTop(), ucs.GetRight()});
    }
}

} // namespace

void qv::RegisterConfiguration(qv::Workplace& place)
{
    place.Commands().SetHandler(Command::Configuration, {[&place] { Configure(place); }});
    place.Commands().SetSystemCheck([&place] { return RequireCoordinateSystem(place); });
    place.View().SetSettings(ViewSettings::Load(Settings()));
}

void qv::ConfigureNewJob(qv::Workplace& place)
{
    QvMessageBox(u"Przed rozpoczęciem pracy z nową robotą należy ustawić prawidłowy rodzaj układu współrzędnych."_s);
    Configure(place);
}

bool qv::RequireCoordinateSystem(qv::Workplace& place)
{
    if (place.Document().HasCoordinateSystem())
        return true;
    QvMessageBox(u"Dla bieżącej roboty nie ustawiono rodzaju układu współrzędnych.\nPrzed rozpoczęciem pracy z nową "
                 "robotą należy ustawić prawidłowy rodzaj układu współrzędnych."_s);
    Configure(place);
    // Asked anew because the user may have cancelled the dialog.
    return place.Document().HasCoordinateSystem();
}
