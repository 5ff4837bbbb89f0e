// The windows of survey methods, from the picked line to the stored point; nothing of them stays on the map.
#include "../shell/shellfixture.h"
#include "core/attributes/attributes.h"
#include "gui/editing/record/recorddlg.h"
#include "gui/methods/methoddlg.h"
#include "gui/program/tesseraapp.h"
#include "qvcommon/text/qttext.h"

#include <QLineEdit>
#include <QPushButton>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

class Methods : public testing::Test
{
protected:
    Methods()
    {
        EXPECT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
        DocumentSettings settings = program.Document().GetSettings();
        settings.jobsFolder = std::filesystem::path(reports.path().toStdString());
        program.Document().SetSettings(settings);
        program.Frame().resize(1000, 800);
        program.Frame().show();
        start = Add({5705000, 6495000}, "A");
        end = Add({5705000, 6495100}, "B");
        program.View().ZoomToRect({5704940, 6494990, 5705060, 6495110});
    }

    OBJHANDLE Add(const CQvPoint2& place, const char* number)
    {
        MapObject made(*program.Document().Register().GetCodeByName("GUPGZA"), place);
        SetAttrValue(program.Database(), made, "_number", number);
        return program.Database().AddObject(made);
    }
    template <typename Window = QDialog>
    Window* Open(Command command, const char* name)
    {
        program.Commands().Run(command);
        return program.Frame().findChild<Window*>(QLatin1StringView(name));
    }
    void Click(OBJHANDLE point)
    {
        const CQvPoint2 place = program.Database().GetObjectByHandle(point)->position;
        QTest::mouseClick(&program.View(), Qt::LeftButton, {}, program.View().MapToScreen(place));
    }
    void PickLine(QDialog& window)
    {
        window.findChild<QPushButton*>(u"pickLine"_s)->click();
        EXPECT_FALSE(window.isVisible());
        Click(start);
        Click(end);
        EXPECT_TRUE(window.isVisible());
    }
    static void Type(QDialog& window, const char* field, const QString& text)
    {
        auto* edit = window.findChild<QLineEdit*>(QLatin1StringView(field));
        ASSERT_TRUE(edit && edit->isEnabled()) << field;
        edit->setText(text);
    }
    // Stores the point of the record that the method opened.
    const MapObject* Complete(const char* number)
    {
        auto* record = program.Frame().findChildren<CRecordDlg*>().value(0);
        if (!record)
            return nullptr;
        record->Edit().Change(qv::EditedPart::Values,
                              [&](MapObject& copy) { SetAttrValue(program.Database(), copy, "_number", number); });
        record->findChild<QPushButton*>(u"ok"_s)->click();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        const auto found =
            program.Database().FindByNumber(*program.Document().Register().GetCodeByName("GUPGZA"), number);
        return found.empty() ? nullptr : program.Database().GetObjectByHandle(found.front());
    }

    qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    QTemporaryDir reports;
    CTesseraApp program;
    OBJHANDLE start, end;
};

} // namespace

TEST_F(Methods, MakeOnePointAfterAnother)
{
    const struct
    {
        Command command;
        const char* window;
        std::vector<std::pair<const char*, QString>> fields;
        CQvPoint2 point;
    } cases[] = {
        {Command::PolarMethod,
         "polarMethod",
         {{"referenceDirection", u"10"_s}, {"distance", u"50"_s}, {"direction", u"110"_s}},
         {5704950, 6495000}},
        {Command::RectangularMethod,
         "rectangularMethod",
         {{"startReading", u"10"_s}, {"endReading", u"110.05"_s}, {"measure", u"60"_s}, {"offset", u"5"_s}},
         {5704995, 6495049.975}},
        {Command::LinearIntersection,
         "linearIntersection",
         {{"fromStart", u"60"_s}, {"fromEnd", u"80"_s}},
         {5704952, 6495036}},
    };
    int number = 500;
    for (const auto& one : cases) {
        auto* window = Open(one.command, one.window);
        ASSERT_TRUE(window) << one.window;
        PickLine(*window);
        for (const auto& [field, text] : one.fields)
            Type(*window, field, text);
        Type(*window, "code", u"GUPGZA"_s);
        window->findChild<QPushButton*>(u"ok"_s)->click();
        const MapObject* made = Complete(std::to_string(++number).c_str());
        ASSERT_TRUE(made) << one.window << testing::PrintToString(boxes.texts);
        // The polar method reduces its distance to the plane of the projection.
        EXPECT_NEAR(made->position.x, one.point.x, 0.01) << one.window;
        EXPECT_NEAR(made->position.y, one.point.y, 0.01) << one.window;
        EXPECT_TRUE(window->isVisible()); // for the next one
        window->reject();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    EXPECT_EQ(program.Running().Running(), 0);
    EXPECT_TRUE(program.View().Commands().Commands().empty());
    EXPECT_EQ(QDir(reports.path()).entryList(QDir::Files).size(), 1); // one file for the day
}

TEST_F(Methods, AWindowWithoutALineAsksForOne)
{
    auto* window = Open(Command::PolarMethod, "polarMethod");
    ASSERT_TRUE(window);
    window->findChild<QPushButton*>(u"ok"_s)->click();
    EXPECT_EQ(boxes.texts.size(), 1U);
    Click(start);
    QTest::keyClick(&program.View(), Qt::Key_Escape);
    EXPECT_TRUE(window->isVisible());
    program.Document().NewJob();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_EQ(program.Running().Running(), 0);
}
