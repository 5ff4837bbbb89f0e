// Lists made from a table of columns show, edit and lose their rows.
#include "qvcontrols/lists/tablelist.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

TEST(TableList, ShowsAndRemovesRowsOfItsOwn)
{
    qv::TableList<std::string> list(
        {{{.title = u"Nazwa"_s}, [](const std::string& name) { return ListCell{name}; }},
         {{.title = u"Długość"_s}, [](const std::string& name) { return ListCell{std::to_string(name.size())}; }}});
    list.SetRows({"a", "bb", "ccc"});
    EXPECT_EQ(list.GetDisplayInfo(1, 1).text, "2");
    list.SetSelected({0, 2});
    EXPECT_EQ(list.SelectedRow(), nullptr);
    list.RemoveSelectedRows();
    EXPECT_THAT(list.Rows(), ElementsAre("bb"));
    EXPECT_EQ(list.GetRowCount(), 1);
    list.AddRow("dddd");
    EXPECT_EQ(list.GetRowCount(), 2);
    ASSERT_NE(list.SelectedRow(), nullptr);
    EXPECT_EQ(*list.SelectedRow(), "dddd");
}
