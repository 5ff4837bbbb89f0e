#include "gui/shell/commandtable.h"

#include "qvcontrols/kit/icons.h"

#include <QMenu>
#include <QMenuBar>
#include <QTimer>
#include <QToolBar>

#include <map>

using namespace Qt::StringLiterals;

CommandTable::CommandTable(CommandCount& count, QObject* parent) : QObject(parent), count_(count)
{
    for (const CommandRow& row : CommandRows())
        if (row.command != Command::None)
            AddAction(row);
    connect(&count, &CommandCount::changed, this, &CommandTable::StatesMayHaveChanged);
}

void CommandTable::AddAction(const CommandRow& row)
{
    auto* action = new QAction(row.text.toString(), this);
    action->setObjectName(u"command%1"_s.arg(static_cast<int>(row.command)));
    action->setShortcut(QKeySequence(row.shortcut.toString()));
    if (row.shortcut == u"Ctrl++")
        action->setShortcuts({action->shortcut(), QKeySequence(u"Ctrl+="_s)}); // the same key, without Shift
    action->setStatusTip(row.tip.toString());
    action->setToolTip(row.shortcut.isEmpty() ? row.tip.toString() : u"%1 (%2)"_s.arg(row.tip, row.shortcut));
    if (!row.icon.isEmpty())
        action->setIcon(qv::CommandIcon(row.icon.toString()));
    action->setEnabled(false);
    connect(action, &QAction::triggered, this, [this, command = row.command] { Trigger(command); });
    entries_[row.command] = {action, {}};
}

void CommandTable::SetHandler(Command command, CommandHandler handler)
{
    Entry& entry = entries_.at(command);
    entry.handler = std::move(handler);
    entry.action->setCheckable(static_cast<bool>(entry.handler.isTicked));
    StatesMayHaveChanged();
}

void CommandTable::Trigger(Command command)
{
    const CommandHandler handler = entries_.at(command).handler; // it may replace itself
    if (handler.run) {
        auto running = std::make_shared<const RunningCommand>(count_, command);
        if (handler.needs != CommandNeed::CoordinateSystem || !requireSystem_ || requireSystem_())
            handler.run(std::move(running));
    }
    StatesMayHaveChanged();
}

void CommandTable::Run(Command command)
{
    UpdateStates();
    if (QAction* action = GetAction(command))
        action->trigger();
}

QAction* CommandTable::GetAction(Command command) const
{
    const auto found = entries_.find(command);
    return found == entries_.end() ? nullptr : found->second.action;
}

void CommandTable::FillMenus(QMenuBar& bar)
{
    std::map<QString, QMenu*> menus;
    const auto menuOf = [&](QStringView path) {
        const qsizetype cut = path.indexOf(u'/');
        QMenu*& top = menus[path.first(cut < 0 ? path.size() : cut).toString()];
        if (!top) {
            top = bar.addMenu(path.first(cut < 0 ? path.size() : cut).toString());
            connect(top, &QMenu::aboutToShow, this, &CommandTable::UpdateStates);
        }
        if (cut < 0)
            return top;
        QMenu*& inner = menus[path.toString()];
        if (!inner)
            inner = top->addMenu(path.sliced(cut + 1).toString());
        return inner;
    };
    for (const CommandRow& row : CommandRows()) {
        if (row.menu.isEmpty())
            continue;
        if (row.command == Command::None)
            menuOf(row.menu)->addSeparator();
        else
            menuOf(row.menu)->addAction(GetAction(row.command));
    }
}

void CommandTable::FillToolbar(QToolBar& bar, const ToolbarRow& row, const CommandTable& table)
{
    for (const Command command : row.commands) {
        if (command == Command::None)
            bar.addSeparator();
        else
            bar.addAction(table.GetAction(command));
    }
}

void CommandTable::StatesMayHaveChanged()
{
    if (updatePending_)
        return;
    updatePending_ = true;
    QTimer::singleShot(0, this, &CommandTable::UpdateStates);
}

void CommandTable::UpdateStates()
{
    updatePending_ = false;
    for (auto& [command, entry] : entries_) {
        const CommandHandler& handler = entry.handler;
        entry.action->setEnabled(handler.run && (!handler.isEnabled || handler.isEnabled()));
        if (handler.isTicked)
            entry.action->setChecked(handler.isTicked());
    }
}
