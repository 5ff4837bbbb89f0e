// The commands as the user meets them: one action for each, shared by menus, toolbars and shortcuts. A family of
// windows registers its handlers here; a command without a handler is shown disabled.
#pragma once

#include "gui/shell/commandcount.h"
#include "gui/shell/commands.h"

#include <QAction>
#include <QObject>

#include <concepts>
#include <functional>
#include <memory>
#include <unordered_map>
#include <utility>

class QMenuBar;
class QToolBar;

// A command counts as running for as long as somebody keeps this.
using RunningToken = std::shared_ptr<const RunningCommand>;

// What a command does. Who works on after returning, in a tool window say, takes the token and keeps it that long.
class CommandAction
{
public:
    CommandAction() = default;
    template <std::invocable<RunningToken> Run>
    CommandAction(Run run) : run_(std::move(run))
    {
    }
    template <std::invocable Run>
    CommandAction(Run run) : run_([run = std::move(run)](const RunningToken&) mutable { run(); })
    {
    }

    explicit operator bool() const { return static_cast<bool>(run_); }
    void operator()(RunningToken token) const { run_(std::move(token)); }

private:
    std::function<void(RunningToken)> run_;
};

enum class CommandNeed : std::uint8_t
{
    Nothing,
    CoordinateSystem // of the job; the user is asked for it when it is missing
};

struct CommandHandler
{
    CommandAction run = {};
    std::function<bool()> isEnabled = {}; // none: always
    std::function<bool()> isTicked = {};  // none: the command cannot be ticked
    CommandNeed needs = CommandNeed::Nothing;
};

class CommandTable : public QObject
{
    Q_OBJECT

public:
    explicit CommandTable(CommandCount& count, QObject* parent = nullptr);

    void SetHandler(Command command, CommandHandler handler);
    // Asks the user when the job has no coordinate system yet; false: there is still none.
    void SetSystemCheck(std::function<bool()> requireSystem) { requireSystem_ = std::move(requireSystem); }
    // As if the user had chosen it; nothing happens while it is disabled.
    void Run(Command command);
    QAction* GetAction(Command command) const;

    void FillMenus(QMenuBar& bar);
    static void FillToolbar(QToolBar& bar, const ToolbarRow& row, const CommandTable& table);

    // Asks every handler again whether its command is enabled and ticked, once control is back in the event loop.
    void StatesMayHaveChanged();
    void UpdateStates();

    // Menus tell why a command is disabled.
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    struct Entry
    {
        QAction* action = nullptr;
        CommandHandler handler;
    };
    void AddAction(const CommandRow& row);
    void Trigger(Command command);

    CommandCount& count_;
    std::function<bool()> requireSystem_;
    std::unordered_map<Command, Entry> entries_;
    bool updatePending_ = false;
};
