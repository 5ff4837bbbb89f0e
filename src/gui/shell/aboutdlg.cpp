/*
 * Builds the window that presents the program: picture and title on top, a scrolling text below.
 * Notices makes the licence part of that text from the table of libraries, so a row added there
 * appears without further changes.
 */
#include "gui/shell/aboutdlg.h"

#include "core/register/programtitle.h"

#include <QIcon>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

// Holds views without owning text, which works because the table is filled from string literals
// that last as long as the program.
struct Library
{
    QStringView name, licence, copyright;
};
// What the program is linked with, as the build files name it.
constexpr Library libraries[] = {
    {u"Qt", u"LGPL 3", u"The Qt Company Ltd. i współautorzy"},
    {u"Eigen", u"MPL 2.0", u"Benoît Jacob, Gaël Guennebaud i współautorzy"},
    {u"libzip", u"BSD", u"Dieter Baron, Thomas Klausner"},
    {u"libxlsxwriter", u"BSD", u"John McNamara"},
    {u"libtiff", u"libtiff", u"Sam Leffler, Silicon Graphics, Inc."},
    {u"libgeotiff", u"MIT", u"Niles D. Ritter, Frank Warmerdam i współautorzy"},
    {u"giflib", u"MIT", u"Eric S. Raymond i współautorzy"},
    {u"zlib", u"zlib", u"Jean-loup Gailly, Mark Adler"},
};

// Ends with an empty line, so the Qt version that the constructor appends starts a paragraph of
// its own.
QString Notices()
{
    QString text = u"Program korzysta z bibliotek:\n"_s;
    for (const Library& library : libraries)
        text += u"%1 (licencja %2) © %3\n"_s.arg(library.name, library.licence, library.copyright);
    return text + u"Pełne teksty licencji są dołączone do pakietów tych bibliotek.\n\n"_s;
}

} // namespace

CAboutDlg::CAboutDlg(const QString& programTitle, QWidget* parent)
    : CGDialog(WindowNumber::About, "about", u"O programie "_s + programTitle, parent)
{
    qv::Form form(this);
    QList<qv::Form> columns = form.Columns(2);
    auto* picture = Make<QLabel>("picture");
    // The device pixel ratio makes the icon render with more pixels on dense screens: at a ratio
    // of 2 it has 192 by 192 and still takes up 96 by 96.
    picture->setPixmap(QIcon(u":/icons/program.svg"_s).pixmap(QSize(96, 96), devicePixelRatioF()));
    columns[0].Row(picture);

    // The size of a pointer tells the build: 8 bytes give "64bit", 4 give "32bit".
    auto* name = Make<QLabel>("program", u"%1 %2bit"_s.arg(programTitle).arg(8 * sizeof(void*)));
    QFont large = font();
    large.setBold(true);
    name->setFont(large);
    columns[1].Row(name);
    columns[1].Row(Make<QLabel>("release", u"Wydanie: %1"_s.arg(ToQt(qv::InstalledVersion.Text()))));
    columns[1].Row(Make<QLabel>("purpose", u"Edytor mapy dla wykonawców prac geodezyjnych"_s));

    auto* text = Make<QPlainTextEdit>("text");
    // qVersion gives the Qt version loaded at run time, which can differ from the one the program
    // was compiled with.
    text->setPlainText(
        u"Wyniki obliczeń i redakcję mapy przed przekazaniem do ośrodka sprawdza wykonawca pracy.\n\n"_s + Notices() +
        u"Wersja biblioteki Qt: %1"_s.arg(QLatin1StringView(qVersion())));
    text->setReadOnly(true);
    // Lets Tab move on to the button instead of staying in the text.
    text->setTabChangesFocus(true);
    // About seven lines high; longer text scrolls, so more libraries do not make the window grow.
    text->setFixedHeight(fontMetrics().lineSpacing() * 7);
    form.Row(text);
    auto* close = MakeCancel(u"&Zamknij"_s);
    close->setDefault(true);
    form.Buttons({close});
}
