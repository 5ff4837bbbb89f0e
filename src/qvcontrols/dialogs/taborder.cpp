/*
 * Flattens the nested layouts of a window into one list, depth first, and chains the neighbours in
 * it with setTabOrder. The functions call each other: a widget adds itself and then what is inside
 * it, a layout goes through its items in order.
 */
#include "qvcontrols/dialogs/taborder.h"

#include <QLayout>
#include <QScrollArea>
#include <QTabBar>
#include <QTabWidget>

namespace {

void CollectWithin(const QWidget& widget, QList<QWidget*>& order);

void Collect(QWidget& widget, QList<QWidget*>& order)
{
    // One with a focus proxy hands the keyboard on, so it is left out itself, but its inside is
    // still searched.
    if (widget.focusPolicy() != Qt::NoFocus && !widget.focusProxy())
        order.append(&widget);
    CollectWithin(widget, order);
}

void Collect(const QLayout& layout, QList<QWidget*>& order)
{
    for (int i = 0; i < layout.count(); ++i) {
        if (QWidget* widget = layout.itemAt(i)->widget())
            Collect(*widget, order);
        else if (const QLayout* inner = layout.itemAt(i)->layout())
            Collect(*inner, order);
    }
}

void CollectWithin(const QWidget& widget, QList<QWidget*>& order)
{
    const auto* area = qobject_cast<const QScrollArea*>(&widget);
    if (const auto* tabs = qobject_cast<const QTabWidget*>(&widget)) {
        // The bar comes before the controls of its pages, and pages that are not in front are
        // collected, too.
        order.append(tabs->tabBar());
        for (int i = 0; i < tabs->count(); ++i)
            Collect(*tabs->widget(i), order);
    } else if (area && area->widget()) {
        Collect(*area->widget(), order);
    } else if (widget.layout()) {
        Collect(*widget.layout(), order);
    }
}

} // namespace

void qv::TabAlongLayout(QWidget& window)
{
    QList<QWidget*> order{&window}; // the first control of a window has the keyboard when it opens
    CollectWithin(window, order);
    // Qt puts nothing behind a widget that takes no focus itself.
    const Qt::FocusPolicy usual = window.focusPolicy();
    window.setFocusPolicy(Qt::TabFocus);
    // This runs from front to back, as each call puts the second widget right behind the first.
    for (int i = 1; i < order.size(); ++i)
        QWidget::setTabOrder(order[i - 1], order[i]);
    window.setFocusPolicy(usual);
}
