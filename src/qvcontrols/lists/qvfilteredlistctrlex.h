// A list whose columns the user can filter by their contents. A derived list gives its columns a type and says how many
// data rows there are; the rest is as in CQvListCtrlEx.
#pragma once

#include "qvcommon/base/qverror.h"
#include "qvcontrols/lists/qvlistctrlex.h"

class CQvFilteredListCtrlEx : public CQvListCtrlEx
{
    Q_OBJECT

public:
    using CQvListCtrlEx::CQvListCtrlEx;

    // An active filter marks the head of its column at once. Call UpdateFilters to show the rows that pass.
    void SetColumnFilter(int column, const ColumnFilter& filter);
    const ColumnFilter& GetColumnFilter(int column) const { return GetColumn(column).filter; }
    void RemoveColumnFilters();

    virtual int GetFullDataRowCount() = 0;
    // Called before the values of a column are offered. A failure leaves the filter as it was; the derived list has
    // shown what went wrong.
    virtual CQvError LoadSingleColumnFullData(int /*column*/) { return {}; }
    // The values that are offered: without repetition, in the order in which they first occur.
    virtual std::vector<std::string> GetColumnDictionary(int column);

protected:
    std::optional<std::vector<int>> ApplyFilters() override;
    // Takes further data rows away.
    virtual void ApplySpecialFilters(std::vector<int>& /*dataRows*/) {}
    // Whether a text, without blanks around it, passes the filter of its column.
    virtual bool CheckSingleValue(int column, std::string_view text) { return tests_[std::size_t(column)](text); }
    bool IsGetSumCollAllowed(int column) const override;
    void AppendColumnCommands(QMenu& menu, int column) override;

private:
    void AskForFilter(int column);

    std::vector<qv::CellTest> tests_; // of every column, while filters are applied
};
