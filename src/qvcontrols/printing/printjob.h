// Leads from a wish to print to paper: the print dialog, the preview, and a message when the printer refuses.
#pragma once

#include "qvcommon/base/qverror.h"

#include <functional>

class QPrinter;
class QString;
class QWidget;

namespace qv {

// Draws all pages. The error of a user who stopped it is that of a cancelled operation.
using PrintPages = std::function<CQvError(QPrinter&)>;

struct PrintOptions
{
    bool hasSelection = false; // offers to print only what is selected; QPrinter::printRange tells the choice
    std::function<void(QPrinter&)> prepare = {}; // sets the paper, say, before the user is asked
};

void Print(QWidget* parent, const QString& documentName, const PrintPages& print, const PrintOptions& options = {});
// The preview can go on to print.
void PreviewPrint(QWidget* parent, const QString& documentName, const PrintPages& print,
                  const PrintOptions& options = {});

// Only to be looked at; the user may still go on to a printer.
bool IsPreview(const QPrinter& printer);

// Without any dialog. A printer that writes a PDF file puts it in its place only when it is whole; until then, and
// after a failure, the file there stays.
CQvError PrintWhole(QPrinter& printer, const PrintPages& print);
// Gives up what was drawn so far.
void StopPrinting(QPrinter& printer);

CQvError PrinterNotReady();

} // namespace qv
