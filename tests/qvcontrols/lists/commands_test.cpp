/*
 * Checks what the list's context menu offers and does, how rows are copied, summed and searched,
 * and how the dialog for sort keys puts its result together. The fixture shows a list and takes
 * over the program's message boxes: their texts go to messages and the first button is the answer,
 * so a command runs to its end within the call that started it. Offered() and Choose() build a new
 * menu for one cell, and the tests then look at messages, the clipboard or the selection.
 */
#include "parcellist.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/kit/program.h"
#include "qvcontrols/lists/selectsortcolumnsdlg.h"

#include <QApplication>
#include <QClipboard>
#include <QMenu>
#include <QPushButton>
#include <QRadioButton>
#include <QTest>

#include <gmock/gmock.h>

using testing::Contains;
using testing::ElementsAre;
using testing::Not;
using namespace Qt::StringLiterals;

namespace {

struct ListCommands : testing::Test
{
    ListCommands()
    {
        list.resize(400, 300);
        list.show();
        qv::Program().answerBoxes = [this](const QString& text, const QvBoxOptions& options) {
            messages.push_back(text);
            return options.buttons.front().answer;
        };
    }
    // The function holds a pointer to this fixture, so it must be gone from the global Program()
    // before the fixture is.
    ~ListCommands() override { qv::Program().answerBoxes = {}; }

    QStringList Offered(int row, int column)
    {
        QMenu menu;
        const QPoint place = list.visualRect(list.model()->index(row, column)).center();
        list.AppendDefaultPopupMenu(menu, place);
        // The second call must find the commands in the menu and add nothing, or their texts would
        // come out twice.
        list.AppendDefaultPopupMenu(menu, place);
        QStringList texts;
        for (const QAction* action : menu.actions())
            texts += action->text();
        return texts;
    }
    // Triggers the first command whose text starts with the given beginning, ampersand included.
    // FAIL() returns from the function it stands in, so this one has to be void, and the calling
    // test goes on after it.
    void Choose(int row, int column, const QString& beginning)
    {
        QMenu menu;
        list.AppendDefaultPopupMenu(menu, list.visualRect(list.model()->index(row, column)).center());
        for (QAction* action : menu.actions())
            if (action->text().startsWith(beginning)) {
                action->trigger();
                return;
            }
        FAIL() << beginning.toStdString();
    }
    QString Copied() const { return QApplication::clipboard()->text(); }

    ParcelList list;
    std::vector<QString> messages;
};

} // namespace

TEST_F(ListCommands, AreOfferedOnceAndOnlyWhereTheyWork)
{
    list.SetSelected({0});
    EXPECT_THAT(Offered(1, 2),
                ElementsAre(u"Suma wartości kolumny 'Pow. [ha]'..."_s, u"&Sortuj..."_s, u"&Znajdź..."_s,
                            u"&Drukuj listę..."_s, u""_s, u"Kopiuj zawartość &komórki"_s,
                            u"Kopiuj z&aznaczone komórki z wybranej kolumny 'Pow. [ha]'"_s,
                            u"Kopiuj zaznaczone &wiersze"_s, u""_s, u"Dopasuj kolumnę"_s, u"Dopasuj kolumny"_s));
    list.UpdateVirtualSize(0);
    EXPECT_THAT(Offered(0, 0), ElementsAre(u"&Sortuj..."_s, u"&Drukuj listę..."_s));
    // Printing stays in the menu of an empty list and answers with a message.
    Choose(0, 0, u"&Drukuj"_s);
    EXPECT_THAT(messages, ElementsAre(u"Brak elementów do drukowania."_s));
}

TEST_F(ListCommands, SumsTheColumnOrItsSelectedCells)
{
    // One selected row still gives the sum of the whole column. Two rows bring the command for
    // selected cells, and a decimal comma counts: 12.1 + 1,5 = 13.6000.
    list.SetSelected({1});
    Choose(0, 2, u"Suma"_s);
    list.parcels[2].area = "1,5";
    list.SetSelected({1, 2});
    Choose(0, 2, u"Suma wartości wybranych"_s);
    EXPECT_THAT(messages, ElementsAre(u"Suma wartości kolumny 'Pow. [ha]' wynosi 13.6733"_s,
                                      u"Suma wartości kolumny 'Pow. [ha]' wynosi 13.6000"_s));
}

