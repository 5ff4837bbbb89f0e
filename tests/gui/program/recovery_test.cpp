// A program that ended by accident left a copy of unsaved work. Whatever happened since, nobody may lose by opening the
// job again and answering with Enter.
#include "../shell/ownjob.h"
#include "gui/program/tesseraapp.h"
#include "qvcommon/files/safefile.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/kit/program.h"

#include <QTest>
#include <QTimer>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
namespace fs = std::filesystem;

namespace {

// Each case first makes a program lose unsaved work, leaving a copy beside the job, then changes
// something on disk and opens a file in a new program. A hook answers each question with its
// default button, as Enter would, and records that button. The test compares the recorded buttons,
// the path the document ends up with and whether the lost removal is back. Every program is a
// local object and has to be gone before the next opens the job.
class LeftBehind : public testing::Test, protected qv::test::OwnJob
{
protected:
    LeftBehind()
    {
        qv::Program().answerBoxes = [this](const QString&, const QvBoxOptions& options) {
            // With answers off, the empty button stands for a question that ended without a
            // choice.
            offered.push_back(options.defaultButton);
            return answers ? options.defaultButton : QvButton();
        };
    }
    ~LeftBehind() override { qv::Program().answerBoxes = {}; }

    static std::span<const OBJHANDLE> Parcels(CTesseraApp& program)
    {
        return program.Database().GetObjectsOfCode(*program.Document().Register().GetCodeByName("GESDZI"));
    }
    // Works for an hour, and is ended from outside.
    void LoseWork(const fs::path& path)
    {
        CTesseraApp program;
        program.OpenJob(path);
        // The first parcel is removed here and the last one in SaveOtherWork, so the two changes
        // can be told apart.
        lost = Parcels(program).front();
        ASSERT_FALSE(program.Database().RemoveObject(lost).IsError());
        // Writes the copy but not the job. The program then goes out of scope without saving.
        program.Document().SecureWork();
    }
    // A colleague, who gets what the file holds.
    void SaveOtherWork()
    {
        CTesseraApp program;
        ASSERT_FALSE(program.Document().OpenJob(job).IsError());
        ASSERT_FALSE(program.Database().RemoveObject(Parcels(program).back()).IsError());
        ASSERT_FALSE(program.Document().SaveJob(CTesseraDoc::Checks::No).IsError());
        // Moves the time of the job a minute ahead, so it is clearly later than the copy even
        // though the test takes only moments.
        fs::last_write_time(job, fs::last_write_time(job) + std::chrono::minutes(1));
    }
    static std::string Content(const fs::path& file)
    {
        std::string content;
        EXPECT_FALSE(qv::ReadWholeFile(file, content).IsError()) << file;
        return content;
    }

    const fs::path jobs = job.parent_path();
    const fs::path copy = jobs / "Praca.az$";
    OBJHANDLE lost;
    bool answers = true; // with Enter
    std::vector<QvButton> offered;
};

} // namespace

TEST_F(LeftBehind, EnterLosesNothingWhateverHappenedSince)
{
    // An empty savedTo means that the document must have no path, so saving cannot overwrite a
    // file unasked.
    struct Case
    {
        const char* name;
        std::function<void()> since;
        fs::path opened;
        std::vector<QvButton> offered;
        bool hasLostWork;
        fs::path savedTo; // by Ctrl+S
    };
    const fs::path exported = jobs / "Praca.pqv", renamed = jobs / "Praca 2.pqf";
    const std::vector<Case> cases = {
        {"nothing", [] {}, job, {QvButton::Yes}, true, job},
        {"he renamed the job", [&] { fs::rename(job, renamed); }, renamed, {QvButton::Yes}, true, renamed},
        {"he opens the copy itself", [] {}, copy, {}, true, {}},
        {"the end of the copy is lost",
         [this] { fs::resize_file(copy, fs::file_size(copy) - 100); },
         job,
         {QvButton::Yes, QvButton::Yes, QvButton::Ok},
         true,
         {}},
        {"he opens the export", [] {}, exported, {}, false, exported},
        {"a colleague saved the job", [this] { SaveOtherWork(); }, job, {QvButton::No}, false, job},
        {"it was saved, and a power cut brought the copy back",
         [this] {
             // Saving may remove the copy, so its content and time are kept and put back
             // afterwards. It is then older than the job, and No must be offered.
             const std::string old = Content(copy);
             const auto time = fs::last_write_time(copy);
             SaveOtherWork();
             fs::remove(copy);
             ASSERT_FALSE(qv::WriteWholeFile(copy, old).IsError());
             fs::last_write_time(copy, time);
         },
         job,
         {QvButton::No},
         false,
         job},
        {"the session ended at the question",
         [this] {
             answers = false;
             // The temporary program is destroyed at the end of this statement, with its question
             // unanswered. The copy has to survive that and be offered again.
             CTesseraApp().OpenJob(job);
             answers = true;
             offered.clear();
         },
         job,
         {QvButton::Yes},
         true,
         job},
    };
    const std::string original = Content(job);
    {
        CTesseraApp program;
        ASSERT_FALSE(program.Document().OpenJob(job).IsError());
        // Exported once from the untouched job, so it never holds the lost work.
        ASSERT_FALSE(qv::SaveJobFile(program.Database(), exported, {}, *program.MakeHost({})).IsError());
    }
    QTimer closer; // of the log that tells what is missing
    QObject::connect(&closer, &QTimer::timeout, [] {
        if (QWidget* log = QApplication::activeModalWidget())
            log->close();
    });
    closer.start(50);
    for (const Case& one : cases) {
        SCOPED_TRACE(one.name);
        // Each case starts from the same job and without a copy; otherwise the case before it
        // would decide the outcome.
        ASSERT_FALSE(qv::WriteWholeFile(job, original).IsError());
        fs::remove(copy);
        LoseWork(job);
        ASSERT_TRUE(fs::exists(copy));
        one.since();
        offered.clear();

        CTesseraApp program;
        program.OpenJob(one.opened);
        EXPECT_EQ(offered, one.offered);
        EXPECT_EQ(program.Document().GetPath(), one.savedTo);
        const MapObject* parcel = program.Database().GetLiveObject(lost);
        ASSERT_TRUE(parcel);
        // The lost work was a removal. A removed parcel can still be found but is not active, so
        // being inactive means that the work was recovered.
        EXPECT_EQ(!parcel->active, one.hasLostWork);
    }
}
