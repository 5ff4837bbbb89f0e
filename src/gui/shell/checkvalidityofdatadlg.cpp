/*
 * Builds a warning sign beside a fixed text in the constructor and shows the window without taking
 * the focus.
 */
#include "gui/shell/checkvalidityofdatadlg.h"

#include "qvcontrols/dialogs/signs.h"

#include <QHBoxLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

CCheckValidityOfDataDlg::CCheckValidityOfDataDlg(QWidget* parent)
    : CGDialog(WindowNumber::CheckValidityOfData, "dataOutOfDate", u"Sprawdzanie aktualności danych"_s, parent)
{
    auto* sign = Make<QLabel>("sign");
    // Twice the font height lets the sign grow with the text, and the pixel ratio keeps it sharp
    // on dense screens.
    sign->setPixmap(qv::SignPicture(QvIcon::Warning, fontMetrics().height() * 2, devicePixelRatioF()));
    auto* text = Make<QLabel>(
        "text", u"Dane nieaktualne.\nPrzed rozpoczęciem aktualizacji zakończ\nwszystkie uruchomione polecenia."_s);
    auto* row = new QHBoxLayout(this);
    row->addWidget(sign);
    row->addWidget(text, 1);
    setAttribute(Qt::WA_ShowWithoutActivating); // the keys belong to the command that is to be finished
}
