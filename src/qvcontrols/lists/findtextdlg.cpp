/*
 * Builds a dialog with a required text and a check box for case, both tied to the caller's
 * SearchedText, which must outlive it; the text is selected, so typing replaces it.
 */
#include "qvcontrols/lists/findtextdlg.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

FindTextDlg::FindTextDlg(SearchedText& searched, QWidget* parent) : CQvDialog("findText", u"Szukanie"_s, parent)
{
    qv::Form form(this);
    auto* text = Make<QLineEdit>("text");
    form.Row(u"&Szukany tekst:"_s, Fields().Text(text, searched.text, {.required = true}));
    form.Row(Fields().Check(Make<QCheckBox>("matchCase", u"&Uwzględniaj wielkość liter"_s), searched.matchCase));
    form.Buttons({MakeOk(u"&Znajdź"_s), MakeCancel()});
    text->selectAll();
}
