// Whatever goes wrong while a job is saved, the work must stay in the program, in its copy and in the old file.
#include "core/attributes/attributes.h"
#include "core/exchange/fileformats.h"
#include "core/register/offices.h"
#include "gui/shell/autosaver.h"
#include "gui/shell/selectcodesetdlg.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/files/settings.h"
#include "shellfixture.h"

#include <QSemaphore>
#include <QSignalSpy>
#include <QTest>
#include <QThreadPool>
#include <QtConcurrentRun>

#ifdef __unix__
#include <csignal>
#include <sys/resource.h>
#endif

namespace fs = std::filesystem;
using qv::Answer;
using testing::IsEmpty;

namespace {

// While it lives, no file grows beyond one block.
class FullDisk
{
public:
    // A write past the limit raises SIGXFSZ, which by default ends the process. Once the signal is
    // ignored, the write fails with an error instead, much as on a full disk. The signal stays
    // ignored afterwards; the destructor puts back the limit alone.
    FullDisk()
    {
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &usual_);
        // The limit is 100 bytes and holds for the whole process, background threads included. The
        // hard limit is left as it was, because an ordinary process that lowers it cannot raise it
        // again, and the destructor could not restore the former value.
        const rlimit small{100, usual_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &usual_); }
    FullDisk(const FullDisk&) = delete;
    FullDisk& operator=(const FullDisk&) = delete;

private:
    rlimit usual_{};
};

// Gives the bytes of a file, to compare it before and after. ASSERT cannot stand in a function
// that returns a value, so a failed read is reported by EXPECT and the test goes on.
std::string Content(const fs::path& file)
{
    std::string content;
    EXPECT_FALSE(qv::ReadWholeFile(file, content).IsError()) << file;
    return content;
}

// Every test starts from the same state: the file holds one point, `saved` keeps its bytes, and
// the open document has a second point that is not saved yet. So a count of 2 in some file means
// that the present work got there, and Content(file) == saved means that the old file was not
// touched. The script answers the document's questions in place of a user.
class Saving : public testing::Test
{
protected:
    Saving()
    {
        auto codes = CGCodeRegister::Load(qv::GetCodeSetIniPath("Demo"), {.officeIndex = 1}, silent);
        EXPECT_FALSE(document.ChangeRegister(std::move(codes.value), 2).IsError());
        document.SetFoundation(*GetAllowedUcs("2000_18", 1), 1);
        script.savePath = file;
        AddPoint();
        EXPECT_FALSE(document.SaveJobAs().IsError());
        saved = Content(file);
        AddPoint();
    }
    // Outside the coordinate system, so the user is asked at every saving.
    void AddPoint() { document.Database().AddVertexPoint({static_cast<double>(++points), 0}); }
    std::size_t PointsIn(const fs::path& job)
    {
        // The job is read from the disk into a database of its own, so the open document cannot
        // influence the count. The wished code set is accepted as it is. A file that does not open
        // gives 0, the same as an empty job, so the tests compare with counts above zero.
        const auto opened = qv::OpenJobFile(
            job, {}, [](const qv::CodeSetWish& wish) { return std::optional(wish); }, silent);
        return opened.database ? opened.database->CountObjects(OBJSEL::Points, true) : 0;
    }
    // The file is written beside the work.
    void AutoSave()
    {
        document.AutoSave();
        QTest::qWait(0);
        // The writing goes on in the background, so the size is polled for up to 500 times 10 ms,
        // about 5 seconds. A copy that already has content ends the wait at once; a test that
        // expects a newer copy has to remove the old one first.
        for (int i = 0; i < 500 && qv::StampOf(copy).size == 0; ++i)
            QTest::qWait(10);
    }

    // The order of the members matters. The paths are built from `temporary`, and the document
    // takes its questions from `script`, so both must be made before their users. Destruction runs
    // backwards: the document goes while its folder and script still exist.
    qv::test::OwnSettings settings;
    QTemporaryDir temporary;
    const fs::path folder = qv::PathFromQt(temporary.path());
    const fs::path file = folder / "Robota.pqf";
    const fs::path copy = folder / "Robota.az$";
    qv::SilentHost silent;
    qv::test::Script script;
    CTesseraDoc document{script.Questions()};
    std::size_t points = 0;
    std::string saved;
};

} // namespace

// Just the ending .pqf, in either case of letters, counts as the job's own. Whatever else follows
// a dot is part of the name: "dz. 5" becomes "dz. 5.pqf" and does not lose its " 5", while
// "Kopia.PQF" stays as typed.
TEST_F(Saving, WritesAJobUnderAnyName)
{
    for (const auto& [typed, written] : {std::pair{"kopia.txt", "kopia.txt.pqf"},
                                         {"kopia.stq", "kopia.stq.pqf"},
                                         {"ul.Polna 5", "ul.Polna 5.pqf"},
                                         {"dz. 5", "dz. 5.pqf"},
                                         {"Kopia.PQF", "Kopia.PQF"}}) {
        script.savePath = folder / typed;
        EXPECT_FALSE(document.SaveJobAs().IsError());
        EXPECT_EQ(document.GetPath(), folder / written);
        EXPECT_EQ(PointsIn(folder / written), 2u) << written;
    }
}

