// Editing the cells of a list in place.
#include "qvcontrols/lists/celleditor.h"
#include "qvcontrols/lists/qvlistctrlex.h"

#include <QHeaderView>
#include <QScrollBar>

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

void CQvListCtrlEx::OnEditorEnded(const CellEdit& edit)
{
    editor_ = nullptr;
    OnEndCellEdit(edit);
    emit cellEdited(edit);
    Refresh();
}

// Before the rows get another order, as if the user had left the cell.
void CQvListCtrlEx::FinishEditing()
{
    if (editor_)
        editor_->Leave();
}

void CQvListCtrlEx::EditNextCell(const CellEdit& edit)
{
    if (edit.end != CellEdit::AcceptedByTab && edit.end != CellEdit::AcceptedByBackTab)
        return;
    const int step = edit.end == CellEdit::AcceptedByTab ? 1 : -1;
    const int cells = GetRowCount() * GetColumnCount();
    for (int cell = edit.row * GetColumnCount() + edit.column + step; cell >= 0 && cell < cells && !editor_;
         cell += step)
        OnCellEdit(cell / GetColumnCount(), cell % GetColumnCount(), true);
}
