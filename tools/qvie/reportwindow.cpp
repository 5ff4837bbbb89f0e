/*
 * Puts one report into a window with menus, a tool bar and a status bar, and passes what the user
 * asks for on to the page. The constructor builds all this around an empty page; Open then loads a
 * file, keeps its path for SaveAs and widens the window to the laid-out text. The menu bar and the
 * tool bar show the same menu textSizes_, so it is filled once for both. Print and preview draw
 * through the same page_->Print with the same options.
 */
#include "reportwindow.h"

#include "qvcommon/files/paths.h"
#include "qvcommon/report/reportfolder.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/filedialog.h"
#include "qvcontrols/kit/cursors.h"

#include <QActionGroup>
#include <QMenuBar>
#include <QPrinter>
#include <QRegularExpression>
#include <QScreen>
#include <QStandardPaths>
#include <QStatusBar>
#include <QToolBar>
#include <QToolButton>

#include <algorithm>
#include <cmath>

using namespace Qt::StringLiterals;

ReportWindow::ReportWindow() : page_(new ReportPage), textSizes_(new QMenu(u"&Czcionka"_s, this))
{
    // The page was made without a parent; from here on the main window owns and deletes it.
    setCentralWidget(page_);
    AddFileMenu();
    AddTextSizes();
    AddToolBar();
    statusBar();
    // resize() counts neither title bar nor frame, so room for them comes off the screen first.
    const QSize titleAndFrame(20, 60);
    resize(QSize(fontMetrics().averageCharWidth() * 130, fontMetrics().height() * 50)
               .boundedTo(screen()->availableSize() - titleAndFrame));
    setWindowTitle(u"Raport"_s);
    statusBar()->showMessage(u"Wczytywanie raportu..."_s);
}

void ReportWindow::AddFileMenu()
{
    QMenu* const menu = menuBar()->addMenu(u"&Plik"_s);
    const auto add = [&](const char* name, const QString& text, const QString& help, const QKeySequence& keys,
                         auto handler) {
        QAction* const action = menu->addAction(text, this, handler);
        action->setObjectName(QLatin1StringView(name));
        action->setStatusTip(help);
        action->setShortcut(keys);
    };
    add("saveAs", u"&Zapisz jako..."_s, u"Zapisuje ten dokument jako plik."_s, QKeySequence::Save,
        &ReportWindow::SaveAs);
    add("print", u"&Drukuj..."_s, u"Drukuje dokument."_s, QKeySequence::Print, &ReportWindow::Print);
    add("preview", u"&Podgląd wydruku..."_s, u"Pokazuje, jak dokument będzie wydrukowany."_s, {},
        &ReportWindow::PreviewPrint);
    menu->addSeparator();
    add("close", u"Za&mknij"_s, u"Zamyka okno."_s, QKeySequence::Close, &ReportWindow::close);
}

void ReportWindow::AddTextSizes()
{
    struct Row
    {
        ReportPage::TextSize size;
        QString text, help;
    };
    const std::vector<Row> rows = {
        {ReportPage::TextSize::Largest, u"&Największa"_s, u"Wybiera największy rozmiar czcionki."_s},
        {ReportPage::TextSize::Large, u"&Większa"_s, u"Wybiera duży rozmiar czcionki."_s},
        {ReportPage::TextSize::Middle, u"Śr&ednia"_s, u"Wybiera średni rozmiar czcionki."_s},
        {ReportPage::TextSize::Small, u"&Mała"_s, u"Wybiera mały rozmiar czcionki."_s},
        {ReportPage::TextSize::Smallest, u"N&ajmniejsza"_s, u"Wybiera najmniejszy rozmiar czcionki."_s},
    };
    auto* const group = new QActionGroup(this);
    for (const Row& row : rows) {
        // The handler keeps its own copy of the row, as the list is gone when this method returns.
        QAction* const action = textSizes_->addAction(row.text, this, [this, row] { page_->SetTextSize(row.size); });
        action->setStatusTip(row.help);
        action->setCheckable(true);
        action->setData(int(row.size));
        group->addAction(action);
    }
    // Ctrl with the wheel changes the size inside the page without telling this window, so the
    // tick is taken from the page whenever the menu opens.
    connect(textSizes_, &QMenu::aboutToShow, this, [this, group] {
        for (QAction* action : group->actions())
            action->setChecked(action->data().toInt() == int(page_->GetTextSize()));
    });
    menuBar()->addMenu(textSizes_);
}

