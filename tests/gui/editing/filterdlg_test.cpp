/*
 * Works the filter window and its sorting window as a user would, by choosing a field, pressing
 * buttons by their captions and typing, then reads back the list rows and the query. Queries are
 * made from SELECT text and passed by pointer, and the window leaves them alone until accept()
 * writes the result into them. The last row of the condition list is blank and marks the end, and
 * a new condition goes in above the current row. Objects, codes and tables come from the attribute
 * fixture, so the expected captions and units are those of its register.
 */
#include "../../core/attributes/attributesfixture.h"
#include "../shell/shellfixture.h"
#include "gui/editing/selection/filterdlg.h"
#include "gui/editing/selection/filtersortdlg.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/controls/datetimectrl.h"
#include "qvcontrols/test/windows.h"

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QPushButton>
#include <QRadioButton>
#include <QTest>
#include <QToolButton>

using namespace Qt::StringLiterals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// Texts in display order. The blank closing row of a condition list comes out as an empty string,
// so expectations have to name it too.
std::vector<std::string> Lines(const QListWidget& list)
{
    std::vector<std::string> lines;
    for (int i = 0; i < list.count(); ++i)
        lines.push_back(FromQt(list.item(i)->text()));
    return lines;
}

// The caption must match exactly, with its ampersand, and the first match among the descendants is
// clicked. QAbstractButton covers push, tool and radio buttons alike. Qt ignores click() on a
// disabled button, so pressing one does not fail here and shows up only in what the test checks
// next.
void Press(QWidget& dialog, const QString& text)
{
    for (QAbstractButton* button : dialog.findChildren<QAbstractButton*>())
        if (button->text() == text)
            return button->click();
    FAIL() << text.toStdString();
}

// Adds no behaviour to the window, only access to its controls by object name. The name must
// belong to a child of the requested type, since the result is dereferenced at once.
class Filter : public CFilterDlg
{
public:
    using CFilterDlg::CFilterDlg;

    template <typename Control>
    Control& Find(const QString& name) const
    {
        return *findChild<Control*>(name);
    }
    QListWidget& Conditions() const { return Find<QListWidget>(u"conditions"_s); }
    QLineEdit& Edit() const { return Find<QLineEdit>(u"valueEdit"_s); }
    QComboBox& List() const { return Find<QComboBox>(u"valueList"_s); }

    // ASSERT_EQ leaves just this method, so after a wrong field name the test goes on with the
    // field that was current before.
    void Choose(const QString& field) const
    {
        auto& fields = Find<QListWidget>(u"fields"_s);
        const auto found = fields.findItems(field, Qt::MatchExactly);
        ASSERT_EQ(found.size(), 1) << field.toStdString();
        fields.setCurrentItem(found.front());
    }
    // The order matters: the field decides which comparisons and value controls are offered, so it
    // has to be chosen before the other two.
    void Add(const QString& field, const QString& comparison, const QString& value)
    {
        Choose(field);
        Press(*this, comparison);
        // Fills each line edit in the value area, so the caller need not know whether the field
        // shows a plain edit or a list with an edit inside.
        for (auto* line : findChild<QWidget*>(u"value"_s)->findChildren<QLineEdit*>())
            line->setText(value);
        Press(*this, u"&Dodaj"_s);
    }
    // The index is the place in the menu of reasons. Place 0 gives no reason and returns to an
    // ordinary value.
    void ChooseNilReason(int index) const { Find<QToolButton>(u"nilReasons"_s).menu()->actions().at(index)->trigger(); }
};

class FilterDlgTest : public AttributesTest
{
protected:
    QUERYSTC Query(const std::string& text) const { return ExecuteSelect(*codes, text).value; }
    int Number(std::string_view code) const { return Code(code).number; }
};

} // namespace

