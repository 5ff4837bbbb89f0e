/*
 * Checks how the list sorts, selects, scrolls and draws on its data, mostly through real mouse and
 * key events. CellAt(), Click() and ClickHead() turn rows and columns into points, so the list has
 * to be shown and laid out before they are used; the fixture sees to that. Rows given to these
 * helpers are places on the screen, while GetSelected() speaks of rows of the data. The two agree
 * until the list is sorted. The last tests need lists of their own, to compare saved widths and to
 * change the text of cells.
 */
#include "parcellist.h"
#include "qvcontrols/printing/tableprinting.h"

#include <QHeaderView>
#include <QScrollBar>
#include <QSignalSpy>
#include <QTest>

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;
using namespace Qt::StringLiterals;

namespace {

QPoint CellAt(const CQvListCtrlEx& list, int row, int column = 0)
{
    return list.visualRect(list.model()->index(row, column)).center();
}

void Click(CQvListCtrlEx& list, int row, Qt::KeyboardModifiers modifiers = {})
{
    // A scroll area gets its mouse events through the viewport, and the points from visualRect()
    // are measured there as well.
    QTest::mouseClick(list.viewport(), Qt::LeftButton, modifiers, CellAt(list, row));
}

void ClickHead(CQvListCtrlEx& list, int column)
{
    QHeaderView& head = *list.horizontalHeader();
    // The 20 pixels keep the click away from the border between two heads, where it would start a
    // change of width.
    QTest::mouseClick(head.viewport(), Qt::LeftButton, {},
                      {head.sectionViewportPosition(column) + 20, head.height() / 2});
}

struct ListCtrl : testing::Test
{
    ListCtrl()
    {
        list.resize(400, 300);
        list.show();
        QApplication::processEvents();
    }
    ParcelList list;
};

} // namespace

TEST_F(ListCtrl, ClicksOnHeadsSort)
{
    // Rows of the data, which stay selected through all the sorting below.
    list.SetSelected({1, 2});
    ClickHead(list, 0);
    // The numbers are compared part by part as numbers: 2 comes before 7, and 12/3 before 12/10.
    EXPECT_THAT(list.Column(0), ElementsAre("2", "7", "12/3", "12/10", "100"));
    ClickHead(list, 1);
    // Parcels of the same precinct keep the order of the sort before: 2 stays ahead of 12/10.
    EXPECT_THAT(list.Column(0), ElementsAre("7", "2", "12/10", "12/3", "100"));
    ClickHead(list, 1);
    // Turning the direction round moves the precincts but not the parcels within them, so 12/3 is
    // still ahead of 100.
    EXPECT_THAT(list.Column(0), ElementsAre("12/3", "100", "2", "12/10", "7"));
    EXPECT_EQ(list.horizontalHeader()->sortIndicatorSection(), 1);
    EXPECT_EQ(list.horizontalHeader()->sortIndicatorOrder(), Qt::DescendingOrder);
    EXPECT_THAT(list.GetSelected(), ElementsAre(1, 2));

    // A click on a column that sorts as nothing must leave the order and the indicator as they
    // were.
    list.InsertColumn({.title = u"Uwagi"_s, .width = 60, .sortAs = SortAs::Nothing});
    ClickHead(list, 3);
    EXPECT_EQ(list.horizontalHeader()->sortIndicatorSection(), 1);
    // Without keys the list goes back to the order of the data.
    list.SetSortColArr({}, true);
    EXPECT_THAT(list.Column(0), ElementsAre("12/3", "2", "12/10", "100", "7"));
}

TEST_F(ListCtrl, TheSelectedRowStaysInSight)
{
    // Room for two rows. After two clicks on the head parcel 12/3 is in the third row, so the list
    // has to scroll to keep it in sight.
    list.resize(400, list.GetApproximateViewHeight(2));
    QApplication::processEvents();
    Click(list, 0);
    const int selected = list.GetSelected().front();
    ClickHead(list, 0);
    ClickHead(list, 0);
    const int row = list.GetFocusedRow();
    EXPECT_EQ(list.GetIndex(row), selected);
    EXPECT_TRUE(list.viewport()->rect().contains(CellAt(list, row)));
}

TEST_F(ListCtrl, SelectsAsListsDo)
{
    QSignalSpy told(&list, &CQvListCtrlEx::selectedRowsChanged);
    Click(list, 1);
    // One click must be told once, however the selection is changed inside.
    EXPECT_EQ(told.count(), 1);
    Click(list, 3, Qt::ShiftModifier);
    EXPECT_THAT(list.GetSelected(), ElementsAre(1, 2, 3));
    Click(list, 2, Qt::ControlModifier);
    EXPECT_THAT(list.GetSelected(), ElementsAre(1, 3));
    // A right click opens the menu for what is selected.
    QTest::mousePress(list.viewport(), Qt::RightButton, {}, CellAt(list, 3));
    EXPECT_THAT(list.GetSelected(), ElementsAre(1, 3));
    QTest::mousePress(list.viewport(), Qt::RightButton, {}, CellAt(list, 0));
    EXPECT_THAT(list.GetSelected(), ElementsAre(0));

    QTest::keyClick(&list, Qt::Key_Down);
    QTest::keyClick(&list, Qt::Key_Down, Qt::ShiftModifier);
    EXPECT_THAT(list.GetSelected(), ElementsAre(1, 2));
    // With Ctrl the focus moves to the last row and the selection stays; Space then adds that row
    // to it.
    QTest::keyClick(&list, Qt::Key_End, Qt::ControlModifier);
    QTest::keyClick(&list, Qt::Key_Space, Qt::ControlModifier);
    EXPECT_THAT(list.GetSelected(), ElementsAre(1, 2, 4));
    // Typing looks for a row that begins with the text, here parcel 100.
    QTest::keyClicks(&list, u"100"_s);
    EXPECT_THAT(list.GetSelected(), ElementsAre(3));

    told.clear();
    QTest::keyClick(&list, Qt::Key_A, Qt::ControlModifier);
    // Selecting five rows at once is one change and not five.
    EXPECT_EQ(told.count(), 1);
    EXPECT_EQ(list.GetSelected().size(), 5u);
    // A point below the last row. The click works as meant as long as the five rows do not fill
    // the viewport.
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, {10, list.viewport()->height() - 5});
    EXPECT_TRUE(list.IsNoSelection());
}

