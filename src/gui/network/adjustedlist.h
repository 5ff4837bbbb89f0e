// A page of adjusted observations, which can be sorted by any column: by the correction, say, to find the worst ones.
#pragma once

#include "gui/network/networkpage.h"
#include "qvcontrols/lists/tablelist.h"

class AdjustedList : public qv::TableList<qv::AdjustedRow>, public NetworkPage
{
public:
    using Results = std::vector<qv::AdjustedRow> qv::NetworkResults::*;

    AdjustedList(NetworkDesk& desk, Results results);

    QWidget& Widget() override { return *this; }
    void Sync() override { Refresh(); }
    void SelectRows(const std::vector<std::size_t>& rows) override { SetSelected({rows.begin(), rows.end()}); }
    std::vector<std::size_t> SelectedRows() const override { return {}; }
    // After an adjustment.
    void Fill() { SetRows(desk_.results.*results_); }

private:
    static std::vector<Column> ColumnsOf(const NetworkDesk& desk, Results results);

    NetworkDesk& desk_;
    Results results_;
};
