#include "qvcommon/files/processes.h"

#include "qvcommon/files/filemessage.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/qttext.h"

#include <QProcess>
#include <QStandardPaths>

#include <thread>

namespace fs = std::filesystem;
using namespace Qt::StringLiterals;

namespace {

CQvError RunAndWait(QProcess& process, std::optional<std::chrono::milliseconds> limit)
{
    const std::string name = FromQt(process.program());
    process.setStandardOutputFile(QProcess::nullDevice());
    process.start(QIODevice::ReadOnly);
    if (!process.waitForStarted())
        return CQvError(qv::FilledText(3210, {name, std::to_string(process.error())}), FromQt(process.errorString()));
    if (!process.waitForFinished(limit ? static_cast<int>(limit->count()) : -1)) {
        process.kill();
        process.waitForFinished();
        return CQvError(qv::FilledText(3225, {name}));
    }
    if (process.exitStatus() != QProcess::NormalExit || process.exitCode() != 0)
        return CQvError(qv::FilledText(3224, {name, std::to_string(process.exitCode())}),
                        FromQt(QString::fromLocal8Bit(process.readAllStandardError())));
    return {};
}

} // namespace

CQvError ExecuteCommand(const fs::path& program, const QStringList& arguments, QvWait wait,
                        std::optional<std::chrono::milliseconds> limit)
{
    const QString given = qv::PathToQt(program);
    const QString found = program.has_parent_path() ? given : QStandardPaths::findExecutable(given);
    QProcess process;
    process.setProgram(found.isEmpty() ? given : found);
    process.setArguments(arguments);
    if (wait == QvWait::UntilFinished && !found.isEmpty())
        return RunAndWait(process, limit).SetErrFileAndLine();
    if (found.isEmpty() || !process.startDetached())
        return CQvError(qv::FilledText(3210, {FromQt(given), std::to_string(QProcess::FailedToStart)}))
            .SetErrFileAndLine();
    return {};
}

void WaitForHeadlessProcess(QProcess& process)
{
    constexpr int step = 15000; // milliseconds
    while (process.state() != QProcess::NotRunning)
        process.waitForFinished(step);
}

bool Delay(int milliseconds)
{
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
    return true;
}
