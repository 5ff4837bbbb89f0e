/*
 * Reports where chosen lines and areas cross the frames of map sheets. Choose fills objects_, and
 * Apply drives the rest: it drops objects that are gone, gets the outlines from Sheets, asks for a
 * target and writes the table. WriteCrossings takes the objects in the order given by InOrder and
 * passes each crossing to WriteCrossing, whose cells must match the columns laid out by WriteHead.
 */
#include "gui/sheets/cutframedlg.h"

#include "core/register/coderegister.h"
#include "core/reports/filehead.h"
#include "gui/editing/selection/selectobjsdlg.h"
#include "gui/shell/services/report.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/naturalorder.h"
#include "qvcontrols/kit/busy.h"

#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

#include <cmath>
#include <map>

using namespace Qt::StringLiterals;

namespace {

constexpr CQvReport::CellForm right{.across = CQvReport::Right};

// The table has ten columns, and each header row has to add up to them: 1 + 9 in the first, and 5
// + 2 + 2 + 1 in the second. Titles that span two rows leave only the four unit cells for the
// third.
void WriteHead(CQvReport& report)
{
    const auto head = [&report](const char* title, int columns, int rows) {
        report.Cell(title, {.across = CQvReport::Centre, .rowSpan = rows, .columnSpan = columns, .isHeader = true});
    };
    report.Row(CQvReport::HeaderGrey);
    head("Kod", 1, 1);
    head("Nazwa obiektu złożonego"_pl, 9, 1);
    report.Row(CQvReport::HeaderGrey);
    for (const char* title : {"Kod", "Nazwa punktu", "X", "Y", "Godło"_pl})
        head(title, 1, 2);
    head("Odl. pozioma", 2, 1);
    head("Odl. pionowa", 2, 1);
    head("Narożnik"_pl, 1, 2);
    report.Row(CQvReport::HeaderGrey);
    for (const char* title : {"[mm]", "[m]", "[mm]", "[m]"})
        head(title, 1, 1);
}

} // namespace

CCutFrameDlg::CCutFrameDlg(qv::Workplace& place)
    : SheetChoiceDlg(place, WindowNumber::CutFrame, "frameIntersections", u"Przecięcia z ramką"_s)
{
    qv::Form form(this);
    count_ = Make<QLineEdit>("count", u"0"_s);
    count_->setReadOnly(true);
    auto* choose = Make<QPushButton>("choose", u"Wybi&erz..."_s);
    form.Row(u"Wybrano obiektów:"_s, count_, choose);
    MakeChoice(form, u"Metoda wyboru ramki"_s, u"Ws&zystkie"_s);
    whole_->setChecked(true);
    // With local map emblems a sheet cannot be chosen by name.
    byName_->setEnabled(Database().GetJob().ucs.GetMapEmblemType() != qv::MapEmblemType::Local);
    MakeScale(form);
    auto* toViewer = Make<QRadioButton>("toViewer", u"Na &drukarkę"_s);
    toFile_ = Make<QRadioButton>("toFile", u"Do &pliku"_s);
    toViewer->setChecked(true);
    qv::Form outlet = form.Group(u"Raport"_s);
    outlet.Row(toViewer, toFile_);
    form.Buttons({MakeOk(u"&Raport"_s), MakeCancel(u"Za&mknij"_s)});
    connect(choose, &QPushButton::clicked, this, &CCutFrameDlg::Choose);
    Follow();
}

void CCutFrameDlg::Choose()
{
    ObjectChoice choice;
    choice.limits.kind = OBJSEL::LinesAndAreas;
    // Runs when the selection is made and replaces the earlier choice instead of adding to it.
    choice.chosen = [this](const std::vector<OBJHANDLE>& objects) {
        objects_ = objects;
        count_->setText(QString::number(objects.size()));
    };
    SelectObjectsFor(*this, Place(), std::move(choice));
}

// Gives either the sheets that cover the common extent of all chosen objects, or the single sheet
// the user picked. The first way can return sheets that no object touches; they just yield no
// crossings.
qv::Result<std::vector<qv::SheetOutline>> CCutFrameDlg::Sheets()
{
    const CQvUcs& ucs = Database().GetJob().ucs;
    std::vector<std::string> names;
    if (whole_->isChecked()) {
        CQvRect extent;
        for (const OBJHANDLE handle : objects_)
            if (const MapObject* object = Database().GetLiveObject(handle))
                extent.Include(Database().GetExtent(*object));
        // A line due north covers no area, but crosses frames.
        constexpr double margin = 1;
        extent = extent.Enlarged(margin);
        // The first corner is repeated at the end to close the ring.
        const QvPoints3 area{{extent.maxX, extent.minY},
                             {extent.maxX, extent.maxY},
                             {extent.minX, extent.maxY},
                             {extent.minX, extent.minY},
                             {extent.maxX, extent.minY}};
        // Parts that lie on no sheet cross no frame.
        names = ucs.GetMapEmblemArrFromArea(area, Scale()).value;
    } else {
        auto sheet = ChosenSheet();
        if (sheet.IsError())
            return sheet.error;
        names.push_back(std::move(sheet.value));
    }
    std::vector<qv::SheetOutline> sheets;
    for (const std::string& name : names) {
        auto sheet = qv::GetSheetOutline(ucs, name);
        // One sheet without an outline fails the whole request, so no report is made from only
        // some of the sheets.
        if (sheet.IsError())
            return sheet.error;
        sheets.push_back(std::move(sheet.value));
    }
    return sheets;
}