TEST_F(Saving, KeepsTheFormerFileWhenTheUserWantsIt)
{
    // The turn without a backup must come first, since a .bak left by the other turn would make it
    // fail. In the second turn no point is new, and the former file is expected to be kept all the
    // same.
    for (const bool isWanted : {false, true}) {
        DocumentSettings changed = document.GetSettings();
        changed.createBackup = isWanted;
        document.SetSettings(changed);
        EXPECT_FALSE(document.SaveJob().IsError());
        EXPECT_EQ(fs::exists(folder / "Robota.pqf.bak"), isWanted);
    }
}

// Tries each way of saving with each trouble and expects the same outcome: the saving fails, and
// the document, its path, the old file and the copy are as before. Of the 15 pairs 13 are run,
// because Cancel means leaving the question for a name, and plain Save and Close do not ask for
// one without a read-only file.
TEST_F(Saving, NoWorkIsLostWhateverGoesWrong)
{
    enum Way
    {
        Save,
        SaveAs,
        Close
    };
    enum Trouble
    {
        DiskFull,
        ReadOnly,
        ReadOnlyChosenAgain,
        Cancel,
        RefusedCheck
    };
    // The copy has to hold both points before the first trouble, as the loop checks after each
    // failure that it still does.
    AutoSave();
    ASSERT_EQ(PointsIn(copy), 2u);
    // With Yes to the question about changes, MayClose goes on to save, and so meets the same
    // troubles as the other two ways.
    script.saveChanges = Answer::Yes;
    for (const Way way : {Save, SaveAs, Close})
        for (const Trouble trouble : {DiskFull, ReadOnly, ReadOnlyChosenAgain, Cancel, RefusedCheck}) {
            SCOPED_TRACE(testing::Message() << "way " << way << ", trouble " << trouble);
            const bool asksForName = way == SaveAs || trouble == ReadOnly || trouble == ReadOnlyChosenAgain;
            if (trouble == Cancel && !asksForName)
                continue;
            std::optional<FullDisk> disk;
            if (trouble == DiskFull)
                disk.emplace();
            if (trouble == ReadOnly || trouble == ReadOnlyChosenAgain)
                fs::permissions(file, fs::perms::owner_read);
            // An empty path stands for a user who leaves the file dialog. With ReadOnlyChosenAgain
            // he picks the very file that has just refused the work, which must end as an error
            // and not as a loss.
            script.savePath = trouble == ReadOnly || trouble == Cancel ? fs::path() : file;
            script.answer = trouble == RefusedCheck ? Answer::Cancel : Answer::Yes;

            if (way == Close)
                EXPECT_FALSE(document.MayClose());
            else
                EXPECT_TRUE((way == Save ? document.SaveJob() : document.SaveJobAs()).IsError());

            // Both hindrances are lifted before the checks and before the next turn; otherwise one
            // trouble would leak into the following one.
            disk.reset();
            fs::permissions(file, fs::perms::owner_read | fs::perms::owner_write);
            EXPECT_TRUE(document.IsModified());
            EXPECT_EQ(document.GetPath(), file);
            EXPECT_EQ(document.Database().CountObjects(OBJSEL::Points, true), 2u);
            EXPECT_EQ(Content(file), saved);
            EXPECT_EQ(PointsIn(copy), 2u);
        }

    // The same document can be saved after all these failures. Only now, with both points in the
    // file, may the copy disappear.
    script.answer = Answer::Yes;
    EXPECT_TRUE(document.MayClose());
    EXPECT_FALSE(document.IsModified());
    EXPECT_EQ(PointsIn(file), 2u);
    EXPECT_FALSE(fs::exists(copy));
}

TEST_F(Saving, AProtectedFileStaysAndTheJobGetsAnotherName)
{
    fs::permissions(file, fs::perms::owner_read);
    // The name is given without an ending, so the check of GetName also shows that .pqf is added
    // on this path, where the question for a name comes from SaveJob and not from SaveJobAs.
    script.savePath = folder / "Druga";
    script.told.clear();
    EXPECT_FALSE(document.SaveJob().IsError());
    EXPECT_EQ(script.told.size(), 1u); // of the faults: he is asked for a name at once
    EXPECT_EQ(document.GetName(), "Druga.pqf");
    EXPECT_EQ(Content(file), saved);
    EXPECT_EQ(PointsIn(folder / "Druga.pqf"), 2u);
}

