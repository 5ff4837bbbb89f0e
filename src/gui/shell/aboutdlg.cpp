#include "gui/shell/aboutdlg.h"

#include "gui/shell/updatecheck.h"

#include <QIcon>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

CAboutDlg::CAboutDlg(const QString& officePhrase, QWidget* parent)
    : CGDialog(100, "about", u"O programie PLANORIS 7 Orvex"_s + officePhrase, parent)
{
    qv::Form form(this);
    QList<qv::Form> columns = form.Columns(2);
    auto* picture = Make<QLabel>("picture");
    picture->setPixmap(QIcon(u":/icons/program.svg"_s).pixmap(QSize(96, 96), devicePixelRatioF()));
    columns[0].Row(picture);

    auto* name = Make<QLabel>("program", u"PLANORIS 7 Orvex%1 %2bit"_s.arg(officePhrase).arg(8 * sizeof(void*)));
    QFont large = font();
    large.setBold(true);
    name->setFont(large);
    columns[1].Row(name);
    columns[1].Row(Make<QLabel>("release", u"Wersja: %1"_s.arg(qv::InstalledVersion.Text())));
    columns[1].Row(Make<QLabel>("purpose", u"Edytor mapy dla wykonawców prac geodezyjnych"_s));

    auto* text = Make<QPlainTextEdit>("text");
    text->setPlainText(u"Program korzysta z biblioteki Qt %1 na licencji LGPL w wersji 3.\n\n"
                       "Wyniki obliczeń i redakcję mapy przed przekazaniem do ośrodka sprawdza wykonawca pracy."_s.arg(
                           QLatin1StringView(qVersion())));
    text->setReadOnly(true);
    text->setTabChangesFocus(true);
    text->setFixedHeight(fontMetrics().lineSpacing() * 7);
    form.Row(text);
    auto* close = MakeCancel(u"&Zamknij"_s);
    close->setDefault(true);
    form.Buttons({close});
}
