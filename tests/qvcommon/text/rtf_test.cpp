/*
 * Checks that RTF becomes an HTML page with its text, line breaks and bold type, and that damaged
 * input still gives a complete page.
 */
#include "qvcommon/text/rtf.h"

#include <QRegularExpression>

#include <gtest/gtest.h>

TEST(Rtf, BecomesAPage)
{
    const QString page = qv::RtfToHtml(
        R"({\rtf1\ansi\ansicpg1250{\fonttbl{\f0 Arial;}}{\*\generator x;}\fs24 Dzia\'b3ka {\b 12/3}\par\u346?wierk <b>})");
    const auto plain = [&page] {
        QString text = page;
        text.remove(QRegularExpression(QStringLiteral("<span[^>]*>|</span>|</?html>|</?body>")));
        return text.toStdString();
    };
    EXPECT_EQ(plain(), "Działka 12/3<br>Świerk &lt;b&gt;");
    EXPECT_TRUE(page.contains(QStringLiteral("font-weight:bold")));
}

TEST(Rtf, TakesWhatIsNone)
{
    for (const char* broken : {"", "}}}", "{\\", "{\\'", "\\'4", "\\u", "\\bin99999999999 x", "{{{{", "\\u99999999?"})
        EXPECT_TRUE(qv::RtfToHtml(broken).endsWith(QStringLiteral("</html>"))) << broken;
}
