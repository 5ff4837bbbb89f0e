// The commands as the user meets them: one action for each, shared by menus, toolbars and shortcuts. A family of
// windows registers its handlers here; a command without a handler is shown disabled.
#pragma once

#include "gui/shell/commandcount.h"
#include "gui/shell/commands.h"

#include <QAction>
#include <QObject>

#include <functional>
#include <unordered_map>

class QMenuBar;
class QToolBar;

struct CommandHandler
{
    std::function<void()> run = {};
    std::function<bool()> isEnabled = {}; // none: always
    std::function<bool()> isTicked = {};  // none: the command cannot be ticked
};

class CommandTable : public QObject
{
    Q_OBJECT

public:
    explicit CommandTable(CommandCount& count, QObject* parent = nullptr);

    void SetHandler(Command command, CommandHandler handler);
    // As if the user had chosen it; nothing happens while it is disabled.
    void Run(Command command);
    QAction* GetAction(Command command) const;

    void FillMenus(QMenuBar& bar);
    static void FillToolbar(QToolBar& bar, const ToolbarRow& row, const CommandTable& table);

    // Asks every handler again whether its command is enabled and ticked, once control is back in the event loop.
    void StatesMayHaveChanged();
    void UpdateStates();

private:
    struct Entry
    {
        QAction* action = nullptr;
        CommandHandler handler;
    };
    void AddAction(const CommandRow& row);
    void Trigger(Command command);

    CommandCount& count_;
    std::unordered_map<Command, Entry> entries_;
    bool updatePending_ = false;
};