TEST_F(FilterDlgTest, ConditionsAreAppendedInsertedAndRemoved)
{
    QUERYSTC query = Query("SELECT * FROM \"Houses\" WHERE NOTE = 'old'");
    Filter dialog(database, {}, {&query});
    EXPECT_EQ(dialog.windowTitle(), u"Filtr - Houses"_s);

    // With the blank row current, LUB lands on the condition already there, because the new one
    // will follow it and has nothing after itself to be joined to.
    Press(dialog, u"&LUB"_s);
    dialog.Add(u"Size"_s, u">="_s, u"2,5"_s);
    EXPECT_THAT(Lines(dialog.Conditions()), ElementsAre("Note = 'old' LUB", "Size >= '2.5000' ha", ""));
    EXPECT_EQ(dialog.Conditions().currentRow(), 2);

    dialog.Conditions().setCurrentRow(0);
    // Inserted above the first row, the new condition carries ORAZ itself, towards the row it
    // pushes down.
    Press(dialog, u"&ORAZ"_s);
    dialog.Add(u"Kind"_s, u"JAK"_s, u"0*"_s);
    EXPECT_THAT(Lines(dialog.Conditions()),
                ElementsAre("Kind JAK '0*' ORAZ", "Note = 'old' LUB", "Size >= '2.5000' ha", ""));
    // Mixed connectives are grouped from the right, and the label spells this out. With two rows
    // left there is one connective and no doubt, so the label is hidden further down.
    EXPECT_THAT(FromQt(dialog.Find<QLabel>(u"order"_s).text()), HasSubstr("1 ORAZ (2 LUB 3)"));
    EXPECT_EQ(dialog.Conditions().currentRow(), 1);

    // Removing the last condition also takes LUB from the row before it, and the current row moves
    // up to that condition instead of the blank row.
    dialog.Conditions().setCurrentRow(2);
    Press(dialog, u"&Usuń wiersz"_s);
    EXPECT_THAT(Lines(dialog.Conditions()), ElementsAre("Kind JAK '0*' ORAZ", "Note = 'old'", ""));
    EXPECT_TRUE(dialog.Find<QLabel>(u"order"_s).isHidden());
    EXPECT_EQ(dialog.Conditions().currentRow(), 1);
    // The blank row cannot be removed: two conditions and the blank one still make three.
    dialog.Conditions().setCurrentRow(2);
    Press(dialog, u"&Usuń wiersz"_s);
    EXPECT_EQ(dialog.Conditions().count(), 3);

    EXPECT_EQ(query.conditions.size(), 1U); // until OK
    dialog.accept();
    EXPECT_EQ(QueryGetSelectText(query), "SELECT * FROM \"Houses\" WHERE KIND LIKE '0*' AND NOTE = 'old'  ");
}

TEST_F(FilterDlgTest, NumbersAreStoredInTheBaseUnit)
{
    const qv::test::OwnSettings settings;
    qv::test::BoxAnswers boxes;
    QUERYSTC query = Query("SELECT * FROM \"Houses\"");
    Filter dialog(database, {}, {&query});
    // Text that is no number brings up a message naming the field, and no row is added.
    dialog.Add(u"Size"_s, u"="_s, u"two"_s);
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("Size")));
    EXPECT_THAT(Lines(dialog.Conditions()), ElementsAre(""));
    dialog.Add(u"Size"_s, u"="_s, u"2"_s);
    dialog.accept();
    ASSERT_EQ(query.conditions.size(), 1U);
    // The user types hectares and the query keeps square metres: 2 ha * 10 000 = 20000.
    EXPECT_EQ(query.conditions[0].value, "20000");
}

