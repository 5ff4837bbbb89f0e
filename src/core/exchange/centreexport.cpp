/*
 * Decides whether a job may be submitted again and words the refusal in Polish. An empty CQvError
 * means that it may; otherwise the text opens with the sentence from Refusal and goes on with the
 * reason. The time check and the state check do not call each other, so passing one says nothing
 * about the other.
 */
#include "core/exchange/centreexport.h"

#include "core/database/jobbinding.h"
#include "core/register/offices.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

namespace {

using namespace std::chrono_literals;

constexpr auto waitingTime = 12h;

std::string Refusal(int officeIndex, const char* preposition)
{
    return qv::Format("Nie można uruchomić eksportu %s %s!\n"_pl, preposition,
                      officeIndex == qv::PortalOffice ? "PRX" : "ODGiK");
}

} // namespace

CQvError qv::CheckTimeOfExport(const JobData& job, int officeIndex, const CQvDateTime& now)
{
    const auto passed = job.lastSubmission.IsNull() ? std::nullopt : now - job.lastSubmission;
    // A job without a submission passes, and so does one submitted exactly 12 hours ago.
    if (!passed || *passed >= waitingTime)
        return {};
    const std::string refusal = Refusal(officeIndex, "do");
    // A submission later than `now` gives a negative duration, which is below 12 hours and so gets
    // here. It must be caught before the split below: hh_mm_ss keeps the sign apart, and its hours
    // and minutes would read as time passed.
    if (*passed < 0s)
        return CQvError(refusal + Format("Ostatni eksport ma datę z przyszłości: %s.\n"
                                         "Sprawdź datę i godzinę w komputerze."_pl,
                                         job.lastSubmission.ToText()));
    // Seconds are dropped, not rounded: 11:59:59 is shown as 11 hours and 59 minutes.
    const std::chrono::hh_mm_ss time(*passed);
    return CQvError(refusal + Format("Od ostatniego eksportu minęło %i godz. i %i min.\nWymagane jest 12 godzin."_pl,
                                     static_cast<int>(time.hours().count()), static_cast<int>(time.minutes().count())));
}

std::string qv::UnknownJobMessage(std::string_view jobIdentifier, int officeIndex)
{
    return Format("W %s nie znaleziono zgłoszonej pracy geodezyjnej o Id zgłoszenia '%s'."_pl,
                  officeIndex == PortalOffice ? "PRX" : "ODGiK", jobIdentifier);
}

CQvError qv::CheckStateForExport(const JobData& job, int officeIndex)
{
    const bool isPortal = officeIndex == PortalOffice;
    const char* const centre = isPortal ? "PRX" : "ODGiK";
    // `purpose` and `end` are one noun in two grammatical cases, as Polish needs after "do" and
    // after "zakończona".
    const auto submitted = [&](const std::string& purpose, const std::string& end) {
        return Format("Dla pracy geodezyjnej o Id zgłoszenia '%s' został złożony %s eksport z danymi do %s.\n"
                      "Najpierw musi zostać zakończona %s złożonego pliku w %s."_pl,
                      job.jobIdentifier, isPortal ? "na Portalu" : "w ODGiK", purpose, end, centre);
    };
    std::string reason;
    switch (job.state) {
    case JobState::Unknown:
        reason = UnknownJobMessage(job.jobIdentifier, officeIndex);
        break;
    case JobState::InVerification:
        reason = submitted("weryfikacji", "weryfikacja");
        break;
    case JobState::InControl:
        reason = submitted("kontroli", "kontrola");
        break;
    case JobState::Closed:
        reason = Format("Praca geodezyjna o Id zgłoszenia '%s' została zakończona w %s."_pl, job.jobIdentifier, centre);
        break;
    // A state without a case above does not hold up the export.
    default:
        return {};
    }
    return CQvError(Refusal(officeIndex, "dla") + reason);
}