TEST_F(Saving, AFailedAutoSaveIsTriedAgainUntilItHoldsEverything)
{
    {
        // The block keeps the disk full until the failure is reported. The writing happens in the
        // background, so a limit lifted earlier could let it succeed.
        const FullDisk disk;
        QSignalSpy failed(&document, &CTesseraDoc::autoSaveFailed);
        document.AutoSave();
        EXPECT_TRUE(failed.wait(5000));
    }
    EXPECT_FALSE(fs::exists(copy));
    // No point was added since the failure. The copy appears nevertheless, so a failed attempt
    // must not mark the work as already copied.
    AutoSave();
    EXPECT_EQ(PointsIn(copy), 2u);
    AddPoint();
    // The old copy would end the wait in AutoSave() at once and the count could still be 2. With
    // it removed, the helper waits for the new one, which holds 3.
    fs::remove(copy);
    AutoSave();
    EXPECT_EQ(PointsIn(copy), 3u);
    // Nothing is new, so nothing is written.
    fs::remove(copy);
    document.AutoSave();
    // Gives a copy begun by mistake the time to appear; without the wait the check could pass too
    // early.
    QTest::qWait(100);
    EXPECT_FALSE(fs::exists(copy));
    EXPECT_TRUE(document.IsModified());
}

TEST_F(Saving, WorkIsSecuredWhileAQuestionIsOpen)
{
    // The script calls this while the document waits for an answer in the middle of SaveJob. The
    // saving is then cancelled, so the two points in the copy can come from this call alone.
    script.whenAsked = [this] { document.SecureWork(); };
    script.answer = Answer::Cancel;
    EXPECT_TRUE(document.SaveJob().IsCancelled());
    EXPECT_EQ(PointsIn(copy), 2u);

    // The transaction stays open to the end of the test. The third point belongs to it, and
    // half-done work must not reach the copy, which therefore stays at 2 points though the
    // document holds 3.
    const CGDatabase::Transaction unfinished(document.Database());
    AddPoint();
    document.SecureWork();
    EXPECT_EQ(PointsIn(copy), 2u);
}

TEST_F(Saving, FaultsAreAskedAboutEachTime)
{
    // The second turn saves a job without new changes. Consent given in the first turn must not
    // silence the question about the faults.
    for (int i = 0; i < 2; ++i) {
        script.told.clear();
        EXPECT_FALSE(document.SaveJob().IsError());
        EXPECT_EQ(script.told.size(), 1u);
    }
}

TEST_F(Saving, TheEndNeedsNoFreeThreadAndNoRoomOnTheDisk)
{
    QThreadPool& pool = *QThreadPool::globalInstance();
    const int usual = pool.maxThreadCount();
    // The pool gets a single thread, and the task below holds it until `done` is released. A copy
    // that needed a free thread of the pool would not be written here.
    pool.setMaxThreadCount(1);
    QSemaphore done;
    auto busy = QtConcurrent::run([&done] { done.acquire(); });
    {
        const FullDisk disk;
        QSignalSpy failed(&document, &CTesseraDoc::autoSaveFailed);
        document.SecureWork();
        // The signal may come within SecureWork itself or later from the event loop.
        // QSignalSpy::wait sees only signals that arrive after it is called, so the spy is looked
        // at first.
        EXPECT_TRUE(!failed.isEmpty() || failed.wait(5000));
    }
    // The release must precede waitForFinished, or both would wait for ever. The checks above are
    // EXPECT for a related reason: an early return would leave the task with a destroyed semaphore
    // and the pool with one thread.
    done.release();
    busy.waitForFinished();
    pool.setMaxThreadCount(usual);
    document.SecureWork();
    EXPECT_EQ(PointsIn(copy), 2u);
}

// It is packed from records that stand on both.
TEST_F(Saving, ACopyIsCompleteBeforeTheJobLosesItsRegisterOrGoes)
{
    QThreadPool& pool = *QThreadPool::globalInstance();
    const int usual = pool.maxThreadCount();
    pool.setMaxThreadCount(1); // no copy begins before somebody waits for it
    QSemaphore done;
    auto busy = QtConcurrent::run([&done] { done.acquire(); });
    // The copy is ordered while the job has 2 points and cannot start yet, as the thread is taken.
    // The third point comes later and must not get in, so the count after the change of register
    // is 2: the state at the order, finished before the old register goes.
    document.AutoSave();
    AddPoint();
    auto codes = CGCodeRegister::Load(qv::GetCodeSetIniPath("Demo"), {.officeIndex = 1}, silent);
    EXPECT_FALSE(document.ChangeRegister(std::move(codes.value), 2).IsError());
    EXPECT_EQ(PointsIn(copy), 2u);
    // The second copy is still waiting when the job itself is replaced. NewJob has to settle it
    // first; a copy written afterwards would outlive its job and be found here.
    document.AutoSave();
    document.NewJob();
    EXPECT_FALSE(fs::exists(copy));
    done.release();
    busy.waitForFinished();
    pool.setMaxThreadCount(usual);
}

