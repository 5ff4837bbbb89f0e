/*
 * Lists the computed points of the network and lets code, number and approximate coordinates be
 * changed, in the cells or in a dialog. No rows are held here: cells are read from desk_.model,
 * and Sync only matches the row count and redraws. Edits change a copy of a row and pass it to
 * Store, where the model may refuse it; desk_.changed() is called only after acceptance.
 */
#include "gui/network/computedlist.h"

#include "gui/network/networkrowdlg.h"
#include "gui/register/gselectcode.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/trim.h"

#include <array>

using namespace Qt::StringLiterals;

namespace {

// FirstValue marks where the columns described by `values` begin, so a new fixed column belongs
// before it.
enum Column
{
    Code,
    Number,
    FirstValue
};

struct ValueColumn
{
    const char16_t* title;
    double RESULT_STC::*value;
    bool isEditable;
    int width;
};
// The order here is the order of the columns on screen. The adjusted coordinates and the errors
// are results and therefore not editable.
constexpr std::array<ValueColumn, 7> values{{{u"X przybliżone", &RESULT_STC::xApprox, true, 115},
                                             {u"Y przybliżone", &RESULT_STC::yApprox, true, 115},
                                             {u"X wyrównane", &RESULT_STC::xAdjusted, false, 115},
                                             {u"Y wyrównane", &RESULT_STC::yAdjusted, false, 115},
                                             {u"mX", &RESULT_STC::mx, false, 70},
                                             {u"mY", &RESULT_STC::my, false, 70},
                                             {u"mp", &RESULT_STC::mp, false, 70}}};

const ValueColumn& ValueAt(int column)
{
    // Valid from FirstValue on: column 2 gives values[0], the approximate X, and column 8 gives
    // values[6], mp.
    return values[static_cast<std::size_t>(column - FirstValue)];
}

} // namespace

ComputedList::ComputedList(NetworkDesk& desk) : desk_(desk)
{
    setObjectName("computedPoints"_L1);
    InsertColumn({.title = u"Kod"_s, .width = 90});
    // Sorts by the value of the number, since as text 10 would come before 9. Numbers that are
    // equal or cannot be ordered count as the same.
    InsertColumn({.title = u"Nr"_s, .width = 100, .right = true, .compare = [this](int a, int b) {
                      const auto before = qv::NumberValue(RowAt(a).number) <=> qv::NumberValue(RowAt(b).number);
                      return before < 0 ? -1 : before > 0 ? 1 : 0;
                  }});
    for (const ValueColumn& column : values)
        InsertColumn(
            {.title = QString::fromUtf16(column.title), .width = column.width, .sortAs = SortAs::Value, .right = true});
    Sync();
}

const RESULT_STC& ComputedList::RowAt(int dataRow) const
{
    // Refers into the model, so code that edits a row takes a copy first.
    return desk_.model.ComputedPoints()[static_cast<std::size_t>(dataRow)];
}

void ComputedList::Sync()
{
    // The size is set only when the count differs; for changed contents the redraw is enough.
    if (const int count = static_cast<int>(desk_.model.ComputedPoints().size()); count != GetRowCount())
        UpdateVirtualSize(count);
    Refresh();
}

void ComputedList::SelectRows(const std::vector<std::size_t>& rows)
{
    SetSelected({rows.begin(), rows.end()});
    // The last of the rows gets the focus. Its index counts in the data and is turned into a place
    // in the sorted view.
    if (!rows.empty())
        SetFocusedRow(GetViewPos(static_cast<int>(rows.back())));
}

std::vector<std::size_t> ComputedList::SelectedRows() const
{
    const std::vector<int> selected = GetSelected();
    return {selected.begin(), selected.end()};
}

ListCell ComputedList::GetDisplayInfo(int dataRow, int column)
{
    const RESULT_STC& row = RowAt(dataRow);
    if (column < FirstValue)
        return {column == Code ? row.code : row.number};
    const ValueColumn& shown = ValueAt(column);
    const bool isError =
        shown.value == &RESULT_STC::mx || shown.value == &RESULT_STC::my || shown.value == &RESULT_STC::mp;
    return {qv::WriteNetworkValue(row.*shown.value, qv::NetworkValue::Metres, desk_.model.GetDecimals(), isError)};
}

