/*
 * Checks how texts with Polish letters, backslashes or the wrong case become real paths, and how
 * environment settings move the data folder.
 */
#include "qvcommon/text/codepage.h"
#include "scratch.h"

namespace fs = std::filesystem;

class PathsTest : public ScratchTest
{
};

TEST_F(PathsTest, TextsBecomePathsAndReturn)
{
    const std::string text = "Żółw/łąka.tif"_pl;
    EXPECT_EQ(qv::PathFromText("Żółw\\łąka.tif"_pl), fs::path(u8"Żółw/łąka.tif"));
    EXPECT_EQ(qv::TextFromPath(qv::PathFromText(text)), text);
    // A letter that the text encoding lacks turns into a question mark, so such a name can't be
    // turned back.
    EXPECT_EQ(qv::TextFromPath(fs::path(u8"路.tif")), "?.tif");
}

TEST_F(PathsTest, FindsFilesWhateverTheirCase)
{
    fs::create_directories(Path("Mapy/Źródła"_pl));
    Put("Mapy/Źródła/Skan_1.TIF"_pl, "x");
    const fs::path file = Path("Mapy/Źródła/Skan_1.TIF"_pl);
    // Parts found on disk take the disk's spelling; a missing part stays as typed, so MAPY\new.tif
    // becomes Mapy/new.tif.
    const struct
    {
        const char* text;
        fs::path meant;
    } cases[] = {
        {"mapy\\ŹRÓDŁA\\skan_1.tif"_pl, file},   {"Mapy/Źródła/Skan_1.TIF"_pl, file},
        {"MAPY\\new.tif", Path("Mapy/new.tif")}, {"none\\New.tif", Path("none/New.tif")},
#ifndef _WIN32
        {"D:\\Roboty\\MAPY", Path("Mapy")},      {"\\\\server\\share\\mapy", Path("Mapy")},
#endif
    };
    for (const auto& [text, meant] : cases)
        EXPECT_EQ(qv::ResolvePath(text, folder_), meant) << text;
    // An absolute path doesn't need the base folder, but its case is still corrected.
    EXPECT_EQ(qv::ResolvePath(Path("mapy").string(), "/elsewhere"), Path("Mapy"));
}

TEST_F(PathsTest, TheDataFolderCanBeChosen)
{
    qputenv("QV_DATA_DIR", scratch_.path().toUtf8());
    EXPECT_EQ(qv::DataFolder(), folder_);
    qunsetenv("QV_DATA_DIR");
}