TEST_F(ListCommands, CopiesTablesForSpreadsheets)
{
    // A tab or a line break inside a cell would split it in the spreadsheet, so each becomes a
    // space.
    list.parcels[4].precinct = "dwa\twiersze\n";
    list.QSort(0);
    // These are rows of the data. After sorting, 7 (row 4) stands above 12/3 (row 0), and the copy
    // follows the order on the screen.
    list.SetSelected({0, 4});
    QTest::keyClick(&list, Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(Copied(), u"Numer działki\tObręb\tPow. [ha]\r\n7\tdwa wiersze \t0.0301\r\n12/3\tŻółwin\t0.5432\r\n"_s);
    // A copied column has neither a head nor a line break at its end, unlike copied rows.
    Choose(0, 0, u"Kopiuj z&aznaczone"_s);
    EXPECT_EQ(Copied(), u"7\r\n12/3"_s);
    // The cell under the menu is copied, though its row is not selected.
    Choose(0, 1, u"Kopiuj zawartość"_s);
    EXPECT_EQ(Copied(), u"Łęgi"_s);
}

TEST_F(ListCommands, SearchGoesOnFromTheLastFind)
{
    list.FindNextMatch("ŁĘG"_pl, false, false);
    EXPECT_THAT(list.GetSelected(), ElementsAre(1));
    list.FindNextMatch("ŁĘG"_pl, false, false);
    EXPECT_THAT(list.GetSelected(), ElementsAre(2));
    EXPECT_TRUE(messages.empty());
    // Rows 1 and 2 match, so the third search reaches the end and asks. The fixture's answer lets
    // it start again, and it finds row 1.
    list.FindNextMatch("ŁĘG"_pl, false, false);
    EXPECT_THAT(messages, ElementsAre(u"Osiągnięto koniec listy. Czy zacząć od początku?"_s));
    EXPECT_THAT(list.GetSelected(), ElementsAre(1));
    // The user may have chosen the row that is looked for.
    list.SelectRow(2);
    list.FindNextMatch("Łęg"_pl, true, false);
    EXPECT_THAT(list.GetSelected(), ElementsAre(2));
    list.SelectRow(0);
    // With true as the second argument the case of letters counts, so Łęg is found above and łęg
    // is not.
    list.FindNextMatch("łęg"_pl, true, false);
    EXPECT_EQ(messages.back(), u"Nie znaleziono wartości 'łęg'"_s);
}

TEST(SelectSortColumnsDlg, PutsKeysTogether)
{
    std::vector<CSortCol> keys = {{2, -1}};
    CSelectSortColumnsDlg dialog({{0, u"Numer"_s}, {2, u"Obręb"_s}, {5, u"Pow."_s}}, keys);
    auto* others = dialog.findChild<QListWidget*>(u"others"_s);
    auto* chosen = dialog.findChild<QListWidget*>(u"chosen"_s);
    const auto press = [&](const char* name) { dialog.findChild<QAbstractButton*>(QLatin1StringView(name))->click(); };
    // Row 1 of the others is column 5. After the first add, column 0 is the current one without a
    // new choice, so the chosen keys become 2, 5, 0.
    others->setCurrentRow(1);
    press("add");
    press("add");
    EXPECT_EQ(others->count(), 0);
    chosen->setCurrentRow(2);
    press("descending");
    // Removing column 2 makes column 5 the current key, and the radio button shows its direction.
    // What remains is 5 ascending and 0 descending.
    chosen->setCurrentRow(0);
    press("remove");
    EXPECT_TRUE(dialog.findChild<QRadioButton*>(u"ascending"_s)->isChecked());
    dialog.accept();
    EXPECT_THAT(keys, ElementsAre(CSortCol{5, 1}, CSortCol{0, -1}));
}