TEST_F(Saving, GoingOnWithoutSavingDropsTheCopyOnlyThen)
{
    AutoSave();
    // Cancel keeps everything, the copy too. With No further down the user gives the work up, and
    // only then may the copy go, while the file keeps its old bytes.
    script.saveChanges = Answer::Cancel;
    EXPECT_FALSE(document.MayClose());
    EXPECT_TRUE(fs::exists(copy));
    // What cannot be opened leaves the open job alone.
    EXPECT_TRUE(document.OpenJob(folder / "Brak.pqf").IsError());
    EXPECT_EQ(document.GetPath(), file);
    EXPECT_TRUE(document.IsModified());
    EXPECT_TRUE(fs::exists(copy));

    script.saveChanges = Answer::No;
    EXPECT_TRUE(document.MayClose());
    document.NewJob();
    EXPECT_FALSE(fs::exists(copy));
    EXPECT_EQ(Content(file), saved);
}

TEST_F(Saving, APartOfAJobNeverTakesThePlaceOfTheWhole)
{
    // Three quarters of a good file: enough for some objects to be read, but not the whole job.
    // The document keeps what it could read, without a path and marked as modified, so that an
    // ordinary save must ask for a name and cannot replace the damaged file, which still holds
    // more.
    std::string damaged = Content(qv::DataFolder() / "Roboty/Demo.pqf");
    damaged.resize(damaged.size() * 3 / 4);
    const fs::path other = folder / "Uszkodzona.pqf";
    ASSERT_FALSE(qv::WriteWholeFile(other, damaged).IsError());
    EXPECT_NE(document.OpenJob(other).GetCode(), 0);
    ASSERT_FALSE(script.told.empty());
    EXPECT_EQ(script.told.back(), qv::TextFromPath(folder / "Uszkodzona.log"));
    ASSERT_NE(document.Database().CountObjects(OBJSEL::All), 0u);
    EXPECT_TRUE(document.GetPath().empty());
    // The user leaves the question for a name, so the saving ends as an error and the file on the
    // disk stays as it was.
    script.savePath.clear();
    EXPECT_TRUE(document.SaveJob().IsError());
    EXPECT_TRUE(document.IsModified());
    EXPECT_EQ(Content(other), damaged);
}

TEST_F(Saving, WorkOfAProgramThatEndedByAccidentComesBack)
{
    {
        // The program ends without a word to the user.
        CTesseraDoc other(script.Questions());
        ASSERT_FALSE(other.OpenJob(file).IsError());
        other.Database().AddVertexPoint({5'700'100, 6'500'000});
        // The date is moved after the job was opened and before the copy is written. It no longer
        // agrees with what the other document saw, so the job counts as changed although it is now
        // 5 seconds older.
        fs::last_write_time(file, fs::last_write_time(file) - std::chrono::seconds(5));
        other.SecureWork();
    }
    const auto lost = document.FindLostWork(file);
    ASSERT_TRUE(lost);
    EXPECT_EQ(lost->file, copy);
    EXPECT_TRUE(lost->IsJobNewer()); // its date says so, and nothing else can be known
    ASSERT_FALSE(document.RecoverJob(file, *lost).IsError());
    EXPECT_EQ(document.GetPath(), file);
    EXPECT_TRUE(document.IsModified());
    EXPECT_EQ(document.Database().CountObjects(OBJSEL::Points, true), 2u);
    EXPECT_EQ(Content(file), saved);
    EXPECT_FALSE(document.FindLostWork(file)); // it is the open job

    // The moved date also makes the recovered job ask before it replaces the file. Without a Yes
    // the saving is cancelled and the file keeps its one point; with it the file gets both and the
    // copy goes.
    EXPECT_TRUE(document.SaveJob().IsCancelled());
    EXPECT_EQ(Content(file), saved);
    script.replaceChanged = Answer::Yes;
    EXPECT_FALSE(document.SaveJob().IsError());
    EXPECT_EQ(PointsIn(file), 2u);
    EXPECT_FALSE(fs::exists(copy));
}

TEST_F(Saving, AFileThatAnotherProgramChangedIsNotReplacedUnasked)
{
    ASSERT_FALSE(document.SaveJob().IsError());
    AddPoint();
    ASSERT_FALSE(qv::WriteWholeFile(file, "work of another program").IsError());
    // First of the three questions counted below. The second, answered No, leads to another name
    // and leaves the foreign content alone; the third concerns Druga.pqf, which has become the
    // open job by then.
    EXPECT_TRUE(document.SaveJob().IsCancelled());
    EXPECT_EQ(Content(file), "work of another program");
    EXPECT_TRUE(document.IsModified());

    script.replaceChanged = Answer::No;
    script.savePath = folder / "Druga.pqf";
    EXPECT_FALSE(document.SaveJob().IsError());
    EXPECT_EQ(Content(file), "work of another program");
    EXPECT_EQ(PointsIn(folder / "Druga.pqf"), 3u);

    script.replaceChanged = Answer::Yes;
    fs::last_write_time(folder / "Druga.pqf", fs::file_time_type::clock::now() + std::chrono::seconds(5));
    EXPECT_FALSE(document.SaveJob().IsError());
    EXPECT_EQ(script.questionsAboutOthers, 3);
    // The count stays at 3: the document takes its own last writing as the known state of the
    // file, so it does not suspect itself.
    EXPECT_FALSE(document.SaveJob().IsError());
    EXPECT_EQ(script.questionsAboutOthers, 3);
}

