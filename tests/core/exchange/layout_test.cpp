// Checks the layout of job files against a small reader and maker that shares no code with the program.
#include "jobfixture.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"

#include <QProcess>

#include <cstdlib>

namespace {

class LayoutTest : public JobTest
{
protected:
    // Runs jobfile.py with the given arguments and returns what it printed. QV_SOURCE_DIR must be
    // set to the root of the sources. A script that fails marks the test as failed and its error
    // output is shown, but the test goes on.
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

    // Each dump ends with an empty line, so \"a\\n\\nb\\n\\n\" gives \"a\" and \"b\". Text after
    // the last empty line is dropped, and the count checked by the caller shows if one is missing.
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
    // Answers the question about the code set with the demonstration register, whatever the made
    // file asks for.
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
        // The made file and the one saved from it are listed side by side, and the comparison
        // below depends on this order.
        files << qv::PathToQt(made) << qv::PathToQt(saved);
    }
    const std::vector<std::string> dumps = SplitDumps(RunScript(files));
    // Ten versions with two files each make 20 dumps. The loop reads pairs, so it must not start
    // with an odd or short list.
    ASSERT_EQ(dumps.size(), 2U * (newest - oldest + 1));
    // Even places hold the made files and odd ones the saved. At i = 4 the version is 3 + 4 / 2 =
    // 5.
    for (std::size_t i = 0; i < dumps.size(); i += 2)
        EXPECT_EQ(dumps[i], dumps[i + 1]) << "version " << oldest + i / 2;
}

// Reader and writer share their lists of fields, so only another format shows which number means what.
TEST_F(LayoutTest, EveryNumberMeansTheSameInAnExchangeFile)
{
    // The script writes its values without the program's lists of fields. Two fields swapped in
    // both reader and writer would pass a round trip, but here they end up in the wrong column.
    RunScript({QStringLiteral("make"), qv::PathToQt(codes->GetRegisterFile()), qv::PathToQt(folder)});
    const qv::OpenedJob job = qv::OpenJobFile(
        folder / "made12.pqf", {},
        [this](const qv::CodeSetWish&) {
            return qv::CodeSetWish{codes->GetRegisterFile(), office};
        },
        host);
    ASSERT_TRUE(job.complete) << job.error.GetMessageExt();
    ASSERT_FALSE(qv::SaveJobFile(*job.database, folder / "job.pqv", {}, host).IsError());
    std::string text;
    ASSERT_FALSE(qv::ReadWholeFile(folder / "job.pqv", text).IsError());
    // The records below are written with plain line breaks, so the carriage returns have to go
    // before the search.
    std::erase(text, '\r');
    // The line breaks around each record tie it to whole lines, so a longer number or an extra
    // field doesn't match. Neighbouring numbers within a record differ, which makes an exchange of
    // two of them visible. Lines that belong together are searched as one text, so their order
    // counts too.
    for (const char* record :
         {"\nD,_number.2,\"\",5701020,6500010,31.8309886183791,5,1.5,5701021,6500011,385\nY,NMW500,Drugi\n",
          "\nV,4,65,3,4,5,381.971863420549,7,8,9,1,70000\nY,NMW500\n",
          "\nM,8,Opisy,-1,BYLAYER,0.25,1.5,108\nY,NMW1000\n"
          "P,\"Żółty dom\",2.5,3.5,4.5,31.8309886183791,12,1.5,Arial,5.5,6.5\n"_pl,
          "\nR,7,8,9,6,636.619772367581,700.281749604339\n",
          "\nS,RAMKA,3.25,4.25,5.25,143.239448782706,6.25,7.25,8.25\n"
          "N,NR,\"Łąka\",8,9,10,381.971863420549,7,Wąski,11\n"_pl,
          "\nT,7,8,572.957795130823,10,KRATKA\nO,10.5,11.5,12.5,13.5,14.5,15.5\n", "\nU,3,0.125\nO,1,2,3\n"})
        EXPECT_NE(text.find(record), std::string::npos) << record;
}
