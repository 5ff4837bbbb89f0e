/*
 * Lets label editing go on at once when point names are off or the user wants no question, and
 * otherwise asks whether to show descriptions instead and stores the answer in the document.
 */
#include "gui/shell/labelediting.h"

#include "gui/shell/tesseradoc.h"
#include "qvcontrols/dialogs/messagebox.h"

using namespace Qt::StringLiterals;

bool qv::ConfirmLabelEditing(CTesseraDoc& document)
{
    DocumentSettings settings = document.GetSettings();
    if (!settings.showPointNames || settings.editsLabelsUnasked)
        return true;
    // Where labels show names anyway, there is something to edit in both modes.
    const bool canStay = document.Register().HasNameDescriptions();
    const QvButton answer =
        canStay
            ? QvMessageBox(u"Jest włączony tryb wyświetlania nazw obiektów punktowych.\n"
                           "Czy przełączyć na tryb wyświetlania opisów obiektów punktowych?"_s,
                           {.icon = QvIcon::Question,
                            .buttons = {QvButton::Yes, QvButton::No, QvButton::Cancel},
                            .defaultButton = QvButton::Yes,
                            .checked = &settings.editsLabelsUnasked,
                            .checkText = u"Nie pytaj więcej"_s})
            : QvMessageBox(
                  u"Redakcja opisów wymaga widocznych opisów na mapie.\n"
                  "Czy włączyć opisy punktów i kontynuować redakcję?"_s,
                  {.icon = QvIcon::Question, .buttons = {QvButton::Yes, QvButton::No}, .defaultButton = QvButton::Yes});
    // Only Yes switches the names off. The settings are a local copy, so the answer and the ticked
    // box take effect with SetSettings.
    settings.showPointNames = answer != QvButton::Yes;
    document.SetSettings(settings);
    // No continues only where names also stand in labels; elsewhere it ends the command, as Cancel
    // does.
    return answer == QvButton::Yes || (canStay && answer == QvButton::No);
}