TEST_F(Saving, EachProgramMindsItsOwnCopy)
{
    document.SecureWork();
    // The first document still lives, so its copy is not lost work. The second must take the next
    // name, .az1, and on saving remove that one and leave the first copy with its 2 points.
    CTesseraDoc other(script.Questions());
    EXPECT_FALSE(other.FindLostWork(file)); // its program runs
    ASSERT_FALSE(other.OpenJob(file).IsError());
    other.Database().AddVertexPoint({5'700'100, 6'500'000});
    other.SecureWork();
    EXPECT_TRUE(fs::exists(folder / "Robota.az1"));
    EXPECT_FALSE(other.SaveJob().IsError());
    EXPECT_FALSE(fs::exists(folder / "Robota.az1"));
    EXPECT_EQ(PointsIn(copy), 2u);
}

// The power went, and he copies the folder to another computer.
TEST_F(Saving, AJobWithANewDateAloneIsNotNewerThanItsCopy)
{
    document.SecureWork();
    const fs::path other = folder / "Dysk";
    fs::create_directory(other);
    for (const fs::path& one : {file, copy})
        fs::copy_file(one, other / one.filename());
    const fs::path job = other / file.filename();
    // Sets the same date before each look, 5 hours after that of the first file, so the two
    // answers can differ through the content alone. If no copy is found the result is empty and
    // equals neither false nor true.
    const auto isNewer = [&] {
        fs::last_write_time(job, fs::last_write_time(file) + std::chrono::hours(5));
        const auto lost = document.FindLostWork(job);
        return lost ? std::optional(lost->IsJobNewer()) : std::nullopt;
    };
    EXPECT_EQ(isNewer(), false);
    std::string content = Content(job);
    // One bit of the last byte changes and the size stays the same, so the difference cannot be
    // seen from the size; the content itself has to be compared.
    content.back() ^= 1;
    ASSERT_FALSE(qv::WriteWholeFile(job, content).IsError());
    EXPECT_EQ(isNewer(), true);
}

// Both choose the name of their copy before either has written one.
TEST_F(Saving, TwoProgramsThatEndTogetherKeepBothWorks)
{
    CTesseraDoc other(script.Questions());
    ASSERT_FALSE(other.OpenJob(file).IsError());
    // The other document opened the file with one point, so it ends with 1 + 5 = 6, against 2 in
    // the first. The different counts tell the two copies apart.
    for (const double north : {1, 2, 3, 4, 5})
        other.Database().AddVertexPoint({north, 6'500'000});
    QThreadPool& pool = *QThreadPool::globalInstance();
    const int usual = pool.maxThreadCount();
    pool.setMaxThreadCount(1);
    QSemaphore done;
    auto busy = QtConcurrent::run([&done] { done.acquire(); });
    document.AutoSave();
    other.AutoSave();
    done.release();
    busy.waitForFinished();
    pool.setMaxThreadCount(usual);
    document.SecureWork();
    other.SecureWork();
    // Which document gets .az$ and which .az1 is left open. What counts is that neither copy has
    // overwritten the other.
    EXPECT_THAT((std::vector{PointsIn(copy), PointsIn(folder / "Robota.az1")}), testing::UnorderedElementsAre(2, 6));
}

// Reads on a stick, writes on it are refused: the copy finds another place, and is found there.
TEST_F(Saving, AFolderThatTakesNoCopyCostsNoWork)
{
    // Folders occupy the ten names from .az$ to .az9, so no file can be written there under them.
    // The folder itself stays writable, which the saving at the end needs.
    for (const char last : std::string_view("$123456789"))
        fs::create_directory(fs::path(file).replace_extension(std::string("az") + last));
    document.SecureWork();
    CTesseraDoc next(script.Questions());
    EXPECT_FALSE(next.FindLostWork(file)); // its program runs
    {
        CTesseraDoc other(script.Questions());
        ASSERT_FALSE(other.OpenJob(file).IsError());
        for (const double north : {1, 2, 3, 4, 5})
            other.Database().AddVertexPoint({north, 6'500'000});
        other.SecureWork();
    }
    const auto lost = next.FindLostWork(file);
    ASSERT_TRUE(lost);
    EXPECT_NE(lost->file.parent_path(), folder);
    ASSERT_FALSE(next.RecoverJob(file, *lost).IsError());
    // The 6 points show that the work of the ended program was found, and not that of the first
    // document, which has 2 and still runs.
    EXPECT_EQ(next.Database().CountObjects(OBJSEL::Points, true), 6u);
    EXPECT_EQ(next.GetSettings().jobsFolder, folder); // no new job shall be saved among copies
    EXPECT_FALSE(next.SaveJob().IsError());
    EXPECT_FALSE(fs::exists(lost->file));
}

