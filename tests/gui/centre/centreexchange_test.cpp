// The whole road between a job and its centre: changes arrive while the surveyor works, the package goes out, and the
// centre's answer reaches the objects.
#include "../shell/shellfixture.h"
#include "core/database/jobbinding.h"
#include "gui/centre/centreexchange.h"
#include "gui/centre/updatequestion.h"
#include "gui/editing/lists/gmultieditobj.h"
#include "gui/program/tesseraapp.h"
#include "gui/shell/checkvalidityofdatadlg.h"
#include "qvcommon/files/crc32.h"
#include "qvcommon/files/qvzip.h"
#include "qvcommon/text/codepage.h"
#include "standincentre.h"

#include <QApplication>
#include <QDialog>
#include <QLineEdit>
#include <QPushButton>
#include <QTcpServer>
#include <QTest>

#include <optional>

using namespace Qt::StringLiterals;
using testing::Contains;
using testing::HasSubstr;

namespace {

// Opens a copy of the demo job that is bound to a local centre. What the centre says is set
// through files in the folder GK.1.2026, which a test may replace or remove between two commands.
class Centre : public testing::Test
{
protected:
    Centre() : folder(temporary.path().toStdString()), centre(temporary.path())
    {
        // Put writes into this folder and does not create it, so it has to be there before the
        // first state is set.
        std::filesystem::create_directory(folder / "GK.1.2026");
        EXPECT_TRUE(centre.Listen());
        boxes.answer = QvButton::Yes;
        std::filesystem::copy_file(qv::DataFolder() / "Roboty/Demo.pqf", folder / "Robota.pqf");
        std::filesystem::copy(qv::DataFolder() / "System_cfg/Demo", folder);
        EXPECT_FALSE(program.Document().OpenJob(folder / "Robota.pqf").IsError());
        // The address contains the port, so the job can be bound only after Listen. Identifier and
        // material code are the ones that WriteUpdate puts into its header.
        JobData job = program.Database().GetJob();
        job.serviceAddress = centre.Address().toStdString();
        job.jobIdentifier = "GK.1.2026";
        job.materialCode = 7;
        job.state = 7;
        job.stage = 1;
        program.Database().SetJob(job);
        program.Document().Register().ResetCodeRights(true);
        // Stage and state equal those just stored in the job, so a test starts with nothing new to
        // tell about them.
        Put("state.json", R"({"code":0,"stage":1,"state":7})");
        Put("date.txt", "2026-12-30 08:00:00");
    }

