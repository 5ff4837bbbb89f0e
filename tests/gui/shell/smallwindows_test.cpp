/*
 * Works the program's small windows with clicks and keys and checks what they show, answer and
 * store. A little dialog that keeps one number in an ini file makes saving, replacing and deleting
 * by name visible. The help tests read the real pages and the header with the window numbers from
 * disk, so the source folder must be given in the environment. Other tests cover where code sets
 * are looked for and how a missing one is asked about.
 */
#include "gui/shell/aboutdlg.h"
#include "gui/shell/checkvalidityofdatadlg.h"
#include "gui/shell/gcfgdialog.h"
#include "gui/shell/gquestion.h"
#include "gui/shell/help.h"
#include "gui/shell/selectcodesetdlg.h"
#include "gui/shell/splashscreen.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/qvinifilesection.h"
#include "qvcommon/text/codepage.h"
#include "qvcontrols/test/windows.h"
#include "shellfixture.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QMainWindow>
#include <QPlainTextEdit>
#include <QPointer>
#include <QPushButton>
#include <QRegularExpression>
#include <QTest>
#include <QTextBrowser>

#include <fstream>
#include <set>
#include <sstream>

using namespace Qt::StringLiterals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// Keeps one number under names.
class NumberDlg : public CGCfgDialog
{
public:
    explicit NumberDlg(const std::filesystem::path& file, const std::string& permanent = {})
        : CGCfgDialog(WindowNumber::Report, "numbers", u"Liczba"_s, file)
    {
        qv::Form form(this);
        AddConfigurations(form, u"&Szybkie ustawienia:"_s, permanent);
        // The two controls are found by object name and exist only once AddConfigurations has run.
        names = findChild<QComboBox*>(u"configurations"_s);
        button = findChild<QPushButton*>(u"saveConfiguration"_s);
    }
    // SetModified tells the base that the value no longer matches the chosen name, which then
    // gives way to the unnamed or the permanent entry.
    void Change(const std::string& value)
    {
        number = value;
        SetModified();
    }
    // Real key presses are sent because a line edit reports text set by code differently from text
    // typed by a user.
    void Type(const QString& name)
    {
        names->lineEdit()->clear();
        QTest::keyClicks(names->lineEdit(), name);
    }
    // Setting the index from code does not emit activated, so the signal is sent by hand as if the
    // user had picked the entry.
    void Choose(const QString& name)
    {
        names->setCurrentIndex(names->findText(name));
        emit names->activated(names->currentIndex());
    }

    std::string number = "1";
    QComboBox* names;
    QPushButton* button;

protected:
    // On failure the number stays as it was and the error goes back to the caller. On success the
    // value passes through Change, which marks the dialog as modified; the chosen name must
    // nevertheless be shown after loading.
    CQvError LoadCfg(const std::string& name, const std::filesystem::path& file) override
    {
        CQvIniFileSection section(name, file);
        CQvError error = section.Load();
        if (!error.IsError())
            Change(section.GetValue(0));
        return error;
    }
    CQvError SaveCfg(const std::string& name, const std::filesystem::path& file) override
    {
        CQvIniFileSection section(name, file);
        section.AddLine("number", number);
        return section.Insert();
    }
};

std::vector<std::string> Sections(const std::filesystem::path& file)
{
    return CQvIniFileSection::GetPrivateProfileSectionNames(file);
}

} // namespace

TEST(CGCfgDialog, SavesReplacesAndDeletesByName)
{
    const QTemporaryDir folder;
    const std::filesystem::path file = qv::PathFromQt(folder.filePath(u"Liczby.ini"_s));
    qv::test::BoxAnswers boxes;
    NumberDlg dialog(file);
    EXPECT_EQ(dialog.names->currentText(), u"Bez nazwy"_s);
    EXPECT_FALSE(dialog.button->isEnabled());

    // Brackets would end the name of the section early.
    dialog.Type(u"Ma[pa]"_s);
    // One button does both jobs. After saving, the name on show is a stored one, and the caption
    // turns from saving to deleting.
    dialog.button->click();
    EXPECT_THAT(Sections(file), ElementsAre("Mapa"));
    EXPECT_EQ(dialog.button->text(), u"Usuń"_s);

    dialog.Change("2");
    EXPECT_EQ(dialog.names->currentText(), u"Bez nazwy"_s);
    // Names are compared without regard to case, so this one meets the stored Mapa and the box
    // asks before replacing it. No leaves the file alone.
    dialog.Type(u"mapa"_s);
    boxes.answer = QvButton::No;
    dialog.button->click();
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("już istnieje")));
    dialog.Choose(u"Mapa"_s);
    // Loading brings back the stored 1 over the 2 that was never saved.
    EXPECT_EQ(dialog.number, "1");
    EXPECT_EQ(dialog.names->currentText(), u"Mapa"_s);
    EXPECT_EQ(dialog.button->text(), u"Usuń"_s);

    // The answer is still No, so this press asks and deletes nothing; the next one, answered Yes,
    // empties the file.
    dialog.button->click();
    EXPECT_THAT(Sections(file), ElementsAre("Mapa"));
    boxes.answer = QvButton::Yes;
    dialog.button->click();
    EXPECT_THAT(Sections(file), IsEmpty());
    EXPECT_EQ(dialog.names->currentText(), u"Bez nazwy"_s);
}