TEST_F(Saving, LostWorkIsOfferedWhateverTheDateOfTheJob)
{
    {
        CTesseraDoc other(script.Questions());
        ASSERT_FALSE(other.OpenJob(file).IsError());
        other.Database().AddVertexPoint({5'700'100, 6'500'000});
        other.SecureWork();
    }
    // The date lies in the future, an hour past any copy, and the copy is offered all the same.
    // After DeclineCopy it is no longer offered, yet it stays on the disk.
    fs::last_write_time(file, fs::file_time_type::clock::now() + std::chrono::hours(1)); // copied, say
    EXPECT_TRUE(document.FindLostWork(file));
    qv::DeclineCopy(copy);
    EXPECT_FALSE(document.FindLostWork(file));
    EXPECT_TRUE(fs::exists(copy));
}

TEST_F(Saving, AJobThatWasNeverSavedComesBack)
{
    {
        CTesseraDoc other(script.Questions());
        fs::copy(file, folder / "Dawna.az3"); // opens without a name
        ASSERT_FALSE(other.OpenJob(folder / "Dawna.az3").IsError());
        other.SecureWork();
    }
    fs::create_directory(folder / "Inne"); // the next job lies elsewhere
    fs::copy(file, folder / "Inne");
    ASSERT_FALSE(document.OpenJob(folder / "Inne/Robota.pqf").IsError());
    CTesseraDoc next(script.Questions());
    // The empty path asks for work that had no file. The folder for jobs has meanwhile moved to
    // Inne with the job opened above, and the copy must be found in spite of it.
    const auto lost = next.FindLostWork({});
    ASSERT_TRUE(lost);
    EXPECT_EQ(lost->file.filename(), "Bez nazwy.az$");
    ASSERT_FALSE(next.RecoverJob({}, *lost).IsError());
    EXPECT_TRUE(next.GetPath().empty());
    EXPECT_TRUE(next.IsModified());
    script.savePath = folder / "Nowa.pqf";
    EXPECT_FALSE(next.SaveJob().IsError());
    EXPECT_FALSE(fs::exists(lost->file));
}

TEST_F(Saving, WhatAFileHasNoPlaceForIsToldOnce)
{
    // Adds one point to the drawing in the given layer. The layer decides whether the point counts
    // as something that the .pqv file loses.
    const auto draw = [this](std::string_view layer) {
        CPrimPoint cross;
        cross.position = {5'700'000, 6'500'000};
        cross.layer = document.Database().Drawing().FindOrAddLayer(layer);
        document.Database().Drawing().Add(cross);
    };
    const auto save = [this](const fs::path& path) {
        // Each saving starts with a modified document, so IsModified afterwards tells whether it
        // succeeded. The checks are left out, so that `told` holds just the message about losses.
        document.SetDocModified();
        script.told.clear();
        script.savePath = path;
        const CQvError saved = path == document.GetPath() ? document.SaveJob(CTesseraDoc::Checks::No)
                                                          : document.SaveJobAs(CTesseraDoc::Checks::No);
        EXPECT_EQ(document.IsModified(), saved.IsError());
        EXPECT_EQ(document.GetPath() == path, !saved.IsError());
        return saved.IsCancelled() ? "refused" : script.told.empty() ? "silent" : "told";
    };
    const fs::path job = folder / "Robota.pqv", other = folder / "Inna.pqv";
    draw(qv::MarkLayer);
    EXPECT_STREQ(save(job), "silent");
    draw("Rysunek");
    script.answer = Answer::No;
    // Two points are drawn, but the message counts 1: the one in the mark layer is not reported.
    // After No nothing is written.
    EXPECT_STREQ(save(other), "refused");
    EXPECT_THAT(script.told.back(), testing::HasSubstr("elementy rysunku (1)"));
    EXPECT_FALSE(fs::exists(other));
    script.answer = Answer::Yes;
    EXPECT_STREQ(save(job), "told");
    EXPECT_STREQ(save(job), "silent");
    // The consent given for the first .pqv holds under another name too, as long as the drawing is
    // the same. One more element brings the question back, and so does a saving as .pqf in
    // between, as the last lines show.
    EXPECT_STREQ(save(other), "silent");
    draw("Rysunek");
    EXPECT_STREQ(save(other), "told");
    EXPECT_STREQ(save(file), "silent");
    EXPECT_STREQ(save(other), "told");
}

TEST_F(Saving, ANewJobBeginsInTheScaleOfTheFormerOne)
{
    ASSERT_FALSE(document.ChangeMapScale(4).IsError());
    document.NewJob();
    EXPECT_EQ(document.Database().GetJob().mapScale, 4);
}

