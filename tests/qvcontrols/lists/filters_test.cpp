/*
 * Checks column filters at three levels: the test made from a filter, the list that applies it and
 * the dialogs that fill it in. Passing() runs a test over plain texts without a list. Points is a
 * small filtered list whose Shown() gives the data rows in the order on the screen. In the dialog
 * tests a filter is handed over at the start and looked at after accept(), while the fixture
 * collects the messages of refused input. In the list, SetColumnFilter() comes first and
 * UpdateFilters() then brings the rows up to date.
 */
#include "qvcommon/text/codepage.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/kit/program.h"
#include "qvcontrols/lists/filterdlgs.h"
#include "qvcontrols/lists/qvfilteredlistctrlex.h"

#include <QAbstractButton>
#include <QLineEdit>
#include <QMenu>
#include <QTest>

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;
using namespace Qt::StringLiterals;

namespace {

using Texts = std::vector<std::string>;

// Keeps the order of the texts, so the expected ones are listed as they were given.
Texts Passing(ColumnType type, const ColumnFilter& filter, const Texts& texts)
{
    const qv::CellTest test = qv::MakeTest(type, filter);
    Texts passed;
    std::ranges::copy_if(texts, std::back_inserter(passed), test);
    return passed;
}

class Points : public CQvFilteredListCtrlEx
{
public:
    Points()
    {
        InsertColumn({.title = u"Numer"_s, .type = ColumnType::Text});
        InsertColumn({.title = u"Kod"_s, .type = ColumnType::Values});
        InsertColumn({.title = u"H"_s, .right = true, .type = ColumnType::Number});
        // The 0 is not the number of rows; that comes from GetFullDataRowCount(). The data are set
        // before this body runs and the overrides of Points already apply in it, so five rows can
        // be counted.
        UpdateVirtualSize(0);
    }
    ListCell GetDisplayInfo(int dataRow, int column) override
    {
        // The row is one of the data, whatever the filters hide or the sorting moves.
        return {data[std::size_t(dataRow)][std::size_t(column)]};
    }
    int GetFullDataRowCount() override { return int(data.size()); }
    std::vector<int> Shown() const
    {
        std::vector<int> rows;
        for (int row = 0; row < GetRowCount(); ++row)
            rows.push_back(GetIndex(row));
        return rows;
    }

    // The second column mixes cases and has spaces around one a, to show how values are compared
    // and collected.
    std::vector<Texts> data = {{"1", "b", "10"}, {"2", "A", "5"}, {"3", "b", ""}, {"4", "c", "12"}, {"5", " a ", "11"}};
};

struct FilterDialogs : testing::Test
{
    FilterDialogs()
    {
        qv::Program().answerBoxes = [this](const QString& text, const QvBoxOptions&) {
            messages.push_back(text);
            return QvButton::Ok;
        };
    }
    ~FilterDialogs() override { qv::Program().answerBoxes = {}; }
    // Finds the field by its object name, so these names are part of what the dialogs promise to
    // the tests.
    static void Fill(QDialog& dialog, const char* name, const QString& text)
    {
        dialog.findChild<QLineEdit*>(QLatin1StringView(name))->setText(text);
    }

    std::vector<QString> messages;
};

} // namespace

