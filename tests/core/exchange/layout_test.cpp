// Checks the layout of job files against a small reader and maker that shares no code with the program.
#include "jobfixture.h"

#include <QProcess>

#include <cstdlib>

namespace {

class LayoutTest : public JobTest
{
protected:
    static std::string RunScript(const QStringList& arguments)
    {
        QProcess script;
        script.start(QStringLiteral("python3"), QStringList{QString::fromLocal8Bit(std::getenv("QV_SOURCE_DIR")) +
                                                            QStringLiteral("/tests/core/exchange/jobfile.py")} +
                                                    arguments);
        EXPECT_TRUE(script.waitForFinished()) << script.errorString().toStdString();
        EXPECT_EQ(script.exitCode(), 0) << script.readAllStandardError().toStdString();
        return script.readAllStandardOutput().toStdString();
    }

    static std::vector<std::string> SplitDumps(const std::string& text)
    {
        std::vector<std::string> dumps;
        for (std::size_t start = 0, end = 0; (end = text.find("\n\n", start)) != text.npos; start = end + 2)
            dumps.push_back(text.substr(start, end - start));
        return dumps;
    }
};

} // namespace

TEST_F(LayoutTest, FilesOfEveryVersionKeepAllThatTheyHold)
{
    RunScript({QStringLiteral("make"), qv::PathToQt(codes->GetRegisterFile()), qv::PathToQt(folder)});
    const auto chooseDemo = [this](const qv::CodeSetWish&) {
        return qv::CodeSetWish{codes->GetRegisterFile(), office};
    };
    constexpr int oldest = 3, newest = 12;
    QStringList files{QStringLiteral("dump")};
    for (int version = oldest; version <= newest; ++version) {
        SCOPED_TRACE(version);
        const auto made = folder / ("made" + std::to_string(version) + ".pqf");
        const auto saved = folder / ("saved" + std::to_string(version) + ".pqf");
        const qv::OpenedJob job = qv::OpenJobFile(made, {}, chooseDemo, host);
        ASSERT_TRUE(job.complete) << job.error.GetMessageExt();
        const CQvError error = qv::SaveJobFile(*job.database, saved, {}, host);
        ASSERT_FALSE(error.IsError()) << error.GetMessageExt();
        files << qv::PathToQt(made) << qv::PathToQt(saved);
    }
    const std::vector<std::string> dumps = SplitDumps(RunScript(files));
    ASSERT_EQ(dumps.size(), 2U * (newest - oldest + 1));
    for (std::size_t i = 0; i < dumps.size(); i += 2)
        EXPECT_EQ(dumps[i], dumps[i + 1]) << "version " << oldest + i / 2;
}
