#include "core/exchange/fileerrors.h"

#include "qvcommon/text/codepage.h"

CQvError qv::DamagedFile(std::string_view message, std::source_location where)
{
    return CQvError(message.empty() ? "Błędny lub uszkodzony plik!"_pl : message, {}, ErrorDamaged)
        .SetErrFileAndLine(where);
}

CQvError qv::StoppedByUser()
{
    return CQvError("Przerwanie użytkownika!"_pl, {}, CQvError::CodeCancelled).SetErrFileAndLine();
}
