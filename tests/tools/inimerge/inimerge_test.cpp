#include "../../qvcommon/files/scratch.h"
#include "inimerge.h"
#include "qvcommon/text/codepage.h"

using inimerge::ExitCode;

namespace {

constexpr std::string_view own =
    "[Mine]\na=1\n[Both]\nKept=yes\nShared=old\nno sign\nafter=1\n[Last]\nx=1\n[both]\nsecond=1";
constexpr std::string_view model = "; model\n[New]\nn=1\ngone=\n[BOTH]\nSHARED=new\nempty=\nadded=2\n[Last]\nx=2\n";

std::string Merged(std::string_view options)
{
    const auto chosen = inimerge::ReadOptions(options);
    return chosen ? inimerge::Merge(qv::IniText(std::string(own)), qv::IniText(std::string(model)), *chosen) : "";
}

class IniMergeProgram : public ScratchTest
{
};

} // namespace

TEST(IniMerge, KeepsWhatIsTheUsers)
{
    EXPECT_EQ(Merged("/k"), "; model\n[Mine]\na=1\n[New]\nn=1\ngone=\n[Both]\nKept=yes\nSHARED=new\nno sign\nafter=1\n"
                            "empty=\nadded=2\n[both]\nsecond=1\n\n[Last]\nx=2\n");
    EXPECT_EQ(Merged("/U"), "; model\n[Mine]\na=1\n[New]\nn=1\n[Both]\nKept=yes\nSHARED=new\nno sign\nafter=1\n"
                            "added=2\n[both]\nsecond=1\n\n[Last]\nx=2\n");
    EXPECT_EQ(Merged("; text\n/a\n/s\n[last]\n"),
              "; model\n[Mine]\na=1\n[New]\nn=1\ngone=\n[Both]\nKept=yes\nShared=old\nno sign\nafter=1\n"
              "[both]\nsecond=1\n\n[Last]\nx=2\n");
    EXPECT_EQ(Merged("[Last]\n/a"), "") << "a section without a switch before it";
    EXPECT_EQ(Merged("/x"), "");
}

TEST_F(IniMergeProgram, ToldByItsExitCode)
{
    Put("model.ini", "[A]\r\nkey=\xB3\r\n");
    const auto run = [&](const char* file, const char* from, const char* options) {
        return inimerge::Run({Path(file), Path(from), options}).code;
    };
    EXPECT_EQ(run("new.ini", "model.ini", "/k"), ExitCode::Merged);
    EXPECT_EQ(ContentOf(Path("new.ini")), "[A]\r\nkey=\xB3\r\n");
    EXPECT_EQ(run("new.ini", "missing.ini", "/k"), ExitCode::NotRead);
    EXPECT_EQ(run("new.ini", "model.ini", "missing.opt"), ExitCode::WrongArguments);
    EXPECT_EQ(inimerge::Run({}).code, ExitCode::WrongArguments);
    std::filesystem::create_directory(Path("folder.ini"));
    EXPECT_EQ(run("folder.ini", "model.ini", "/k"), ExitCode::NotRead);
    EXPECT_EQ(run("nowhere/own.ini", "model.ini", "/k"), ExitCode::NotWritten);
}

// Code sets and lists of centres: each GRUPA has the KOD lines behind it.
TEST_F(IniMergeProgram, LeavesSectionsOfGroupsWhole)
{
    const std::string groups = "[T]\nGRUPA=A\nKOD=1\nKOD=2\nGRUPA=B\nKOD=3\n[U]\nx=1\n",
                      before = "[t]\nGRUPA=A\nKOD=1\n";
    Put("model.ini", groups);
    Put("some.opt", "/k\n/s\n[T]\n");
    for (const auto& [option, code] : {std::pair("/k", ExitCode::HasGroups),
                                       {"/u", ExitCode::HasGroups},
                                       {"/s", ExitCode::Merged},
                                       {"/a", ExitCode::Merged},
                                       {"some.opt", ExitCode::Merged}}) {
        SCOPED_TRACE(option);
        Put("own.ini", before);
        const auto outcome =
            inimerge::Run({Path("own.ini"), Path("model.ini"), option[0] == '/' ? option : Path(option)});
        EXPECT_EQ(outcome.code, code);
        EXPECT_EQ(ContentOf(Path("own.ini")) == before, code == ExitCode::HasGroups);
        EXPECT_EQ(outcome.message.find("[T]") != std::string::npos, code == ExitCode::HasGroups);
    }
    Put("model.ini", "[T]\nKOD=5\nKOD=6\nGRUPA=A\n");
    EXPECT_EQ(inimerge::Run({Path("own.ini"), Path("model.ini"), "/k"}).code, ExitCode::Merged) << "only repeated";
    Put("model.ini", groups);
    EXPECT_EQ(inimerge::Run({Path("new.ini"), Path("model.ini"), "/k"}).code, ExitCode::Merged) << "nothing to tear";
}
