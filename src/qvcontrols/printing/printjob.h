// Leads from a wish to print to paper: the print dialog, the preview, and a message when the printer refuses.
#pragma once

#include <functional>

class QPrinter;
class QString;
class QWidget;

namespace qv {

// Draws all pages; false when the printer could not start.
using PrintPages = std::function<bool(QPrinter&)>;

struct PrintOptions
{
    bool hasSelection = false; // offers to print only what is selected; QPrinter::printRange tells the choice
    std::function<void(QPrinter&)> prepare = {}; // sets the paper, say, before the user is asked
};

void Print(QWidget* parent, const QString& documentName, const PrintPages& print, const PrintOptions& options = {});
// The preview can go on to print.
void PreviewPrint(QWidget* parent, const QString& documentName, const PrintPages& print,
                  const PrintOptions& options = {});

} // namespace qv
