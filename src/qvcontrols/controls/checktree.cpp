/*
 * Keeps the checks of a tree consistent: a parent is checked exactly when its children are, once
 * SetCheck has passed through it. A tick by the user reaches the delegate, which reports a changed
 * state to OnToggled; that applies it to the row or the whole selection through SetCheck and emits
 * checksChanged once. SetCheck and UpdateChecks block the tree's signals, so changes made from
 * code are silent.
 */
#include "qvcontrols/controls/checktree.h"

#include <QSignalBlocker>
#include <QStyledItemDelegate>
#include <QTreeWidgetItemIterator>

namespace {

void CheckChildren(QTreeWidgetItem* item, Qt::CheckState state)
{
    item->setCheckState(0, state);
    for (int i = 0; i < item->childCount(); ++i)
        CheckChildren(item->child(i), state);
}

bool AllChildrenChecked(const QTreeWidgetItem* item)
{
    for (int i = 0; i < item->childCount(); ++i)
        if (!CQvTreeCtrl::GetCheck(item->child(i)))
            return false;
    return true;
}

} // namespace

// Qt ticks the row itself, by click and by key; the delegate sees when it does.
class CQvTreeCtrl::Delegate : public QStyledItemDelegate
{
public:
    explicit Delegate(CQvTreeCtrl* tree) : QStyledItemDelegate(tree), tree_(tree) {}

protected:
    bool editorEvent(QEvent* event, QAbstractItemModel* model, const QStyleOptionViewItem& option,
                     const QModelIndex& index) override
    {
        // The state is compared because `handled` is not enough: an event can be consumed without
        // a toggle.
        const QVariant before = index.data(Qt::CheckStateRole);
        const bool handled = QStyledItemDelegate::editorEvent(event, model, option, index);
        if (index.data(Qt::CheckStateRole) != before)
            tree_->OnToggled(tree_->itemFromIndex(index));
        return handled;
    }

private:
    CQvTreeCtrl* tree_;
};

CQvTreeCtrl::CQvTreeCtrl(QWidget* parent) : QTreeWidget(parent)
{
    setSelectionMode(ExtendedSelection);
    setHeaderHidden(true);
    // A view does not own its delegate; the tree passed as parent deletes it.
    setItemDelegate(new Delegate(this));
    connect(this, &QTreeWidget::itemCollapsed, this, &CQvTreeCtrl::ClearHiddenSelection);
}

void CQvTreeCtrl::SetCheck(QTreeWidgetItem* item, bool checked)
{
    const QSignalBlocker quiet(this);
    CheckChildren(item, checked ? Qt::Checked : Qt::Unchecked);
    // Goes from the bottom up, as each parent's state depends on the level just settled. One
    // unchecked child is enough to uncheck every ancestor.
    for (QTreeWidgetItem* parent = item->parent(); parent; parent = parent->parent())
        parent->setCheckState(0, AllChildrenChecked(parent) ? Qt::Checked : Qt::Unchecked);
    viewport()->update();
}

bool CQvTreeCtrl::UpdateChecks(QTreeWidgetItem* item)
{
    const QSignalBlocker quiet(this);
    bool complete = true;
    for (int i = 0; i < item->childCount(); ++i) {
        QTreeWidgetItem* child = item->child(i);
        // Only adds checks, never removes them. A childless item would report itself complete, so
        // without the test of childCount every unchecked leaf would become checked.
        if (!GetCheck(child) && child->childCount() > 0 && UpdateChecks(child))
            child->setCheckState(0, Qt::Checked);
        // The recursion stands before this line, so an incomplete child does not keep later
        // siblings from being updated.
        complete = complete && GetCheck(child);
    }
    viewport()->update();
    return complete;
}

QTreeWidgetItem* CQvTreeCtrl::GetNextItem(QTreeWidgetItem* item)
{
    // Walks depth first, children before siblings, and gives null after the last item.
    return *++QTreeWidgetItemIterator(item);
}

QTreeWidgetItem* CQvTreeCtrl::ItemFromData(const QVariant& data, QTreeWidgetItem* start) const
{
    // The start item itself is compared too. An empty tree gives null at once.
    QTreeWidgetItem* item = start ? start : topLevelItem(0);
    while (item && item->data(0, Qt::UserRole) != data)
        item = GetNextItem(item);
    return item;
}

// A tick on one of several selected rows counts for all of them.
void CQvTreeCtrl::OnToggled(QTreeWidgetItem* item)
{
    // Read once before the loop, because SetCheck also alters parents and children that may be
    // selected themselves.
    const bool checked = GetCheck(item);
    for (QTreeWidgetItem* changed : item->isSelected() ? selectedItems() : QList{item})
        SetCheck(changed, checked);
    emit checksChanged();
}

// What cannot be seen must not be part of what the user does next.
void CQvTreeCtrl::ClearHiddenSelection(QTreeWidgetItem* collapsed)
{
    for (int i = 0; i < collapsed->childCount(); ++i) {
        collapsed->child(i)->setSelected(false);
        // Descends through the whole subtree, since deeper rows vanish with the collapsed one too.
        ClearHiddenSelection(collapsed->child(i));
    }
}
