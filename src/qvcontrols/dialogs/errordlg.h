// Shows the outcome of an operation: the message, and on request its explanation and a report by e-mail.
#pragma once

#include "qvcommon/base/qverror.h"
#include "qvcontrols/dialogs/messagebox.h"

#include <QUrl>

#include <filesystem>
#include <functional>
#include <string>

// The error goes to the error log too, unless the box has a check box. A cancelled operation, and a success with
// nothing to say, show nothing and answer Ok. The title follows the kind of the error when none is given.
QvButton DisplayError(const CQvError& error, const QvBoxOptions& options = {});

namespace qv {

// Lets errors that the common library meets without a caller appear in this dialog, from whatever thread they come.
// An empty path means no log; the head is a line above every record.
void ShowErrorsOfLibraries(std::filesystem::path logFile = {}, std::function<std::string()> recordHead = {});

// The address that opens the user's mail program with a report of the error.
QUrl ReportMail(const CQvError& error, const QString& receiver, const QString& programLine);

} // namespace qv
