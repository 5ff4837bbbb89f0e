#include "qvcontrols/printing/printjob.h"

#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/kit/busy.h"
#include "qvcontrols/kit/cursors.h"
#include "qvcontrols/kit/program.h"
#include "qvcontrols/printing/wholepdf.h"

#include <QApplication>
#include <QLineEdit>
#include <QPaintEngine>
#include <QPrintDialog>
#include <QPrintPreviewDialog>
#include <QPrintPreviewWidget>
#include <QPrinter>
#include <QScreen>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// For a size that does not stand in its list the dialog takes the first one there, unless the user looked at the list.
void KeepPaper(const QPrintDialog& dialog, const QPageLayout& wanted, QPrinter& printer)
{
    const auto properties = dialog.findChildren<QDialog*>();
    if (!properties.empty() && std::ranges::none_of(properties, &QDialog::result))
        printer.setPageLayout(wanted);
}

// While it lives, PDF files are offered where all others are. The dialog offers the home folder, and a name that is set
// on the printer would choose the file in place of the user's printer.
class PdfFolder : public QObject
{
public:
    PdfFolder() { qApp->installEventFilter(this); }
    bool eventFilter(QObject* receiver, QEvent* event) override
    {
        const std::filesystem::path& folder = qv::Program().filesFolder;
        if (event->type() == QEvent::Show && !folder.empty() && qobject_cast<QPrintDialog*>(receiver))
            if (auto* file = receiver->findChild<QLineEdit*>(u"filename"_s))
                file->setText(qv::PathToQt(folder / qv::PathFromQt(file->text()).filename()));
        return false;
    }
};

// False: the user stopped it.
bool RunPrint(QWidget* parent, QPrinter& printer, const qv::PrintPages& print)
{
    const CQvError error = qv::PrintWhole(printer, print);
    DisplayError(error, {.parent = parent});
    return !error.IsCancelled();
}

} // namespace

// The pages of a preview are pictures.
bool qv::IsPreview(const QPrinter& printer)
{
    return printer.paintEngine()->type() == QPaintEngine::Picture;
}

CQvError qv::PrinterNotReady()
{
    return CQvError("Drukowanie nie powiodło się. Sprawdź, czy drukarka jest gotowa."_pl);
}

void qv::StopPrinting(QPrinter& printer)
{
    if (!IsPreview(printer)) // which still shows the pages that aborting would delete
        printer.abort();
}

CQvError qv::PrintWhole(QPrinter& printer, const PrintPages& print)
{
    const CQvWaitCursor waiting;
    const auto run = [&] {
        const CQvError error = print(printer);
        return !error.IsError() && printer.printerState() == QPrinter::Error ? PrinterNotReady() : error;
    };
    if (IsPreview(printer) || printer.outputFormat() != QPrinter::PdfFormat || printer.outputFileName().isEmpty())
        return run();
    WholePdf file(printer);
    CQvError error = file.Open();
    if (!error.IsError())
        error = run();
    return error.IsError() ? error : file.Commit();
}

void qv::Print(QWidget* parent, const QString& documentName, const PrintPages& print, const PrintOptions& options)
{
    QPrinter printer(QPrinter::HighResolution);
    printer.setDocName(documentName);
    if (options.prepare)
        options.prepare(printer);
    QPrintDialog dialog(&printer, ParentFor(parent));
    dialog.setOption(QAbstractPrintDialog::PrintPageRange, false);
    dialog.setOption(QAbstractPrintDialog::PrintSelection, options.hasSelection);
    const QPageLayout wanted = printer.pageLayout();
    const PdfFolder offered;
    if (dialog.exec() != QDialog::Accepted)
        return;
    KeepPaper(dialog, wanted, printer);
    {
        const Busy drawing; // otherwise the closed dialog stands there until the first page is done
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    }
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
    auto* const preview = dialog.findChild<QPrintPreviewWidget*>();
    QPageLayout shown = printer.pageLayout();
    QObject::connect(&dialog, &QPrintPreviewDialog::paintRequested, &dialog, [&](QPrinter* pages) {
        if (!IsPreview(*pages)) {
            if (const auto* asked = dialog.findChild<QPrintDialog*>())
                KeepPaper(*asked, shown, *pages);
            RunPrint(&dialog, *pages, print);
            return;
        }
        shown = pages->pageLayout();
        preview->setUpdatesEnabled(false); // its old pages are gone, and events run while there are no new ones
        // Without its pages there is nothing to look at. The dialog is still making them now.
        if (!RunPrint(&dialog, *pages, print))
            QMetaObject::invokeMethod(&dialog, &QDialog::reject, Qt::QueuedConnection);
        preview->setUpdatesEnabled(true);
    });
    const QSize titleAndFrame(20, 60);
    dialog.resize(QSize(900, 1000).boundedTo(dialog.screen()->availableSize() - titleAndFrame));
    const PdfFolder offered;
    dialog.exec();
}
