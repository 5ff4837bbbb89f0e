/*
 * Keeps one setting for the whole program and uses it to log and show errors. Showing an error
 * logs it first, so the record is written before a window can hold things up.
 */
#include "qvcommon/files/errorlog.h"

#include "qvcommon/files/filemessage.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/textfile.h"

#include <QFile>

#include <algorithm>

namespace qv {

namespace {

ErrorReporting& Reporting()
{
    // Made at the first call, so it is ready even while other static objects are being built.
    static ErrorReporting reporting;
    return reporting;
}

} // namespace

void SetErrorReporting(ErrorReporting reporting)
{
    Reporting() = std::move(reporting);
}

CQvError WriteToErrorLogFile(const CQvError& error)
{
    const auto& [show, logFile, recordHead] = Reporting();
    if (logFile.empty())
        return {};
    std::string record = "\n*****\n";
    if (const std::string head = recordHead ? recordHead() : std::string(); !head.empty())
        record.append(head).append("\n");
    record.append(error.GetMessageExt()).append("\n");
    // Brings mixed line ends to LF first, so that the conversion to CR LF does not double them.
    DropCarriageReturns(record);
    std::ranges::replace(record, '\r', '\n');
    record = WithCarriageReturns(record);

    QFile file(PathToQt(logFile));
    const auto size = static_cast<qint64>(record.size());
    if (!file.open(QIODevice::Append) || file.write(record.data(), size) != size || !file.flush())
        return FileError(5184, logFile, file.errorString());
    return {};
}

void ShowError(const CQvError& error)
{
    const CQvError unwritten = WriteToErrorLogFile(error);
    const auto& show = Reporting().show;
    if (!show)
        return;
    // A log that cannot be written is shown as well, ahead of the error itself.
    if (unwritten.IsError())
        show(unwritten);
    show(error);
}

} // namespace qv
