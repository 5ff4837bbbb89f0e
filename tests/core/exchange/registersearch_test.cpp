#include "core/exchange/registersearch.h"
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
    for (const auto& place : {folder / "Kody", other})
        std::ofstream(place / "QvOrvex.ini") << "[TABLICE]\n";
    const std::filesystem::path installed = qv::DataFolder() / "System_cfg/Demo/QvOrvex.ini";

    const struct
    {
        std::string named;
        int office;
        bool asks;
        std::filesystem::path found;
    } cases[] = {
        {qv::TextFromPath(installed), 1, false, installed},
        {qv::TextFromPath(installed), 0, true, installed},
        {qv::TextFromPath(folder / "Kody/QvOrvex.ini"), 1, false, folder / "Kody/QvOrvex.ini"},
        {qv::TextFromPath(other / "QvOrvex.ini"), 1, true, other / "QvOrvex.ini"},
        {qv::TextFromPath(folder / "Kody/../.." / other.filename() / "QvOrvex.ini"), 1, true, other / "QvOrvex.ini"},
        {"/" + qv::TextFromPath(other / "QvOrvex.ini"), 1, true, {}},
        {"\\\\serwer\\kody\\QvOrvex.ini", 1, true, {}},
        {"/dev/null", 1, true, {}},
        // Of a job that was copied from beside the program, or made on another computer.
        {"../System_cfg/Demo/QvOrvex.ini", 1, false, installed},
        {"C:\\PLANORIS\\System_cfg\\Demo\\QvOrvex.ini", 1, false, installed},
        {"Demo/../QvOrvex.ini", 1, true, {}},
        {"", 1, true, {}},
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
        EXPECT_EQ(wish->registerFile.empty(), found.empty());
        EXPECT_TRUE(found.empty() || std::filesystem::equivalent(wish->registerFile, found));
    }
    EXPECT_EQ(qv::RegisterAsNamed(installed, folder / "job.pqf"), "../System_cfg/Demo/QvOrvex.ini");
    EXPECT_EQ(qv::RegisterAsNamed(other / "QvOrvex.ini", folder / "job.pqf"), qv::TextFromPath(other / "QvOrvex.ini"));
}
