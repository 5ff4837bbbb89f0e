#include "qvcontrols/dialogs/taborder.h"

#include <QLayout>
#include <QScrollArea>
#include <QTabBar>
#include <QTabWidget>

namespace {

void Collect(QWidget& widget, QList<QWidget*>& order);

void Collect(const QLayout& layout, QList<QWidget*>& order)
{
    for (int i = 0; i < layout.count(); ++i) {
        if (QWidget* widget = layout.itemAt(i)->widget())
            Collect(*widget, order);
        else if (const QLayout* inner = layout.itemAt(i)->layout())
            Collect(*inner, order);
    }
}

void Collect(QWidget& widget, QList<QWidget*>& order)
{
    if (const auto* tabs = qobject_cast<const QTabWidget*>(&widget)) {
        order.append(tabs->tabBar());
        for (int i = 0; i < tabs->count(); ++i)
            Collect(*tabs->widget(i), order);
        return;
    }
    if (widget.focusPolicy() != Qt::NoFocus)
        order.append(&widget);
    if (const auto* area = qobject_cast<const QScrollArea*>(&widget); area && area->widget())
        Collect(*area->widget(), order);
    else if (widget.layout())
        Collect(*widget.layout(), order);
}

} // namespace

void qv::TabAlongLayout(QWidget& window)
{
    QList<QWidget*> order;
    if (window.layout())
        Collect(*window.layout(), order);
    for (int i = 1; i < order.size(); ++i)
        QWidget::setTabOrder(order[i - 1], order[i]);
}
