/*
 * Checks that settings come back from their file with the value and the type they were stored
 * with. Values are set on an object, reach the disk through Save and are read again through
 * another object. The tests also keep the user's settings apart from those of the machine and make
 * a save fail on a full disk.
 */
#include "qvcommon/files/settings.h"
#include "qvcommon/text/codepage.h"
#include "scratch.h"

#include <array>

using qv::Settings;

class SettingsTest : public ScratchTest
{
};
class SettingsOnFullDisk : public FullDiskTest
{
};

TEST_F(SettingsTest, KeepValuesWithTheirType)
{
    // Zero bytes at both ends and a line feed inside would be lost if the value were treated as
    // plain text.
    const std::array<std::byte, 4> bytes{std::byte(0), std::byte(255), std::byte('\n'), std::byte(0)};
    // The last three look like the type marks in the file or those of QSettings; they must still
    // come back as text.
    const char* texts[] = {"", "5", "C:\\Roboty;\"x\", y", "Żółć @ 100%"_pl, "number:5", "text:x", "@ByteArray(x)"};
    {
        Settings settings(Path("s.ini"));
        settings.SetNumber("Settings", "BkColor", -5);
        settings.SetBytes("Settings", "ViewFont", bytes);
        for (std::size_t i = 0; i < std::size(texts); ++i)
            settings.SetText("Ścieżki"_pl, std::to_string(i), texts[i]);
        settings.SetNumber("", "top", 7);
        EXPECT_FALSE(settings.Save().IsError());
    }
    // Under another name, since what the process knows of a file is not read again.
    std::filesystem::copy_file(Path("s.ini"), Path("copy.ini"));
    const Settings settings(Path("copy.ini"));
    EXPECT_EQ(settings.GetNumber("", "top"), 7);
    EXPECT_EQ(settings.GetNumber("Settings", "BkColor"), -5);
    EXPECT_EQ(settings.GetBytes("Settings", "ViewFont"), std::vector(bytes.begin(), bytes.end()));
    for (std::size_t i = 0; i < std::size(texts); ++i)
        EXPECT_EQ(settings.GetText("Ścieżki"_pl, std::to_string(i)), texts[i]);

    // A value of another type counts as absent and is not converted: even the text "5" under key 1
    // is no number.
    EXPECT_FALSE(settings.GetText("Settings", "BkColor"));
    EXPECT_FALSE(settings.GetBytes("Settings", "BkColor"));
    EXPECT_FALSE(settings.GetNumber("Settings", "ViewFont"));
    EXPECT_FALSE(settings.GetText("Settings", "ViewFont"));
    EXPECT_FALSE(settings.GetNumber("Ścieżki"_pl, "1"));
    EXPECT_FALSE(settings.GetNumber("Settings", "missing"));
}

TEST_F(SettingsTest, UserAndMachineAreApart)
{
    qputenv("QV_SETTINGS_DIR", scratch_.path().toUtf8());
    Settings user;
    user.SetText("", "CheckForUpdateURL", "https://example.org");
    EXPECT_FALSE(user.Save().IsError());
    // A new object sees the saved value, while the machine scope must not.
    EXPECT_TRUE(Settings().GetText("", "CheckForUpdateURL"));
    EXPECT_FALSE(Settings(qv::SettingsScope::Machine).GetText("", "CheckForUpdateURL"));
    EXPECT_EQ(qv::UserSettingsFolder().parent_path(), folder_);
    // The variable holds for the whole process, and the folder it names goes away with this test.
    qunsetenv("QV_SETTINGS_DIR");
}

TEST_F(SettingsOnFullDisk, OldValuesStay)
{
    {
        Settings settings(Path("s.ini"));
        settings.SetNumber("a", "b", 1);
        EXPECT_FALSE(settings.Save().IsError());
        // Two megabytes don't fit on a disk of one, so this save must fail and leave the earlier
        // file whole.
        settings.SetText("a", "long", std::string(2 << 20, 'x'));
        EXPECT_TRUE(settings.Save().IsError());
        // With the long text gone, the object holds just what the file already has, so a write at
        // its end couldn't change the result.
        settings.Remove("a", "long");
    }
    EXPECT_EQ(ContentOf(Path("s.ini")), "[a]\r\nb=number:1\r\n");
}