    // A failed ASSERT leaves only this helper; the test is marked as failed but runs on. The same
    // holds for the other void helpers here.
    void Put(const char* name, const std::string& text)
    {
        ASSERT_FALSE(qv::WriteWholeFile(folder / "GK.1.2026" / name, text).IsError());
    }
    // Writes a differential update with one new address point, PL.N. The text in deleted is
    // inserted as it is, so each of its lines must end in a line break, or the next section
    // heading would stick to it: "I=PL.1\n" makes a section of one line.
    void WriteUpdate(const std::string& deleted = {})
    {
        qv::ChecksummedFile file(folder / "Zmiany.pqv");
        ASSERT_FALSE(file.Open().IsError());
        file.Write("[OPCJE]\nWersjaFormatu=1.00\nSystem=PLANORIS V\nUkład="_pl +
                   std::string(program.Database().GetJob().ucs.GetName()) +
                   "\nAktualizacjaRóżnicowa=1\nAdresDoAktualizacji=x\nNumerKERG=GK.1.2026\nKodMateriału=7\n"
                   "DataEksportu=2026-12-30 08:00:00\n[SKASOWANE]\n"_pl +
                   deleted +
                   "[OBIEKTY]\nA,GEPADR,1,PL.N,,,\nB,,5700500,6500500,,\n"
                   "C,_identifier=PL.N\nC,_version_number=1\nC,_counter=1\nC,_number=9\n");
        ASSERT_FALSE(file.Commit().IsError());
    }
    // The loose file is removed once the archive is closed, so the changes can reach the job only
    // by way of the centre.
    void PutChanges()
    {
        WriteUpdate();
        CQvZip zip;
        ASSERT_FALSE(zip.Create(folder / "GK.1.2026/changes.zip").IsError());
        ASSERT_FALSE(zip.AddFile("Zmiany.pqv", folder / "Zmiany.pqv").IsError());
        ASSERT_FALSE(zip.Close().IsError());
        std::filesystem::remove(folder / "Zmiany.pqv");
    }
    // The texts are not cleared between commands. A message told earlier still counts, so waiting
    // for the same words a second time returns at once.
    bool Told(const char* text) const
    {
        return std::ranges::any_of(boxes.texts, [=](const std::string& one) { return one.find(text) != one.npos; });
    }
    void Run(Command command) { program.Commands().Run(command); }
    // Moves the first address point by 1 in x and returns its handle. The walk visits the other
    // points too, but the test of moved keeps the first one found. An export needs such a change
    // to have something to hand over.
    OBJHANDLE ChangeSomething()
    {
        OBJHANDLE moved;
        program.Database().ForEachObject(OBJSEL::Points, [&](const MapObject& point) {
            if (!moved && point.code->name == "GEPADR")
                moved = point.handle;
        });
        const CQvPoint2 place = program.Database().GetObjectByHandle(moved)->position;
        EXPECT_FALSE(program.Database().MovePoint(moved, {place.x + 1, place.y}).IsError());
        return moved;
    }
    // In the dialog of the export, as soon as it is there.
    void AnswerExport(std::function<void(QDialog& dialog)> answer)
    {
        // Must be called before the command that opens the dialog, because a modal dialog runs its
        // own event loop and only a timer gets a turn in it. The program owns the timer, so one
        // that never meets its dialog goes with the program.
        auto* timer = new QTimer(&program);
        timer->callOnTimeout([timer, answer] {
            if (auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
                dialog && dialog->objectName() == "exportForCentre"_L1) {
                // Stopped before the answer is given: the answer may itself run an event loop, and
                // another tick there would answer a second time.
                timer->stop();
                answer(*dialog);
            }
        });
        timer->start(10);
    }

    qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    QTemporaryDir temporary;
    std::filesystem::path folder;
    StandInCentre centre;
    // Declared last, so it is destroyed first, while the centre, the folder and the settings that
    // it works with still exist.
    CTesseraApp program;
};

} // namespace

TEST_F(Centre, ChangesArriveInTheBackground)
{
    // There is no changes.zip yet, so the map is found to be current and the job takes over the
    // date of the centre from date.txt.
    Run(Command::UpdateMap);
    ASSERT_TRUE(QTest::qWaitFor([&] { return Told("Mapa aktualna"); }));
    EXPECT_EQ(program.Database().GetJob().lastUpdate.ToText(), "2026-12-30 08:00:00");

    JobData job = program.Database().GetJob();
    // Put back behind the date of the centre, 2026-12-30, so that the job is out of date again and
    // the changes are worth fetching.
    job.lastUpdate = CQvDateTime("2026-12-01 08:00:00");
    program.Database().SetJob(job);
    PutChanges();
    // An earlier request is taken up again at once.
    ASSERT_FALSE(qv::WriteWholeFile(folder / "Robota.pqf.token", "1").IsError());
    Run(Command::UpdateMap);
    ASSERT_TRUE(QTest::qWaitFor([&] { return program.Database().FindByIdentifier("PL.N") != nullptr; }, 10000))
        << boxes.texts.back();
    // PL.N is the only object in the update, hence one new and none changed or removed.
    EXPECT_TRUE(Told("Obiekty nowe: 1, zmienione: 0, usuwane: 0"));
    EXPECT_FALSE(std::filesystem::exists(folder / "Robota.pqf.token"));
}

