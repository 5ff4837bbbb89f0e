#include "../shell/shellfixture.h"
#include "gui/editing/selection/selectobjsdlg.h"
#include "gui/program/tesseraapp.h"

#include <QCheckBox>

using namespace Qt::StringLiterals;

TEST(SelectionOfObjects, WaitsForOtherConditionsWhenNothingFits)
{
    const qv::test::OwnSettings settings;
    const qv::test::BoxAnswers boxes;
    CTesseraApp program;
    ASSERT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
    bool isChosen = false;
    SelectObjectsModeless(program.Document(), program.View(),
                          {.chosen = [&](const std::vector<OBJHANDLE>&) { isChosen = true; }});
    auto* dialog = program.Frame().findChild<CSelectObjsDlg*>();
    ASSERT_TRUE(dialog);
    dialog->findChild<QCheckBox*>(u"changedOnly"_s)->setChecked(true); // nothing was changed yet
    dialog->accept();
    EXPECT_THAT(boxes.texts, testing::ElementsAre(testing::HasSubstr("nie spełnia")));
    EXPECT_TRUE(dialog->isVisible());
    EXPECT_FALSE(isChosen);
    dialog->reject();
}
