// A gallery of the lists and their dialogs with the data of a village; QV_SHOTS names a folder for the pictures.
#include "parcellist.h"
#include "qvcontrols/controls/checktree.h"
#include "qvcontrols/lists/askforsinglerowdatadlg.h"
#include "qvcontrols/lists/filterdlgs.h"
#include "qvcontrols/lists/qvfilteredlistctrlex.h"
#include "qvcontrols/lists/selectsortcolumnsdlg.h"
#include "qvcontrols/printing/textdlg.h"
#include "qvcontrols/test/windows.h"

#include <QMenu>
#include <QPainter>
#include <QPixmap>
#include <QVBoxLayout>

#include <gmock/gmock.h>

using qv::test::CheckLook;
using testing::IsEmpty;
using namespace Qt::StringLiterals;

namespace {

QIcon PointSign(const QColor& colour)
{
    QPixmap picture(16, 16);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(colour);
    painter.drawEllipse(3, 3, 10, 10);
    return picture;
}

// A filtered list of 40 rows whose texts, signs and ticks are worked out from the row number, so
// that its pictures come out alike each time. Columns are numbered in the order they are inserted;
// the filter and the cases of GetDisplayInfo rely on that.
class PointList : public CQvFilteredListCtrlEx
{
public:
    explicit PointList(QWidget* parent = nullptr) : CQvFilteredListCtrlEx(parent)
    {
        InsertColumn({.title = u"Numer punktu"_s, .width = 120, .type = ColumnType::Text});
        InsertColumn({.title = u"Kod"_s, .width = 150, .type = ColumnType::Values});
        InsertColumn(
            {.title = u"X [m]"_s, .width = 100, .sortAs = SortAs::Value, .right = true, .type = ColumnType::Number});
        InsertColumn(
            {.title = u"Y [m]"_s, .width = 100, .sortAs = SortAs::Value, .right = true, .type = ColumnType::Number});
        InsertColumn({.title = u"Data pomiaru"_s, .width = 100, .type = ColumnType::Date});
        SetCheckBoxes(true);
        // X comes from GetDisplayInfo: row 9 has 5788009.25 and falls out, row 10 has 5788010.25
        // and stays, which leaves rows 10 to 39. The rows selected below must lie among them to be
        // seen.
        SetColumnFilter(2, {.active = true, .minimum = 5'788'010});
        // The 0 is not the number of data rows, which GetFullDataRowCount gives as 40. Calls from
        // here already reach the overrides of this class, since its base is complete when this
        // body runs.
        UpdateVirtualSize(0);
        QSort(0);
        SetSelected({12, 13, 15});
        // SetSelected takes data rows, but the focus wants a place in the view; the filter has
        // moved data row 13 away from place 13.
        SetFocusedRow(GetViewPos(13));
    }