// The register drops its symbols with the scale, and goes itself with another code set.
TEST_F(Saving, BlocksOfTheDrawingOutliveTheSymbolsOfAScale)
{
    CPrimBlock corner;
    corner.position = {5'700'000, 6'500'000};
    corner.block = document.Register().GetScaleSymbolDef("NAROZNIK");
    ASSERT_TRUE(corner.block);
    const PRIMHANDLE handle = document.Database().Drawing().Add(corner);
    // Looks the element up by its handle every time, because the drawing's own element is what
    // must be brought up to date, not the local `corner`.
    const auto shown = [&] { return std::get<CPrimBlock>(*document.Database().Drawing().Find(handle)).block; };
    EXPECT_FALSE(document.ChangeMapScale(16).IsError());
    EXPECT_EQ(shown()->name, "NAROZNIK");
    auto codes = CGCodeRegister::Load(qv::GetCodeSetIniPath("Demo"), {.officeIndex = 1}, silent);
    EXPECT_FALSE(document.ChangeRegister(std::move(codes.value), 2).IsError());
    // After the change of register the block must be the definition of the new register itself,
    // not just one with the same name.
    EXPECT_EQ(shown(), document.Register().GetScaleSymbolDef("NAROZNIK"));
}

TEST_F(Saving, ACopyIsNoPlaceToSaveIn)
{
    const fs::path old = folder / "Dawna.az3";
    fs::copy(file, old);
    // The old copy opens as modified work without a path, so SaveJob asks for a name. It was not
    // written by this document, and saving must leave it in place.
    ASSERT_FALSE(document.OpenJob(old).IsError());
    EXPECT_TRUE(document.GetPath().empty());
    EXPECT_TRUE(document.IsModified());
    script.savePath = folder / "Dawna.pqf";
    EXPECT_FALSE(document.SaveJob().IsError());
    EXPECT_TRUE(fs::exists(old));
}

TEST_F(Saving, ANewNameIsToldAlsoWithoutChanges)
{
    // After this saving nothing is modified, so the signal below can only come from the new name.
    ASSERT_FALSE(document.SaveJob().IsError());
    QSignalSpy told(&document, &CTesseraDoc::stateChanged);
    script.savePath = folder / "Druga.pqf";
    ASSERT_FALSE(document.SaveJobAs().IsError());
    EXPECT_FALSE(told.isEmpty());
}

// The map gives its copy of the settings back with what F6 and F7 changed.
TEST_F(Saving, TheFolderOfTheJobIsToldToWhoeverKeepsTheSettings)
{
    DocumentSettings kept = document.GetSettings();
    QObject::connect(&document, &CTesseraDoc::settingsChanged, &document, [&] { kept = document.GetSettings(); });
    const fs::path other = folder / "Inne";
    fs::create_directory(other);
    fs::copy_file(file, other / "Robota.pqf");
    ASSERT_FALSE(document.OpenJob(other / "Robota.pqf").IsError());
    EXPECT_EQ(kept.jobsFolder, other);
}

TEST_F(Saving, WhatWasSetInOneProgramOutlivesWorkInAnother)
{
    // The second document exists before the settings change, so what it read at its start is out
    // of date. It must store just what changes in it, the folder and angleDecimals; writing its
    // whole set would bring the old values back.
    CTesseraDoc other(script.Questions());
    DocumentSettings changed = document.GetSettings();
    changed.coordinateDecimals = 4;
    changed.checkPrecision = 0.05;
    changed.showPointNames = true;
    document.SetSettings(changed);
    fs::create_directory(folder / "Inne");
    fs::copy(file, folder / "Inne");
    ASSERT_FALSE(other.OpenJob(folder / "Inne/Robota.pqf").IsError());
    changed = other.GetSettings();
    changed.angleDecimals = 2;
    other.SetSettings(changed);

    const DocumentSettings next = DocumentSettings::Load(qv::Settings());
    EXPECT_EQ(next.coordinateDecimals, 4);
    EXPECT_EQ(next.checkPrecision, 0.05);
    EXPECT_TRUE(next.showPointNames);
    EXPECT_EQ(next.angleDecimals, 2);
    EXPECT_EQ(next.jobsFolder, folder / "Inne");
}

TEST_F(Saving, TheFirstOfficeFilesRemovalsByJobAndLocality)
{
    CGDatabase& database = document.Database();
    JobData job = database.GetJob();
    job.jobIdentifier = "GK.1.2026";
    // Sets the addresses of the job first, then adds and removes an address object, and reads what
    // the removal filled in. The identifier is empty before and present after. The removed object
    // can still be reached by its handle.
    const auto localityOfRemoved = [&](std::vector<CCityStreetsDictionary> addresses) {
        job.addresses = std::move(addresses);
        database.SetJob(job);
        const OBJHANDLE address = database.AddObject(MapObject(*document.Register().GetCodeByName("GEPADR")));
        EXPECT_EQ(database.GetObjectByHandle(address)->ValueOf("KRG.n"), "");
        EXPECT_FALSE(database.RemoveObject(address).IsError());
        EXPECT_EQ(database.GetObjectByHandle(address)->ValueOf("KRG.n"), "GK.1.2026");
        return std::string(database.GetObjectByHandle(address)->ValueOf("MJS.n"));
    };
    EXPECT_EQ(localityOfRemoved({}), "Wzorcowo");
    EXPECT_EQ(localityOfRemoved({{"Lipno", {}, {}}}), "Lipno");
    // With two localities the right one cannot be told, so the field stays empty; with one it is
    // that one, and without any "Wzorcowo".
    EXPECT_EQ(localityOfRemoved({{"Lipno", {}, {}}, {"Borek", {}, {}}}), "");
}

