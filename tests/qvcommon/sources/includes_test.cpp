// A folder can be understood, tested and changed with what stands below it. Folders that include each other, by
// whatever detour, can only be understood all at once.
#include <QDirIterator>
#include <QFile>
#include <QRegularExpression>

#include <gmock/gmock.h>

namespace {

using Includes = std::map<std::string, std::set<std::string>>;

// A room, or a folder right below one, with all that is in it.
std::string FolderOf(const QString& file)
{
    return file.section('/', 0, -2).section('/', 0, 1).toStdString();
}

Includes IncludesOfFolders(const QString& root)
{
    static const QRegularExpression include(QStringLiteral(R"re(^#include "([^"]+/[^"]+)")re"),
                                            QRegularExpression::MultilineOption);
    Includes includes;
    for (QDirIterator i(root, {"*.cpp", "*.h"}, QDir::Files, QDirIterator::Subdirectories); i.hasNext();) {
        QFile file(i.next());
        EXPECT_TRUE(file.open(QFile::ReadOnly));
        const std::string folder = FolderOf(QDir(root).relativeFilePath(file.fileName()));
        for (const QRegularExpressionMatch& match : include.globalMatch(QString::fromUtf8(file.readAll())))
            if (const std::string other = FolderOf(match.captured(1)); other != folder)
                includes[folder].insert(other);
    }
    return includes;
}

// What is left when those that include nobody and those that nobody includes are taken away as long as there are any.
Includes Circles(Includes includes)
{
    const auto isIncluded = [&](const std::string& folder) {
        return std::ranges::any_of(includes, [&](const auto& other) { return other.second.contains(folder); });
    };
    const auto includesAny = [&](const std::set<std::string>& others) {
        return std::ranges::any_of(others, [&](const std::string& other) { return includes.contains(other); });
    };
    while (std::erase_if(includes,
                         [&](const auto& entry) { return !isIncluded(entry.first) || !includesAny(entry.second); })) {
    }
    return includes;
}

} // namespace

TEST(Includes, ACircleIsFound)
{
    EXPECT_THAT(Circles({{"top", {"a"}}, {"a", {"b"}}, {"b", {"c", "low"}}, {"c", {"a"}}, {"low", {"lowest"}}}),
                testing::UnorderedElementsAre(testing::Key("a"), testing::Key("b"), testing::Key("c")));
}

TEST(Includes, FoldersBuildOnEachOtherInOneDirection)
{
    const Includes includes = IncludesOfFolders(qEnvironmentVariable("QV_SOURCE_DIR") + "/src");
    EXPECT_GT(includes.size(), 30U);
    EXPECT_THAT(Circles(includes), testing::IsEmpty());
}