TEST_F(Centre, ChangesWaitForACommandAndLeaveItTheKeyboard)
{
    PutChanges();
    ASSERT_FALSE(qv::WriteWholeFile(folder / "Robota.pqf.token", "1").IsError());
    Run(Command::UpdateMap);
    // Held in an optional so that reset can end the command in the middle of the test, as if the
    // surveyor had finished his division.
    std::optional<RunningCommand> division(std::in_place, program.Running(), Command::DivideObject);
    const auto notice = [&] { return program.Frame().findChild<CCheckValidityOfDataDlg*>(); };
    ASSERT_TRUE(QTest::qWaitFor([&] { return notice() != nullptr; }, 10000));
    // The screen of the tests gives each new window the keyboard, whatever it asks for.
    EXPECT_TRUE(notice()->testAttribute(Qt::WA_ShowWithoutActivating));
    // Time in which a premature import would show itself; the check after it would prove little if
    // it came at once.
    QTest::qWait(200);
    EXPECT_EQ(program.Database().FindByIdentifier("PL.N"), nullptr);
    // No second command is given from here on: the end of the division alone must let the waiting
    // changes in.
    division.reset();
    EXPECT_TRUE(QTest::qWaitFor([&] { return program.Database().FindByIdentifier("PL.N") != nullptr; }, 10000));
    EXPECT_TRUE(QTest::qWaitFor([&] { return notice() == nullptr; }));
}

TEST_F(Centre, AsksNothingWhileAnotherProgramIsInFront)
{
    program.Frame().show();
    // The frame has to be active first, or taking the activation away in the next step would
    // change nothing.
    ASSERT_TRUE(QTest::qWaitForWindowActive(&program.Frame()));
    QApplication::setActiveWindow(nullptr);
    Run(Command::UpdateMap);
    // The title carries this word while the centre is being asked. Once it is gone the answer is
    // in, and the message is merely held back until the window is active again.
    ASSERT_TRUE(QTest::qWaitFor([&] { return !program.Frame().windowTitle().contains(u"Sprawdzanie"_s); }));
    QTest::qWait(300);
    EXPECT_THAT(boxes.texts, testing::IsEmpty());
    QApplication::setActiveWindow(&program.Frame());
    EXPECT_TRUE(QTest::qWaitFor([&] { return Told("Mapa aktualna"); }));
}

