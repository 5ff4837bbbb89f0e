// Two surveyors work on copies of one job, and one of them erases for good what both have.
#include "core/database/erasedobjects.h"
#include "jobfixture.h"
#include "qvcommon/text/codepage.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

// Sets up one job with a manhole, an address point and a sewer, and lets it play both surveyors.
// Tests write it out as the colleague's file, before or after erasing objects, then read the file
// back through Import and look at what came, what was asked and what the log names.
class ErasedElsewhere : public JobTest
{
protected:
    // Answers each question by comesBack. The questions pile up in asked, so a test that checks
    // them over several imports has to clear it, while told holds just the latest message.
    struct Host : qv::SilentHost
    {
        qv::Answer Ask(std::string_view question, qv::Choices, qv::Answer) override
        {
            asked += question;
            return comesBack ? qv::Answer::Yes : qv::Answer::No;
        }
        void ShowMessage(const CQvError& message) override { told = message.GetMessage(); }
        bool comesBack = false;
        std::string asked, told;
    };

    // Made here: the centre has never seen them.
    ErasedElsewhere()
    {
        codes->ResetCodeRights(true);
        MapObject manhole(*codes->GetCodeByName("GUPKST"), {5700000, 6500000});
        Set(manhole, "_identifier", "PL.S");
        database.AddObject(std::move(manhole));
        MapObject address(*codes->GetCodeByName("GEPADR"), {5700050, 6500000});
        Set(address, "_identifier", "PL.A");
        database.AddObject(std::move(address));
        MapObject sewer = Shape("GULKSP", {Find(database, "PL.S")->handle, AddCorner(5700020, 6500000)});
        Set(sewer, "_identifier", "PL.L");
        database.AddObject(std::move(sewer));
    }

    static const MapObject* Find(const CGDatabase& job, const char* identifier)
    {
        return job.FindByIdentifier(identifier);
    }
    // The identifiers must be in the job, as the found object is used at once. A failed assertion
    // leaves this helper alone, and the calling test goes on.
    void Erase(std::initializer_list<const char*> identifiers)
    {
        for (const char* identifier : identifiers)
            ASSERT_FALSE(database.EraseObject(Find(database, identifier)->handle).IsError()) << identifier;
    }
    // Gives back the text of the import log, or an empty string when the report names no log file.
    // The checks are EXPECT ones because ASSERT needs a function that returns nothing.
    std::string Import(CGDatabase& job, const std::filesystem::path& path)
    {
        const auto report = qv::ImportFile(job, path, user);
        EXPECT_FALSE(report.IsError()) << report.error.GetMessage();
        std::string log;
        if (!report.value.log.empty()) {
            EXPECT_FALSE(qv::ReadWholeFile(report.value.log, log).IsError());
        }
        return log;
    }

    Host user;
};

} // namespace

TEST_F(ErasedElsewhere, ComesBackOnlyIfTheSurveyorWantsItSo)
{
    const std::vector<std::string> files = {"colleague.pqv", "colleague.stq", "colleague.wsd"};
    for (const std::string& file : files)
        ASSERT_FALSE(qv::SaveJobFile(database, folder / file, {}, host).IsError());
    // The sewer goes before the manhole it starts at. The files were written earlier, so they
    // still hold all three objects.
    Erase({"PL.L", "PL.S", "PL.A"});
    for (const char* saved : {"job.pqf", "job.pqv"})
        for (const std::string& file : files)
            for (const bool comesBack : {false, true}) {
                SCOPED_TRACE(file + " into " + saved);
                // Saved afresh and opened as a separate job in each of the twelve rounds, so
                // objects brought back in one are absent again in the next.
                ASSERT_FALSE(qv::SaveJobFile(database, folder / saved, {}, host).IsError());
                const qv::OpenedJob opened = Open(folder / saved); // he knows it the next day, too
                ASSERT_TRUE(opened.database);
                opened.codeRegister->ResetCodeRights(true);
                user.comesBack = comesBack;
                user.asked.clear();
                const std::string log = Import(*opened.database, folder / file);
                EXPECT_THAT(user.asked, HasSubstr("usunięto na stałe"_pl));
                for (const char* identifier : {"PL.L", "PL.S", "PL.A"}) {
                    EXPECT_EQ(Find(*opened.database, identifier) != nullptr, comesBack) << identifier;
                    EXPECT_THAT(log, HasSubstr(identifier));
                }
            }
}

TEST_F(ErasedElsewhere, ManyAndLongNamesAreNoObstacleToSaving)
{
    constexpr int count = 100;
    // Runs to count inclusive, so 101 points are erased: PL.A0 to PL.A99 and one named by 300
    // letters.
    for (int i = 0; i <= count; ++i) {
        MapObject point(*codes->GetCodeByName("GEPADR"), {5700100.0 + i, 6500000});
        Set(point, "_identifier", i < count ? "PL.A" + std::to_string(i) : std::string(300, 'x'));
        ASSERT_FALSE(database.EraseObject(database.AddObject(std::move(point))).IsError());
    }
    for (const char* file : {"job.pqf", "job.pqv"}) {
        ASSERT_FALSE(qv::SaveJobFile(database, folder / file, {}, host).IsError()) << file;
        const qv::OpenedJob opened = Open(folder / file);
        ASSERT_TRUE(opened.complete) << file;
        // Asks for 100 out of 101, so one record may be missing.
        EXPECT_GE(qv::CollectErased(*opened.database).size(), std::size_t(count)) << file;
    }
}

TEST_F(ErasedElsewhere, APointUnderALineOfTheFileComesAllTheSame)
{
    ASSERT_FALSE(qv::SaveJobFile(database, folder / "colleague.pqv", {}, host).IsError());
    const OBJHANDLE manhole = Find(database, "PL.S")->handle;
    // PL.L still starts at the manhole here, so the point is released before it is erased from
    // under the line.
    database.ReleasePoint(manhole);
    Erase({"PL.S"});
    MapObject longer = *Find(database, "PL.L");
    Set(longer, "_modification_date", "2020-01-01"); // the colleague's version is newer
    ASSERT_FALSE(database.CommitObjectChange(std::move(longer), ChangeDate::AsGiven).IsError());
    // comesBack is still false, so a question would get No; the point has to come nevertheless,
    // since the newer line needs it.
    Import(database, folder / "colleague.pqv");
    ASSERT_TRUE(Find(database, "PL.S"));
    // Looked up anew, as the returned manhole need not have the index of the erased one.
    EXPECT_EQ(Find(database, "PL.L")->Parts().visible.front().point, Find(database, "PL.S")->handle.Index());
}

TEST_F(ErasedElsewhere, WhatTheOtherOneErasedStaysAndIsNamed)
{
    for (const char* file : {"colleague.pqv", "colleague.stq"}) {
        {
            // Left without a commit, so the erasure gets into the file and is then undone: PL.A is
            // in the job again when the import starts.
            const CGDatabase::Transaction ofColleague(database);
            Erase({"PL.A"});
            ASSERT_FALSE(qv::SaveJobFile(database, folder / file, {}, host).IsError());
        }
        EXPECT_THAT(Import(database, folder / file), HasSubstr("(PL.A)")) << file;
        EXPECT_THAT(user.told, HasSubstr("pozostały w tej robocie"_pl)) << file;
        EXPECT_TRUE(Find(database, "PL.A")) << file;
        // The centre hears of what it has, and of nothing else.
        ASSERT_FALSE(qv::SaveJobFile(database, folder / file, {.isForCentre = true}, host).IsError());
    }
}
