#include "qvcontrols/printing/printjob.h"

#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/kit/cursors.h"
#include "qvcontrols/kit/program.h"

#include <QPrintDialog>
#include <QPrintPreviewDialog>
#include <QPrinter>

using namespace Qt::StringLiterals;

namespace {

void RunPrint(QWidget* parent, QPrinter& printer, const qv::PrintPages& print)
{
    const bool printed = [&] {
        const CQvWaitCursor waiting;
        return print(printer);
    }();
    if (!printed || printer.printerState() == QPrinter::Error)
        QvMessageBox(u"Drukowanie nie powiodło się. Sprawdź, czy drukarka jest gotowa."_s,
                     {.icon = QvIcon::Error, .parent = parent});
}

} // namespace

void qv::Print(QWidget* parent, const QString& documentName, const PrintPages& print, const PrintOptions& options)
{
    QPrinter printer(QPrinter::HighResolution);
    printer.setDocName(documentName);
    if (options.prepare)
        options.prepare(printer);
    QPrintDialog dialog(&printer, ParentFor(parent));
    dialog.setOption(QAbstractPrintDialog::PrintPageRange, false);
    dialog.setOption(QAbstractPrintDialog::PrintSelection, options.hasSelection);
    if (dialog.exec() == QDialog::Accepted)
        RunPrint(parent, printer, print);
}

void qv::PreviewPrint(QWidget* parent, const QString& documentName, const PrintPages& print,
                      const PrintOptions& options)
{
    QPrinter printer(QPrinter::HighResolution);
    printer.setDocName(documentName);
    if (options.prepare)
        options.prepare(printer);
    QPrintPreviewDialog dialog(&printer, ParentFor(parent));
    dialog.setWindowTitle(u"Podgląd wydruku"_s);
    QObject::connect(&dialog, &QPrintPreviewDialog::paintRequested, &dialog,
                     [&](QPrinter* pages) { RunPrint(&dialog, *pages, print); });
    dialog.resize(900, 1000);
    dialog.exec();
}
