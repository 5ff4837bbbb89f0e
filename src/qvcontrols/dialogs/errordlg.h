// Shows the outcome of an operation: the message, and on request its explanation and a report by e-mail.
#pragma once

#include "qvcommon/base/qverror.h"
#include "qvcontrols/dialogs/messagebox.h"

#include <QUrl>

// A cancelled operation shows nothing and answers Ok. The title follows the kind of the error when none is given.
QvButton DisplayError(const CQvError& error, const QvBoxOptions& options = {});

namespace qv {

// The address that opens the user's mail program with a report of the error.
QUrl ReportMail(const CQvError& error, const QString& receiver, const QString& programLine);

} // namespace qv
