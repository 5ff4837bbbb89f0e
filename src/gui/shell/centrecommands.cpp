/*
 * Guards the map update and the export for the centre with the conditions that must hold first,
 * and leaves the work itself to the services. An export runs through the time check,
 * IsReadyForExport, the export proper and the saving of the job, and the first refusal ends the
 * chain. For a bound job it includes an update of the map that waits for the answer, through the
 * same UpdateMap that the menu command starts in the background.
 */
#include "gui/shell/centrecommands.h"

#include "core/database/jobbinding.h"
#include "core/exchange/centreexport.h"
#include "core/register/offices.h"
#include "gui/shell/workplace.h"
#include "qvcommon/text/codepage.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/kit/cursors.h"

#include <QStatusBar>

using namespace Qt::StringLiterals;

namespace {

// A refusal is no fault: nothing is to be reported or explained.
bool Tell(const CQvError& refusal)
{
    if (refusal.IsError())
        QvMessageBox(refusal.GetMessage());
    return refusal.IsError();
}

class CentreCommands : public QObject
{
public:
    CentreCommands(qv::Workplace& place, qv::CentreServices services)
        : QObject(&place), place_(place), services_(std::move(services))
    {
        CommandTable& commands = place.Commands();
        commands.SetHandler(Command::UpdateMap, {[this] { UpdateMap(qv::MapUpdate::InBackground); },
                                                 [this] { return IsBoundToJob(Job()) && !services_.isUpdating(); }});
        commands.SetHandler(Command::ExportForCentre,
                            {[this] { ExportForCentre(); }, [this] { return !services_.isUpdating(); }});
    }

private:
    const JobData& Job() const { return place_.Database().GetJob(); }
    int Office() const { return place_.Document().Register().GetOffice(); }

    bool UpdateMap(qv::MapUpdate way)
    {
        // The command that leads here is counted itself, so 1 means that nothing else runs. With
        // one tool window open the count is 2 and the update is refused.
        if (place_.Running().Running() > 1) {
            QvMessageBox(u"Przed rozpoczęciem aktualizacji zakończ wszystkie uruchomione polecenia."_s);
            return false;
        }
        if (!IsBoundToJob(Job()) || Tell(CanAutoUpdate(Job())))
            return false;
        const CQvWaitCursor waitCursor;
        QStatusBar& status = *place_.Frame().statusBar();
        status.showMessage(Office() == qv::PortalOffice ? u"Sprawdzanie aktualności mapy danymi z PRX..."_s
                                                        : u"Sprawdzanie aktualności mapy danymi z ODGiK..."_s);
        const bool done = services_.updateMap(way);
        // Only AtOnce brings an answer; a failure clears the message. In the background the text
        // about checking stays, as the work has only begun.
        if (way == qv::MapUpdate::AtOnce)
            status.showMessage(done ? u"Mapa aktualna"_s : QString());
        return done;
    }

    // The centre checks changes against its present map, so a bound job must stand on that.
    bool IsReadyForExport()
    {
        if (!IsBoundToJob(Job()))
            return true;
        // Must come first: it writes the state into the job, which the check below reads.
        if (const CQvError error = services_.refreshJobState(); error.IsError()) {
            DisplayError(error);
            return false;
        }
        return !Tell(qv::CheckStateForExport(Job(), Office())) && UpdateMap(qv::MapUpdate::AtOnce);
    }

    void ExportForCentre()
    {
        // One time serves both the check and the export, so the export cannot fall on a later
        // moment than the one that was checked.
        const CQvDateTime now = CQvDateTime().SetCurrentDateTime();
        if (Tell(qv::CheckTimeOfExport(Job(), Office(), now)) || !IsReadyForExport() || !services_.exportChanges(now))
            return;
        // The export has checked the objects.
        if (const CQvError error = place_.Document().SaveJob(CTesseraDoc::Checks::No); error.GetCode() != 0)
            DisplayError(error);
    }

    qv::Workplace& place_;
    qv::CentreServices services_;
};

} // namespace

void qv::RegisterCentreCommands(qv::Workplace& place, CentreServices services)
{
    // The workplace becomes the QObject parent and deletes the object, which the handlers refer
    // to.
    new CentreCommands(place, std::move(services));
}
