#include "core/exchange/lostvalues.h"

#include "core/exchange/fileerrors.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

std::string qv::LostField(std::string_view field, const CODESTC& code)
{
    return Format("pola '%s' kodu %s"_pl, field, code.name);
}

std::string qv::LostRelation(std::string_view relation)
{
    return Format("relacji '%s'"_pl, relation);
}

std::vector<CQvError> qv::ErrorsOf(const LostValues& lost)
{
    std::vector<CQvError> errors;
    for (const auto& [field, count] : lost)
        errors.push_back(
            CQvError(Format("Zestaw kodów nie zna %s. Pominięte wartości: %i."_pl, field, count), {}, ErrorUnknownCode)
                .SetErrFileAndLine());
    return errors;
}

std::string qv::NameCodeSet(const CGCodeRegister& codeRegister)
{
    return Format(" Zestaw kodów: '%s'."_pl, TextFromPath(codeRegister.GetRegisterFile()));
}
