/*
 * Supplies the button texts and passes each box on to qv::ShowBox. The overloads for
 * std::string_view convert their text with ToQt and call those for QString, and QvAskYesNo reduces
 * the answer to whether it was Yes.
 */
#include "qvcontrols/dialogs/messagebox.h"

#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/boxdlg.h"

using namespace Qt::StringLiterals;

namespace {

// A value outside the list, such as QvButton{} with its 0, gives an empty text.
QString UsualText(QvButton answer)
{
    switch (answer) {
    case QvButton::Ok:
        return u"OK"_s;
    case QvButton::Cancel:
        return u"&Anuluj"_s;
    case QvButton::Abort:
        return u"&Przerwij"_s;
    case QvButton::Retry:
        return u"P&owtórz"_s;
    case QvButton::Ignore:
        return u"&Ignoruj"_s;
    case QvButton::Yes:
        return u"&Tak"_s;
    case QvButton::No:
        return u"&Nie"_s;
    }
    return {};
}

} // namespace

// Not explicit, so a bare QvButton can stand in a list of buttons and gets its usual text here.
QvBoxButton::QvBoxButton(QvButton answer, const QString& text)
    : answer(answer), text(text.isEmpty() ? UsualText(answer) : text)
{
}

QvButton QvMessageBox(const QString& text, const QvBoxOptions& options)
{
    return qv::ShowBox(text, options);
}

QvButton QvMessageBox(std::string_view text, const QvBoxOptions& options)
{
    return QvMessageBox(ToQt(text), options);
}

bool QvAskYesNo(const QString& question, QvButton defaultButton)
{
    return QvMessageBox(question, {.buttons = {QvButton::Yes, QvButton::No}, .defaultButton = defaultButton}) ==
           QvButton::Yes;
}

bool QvAskYesNo(std::string_view question, QvButton defaultButton)
{
    return QvAskYesNo(ToQt(question), defaultButton);
}
