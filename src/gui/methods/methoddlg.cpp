/*
 * Carries the work shared by methods that measure from a line: it checks the fields, has the
 * derived class compute a point, opens the point's record and reports it once stored. A derived
 * constructor adds its fields and ends with Finish, which enables them only while there is a line.
 * The window hides while the record is open and returns when that closes, ready for the next
 * point. The report opens a new entry when the line or its readings differ from those last
 * written.
 */
#include "gui/methods/methoddlg.h"

#include "core/attributes/attributes.h"
#include "gui/editing/record/record.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcontrols/dialogs/errordlg.h"

#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

MethodDlg::MethodDlg(qv::Workplace& place, WindowNumber number, const char* name, const QString& title)
    : MapDialog(place, number, name, title),
      line_(Make<C2PntsListCtrl>("measuringLine", place, u"&Wskaż punkty linii>"_s)), reports_(place.Document()),
      computed_(place.View())
{
    connect(line_, &C2PntsListCtrl::linePicked, this, &MethodDlg::Follow);
    // A moved line keeps what was typed for it; only the values that follow from the line are
    // shown again.
    connect(line_, &C2PntsListCtrl::lineMoved, this, [this] {
        if (line_->IsComplete())
            ShowLine();
    });
}

void MethodDlg::Finish(qv::Form& form, QWidget* fields, QLineEdit* first, std::vector<Measure> measures)
{
    fields_ = fields;
    first_ = first;
    measures_ = std::move(measures);
    // An emptied field counts as missing in IsRight, so a reading that nobody typed is not taken
    // for zero.
    for (const Measure& measure : measures_)
        measure.field->clear();
    code_ = Make<CodeField>("codeField", Document().Register(), 2);
    form.Row(u"Kod:"_s, code_);
    form.Buttons({MakeOk(u"&Zapisz"_s), MakeCancel()});
    Follow();
}

void MethodDlg::Follow()
{
    const bool hasLine = line_->IsComplete();
    fields_->setEnabled(hasLine);
    code_->setEnabled(hasLine);
    // Makes the next point begin a new entry, even if the same line was picked again.
    reportedLine_.clear();
    if (!hasLine)
        return;
    LinePicked();
    ShowLine();
}

// A disabled field passes unread, and an empty one passes unless it is needed. Whatever is typed
// must be a number, and above zero where the measure says so.
bool MethodDlg::IsRight(const Measure& measure)
{
    const auto refuse = [&measure](const char* reason) {
        qv::Refuse(measure.field, CQvError(qv::Format(reason, measure.name)));
        return false;
    };
    if (!measure.field->isEnabled())
        return true;
    if (measure.field->text().trimmed().isEmpty())
        return !measure.isNeeded || refuse("Nie uzupełniono pola '%s'."_pl);
    const auto value = qv::TypedReal(*measure.field);
    return (value && (!measure.isPositive || *value > 0)) || refuse("Nieprawidłowa wartość danych w polu '%s'."_pl);
}

// Goes on only when line, needed fields, code, optional fields and storing have succeeded in this
// order; the first failure is the only one the user hears of.
void MethodDlg::accept()
{
    if (!line_->IsComplete()) {
        QvMessageBox(u"Nie uzupełniono pola 'Linia pomiarowa'."_s);
        line_->StartLinePick();
        return;
    }
    const auto areRight = [this](bool areNeeded) {
        return std::ranges::all_of(measures_, [areNeeded](const Measure& measure) {
            return measure.isNeeded != areNeeded || IsRight(measure);
        });
    };
    if (!areRight(true))
        return;
    const CODESTC* code = code_->Require();
    // Store fills the variables that Compute reads, so it must come before it.
    if (!code || !areRight(false) || !Fields().Store())
        return;
    const qv::Result<CQvPoint3> point = Compute();
    if (point.IsError()) {
        DisplayError(point.error);
        return;
    }
    qv::LeadTo(first_); // ready for the next one
    computed_.Show({qv::MapMarks::Point(point.value, Document().GetSettings().markColour)});
    qv::RecordRequest request;
    request.mode = qv::RecordMode::Complete;
    request.prepared = NewPoint(*code, point.value);
    request.opener = this;
    request.stored = [this](OBJHANDLE stored) { Stored(stored); };
    request.series = series_;
    // The dialog may be gone by the time the record closes; the guarded pointer then turns the
    // call into nothing.
    request.closed = [self = QPointer(this)](bool) {
        if (!self)
            return;
        self->computed_.Clear();
        self->show();
    };
    hide();
    OpenRecord(Place(), std::move(request));
}

MapObject MethodDlg::NewPoint(const CODESTC& code, const CQvPoint3& point)
{
    MapObject object = series_->Next(Database(), code);
    object.position = point;
    if (qv::IsSet(point.z))
        static_cast<void>(SetAttrNumber(Database(), object, SystemField::Height, point.z)); // a code may know no height
    return qv::WithJobData(Database(), std::move(object));
}

// Called after the record has stored the point, so code, name and place are reported as the user
// left them there.
void MethodDlg::Stored(OBJHANDLE stored)
{
    const MapObject& object = *Database().GetObjectByHandle(stored);
    // Corrected readings hold for the points that follow, not for those above.
    const LineHead head = HeadOfLine();
    // Rows are added under the last heading while its text still holds. If an end reading is
    // changed from 52.00 to 52.05 between two points, the second gets a heading of its own.
    if (std::string written = WrittenLine(head); written != reportedLine_) {
        reportedLine_ = std::move(written);
        ReportLine(head);
    }
    CQvReport& report = reports_.Report();
    report.Row();
    report.Cell(object.code->name);
    report.Cell(Database().GetObjectName(object));
    ReportMeasures(report);
    const int decimals = Document().GetSettings().coordinateDecimals;
    for (const double value : {object.position.x, object.position.y})
        report.Cell(value, decimals, {.across = CQvReport::Right});
    if (ReportsHeight())
        report.Cell(qv::ParseReal(object.ValueOf(SystemField::Height)).value_or(qv::NotSet), decimals,
                    {.across = CQvReport::Right});
}

// Joins the coordinates of both ends with the texts of the readings, so a change in any of them
// gives another text.
std::string MethodDlg::WrittenLine(const LineHead& head) const
{
    std::string written;
    for (const CQvPoint3& end : {line_->GetFirstPoint(), line_->GetSecondPoint()})
        for (const double value : {end.x, end.y, end.z})
            written += qv::FormatGeneral(value) + ' ';
    for (const auto& [title, field] : head.readings)
        written += FromQt(field->text()) + '\n';
    return written;
}

void MethodDlg::ReportLine(const LineHead& head)
{
    CQvReport& report = reports_.StartReportEntry();
    report.PutText(head.title, {.style = CQvReport::Bold});
    report.Table(CQvReport::TableStyle::Plain);
    report.Row();
    report.Cell("Linia pomiarowa:", {.columnSpan = 6});
    line_->Report(report, {head.ends[0], head.ends[1]});
    for (const auto& [title, field] : head.readings) {
        report.Row();
        report.Cell(title);
        report.Cell(FromQt(field->text()), {.across = CQvReport::Right});
    }
    // The second table stays open: Stored adds one row to it for each point.
    report.Table();
    report.Row(CQvReport::HeaderGrey);
    for (const char* title : head.columns)
        report.Cell(title, {.isHeader = true});
}
