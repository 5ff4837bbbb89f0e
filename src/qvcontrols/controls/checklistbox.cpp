/*
 * Copies the check of a changed item to the other selected ones; an unselected item changes alone,
 * and SetCheck touches a single item even within a selection.
 */
#include "qvcontrols/controls/checklistbox.h"

#include <QSignalBlocker>

CQvCheckListBox::CQvCheckListBox(QWidget* parent) : QListWidget(parent)
{
    setSelectionMode(ExtendedSelection);
    connect(this, &QListWidget::itemChanged, this, [this](const QListWidgetItem* changed) {
        if (!changed->isSelected())
            return;
        // Otherwise each setCheckState below would emit itemChanged and enter this handler again.
        const QSignalBlocker once(this);
        for (QListWidgetItem* item : selectedItems())
            item->setCheckState(changed->checkState());
        viewport()->update();
    });
}

void CQvCheckListBox::AddItem(const QString& text, bool checked)
{
    auto* item = new QListWidgetItem(text);
    item->setCheckState(checked ? Qt::Checked : Qt::Unchecked);
    addItem(item);
}

bool CQvCheckListBox::GetCheck(int index) const
{
    // An index without an item counts as unchecked.
    return item(index) && item(index)->checkState() == Qt::Checked;
}

void CQvCheckListBox::SetCheck(int index, bool checked)
{
    const QSignalBlocker onlyThisOne(this);
    item(index)->setCheckState(checked ? Qt::Checked : Qt::Unchecked);
}
