#include "qvcontrols/controls/menubutton.h"

#include <QKeyEvent>
#include <QStyleOptionToolButton>
#include <QStylePainter>

CQvMenuButton::CQvMenuButton(Mode mode, QWidget* parent) : QToolButton(parent), mode_(mode)
{
    setMenu(&menu_);
    setPopupMode(mode == Split ? MenuButtonPopup : InstantPopup);
    setToolButtonStyle(Qt::ToolButtonTextOnly);
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Fixed);
    connect(this, &QToolButton::clicked, this, &CQvMenuButton::Repeat);
    connect(&menu_, &QMenu::triggered, this, [this](QAction* action) {
        current_ = action;
        ShowCurrent();
        emit commandChosen(GetMenuItemCmdID());
    });
}

void CQvMenuButton::AddCommand(int command, const QString& text)
{
    QAction* action = menu_.addAction(text);
    action->setData(command);
    if (!current_)
        current_ = action;
    ShowCurrent();
}

QAction* CQvMenuButton::Find(int command) const
{
    for (QAction* action : menu_.actions())
        if (action->data() == command)
            return action;
    return nullptr;
}

void CQvMenuButton::DeleteMenuItem(int command)
{
    delete Find(command);
    ShowCurrent();
}

void CQvMenuButton::EnableMenuItem(int command, bool enabled)
{
    if (QAction* action = Find(command))
        action->setEnabled(enabled);
    update();
}

int CQvMenuButton::GetMenuItemCmdID() const
{
    return current_ ? current_->data().toInt() : 0;
}

void CQvMenuButton::SetMenuItemCmdID(int command)
{
    current_ = Find(command);
    ShowCurrent();
}

void CQvMenuButton::ShowCurrent()
{
    if (mode_ == Split)
        setText(current_ ? current_->text() : QString());
}

void CQvMenuButton::Repeat()
{
    // The press alone has opened the menu already.
    if (mode_ == DropDown)
        return;
    if (current_ && current_->isEnabled())
        emit commandChosen(GetMenuItemCmdID());
    else
        showMenu();
}

// Grey letters tell that only the menu will open.
void CQvMenuButton::paintEvent(QPaintEvent*)
{
    QStylePainter painter(this);
    QStyleOptionToolButton option;
    initStyleOption(&option);
    if (mode_ == Split && current_ && !current_->isEnabled())
        option.palette.setColor(QPalette::ButtonText, palette().color(QPalette::Disabled, QPalette::ButtonText));
    painter.drawComplexControl(QStyle::CC_ToolButton, option);
}

void CQvMenuButton::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Down)
        showMenu();
    else
        QToolButton::keyPressEvent(event);
}
