// What a list knows of its columns and shows in its cells.
#pragma once

#include "qvcontrols/lists/columnfilter.h"
#include "qvcontrols/lists/rowsorting.h"

#include <QColor>
#include <QIcon>
#include <QString>

struct ListColumn
{
    QString title;
    int width = 100; // in pixels beside a text of usual size; larger texts get wider columns
    SortAs sortAs = SortAs::Text;
    bool right = false; // for numbers
    QString tooltip = {};
    // Compares two data rows, for an order that the texts of the cells do not have.
    std::function<int(int, int)> compare = {};

    // Used by CQvFilteredListCtrlEx.
    ColumnType type = ColumnType::None;
    ColumnFilter filter = {};
};

struct ListCell
{
    std::string text = {};
    QIcon icon = {};
    // Those of the list when not given.
    QColor colour = {};
    QColor background = {};
    bool bold = false;
    bool italic = false;
};
