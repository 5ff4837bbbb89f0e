/*
 * Shows errors in a message box and prepares their reports by e-mail. DisplayError writes the
 * error to the log and then shows it, while ShowErrorsOfLibraries registers a function that shows
 * errors without logging them again. Both end in ShowErrorBox, which fills in a missing title and
 * icon and, where a report is possible, gives the box a function that opens the address built by
 * ReportMail.
 */
#include "qvcontrols/dialogs/errordlg.h"

#include "qvcommon/files/errorlog.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/boxdlg.h"
#include "qvcontrols/kit/program.h"

#include <QApplication>
#include <QDesktopServices>
#include <QUrlQuery>

using namespace Qt::StringLiterals;

namespace {

QString Title(const CQvError& error)
{
    return error.IsError() ? u"Błąd"_s : error.IsWarning() ? u"Ostrzeżenie"_s : u"Informacja"_s;
}

QvButton ShowErrorBox(const CQvError& error, const QvBoxOptions& options)
{
    // Errors of the library come here without passing through DisplayError, so a cancelled
    // operation has to be caught here.
    if (error.IsCancelled())
        return QvButton::Ok;
    QvBoxOptions box = options;
    if (box.title.isEmpty())
        box.title = Title(error);
    if (box.icon == QvIcon::Automatic)
        box.icon = error.GetCode() != 0 ? QvIcon::Warning : QvIcon::Information;

    const QString receiver = qv::Program().supportAddress;
    std::function<void()> report;
    // A report needs a receiver and a recorded stack; a box with a check box doesn't offer one.
    if (!receiver.isEmpty() && !error.GetStack().empty() && !options.checked)
        report = [=] {
            if (!QDesktopServices::openUrl(qv::ReportMail(error, receiver, qv::Program().reportLine)))
                QvMessageBox(
                    u"Nie można uruchomić programu pocztowego.\nZgłoszenie można wysłać na adres %1."_s.arg(receiver),
                    {.icon = QvIcon::Warning});
        };
    return qv::ShowBox(ToQt(error.GetMessage()), box, ToQt(error.GetExplanation()), report);
}

} // namespace

QUrl qv::ReportMail(const CQvError& error, const QString& receiver, const QString& programLine)
{
    const QString line = u"\n---\n"_s;
    QString body = programLine.isEmpty() ? QString() : programLine + line;
    if (error.GetCode() != 0)
        body += Title(error) + u":\n"_s;
    body += ToQt(error.GetMessageExt()) + line + u"\nKomentarz:\n"_s;
    // Carriage returns are removed first, so that line ends which already have one don't get a
    // second.
    body.remove(u'\r').replace(u'\n', u"\r\n"_s);

    // Every character with a meaning of its own in an address is coded, so that data cannot add mail fields.
    const auto coded = [](const QString& text) { return QString::fromLatin1(QUrl::toPercentEncoding(text)); };
    QUrl address;
    address.setScheme(u"mailto"_s);
    address.setPath(receiver);
    address.setQuery(u"subject="_s + coded(u"Raport błędu"_s) + u"&body="_s + coded(body));
    return address;
}

void qv::ShowErrorsOfLibraries(std::filesystem::path logFile, std::function<std::string()> recordHead)
{
    // The library has written the log already.
    const auto show = [](const CQvError& error) {
        // Runs in the thread of qApp, as widgets must. A call from another thread doesn't wait for
        // the box, so the error is captured by value.
        QMetaObject::invokeMethod(qApp, [error] { ShowErrorBox(error, {}); });
    };
    SetErrorReporting({.show = show, .logFile = std::move(logFile), .recordHead = std::move(recordHead)});
}

QvButton DisplayError(const CQvError& error, const QvBoxOptions& options)
{
    if (error.GetCode() == 0 && error.GetMessage().empty())
        return QvButton::Ok;
    // A failure to write the log is told first and doesn't keep the error itself from being shown.
    if (!error.IsCancelled() && !options.checked)
        if (const CQvError unwritten = qv::WriteToErrorLogFile(error); unwritten.IsError())
            QvMessageBox(unwritten.GetMessage(), {.icon = QvIcon::Warning});
    return ShowErrorBox(error, options);
}