TEST_F(Centre, TakesThePackageAndAnswersIt)
{
    const OBJHANDLE changed = ChangeSomething();
    const OBJHANDLE redrawn =
        program.Database().GetObjectsOfCode(*program.Document().Register().GetCodeByName("GESDZI")).front();
    // Only the drawing of this parcel is marked as changed, unlike the point above, which really
    // moved. The export must tell the two apart.
    program.Database().SetObjectFlags(redrawn, {}, ObjectFlag::Graphic);
    // Six decimals go in so that the rounding can be seen in the package: 5701000.123456 is
    // written as 5701000.12, while 6498000 gets no decimals at all.
    ASSERT_FALSE(program.Database().MovePoint(changed, {5701000.123456, 6498000}).IsError());
    DocumentSettings rounded = program.Document().GetSettings();
    rounded.fullPrecisionInExports = false;
    program.Document().SetSettings(rounded);
    // Whatever happens while the last message is open, the job knows what was handed over.
    bool isSavedWhenTold = false;
    // The capture copies the present handler before the new one is assigned, so the call at the
    // end reaches the old handler and not this one again.
    qv::Program().answerBoxes = [&, answer = qv::Program().answerBoxes](const QString& text,
                                                                        const QvBoxOptions& options) {
        if (text.startsWith(u"Zakończono eksport"_s))
            isSavedWhenTold = !program.Document().IsModified();
        return answer(text, options);
    };
    AnswerExport([](QDialog& dialog) { dialog.accept(); });
    Run(Command::ExportForCentre);
    ASSERT_TRUE(QTest::qWaitFor([&] { return std::filesystem::exists(folder / "Robota_DoOsr.zip"); }, 10000))
        << boxes.texts.back();
    ASSERT_TRUE(QTest::qWaitFor([&] { return !program.Document().IsModified(); }));
    EXPECT_TRUE(isSavedWhenTold);
    // The exact list also shows the order, state before changes, and that neither is asked for
    // twice.
    EXPECT_EQ(centre.Asked(), QStringList({u"/state"_s, u"/changes"_s}));
    // Read anew at each call, because the export and the later answer of the centre both change
    // the flags.
    const auto flags = [&] { return program.Database().GetObjectByHandle(changed)->flags; };
    EXPECT_TRUE(flags().HasAny(ObjectFlag::ChangedExported));
    EXPECT_FALSE(program.Database().GetObjectByHandle(redrawn)->flags.Has(ObjectFlag::GraphicExported))
        << "moved labels stay unless the user wants them to go";
    CQvZip zip;
    ASSERT_FALSE(zip.Open(folder / "Robota_DoOsr.zip").IsError());
    const QTemporaryDir unpacked;
    std::string package;
    ASSERT_FALSE(
        qv::ReadWholeFile(zip.UnzipItemIntoFolder(0, qv::PathFromQt(unpacked.path())).value, package).IsError());
    EXPECT_THAT(package, HasSubstr(",5701000.12,6498000,"));
    EXPECT_FALSE(Told("Gotowe!")); // one message is enough
    Run(Command::ExportForCentre); // again within twelve hours
    ASSERT_TRUE(QTest::qWaitFor([&] { return Told("Wymagane jest 12 godzin"); }));

    Put("state.json", R"({"code":0,"stage":1,"state":1,"message":"Przyjęto"})");
    Run(Command::UpdateMap);
    ASSERT_TRUE(QTest::qWaitFor([&] { return Told("Mapa aktualna"); }));
    // The mask takes in the changes still to be sent and those already sent. That only Accepted is
    // left means that both kinds were cleared when the centre took the stage.
    EXPECT_EQ(flags() & (AnyChange | qv::AnyExportedChange | ObjectFlag::Accepted), ObjectFlags(ObjectFlag::Accepted));
    EXPECT_FALSE(Told("Przyjęto")); // the state says it
}

TEST_F(Centre, RejectsAStageAndTakesItAgain)
{
    ChangeSomething();
    // True once the package exists and the job is saved. The old package must be removed before
    // each call, or the first wait would be satisfied by it.
    const auto exported = [&] {
        AnswerExport([](QDialog& dialog) { dialog.accept(); });
        Run(Command::ExportForCentre);
        return QTest::qWaitFor([&] { return std::filesystem::exists(folder / "Robota_DoOsr.zip"); }, 10000) &&
               QTest::qWaitFor([&] { return !program.Document().IsModified(); });
    };
    ASSERT_TRUE(exported()) << boxes.texts.back();
    std::filesystem::remove(folder / "Robota_DoOsr.zip");
    // The export itself hears of it, within the twelve hours and with the same objects.
    Put("state.json", R"({"code":0,"stage":1,"state":2,"message":"Brak szkicu nr 4"})");
    EXPECT_TRUE(exported()) << boxes.texts.back();
    EXPECT_TRUE(Told("Brak szkicu nr 4"));
    std::filesystem::remove(folder / "Robota_DoOsr.zip");
    Run(Command::UpdateMap);
    ASSERT_TRUE(QTest::qWaitFor([&] { return Told("Mapa aktualna"); }));
    // The first export met state 7 and told nothing of the kind. The second export and the update
    // each met state 2, which makes two.
    EXPECT_EQ(std::ranges::count_if(boxes.texts,
                                    [](const std::string& text) {
                                        return text.find("Weryfikacja została zakończona negatywnie") != text.npos;
                                    }),
              2); // at each look at the state
}

TEST_F(Centre, IsForgottenWithItsJob)
{
    ChangeSomething();
    Run(Command::ExportForCentre);
    // The command returns before the event loop has delivered any reply, so the job is replaced
    // while the question is still under way.
    program.Document().NewJob(); // before the centre has answered
    // Lets a late answer come in, which must then find no job to write a package for.
    QTest::qWait(100);
    EXPECT_FALSE(std::filesystem::exists(folder / "Robota_DoOsr.zip"));
    EXPECT_EQ(program.Running().Running(), 0);
}

