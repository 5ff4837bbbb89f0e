#include "gui/editing/record/recordpage.h"

#include <QKeyEvent>

qv::RecordPage::RecordPage(RecordFrame& record, QWidget* parent)
    : QWidget(parent), record_(record), listening_(record.Edit().Listen([this](EditedParts parts) { Hear(parts); }))
{
}

void qv::RecordPage::Hear(EditedParts parts)
{
    if (isChanging_ && !parts.Has(EditedPart::Object))
        return;
    stale_ |= parts;
    if (isVisible())
        CatchUp();
}

void qv::RecordPage::CatchUp()
{
    const EditedParts parts = std::exchange(stale_, {});
    if (!parts.IsEmpty() && Edit().IsOpen())
        Refresh(parts);
}

void qv::RecordPage::showEvent(QShowEvent* event)
{
    CatchUp();
    QWidget::showEvent(event);
}

// Enter in a field must not store the object.
void qv::RecordPage::keyPressEvent(QKeyEvent* event)
{
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter)
        QWidget::keyPressEvent(event);
}
