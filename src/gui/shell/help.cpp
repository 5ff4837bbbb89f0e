/*
 * Shows local HTML pages in a help window and connects the help commands to them. A request starts
 * from a window number, from the command that waits for a pick, or from a document's name. Each is
 * turned into a path, and OpenPage then finds or makes the browser of the asking window and loads
 * the page. Clicked links come back through Follow. RegisterHelp has to run before the commands
 * can open anything.
 */
#include "gui/shell/help.h"

#include "core/register/programtitle.h"
#include "gui/shell/aboutdlg.h"
#include "gui/shell/workplace.h"
#include "qvcommon/files/paths.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/qvdialog.h"
#include "qvcontrols/kit/open.h"
#include "qvcontrols/kit/program.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QTextBrowser>
#include <QVBoxLayout>

#include <ranges>

using namespace Qt::StringLiterals;

namespace {

std::filesystem::path HelpFolder()
{
    return qv::DataFolder() / "Pomoc";
}

void ShowPage(QTextBrowser& browser, const std::filesystem::path& page)
{
    browser.setSource(QUrl::fromLocalFile(qv::PathToQt(page)));
}

void Follow(QTextBrowser& browser, const QUrl& link)
{
    // A relative link counts from the page now shown: "okno-7.html" clicked in the contents
    // becomes a file in the same folder. Links that are no local files leave the browser as it is.
    const QUrl target = browser.source().resolved(link);
    if (target.isLocalFile())
        browser.setSource(target);
    else
        DisplayError(qv::OpenWebAddress(target.toString()));
}

QTextBrowser* MakeHelpWindow(QWidget* parent)
{
    auto* window = new CQvDialog("help", u"Pomoc"_s, parent);
    // Closing deletes the window and its browser. No pointer to them is kept, and OpenPage looks
    // the browser up by its object name each time.
    window->setAttribute(Qt::WA_DeleteOnClose);
    auto* browser = new QTextBrowser(window);
    browser->setObjectName("helpText"_L1);
    // Otherwise the browser would load clicked links itself, web addresses too, in addition to
    // what Follow does.
    browser->setOpenLinks(false);
    QObject::connect(browser, &QTextBrowser::anchorClicked, window, [=](const QUrl& link) { Follow(*browser, link); });

    auto* contents = new QPushButton(u"&Spis treści"_s, window);
    auto* back = new QPushButton(u"&Wstecz"_s, window);
    auto* close = new QPushButton(u"&Zamknij"_s, window);
    // The history starts empty, and backwardAvailable reports only later changes.
    back->setEnabled(false);
    QObject::connect(browser, &QTextBrowser::backwardAvailable, back, &QWidget::setEnabled);
    QObject::connect(contents, &QPushButton::clicked, browser, [=] { ShowPage(*browser, qv::HelpPage(0)); });
    QObject::connect(back, &QPushButton::clicked, browser, &QTextBrowser::backward);
    QObject::connect(close, &QPushButton::clicked, window, &QDialog::reject);

    auto* layout = new QVBoxLayout(window);
    layout->addWidget(browser);
    auto* buttons = new QHBoxLayout;
    for (QPushButton* button : {contents, back, close})
        buttons->addWidget(button);
    // Position 2 lies between the second and the third button, so the free space pushes "Zamknij"
    // to the far edge.
    buttons->insertStretch(2);
    layout->addLayout(buttons);
    window->resize(window->fontMetrics().averageCharWidth() * 80, window->fontMetrics().height() * 35);
    window->show();
    return browser;
}

} // namespace

std::filesystem::path qv::HelpPage(int window)
{
    const auto page = HelpFolder() / ("okno-" + std::to_string(window) + ".html");
    // With an error code, exists does not throw: a folder that cannot be read counts as a missing
    // page.
    std::error_code unreadable;
    return std::filesystem::exists(page, unreadable) ? page : HelpFolder() / "index.html";
}

namespace {

// The window belongs to the one that asked, so that a dialog that blocks all others leaves its help alive.
void OpenPage(const std::filesystem::path& page)
{
    QWidget* parent = qv::ParentFor(nullptr);
    // A second request from the same window finds its browser again, while another window gets its
    // own. Without a parent there is nothing to search, and a new window is made.
    auto* browser = parent ? parent->window()->findChild<QTextBrowser*>(u"helpText"_s) : nullptr;
    if (!browser)
        browser = MakeHelpWindow(parent);
    ShowPage(*browser, page);
    browser->window()->show();
    browser->window()->raise();
    browser->window()->activateWindow();
}

// The window that asks for a click is hidden meanwhile, but it is what the user wants to know about.
std::filesystem::path PageOfPick(const qv::ViewCommandStack& commands)
{
    // The search goes from the end of the list, and the first command met that picks decides.
    for (const qv::VIEW_COMMAND& command : commands.Commands() | std::views::reverse) {
        if (!qv::Includes(qv::ViewModes::Picks, command.mode))
            continue;
        // Climbs from the owner through its parents. Dialogs with page 0 are passed over, so an
        // outer dialog with page 165 can still answer with "okno-165.html".
        for (const QObject* asker = command.owner.object; asker; asker = asker->parent())
            if (const auto* dialog = qobject_cast<const CQvDialog*>(asker); dialog && dialog->GetHelpPage() != 0)
                return qv::HelpPage(dialog->GetHelpPage());
        return HelpFolder() / "wskazywanie.html";
    }
    return qv::HelpPage(0);
}

} // namespace

void qv::OpenHelp(int window)
{
    OpenPage(HelpPage(window));
}

void qv::RegisterHelp(qv::Workplace& place)
{
    Program().openHelp = OpenHelp;
    CommandTable& commands = place.Commands();
    // The handlers hold the place by reference and read it when the command runs, so it must
    // outlive them.
    commands.SetHandler(Command::HelpTopics, {[&place] { OpenPage(PageOfPick(place.View().Commands())); }});
    commands.SetHandler(Command::About,
                        {[&place] { CAboutDlg(ToQt(ProgramTitle(place.Document().Register().GetOffice()))).exec(); }});
    // An installation may bring longer documents than the pages of the help.
    const auto document = [&](Command command, std::string_view name, std::string_view page) {
        // Both paths are copied into the handler, which outlives this function. Whether the file
        // exists is asked at each run, so a document added later is found without a restart.
        commands.SetHandler(command, {[file = DataFolder() / "Dokumentacja" / name, page = HelpFolder() / page] {
                                std::error_code unreadable;
                                if (std::filesystem::exists(file, unreadable))
                                    DisplayError(OpenLocalFile(file));
                                else
                                    OpenPage(page);
                            }});
    };
    document(Command::News, "Nowosci.pdf", "nowosci.html");
    document(Command::Extras, "DODATKI QV Orvex.pdf", "dodatki.html");
}
