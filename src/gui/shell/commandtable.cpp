/*
 * Makes one QAction for each command and shares it among menus, toolbars and shortcuts, so a state
 * set once shows everywhere. SetHandler gives a command its functions, and a triggered action goes
 * through Trigger, which counts the command as running and calls them. UpdateStates asks the
 * handlers whether they are enabled and ticked: at once before a menu opens or Run triggers,
 * otherwise from the event loop after StatesMayHaveChanged.
 */
#include "gui/shell/commandtable.h"

#include "qvcontrols/kit/icons.h"

#include <QHelpEvent>
#include <QMenu>
#include <QMenuBar>
#include <QTimer>
#include <QToolBar>
#include <QToolTip>

#include <map>

using namespace Qt::StringLiterals;

namespace {

// Toolbars show it as it is, the menus only while the command is disabled.
QString ToolTipOf(const QAction& action, QStringView whyDisabled)
{
    // For SaveJob this gives "Zapisz robotę (Ctrl+S)"; without a shortcut the tip stands alone.
    const QString shortcut = action.shortcut().toString();
    const QString usual = shortcut.isEmpty() ? action.statusTip() : u"%1 (%2)"_s.arg(action.statusTip(), shortcut);
    return action.isEnabled() || whyDisabled.isEmpty() ? usual : usual + u'\n' + whyDisabled.toString();
}

} // namespace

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
    if (!row.icon.isEmpty())
        action->setIcon(qv::CommandIcon(row.icon.toString()));
    // Stays so until a handler is set and the states are updated.
    action->setEnabled(false);
    connect(action, &QAction::triggered, this, [this, command = row.command] { Trigger(command); });
    entries_[row.command] = {action, {}};
}

void CommandTable::SetHandler(Command command, CommandHandler handler)
{
    // Throws for a command that has no row, since only rows make entries.
    Entry& entry = entries_.at(command);
    entry.handler = std::move(handler);
    // Qt ignores setChecked on an action that is not checkable, so this must precede the update of
    // the states.
    entry.action->setCheckable(static_cast<bool>(entry.handler.isTicked));
    StatesMayHaveChanged();
}

void CommandTable::Trigger(Command command)
{
    const CommandHandler handler = entries_.at(command).handler; // it may replace itself
    if (handler.run) {
        // The command counts as running until the last holder lets go of this pointer. A handler
        // that keeps it stays counted after run returns; if the coordinate system is refused, the
        // count ends with this block.
        auto running = std::make_shared<const RunningCommand>(count_, command);
        if (handler.needs != CommandNeed::CoordinateSystem || !requireSystem_ || requireSystem_())
            handler.run(std::move(running));
    }
    StatesMayHaveChanged();
}

void CommandTable::Run(Command command)
{
    // A put-off update may still be due, and trigger() does nothing on an action that is disabled.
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
        // The reference stays good when the submenu is added to the map below, since std::map does
        // not move its elements.
        QMenu*& top = menus[path.first(cut < 0 ? path.size() : cut).toString()];
        if (!top) {
            top = bar.addMenu(path.first(cut < 0 ? path.size() : cut).toString());
            connect(top, &QMenu::aboutToShow, this, &CommandTable::UpdateStates);
            top->installEventFilter(this);
        }
        if (cut < 0)
            return top;
        QMenu*& inner = menus[path.toString()];
        if (!inner) {
            inner = top->addMenu(path.sliced(cut + 1).toString());
            inner->installEventFilter(this);
        }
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
    // Several changes in one turn of the event loop lead to a single update.
    if (updatePending_)
        return;
    updatePending_ = true;
    QTimer::singleShot(0, this, &CommandTable::UpdateStates);
}

void CommandTable::UpdateStates()
{
    // Cleared first, so a change told while the handlers are asked brings another update.
    updatePending_ = false;
    for (auto& [command, entry] : entries_) {
        const CommandHandler& handler = entry.handler;
        // Must come before the tooltip, which depends on the enabled state.
        entry.action->setEnabled(handler.run && (!handler.isEnabled || handler.isEnabled()));
        entry.action->setToolTip(ToolTipOf(*entry.action, WhyDisabled(command)));
        if (handler.isTicked)
            entry.action->setChecked(handler.isTicked());
    }
}

bool CommandTable::eventFilter(QObject* watched, QEvent* event)
{
    const auto* menu = qobject_cast<QMenu*>(watched);
    if (!menu || event->type() != QEvent::ToolTip)
        return QObject::eventFilter(watched, event);
    const auto& help = static_cast<const QHelpEvent&>(*event);
    if (const QAction* action = menu->actionAt(help.pos()); action && !action->isEnabled())
        QToolTip::showText(help.globalPos(), action->toolTip());
    // Enabled entries show no tooltip: the event ends here for every menu.
    return true;
}
