// Texts of the common library and the core are in code page 1250, source files in UTF-8: a plain literal with a
// Polish letter would put two wrong characters into the program.
#include <QDirIterator>
#include <QFile>
#include <QRegularExpression>

#include <gmock/gmock.h>

namespace {

// The literals with letters outside ASCII that no "_pl" or "u" marks, each with its line.
std::vector<std::string> PlainLiterals(const QString& source)
{
    // Comments and characters come first, so that a quote inside them begins no literal. Literals that follow each
    // other are one text with one mark.
    static const QRegularExpression token(QStringLiteral(
        R"re(//[^\n]*|/\*[\s\S]*?\*/|'(?:\\.|[^'\\\n])+'|(\w*)("(?:\\.|[^"\\\n])*+"(?:\s*"(?:\\.|[^"\\\n])*+")*)(\w*))re"));
    static const QRegularExpression beyondAscii(QStringLiteral("[^\\x00-\\x7F]"));
    std::vector<std::string> found;
    for (const QRegularExpressionMatch& match : token.globalMatch(source))
        if (match.captured(2).contains(beyondAscii) && match.captured(1) != "u" && match.captured(3) != "_pl")
            found.push_back(std::to_string(1 + source.left(match.capturedStart()).count('\n')) + ": " +
                            match.captured(2).toStdString());
    return found;
}

} // namespace

TEST(Literals, TheSearchFindsThem)
{
    const char* source = "f(\"ż\"_pl, u\"ż\", 'x', '\"'); // \"ż\"\n \"ó\"\n \"x\"_pl;\n g(\"a\\\"ż\");";
    EXPECT_THAT(PlainLiterals(QString::fromUtf8(source)), testing::ElementsAre("4: \"a\\\"ż\""));
}

TEST(Literals, PolishTextsAreMarked)
{
    const QString root = qEnvironmentVariable("QV_SOURCE_DIR");
    ASSERT_FALSE(root.isEmpty()) << "QV_SOURCE_DIR names the folder of the sources";
    int files = 0;
    for (const char* room : {"/src/qvcommon", "/src/core"})
        for (QDirIterator i(root + room, {"*.cpp", "*.h"}, QDir::Files, QDirIterator::Subdirectories); i.hasNext();) {
            QFile file(i.next());
            ASSERT_TRUE(file.open(QFile::ReadOnly));
            EXPECT_THAT(PlainLiterals(QString::fromUtf8(file.readAll())), testing::IsEmpty())
                << file.fileName().toStdString();
            ++files;
        }
    EXPECT_GT(files, 0);
}