TEST(CGCfgDialog, PermanentSettingsAreSavedButNeverDeleted)
{
    const QTemporaryDir folder;
    const std::filesystem::path file = qv::PathFromQt(folder.filePath(u"Liczby.ini"_s));
    // A permanent entry can be saved from the start. It remains the chosen name after a change,
    // and its button does not turn to deleting even after saving.
    NumberDlg dialog(file, "<bieżąca praca>"_pl);
    EXPECT_TRUE(dialog.button->isEnabled());
    EXPECT_EQ(dialog.button->text(), u"Zapisz"_s);
    dialog.Change("2");
    EXPECT_EQ(dialog.names->currentText(), u"<bieżąca praca>"_s);
    dialog.button->click();
    EXPECT_EQ(dialog.button->text(), u"Zapisz"_s);
}

TEST(CGQuestion, ErrorsCannotBeIgnoredAndEscapeAborts)
{
    CGQuestion error(CQvError("Brak numeru."), true);
    error.show();
    EXPECT_FALSE(error.findChild<QPushButton*>(u"ignore"_s)->isEnabled());
    error.findChild<QCheckBox*>()->click();
    // Escape aborts the whole run, so the answer is not one to be repeated for later questions.
    QTest::keyClick(&error, Qt::Key_Escape);
    EXPECT_EQ(error.GetAnswer(), CGQuestion::Answer::Abort);
    EXPECT_FALSE(error.IsForAll());

    CGQuestion warning(CQvError::Warning("Brak numeru."), true);
    warning.show();
    QTest::keyClick(&warning, Qt::Key_Return);
    EXPECT_EQ(warning.GetAnswer(), CGQuestion::Answer::Reject); // lets no fault in
    // The check box was not touched here, yet the answer holds for all.
    EXPECT_TRUE(warning.IsForAll());
}

TEST(Help, EveryLinkLeadsToAPage)
{
    const std::filesystem::path index = qv::HelpPage(0);
    EXPECT_EQ(index.filename(), "index.html");
    EXPECT_EQ(qv::HelpPage(165).filename(), "okno-165.html");
    // A number without a page of its own falls back to the index.
    EXPECT_EQ(qv::HelpPage(9999), index);

    // Captures the target up to a quote or a hash: okno-165.html#a gives okno-165.html. A link
    // made of a hash alone does not match and is passed over, while a web address would count as a
    // missing file.
    const QRegularExpression link(u"href=\"([^\"#]+)[^\"]*\""_s);
    for (const auto& page : std::filesystem::directory_iterator(index.parent_path())) {
        std::stringstream text;
        text << std::ifstream(page.path()).rdbuf();
        for (const auto& match : link.globalMatch(QString::fromStdString(text.str())))
            EXPECT_TRUE(std::filesystem::exists(index.parent_path() / match.captured(1).toStdString()))
                << page.path() << ": " << match.captured(1).toStdString();
    }
}

TEST(Help, BelongsToOneWindowOnly)
{
    std::stringstream text;
    text << std::ifstream(qEnvironmentVariable("QV_SOURCE_DIR").toStdString() + "/src/gui/shell/windownumbers.h")
                .rdbuf();
    std::set<QString> known;
    // Matches rows such as Name = 165, and collects the numbers. Inserting one a second time
    // fails, and the message names the later window.
    for (const auto& row : QRegularExpression(u"(\\w+) = (\\d+),"_s).globalMatch(QString::fromStdString(text.str())))
        EXPECT_TRUE(known.insert(row.captured(2)).second) << row.captured(1).toStdString();
    // Without this an unreadable header would give no rows and pass unnoticed.
    EXPECT_FALSE(known.empty());
}

// A dialog that blocks all other windows keeps its help usable.
TEST(Help, BelongsToTheWindowThatAsked)
{
    CGQuestion question(CQvError("Brak numeru."), false);
    question.show();
    // Help is expected inside the active window, so the question is made active first.
    QApplication::setActiveWindow(&question);
    qv::OpenHelp(165);
    auto* text = question.findChild<QTextBrowser*>();
    ASSERT_TRUE(text);
    EXPECT_THAT(text->toPlainText().toStdString(), HasSubstr("Konfiguracja"));
    qv::OpenHelp(0);
    // The second page reuses the browser already there.
    EXPECT_EQ(question.findChildren<QTextBrowser*>().size(), 1);
}

