#include "gui/network/networkpage.h"

#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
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

NetworkChange CleanTypedNumber(std::string& number)
{
    std::erase(number, ' ');
    if (number.find_first_of(RefusedInNumbers) != std::string::npos)
        return {NetworkChange::Outcome::Refused, "Numer punktu nie może zawierać znaków: , ; ["_pl};
    return {};
}

std::string WriteNetworkValue(double value, NetworkValue kind, const NetworkDecimals& decimals)
{
    if (!IsSet(value))
        return {};
    return FormatFixed(value, kind == NetworkValue::Grads ? decimals.angles : decimals.lengths);
}

} // namespace qv
