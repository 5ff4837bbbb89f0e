// Counts the commands and tool windows that run now. Some commands wait for the map to be at rest, and Space
// repeats the last command once nothing runs.
#pragma once

#include "gui/shell/commands.h"

#include <QObject>
#include <QPointer>

class CommandCount : public QObject
{
    Q_OBJECT

public:
    void Start(Command command);
    void End(Command command);

    int Running() const { return running_; }
    int RunningWithoutFiles() const { return runningWithoutFiles_; }
    Command CommandToRepeat() const { return repeat_; }

signals:
    void changed();

private:
    int running_ = 0;
    int runningWithoutFiles_ = 0;
    Command repeat_ = Command::None;
};

// Counts one command as running for as long as it lives.
class RunningCommand
{
public:
    RunningCommand(CommandCount& count, Command command) : count_(&count), command_(command) { count.Start(command); }
    ~RunningCommand()
    {
        if (count_)
            count_->End(command_);
    }
    RunningCommand(const RunningCommand&) = delete;
    RunningCommand& operator=(const RunningCommand&) = delete;

private:
    QPointer<CommandCount> count_; // a tool window may outlive the main window
    Command command_;
};
