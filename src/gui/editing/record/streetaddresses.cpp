/*
 * Asks whether the given addresses should be opened in the list for editing several objects, and
 * changes no data itself; without addresses it asks nothing.
 */
#include "gui/editing/record/streetaddresses.h"

#include "gui/editing/lists/gmultieditobj.h"
#include "qvcontrols/dialogs/messagebox.h"

using namespace Qt::StringLiterals;

void qv::OfferToRename(Workplace& place, const std::vector<OBJHANDLE>& addresses, QWidget* parent)
{
    if (addresses.empty())
        return;
    const QString question =
        u"Adresy tej ulicy, które w polu „Ulica” mają inną nazwę: %1.\nPokazać je w liście obiektów? Zaznacz tam "
        "wszystkie i wybierz „Zmień”: nazwa wpisana w pierwszym przejdzie do pozostałych."_s;
    // Only Yes leads on to the list; after another answer the addresses simply stay as they are.
    if (QvMessageBox(question.arg(addresses.size()),
                     {.title = u"Ulica"_s,
                      .icon = QvIcon::Question,
                      .buttons = {QvButton::Yes, QvButton::No},
                      .defaultButton = QvButton::Yes, // opens a list, and changes nothing
                      .parent = parent}) == QvButton::Yes)
        OpenMultiEditObj(place, addresses);
}