void ReportWindow::AddToolBar()
{
    QToolBar* const bar = addToolBar(u"Raport"_s);
    bar->setMovable(false);
    bar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    bar->addAction(QIcon(u":/icons/print.svg"_s), u"Drukuj"_s, this, &ReportWindow::Print)
        ->setStatusTip(u"Drukuje dokument."_s);
    auto* const sizes = new QToolButton(bar);
    sizes->setText(u"Czcionka"_s);
    sizes->setMenu(textSizes_);
    sizes->setPopupMode(QToolButton::InstantPopup);
    bar->addWidget(sizes);
}

CQvError ReportWindow::Open(const std::filesystem::path& file)
{
    const CQvWaitCursor waiting;
    if (CQvError error = page_->Load(file); error.IsError())
        return error.SetErrFileAndLine();
    // A failed load has returned by now, so path, title and size of the window stay as they were.
    file_ = file;
    statusBar()->clearMessage();
    const QString title = page_->documentTitle();
    setWindowTitle(title.isEmpty() ? u"Raport"_s : title);
    ShowWholeWidth();
    return {};
}

// Nobody looks for a column to the right of the window.
void ReportWindow::ShowWholeWidth()
{
    // A document 900.4 wide in a view of 800 lacks 101. The window grows by just that, since the
    // parts around the view keep their width.
    const int missing = int(std::ceil(page_->document()->size().width())) - page_->viewport()->width();
    const QRect space = screen()->availableGeometry();
    if (missing <= 0)
        return;
    resize(std::min(width() + missing, space.width()), height());
    // The inner max keeps the upper bound of clamp from falling below the lower one when the frame
    // is wider than the screen; the window then starts at the left edge.
    move(std::clamp(x(), space.left(), std::max(space.left(), space.right() - frameGeometry().width())), y());
}

void ReportWindow::SaveAs()
{
    // Signs that file names may not hold: a title "A: 1/2" is proposed as "A_ 1_2". Only the title
    // goes through it, so the slashes of the folder stay.
    static const QRegularExpression unwritable(u"[\\\\/:*?\"<>|]"_s);
    const QString documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    const std::optional<QvFileAnswer> answer = QvSaveFile(
        {.title = u"Zapisz raport"_s,
         .types = {{u"Pliki html"_s, u"html"_s}},
         .proposed = qv::PathFromQt(documents + u'/' + windowTitle().replace(unwritable, u"_"_s) + u".html"_s),
         .parent = this});
    // Works from the opened file, not from the document on the screen, so text size and added
    // breaks don't get into the copy.
    if (answer)
        DisplayError(qv::CopyReport(file_, answer->file), {.parent = this});
}

qv::PrintOptions ReportWindow::PrintOptions() const
{
    return {.prepare = [this](QPrinter& printer) {
        // Room for the binding on the left.
        printer.setPageMargins({20, 15, 15, 15}, QPageLayout::Millimeter);
        // Asked when the printer is prepared, not when the options are made, so a text size chosen
        // in between counts.
        printer.setPageOrientation(page_->IsWide() ? QPageLayout::Landscape : QPageLayout::Portrait);
    }};
}

void ReportWindow::Print()
{
    qv::Print(
        this, windowTitle(), [this](QPrinter& printer) { return page_->Print(printer); }, PrintOptions());
}

void ReportWindow::PreviewPrint()
{
    qv::PreviewPrint(
        this, windowTitle(), [this](QPrinter& printer) { return page_->Print(printer); }, PrintOptions());
}
