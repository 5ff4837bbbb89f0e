/*
 * Drives the cell editors of a list with keys and changes of focus, as a user would. EditedList
 * opens an editor in OnCellEdit, keeps each ended edit and writes accepted texts to its parcels.
 * The Editing fixture puts that list in a window beside another field and answers message boxes,
 * moving the focus away as a real box does. Keys go to whatever widget has the focus, so the
 * window must be active before a test types. Tests compare the parcels with the ended edits to see
 * whether an edit was accepted, cancelled or is still open.
 */
#include "parcellist.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/kit/program.h"

#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QTest>

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;
using namespace Qt::StringLiterals;

namespace {

class EditedList : public ParcelList
{
public:
    using ParcelList::ParcelList;
    // Column 0 gets an editor with a button and column 2 one for real numbers. Column 1 gets none,
    // so Tab passes over it.
    void OnCellEdit(int row, int column, bool) override
    {
        if (column == 0)
            StartEditExtCtrl(row, column);
        if (column == 2)
            StartEditCtrl(row, column, CellType::Real);
    }
    bool OnEndCellEdit(const CellEdit& edit) override
    {
        ended.push_back(edit);
        // The row of an edit is its place on the screen, and GetIndex() turns it into a row of the
        // data. That is done for accepted edits only, since after a cancelled one the row may no
        // longer exist.
        if (edit.IsAccepted())
            (edit.column == 2 ? parcels[GetIndex(edit.row)].area : parcels[GetIndex(edit.row)].number) = edit.text;
        return true;
    }
    bool OnButton1(CellEdit& edit) override
    {
        QvMessageBox(u"Wybierz numer"_s); // a window that takes the focus
        if (deleteRows) {
            parcels.clear();
            UpdateVirtualSize(0);
            // Carries out deletions that were put off with deleteLater() while the button's
            // handler is still running. The edit changed below must therefore not live inside an
            // editor that is deleted that way.
            QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        }
        edit.text += "/A";
        return true;
    }

    // Accepted and cancelled edits alike, in the order in which they ended.
    std::vector<CellEdit> ended;
    bool deleteRows = false;
};

// A dialog around a list, as a user meets it.
struct Editing : testing::Test
{
    Editing()
    {
        list.move(0, 0);
        list.resize(400, 300);
        other.move(0, 310);
        window.resize(400, 400);
        window.show();
        window.activateWindow();
        list.setFocus();
        // Field() relies on the application's focus widget, which is set once the window has
        // become active.
        QApplication::processEvents();
        qv::Program().answerBoxes = [this](const QString& text, const QvBoxOptions&) {
            messages.push_back(text.toStdString());
            // What a real window does to the one below it.
            other.setFocus();
            // Whatever the loss of focus has set off runs while the box still counts as open.
            QApplication::processEvents();
            return QvButton::Ok;
        };
    }
    ~Editing() override { qv::Program().answerBoxes = {}; }

    QWidget* Field() { return QApplication::focusWidget(); }
    void Type(const QString& text) { QTest::keyClicks(Field(), text); }
    // Waits until the button's window has shown its message. The messages must be empty before the
    // call, or the wait would end at once.
    void OpenChoice()
    {
        QTest::keyClick(Field(), Qt::Key_Down, Qt::AltModifier);
        EXPECT_TRUE(QTest::qWaitFor([this] { return !messages.empty(); }));
    }

    // Must stay the first of the three widgets. Members are destroyed in reverse order, so the
    // children leave the window before it goes; otherwise it would delete objects that were not
    // made with new.
    QWidget window;
    EditedList list{SomeParcels(), &window};
    QLineEdit other{&window};
    std::vector<std::string> messages;
};

} // namespace

TEST_F(Editing, EnterAcceptsAndEscTakesBack)
{
    list.OnCellEdit(1, 2, false);
    // What is typed replaces the old text, and the decimal comma is stored as a point.
    Type(u"3,5"_s);
    QTest::keyClick(Field(), Qt::Key_Return);
    EXPECT_EQ(list.parcels[1].area, "3.5");
    EXPECT_EQ(Field(), &list);

    list.OnCellEdit(1, 2, false);
    Type(u"8"_s);
    QTest::keyClick(Field(), Qt::Key_Escape);
    EXPECT_EQ(list.parcels[1].area, "3.5");
    EXPECT_EQ(list.ended.back().end, CellEdit::Cancelled);
    EXPECT_TRUE(window.isVisible());
}

TEST_F(Editing, OnlyTheKeyForHelpGoesOnToTheWindow)
{
    struct : QObject
    {
        bool eventFilter(QObject*, QEvent* event) override
        {
            // A click of a key also sends a release and other events, which would be counted too.
            if (event->type() == QEvent::KeyPress)
                keys.push_back(static_cast<QKeyEvent*>(event)->key());
            return false;
        }
        std::vector<int> keys;
    } seen;
    window.installEventFilter(&seen);
    list.OnCellEdit(1, 2, false);
    // F2 and PageDown must stop in the editor. If PageDown reached the list, it would move the
    // focused row away from 1.
    for (const Qt::Key key : {Qt::Key_F1, Qt::Key_F2, Qt::Key_PageDown})
        QTest::keyClick(Field(), key);
    EXPECT_THAT(seen.keys, ElementsAre(Qt::Key_F1));
    EXPECT_EQ(list.GetFocusedRow(), 1);
}