TEST_F(ListCtrl, DraggingSelectsARange)
{
    QTest::mousePress(list.viewport(), Qt::LeftButton, {}, CellAt(list, 1));
    // The mouse goes past the end and comes back, so row 4 has to leave the selection again.
    for (const int row : {2, 4, 3})
        QTest::mouseMove(list.viewport(), CellAt(list, row));
    QTest::mouseRelease(list.viewport(), Qt::LeftButton, {}, CellAt(list, 3));
    EXPECT_THAT(list.GetSelected(), ElementsAre(1, 2, 3));
}

TEST_F(ListCtrl, SingleSelectionHoldsOneRow)
{
    list.SetSingleSelection(true);
    Click(list, 1);
    Click(list, 3, Qt::ShiftModifier);
    EXPECT_THAT(list.GetSelected(), ElementsAre(3));
    // Ctrl+A must not get round the limit, and a click with Ctrl replaces the row instead of
    // adding one.
    QTest::keyClick(&list, Qt::Key_A, Qt::ControlModifier);
    Click(list, 0, Qt::ControlModifier);
    EXPECT_THAT(list.GetSelected(), ElementsAre(0));
}

TEST_F(ListCtrl, ClickOnACheckBoxChangesTheData)
{
    list.SetCheckBoxes(true);
    // A point near the left edge, inside the check box. The click in the middle of the cell
    // further down selects the row and leaves the tick alone.
    const QPoint box = list.visualRect(list.model()->index(2, 0)).topLeft() + QPoint(10, 10);
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, box);
    EXPECT_TRUE(list.parcels[2].checked);
    Click(list, 2);
    EXPECT_TRUE(list.parcels[2].checked);
    QTest::keyClick(&list, Qt::Key_Space);
    EXPECT_FALSE(list.parcels[2].checked);
}

TEST_F(ListCtrl, KeepsItsPlaceWhenRowsChange)
{
    // Equal rows, so that sorting by the precinct changes no places and the numbers below can be
    // compared.
    list.parcels.assign(1000, {"1", "Łęgi"_pl, "1"});
    list.UpdateVirtualSize(1000);
    // The wide column makes the list scroll sideways. Its scroll bar cuts values to its range, so
    // the layout must be done before 50 is set.
    list.setColumnWidth(1, 300);
    QApplication::processEvents();
    list.horizontalScrollBar()->setValue(50);
    list.SetTopIdx(500);
    list.SelectRow(505);
    list.QSort(1);
    list.parcels.pop_back();
    list.UpdateVirtualSize(999);
    // The point 5 pixels down lies in the topmost visible row.
    EXPECT_EQ(list.rowAt(5), 500);
    EXPECT_EQ(list.horizontalScrollBar()->value(), 50);
    EXPECT_EQ(list.columnWidth(1), 300);
    EXPECT_EQ(list.GetFocusedRow(), 505);
}

TEST_F(ListCtrl, TellsWhichCellWasActivated)
{
    QSignalSpy activated(&list, &CQvListCtrlEx::cellActivated);
    QTest::keyClick(&list, Qt::Key_End);
    QTest::keyClick(&list, Qt::Key_F2);
    QTest::mouseDClick(list.viewport(), Qt::LeftButton, {}, CellAt(list, 1, 2));
    // F2 reports the focused cell, which End has moved to the last row, and a double click the
    // cell under the mouse.
    EXPECT_THAT(activated, ElementsAre(QVariantList{4, 0}, QVariantList{1, 2}));
}

TEST_F(ListCtrl, WidthsOfColumnsAreRemembered)
{
    // Gives the width with which a new list appears, and may then leave another one behind. The
    // name has to be set before show(), because widths are kept under it.
    const auto widthAfter = [](const char* name, int newWidth) {
        ParcelList other;
        other.setObjectName(QLatin1StringView(name));
        other.show();
        const int width = other.columnWidth(1);
        if (newWidth)
            other.setColumnWidth(1, newWidth);
        other.hide();
        return width;
    };
    const int usual = widthAfter("parcels", 77);
    EXPECT_EQ(widthAfter("parcels", 0), 77);
    // A list with another name must not take over the 77.
    EXPECT_EQ(widthAfter("points", 0), usual);
}

TEST(ListWindow, MayChangeWhatACellShows)
{
    ParcelList list;
    // The cell comes as a reference and the handler runs within the signal, so its change is there
    // when the list goes on. The row is one of the data.
    QObject::connect(&list, &CQvListCtrlEx::cellShown, [&](int dataRow, int column, ListCell& cell) {
        if (column == 0)
            cell.text += list.parcels[std::size_t(dataRow)].area.empty() ? " ?" : "";
    });
    const auto shown = [&](int row) { return list.model()->index(row, 0).data().toString(); };
    EXPECT_EQ(shown(0), QStringLiteral("12/3"));
    EXPECT_EQ(shown(3), QStringLiteral("100 ?"));
    // The printed table has to show the same changed text as the screen.
    EXPECT_EQ(list.GetPrintedTable({}, false).text(3, 0), QStringLiteral("100 ?"));
}
