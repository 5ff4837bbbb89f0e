// Editing the cells of a list in place.
#include "qvcontrols/lists/celleditor.h"
#include "qvcontrols/lists/qvlistctrlex.h"

#include <QHeaderView>
#include <QScrollBar>

#include <algorithm>

void CQvListCtrlEx::StartEditCtrl(int row, int column, CellType type)
{
    StartEditor<qv::TextCellEditor>(row, column, type, qv::TextCellEditor::Plain);
}

void CQvListCtrlEx::StartEditExtCtrl(int row, int column, CellType type)
{
    StartEditor<qv::TextCellEditor>(row, column, type, qv::TextCellEditor::WithButton);
}

void CQvListCtrlEx::StartROnlyEditExtCtrl(int row, int column)
{
    StartEditor<qv::TextCellEditor>(row, column, CellType::Text, qv::TextCellEditor::OnlyButton);
}

void CQvListCtrlEx::StartComboBoxCtrl(std::vector<std::string> values, int row, int column, bool closedList)
{
    StartEditor<qv::ComboCellEditor>(row, column, std::move(values), closedList);
}

void CQvListCtrlEx::StartDateTimeCtrl(CQvDateTimeCtrl::FormatType format, bool allowEmpty, int row, int column)
{
    StartEditor<qv::DateCellEditor>(row, column, format, allowEmpty);
}

template <typename Editor, typename... Options>
void CQvListCtrlEx::StartEditor(int row, int column, Options&&... options)
{
    if (row < 0 || row >= GetRowCount() || column < 0 || column >= GetColumnCount())
        return;
    if (editor_)
        editor_->GiveWay();
    PreStartEdition(row, column);
    ScrollToCell(row, column);
    editor_ = new Editor(*this, CellEdit{.row = row, .column = column}, std::forward<Options>(options)...);
    editedRow_ = GetIndex(row);
    editedTexts_ = TextsOf(editedRow_);
    connect(editor_, &qv::CellEditor::ended, this, &CQvListCtrlEx::OnEditorEnded);
    editor_->Open();
}

void CQvListCtrlEx::PreStartEdition(int row, int /*column*/)
{
    SelectRow(row);
}

void CQvListCtrlEx::ScrollToCell(int row, int column)
{
    scrollTo(model()->index(row, column));
    const int left = columnViewportPosition(column);
    const int beyond = left + columnWidth(column) - viewport()->width();
    QScrollBar& sideways = *horizontalScrollBar();
    if (left < 0)
        sideways.setValue(sideways.value() + left);
    else if (beyond > 0)
        sideways.setValue(sideways.value() + std::min(beyond, left));
}

std::vector<std::string> CQvListCtrlEx::TextsOf(int dataRow)
{
    std::vector<std::string> texts;
    for (int column = 0; column < GetColumnCount(); ++column)
        texts.push_back(GetDisplayInfo(dataRow, column).text);
    return texts;
}

// The rows are others now, perhaps only one more. What is being typed belongs to its row, and nowhere else.
bool CQvListCtrlEx::KeepsEditor(int count)
{
    if (!editor_)
        return false;
    const std::optional<std::vector<int>> dataRows = ApplyFilters();
    const bool isThere = dataRows ? std::ranges::find(*dataRows, editedRow_) != dataRows->end() : editedRow_ < count;
    if (isThere && TextsOf(editedRow_) == editedTexts_)
        return true;
    editor_->GiveUp();
    return false;
}

void CQvListCtrlEx::FollowEditedRow()
{
    const int row = GetViewPos(editedRow_);
    rows_.SelectOnly(row);
    ShowFocus(false);
    editor_->MoveTo(row);
}

bool CQvListCtrlEx::TakeCell(const CellEdit& edit)
{
    // Whoever takes the value may change the rows, open the cell that is to be typed next, or close the window.
    const QPointer<CQvListCtrlEx> self(this);
    const QPointer<qv::CellEditor> asking = std::exchange(editor_, nullptr);
    const bool isTaken = OnEndCellEdit(edit);
    if (!self || isTaken || editor_)
        return true;
    editor_ = asking;
    return false;
}

void CQvListCtrlEx::OnEditorEnded(const CellEdit& edit)
{
    if (editor_ == sender())
        editor_ = nullptr;
    if (!edit.IsAccepted()) {
        OnEndCellEdit(edit);
        return Refresh();
    }
    const QPointer<CQvListCtrlEx> self(this);
    const int dataRow = editedRow_;
    const std::vector<int> selected = GetSelected();
    const int focused = GetFocusedRow() < 0 ? -1 : GetIndex(GetFocusedRow());
    emit cellEdited(edit);
    if (!self)
        return;
    // Who goes on typing is led on to the next row; a button and a click mean the rows that were selected before.
    if (edit.end == CellEdit::AcceptedForButton || edit.end == CellEdit::AcceptedByLeaving) {
        SetSelected(selected);
        SetFocusedRow(GetViewPos(focused));
    }
    Refresh();
    // The rows are complete by now, also with one that the value has added.
    if (!editor_ && GetViewPos(dataRow) >= 0)
        GoOnFrom(edit, GetViewPos(dataRow));
}

// Before the rows get another order, as if the user had left the cell.
void CQvListCtrlEx::FinishEditing()
{
    if (editor_)
        editor_->Leave();
}

void CQvListCtrlEx::GoOnFrom(const CellEdit& edit, int row)
{
    switch (edit.end) {
    case CellEdit::AcceptedByTab: {
        const CellPlace next = NextCell({row, edit.column});
        return EditFirstFrom(next.row * GetColumnCount() + next.column, 1);
    }
    case CellEdit::AcceptedByBackTab:
        return EditFirstFrom(row * GetColumnCount() + edit.column - 1, -1);
    case CellEdit::AcceptedByUp:
    case CellEdit::AcceptedByDown:
        row += edit.end == CellEdit::AcceptedByUp ? -1 : 1;
        if (row < 0 || row >= GetRowCount())
            return;
        SelectRow(row);
        return OnCellEdit(row, edit.column, true);
    default:
        return;
    }
}

// Cells are counted line by line.
void CQvListCtrlEx::EditFirstFrom(int cell, int step)
{
    const int cells = GetRowCount() * GetColumnCount();
    for (; cell >= 0 && cell < cells && !editor_; cell += step)
        OnCellEdit(cell / GetColumnCount(), cell % GetColumnCount(), true);
}
