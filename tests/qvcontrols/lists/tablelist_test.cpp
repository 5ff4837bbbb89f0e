// Lists made from a table of columns show, edit and lose their rows.
#include "qvcontrols/dialogs/qvdialog.h"
#include "qvcontrols/lists/tablelist.h"
#include "qvcontrols/test/typing.h"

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
    // Two rows are selected, so there is no single row to point to.
    EXPECT_EQ(list.SelectedRow(), nullptr);
    list.RemoveSelectedRows();
    EXPECT_THAT(list.Rows(), ElementsAre("bb"));
    EXPECT_EQ(list.GetRowCount(), 1);
    list.AddRow("dddd");
    EXPECT_EQ(list.GetRowCount(), 2);
    // AddRow selects the row it has added.
    ASSERT_NE(list.SelectedRow(), nullptr);
    EXPECT_EQ(*list.SelectedRow(), "dddd");
}

namespace {

struct Name
{
    std::string code, number;
    // Zero means no coordinate: the cell is then empty, and the next cell is the one beside the
    // number.
    int x = 0;
};

// Points that are typed by their numbers: a known one has its coordinate at once, and the list has an empty last row.
struct Names : testing::Test
{
    using List = qv::TableList<Name>;

    void SetUp() override
    {
        const auto text = [](std::string Name::*value) {
            return [value](const Name& row) { return ListCell{row.*value}; };
        };
        // Makes a setter for one text field; returning true tells the list that the typed text was
        // taken.
        const auto take = [](std::string Name::*value) {
            return [value](Name& row, const std::string& typed) {
                row.*value = typed;
                return true;
            };
        };
        list = new List({{{.title = u"Kod"_s}, text(&Name::code), take(&Name::code)},
                         {{.title = u"Numer"_s},
                          text(&Name::number),
                          [](Name& row, const std::string& typed) {
                              row.number = typed;
                              // 101 gives 1010 at once, while 201 leaves 0 and its X has to be
                              // typed.
                              row.x = typed.starts_with('1') ? std::stoi(typed) * 10 : 0;
                              return true;
                          }},
                         {{.title = u"X"_s},
                          [](const Name& row) { return ListCell{row.x ? std::to_string(row.x) : ""}; },
                          [this](Name& row, const std::string& typed) {
                              if (typed == "0")
                                  return false;
                              row.x = std::stoi(typed);
                              return true;
                          },
                          CellType::Integer}},
                        &window);
        // A known number leads to the number in the row below, anything else to the next column.
        // After 101 in row 0 the place is {1, 1}, a row that exists only once the cellEdited
        // handler has added it.
        list->SetNextCell([](const Name& row, CellPlace edited) {
            return edited.column == 1 && row.x ? CellPlace{edited.row + 1, 1}
                                               : CellPlace{edited.row, edited.column + 1};
        });
        QObject::connect(list, &List::cellEdited, list, [this] {
            // The rows are copied, changed and set again between two cells, so SetRows has to work
            // in the middle of a series of edits. A last row with a coordinate gets an empty one
            // after it; otherwise the count stays.
            auto rows = list->Rows();
            if (rows.back().x)
                rows.emplace_back();
            list->SetRows(std::move(rows));
        });
        list->SetRows({{}});
        list->resize(300, 200);
        window.resize(300, 200);
        window.show();
        // A widget gets the keyboard focus only in an active window, so this comes before
        // setFocus.
        QApplication::setActiveWindow(&window);
        list->setFocus();
    }

    // Writes each row as "code,number,x " with a space at the end, so one empty row reads ",,0 ".
    std::string Typed()
    {
        std::string all;
        for (const Name& row : list->Rows())
            all += row.code + "," + row.number + "," + std::to_string(row.x) + " ";
        return all;
    }

    // Accepting does not call the base class: it only notes what the rows held at that moment.
    struct Window : CQvDialog
    {
        explicit Window(Names& names) : CQvDialog("names", {}), names(names) { MakeOk(); }
        void accept() override { seen = names.Typed(); }
        Names& names;
        std::string seen;
    };
    Window window{*this};
    // The window is its parent and deletes it.
    List* list = nullptr;
};

} // namespace

TEST_F(Names, ArriveWhereTheyBelong)
{
    struct Series
    {
        const char* keys;
        const char* rows;
    };
    // In the second series 7 is the X of row 0. The next place would be column 3, which does not
    // exist, so A lands in the first column of the row below. In the third, 9 replaces the whole
    // 101 and, as it does not start with 1, sets the coordinate back to 0.
    const Series all[] = {
        {"{F2}{Tab}101{Tab}102{Tab}103{Enter}", ",101,1010 ,102,1020 ,103,1030 ,,0 "}, // the list grows in between
        {"{F2}{Tab}201{Tab}7{Tab}A{Tab}102{Tab}", ",201,7 A,102,1020 ,,0 "}, // an unknown one is given its place
        {"{F2}{Tab}101{Down}102{Up}9{Enter}", ",9,0 ,102,1020 ,,0 "},
        {"{F2}{Tab}201{Tab}0{Tab}8{Enter}", ",201,8 ,,0 "}, // refused, comes back selected
        {"{F2}{Tab}101{Esc}", ",,0 "},
        {"{F2}{Tab}10{F2}1{Enter}", ",101,1010 ,,0 "}, // the cell is open already
        {"101", ",,0 "},                               // a stray key changes no row that is only selected
    };
    for (const auto& [keys, rows] : all) {
        // Each series starts from a single empty row that is selected but not open for typing.
        list->SetRows({{}});
        list->SelectRow(0);
        qv::test::Type(keys);
        EXPECT_EQ(Typed(), rows) << keys;
    }
}

TEST_F(Names, ARefreshedListKeepsWhatIsBeingTyped)
{
    qv::test::Type("{F2}{Tab}10");
    // The "10" is still only in the open cell, not in the rows copied here. It has to outlive
    // SetRows for the 2 to make 102.
    auto rows = list->Rows();
    rows.emplace_back();
    list->SetRows(rows);
    qv::test::Type("2{Enter}");
    EXPECT_EQ(Typed(), ",102,1020 ,,0 ");

    list->SetRows({{"A", "1", 1}, {"B", "2", 2}});
    list->SelectRow(0);
    qv::test::Type("{F2}{Tab}5");
    list->SetRows({{"B", "2", 2}}); // the row is another one now
    qv::test::Type("{Enter}");
    // The 5 was meant for row A, so it is dropped rather than written into B, which now stands in
    // the same place.
    EXPECT_EQ(list->Rows().front().number, "2");
}

TEST_F(Names, CtrlEnterFindsTheValueTaken)
{
    qv::test::Type("{F2}{Tab}101{Ctrl+Enter}");
    // The text is taken and cellEdited has added the empty row before accept runs; in another
    // order seen would lack one of them.
    EXPECT_EQ(window.seen, ",101,1010 ,,0 ");
}
