/*
 * Turns down a typed code when the register does not find it, when it is not a point code, or when
 * it lacks the insert right.
 */
#include "core/register/typedcode.h"

#include "core/coretext.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

CQvError qv::CheckPointCode(const CGCodeRegister& codes, std::string_view typed)
{
    constexpr int rightMissing = 1356;
    const CODESTC* code = codes.FindCode(typed);
    // An unknown code and one of another type get the same message.
    if (!code || code->type != CodeType::Point)
        return CQvError("Błędny kod obiektu punktowego."_pl);
    if (!code->settings.rights.Has(CodeRight::Insert))
        return CQvError(Format(CoreText(rightMissing), "", code->name));
    return {};
}
