/*
 * Keeps both counts from falling below zero and emits changed() after each start and end, which
 * makes CommandTable refresh its states.
 */
#include "gui/shell/commandcount.h"

#include <algorithm>

void CommandCount::Start(Command command)
{
    // A command started while another runs does not replace the one to repeat.
    if (running_ == 0)
        repeat_ = command;
    ++running_;
    if (!IsFileCommand(command))
        ++runningWithoutFiles_;
    emit changed();
}

void CommandCount::End(Command command)
{
    if (running_ == 0)
        repeat_ = command;
    running_ = std::max(0, running_ - 1);
    if (!IsFileCommand(command))
        runningWithoutFiles_ = std::max(0, runningWithoutFiles_ - 1);
    emit changed();
}