TEST_F(Editing, TabGoesFromCellToCell)
{
    // The way is (0, 2), then (1, 0), (1, 2) and back to (1, 0). Each step accepts the cell that
    // is left.
    list.OnCellEdit(0, 2, false);
    Type(u"1"_s);
    QTest::keyClick(Field(), Qt::Key_Tab);
    // The next cell with an editor has a button, which is none of the cells.
    Type(u"44"_s);
    QTest::keyClick(Field(), Qt::Key_Tab);
    Type(u"2"_s);
    QTest::keyClick(Field(), Qt::Key_Backtab);
    EXPECT_EQ(list.parcels[0].area, "1");
    EXPECT_EQ(list.parcels[1].number, "44");
    EXPECT_EQ(list.parcels[1].area, "2");
    EXPECT_EQ(list.GetFocusedRow(), 1);
    EXPECT_TRUE(qobject_cast<QLineEdit*>(Field()));
}

TEST_F(Editing, AWrongNumberIsRefused)
{
    list.OnCellEdit(0, 2, false);
    Type(u"abc"_s);
    // Enter keeps the editor open after the message, even though the box takes the focus for a
    // while.
    QTest::keyClick(Field(), Qt::Key_Return);
    EXPECT_THAT(messages, ElementsAre("Wprowadź liczbę."));
    EXPECT_THAT(list.ended, IsEmpty());
    Type(u"-"_s);
    // Leaving the cell with a wrong number also brings a message, but the edit is then cancelled
    // and the old 0.5432 stays.
    other.setFocus();
    QApplication::processEvents();
    ASSERT_EQ(list.ended.size(), 1u);
    EXPECT_EQ(list.ended[0].end, CellEdit::Cancelled);
    EXPECT_EQ(messages.size(), 2u);
    EXPECT_EQ(list.parcels[0].area, "0.5432");
}

TEST_F(Editing, LeavingTheCellAcceptsIt)
{
    list.OnCellEdit(0, 2, false);
    Type(u"9"_s);
    other.setFocus();
    QApplication::processEvents();
    EXPECT_EQ(list.parcels[0].area, "9");
    // The list must not pull the focus back from the field the user went to.
    EXPECT_EQ(Field(), &other);
}

TEST_F(Editing, TheWindowOfTheButtonKeepsTheEditorOpen)
{
    list.OnCellEdit(0, 0, false);
    OpenChoice();
    EXPECT_THAT(list.ended, IsEmpty());
    // The focus has returned to the editor by now, so Enter reaches it and accepts the text with
    // the added /A.
    QTest::keyClick(Field(), Qt::Key_Return);
    EXPECT_EQ(list.parcels[0].number, "12/3/A");
}

TEST_F(Editing, ValuesStayWithTheirRows)
{
    list.OnCellEdit(0, 2, false);
    Type(u"9"_s);
    // Sorting has to end the edit first. Afterwards row 0 shows parcel 2, which is index 1, and
    // the 9 would go there.
    list.QSort(0);
    EXPECT_EQ(list.parcels[0].area, "9");

    // The owner has deleted the first row meanwhile.
    list.QSort(-1);
    list.OnCellEdit(0, 2, false);
    Type(u"8"_s);
    // The edit is still open when its parcel disappears. The list learns of it in the next call
    // and must drop the 8 instead of giving it to the parcel that moved up.
    list.parcels.erase(list.parcels.begin() + list.GetIndex(0));
    list.UpdateVirtualSize(int(list.parcels.size()));
    for (const Parcel& parcel : list.parcels)
        EXPECT_NE(parcel.area, "8");
}

TEST_F(Editing, TheWindowOfTheButtonMayDeleteTheRow)
{
    // The handler returns true and changes the text, yet the edit has to end once, as cancelled,
    // because its row is gone.
    list.deleteRows = true;
    list.OnCellEdit(0, 0, false);
    OpenChoice();
    ASSERT_EQ(list.ended.size(), 1u);
    EXPECT_EQ(list.ended[0].end, CellEdit::Cancelled);
}

TEST_F(Editing, ComboBoxTellsWhatWasChosen)
{
    const std::vector<std::string> values = {"Łęgi"_pl, "Żółwin"_pl};
    list.StartComboBoxCtrl(values, 1, 1, false);
    // The editor starts at Łęgi, the value of the cell, so one step down gives index 1. A typed
    // text that is not among the values gives -1.
    QTest::keyClick(Field(), Qt::Key_Down);
    QTest::keyClick(Field(), Qt::Key_Return);
    EXPECT_EQ(list.ended.back().text, values[1]);
    EXPECT_EQ(list.ended.back().comboIndex, 1);

    list.StartComboBoxCtrl(values, 1, 1, false);
    Type(u"Nowy"_s);
    QTest::keyClick(Field(), Qt::Key_Return);
    EXPECT_EQ(list.ended.back().text, "Nowy");
    EXPECT_EQ(list.ended.back().comboIndex, -1);
}

TEST_F(Editing, DatesMayBeEmpty)
{
    list.parcels[0].area = "2024-05-05";
    list.StartDateTimeCtrl(CQvDateTimeCtrl::Date, true, 0, 2);
    QTest::keyClick(Field(), Qt::Key_Return);
    EXPECT_EQ(list.ended.back().text, "2024-05-05");
    // An empty cell must stay empty when nothing is entered, and not turn into some date.
    list.parcels[0].area = "";
    list.StartDateTimeCtrl(CQvDateTimeCtrl::Date, true, 0, 2);
    QTest::keyClick(Field(), Qt::Key_Return);
    EXPECT_EQ(list.ended.back().text, "");
}