// Sorts by the place of the code in the register, then by name as CmpNumber orders it. Objects
// equal in both keep the order in which they were chosen.
std::vector<const MapObject*> CCutFrameDlg::InOrder() const
{
    struct Named
    {
        const MapObject* object;
        std::size_t place; // of its code in the register
        std::string name;
    };
    std::map<const CODESTC*, std::size_t> places;
    // The size before each insertion serves as the position, so the codes get 0, 1, 2 and so on.
    for (const auto& code : Document().Register().GetCodes())
        places.emplace(code.get(), places.size());
    std::vector<Named> objects;
    // Names are fetched once here, so the comparisons in the sort need no lookups in the database.
    for (const OBJHANDLE handle : objects_)
        if (const MapObject* object = Database().GetLiveObject(handle))
            objects.push_back({object, places[object->code], Database().GetObjectName(*object)});
    std::ranges::stable_sort(objects, [](const Named& a, const Named& b) {
        return a.place != b.place ? a.place < b.place : CmpNumber(a.name, b.name) < 0;
    });
    std::vector<const MapObject*> sorted;
    for (const Named& named : objects)
        sorted.push_back(named.object);
    return sorted;
}

// Writes one row of ten cells in the order of WriteHead. A crossing without a vertex leaves the
// code and name empty but still takes both cells.
void CCutFrameDlg::WriteCrossing(CQvReport& report, const qv::FrameCrossing& crossing) const
{
    // Indexed by crossing.corner, so the order here must follow the numbering of corners in
    // FrameCrossing.
    constexpr const char* corners[] = {"LG", "PG", "PD", "LD"};
    const int decimals = Document().GetSettings().coordinateDecimals;
    // Metres on the ground for one millimetre on the map: at 1:500 it is 0.5, so a distance of 12
    // m is shown as 24.0 mm.
    const double metresPerMillimetre = CQvScale::GetScaleDenom(Scale()) / 1000.;
    report.Row();
    report.Cell(crossing.vertex ? crossing.vertex->code->name : std::string());
    report.Cell(crossing.vertex ? Database().GetObjectName(*crossing.vertex) : std::string());
    report.Cell(crossing.place.x, decimals, right);
    report.Cell(crossing.place.y, decimals, right);
    report.Cell(crossing.sheet->name);
    // alongY fills the pair of columns for the horizontal distance and alongX the pair for the
    // vertical one, each in millimetres and then in metres.
    for (const double distance : {crossing.alongY, crossing.alongX}) {
        report.Cell(distance / metresPerMillimetre, 1, {.across = CQvReport::Right, .isHeader = true});
        report.Cell(distance, decimals, right);
    }
    report.Cell(corners[crossing.corner], {.across = CQvReport::Centre});
}

// Returns false if the user stops it; the rows written up to then stay in the report.
bool CCutFrameDlg::WriteCrossings(CQvReport& report, const std::vector<qv::SheetOutline>& sheets)
{
    const std::vector<const MapObject*> objects = qv::Beside([this] { return InOrder(); });
    const auto host = Place().MakeHost(u"Analiza obiektów"_s);
    // A tenth of the last decimal shown: with 2 decimals this is 0.001.
    const double tolerance = std::pow(10., -(Document().GetSettings().coordinateDecimals + 1));
    const qv::SheetFrames frames(sheets, tolerance);
    for (std::size_t i = 0; i < objects.size(); ++i) {
        if (!host->Progress(100. * static_cast<double>(i) / static_cast<double>(objects.size())))
            return false;
        const auto crossings = FindFrameCrossings(Database(), *objects[i], frames);
        // An object that crosses no frame gets no heading row either.
        if (crossings.empty())
            continue;
        report.Row();
        report.Cell(objects[i]->code->name, {.style = CQvReport::Bold});
        report.Cell(Database().GetObjectName(*objects[i]), {.columnSpan = 9, .style = CQvReport::Bold});
        for (const qv::FrameCrossing& crossing : crossings)
            WriteCrossing(report, crossing);
    }
    return true;
}

CQvError CCutFrameDlg::Apply()
{
    // objects_ outlives a report, so handles may have gone stale in the meantime. Objects that
    // still exist but are no longer active are dropped too, and the count shown is then brought up
    // to date.
    std::erase_if(objects_, [this](OBJHANDLE handle) { // removed since the last report
        const MapObject* object = Database().GetLiveObject(handle);
        return !object || !object->active;
    });
    count_->setText(QString::number(objects_.size()));
    if (objects_.empty()) {
        // The button is no member, so it is found by the name it was made with in the constructor.
        qv::LeadTo(findChild<QPushButton*>(u"choose"_s));
        return CQvError("Nie wybrano obiektów!"_pl);
    }
    const qv::Result<std::vector<qv::SheetOutline>> sheets = Sheets();
    // Checked before the target is asked for, so a wrong sheet is reported before the user has to
    // choose a file.
    if (sheets.IsError())
        return sheets.error;
    const auto* title = "Przecięcia z ramką"_pl;
    const auto target = qv::ChooseReportTarget(toFile_->isChecked() ? qv::ReportOutlet::File : qv::ReportOutlet::Viewer,
                                               Document().GetPath().parent_path() / qv::PathFromText(title), this);
    if (!target)
        return CQvError::Cancelled();
    CQvReport report(title, target->style);
    report.PutText(qv::FormatReportHeader(Database(), Document().GetPath(), title) +
                   qv::Format("Skala ramki sekcyjnej: %s\n", CQvScale::GetScaleStr(Scale())));
    report.Table();
    WriteHead(report);
    // A stopped analysis still gives a report, with a note below the table that it is incomplete.
    if (!WriteCrossings(report, sheets.value))
        report.PutText("Analizę przerwano. Raport nie obejmuje wszystkich wybranych obiektów."_pl);
    qv::FinishReport(report, *target);
    return CQvError::Cancelled(); // the window stays open for the next report
}
