/*
 * Connects the DXF commands of the workplace with the export and import in the core. An export
 * starts with the object selection dialog, whose result reaches ExportObjects; there a file is
 * asked for, options are gathered from the document and the view, and the drawing is written. An
 * import reads a file into the database, marks the document, brings the map to the new elements
 * and turns the counts of the report into warnings. Both end with a line in the status bar,
 * DisplayError or both.
 */
#include "gui/exchange/dxfcommands.h"

#include "core/coretext.h"
#include "core/exchange/dxf/dxfexport.h"
#include "core/exchange/dxf/dxfimport.h"
#include "gui/editing/selection/selectobjsdlg.h"
#include "gui/exchange/dxflayersdlg.h"
#include "gui/shell/workplace.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/filedialog.h"

#include <QStatusBar>

using namespace Qt::StringLiterals;

namespace {

const QvFileType drawings{u"Pliki w formacie DXF"_s, u"dxf"_s};

// --- Export

qv::DxfExportOptions OptionsOf(qv::Workplace& place)
{
    const DocumentSettings& settings = place.Document().GetSettings();
    const QFont& font = place.View().GetSettings().font;
    qv::DxfExportOptions options;
    options.transparentObjects = settings.showTransparentObjects;
    options.transparentLabels = settings.showTransparentLabels;
    options.map.pointNames = settings.showPointNames && place.Document().Register().HasNameDescriptions();
    options.map.pointNameHeight = settings.pointNameHeight;
    // Taken from what the map shows at this moment, so the result depends on the view and not on
    // the settings alone.
    options.arrangedLabels = place.Map().Shown().content.GetTemporaryLabels();
    options.font = FromQt(font.family());
    options.isItalic = font.italic();
    return options;
}

std::filesystem::path ProposedName(const CTesseraDoc& document)
{
    // Works on a copy of the path: plan.old is proposed as plan.dxf in the same folder. A document
    // without a path gives just the jobs folder, with no file name.
    std::filesystem::path name = document.GetPath();
    return name.empty() ? document.GetSettings().jobsFolder : name.replace_extension("dxf");
}

void ExportObjects(qv::Workplace& place, const std::vector<OBJHANDLE>& objects)
{
    // Answered before the user is asked for a file name that would serve nothing.
    if (objects.empty()) {
        QvMessageBox(u"Nie wybrano żadnych obiektów!"_s);
        return;
    }
    const auto answer = QvSaveFile({.title = u"Podaj nazwę pliku w formacie DXF"_s,
                                    .types = {drawings},
                                    .proposed = ProposedName(place.Document())});
    if (!answer)
        return;
    qv::DxfExportOptions options = OptionsOf(place);
    // Asked at each export instead of being read from the settings like the options above.
    options.usesRegulationNames = QvAskYesNo(u"Czy nazwy warstw generować wg rozporządzeń?"_s, QvButton::No);
    CQvError error;
    {
        // The block ends the host before the status line and the error are shown.
        const auto host = place.MakeHost(u"Eksport DXF"_s);
        error = qv::ExportDxf(place.Database(), objects, answer->file, options, *place.View().GetTextMeasure(), *host);
    }
    if (error.GetCode() == 0)
        place.Frame().statusBar()->showMessage(ToQt(qv::FormatInserts(qv::CoreText(1319), objects.size())));
    DisplayError(error);
}

// The export itself runs later, from the chosen handler. That handler holds place by reference, so
// place has to outlive the choice.
void ChooseAndExport(qv::Workplace& place, RunningToken running)
{
    const CodeTypes drawn = CodeType::Point | CodeType::Line | CodeType::Area | CodeType::Text;
    SelectObjectsFor(place, std::move(running),
                     {.limits = {.codeTypes = drawn},
                      .title = u"Wybór obiektów do eksportu w formacie DXF"_s,
                      .chosen = [&place](const std::vector<OBJHANDLE>& objects) { ExportObjects(place, objects); }});
}

// --- Import

// What the map lacks of the drawing.
CQvError RemarksOn(const qv::DxfImportReport& report)
{
    // Each remark is merged into this one result, so the user gets them together. It stays without
    // a warning when there is nothing to tell.
    CQvError remarks;
    const auto add = [&remarks](const QString& text) { remarks.Merge(CQvError::Warning(FromQt(text))); };
    if (report.faulty > 0)
        add(u"Liczba elementów rysunku z błędami: %1."_s.arg(report.faulty));
    if (report.shortened > 0)
        add(u"Liczba długich napisów, z których wczytano tylko początek: %1."_s.arg(report.shortened));
    if (report.misplaced > 0)
        add(u"Liczba elementów rysunku leżących poza obszarem, który może pokazać mapa: %1."_s.arg(report.misplaced));
    // Three elements of kind A and two of kind B are listed as "A – 3, B – 2".
    if (!report.leftOut.empty()) {
        QStringList kinds;
        for (const auto& [kind, count] : report.leftOut)
            kinds += u"%1 – %2"_s.arg(ToQt(kind)).arg(count);
        add(u"Elementy rodzajów, których mapa nie pokazuje, pominięto: %1."_s.arg(kinds.join(u", "_s)));
    }
    // Comes in addition to the remarks above, which may explain why nothing was added.
    if (report.added == 0)
        add(u"Nie wczytano żadnego elementu rysunku."_s);
    return remarks;
}

void ImportDrawing(qv::Workplace& place)
{
    const auto path = QvOpenFile({.title = u"Wybierz plik w formacie DXF"_s,
                                  .types = {drawings},
                                  .proposed = place.Document().GetSettings().jobsFolder});
    if (!path)
        return;
    // Must be read before the import, because the new elements would count in the extent.
    const bool wasEmpty = place.View().GetWholeExtent().IsEmpty();
    // The function called on the spot ends the host before the outcome is shown.
    qv::Result<qv::DxfImportReport> result = [&] {
        const auto host = place.MakeHost(u"Import DXF"_s);
        return qv::ImportDxf(place.Database(), *path, *host);
    }();
    const qv::DxfImportReport& report = result.value;
    // Looks at what was added before looking at the error, so that elements reported along with a
    // failure still mark the document as modified.
    if (report.added > 0)
        place.Document().SetDocModified();
    // The view then moves only if the map was empty or the drawing lies wholly outside the window.
    // The margin is 1 plus a hundredth of the width: 6 for a drawing 500 wide, and still 1 for a
    // single point, whose extent has no width.
    place.View().Refresh();
    // The drawing may lie anywhere.
    if (report.added > 0 && (wasEmpty || !place.View().GetWindow().Overlaps(report.extent)))
        place.View().ZoomToRect(report.extent.Enlarged(1 + (report.extent.maxX - report.extent.minX) / 100));
    if (result.IsError()) {
        DisplayError(result.error);
        return;
    }
    // Warnings of the import itself and the remarks are shown in one message. After an error this
    // is not reached, and the remarks are left out.
    result.error.Merge(RemarksOn(report));
    QString counts = u"wczytano elementów rysunku: %1"_s.arg(report.added);
    // Skipped fills are told here and not in RemarksOn, so they alone do not raise a warning.
    if (report.fills > 0)
        counts += u", pominięto wypełnień: %1"_s.arg(report.fills);
    // The text starts in lower case to fit into the brackets, as in "Gotowe! (wczytano elementów
    // rysunku: 12)". Standing alone, it gets a capital W.
    place.Frame().statusBar()->showMessage(result.error.GetCode() == 0 ? u"Gotowe! (%1)"_s.arg(counts)
                                                                       : counts.replace(0, 1, u'W'));
    DisplayError(result.error);
}

} // namespace

// The handlers keep a reference to place, which must therefore live as long as they can be run.
void qv::RegisterDxfCommands(Workplace& place)
{
    CommandTable& commands = place.Commands();
    commands.SetHandler(Command::ImportDxf, {.run = [&place] { ImportDrawing(place); }});
    // Takes the token because the export goes on after this handler has returned; the import and
    // the layers dialog finish within theirs.
    commands.SetHandler(Command::ExportDxf,
                        {.run = [&place](RunningToken running) { ChooseAndExport(place, std::move(running)); },
                         .needs = CommandNeed::CoordinateSystem});
    commands.SetHandler(Command::DxfLayers,
                        {.run = [&place] { CDxfLayersDlg(place.Document(), &place.Frame()).exec(); }});
}
