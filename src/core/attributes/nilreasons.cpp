/*
 * Turns nil reasons into labels and keywords and back through CQvNilReason; the casts need both
 * enums to number the reasons alike.
 */
#include "core/attributes/nilreasons.h"

#include "qvcommon/report/qvnilreason.h"

std::string NilReasonLabel(NILREASON reason, bool bare)
{
    return CQvNilReason::GetText(static_cast<CQvNilReason::Reason>(reason), bare);
}

std::string NilReasonKeyword(NILREASON reason, bool bare)
{
    return CQvNilReason::GetGmlCode(static_cast<CQvNilReason::Reason>(reason), bare);
}

NILREASON NilReasonFromText(std::string_view text, bool bare)
{
    if (bare)
        return static_cast<NILREASON>(CQvNilReason::GetNilReason(text));
    // The comparison is exact, brackets and case included, so a bare label or keyword ends as None
    // here.
    for (const CQvNilReason::Reason known : CQvNilReason::All) {
        const auto reason = static_cast<NILREASON>(known);
        if (reason != NILREASON::None && (text == NilReasonKeyword(reason) || text == NilReasonLabel(reason)))
            return reason;
    }
    return NILREASON::None;
}
