// The page of computed points: approximate and adjusted coordinates with their mean errors. Code, number and
// approximate coordinates can be edited in place.
#pragma once

#include "gui/network/networkpage.h"
#include "qvcontrols/lists/qvlistctrlex.h"

class ComputedList : public CQvListCtrlEx, public NetworkPage
{
public:
    explicit ComputedList(NetworkDesk& desk);

    // The window casts this widget statically to CQvListCtrlEx to connect its selection signal, so
    // it has to be the list itself and not a wrapper around it.
    QWidget& Widget() override { return *this; }
    bool CanChange() const override { return true; }
    void Sync() override;
    void SelectRows(const std::vector<std::size_t>& rows) override;
    // The window uses these numbers as indexes into the model's computed points when it saves only
    // a selection, so they must be rows of the data.
    std::vector<std::size_t> SelectedRows() const override;
    void Change() override;

    ListCell GetDisplayInfo(int dataRow, int column) override;
    CellEditText GetDisplayInfo4Edit(int dataRow, int column) override;
    std::string OnEditCtrlUpdate(int row, int column, const std::string& text) override;
    bool OnButton1(CellEdit& edit) override;

protected:
    void OnCellEdit(int row, int column, bool byKey) override;
    bool OnEndCellEdit(const CellEdit& edit) override;

private:
    const RESULT_STC& RowAt(int dataRow) const;
    bool Store(std::size_t index, const RESULT_STC& row);
    bool Take(std::size_t index, int column, const std::string& text);
    void ChangeSeveral(const std::vector<std::size_t>& selected);

    // Shared with the window and its other pages, so that an edit made here reaches the model from
    // which the computations start.
    NetworkDesk& desk_;
};
