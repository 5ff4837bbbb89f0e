#include "qvcontrols/dialogs/modeless.h"

#include <QDialog>
#include <QPointer>
#include <QScreen>

void qv::PlaceBesideCentre(QWidget& window)
{
    const QWidget* served = window.parentWidget() ? window.parentWidget()->window() : nullptr;
    if (!served || !served->isVisible())
        return;
    constexpr int gap = 12;
    if (!window.testAttribute(Qt::WA_Resized)) // else it knows how large it should be
        window.adjustSize();
    const QRect space = served->geometry().intersected(served->screen()->availableGeometry());
    const int bars = served->height() / 8; // menus and toolbars
    window.move(std::max(space.left(), space.right() - window.width() - gap), space.top() + std::max(gap, bars));
}

void qv::DeleteDialogsOf(const QWidget& window)
{
    // Each stands behind the one that opened it, which may hear of its end.
    const auto found = window.findChildren<QDialog*>();
    const QList<QPointer<QDialog>> dialogs(found.rbegin(), found.rend());
    for (const QPointer<QDialog>& dialog : dialogs)
        if (dialog)
            dialog->hide();
    for (const QPointer<QDialog>& dialog : dialogs)
        delete dialog;
}
