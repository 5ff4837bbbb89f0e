#include "gui/network/networkpage.h"

#include "core/database/positioncheck.h"
#include "gui/register/gselectcode.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/messagebox.h"

namespace qv {

ConflictAnswer AskAboutConflict(const std::string& question)
{
    switch (QvMessageBox(question, {.icon = QvIcon::Question,
                                    .buttons = {QvButton::Yes, QvButton::No, QvButton::Cancel},
                                    .defaultButton = QvButton::No})) {
    case QvButton::Yes:
        return ConflictAnswer::Replace;
    case QvButton::No:
        return ConflictAnswer::Keep;
    default:
        return ConflictAnswer::Stop;
    }
}

bool TellRefusal(const NetworkChange& change)
{
    if (change.outcome != NetworkChange::Outcome::Refused)
        return true;
    QvMessageBox(change.text, {.icon = QvIcon::Warning});
    return false;
}

bool CheckPointCode(const NetworkDesk& desk, const std::string& code, const std::string& number)
{
    if (IsPointCode(desk.Database(), code))
        return true;
    QvMessageBox(Format("Nieprawidłowy lub nieuzupełniony kod dla punktu numer: %s"_pl, number),
                 {.icon = QvIcon::Warning});
    return false;
}

bool CheckPlace(const NetworkDesk& desk, const CQvPoint2& place)
{
    if (const CQvError error = CheckPointInUcs(desk.Database(), place); error.IsError()) {
        DisplayError(error, {.icon = QvIcon::Warning});
        return false;
    }
    desk.Document().SetLastX(FormatGeneral(place.x));
    desk.Document().SetLastY(FormatGeneral(place.y));
    return true;
}

NetworkChange CleanTypedNumber(std::string& number)
{
    std::erase(number, ' ');
    if (number.find_first_of(RefusedInNumbers) != std::string::npos)
        return {NetworkChange::Outcome::Refused, "Numer punktu nie może zawierać znaków: , ; ["_pl};
    return {};
}

std::string WriteNetworkValue(double value, NetworkValue kind, const NetworkDecimals& decimals, bool isError)
{
    if (!IsSet(value))
        return {};
    return FormatFixed(value, kind == NetworkValue::Grads ? decimals.angles
                              : isError                   ? decimals.LengthErrors()
                                                          : decimals.lengths);
}

} // namespace qv
