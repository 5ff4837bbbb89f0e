// Who closes a window over a minute's work is asked first, whichever way he leaves it.
#include "gui/editing/points/addpointsdlg.h"
#include "notebook.h"
#include "qvcontrols/dialogs/modeless.h"

using namespace Qt::StringLiterals;
using testing::IsEmpty;

namespace {

class Leaving : public qv::test::Notebook
{
protected:
    void TypePlaces(const char* list, const char* toNextName)
    {
        std::string keys = qv::Format("{click %s}{F2}{Tab}", list);
        for (int i = 0; i < 10; ++i)
            keys += qv::Format("%sP%d{Tab}%d{Tab}6495000", i > 0 ? toNextName : "", i, 5705000 + i);
        qv::test::Typist(desktop).Type(keys + "{Enter}");
    }
    // Ten points of the job, one after the other.
    void Pick(const char* button)
    {
        window->findChild<QPushButton*>(QLatin1StringView(button))->click();
        for (int i = 0; i < 5; ++i) {
            Click(a);
            Click(b);
        }
        QTest::keyClick(&program.View(), Qt::Key_Escape);
    }
    void Open(const char* name, const std::function<void()>& open)
    {
        open();
        window = program.Frame().findChild<QDialog*>(QLatin1StringView(name));
    }
    bool Closes()
    {
        boxes.texts.clear();
        window->close();
        return !window->isVisible() && QTest::qWaitFor([this] { return !window; });
    }

    QPointer<QDialog> window;
    qv::test::BoxAnswers boxes;
};

} // namespace

TEST_F(Leaving, AsksOnceThereIsTypedWorkInTheWindow)
{
    const struct
    {
        const char* name;
        Command command;
        const char *list, *toNextName;
    } cases[] = {{"azimuths", Command::AzimuthDistanceAngle, "points", "{Tab}"},
                 {"lineIntersection", Command::LineIntersection, "lines", "{Tab}{Tab}"}};
    const auto isAboutWindow = [](const std::string& text) { return text.starts_with("Dane wprowadzone"); };
    boxes.whenAsked = [&](const std::string& text) {
        return isAboutWindow(text) || text.starts_with("Zapisać") ? QvButton::No : QvButton::Yes;
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.name);
        const auto open = [&] { program.Commands().Run(one.command); };
        Open(one.name, open);
        EXPECT_TRUE(Closes());
        EXPECT_THAT(boxes.texts, IsEmpty());

        Open(one.name, open);
        TypePlaces(one.list, one.toNextName);
        ASSERT_TRUE(QTest::qWaitFor([this] { return window->isVisible(); }));
        const std::function<void()> ways[] = {[&] { window->close(); },
                                              [&] { QTest::keyClick(window, Qt::Key_Escape); },
                                              [&] { program.Frame().close(); }};
        for (const auto& leave : ways) {
            boxes.texts.clear();
            leave();
            EXPECT_EQ(std::ranges::count_if(boxes.texts, isAboutWindow), 1);
            EXPECT_TRUE(window->isVisible());
        }
        window->findChild<CQvListCtrlEx*>(QLatin1StringView(one.list))->SelectAllItems();
        window->findChild<QPushButton*>(u"remove"_s)->click();
        EXPECT_TRUE(Closes());
        EXPECT_THAT(boxes.texts, IsEmpty());
    }
}

TEST_F(Leaving, WhatWasOnlyClickedGoesWithoutAQuestion)
{
    const auto choose = [this] {
        window->findChild<QPushButton*>(u"choose"_s)->click();
        program.Frame().findChild<QDialog*>(u"selectObjects"_s)->accept();
    };
    const auto run = [this](Command command) { return [this, command] { program.Commands().Run(command); }; };
    const struct
    {
        const char* name;
        std::function<void()> open, enter;
    } cases[] = {
        {"outlineMethod", run(Command::OutlineMethod), [this] { Pick("pickLine"); }},
        {"addPoints", [this] { qv::OpenModeless<CAddPointsDlg>(nullptr, program, a, b, std::vector<OBJHANDLE>{last}); },
         [this] { Pick("pick"); }},
        {"stakeOutPolar", run(Command::StakeOutPolar), choose},
    };
    boxes.answer = QvButton::Yes;
    for (const auto& one : cases) {
        SCOPED_TRACE(one.name);
        Open(one.name, one.open);
        one.enter();
        ASSERT_TRUE(QTest::qWaitFor([this] { return window->isVisible(); }));
        EXPECT_TRUE(Closes());
        EXPECT_THAT(boxes.texts, IsEmpty());
    }
}

TEST_F(Leaving, ACancelledRecordLeadsBackToTypedLines)
{
    Crossings();
    qv::test::Typist(desktop).Type("{F2}{Tab}9003{Tab}{Tab}9004{Tab}{Tab}9005{Tab}{Tab}9006{click code}GUPGZA");
    window = program.Frame().findChild<QDialog*>(u"lineIntersection"_s);
    auto& list = *window->findChild<CQvListCtrlEx*>(u"lines"_s);
    const std::vector<std::string> rows = RowsOf(list);
    for (const QvButton answer : {QvButton::No, QvButton::Yes}) {
        boxes.texts.clear();
        boxes.answer = answer;
        qv::test::Typist(desktop).Type("{Ctrl+Enter}{close}");
        EXPECT_THAT(boxes.texts, testing::ElementsAre(testing::StartsWith("Dane wprowadzone")));
        if (answer == QvButton::No) {
            EXPECT_TRUE(window->isVisible());
            EXPECT_EQ(RowsOf(list), rows);
        }
    }
    EXPECT_TRUE(!window || !window->isVisible());
}
