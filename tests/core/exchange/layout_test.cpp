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
};

} // namespace

TEST_F(LayoutTest, FilesOfOlderProgramsOpen)
{
    const CODESTC& corner = *codes->GetVertexPointCode();
    const CODESTC& parcel = *codes->GetCodeByName("GESDZI");
    const auto chooseDemo = [this](const qv::CodeSetWish&) {
        return qv::CodeSetWish{codes->GetRegisterFile(), office};
    };
    for (const int version : {3, 4, 5, 6, 7, 8, 10, 11}) {
        SCOPED_TRACE(version);
        const auto path = folder / ("version" + std::to_string(version) + ".pqf");
        RunScript({QStringLiteral("make"), QString::number(version), QString::number(corner.number),
                   QString::number(parcel.number), qv::PathToQt(path)});
        const qv::OpenedJob job = qv::OpenJobFile(path, {}, chooseDemo, host);
        ASSERT_TRUE(job.complete) << job.error.GetMessageExt();
        EXPECT_EQ(job.database->GetJob().mapScale, 4);
        const auto parcels = job.database->GetObjectsOfCode(*job.codeRegister->GetCodeByName("GESDZI"));
        ASSERT_EQ(parcels.size(), 1U);
        const MapObject& found = *job.database->GetLiveObject(parcels.front());
        EXPECT_EQ(found.ValueOf("_number"), "12/3");
        ASSERT_EQ(found.Parts().visible.size(), 4U);
        EXPECT_EQ(job.database->GetVertexPoint(found.Parts().visible[0])->position, (CQvPoint2{5701000.25, 6500000.5}));
    }
}

TEST_F(LayoutTest, NewFilesReadWithoutTheProgram)
{
    const OBJHANDLE a = AddCorner(5701000.25, 6500000.5), b = AddCorner(5701040, 6500000),
                    c = AddCorner(5701040, 6500030);
    database.SetChangeTracking(false);
    MapObject parcel = Shape("GESDZI", {a, b, c, a});
    Set(parcel, "_number", "12/3");
    ASSERT_TRUE(database.AddObject(parcel));
    const auto path = folder / "job.pqf";
    ASSERT_FALSE(qv::SaveJobFile(database, path, {}, host).IsError());

    const std::string text = RunScript({QStringLiteral("dump"), qv::PathToQt(path)});
    const std::string corner = std::to_string(codes->GetVertexPointCode()->number);
    EXPECT_EQ(text.substr(0, text.find('\n')), "PQF 12 567 2004 2000_18 500 KRG.4021.17.2026");
    EXPECT_NE(text.find('\n' + corner + " 2:0 _X=5701000.25 _Y=6500000.5\n"), std::string::npos) << text;
    EXPECT_NE(text.find(" 4:0 _status=1|aktualny _number=12/3 "), std::string::npos) << text;
    EXPECT_TRUE(text.ends_with(" 0 1 2 0\n")) << text;
}
