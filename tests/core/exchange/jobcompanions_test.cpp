/*
 * Checks that what is kept beside a job file, the code visibility and the request file, follows
 * the job when it is saved. Hide writes the visibility for one file, and HiddenIn opens that file
 * to see what it gets. A save over another job must replace the old companions with those of
 * currentFile, or leave none.
 */
#include "core/exchange/jobcompanions.h"
#include "jobfixture.h"

namespace {

class JobCompanions : public JobTest
{
protected:
    // As the surveyor keeps it for one job.
    void Hide(const char* code, const std::filesystem::path& job)
    {
        codes->GetSettings(codes->GetCodeByName(code))->visible = false;
        ASSERT_FALSE(codes->SaveVisibilityConfig({}, job).IsError());
        // Put back, so that the next Hide saves its own code alone.
        codes->GetSettings(codes->GetCodeByName(code))->visible = true;
    }
    std::string HiddenIn(const std::filesystem::path& job)
    {
        const qv::OpenedJob opened = Open(job);
        std::string names;
        for (const char* code : {"GESDZI", "GESBUD"})
            if (opened.codeRegister && !opened.codeRegister->GetCodeByName(code)->settings.visible)
                names += code;
        return names;
    }
};

} // namespace

TEST_F(JobCompanions, GoAlongAndNothingIsLeftOfAJobThatWasReplaced)
{
    const std::filesystem::path job = folder / "job.pqf";
    const auto save = [&](const std::filesystem::path& target, const std::filesystem::path& from) {
        return qv::SaveJobFile(database, target, {.codeRegister = codes.get(), .currentFile = from}, host);
    };
    ASSERT_FALSE(save(job, {}).IsError());
    Hide("GESBUD", job);
    for (const char* name : {"other.pqf", "other.pqv"}) {
        const std::filesystem::path other = folder / name;
        ASSERT_FALSE(save(other, {}).IsError());
        Hide("GESDZI", other);
        // Gives the target a companion that the job saved over it does not have, so it must vanish
        // rather than be overwritten.
        ASSERT_FALSE(qv::WriteWholeFile(qv::RequestFileOf(other), "task of the other job").IsError());
        ASSERT_FALSE(save(other, job).IsError());
        EXPECT_EQ(HiddenIn(other), "GESBUD") << name;
        EXPECT_FALSE(std::filesystem::exists(qv::RequestFileOf(other)));
        ASSERT_FALSE(save(other, {}).IsError()); // by a job that has nothing yet
        EXPECT_EQ(HiddenIn(other), "") << name;
    }
    ASSERT_FALSE(save(job, job).IsError());
    // The same file spelled differently: a save onto itself must not clear the companions it is to
    // keep.
    ASSERT_FALSE(save(folder / "." / "job.pqf", job).IsError());
    EXPECT_EQ(HiddenIn(job), "GESBUD");
}