TEST_F(FilterDlgTest, AReasonTakesThePlaceOfTheValue)
{
    QUERYSTC query = Query("SELECT * FROM \"Houses\"");
    Filter dialog(database, {}, {&query});
    dialog.Choose(u"Kind"_s);
    EXPECT_FALSE(dialog.List().isHidden());
    // Kind normally offers a list. A reason swaps it for the edit, made read-only so that the
    // shown reason cannot be typed over.
    dialog.ChooseNilReason(2);
    EXPECT_FALSE(dialog.Edit().isHidden());
    EXPECT_TRUE(dialog.Edit().isReadOnly());
    EXPECT_EQ(dialog.Edit().text(), u"<brak danych>"_s);
    Press(dialog, u"&Dodaj"_s);
    // A field without reasons is asked for its value all the same.
    dialog.Add(u"Note"_s, u"="_s, {});
    dialog.Choose(u"Size"_s);
    dialog.ChooseNilReason(0);
    EXPECT_FALSE(dialog.Edit().isReadOnly());
    EXPECT_EQ(dialog.Edit().text(), QString());

    // Size is still chosen but its edit is empty, so accept() adds no third condition. The two
    // stored ones are Kind with its reason and Note with an empty value.
    dialog.accept();
    ASSERT_EQ(query.conditions.size(), 2U);
    EXPECT_EQ(query.conditions[0].nilReason, NILREASON::Missing);
    EXPECT_EQ(query.conditions[0].value, "");
    EXPECT_EQ(query.conditions[1].nilReason, NILREASON::None);
}

TEST_F(FilterDlgTest, EveryFieldHasItsControl)
{
    Add(Make("HOUSE", {{"MJS.n", "Wzorcowa"}}));
    Add(Make("SHED", {{"MJS.n", "Wzorcowa"}}));
    QUERYSTC query = Query("SELECT * FROM \"Houses\"");
    // MARK is passed as well but does not come up under Kod, where a Houses query offers just
    // SHED.
    Filter dialog(database, {Number("SHED"), Number("MARK")}, {&query});
    const auto offered = [&](const QString& field) {
        dialog.Choose(field);
        EXPECT_FALSE(dialog.List().isHidden());
        std::vector<std::string> texts;
        for (int i = 0; i < dialog.List().count(); ++i)
            texts.push_back(FromQt(dialog.List().itemText(i)));
        return texts;
    };
    EXPECT_THAT(offered(u"Kod"_s), ElementsAre("SHED - Shed"));
    // These choices come from the register: neither object was given a use.
    EXPECT_THAT(offered(u"Usage.Use"_s), ElementsAre("a - living", "b - work"));
    // Both objects lie in the same town, which is offered once.
    EXPECT_THAT(offered(u"Town"_s), ElementsAre("Wzorcowa"));

    dialog.Choose(u"Seen"_s);
    auto& date = dialog.Find<CQvDateTimeCtrl>(u"valueDate"_s);
    EXPECT_FALSE(date.isHidden());
    EXPECT_TRUE(dialog.List().isHidden());
    // The date starts out null, so a date is not put into a condition unless somebody sets it.
    EXPECT_TRUE(date.GetDateTime().IsNull());
    date.SetDateTime(CQvDateTime(2024, 5, 6, 13, 45));
    Press(dialog, u"&Dodaj"_s);
    dialog.accept();
    EXPECT_EQ(query.conditions.at(0).value, "2024-05-06 13:45:00");
}

TEST_F(FilterDlgTest, OkTakesATypedConditionAlong)
{
    QUERYSTC query = Query("SELECT * FROM \"Houses\"");
    Filter dialog(database, {}, {&query});
    dialog.Add(u"Note"_s, u"="_s, u"old"_s);
    dialog.Choose(u"Size"_s);
    dialog.Edit().setText({});
    // Real key strokes are needed, because setText() emits no textEdited() and clears the modified
    // mark of a line edit.
    QTest::keyClicks(&dialog.Edit(), u"x"_s);
    qv::test::BoxAnswers boxes;
    // The typed x is no number for Size, so accept() shows a message and does not finish the
    // window. The user can go on, and the refused text leaves nothing in the query.
    dialog.accept();
    EXPECT_EQ(boxes.texts.size(), 1U); // no number
    EXPECT_EQ(dialog.result(), 0);
    dialog.Choose(u"Note"_s);
    QTest::keyClicks(&dialog.Edit(), u"new"_s);
    dialog.accept();
    ASSERT_EQ(query.conditions.size(), 2U);
    EXPECT_EQ(query.conditions.back().value, "new");
}