    ListCell GetDisplayInfo(int dataRow, int column) override
    {
        static const std::vector<std::string> codes = {"Punkt graniczny"_pl, "Słup oświetleniowy"_pl, "Studzienka"_pl};
        const std::string place = std::to_string(dataRow);
        switch (column) {
        case 0:
            return {.text = "10" + place, .icon = PointSign(dataRow % 3 ? Qt::darkGreen : Qt::red)};
        case 1:
            return {.text = codes[std::size_t(dataRow % 3)], .bold = dataRow % 3 == 0};
        case 4:
            // Every fifth row has no date. The day runs from 1 to 9, so one fixed 0 in front of it
            // is enough: row 17 gives 17 % 9 + 1 = 9 and thus 2024-05-09.
            return {.text = dataRow % 5 ? "2024-05-0" + std::to_string(dataRow % 9 + 1) : "", .italic = true};
        default:
            // Pads the row number to two digits: row 7 gives 5788007.25 in column 2 and 6501207.25
            // in column 3. A number of three digits would make 2 - place.size() wrap round to a
            // huge length, so GetFullDataRowCount may not go beyond 100.
            return {.text = (column == 2 ? "57880" : "65012") + std::string(2 - place.size(), '0') + place + ".25",
                    .colour = dataRow % 7 ? QColor() : QColor(Qt::red)};
        }
    }
    bool GetCheckInfo(int dataRow) override { return dataRow % 2; }
    int GetFullDataRowCount() override { return 40; }
};

// A list fills a window of its own, as most dialogs of the program have it.
template <typename List>
auto WindowOf(const QString& title)
{
    // The layout makes the list a child of the window, so the returned pair holds the one owner
    // and a plain pointer that is valid only as long as the window is.
    auto window = std::make_unique<QWidget>();
    window->setWindowTitle(title);
    auto* layout = new QVBoxLayout(window.get());
    auto* list = new List;
    layout->addWidget(list);
    window->resize(window->fontMetrics().averageCharWidth() * 100, window->fontMetrics().height() * 22);
    window->show();
    list->setFocus();
    return std::pair(std::move(window), list);
}

// One street is empty, to show how the filter and the rows to pick from present a missing text.
const std::vector<std::string> streets = {"Łąkowa"_pl, "Ściegiennego"_pl, "Źródlana"_pl, "", "Ćwiklińskiej"_pl};

} // namespace

TEST(ListLook, Lists)
{
    EXPECT_THAT(CheckLook(u"list"_s, [] { return WindowOf<PointList>(u"Punkty"_s).first; }), IsEmpty());
    EXPECT_THAT(CheckLook(u"list-edited"_s,
                          [] {
                              auto [window, list] = WindowOf<PointList>(u"Punkty"_s);
                              // Handles the waiting show and layout events first, so that the
                              // cells have their places when the editor opens on one.
                              QApplication::processEvents();
                              list->StartEditExtCtrl(3, 1);
                              // A name from a structured binding is not moved by a plain return,
                              // and a unique_ptr cannot be copied.
                              return std::move(window);
                          }),
                IsEmpty());
    EXPECT_THAT(CheckLook(u"list-date"_s,
                          [] {
                              auto [window, list] = WindowOf<PointList>(u"Punkty"_s);
                              QApplication::processEvents();
                              list->StartDateTimeCtrl(CQvDateTimeCtrl::Date, true, 5, 4);
                              return std::move(window);
                          }),
                IsEmpty());
    EXPECT_THAT(CheckLook(u"list-menu"_s,
                          [list = std::make_shared<PointList>()] {
                              // The list is made in the capture, not here, so it still exists
                              // after the menu has been handed out; shared_ptr keeps the lambda
                              // copyable.
                              auto menu = std::make_unique<QMenu>();
                              list->AppendDefaultPopupMenu(*menu, {300, 50});
                              return menu;
                          }),
                IsEmpty());
}

