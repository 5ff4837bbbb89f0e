// Keeps the open job current with its documentation centre while the surveyor works, and hands back what he did.
#pragma once

#include "core/centre/centrepackage.h"
#include "core/centre/mapupdate.h"
#include "gui/picks/mapsteps.h"
#include "gui/shell/workplace.h"

#include <QPointer>

#include <memory>

class CCheckValidityOfDataDlg;

namespace qv {

class WaitForCentre;

class CentreExchange : public QObject
{
    Q_OBJECT

public:
    CentreExchange(Workplace& place, std::unique_ptr<CentreService> service, MapUpdatePace pace = {});
    ~CentreExchange() override;

private:
    const JobData& Job() const;
    int Office() const;
    QString CentreName() const;
    QString Activity() const; // what the user sees while the centre is asked
    bool IsMapAtRest();       // or tells that it is not
    int OtherCommands() const;

    // --- While an export waits
    void BeginWait(); // giving up ends whatever is asked
    void EndWait();

    // --- In the background
    void JobOpened();
    void BeginUpdate();
    void InformViewer(QObject* viewer);
    enum class Reason
    {
        Asked,  // the user waits for an answer
        Viewed, // a window shows the answer
        JobOpened
    };
    void RunInBackground(MapUpdate::Way way, Reason reason);
    void ShowOutcome(const MapUpdateOutcome& outcome);
    void ShowRemark(const MapUpdateOutcome& outcome);
    void OfferChanges(const MapUpdateOutcome& outcome, bool isForExport);
    // Once no command, question or long work is in the way; never when the job is another one by then.
    void WhenFree(std::function<void()> then);
    void TryPostponed();

    // --- What both ways do to the job
    void TakeState(const StateAnswer& answer, bool tellsLateDelivery);
    void TakeCurrent(const std::string& date); // the centre has nothing newer
    void TakeChanges(const MapUpdateOutcome& outcome, bool isForExport);
    void OfferChangedObjects(const ReadingReport& report);

    // --- Handing back
    MapSteps Export(RunningToken running);
    void ExportEnded();
    Result<ChangesForCentre> CollectChanges();
    void TellFailure(const CentreAnswer& answer) const;
    void WritePackage(const std::vector<OBJHANDLE>& objects, const std::filesystem::path& folder);
    MapQuestion<StateAnswer> AskState();
    MapQuestion<MapUpdateOutcome> LookForChanges();
    MapQuestion<bool> LetExplore(std::vector<OBJHANDLE> objects);

    Workplace& place_;
    std::unique_ptr<CentreService> service_;
    const MapUpdatePace pace_;
    std::unique_ptr<MapUpdate> update_;
    Reason reason_ = Reason::JobOpened; // of the last one
    std::vector<std::function<void()>> postponed_;
    QTimer free_;
    QPointer<CCheckValidityOfDataDlg> commandsInTheWay_;
    QPointer<WaitForCentre> wait_;
    QPointer<QObject> viewer_;       // counts as a running command, but takes nothing amiss
    std::shared_ptr<void> question_; // of the export; dropped with the job
    bool isEnding_ = false;
    std::filesystem::path asked_; // the job whose state was asked for when it was opened
};

void RegisterCentreExchange(Workplace& place);

} // namespace qv