CellEditText ComputedList::GetDisplayInfo4Edit(int dataRow, int column)
{
    const RESULT_STC& row = RowAt(dataRow);
    if (column < FirstValue)
        return {column == Code ? row.code : row.number};
    // The editor gets the value in general format, not cut to the decimals of the display. Unset
    // becomes empty text.
    const double value = row.*ValueAt(column).value;
    return {qv::IsSet(value) ? qv::FormatGeneral(value) : std::string()};
}

std::string ComputedList::OnEditCtrlUpdate(int /*row*/, int column, const std::string& text)
{
    return column == Code ? qv::ToUpper(text) : text;
}

bool ComputedList::OnButton1(CellEdit& edit)
{
    const auto code = qv::ChoosePointCode(desk_.Document().Register(), edit.text, this);
    if (code)
        edit.text = *code;
    // False when no code was chosen; the text in the cell is then left alone.
    return code.has_value();
}

void ComputedList::OnCellEdit(int row, int column, bool /*byKey*/)
{
    // Only the code opens the extended editor. Columns that are not editable open none.
    if (column == Code)
        StartEditExtCtrl(row, column);
    else if (column == Number || ValueAt(column).isEditable)
        StartEditCtrl(row, column, column == Number ? CellType::Text : CellType::Real);
}

bool ComputedList::OnEndCellEdit(const CellEdit& edit)
{
    // An abandoned edit succeeds without storing anything. edit.row is a place in the view, which
    // GetIndex turns into the row of the data.
    return !edit.IsAccepted() || Take(static_cast<std::size_t>(GetIndex(edit.row)), edit.column, edit.text);
}

bool ComputedList::Take(std::size_t index, int column, const std::string& text)
{
    RESULT_STC row = desk_.model.ComputedPoints()[index];
    if (column == Code) {
        // A code that differs at most in case is not checked again, but the new spelling is stored
        // all the same.
        if (!qv::EqualNoCase(text, row.code) && !qv::CheckPointCode(desk_, text, row.number))
            return false;
        row.code = text;
    } else if (column == Number) {
        // A number left as it was ends here, without a check, a store or a change notice.
        // Otherwise it is trimmed before the check, so outer blanks do not reach the model.
        if (text == row.number)
            return true;
        row.number = qv::Trim(text);
        if (!qv::TellRefusal(qv::CheckTypedText(row.number)))
            return false;
    } else {
        // Text that yields no number makes the coordinate unset.
        row.*ValueAt(column).value = qv::ParseReal(text).value_or(qv::NotSet);
    }
    return Store(index, row);
}

bool ComputedList::Store(std::size_t index, const RESULT_STC& row)
{
    if (!qv::TellRefusal(desk_.model.ChangeComputed(index, row)))
        return false;
    desk_.changed();
    return true;
}

void ComputedList::Change()
{
    const std::vector<std::size_t> selected = SelectedRows();
    if (selected.size() != 1)
        return ChangeSeveral(selected);
    const std::size_t index = selected.front();
    RESULT_STC row = desk_.model.ComputedPoints()[index];
    // Only these four members come from the dialog; adjusted coordinates and errors stay as they
    // are in the copied row. The captured locals outlive the dialog because exec returns first.
    const auto store = [&](const CONSTPNT_STC& point) {
        row.code = point.code;
        row.number = point.number;
        row.xApprox = point.x;
        row.yApprox = point.y;
        return Store(index, row);
    };
    using Dialog = NetworkRowDlg<CONSTPNT_STC>;
    Dialog(desk_, Dialog::Task::ChangeOne, {row.code, row.number, row.xApprox, row.yApprox}, store, this, true).exec();
}

void ComputedList::ChangeSeveral(const std::vector<std::size_t>& selected)
{
    // The dialog starts with the code shared by all selected rows, or with none. For codes A, B, A
    // the second clears it, and the third differs from the empty text and clears it again.
    CONSTPNT_STC common;
    for (const std::size_t index : selected) {
        const std::string& code = desk_.model.ComputedPoints()[index].code;
        if (index == selected.front())
            common.code = code;
        else if (code != common.code)
            common.code.clear();
    }
    // Only the code is taken over. Rows are stored one by one and the first refusal ends the loop,
    // so rows before it already carry the new code.
    const auto store = [&](const CONSTPNT_STC& given) {
        for (const std::size_t index : selected) {
            RESULT_STC row = desk_.model.ComputedPoints()[index];
            row.code = given.code;
            if (!Store(index, row))
                return false;
        }
        return true;
    };
    using Dialog = NetworkRowDlg<CONSTPNT_STC>;
    Dialog(desk_, Dialog::Task::ChangeSeveral, common, store, this, true).exec();
}