TEST(CTesseraDoc, EntriesBeginWithTheLastCoordinate)
{
    const qv::test::OwnSettings own;
    qv::test::Script script;
    CTesseraDoc document(script.Questions());
    document.SetLastX("5700123,45");
    document.SetLastY("6500678");
    // The fraction is dropped first, then the given number of digits from the end: 5700123 less 3
    // digits is 5700. A count of 7 or more leaves an empty text, and -1 gives no prefix at all,
    // which is not the same as an empty one.
    for (const auto& [erased, x, y] : {std::tuple(-1, std::optional<std::string>(), std::optional<std::string>()),
                                       {3, "5700", "6500"},
                                       {0, "5700123", "6500678"},
                                       {7, "", ""},
                                       {9, "", ""}}) {
        DocumentSettings settings = document.GetSettings();
        settings.erasedDigitsX = settings.erasedDigitsY = erased;
        document.SetSettings(settings);
        EXPECT_EQ(document.GetXEntryPrefix(), x) << erased;
        EXPECT_EQ(document.GetYEntryPrefix(), y) << erased;
    }
    DocumentSettings settings = document.GetSettings();
    settings.erasedDigitsX = 3;
    document.SetSettings(settings);
    document.NewJob();
    EXPECT_EQ(document.GetXEntryPrefix(), "5700");
}

TEST(CTesseraDoc, DefaultValuesOutliveIt)
{
    const qv::test::OwnSettings own;
    qv::test::Script script;
    qv::SilentHost silent;
    const auto codes = CGCodeRegister::Load(qv::GetCodeSetIniPath("Demo"), {}, silent);
    const CGDatabase database(*codes.value);
    const std::vector<std::string> fields{"_number"};
    MapObject house(*codes.value->GetCodeByName("GESBUD"));
    SetAttrValue(database, house, "_number", "7");
    // This document lives for one statement. The next one is new, so the value 7 can reach it only
    // through what was stored outside both.
    CTesseraDoc(script.Questions()).DefaultValues().StoreFrom(database, house, fields);

    MapObject next(*house.code);
    CTesseraDoc(script.Questions()).DefaultValues().ApplyTo(database, next, fields);
    EXPECT_EQ(next.ValueOf("_number"), "7");
}

TEST(AutoSave, NeverTakesTheCopyOfARunningProgram)
{
    const QTemporaryDir folder;
    const fs::path job = qv::PathFromQt(folder.path()) / "robota.pqf";
    std::vector<fs::path> copies; // all names are taken, the oldest one first
    for (const std::string_view extension : qv::AutoSaveExtensions()) {
        copies.push_back(fs::path(job).replace_extension(extension));
        ASSERT_FALSE(qv::WriteWholeFile(copies.back(), "x").IsError());
        // The dates grow by one hour with each name, so copies[0] is the oldest whatever the real
        // clock says.
        fs::last_write_time(copies.back(), fs::file_time_type() + std::chrono::hours(copies.size()));
    }
    // The result is kept in a variable because the name is held while it lives. The second call
    // must therefore pass over copies[0] and take the next oldest.
    const auto oldest = qv::TakeCopyName(job);
    EXPECT_EQ(oldest.value.file, copies[0]);
    EXPECT_EQ(qv::TakeCopyName(job).value.file, copies[1]);
}

TEST(AutoSave, OffersTheNewestCopyWhateverItsName)
{
    const QTemporaryDir folder;
    const std::filesystem::path job = qv::PathFromQt(folder.filePath(QStringLiteral("praca.pqf")));
    qv::test::Script script;
    const CTesseraDoc document(script.Questions());
    // The newest time, 3, stands in the middle, so neither the first name nor the file written
    // last can win by chance. The time in the note decides.
    for (const auto& [ending, minute] : {std::pair(".az$", 1), {".az1", 3}, {".az2", 2}}) {
        const fs::path copy = fs::path(job).replace_extension(ending);
        const std::string note = qv::CopyOrigin{.job = job, .time = minute}.ToNote();
        const auto pack = qv::PrepareJobFile(document.Database(), copy, [&] { return note; });
        ASSERT_FALSE(qv::WriteWholeFile(copy, pack().value).IsError());
    }
    const auto left = qv::FindLeftCopy(job, job);
    ASSERT_TRUE(left);
    EXPECT_EQ(left->file.extension(), ".az1");
}
