/*
 * Pushes cursors onto Qt's stack of override cursors and pops them again, so scopes may nest.
 */
#include "qvcontrols/kit/cursors.h"

#include <QApplication>

#include <ranges>

CQvWaitCursor::CQvWaitCursor()
{
    QApplication::setOverrideCursor(Qt::WaitCursor);
}
CQvWaitCursor::~CQvWaitCursor()
{
    QApplication::restoreOverrideCursor();
}

qv::NormalCursor::NormalCursor()
{
    // Taken from the top down, so the destructor has to push them back in reverse.
    while (const QCursor* cursor = QApplication::overrideCursor()) {
        suspended_.push_back(*cursor);
        QApplication::restoreOverrideCursor();
    }
}

qv::NormalCursor::~NormalCursor()
{
    for (const QCursor& cursor : suspended_ | std::views::reverse)
        QApplication::setOverrideCursor(cursor);
}