TEST(ListLook, Dialogs)
{
    std::vector<CSortCol> keys = {{1, 1}, {0, -1}};
    EXPECT_THAT(CheckLook(u"sort"_s,
                          [&] {
                              return std::make_unique<CSelectSortColumnsDlg>(
                                  std::vector<CSelectSortColumnsDlg::Column>{
                                      {0, u"Numer punktu"_s}, {1, u"Kod"_s}, {2, u"X [m]"_s}, {3, u"Data pomiaru"_s}},
                                  keys);
                          }),
                IsEmpty());
    // One filter serves all the filter dialogs: a minimum for numbers, an earliest date for dates
    // and a pattern for texts. The chosen values are added only before the last of them.
    ColumnFilter filter{.minimum = 12.5, .earliest = CQvDateTime(2024, 1, 31), .pattern = "Łąk%"_pl};
    for (const ColumnType type : {ColumnType::YesNo, ColumnType::Number, ColumnType::Date})
        EXPECT_THAT(
            CheckLook(u"filter-%1"_s.arg(int(type)),
                      [&] { return std::make_unique<CQvListCtrlExNumericFilter>(type, u"Powierzchnia"_s, filter); }),
            IsEmpty());
    EXPECT_THAT(
        CheckLook(u"filter-text"_s, [&] { return std::make_unique<CQvListCtrlExStringFilter>(u"Ulica"_s, filter); }),
        IsEmpty());
    filter.values = {streets[1]};
    EXPECT_THAT(CheckLook(u"filter-values"_s,
                          [&] { return std::make_unique<CQvListCtrlExListFilter>(u"Ulica"_s, streets, filter); }),
                IsEmpty());
    SearchedText searched{"Łąkowa"_pl};
    EXPECT_THAT(CheckLook(u"find"_s, [&] { return std::make_unique<FindTextDlg>(searched); }), IsEmpty());

    const std::vector<ListColumn> columns = {{.title = u"Numer działki"_s}, {.title = u"Ulica"_s, .width = 200}};
    std::vector<CQvAskForSingleRowDataDlg::Row> rows;
    // The cells stand in the order of the columns above: row 2 has the id 2 and shows 14/2 with
    // the third street.
    for (std::size_t i = 0; i < streets.size(); ++i)
        rows.push_back({std::to_string(i), {std::to_string(i * 7) + "/2", streets[i]}});
    EXPECT_THAT(CheckLook(u"pick"_s,
                          [&] {
                              return std::make_unique<CQvAskForSingleRowDataDlg>(
                                  u"Wybierz działkę"_s, columns, rows,
                                  CQvAskForSingleRowDataDlg::Options{.browse = true, .show = true, .create = true});
                          }),
                IsEmpty());
}

TEST(ListLook, Reading)
{
    // The functions below open their windows themselves, so the window is looked up by its object
    // name. The unique_ptr takes it over and deletes it when it is done with; it is empty if no
    // such window is open.
    const auto window = [](const char* name) {
        for (QWidget* open : QApplication::topLevelWidgets())
            if (open->objectName() == QLatin1StringView(name))
                return std::unique_ptr<QWidget>(open);
        return std::unique_ptr<QWidget>();
    };
    EXPECT_THAT(CheckLook(u"text"_s,
                          [&] {
                              QvDisplayTxt(
                                  u"Działka 141201_1.0001.12/3\n  Właściciel: Żaneta Śliwińska\n"_s.repeated(9), false,
                                  u"Opis"_s, true, nullptr, true);
                              return window("displayText");
                          }),
                IsEmpty());
    EXPECT_THAT(CheckLook(u"html"_s,
                          [&] {
                              QvDisplayHTMLDlg(
                                  "<h2>Działka 12/3</h2><table border=1 cellpadding=4><tr><th>Użytek</th>"
                                  "<th>Pow.</th></tr><tr><td>Ł IV</td><td align=right>0.54</td></tr></table>",
                                  "text/html", u"Opis"_s, nullptr, true);
                              return window("displayHtml");
                          }),
                IsEmpty());
    EXPECT_THAT(CheckLook(u"tree"_s,
                          [] {
                              auto tree = std::make_unique<CQvTreeCtrl>();
                              for (const QString& group : {u"Budynki"_s, u"Sieci uzbrojenia"_s}) {
                                  auto* parent = new QTreeWidgetItem(tree.get(), {group});
                                  // Only names longer than 10 letters are ticked: Mieszkalne has
                                  // exactly 10 and stays open, the other has 20. With the call
                                  // after the loops the picture has one group ticked in part and
                                  // one in full.
                                  for (const QString& code : {u"Mieszkalne"_s, u"Gospodarcze i garaże"_s})
                                      tree->SetCheck(new QTreeWidgetItem(parent, {code}), code.size() > 10);
                              }
                              tree->SetCheck(tree->topLevelItem(1), true);
                              tree->expandAll();
                              return tree;
                          }),
                IsEmpty());
}