TEST(ColumnFilter, LetsTheRightTextsPass)
{
    // Both limits belong to the range: 10 and 20 pass, 9.99 and 21 do not. 15,5 is read as a
    // number, and an empty text passes no limit.
    const Texts numbers = {"10", "15.5", "20", "9.99", "21", "", "15,5"};
    EXPECT_THAT(Passing(ColumnType::Number, {.minimum = 10, .maximum = 20}, numbers),
                ElementsAre("10", "15.5", "20", "15,5"));
    EXPECT_THAT(Passing(ColumnType::Number, {.onlyEmpty = true}, numbers), ElementsAre(""));

    const Texts words = {"xABy", "Abc", "xab", "", "żółty"_pl};
    // Without wildcards the pattern may stand anywhere in the text, in any case. With them it has
    // to cover the whole text, so a% takes Abc and leaves xABy.
    EXPECT_THAT(Passing(ColumnType::Text, {.pattern = "ab"}, words), ElementsAre("xABy", "Abc", "xab"));
    EXPECT_THAT(Passing(ColumnType::Text, {.pattern = "a%", .wildcards = true}, words), ElementsAre("Abc"));
    // The _ stands for one letter and % for any rest: Ż, ó, Ł and then ty. Polish letters match in
    // either case too.
    EXPECT_THAT(Passing(ColumnType::Text, {.pattern = "Ż_Ł%"_pl, .wildcards = true}, words), ElementsAre("żółty"_pl));
    EXPECT_THAT(Passing(ColumnType::Text, {.onlyEmpty = true}, words), ElementsAre(""));

    // An empty text is neither yes nor no, so it passes neither filter.
    const Texts answers = {"1", "Tak", "TAK!", "0", "Nie", ""};
    EXPECT_THAT(Passing(ColumnType::YesNo, {.yes = true}, answers), ElementsAre("1", "Tak", "TAK!"));
    EXPECT_THAT(Passing(ColumnType::YesNo, {.yes = false}, answers), ElementsAre("0", "Nie"));

    // The latest day itself still passes. Texts that are no dates fail even though no earliest day
    // is set.
    const Texts dates = {"2024-01-31", "2023-12-01", "2024-02-01", "abc", ""};
    EXPECT_THAT(Passing(ColumnType::Date, {.latest = CQvDateTime(2024, 1, 31)}, dates),
                ElementsAre("2024-01-31", "2023-12-01"));

    // A value must equal the whole text, apart from case. The empty value has to be listed for
    // empty cells to pass, and with no values nothing passes.
    EXPECT_THAT(Passing(ColumnType::Values, {.values = {"Ab", ""}}, {"aB", "AB", "b", ""}),
                ElementsAre("aB", "AB", ""));
    EXPECT_THAT(Passing(ColumnType::Values, {}, {"a", ""}), IsEmpty());
    // For this type onlyEmpty lets the filled cell pass, and its absence the empty one.
    EXPECT_THAT(Passing(ColumnType::Filled, {.onlyEmpty = true}, {"a", ""}), ElementsAre("a"));
    EXPECT_THAT(Passing(ColumnType::Filled, {}, {"a", ""}), ElementsAre(""));
}

TEST(FilteredList, KeepsOrderAndSelection)
{
    Points list;
    list.QSort(0);
    list.SetSortDirect(0, -1);
    list.QSort();
    // Data rows 1, 3 and 4. The first filter keeps all three, since A and a with spaces count as
    // a; the second drops row 1, whose 5 is below 11. Rows 4 and 3 remain, in descending order.
    list.SetSelected({1, 3, 4});
    list.SetColumnFilter(1, {.active = true, .values = {"a", "c"}});
    list.SetColumnFilter(2, {.active = true, .minimum = 11});
    list.UpdateFilters();
    EXPECT_THAT(list.Shown(), ElementsAre(4, 3));
    EXPECT_THAT(list.GetSelected(), ElementsAre(4, 3));
    EXPECT_EQ(list.GetColumn(1).title, u"*Kod"_s);
    list.RemoveColumnFilters();
    list.UpdateFilters();
    EXPECT_THAT(list.Shown(), ElementsAre(4, 3, 2, 1, 0));
    // Row 1 lost its selection when it was hidden and does not get it back.
    EXPECT_THAT(list.GetSelected(), ElementsAre(4, 3));
    EXPECT_EQ(list.GetColumn(1).title, u"Kod"_s);
    // The dictionary follows the order of the data and not the sorting. It trims spaces and lists
    // b once, but keeps A and a apart.
    EXPECT_THAT(list.GetColumnDictionary(1), ElementsAre("b", "A", "c", "a"));
}

TEST(FilteredList, MenuOffersFiltersAndSumsOnlyWhereTheyFit)
{
    Points list;
    list.resize(500, 300);
    list.show();
    list.SetColumnFilter(2, {.active = true});
    const auto offered = [&](int column) {
        QMenu menu;
        list.AppendDefaultPopupMenu(menu, list.visualRect(list.model()->index(0, column)).center());
        QStringList texts;
        // Separators are actions with an empty text. The first four entries are enough to see the
        // filter commands and what follows them.
        for (const QAction* action : menu.actions().first(4))
            texts += action->text();
        return texts;
    };
    EXPECT_THAT(offered(2), ElementsAre(u"&Filtruj według kolumny 'H'..."_s, u"Usuń filtr według kolumny 'H'"_s,
                                        u"Usuń filtry według kolumn"_s, u""_s));
    // Column 1 has no filter of its own, so just the command that removes them all is there.
    // Sorting follows directly, with no sum for a column of values.
    EXPECT_THAT(offered(1), ElementsAre(u"&Filtruj według kolumny 'Kod'..."_s, u"Usuń filtry według kolumn"_s, u""_s,
                                        u"&Sortuj..."_s));
}

