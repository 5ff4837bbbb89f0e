/*
 * Leads FindRegister() through the names that a data file may give its register and checks which
 * file it settles on, which office comes with it and whether the user is asked first. The
 * callbacks play the user: one hands the proposal back as it came, one gives up and one takes the
 * other register. The two temporary folders are the job's own place and a foreign one, beside the
 * installed set. The later steps build on the earlier ones, as the register beside the job is
 * first copied there, then overwritten, and at last named by RegisterAsNamed().
 */
#include "core/exchange/registersearch.h"
#include "core/register/offices.h"
#include "qvcommon/files/paths.h"

#include <QTemporaryDir>

#include <fstream>
#include <gtest/gtest.h>

// A data file must not bring the program to use any register it likes.
TEST(RegisterSearch, ShowsTheUserWhatAFileNamesFromElsewhere)
{
    const QTemporaryDir jobs, elsewhere;
    const std::filesystem::path folder = qv::PathFromQt(jobs.path()), other = qv::PathFromQt(elsewhere.path());
    std::filesystem::create_directory(folder / "Kody");
    // These registers hold a single line, so they differ from the installed one in content as well
    // as in place.
    for (const auto& place : {folder / "Kody", other})
        std::ofstream(place / "QvOrvex.ini") << "[TABLICE]\n";
    const std::filesystem::path installed = qv::DataFolder() / "System_cfg/Demo/QvOrvex.ini";
    std::filesystem::create_directory(other / "Demo");
    std::filesystem::copy(installed, other / "Demo");

    // The office with index 1 has its name in the list. The other name is not there, and the wish
    // then bears the index 0 but keeps the name.
    const std::string listed = qv::GetOffice(1).name, unlisted = "Powiat spoza listy";
    const struct
    {
        std::string named;
        std::string office;
        bool asks;
        std::filesystem::path found;
    } cases[] = {
        {qv::TextFromPath(installed), listed, false, installed},
        {qv::TextFromPath(installed), "", true, installed},
        {qv::TextFromPath(installed), unlisted, false, installed},
        {qv::TextFromPath(other / "QvOrvex.ini"), unlisted, true, other / "QvOrvex.ini"},
        {qv::TextFromPath(folder / "Kody/QvOrvex.ini"), listed, false, folder / "Kody/QvOrvex.ini"},
        {qv::TextFromPath(other / "QvOrvex.ini"), listed, true, other / "QvOrvex.ini"},
        {qv::TextFromPath(folder / "Kody/../.." / other.filename() / "QvOrvex.ini"), listed, true,
         other / "QvOrvex.ini"},
        {"/" + qv::TextFromPath(other / "QvOrvex.ini"), listed, true, {}},
        {"\\\\serwer\\kody\\QvOrvex.ini", listed, true, {}},
        {"/dev/null", listed, true, {}},
        // Of a job that was copied from beside the program, or made on another computer.
        {"../System_cfg/Demo/QvOrvex.ini", listed, false, installed},
        {"C:\\PLANORIS\\System_cfg\\Demo\\QvOrvex.ini", listed, false, installed},
        // Of an installation before this one.
        {qv::TextFromPath(other / "Demo/QvOrvex.ini"), listed, false, installed},
        {"Demo/../QvOrvex.ini", listed, true, {}},
        {"", listed, true, {}},
    };
    for (const auto& [named, office, asks, found] : cases) {
        SCOPED_TRACE(named);
        bool asked = false;
        const auto wish = qv::FindRegister(folder / "job.pqf", named, office, [&](const qv::CodeSetWish& known) {
            asked = true;
            return known;
        });
        ASSERT_TRUE(wish);
        EXPECT_EQ(asked, asks);
        EXPECT_EQ(wish->officeIndex, office == listed ? 1 : 0);
        EXPECT_EQ(wish->officeName, office);
        EXPECT_EQ(wish->registerFile.empty(), found.empty());
        // Compares the files themselves and not their paths, as "Kody/../.." spells the same place
        // differently. The test for an empty path must come first, since equivalent() throws when
        // a file is not there.
        EXPECT_TRUE(found.empty() || std::filesystem::equivalent(wish->registerFile, found));
    }
    // Whoever has to choose another set learns which one is missing.
    const std::pair<std::optional<std::string_view>, std::optional<std::string>> missing[] = {
        {"../System_cfg/Lipowo/QvOrvex.ini", "Lipowo"},
        {"C:\\Kody\\Lipowo\\QvOrvex.ini", "Lipowo"},
        {"", ""},
        {{}, {}}};
    for (const auto& [named, set] : missing)
        qv::FindRegister(folder / "job.pqf", named, listed, [&](const qv::CodeSetWish& known) {
            // The set is the folder that holds the register, with slashes of either kind. An empty
            // name gives an empty set, and no name at all gives none.
            EXPECT_EQ(known.missingSet, set);
            return std::nullopt;
        });
    // Somebody put a set beside the job that was saved with another one.
    std::filesystem::copy_file(installed, folder / "QvOrvex.ini");
    for (const bool isOther : {false, true}) {
        bool asked = false;
        const auto wish =
            qv::FindRegister(folder / "job.pqf", "../System_cfg/Demo/QvOrvex.ini", listed, [&](qv::CodeSetWish known) {
                asked = true;
                known.registerFile = known.otherRegister;
                return known;
            });
        EXPECT_EQ(asked, isOther);
        EXPECT_TRUE(std::filesystem::equivalent(wish->registerFile, isOther ? installed : folder / "QvOrvex.ini"));
        // In the first round the register beside the job equals the installed one and is used
        // without a question. This line makes it differ, so the second round has to ask, and the
        // answer takes the installed one.
        std::ofstream(folder / "QvOrvex.ini") << "[TABLICE]\n";
    }
    EXPECT_EQ(qv::RegisterAsNamed(folder / "QvOrvex.ini", folder / "job.pqf"), "");
    EXPECT_EQ(qv::RegisterAsNamed(installed, folder / "job.pqf"), qv::TextFromPath(installed));
    // With a folder name of 250 characters just the set and the file name are kept. That is enough
    // to find an installed set again, as the cases with Demo show.
    EXPECT_EQ(qv::RegisterAsNamed(folder / std::string(250, 'x') / "Demo/QvOrvex.ini", folder / "job.pqf"),
              "Demo/QvOrvex.ini");
}
