/*
 * Gathers what changed in the edited copy and passes it to Refresh while the page can be seen;
 * what comes while it is hidden adds up in stale_ until showEvent.
 */
#include "gui/editing/record/recordpage.h"

#include <QPushButton>

qv::RecordPage::RecordPage(RecordFrame& record, QWidget* parent) : QWidget(parent), record_(record)
{
    ListenLast();
}

void qv::RecordPage::ListenLast()
{
    listening_ = Edit().Listen([this](EditedParts parts) { Hear(parts); });
}

QPushButton* qv::RecordPage::MakeButton(const char* name, const QString& text)
{
    auto* button = new QPushButton(text, this);
    button->setObjectName(QLatin1StringView(name));
    button->setAutoDefault(false);
    button->setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Fixed);
    return button;
}

void qv::RecordPage::Hear(EditedParts parts)
{
    // The page's own ChangeObject is heard here too.
    if (isChanging_ && !parts.Has(EditedPart::Object))
        return;
    stale_ |= parts;
    if (isVisible())
        CatchUp();
}

void qv::RecordPage::CatchUp()
{
    // Emptied first, so that changes heard during Refresh are kept.
    const EditedParts parts = std::exchange(stale_, {});
    if (!parts.IsEmpty() && Edit().IsOpen())
        Refresh(parts);
}

void qv::RecordPage::showEvent(QShowEvent* event)
{
    CatchUp();
    QWidget::showEvent(event);
}
