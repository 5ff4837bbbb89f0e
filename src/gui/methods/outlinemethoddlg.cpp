/*
 * Computes an outline from a line of map points and a width, then adds the outline's points to the
 * map as objects. PickLine fills line_; accept checks the input, fills outline_ and hides the
 * window. AddNext opens a record for one point at a time until the user chooses the automatic way,
 * where AddRest stores what remains in one transaction. These steps share next_, the index of the
 * point to be stored next. EndRun clears the line and shows the window again, whether the run was
 * completed or broken off.
 */
#include "gui/methods/outlinemethoddlg.h"

#include "core/editing/objectedit.h"
#include "gui/editing/record/record.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/lists/emptyhint.h"

#include <QButtonGroup>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;

COutlineMethodDlg::COutlineMethodDlg(qv::Workplace& place)
    : MapDialog(place, WindowNumber::OutlineMethod, "outlineMethod", u"Obrys"_s), reports_(place.Document()),
      marks_(place.View())
{
    qv::Form form(this);
    list_ = Make<ObjectList>("line", Database(), ObjectList::Options{.columns = ObjectList::Columns::Height});
    qv::HintWhileEmpty(*list_, u"Najpierw wskaż na mapie kolejne punkty linii."_s);
    form.Row(list_);
    auto* pick = Make<QPushButton>("pickLine", u"&Wskaż punkty linii>"_s);
    form.Row(pick);
    auto* kinds = new QButtonGroup(this);
    const auto kind = [&](const char* name, const QString& text, qv::OutlineLine line) {
        auto* button = Make<QRadioButton>(name, text);
        kinds->addButton(button, static_cast<int>(line));
        return button;
    };
    auto* axis = kind("axis", u"&Oś obrysu"_s, qv::OutlineLine::Axis);
    auto* left = kind("left", u"&Lewa krawędź"_s, qv::OutlineLine::LeftEdge);
    auto* right = kind("right", u"&Prawa krawędź"_s, qv::OutlineLine::RightEdge);
    form.Row(axis, left, right);
    Fields().Option(kinds, kind_);
    widthEdit_ = Fields().Real(Make<QLineEdit>("width"), width_, {.decimals = 3});
    // Emptied after binding so that the width has to be typed: accept refuses a blank field, but
    // would take a 0.
    widthEdit_->clear();
    form.Row(u"&Szerokość linii obrysu [m]:"_s, widthEdit_);
    code_ = Make<CodeField>("codeField", Document().Register(), 2);
    form.Row(u"Kod:"_s, code_);
    form.Buttons({MakeOk(u"&Zapisz"_s), MakeCancel()});
    connect(pick, &QPushButton::clicked, this, [this] { PickLine(); });
    resize(520, 420);
}

qv::MapSteps COutlineMethodDlg::PickLine()
{
    const qv::Suspended hidden(*this);
    const qv::MapAsker map = Map();
    bool isNew = false; // who picks nothing keeps the line that he has
    QString prompt = u"Wskaż punkt:"_s;
    const auto way = qv::BeginningWith(qv::ViewMode::PickObject); // one for all points of the line
    for (;;) {
        qv::PointAsk ask;
        ask.prompt = prompt;
        ask.takesPlaces = false;
        ask.way = way;
        // Later points are asked for from the last one picked. The first ask gets no origin, as
        // line_ may still hold the old line.
        if (isNew)
            ask.from = Database().GetObjectByHandle(line_.back())->position;
        const auto picked = co_await map.PickPoint(ask);
        if (!picked)
            break;
        // The old line goes only once a first new point is there: exchange returns false just that
        // once, and later points are appended.
        if (!std::exchange(isNew, true))
            line_.clear();
        const MapObject& point = *picked->Object(Database());
        line_.push_back(point.handle);
        const int decimals = Document().GetSettings().coordinateDecimals;
        prompt = u"Kod:%1 Nazwa:%2 x:%3 y:%4. Wskaż punkt:"_s.arg(
            ToQt(point.code->name), ToQt(Database().GetObjectName(point)),
            ToQt(qv::FormatFixed(point.position.x, decimals)), ToQt(qv::FormatFixed(point.position.y, decimals)));
        ShowLine();
    }
    ShowLine();
}

