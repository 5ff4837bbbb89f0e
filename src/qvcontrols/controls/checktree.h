// A tree with check boxes, in which several rows can be selected. Ticking a branch ticks all of it; a parent is ticked
// exactly while all of its children are, and is never half ticked.
#pragma once

#include <QTreeWidget>

class CQvTreeCtrl : public QTreeWidget
{
    Q_OBJECT

public:
    explicit CQvTreeCtrl(QWidget* parent = nullptr);

    // The row gets a check box; everything below and above it follows.
    void SetCheck(QTreeWidgetItem* item, bool checked);
    static bool GetCheck(const QTreeWidgetItem* item) { return item->checkState(0) == Qt::Checked; }
    // Ticks every parent whose children are all ticked, after the program filled the tree. True when everything is.
    bool UpdateChecks() { return UpdateChecks(invisibleRootItem()); }

    // The row that follows when all are open: a child, else the next one beside it or beside a parent.
    static QTreeWidgetItem* GetNextItem(QTreeWidgetItem* item);
    // The first row with this data (Qt::UserRole) from `start` on, to the end of the tree.
    QTreeWidgetItem* ItemFromData(const QVariant& data, QTreeWidgetItem* start = nullptr) const;

signals:
    // The user ticked or cleared rows.
    void checksChanged();

private:
    class Delegate;

    bool UpdateChecks(QTreeWidgetItem* item);
    void OnToggled(QTreeWidgetItem* item);
    void ClearHiddenSelection(QTreeWidgetItem* collapsed);
};