// The first query serves as the model for the rest. Only Note exists in both tables, so the
// condition and sort field on FLOORS are dropped from Houses, and Marks loses its own NRI
// condition and takes over what is left.
TEST_F(FilterDlgTest, SeveralQueriesShareWhatTheirTablesShare)
{
    QUERYSTC houses = Query("SELECT * FROM \"Houses\" WHERE NOTE = 'x' OR FLOORS = '2' ORDER BY NOTE,FLOORS DESC");
    QUERYSTC marks = Query("SELECT * FROM \"Marks\" WHERE NRI = '5'");
    Filter dialog(database, {}, {&houses, &marks});
    EXPECT_EQ(dialog.windowTitle(), u"Filtr - Houses, ..."_s);
    EXPECT_THAT(Lines(dialog.Find<QListWidget>(u"fields"_s)), ElementsAre("Note"));
    dialog.accept();
    // DESC stays although FLOORS, the field it was written after, is gone: the direction belongs
    // to the whole query.
    EXPECT_EQ(QueryGetSelectText(houses), "SELECT * FROM \"Houses\" WHERE NOTE = 'x'  ORDER BY NOTE DESC");
    EXPECT_EQ(QueryGetSelectText(marks), "SELECT * FROM \"Marks\" WHERE NOTE = 'x'  ORDER BY NOTE DESC");
    // The condition must point to the field definition found through its own table, not simply be
    // carried over from Houses.
    EXPECT_EQ(marks.conditions.at(0).field, codes->GetTableFieldDef("NOTE", marks.table));
}

TEST_F(FilterDlgTest, SortFieldsMoveBetweenTheLists)
{
    QUERYSTC query = Query("SELECT * FROM \"Houses\" ORDER BY NOTE");
    const FIELDDEFSTC* note = codes->GetTableFieldDef("NOTE", query.table);
    const FIELDDEFSTC* floors = codes->GetTableFieldDef("FLOORS", query.table);
    // Both fields are passed, but Note already sorts the query, so it starts among the chosen ones
    // and Floors alone is offered.
    CFilterSortDlg dialog(query, {floors, note});
    const auto& offered = *dialog.findChild<QListWidget*>(u"offered"_s);
    const auto& chosen = *dialog.findChild<QListWidget*>(u"chosen"_s);
    Press(dialog, u"&Dodaj ->"_s);
    EXPECT_THAT(Lines(offered), IsEmpty());
    EXPECT_THAT(Lines(chosen), ElementsAre("Note", "Floors"));
    EXPECT_FALSE(dialog.findChild<QPushButton*>(u"add"_s)->isEnabled());
    Press(dialog, u"<- &Usuń"_s);
    EXPECT_THAT(Lines(offered), ElementsAre("Note"));
    Press(dialog, u"malejącym"_s);
    // Both moves and the new direction have been made in the window, yet the query keeps Note
    // until accept().
    EXPECT_THAT(query.sortFields, ElementsAre(note));
    dialog.accept();
    EXPECT_THAT(query.sortFields, ElementsAre(floors));
    EXPECT_TRUE(query.descending);
}

TEST_F(FilterDlgTest, LooksRight)
{
    QUERYSTC query = Query("SELECT * FROM \"Houses\" WHERE KIND = '01 - Budynek' AND SIZE > '20000' ORDER BY NOTE");
    EXPECT_THAT(qv::test::CheckLook(u"filter"_s,
                                    [&] {
                                        // The vectors are written out in full because make_unique
                                        // cannot forward a braced list.
                                        auto dialog =
                                            std::make_unique<Filter>(database, std::vector<int>(), std::vector{&query});
                                        dialog->Choose(u"Size"_s);
                                        return dialog;
                                    }),
                IsEmpty());
    const std::vector offered = {codes->GetTableFieldDef("FLOORS", query.table),
                                 codes->GetTableFieldDef("NOTE", query.table)};
    EXPECT_THAT(qv::test::CheckLook(u"filter-sort"_s, [&] { return std::make_unique<CFilterSortDlg>(query, offered); }),
                IsEmpty());
}
