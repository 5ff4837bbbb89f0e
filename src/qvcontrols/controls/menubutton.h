// A button with a menu of commands.
#pragma once

#include <QMenu>
#include <QPointer>
#include <QToolButton>

// DropDown: the button has a text of its own, and every click opens the menu.
// Split: the button shows the command chosen last and repeats it; its arrow opens the menu, and so does the whole
// button while that command is disabled.
// The Down key opens the menu in both modes.
class CQvMenuButton : public QToolButton
{
    Q_OBJECT

public:
    enum Mode
    {
        DropDown,
        Split
    };

    explicit CQvMenuButton(Mode mode, QWidget* parent = nullptr);

    void AddCommand(int command, const QString& text);
    void DeleteMenuItem(int command);
    void EnableMenuItem(int command, bool enabled);
    // For separators, ticks and pictures.
    QMenu* GetButtonMenu() { return &menu_; }

    // 0 while there is none.
    int GetMenuItemCmdID() const;
    void SetMenuItemCmdID(int command);
    void TrackMenu() { showMenu(); }

signals:
    void commandChosen(int command);

protected:
    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    QAction* Find(int command) const;
    void Repeat();
    void ShowCurrent();

    Mode mode_;
    QMenu menu_;
    QPointer<QAction> current_;
};
