#include "core/centre/jobstaterules.h"

#include "core/database/exportmarks.h"
#include "core/database/gdatabase.h"
#include "core/database/jobbinding.h"
#include "core/register/offices.h"
#include "qvcommon/text/codepage.h"

#include <array>
#include <utility>

namespace {

using namespace std::chrono_literals;

constexpr auto timeForDelivery = 12h;

} // namespace

const char* qv::GetKergStateName(int state)
{
    static constexpr std::array names = {"",
                                         "weryfikacja pozytywna",
                                         "weryfikacja negatywna",
                                         "złożona do weryfikacji"_pl,
                                         "kontrola pozytywna",
                                         "kontrola negatywna",
                                         "złożona do kontroli"_pl,
                                         "nic nie złożono"_pl,
                                         "zakończona"_pl};
    return state > 0 && state < static_cast<int>(names.size()) ? names[static_cast<std::size_t>(state)] : "";
}

bool qv::IsRejected(const CentreState& state)
{
    return ::IsRejected(state.stage, state.state);
}

qv::CentreState qv::LastState(const JobData& job)
{
    return {job.stage, job.state, job.lastDecision};
}

qv::StateReaction qv::ReactToState(const CentreState& known, const CentreState& reported, const CQvDateTime& submission,
                                   const CQvDateTime& now)
{
    const bool isOtherState = reported.stage != known.stage || reported.state != known.state;
    const bool isRejectedAgain =
        IsRejected(reported) && !reported.decision.empty() && reported.decision != known.decision;
    const bool isNew = isOtherState || isRejectedAgain;
    StateReaction reaction;
    reaction.endsCorrection = !IsRejected(reported);
    if (known.state == JobState::Unknown)
        return reaction;
    const int state = reported.state;
    if (state == JobState::VerificationPassed || state == JobState::ControlPassed)
        reaction.isAccepted = reaction.endsSubmission = isNew;
    else if (state == JobState::VerificationFailed || state == JobState::ControlFailed) {
        reaction.asksForCorrection = true;
        reaction.endsSubmission = isNew;
    } else if (state == JobState::InVerification || state == JobState::InControl)
        reaction.endsSubmission = true;
    if (!submission.IsNull() && !reaction.endsSubmission) {
        const auto passed = now - submission;
        reaction.isUndelivered = passed && *passed >= timeForDelivery;
    }
    return reaction;
}

std::string qv::CorrectionQuestion(int state)
{
    return state == JobState::VerificationFailed ? "Weryfikacja została zakończona negatywnie.\n"
                                                   "Czy ustawić tryb poprawy etapu pracy geodezyjnej?"_pl
                                                 : "Kontrola została zakończona negatywnie.\n"
                                                   "Czy ustawić tryb poprawy etapu pracy geodezyjnej?"_pl;
}

std::string qv::LateDeliveryMessage(int officeIndex)
{
    return officeIndex == PortalOffice
               ? "Wyeksportowane dane do PRX nie zostały złożone na Portalu w ciągu 12 godzin.\n"
                 "Przy ponownym eksporcie zostaną wydane wszystkie obiekty zmodyfikowane i wprowadzone."_pl
               : "Plik eksportu nie został dostarczony do ODGiK w ciągu 12 godzin.\n"
                 "Przy ponownym eksporcie zostaną wydane wszystkie obiekty zmodyfikowane i wprowadzone."_pl;
}

void qv::MarkAfter(CGDatabase& database, OBJHANDLE object, StageEvent event)
{
    constexpr ObjectFlags marks = AnyChange | AnyExportedChange | ObjectFlag::Accepted;
    database.SetObjectFlags(object, marks, MarksAfter(event, database.GetObjectByHandle(object)->flags) & marks);
}

static void MarkUndelivered(CGDatabase& database)
{
    std::vector<OBJHANDLE> objects;
    database.WithRemoved().ForEachObject(OBJSEL::All, [&](const MapObject& object) {
        if (object.flags.HasAny(qv::AnyExportedChange))
            objects.push_back(object.handle);
    });
    for (const OBJHANDLE object : objects)
        MarkAfter(database, object, qv::StageEvent::NotDelivered);
}

void qv::ApplyState(CGDatabase& database, const CentreState& reported, const StateReaction& reaction, bool corrects)
{
    CGDatabase::Transaction together(database);
    if (reaction.isAccepted)
        database.AcceptExported();
    if (reaction.isUndelivered)
        MarkUndelivered(database);
    JobData job = database.GetJob();
    const bool endsSubmission = reaction.endsSubmission && !job.lastSubmission.IsNull();
    // A job that was only looked at must not ask to be saved.
    const std::string decision = !IsRejected(reported)       ? std::string()
                                 : reported.decision.empty() ? job.lastDecision
                                                             : reported.decision;
    if (endsSubmission || LastState(job) != CentreState{reported.stage, reported.state, decision}) {
        job.stage = reported.stage;
        job.state = reported.state;
        job.lastDecision = decision;
        if (endsSubmission)
            job.lastSubmission.SetNull();
        database.SetJob(std::move(job));
    }
    if (reaction.asksForCorrection && corrects)
        database.SetExportState(true);
    if (reaction.endsCorrection)
        database.SetExportState(false);
    together.Commit();
}
