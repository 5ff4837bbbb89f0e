// Between CQvListCtrlEx and the table view of Qt: hands on the cells that are seen, and paints whole rows as selected.
#pragma once

#include <QAbstractTableModel>
#include <QStyledItemDelegate>

class CQvListCtrlEx;
struct ListCell;

namespace qv {

// What the list gives, with the changes of its window. It is copied and printed as it is seen.
ListCell ShownCell(CQvListCtrlEx& list, int dataRow, int column);

class ListModel : public QAbstractTableModel
{
public:
    explicit ListModel(CQvListCtrlEx& list);

    void SetRowCount(int count);
    void InsertColumn(int column);
    void DeleteColumn(int column);

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : rowCount_; }
    int columnCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : columnCount_; }
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;

private:
    CQvListCtrlEx& list_;
    int rowCount_ = 0;
    int columnCount_ = 0;
};

class ListDelegate : public QStyledItemDelegate
{
public:
    explicit ListDelegate(CQvListCtrlEx& list);

    // Whether the position, in the view, lies on the check box or the picture of the cell.
    bool IsOnPicture(QStyleOptionViewItem option, const QModelIndex& index, QPoint position) const;

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override;

private:
    CQvListCtrlEx& list_;
};

} // namespace qv
