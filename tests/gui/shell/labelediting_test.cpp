/*
 * Checks that label editing goes ahead unasked while point names are off; with names on a box
 * asks, No refuses and leaves them shown, Yes hides them and allows editing.
 */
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
    // Two questions for three calls, as the first asked nothing.
    EXPECT_EQ(boxes.texts.size(), 2u);
}
