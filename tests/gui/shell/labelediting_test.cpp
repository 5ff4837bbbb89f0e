#include "gui/shell/labelediting.h"
#include "shellfixture.h"

TEST(ConfirmLabelEditing, OnlyWhileNamesHideTheLabels)
{
    const qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    qv::test::Script script;
    CTesseraDoc document(script.Questions());
    EXPECT_TRUE(qv::ConfirmLabelEditing(document));
    EXPECT_TRUE(boxes.texts.empty());

    DocumentSettings names = document.GetSettings();
    names.showPointNames = true;
    document.SetSettings(names);
    boxes.answer = QvButton::No;
    EXPECT_FALSE(qv::ConfirmLabelEditing(document));
    EXPECT_TRUE(document.GetSettings().showPointNames);
    boxes.answer = QvButton::Yes;
    EXPECT_TRUE(qv::ConfirmLabelEditing(document));
    EXPECT_FALSE(document.GetSettings().showPointNames);
    EXPECT_EQ(boxes.texts.size(), 2u);
}

TEST(ConfirmPointNames, AsksOnceInEachJobWhetherAnExtractShallLackItsLabels)
{
    const qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    qv::test::Script script;
    CTesseraDoc document(script.Questions());
    EXPECT_TRUE(qv::ConfirmPointNames(document));
    EXPECT_TRUE(boxes.texts.empty());

    DocumentSettings names = document.GetSettings();
    names.showPointNames = names.editsLabelsUnasked = true; // which holds for editing
    document.SetSettings(names);
    const auto confirm = [&](QvButton answer) {
        boxes.texts.clear();
        boxes.answer = answer;
        const bool goesOn = qv::ConfirmPointNames(document);
        return std::tuple(goesOn, boxes.texts.size(), document.GetSettings().showPointNames);
    };
    EXPECT_EQ(confirm(QvButton::Cancel), std::tuple(false, 1u, true));
    EXPECT_EQ(confirm(QvButton::No), std::tuple(true, 1u, true));
    EXPECT_EQ(confirm(QvButton::Cancel), std::tuple(true, 0u, true));
    document.NewJob();
    EXPECT_EQ(confirm(QvButton::Yes), std::tuple(true, 1u, false));
}