TEST_F(FilterDialogs, NumberLimitsAreChecked)
{
    ColumnFilter filter;
    CQvListCtrlExNumericFilter dialog(ColumnType::Number, u"H"_s, filter);
    // In turn: no limit at all, a minimum above the maximum, and a text that is no number. Each
    // has its own message and leaves the filter inactive.
    const std::vector<std::pair<QString, QString>> wrong = {{u""_s, u""_s}, {u"10"_s, u"2"_s}, {u"x"_s, u""_s}};
    for (const auto& [minimum, maximum] : wrong) {
        Fill(dialog, "minimum", minimum);
        Fill(dialog, "maximum", maximum);
        dialog.accept();
        EXPECT_FALSE(filter.active);
    }
    ASSERT_EQ(messages.size(), 3u);
    EXPECT_TRUE(messages[0].startsWith(u"Nie ustawiono"_s));
    EXPECT_TRUE(messages[1].startsWith(u"Wartość minimalna"_s));
    EXPECT_TRUE(messages[2].contains(u"Nieprawidłowa wartość"_s));

    Fill(dialog, "minimum", u""_s);
    // One limit is enough. With no minimum -3 passes, and 5,5 includes 5.5 but not 6.
    Fill(dialog, "maximum", u"5,5"_s);
    dialog.accept();
    EXPECT_TRUE(filter.active);
    EXPECT_THAT(Passing(ColumnType::Number, filter, {"-3", "0", "5.5", "6"}), ElementsAre("-3", "0", "5.5"));
}

TEST_F(FilterDialogs, OnlyEmptyNeedsNothingElse)
{
    // Starts with a pattern and wildcards to show that choosing only empty cells clears both.
    ColumnFilter filter{.pattern = "x", .wildcards = true};
    CQvListCtrlExStringFilter text(u"Kod"_s, filter);
    Fill(text, "pattern", u""_s);
    text.accept();
    EXPECT_THAT(messages, ElementsAre(u"Nie podano wzorca poszukiwania."_s));
    text.findChild<QAbstractButton*>(u"onlyEmpty"_s)->click();
    text.accept();
    EXPECT_TRUE(filter.active && filter.onlyEmpty && filter.pattern.empty() && !filter.wildcards);

    ColumnFilter date;
    CQvListCtrlExNumericFilter dates(ColumnType::Date, u"Data"_s, date);
    // Refused as long as no date is given; ticking onlyEmpty makes the same dialog acceptable.
    dates.accept();
    EXPECT_FALSE(date.active);
    dates.findChild<QAbstractButton*>(u"onlyEmpty"_s)->click();
    dates.accept();
    EXPECT_TRUE(date.active && date.onlyEmpty);
}

TEST_F(FilterDialogs, ValuesAreTickedInTheirOrder)
{
    ColumnFilter filter;
    CQvListCtrlExListFilter dialog(u"Kod"_s, {"b", "A", "c"}, filter);
    dialog.show();
    dialog.accept();
    EXPECT_THAT(messages, ElementsAre(u"Nie wybrano żadnego elementu do filtrowania."_s));

    auto* values = dialog.findChild<CQvListCtrlEx*>(u"values"_s);
    // The values were given as b, A, c and are shown sorted, so the first row on the screen is A.
    EXPECT_EQ(values->GetDisplayInfo(values->GetIndex(0), 0).text, "A");
    // Space ticks all selected rows and not just the focused one. The filter gets them in the
    // order shown: A, then b.
    values->SetSelected({0, 1});
    values->SetFocusedRow(0);
    QTest::keyClick(values, Qt::Key_Space);
    dialog.accept();
    EXPECT_THAT(filter.values, ElementsAre("A", "b"));
}
