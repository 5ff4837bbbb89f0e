/*
 * One window is shared through open_, a guarded pointer that becomes null when the closed window
 * deletes itself. Show creates the window if needed and fills it through Follow, which alone does
 * nothing without a window.
 */
#include "gui/editing/lists/gdescerror.h"

#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/placement.h"

#include <QPlainTextEdit>

using namespace Qt::StringLiterals;

namespace {

QString TextOf(const CQvError& finding)
{
    const QString message = ToQt(finding.GetMessage()), explanation = ToQt(finding.GetExplanation());
    // The line break stands only between two texts that are both there; with one of them empty the
    // other is given alone.
    return message.isEmpty() || explanation.isEmpty() ? message + explanation : message + u'\n' + explanation;
}

} // namespace

QPointer<CGDescError> CGDescError::open_;

CGDescError::CGDescError(QWidget* opener)
    : CGDialog(WindowNumber::DescError, "describeError", u"Opis błędu lub ostrzeżenia"_s, opener)
{
    setAttribute(Qt::WA_DeleteOnClose);
    setAttribute(Qt::WA_ShowWithoutActivating); // the keys belong to the list that it explains
    text_ = Make<QPlainTextEdit>("text");
    text_->setReadOnly(true);
    text_->setPlaceholderText(u"Obiekt nie ma błędów."_s);
    qv::Form(this).Row(text_);
    resize(420, 180);
}

void CGDescError::Show(const Findings& findings, QWidget* opener)
{
    const bool isNew = !open_;
    // A window that is already open keeps the opener it was made with, whoever calls now.
    if (isNew)
        open_ = new CGDescError(opener);
    Follow(findings);
    open_->show();
    if (isNew && !open_->testAttribute(Qt::WA_Moved)) // else it is where the user had it
        qv::LeaveInSight(*open_, opener->frameGeometry());
}

void CGDescError::Follow(const Findings& findings)
{
    if (!open_)
        return;
    QStringList texts;
    for (const CQvError& finding : findings)
        texts += TextOf(finding);
    // Findings are parted by an empty line. Without any the text is empty, which brings up the
    // placeholder.
    open_->text_->setPlainText(texts.join(u"\n\n"_s));
}

void CGDescError::CloseOpen()
{
    if (open_)
        open_->reject();
}
