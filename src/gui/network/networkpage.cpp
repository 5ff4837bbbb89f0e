/*
 * Messages and checks that the network pages and the row window share. The checks that take a desk
 * tell the user themselves and return false, so a caller has only to stop. CheckTypedText shows
 * nothing and hands its refusal back as a NetworkChange, which TellRefusal can then show.
 */
#include "gui/network/networkpage.h"

#include "core/coretext.h"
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
    // Any answer other than Yes or No counts as Stop. No is the default button, so merely
    // confirming the box keeps the stored data.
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
    // Only a refusal gives false. A caller that needs a change to have happened asks IsDone() as
    // well, as ObservationList::Enter does.
    if (change.outcome != NetworkChange::Outcome::Refused)
        return true;
    QvMessageBox(change.text, {.icon = QvIcon::Warning});
    return false;
}

bool CheckPointCode(const NetworkDesk& desk, const std::string& code, const std::string& number)
{
    if (IsPointCode(desk.Database(), code))
        return true;
    QvMessageBox(Format(CoreText(1431), number), {.icon = QvIcon::Warning});
    return false;
}

bool CheckPlace(const NetworkDesk& desk, const CQvPoint2& place)
{
    if (const CQvError error = CheckPointInUcs(desk.Database(), place); error.IsError()) {
        DisplayError(error, {.icon = QvIcon::Warning});
        return false;
    }
    // Reached only by a place that passed, so a refused one leaves the remembered coordinates
    // alone.
    desk.Document().SetLastX(FormatGeneral(place.x));
    desk.Document().SetLastY(FormatGeneral(place.y));
    return true;
}

NetworkChange CheckTypedText(std::string_view text)
{
    // An empty text passes, since it holds none of the signs.
    if (text.find_first_of(",;[") == text.npos)
        return {};
    return {NetworkChange::Outcome::Refused, "Numer i kod punktu nie mogą zawierać znaków: , ; ["_pl};
}

} // namespace qv
