/*
 * Keeps one count in the object that Program() returns; each guard raises it when made and lowers
 * it when destroyed.
 */
#include "qvcontrols/kit/runningcommand.h"

#include "qvcontrols/kit/program.h"

qv::RunningCommand::RunningCommand()
{
    ++Program().runningCommands;
}
qv::RunningCommand::~RunningCommand()
{
    --Program().runningCommands;
}
int qv::RunningCommand::Count()
{
    return Program().runningCommands;
}
