// A text that is asked for by a number must be there: without it the user would get an empty message.
#include "core/coretext.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/texttable.h"

#include <QRegularExpression>

#include <gtest/gtest.h>

TEST(NumberedTexts, AreThereForEveryNumberThatCodeNames)
{
    const std::filesystem::path sources = qv::PathFromQt(qEnvironmentVariable("QV_SOURCE_DIR")) / "src";
    // Catches literal four-digit numbers right after the bracket; a number held in a variable is
    // not checked. CoreText is asked for its own numbers, while the other three names are looked
    // up through CommonText.
    const QRegularExpression request(R"(\b(CoreText|CommonText|FilledText|FileError)\((\d{4})\b)");
    int found = 0;
    for (const char* room : {"qvcommon", "core", "gui"})
        for (const auto& entry : std::filesystem::recursive_directory_iterator(sources / room)) {
            if (entry.path().extension() != ".cpp")
                continue;
            std::string text;
            ASSERT_FALSE(qv::ReadWholeFile(entry.path(), text).IsError()) << entry.path();
            for (const QRegularExpressionMatch& match : request.globalMatch(QString::fromUtf8(text))) {
                const int number = match.captured(2).toInt();
                EXPECT_STRNE(match.captured(1) == "CoreText" ? qv::CoreText(number) : qv::CommonText(number), "")
                    << number << " in " << entry.path();
                ++found;
            }
        }
    // Without a lower bound the test would also pass if the pattern no longer fitted the way texts
    // are asked for and nothing was compared.
    EXPECT_GT(found, 100);
}
