// The centre's changes reach the job's folder whole, whatever the centre, the disk and the user do meanwhile.
#include "core/centre/mapupdate.h"
#include "qvcommon/files/qvzip.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QTemporaryDir>

#include <deque>
#include <gmock/gmock.h>

using qv::CentreCode;
using testing::ElementsAre;
using Kind = qv::MapUpdateOutcome::Kind;

namespace {

// Answers from a script, one event later.
class ScriptedCentre : public qv::CentreService
{
public:
    // The lambda holds only this, so the code and the state are read when the answer goes out; a
    // test can change both between two runs.
    void AskState(const qv::JobAtCentre&, std::function<void(const qv::StateAnswer&)> answered) override
    {
        Later("state", [this, answered] { answered({{stateCode, ""}, state}); });
    }
    void RequestChanges(const qv::JobAtCentre&, const qv::ChangesWish&,
                        std::function<void(const qv::TaskAnswer&)> answered) override
    {
        // The same reason goes out with any requestCode, zero included. The task name comes back
        // in the question that FetchChanges notes.
        Later("changes", [this, answered] { answered({{requestCode, "Brak miejsca"}, "zadanie 7", "2026-12-01"}); });
    }
    void FetchChanges(const qv::JobAtCentre&, const std::string& task, const std::filesystem::path& file,
                      std::function<void(const qv::FileAnswer&)> answered) override
    {
        // Each answer uses up one code, and front() on an empty deque is undefined, so a test must
        // queue as many codes as it expects fetches.
        Later("file " + task, [this, file, answered] {
            const int code = fetchCodes.front();
            fetchCodes.pop_front();
            if (code == CentreCode::Done)
                std::filesystem::copy_file(archive, file, std::filesystem::copy_options::overwrite_existing);
            answered({{code, ""}, "2026-12-01 08:00:00"});
        });
    }
    // Dropping the one shared pointer makes the weak pointers of the waiting answers expire, so
    // they are not given; questions asked afterwards hold the new one.
    void Cancel() override { alive = std::make_shared<int>(); }

    // The question is noted at once, even if its answer is cancelled later. The answer waits for
    // the event loop, so no callback runs inside the call that asked.
    void Later(std::string question, std::function<void()> answer)
    {
        asked.push_back(std::move(question));
        QTimer::singleShot(0, [still = std::weak_ptr(alive), answer] {
            if (still.lock())
                answer();
        });
    }

    int stateCode = 0, requestCode = 0;
    qv::CentreState state{1, 7};
    std::deque<int> fetchCodes;
    std::filesystem::path archive;
    std::vector<std::string> asked;
    std::shared_ptr<int> alive = std::make_shared<int>();
};

class Update : public testing::Test
{
protected:
    Update() : folder(temporary.path().toStdString()) { job.file = folder / "Robota.pqf"; }

    // Puts two entries with the same content into the archive, with opis.txt first, so the update
    // file can't be found by taking the first entry. A failed ASSERT leaves only this helper and
    // the test runs on.
    void Pack(const std::string& name, const std::string& text = "[NAGŁÓWEK]")
    {
        ASSERT_FALSE(qv::WriteWholeFile(folder / "source", text).IsError());
        centre.archive = folder / "sent.zip";
        CQvZip zip;
        ASSERT_FALSE(zip.Create(centre.archive).IsError());
        ASSERT_FALSE(zip.AddFile("opis.txt", folder / "source").IsError());
        ASSERT_FALSE(zip.AddFile(name, folder / "source").IsError());
        ASSERT_FALSE(zip.Close().IsError());
    }
    // Makes a new MapUpdate for each call, so what a later run knows of an earlier one comes from
    // the folder, the job or the centre. Both waits are 1 ms, to let the repeated questions pass
    // quickly.
    qv::MapUpdateOutcome Run(qv::MapUpdate::Way way = qv::MapUpdate::Way::Whole)
    {
        std::optional<qv::MapUpdateOutcome> outcome;
        qv::MapUpdate update(centre, job, way,
                             {.stateKnown = [this](const qv::StateAnswer& answer) { known = answer.state; },
                              .ended = [&](const qv::MapUpdateOutcome& one) { outcome = one; }},
                             {std::chrono::milliseconds(1), std::chrono::milliseconds(1)});
        update.Start();
        QElapsedTimer time;
        time.start();
        // The timers fire only while events are processed here. After 5 seconds without an outcome
        // the test fails and gets a default one, instead of hanging.
        while (!outcome && time.elapsed() < 5000)
            QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
        EXPECT_TRUE(outcome);
        return outcome.value_or(qv::MapUpdateOutcome());
    }
    bool HasToken() const { return std::filesystem::exists(folder / "Robota.pqf.token"); }

    // QCoreApplication keeps a reference to the count and the pointer to the arguments, so they
    // are members declared before it and outlive it.
    int count = 1;
    char name[5] = "test";
    char* arguments[1] = {name};
    QCoreApplication application{count, arguments};
    QTemporaryDir temporary;
    std::filesystem::path folder;
    ScriptedCentre centre;
    qv::MapUpdateJob job;
    std::optional<qv::CentreState> known;
};

} // namespace