QvPoints2 COutlineMethodDlg::MeasuredLine() const
{
    QvPoints2 points;
    for (const OBJHANDLE handle : line_) {
        const MapObject* point = Database().GetLiveObject(handle);
        if (!point)
            return {};
        points.push_back(point->position);
    }
    return points;
}

void COutlineMethodDlg::ShowLine()
{
    list_->SetObjects(line_);
    const QvPoints2 points = MeasuredLine();
    marks_.Show({qv::MapMarks::Line({points.begin(), points.end()}, Document().GetSettings().markColour, 3)});
}

void COutlineMethodDlg::accept()
{
    // Also stops a line with an erased point, since MeasuredLine then returns nothing.
    if (MeasuredLine().size() < 2) {
        QvMessageBox(u"Nie wskazano linii pomiarowej."_s, {.icon = QvIcon::Warning});
        return;
    }
    // Reads the text itself, because width_ is filled only by Store further down. 0 passes; a
    // blank or negative entry does not.
    if (const auto width = qv::TypedReal(*widthEdit_); !width || *width < 0) {
        qv::Refuse(widthEdit_, CQvError("Nieprawidłowa wartość pola 'Szerokość linii obrysu'."_pl));
        return;
    }
    if (!Fields().Store() || !code_->Require("Nieprawidłowy kod punktu."_pl))
        return;
    outline_ = qv::ComputeOutline(MeasuredLine(), kind_, width_);
    // The index, the automatic choice and the series would otherwise carry over from the run
    // before.
    next_ = 0;
    isAuto_ = false;
    *series_ = {};
    if (outline_.empty()) {
        QvMessageBox(u"Punkty linii pomiarowej leżą w jednym miejscu."_s, {.icon = QvIcon::Warning});
        return;
    }
    hide();
    AddNext();
}

MapObject COutlineMethodDlg::Prepared() const
{
    // next_ must be below the size of outline_; AddNext and AddRest check this before they call.
    MapObject object = series_->Next(Database(), *code_->Get());
    object.position = outline_[next_];
    return qv::WithJobData(Database(), std::move(object));
}

void COutlineMethodDlg::AddNext()
{
    if (next_ == outline_.size()) {
        EndRun();
        return;
    }
    qv::RecordRequest request;
    request.mode = qv::RecordMode::Complete;
    request.prepared = Prepared();
    request.offersAuto = true;
    request.series = series_;
    request.opener = this;
    request.store = [this](const MapObject& object, bool isAuto) {
        // Kept for the closed callback, which is not told of the choice.
        isAuto_ = isAuto;
        qv::ObjectEdit edit(Database());
        edit.BeginNew(object);
        // Report comes only after a successful commit, as it reads the object back by its handle
        // and moves next_ on. After an error next_ still means the same point.
        const qv::Result<OBJHANDLE> added = edit.Commit();
        if (!added.IsError())
            Report(added.value);
        return added.error;
    };
    // The QPointer covers a dialog destroyed before its record closes. A record closed without
    // being done ends the run, but the points stored so far stay.
    request.closed = [self = QPointer(this)](bool isDone) {
        if (!self)
            return;
        if (!isDone)
            self->EndRun();
        else if (self->isAuto_)
            self->AddRest();
        else
            self->AddNext();
    };
    OpenRecord(Place(), std::move(request));
}

