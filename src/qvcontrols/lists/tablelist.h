// A list over rows of one type that is described by a table of its columns and needs no class of its own:
//
//     auto* stations = new qv::TableList<Station>(
//         {{{.title = u"Numer"_s, .width = 80}, [](const Station& one) { return ListCell{one.name}; }},
//          {{.title = u"Wys. instr."_s, .width = 70, .sortAs = SortAs::Value, .right = true},
//           [](const Station& one) { return ListCell{one.height}; },
//           [](Station& one, const std::string& typed) { one.height = typed; return true; }, CellType::Real}},
//         this);
//     stations->SetRows(std::move(read));
//
// Columns with a third function can be edited in place; it takes the typed text over, or tells the user
// what is wrong and refuses it.
#pragma once

#include "qvcontrols/lists/qvlistctrlex.h"

#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace qv {

template <typename Row>
class TableList : public CQvListCtrlEx
{
public:
    struct Column
    {
        ListColumn look;
        std::function<ListCell(const Row&)> cell;
        std::function<bool(Row&, const std::string&)> edit; // none: the column only shows
        CellType type{};
        // For a "..." button beside the edited text; gives another text, or nothing.
        std::function<std::optional<std::string>(const std::string&)> choose;
    };

    explicit TableList(std::vector<Column> columns, QWidget* parent = nullptr)
        : CQvListCtrlEx(parent), columns_(std::move(columns))
    {
        for (const Column& column : columns_)
            InsertColumn(column.look);
    }

    const std::vector<Row>& Rows() const { return rows_; }
    // After a change from outside: Refresh, or UpdateVirtualSize when rows came or went.
    std::vector<Row>& Rows() { return rows_; }
    void SetRows(std::vector<Row> rows)
    {
        rows_ = std::move(rows);
        UpdateVirtualSize(static_cast<int>(rows_.size()));
    }
    // At the end; it becomes the selected one.
    void AddRow(Row row)
    {
        const int last = static_cast<int>(rows_.size());
        rows_.push_back(std::move(row));
        InsertVirtualRows(last - 1, 1);
        SelectRow(GetViewPos(last));
    }
    void RemoveSelectedRows()
    {
        std::vector<bool> goes(rows_.size());
        for (const int row : GetSelected())
            goes[static_cast<std::size_t>(row)] = true;
        std::size_t index = 0;
        std::erase_if(rows_, [&](const Row&) { return goes[index++]; });
        RemoveSelectedItemFromVirtual();
    }
    // Null unless exactly one row is selected.
    Row* SelectedRow()
    {
        const std::vector<int> selected = GetSelected();
        return selected.size() == 1 ? &rows_[static_cast<std::size_t>(selected.front())] : nullptr;
    }

    // Where Tab leads, when that depends on what the row knows already.
    void SetNextCell(std::function<CellPlace(const Row&, CellPlace)> next) { nextCell_ = std::move(next); }

    ListCell GetDisplayInfo(int dataRow, int column) override
    {
        return columns_[static_cast<std::size_t>(column)].cell(rows_[static_cast<std::size_t>(dataRow)]);
    }

protected:
    void OnCellEdit(int row, int column, bool /*byKey*/) override
    {
        const Column& edited = columns_[static_cast<std::size_t>(column)];
        if (edited.edit && edited.choose)
            StartEditExtCtrl(row, column, edited.type);
        else if (edited.edit)
            StartEditCtrl(row, column, edited.type);
    }
    bool OnButton1(CellEdit& edit) override
    {
        const auto chosen = columns_[static_cast<std::size_t>(edit.column)].choose(edit.text);
        if (chosen)
            edit.text = *chosen;
        return chosen.has_value();
    }
    bool OnEndCellEdit(const CellEdit& edit) override
    {
        return !edit.IsAccepted() || columns_[static_cast<std::size_t>(edit.column)].edit(
                                         rows_[static_cast<std::size_t>(GetIndex(edit.row))], edit.text);
    }
    CellPlace NextCell(CellPlace edited) override
    {
        if (nextCell_)
            return nextCell_(rows_[static_cast<std::size_t>(GetIndex(edited.row))], edited);
        return CQvListCtrlEx::NextCell(edited);
    }

private:
    std::vector<Column> columns_;
    std::vector<Row> rows_;
    std::function<CellPlace(const Row&, CellPlace)> nextCell_;
};

} // namespace qv