TEST_F(Centre, MayHangWithoutHoldingTheSurveyor)
{
    // Connections reach the listening port, but nothing ever reads from them or replies, so a
    // question stays open until someone withdraws it.
    QTcpServer silent;
    ASSERT_TRUE(silent.listen(QHostAddress::LocalHost));
    JobData job = program.Database().GetJob();
    job.serviceAddress = "http://127.0.0.1:" + std::to_string(silent.serverPort());
    program.Database().SetJob(job);
    const auto findWait = [&] { return program.Frame().findChild<QDialog*>(u"waitForCentre"_s); };
    const auto isEnabled = [&](Command command) { return program.Commands().GetAction(command)->isEnabled(); };
    Run(Command::ExportForCentre);
    // QPointer turns null when the dialog is deleted, so the wait below can see its end without
    // touching a dead object.
    const QPointer wait = findWait();
    ASSERT_TRUE(wait);
    EXPECT_TRUE(isEnabled(Command::OpenJob));
    // Cancelling must remove the dialog and also end the running command; if the command stayed
    // registered, others would go on waiting for it.
    wait->reject();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !wait && program.Running().Running() == 0; }));

    Run(Command::UpdateMap);
    // An update shows itself only in the title and is not counted as a running command, while an
    // export has a window to wait in.
    EXPECT_FALSE(findWait());
    EXPECT_THAT(program.Frame().windowTitle().toStdString(), HasSubstr("Sprawdzanie aktualności"));
    EXPECT_EQ(program.Running().Running(), 0);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !isEnabled(Command::UpdateMap); }));
    // A new job withdraws the question: the title is cleared and, as the last check shows, no
    // message is left over from it.
    program.Document().NewJob();
    EXPECT_THAT(program.Frame().windowTitle().toStdString(), testing::Not(HasSubstr("Sprawdzanie aktualności")));
    EXPECT_THAT(boxes.texts, testing::IsEmpty());
}

TEST_F(Centre, TellsItsStateToTheWindowThatShowsIt)
{
    // Gives an empty text while the field does not exist, so it can be polled before the window
    // has opened.
    const auto shown = [&](const char* name) {
        const auto* field = program.Frame().findChild<QLineEdit*>(QString::fromLatin1(name));
        return field ? field->text() : QString();
    };
    Put("state.json", R"({"code":0,"stage":2,"state":6,"message":"Kontrola do piątku"})");
    Run(Command::MapInfo);
    EXPECT_TRUE(QTest::qWaitFor([&] { return shown("state") == u"złożona do kontroli"_s; }));
    EXPECT_EQ(shown("stage"), u"2"_s);
    // The window shows the state already, so the message of the centre must not come up in a box
    // as well.
    EXPECT_THAT(boxes.texts, testing::IsEmpty());
}

// Once by mistake must not be for ever.
TEST_F(Centre, IsAskedAgainWhetherTheJobIsClosed)
{
    JobData job = program.Database().GetJob();
    job.state = JobState::Closed;
    // A day later than any the centre will give. Neither this nor the closed state may keep the
    // program from asking again.
    job.lastUpdate = CQvDateTime("9999-12-31");
    program.Database().SetJob(job);
    // Without this file the centre does not know the job, and the answer shows that it was really
    // asked.
    std::filesystem::remove(folder / "GK.1.2026/state.json");
    Run(Command::UpdateMap);
    EXPECT_TRUE(QTest::qWaitFor([&] { return Told("nie znaleziono zgłoszonej pracy"); }));

    Put("state.json", R"({"code":0,"stage":1,"state":7})");
    PutChanges();
    ASSERT_FALSE(qv::WriteWholeFile(folder / "Robota.pqf.token", "1").IsError());
    Run(Command::UpdateMap);
    ASSERT_TRUE(QTest::qWaitFor([&] { return program.Database().FindByIdentifier("PL.N") != nullptr; }, 10000));
    EXPECT_EQ(program.Database().GetJob().state, 7);
}

