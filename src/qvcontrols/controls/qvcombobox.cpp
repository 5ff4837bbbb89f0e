#include "qvcontrols/controls/qvcombobox.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QKeyEvent>
#include <QScrollBar>
#include <QStylePainter>
#include <QStyledItemDelegate>

#include <algorithm>

using namespace Qt::StringLiterals;

void CQvComboBox::showPopup()
{
    OnDropdown();
    int width = view()->sizeHintForColumn(0) + 2 * view()->frameWidth();
    if (count() > maxVisibleItems())
        width += view()->verticalScrollBar()->sizeHint().width();
    view()->setMinimumWidth(width);
    view()->installEventFilter(this);
    QComboBox::showPopup();
}

// The open list gets the keys itself.
bool CQvComboBox::eventFilter(QObject* receiver, QEvent* event)
{
    if (event->type() == QEvent::KeyPress && receiver == view())
        if (const int typed = FindTyped(static_cast<const QKeyEvent&>(*event).text()); typed >= 0) {
            view()->setCurrentIndex(model()->index(typed, modelColumn(), rootModelIndex()));
            return true;
        }
    return QComboBox::eventFilter(receiver, event);
}

void CQvComboBox::keyPressEvent(QKeyEvent* event)
{
    // Qt would search the items for the character of Ctrl+Tab, which turns the pages of a window.
    if (event->modifiers().testFlag(Qt::ControlModifier) &&
        (event->key() == Qt::Key_Tab || event->key() == Qt::Key_Backtab))
        event->ignore();
    else
        QComboBox::keyPressEvent(event);
    if (const int typed = FindTyped(event->text()); typed >= 0 && typed != currentIndex()) {
        setCurrentIndex(typed);
        emit activated(typed);
    }
}

// Qt searches on from the chosen entry: from "1:500" that would lead to "1:5000" as soon as the next digit comes.
int CQvComboBox::FindTyped(const QString& letter)
{
    if (isEditable() || letter.isEmpty())
        return -1;
    if (!sinceTyped_.isValid() || sinceTyped_.hasExpired(QApplication::keyboardInputInterval()))
        typed_.clear();
    sinceTyped_.start();
    typed_ += letter;
    return findText(typed_, Qt::MatchFixedString);
}

CQvCheckComboBox::CQvCheckComboBox(QWidget* parent) : CQvComboBox(parent)
{
    // Some styles draw these lists like menus, which have no room for a tick of our own.
    setItemDelegate(new QStyledItemDelegate(this));
    view()->installEventFilter(this);
    view()->viewport()->installEventFilter(this);
    const auto initTicks = [this](const QModelIndex&, int first, int last) {
        for (int i = first; i <= last; ++i)
            if (!itemData(i, Qt::CheckStateRole).isValid())
                setItemData(i, Qt::Unchecked, Qt::CheckStateRole);
    };
    connect(model(), &QAbstractItemModel::rowsInserted, this, initTicks);
    connect(model(), &QAbstractItemModel::dataChanged, this, qOverload<>(&QWidget::update));
}

bool CQvCheckComboBox::GetCheck(int index) const
{
    return itemData(index, Qt::CheckStateRole).toInt() == Qt::Checked;
}

void CQvCheckComboBox::SetCheck(int index, bool checked)
{
    setItemData(index, checked ? Qt::Checked : Qt::Unchecked, Qt::CheckStateRole);
}

void CQvCheckComboBox::SelectAll(bool checked)
{
    for (int i = 0; i < count(); ++i)
        SetCheck(i, checked);
}

QString CQvCheckComboBox::GetText() const
{
    QStringList ticked;
    for (int i = 0; i < count(); ++i)
        if (GetCheck(i)) {
            const qsizetype dash = itemText(i).indexOf(u" - "_s);
            ticked.append(dash > 0 ? itemText(i).left(dash) : itemText(i));
        }
    return ticked.join(u"; "_s);
}

void CQvCheckComboBox::Toggle(int index)
{
    if (index < 0)
        return;
    SetCheck(index, !GetCheck(index));
    emit checksChanged();
}

void CQvCheckComboBox::ToggleAll()
{
    bool all = true;
    for (int i = 0; i < count(); ++i)
        all = all && GetCheck(i);
    SelectAll(!all);
    emit checksChanged();
}

bool CQvCheckComboBox::HandleKey(const QKeyEvent& key)
{
    if (key.matches(QKeySequence::SelectAll))
        ToggleAll();
    else if (key.key() == Qt::Key_Space)
        Toggle(view()->currentIndex().row());
    else
        return false;
    return true;
}

bool CQvCheckComboBox::eventFilter(QObject* receiver, QEvent* event)
{
    if (event->type() == QEvent::KeyPress && HandleKey(static_cast<QKeyEvent&>(*event)))
        return true;
    if (receiver == view()->viewport() && event->type() == QEvent::MouseButtonRelease) {
        const auto& mouse = static_cast<const QMouseEvent&>(*event);
        if (mouse.button() == Qt::RightButton)
            ToggleAll();
        else
            Toggle(view()->indexAt(mouse.position().toPoint()).row());
        // The list would close if it saw the release.
        return true;
    }
    return CQvComboBox::eventFilter(receiver, event);
}

void CQvCheckComboBox::paintEvent(QPaintEvent*)
{
    QStylePainter painter(this);
    QStyleOptionComboBox option;
    initStyleOption(&option);
    painter.drawComplexControl(QStyle::CC_ComboBox, option);
    const QRect field = style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, this);
    option.currentText = fontMetrics().elidedText(GetText(), Qt::ElideRight, field.width() - 4);
    option.currentIcon = {};
    painter.drawControl(QStyle::CE_ComboBoxLabel, option);
}

// The closed box has no current item that keys or the wheel could change.
void CQvCheckComboBox::keyPressEvent(QKeyEvent* event)
{
    switch (event->key()) {
    case Qt::Key_Space:
    case Qt::Key_Down:
    case Qt::Key_F4:
        return showPopup();
    default:
        event->ignore();
    }
}

void CQvCheckComboBox::wheelEvent(QWheelEvent* event)
{
    event->ignore();
}
