#include "gui/shell/configuration.h"

#include "gui/shell/configdlg.h"
#include "gui/shell/tesseraapp.h"
#include "gui/shell/updatecheck.h"
#include "qvcommon/files/settings.h"
#include "qvcontrols/dialogs/errordlg.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

namespace {

void KeepViewSettings(const CTesseraView& view)
{
    qv::Settings store;
    view.GetSettings().Save(store);
}

void Configure(CTesseraApp& program)
{
    const CTesseraDoc& document = program.Document();
    const bool hadSystem = document.HasCoordinateSystem();
    const qv::UpdateSettings updates = qv::UpdateSettings::Load();
    ProgramSettings settings{program.View().GetSettings(), !updates.address.isEmpty(), updates.check};
    if (CConfigDlg(program.Document(), settings).exec() != QDialog::Accepted)
        return;
    program.View().SetSettings(settings.view);
    KeepViewSettings(program.View());
    program.Frame().SetAutoSaveInterval(document.GetSettings().autoSaveMinutes);
    qv::UpdateSettings::SetCheck(settings.checkForUpdate);
    if (const CQvError error = qv::Settings().Save(); error.IsError())
        DisplayError(error);
    if (!hadSystem && document.Database().GetWholeExtent().IsEmpty()) {
        const CQvUcs& ucs = document.Database().GetJob().ucs;
        program.View().ZoomToRect({ucs.GetBottom(), ucs.GetLeft(), ucs.GetTop(), ucs.GetRight()});
    }
}

} // namespace

void qv::RegisterConfiguration(CTesseraApp& program)
{
    program.Frame().Commands().SetHandler(Command::Configuration, {[&program] { Configure(program); }});
    program.View().SetSettings(ViewSettings::Load(Settings()));
    // Commands of the map change these settings too.
    QObject::connect(qApp, &QCoreApplication::aboutToQuit, &program, [&program] { KeepViewSettings(program.View()); });
}

void qv::ConfigureNewJob(CTesseraApp& program)
{
    QvMessageBox(u"Przed rozpoczęciem pracy z nową robotą należy ustawić prawidłowy rodzaj układu współrzędnych."_s);
    Configure(program);
}

bool qv::RequireCoordinateSystem(CTesseraApp& program)
{
    if (program.Document().HasCoordinateSystem())
        return true;
    QvMessageBox(u"Dla bieżącej roboty nie ustawiono rodzaju układu współrzędnych.\nPrzed rozpoczęciem pracy z nową "
                 "robotą należy ustawić prawidłowy rodzaj układu współrzędnych."_s);
    Configure(program);
    return program.Document().HasCoordinateSystem();
}