// All of them or none: half an edge is of no use to anybody.
void COutlineMethodDlg::AddRest()
{
    std::vector<OBJHANDLE> added;
    {
        CGDatabase::Transaction together(Database());
        // With 5 points and the first completed in its record, next_ is 1 here and the loop stores
        // those with index 1 to 4.
        for (; next_ < outline_.size(); ++next_) {
            qv::ObjectEdit edit(Database());
            edit.BeginNew(Prepared());
            const qv::Result<OBJHANDLE> point = edit.Commit();
            if (point.IsError()) {
                DisplayError(point.error);
                // With nothing in the list, Commit below is not reached, so points added before
                // the failure are dropped along with the transaction.
                added.clear();
                break;
            }
            added.push_back(point.value);
        }
        if (!added.empty())
            together.Commit();
    }
    // After a failure the loop stopped short of the end. Set to the size, next_ is no longer moved
    // by Report. Reporting waits until the transaction is over, so dropped points never get a row.
    next_ = outline_.size();
    for (const OBJHANDLE point : added)
        Report(point);
    EndRun();
}

void COutlineMethodDlg::Report(OBJHANDLE added)
{
    const MapObject& object = *Database().GetObjectByHandle(added);
    if (next_ < outline_.size())
        ++next_;
    // The heading is written with the first stored point, so a run that stores nothing leaves no
    // entry. It must come before EndRun clears line_, which StartReport reads.
    if (std::exchange(isNewEntry_, false))
        StartReport();
    CQvReport& report = reports_.Report();
    report.Row();
    report.Cell(object.code->name);
    report.Cell(Database().GetObjectName(object));
    const int decimals = Document().GetSettings().coordinateDecimals;
    const double height = qv::ParseReal(object.ValueOf(SystemField::Height)).value_or(qv::NotSet);
    for (const double value : {object.position.x, object.position.y, height})
        report.Cell(value, decimals, {.across = CQvReport::Right});
}

void COutlineMethodDlg::StartReport()
{
    CQvReport& report = reports_.StartReportEntry();
    const int decimals = Document().GetSettings().coordinateDecimals;
    report.PutText("Raport z metody obrysu", {.style = CQvReport::Bold});
    report.Table(CQvReport::TableStyle::Plain);
    report.Row();
    report.Cell(kind_ == qv::OutlineLine::Axis       ? "Linia odniesienia (oś):"_pl
                : kind_ == qv::OutlineLine::LeftEdge ? "Linia odniesienia (lewa krawędź):"_pl
                                                     : "Linia odniesienia (prawa krawędź):"_pl,
                {.columnSpan = 6});
    int number = 0;
    for (const OBJHANDLE handle : line_) {
        const MapObject* point = Database().GetLiveObject(handle);
        if (!point)
            continue;
        // Six cells for each point, as many as the title rows span. An erased point is skipped
        // before the counter moves, so the numbers have no gap.
        report.Row();
        report.Cell(std::to_string(++number) + ". punkt:");
        report.Cell(point->IsVertexPoint() ? "" : point->code->name);
        report.Cell(Database().GetObjectName(*point));
        report.Cell("X = " + qv::FormatFixed(point->position.x, decimals));
        report.Cell("Y = " + qv::FormatFixed(point->position.y, decimals));
        const auto height = qv::ParseReal(point->ValueOf(SystemField::Height));
        report.Cell(height ? "H = " + qv::FormatFixed(*height, decimals) : std::string());
    }
    report.Row();
    report.Cell("Szerokość obrysu:"_pl);
    report.Cell(width_, decimals, {.across = CQvReport::Right});
    report.Row();
    report.Cell("Krawędź obliczona:"_pl, {.columnSpan = 6});
    report.Table();
    report.Row(CQvReport::HeaderGrey);
    for (const char* title : {"Kod", "Nazwa", "X", "Y", "H"})
        report.Cell(title, {.isHeader = true});
}

void COutlineMethodDlg::EndRun()
{
    // The next stored point will open a new report entry. A new run needs a new line, while kind
    // and width stay as they were.
    isNewEntry_ = true;
    line_.clear();
    ShowLine();
    show();
    activateWindow();
}