TEST_F(Update, WaitsForTheChangesAndUnpacksThem)
{
    // The folders in the entry's name must not count: the file is expected in the job's own
    // folder, and its extension in capitals is accepted and kept.
    Pack("../../Zmiany.PQV");
    centre.fetchCodes = {CentreCode::NotReady, CentreCode::NotReady, CentreCode::Done};
    const auto outcome = Run();
    EXPECT_EQ(outcome.kind, Kind::Delivered) << outcome.error.GetMessage();
    EXPECT_EQ(outcome.changes, folder / "Zmiany.PQV");
    EXPECT_EQ(outcome.date, "2026-12-01 08:00:00");
    EXPECT_EQ(known, (qv::CentreState{1, 7}));
    EXPECT_FALSE(HasToken());
    // Only the fetch is repeated after NotReady; the two refusals and the final Done make three of
    // them for one request.
    EXPECT_THAT(centre.asked, ElementsAre("state", "changes", "file zadanie 7", "file zadanie 7", "file zadanie 7"));

    centre.fetchCodes = {CentreCode::Done};
    EXPECT_EQ(Run().changes, folder / "Zmiany (2).PQV"); // never over a file of the surveyor's
}

// They would pile up beside the job.
TEST_F(Update, ReplacesTheLastOneOfItsJob)
{
    // Compared with NumerKERG in the file that is there. Only the first case has both this number
    // and AktualizacjaRóżnicowa=1, so only there is the name used again.
    job.centre.number = "GK.1.2026";
    const struct
    {
        std::string there; // says the file that has the name already
        const char* name;
    } cases[] = {{"AktualizacjaRóżnicowa=1\nNumerKERG=GK.1.2026"_pl, "Zmiany.pqv"},
                 {"AktualizacjaRóżnicowa=1\nNumerKERG=GK.2.2026"_pl, "Zmiany (2).pqv"},
                 {"AktualizacjaRóżnicowa=0\nNumerKERG=GK.1.2026"_pl, "Zmiany (2).pqv"}};
    for (const auto& one : cases) {
        ASSERT_FALSE(qv::WriteWholeFile(folder / "Zmiany.pqv",
                                        "[OPCJE]\nWersjaFormatu=1.00\nSystem=PLANORIS V\nUkład=1992\n"_pl + one.there +
                                            "\n[OBIEKTY]\n")
                         .IsError());
        Pack("Zmiany.pqv", "new");
        centre.fetchCodes = {CentreCode::Done};
        const auto changes = Run().changes;
        EXPECT_EQ(changes, folder / one.name) << one.there;
        std::string text;
        EXPECT_FALSE(qv::ReadWholeFile(changes, text).IsError());
        // In the first case the name alone would also fit an old file left untouched; the content
        // shows that it was replaced.
        EXPECT_EQ(text, "new");
        // Otherwise the third case would find "Zmiany (2).pqv" taken by the second.
        std::filesystem::remove(changes);
    }
}

TEST_F(Update, KeepsItsRequestUntilTheCentreHasAnsweredIt)
{
    // The code that leaves the token must stay last: the run after the loop takes up that request,
    // and a case after it would not start afresh.
    const struct
    {
        int code;
        Kind kind;
        bool staysPending;
    } cases[] = {{CentreCode::NoChanges, Kind::Current, false},
                 {CentreCode::TimeLimit, Kind::Failed, false},
                 {CentreCode::Failed, Kind::Failed, false},
                 {1007, Kind::Failed, true}}; // the line was cut
    for (const auto& one : cases) {
        centre.fetchCodes = {one.code};
        EXPECT_EQ(Run().kind, one.kind) << one.code;
        EXPECT_EQ(HasToken(), one.staysPending) << one.code;
    }
    centre.asked.clear();
    Pack("Zmiany.pqv");
    centre.fetchCodes = {CentreCode::Done};
    EXPECT_EQ(Run(qv::MapUpdate::Way::WithoutState).kind, Kind::Delivered);
    EXPECT_THAT(centre.asked, ElementsAre("file zadanie 7")); // the earlier request
}

TEST_F(Update, TakesNothingButAnUpdateFileOfSoundSize)
{
    // In turn a wrong extension, a device name of Windows, nothing before the extension, and 304
    // characters, more than common file systems allow in a name.
    for (const std::string& name :
         {std::string("zmiany.txt"), std::string("con.pqv"), std::string("dir/.pqv"), std::string(300, 'a') + ".pqv"}) {
        Pack(name);
        centre.fetchCodes = {CentreCode::Done};
        const auto outcome = Run();
        EXPECT_EQ(outcome.kind, Kind::Failed) << name;
        EXPECT_FALSE(HasToken()) << name; // the same archive would come again
    }
    // 8 MiB of one character pack into a tiny archive, so the size has to be judged by the
    // unpacked content.
    Pack("bomba.pqv", std::string(std::size_t(8) << 20, '0'));
    centre.fetchCodes = {CentreCode::Done};
    EXPECT_EQ(Run().kind, Kind::Failed);
    EXPECT_FALSE(std::filesystem::exists(folder / "bomba.pqv"));
    EXPECT_FALSE(HasToken());
}

TEST_F(Update, RefusesStatesInWhichTheCentreKeepsTheJob)
{
    // No fetch code is queued in this test, so none of its runs may get as far as FetchChanges.
    for (const int state : {0, 3, 6, 8}) {
        centre.state.state = state;
        EXPECT_EQ(Run().kind, Kind::Failed) << state;
    }
    // The state is still 8 from the loop, yet asking for the state alone is no failure.
    EXPECT_EQ(Run(qv::MapUpdate::Way::StateOnly).kind, Kind::StateOnly);
    centre.requestCode = CentreCode::Failed;
    // Back to a state that lets the run reach the request, which is now the step that fails.
    centre.state.state = 7;
    EXPECT_THAT(Run().error.GetMessage(), testing::EndsWith("Brak miejsca")); // the centre's own reason
    centre.stateCode = 12;
    // The literal is split because a hex escape takes in all hex digits that follow, and the d
    // would become part of it.
    EXPECT_EQ(Run(qv::MapUpdate::Way::StateOnly).error.GetMessage(), "B\xB3\xB9"
                                                                     "d pobierania stanu i etapu KERGu z ODGiK (12).");
}
