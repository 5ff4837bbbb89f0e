#include "qvcommon/files/processes.h"

#include "qvcommon/files/filemessage.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/qttext.h"

#include <QProcess>
#include <QStandardPaths>

namespace fs = std::filesystem;
using namespace Qt::StringLiterals;

namespace {

CQvError RunAndWait(QProcess& process, std::chrono::milliseconds limit)
{
    const std::string name = FromQt(process.program());
    process.setStandardOutputFile(QProcess::nullDevice());
    process.start(QIODevice::ReadOnly);
    if (!process.waitForStarted())
        return CQvError(qv::FilledText(3210, {name, std::to_string(process.error())}), FromQt(process.errorString()));
    if (!process.waitForFinished(static_cast<int>(limit.count()))) {
        process.kill();
        process.waitForFinished();
        return CQvError(qv::FilledText(3225, {name}));
    }
    if (process.exitStatus() != QProcess::NormalExit || process.exitCode() != 0)
        return CQvError(qv::FilledText(3224, {name, std::to_string(process.exitCode())}),
                        FromQt(QString::fromLocal8Bit(process.readAllStandardError())));
    return {};
}

CQvError OpenWithDesktop(const QString& target)
{
#if defined(_WIN32)
    const CQvError error = ExecuteCommand("rundll32.exe", {u"url.dll,FileProtocolHandler"_s, target}, QvWait::No);
#elif defined(__APPLE__)
    const CQvError error = ExecuteCommand("/usr/bin/open", {target}, QvWait::No);
#else
    const CQvError error = ExecuteCommand("xdg-open", {target}, QvWait::No);
#endif
    return error.IsError() ? CQvError(qv::FilledText(3220, {FromQt(target)}), error.GetMessage()) : CQvError();
}

} // namespace

CQvError ExecuteCommand(const fs::path& program, const QStringList& arguments, QvWait wait,
                        std::chrono::milliseconds limit)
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

CQvError QvOpenAddress(const QUrl& address)
{
    const bool isWeb = address.scheme() == "http"_L1 || address.scheme() == "https"_L1;
    if (!address.isValid() || !isWeb || address.host().isEmpty())
        return CQvError(qv::FilledText(3220, {FromQt(address.toString())})).SetErrFileAndLine();
    return OpenWithDesktop(QString::fromLatin1(address.toEncoded())).SetErrFileAndLine();
}

CQvError QvOpenFile(const fs::path& file)
{
    std::error_code error;
    if (!fs::exists(file, error))
        return qv::FileError(3200, file, std::make_error_code(std::errc::no_such_file_or_directory));
    // A whole path cannot be taken for an option.
    return OpenWithDesktop(qv::PathToQt(fs::absolute(file, error))).SetErrFileAndLine();
}
