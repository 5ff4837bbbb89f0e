/*
 * Decides from the data of a job whether it is tied to the centre, whether its last stage was
 * refused and whether updates may come in, and turns the centre's rights lines into settings of
 * the code register. The checks build on each other: CanAutoUpdate asks for the binding, then for
 * the coordinate system, then for the state, and returns the first error. The checks only read the
 * job; ApplyCodeRights changes the register that it is given.
 */
#include "core/database/jobbinding.h"

#include "core/register/coderegister.h"
#include "core/register/offices.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"

namespace {

constexpr int protectedClass = 3;

// Other bits are passed over: 9 gives Insert and Further1, 4 gives nothing.
CodeRights RightsOf(long long value)
{
    CodeRights rights;
    if (value & 0x01)
        rights |= CodeRight::Insert;
    if (value & 0x02)
        rights |= CodeRight::Edit | CodeRight::Remove;
    if (value & 0x08)
        rights |= CodeRight::Further1;
    if (value & 0x10)
        rights |= CodeRight::Further2;
    return rights;
}

} // namespace

bool IsBoundToJob(const JobData& job)
{
    return !job.serviceAddress.empty() && !job.jobIdentifier.empty() && job.materialCode > 0;
}

// A stage below 0, as in a new job, is never rejected, whatever the state says.
bool IsRejected(int stage, int state)
{
    return stage >= 0 && (state == JobState::VerificationFailed || state == JobState::ControlFailed);
}

bool IsRejected(const JobData& job)
{
    return IsRejected(job.stage, job.state);
}

CQvError CheckSystemOfCentre(const JobData& job)
{
    if (!IsBoundToJob(job) || job.centreSystem.empty())
        return {};
    return CQvError(qv::Format("Robota jest w układzie współrzędnych '%s', a mapa ośrodka w układzie '%s'.\n"
                               "Eksport i aktualizacja są możliwe po powrocie do układu ośrodka."_pl,
                               job.ucs.GetName(), job.centreSystem));
}

CQvError CanAutoUpdate(const JobData& job)
{
    if (!IsBoundToJob(job))
        return CQvError("Automatyczna aktualizacja jest niedostępna."_pl);
    // An unbound job would pass this check without an error, so the binding is tested before it.
    if (CQvError elsewhere = CheckSystemOfCentre(job); elsewhere.IsError())
        return elsewhere;
    if (job.state == JobState::Closed)
        return CQvError(qv::Format("Automatyczna aktualizacja jest niedostępna!\nPraca geodezyjna o identyfikatorze "
                                   "'%s' została zakończona w ODGiK."_pl,
                                   job.jobIdentifier));
    return {};
}

std::string UsualPrintStamp(int officeIndex)
{
    return officeIndex == qv::PortalOffice ? "Wydruk próbny"_pl : "";
}

// Past times pass, since their distance is negative; a null time does not.
bool IsPossibleTime(const CQvDateTime& time)
{
    constexpr std::chrono::days leeway(366); // clocks of computers go wrong, too
    const auto ahead = time - CQvDateTime().SetCurrentDateTime();
    return !time.IsNull() && ahead && *ahead < leeway;
}

void ApplyCodeRights(CGCodeRegister& codes, std::span<const std::string> rightsLines)
{
    if (rightsLines.empty())
        return;
    codes.ResetCodeRights(false);
    bool namesVertexPoints = false;
    const auto grant = [&](const CODESTC* code, CodeRights rights) {
        CodeSettings* settings = codes.GetSettings(code);
        if (!settings)
            return;
        // The rights of several lines add up. For the protected class Insert and Edit are taken
        // off again after every grant, so the order of the lines does not matter.
        settings->rights |= rights;
        if (code->codeClass == protectedClass)
            settings->rights = settings->rights.Without(CodeRight::Insert | CodeRight::Edit);
        namesVertexPoints |= code->type == CodeType::Vertex;
    };
    for (const std::string_view line : rightsLines) {
        // Without a "=" find gives npos, and adding 1 makes that 0. In "K=GESDZI=3" the name
        // starts at 2 and the value at 9, which leaves "K", "GESDZI" and 3.
        const std::size_t nameAt = line.find('=') + 1;
        // The centre separates the value by a comma or by a second "=".
        const std::size_t equals = line.find('=', nameAt);
        const std::size_t valueAt = (equals == line.npos ? line.rfind(',') : equals) + 1;
        if (nameAt == 0 || valueAt <= nameAt)
            continue;
        const std::string_view kind = line.substr(0, nameAt - 1);
        const std::string_view name = line.substr(nameAt, valueAt - nameAt - 1);
        const CodeRights rights = RightsOf(qv::LeadingInteger(line.substr(valueAt)));
        if (qv::EqualNoCase(kind, "K"))
            grant(codes.GetCodeByName(name), rights);
        else if (const TABLESTC* table = codes.GetTable(name); table && qv::EqualNoCase(kind, "G"))
            for (const CODESTC* code : table->codes)
                grant(code, rights);
    }
    // A single line that reaches a code of the vertex type, even with the value 0, is enough to
    // withhold these default rights.
    if (CodeSettings* plain = codes.GetSettings(codes.GetVertexPointCode()); plain && !namesVertexPoints)
        plain->rights |= CodeRight::Insert | CodeRight::Edit | CodeRight::Remove;
}