TEST_F(Centre, EmptiesNoJobAtAPlainEnter)
{
    std::string deleted;
    // Lists every object of the job as deleted, so that accepting the update would leave only the
    // new point.
    program.Database().ForEachObject(OBJSEL::All, [&](const MapObject& object) {
        deleted += "I=" + std::string(object.ValueOf("_identifier")) + "\n";
    });
    WriteUpdate(deleted);
    const std::size_t present = program.Database().CountObjects(OBJSEL::All);
    // Answers as a bare Enter does, with the button that the box itself proposes, and keeps the
    // text for the check below.
    qv::Program().answerBoxes = [&](const QString& text, const QvBoxOptions& options) {
        boxes.texts.push_back(text.toStdString());
        return options.defaultButton;
    };
    EXPECT_TRUE(qv::ImportIntoJob(program, folder / "Zmiany.pqv").IsCancelled());
    // Exactly one question, and it names the full number of objects to be removed.
    EXPECT_THAT(boxes.texts, testing::ElementsAre(HasSubstr("usuwane: " + std::to_string(present))));
    EXPECT_EQ(program.Database().CountObjects(OBJSEL::All), present);
}

TEST_F(Centre, WaitsForOtherCommandsBeforeAnExport)
{
    ChangeSomething();
    PutChanges();
    // Stays registered to the end of the test, so the export cannot get past its wait for other
    // commands.
    const RunningCommand other(program.Running(), Command::ObjectList);
    Run(Command::ExportForCentre);
    EXPECT_TRUE(QTest::qWaitFor([&] { return Told("wszystkie uruchomione polecenia"); }));
    // The state may be read meanwhile; the changes are not fetched, since they could not be taken
    // in now.
    EXPECT_EQ(centre.Asked(), QStringList(u"/state"_s));
}

TEST_F(Centre, MayEndWhileTheObjectsAreLookedAt)
{
    ChangeSomething();
    AnswerExport([](QDialog& dialog) { dialog.findChild<QPushButton*>(u"explore"_s)->click(); });
    Run(Command::ExportForCentre);
    // The list is a window of its own, so it is looked for among the top-level widgets. The test
    // ends with it open, and taking the program down must cope with that.
    EXPECT_TRUE(QTest::qWaitFor([] {
        return std::ranges::any_of(QApplication::topLevelWidgets(),
                                   [](QWidget* window) { return qobject_cast<CGMultiEditObj*>(window) != nullptr; });
    }));
    // The program goes now, below the list.
}

TEST_F(Centre, IsMissedOnlyWhenItIsAskedFor)
{
    JobData job = program.Database().GetJob();
    // Names under .invalid never resolve, so the connection fails without any server being
    // involved.
    job.serviceAddress = "https://osrodek.invalid";
    job.lastSubmission = CQvDateTime("2026-12-01 08:00:00");
    program.Database().SetJob(job);
    // The job has to be saved and opened again, because it is the opening that starts the question
    // by itself.
    ASSERT_FALSE(program.Document().SaveJob(CTesseraDoc::Checks::No).IsError());
    ASSERT_FALSE(program.Document().OpenJob(folder / "Robota.pqf").IsError());
    const auto isAsking = [&] { return program.Frame().windowTitle().contains(u"Sprawdzanie"_s); };
    ASSERT_TRUE(QTest::qWaitFor(isAsking)); // the state, by itself
    ASSERT_TRUE(QTest::qWaitFor([&] { return !isAsking(); }, 10000));
    QTest::qWait(200);
    // Only the question whether to contact an unknown address was put, and answered with Yes. The
    // failure after it stays silent until the user gives the command himself.
    EXPECT_TRUE(Told("z którym program jeszcze się nie łączył:\nosrodek.invalid"));
    EXPECT_FALSE(Told("Brak połączenia"));
    Run(Command::UpdateMap);
    EXPECT_TRUE(QTest::qWaitFor([&] { return Told("Brak połączenia z internetem."); }, 10000));
}