TEST(CodeSets, AreFoundInTheirFolderOnly)
{
    // A set's ini file lies in a folder of its own inside System_cfg, hence two steps up.
    const auto inside = qv::GetCodeSetIniPath("Demo").parent_path().parent_path();
    ASSERT_EQ(inside, qv::DataFolder() / "System_cfg");
    for (const char* name : {"..", "Demo/..", "..\\..", "../Demo", "/tmp/Demo", "C:\\Demo"}) {
        // An empty path is a refusal and passes as well.
        const auto found = qv::GetCodeSetIniPath(name);
        EXPECT_TRUE(found.empty() || found.parent_path().parent_path() == inside) << name << ": " << found;
    }
    EXPECT_EQ(qv::GetCodeSetName("/QVOrvex.ini", {}), "/QVOrvex.ini"); // a root folder has no name
}

TEST(SmallWindows, LookRight)
{
    using qv::test::CheckLook;
    const CQvError fault("Działka 141201_1.0001.12/3 nie ma numeru księgi wieczystej."_pl);
    EXPECT_THAT(CheckLook(u"question"_s, [&] { return std::make_unique<CGQuestion>(fault, false); }), IsEmpty());
    EXPECT_THAT(CheckLook(u"about"_s, [] { return std::make_unique<CAboutDlg>(u" dla miasta Wzorcowa"_s); }),
                IsEmpty());
    EXPECT_THAT(CheckLook(u"data-out-of-date"_s, [] { return std::make_unique<CCheckValidityOfDataDlg>(); }),
                IsEmpty());
    EXPECT_THAT(CheckLook(u"configurations"_s, [] { return std::make_unique<NumberDlg>("brak/Liczby.ini"); }),
                IsEmpty());
}

TEST(SmallWindows, TheSplashScreenTakesNoInput)
{
    QMainWindow window;
    auto* map = new QPlainTextEdit;
    window.setCentralWidget(map);
    window.resize(800, 600);
    window.show();
    qv::ShowSplashScreen(window);
    // Called twice on purpose: a second call must not lay another splash over the first.
    qv::ShowSplashScreen(window);
    ASSERT_EQ(window.findChildren<QWidget*>(u"splash"_s).size(), 1);
    // Becomes null when the splash is deleted, which a plain pointer would not show.
    QPointer<QWidget> splash = window.findChild<QWidget*>(u"splash"_s);
    if (const QString folder = qEnvironmentVariable("QV_SHOTS"); !folder.isEmpty())
        splash->grab().save(folder + u"/splash.png"_s);
    window.resize(1000, 700);
    const QPoint middle = window.rect().center();
    // The splash has to follow the window's new size; two pixels are left for rounding.
    EXPECT_LE((splash->geometry().center() - middle).manhattanLength(), 2);

    // The splash covers this spot, yet the map beneath is what the mouse would hit.
    EXPECT_EQ(window.childAt(middle), map->viewport());
    QTest::keyClick(map, Qt::Key_A);
    EXPECT_EQ(map->toPlainText(), u"a"_s);
    // Keeps the event loop running until the splash has gone by itself, and fails if that takes
    // longer than the default timeout.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !splash; }));
}

// Enter must not turn a water main into a gas main.
TEST(SelectCodeSet, AsksForAMissingSetWithoutAProposal)
{
    const qv::test::BoxAnswers boxes;
    // Three cases: a set that is named but missing, a job whose set has an empty name, and no
    // missing set at all. An index of -1 means that nothing is chosen in advance; just the last
    // case starts on the first entry.
    for (const auto& [missing, told, entry] :
         {std::tuple(std::optional<std::string>("Lipowo"), "zestawu kodów 'Lipowo'", -1),
          {std::optional<std::string>(""), "w katalogu roboty", -1},
          {std::optional<std::string>(), "", 0}}) {
        SCOPED_TRACE(told);
        CSelectCodeSetDlg dialog({.officeName = "Powiat lipowski", .missingSet = missing});
        std::string texts;
        for (const QLabel* label : dialog.findChildren<QLabel*>())
            texts += label->text().toStdString();
        EXPECT_THAT(texts, HasSubstr(told));
        EXPECT_EQ(dialog.findChild<QComboBox*>(u"codeSet"_s)->currentIndex(), entry);
        // Accepting with nothing chosen must leave the dialog unaccepted, so the user has to pick
        // a set first.
        dialog.accept();
        EXPECT_EQ(dialog.result() == QDialog::Accepted, entry == 0);
    }
}
