/*
 * Keeps the running view commands in a vector, the top one last. A change first brings the vector
 * into order, then emits changed, and only then calls the owners of commands that ended, so an
 * owner can push a new command from its callback. Commands leave through one function that takes
 * them out by a condition; those of owners that are gone are dropped without a call. A click goes
 * to the owner of the top command.
 */
#include "gui/map/viewcommands.h"

#include <algorithm>

namespace qv {

// Blocks changed, while owners still hear of the end through their callbacks.
ViewCommandStack::~ViewCommandStack()
{
    const QSignalBlocker quiet(this);
    End(ViewModes::All);
}

template <typename Ends>
std::vector<VIEW_COMMAND> ViewCommandStack::Take(Ends ends)
{
    const auto first = std::stable_partition(commands_.begin(), commands_.end(),
                                             [&](const VIEW_COMMAND& command) { return !ends(command); });
    std::vector<VIEW_COMMAND> taken(std::make_move_iterator(first), std::make_move_iterator(commands_.end()));
    commands_.erase(first, commands_.end());
    return taken;
}

// Owners may begin the next pick at once, so they hear of the end when the stack is in order again.
int ViewCommandStack::Finish(const std::vector<VIEW_COMMAND>& commands)
{
    for (auto command = commands.rbegin(); command != commands.rend(); ++command)
        if (command->owner.object && command->owner.ended)
            command->owner.ended();
    return static_cast<int>(commands.size());
}

// Pan replaces nothing. With PickObject and Pan on the stack, ZoomWindow takes out Pan and leaves
// the pick; FreePoint would take out both.
void ViewCommandStack::Push(VIEW_COMMAND command)
{
    std::vector<VIEW_COMMAND> replaced;
    if (command.mode != ViewMode::Pan) {
        const ViewModes modes = Includes(ViewModes::Navigation, command.mode) ? ViewModes::Navigation : ViewModes::All;
        replaced = Take([modes](const VIEW_COMMAND& one) { return Includes(modes, one.mode); });
    }
    if (const QObject* owner = command.owner.object)
        connect(owner, &QObject::destroyed, this, &ViewCommandStack::DropOrphans, Qt::UniqueConnection);
    const bool isPick = Includes(ViewModes::Picks, command.mode);
    picksBegun_ += isPick;
    commands_.push_back(std::move(command));
    emit changed();
    // Finish stands first in the condition because it must run for navigation too.
    if (Finish(replaced) > 0 && isPick)
        emit interrupted();
}

int ViewCommandStack::End(ViewModes modes)
{
    const auto ended = Take([modes](const VIEW_COMMAND& command) { return Includes(modes, command.mode); });
    if (!ended.empty())
        emit changed();
    return Finish(ended);
}

void ViewCommandStack::Pop()
{
    if (commands_.empty())
        return;
    const auto ended = Take([top = &commands_.back()](const VIEW_COMMAND& command) { return &command == top; });
    emit changed();
    Finish(ended);
}

void ViewCommandStack::DropOrphans()
{
    // A QPointer to a widget still holds while the widget says that it goes.
    Take([gone = sender()](const VIEW_COMMAND& command) {
        // Commands without callbacks stay, since they may have had no owner from the start.
        return (!command.owner.object || command.owner.object == gone) &&
               (command.owner.clicked || command.owner.ended);
    });
    emit changed();
}

// Prompt, owner and callbacks stay, and no new pick is counted; a start or shape not given is
// cleared.
void ViewCommandStack::ChangeTop(ViewMode mode, const CQvPoint2& start, QvPoints2 shape)
{
    if (commands_.empty())
        return;
    commands_.back().mode = mode;
    commands_.back().start = start;
    commands_.back().shape = std::move(shape);
    emit changed();
}

void ViewCommandStack::SetPrompt(const QObject* owner, const QString& prompt)
{
    const auto command = std::find_if(commands_.rbegin(), commands_.rend(),
                                      [owner](const VIEW_COMMAND& one) { return owner && one.owner.object == owner; });
    if (command == commands_.rend())
        return;
    command->prompt = prompt;
    emit changed();
}

void ViewCommandStack::Click(const ViewClick& click)
{
    // A copy, since the owner may end its pick while it answers.
    if (const VIEW_COMMAND* top = Top(); top && top->owner.object && top->owner.clicked)
        PickOwner(top->owner).clicked(click);
}

} // namespace qv
