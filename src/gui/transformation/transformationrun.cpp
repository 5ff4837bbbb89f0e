// What OK does in the window that transforms coordinates, and the report of it.
#include "core/register/coderegister.h"
#include "core/register/offices.h"
#include "core/reports/filehead.h"
#include "core/transformation/systemtransformation.h"
#include "core/transformation/tiereport.h"
#include "gui/transformation/coordinatetransdlg.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/qttext.h"
#include "qvcommon/text/texttable.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/kit/busy.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

#include <cmath>
#include <numeric>

using namespace Qt::StringLiterals;

namespace {

constexpr int noCorrections = 9650; // a text of the common library

// Removed points are collected too, so they also count when the target's area is checked.
std::vector<OBJHANDLE> PointsOf(const CGDatabase& database)
{
    std::vector<OBJHANDLE> points;
    database.WithRemoved().ForEachObject(OBJSEL::Points,
                                         [&](const MapObject& point) { points.push_back(point.handle); });
    return points;
}

} // namespace

// Returns the first reason that stands in the way of the run, or no error; a second reason comes
// up on the next try. It must pass before Prepare and Confirm, which use the result of the tie
// points without testing for it.
CQvError CCoordinateTrans::Check() const
{
    const auto refuse = [](QWidget* control, const char* reason) {
        qv::LeadTo(control);
        return CQvError(reason);
    };
    if (shiftsHeights_->isChecked() && !qv::IsSet(heightShift_))
        return refuse(shift_, "Uzupełnij wysokość lub wyłącz przeliczenie wysokości!"_pl);
    // This also stops a run whose result FollowMap has just dropped because points were moved. The
    // second line of the message appears only if a built-in method reaches the same target.
    if (UsesTies() && !ties_->GetResult()) {
        const std::string other = WayWithoutTies();
        return CQvError("Najpierw oblicz współczynniki transformacji!"_pl +
                        (other.empty() ? std::string()
                                       : qv::Format("\nUkład %s nie wymaga punktów łącznych: wybierz metodę %s."_pl,
                                                    TargetName(), other)));
    }
    if (hasReport_->isChecked() && reportFile_.empty())
        return refuse(findChild<QPushButton*>(u"chooseReport"_s), "Uzupełnij ścieżkę pliku raportu!"_pl);
    // `chosen_` matters for auxiliary coordinates alone; a run over the whole job does not read
    // it.
    if (auxiliary_->isChecked() && chosen_.empty())
        return refuse(choosePoints_, "Nie wybrano obiektów!"_pl);
    if (TargetName().empty())
        return refuse(target_, "Nie wybrano układu docelowego!"_pl);
    // Other windows may keep places of the system that it leaves; this one is counted itself.
    if (wholeJob_->isChecked() && ChosenWay() != Way::Heights && Place().Running().Running() > 1)
        return CQvError("Przed zmianą układu współrzędnych zakończ wszystkie uruchomione polecenia."_pl);
    return {};
}

// The built-in method that leads to the chosen system, if there is one.
std::string CCoordinateTrans::WayWithoutTies() const
{
    const int office = Document().Register().GetOffice();
    for (int i = 0; i < way_->count(); ++i) {
        if (static_cast<Way>(way_->itemData(i).toInt()) != Way::BuiltIn)
            continue;
        const std::string name = FromQt(way_->itemText(i));
        const auto found = GetAllowedUcsTransformationByName(name, office);
        // A name that cannot be resolved for this office is passed over without a message, and the
        // first match in the order of the list wins.
        if (!found.IsError() && qv::EqualNoCase(found.value.GetTrgCoordSystemName(), TargetName()))
            return name;
    }
    return {};
}

// Fills `transformation_` for the chosen way: a built-in method through `global_`, tie points
// through their computed result, heights with nothing but the shift. In that last case `places`
// stays empty, and the later steps read this as X and Y staying where they are.
CQvError CCoordinateTrans::Prepare()
{
    transformation_ = {};
    // With the box off the shift is 0, so a value left in the field has no effect.
    transformation_.heightShift = shiftsHeights_->isChecked() ? heightShift_ : 0;
    if (ChosenWay() == Way::BuiltIn) {
        auto made = qv::MakeSystemTransformation(
            FromQt(way_->currentText()), Document().Register().GetOffice(),
            usesHausbrandt_->isChecked() ? FromQt(hausbrandtFile_->currentData().toString()) : std::string());
        if (made.IsError())
            return made.error;
        if (made.error.IsWarning())
            DisplayError(made.error);
        // The function below reaches `global_` through `this` whenever it is called. The method
        // must therefore live in the member, as the local `made` is gone once Prepare returns.
        global_ = std::move(made.value);
        transformation_.places = [this](const CQvPoint2& place) { return global_.TransXY(place); };
    } else if (UsesTies()) {
        // The result is looked up anew at each call, so it must stay in the panel for as long as
        // `transformation_` is in use.
        transformation_.places = [this](const CQvPoint2& place) {
            return ties_->GetResult()->transformation.TransXY(place);
        };
        // The key is the exact position that the object has now, the value its handle and the
        // secondary place given for it. Ties without a live object get no entry, and of two at the
        // same position the later one replaces the earlier.
        for (const qv::TiePoint& tie : ties_->Points())
            if (const MapObject* point = Database().GetLiveObject(tie.data.object))
                transformation_.ties[{point->position.x, point->position.y}] = {point->handle, tie.secondary};
    }
    return {};
}

// Puts its questions one after another, and the first No ends the run before the job is changed.
// Prepare must have run, as several checks try the transformation out on the points.
bool CCoordinateTrans::Confirm() const
{
    const auto goesOn = [](const QString& warning) {
        return QvMessageBox(warning, {.icon = QvIcon::Warning, .buttons = {QvButton::Yes, QvButton::No}}) ==
               QvButton::Yes;
    };
    if (!KeepsSizes())
        return false;
    if (wholeJob_->isChecked()) {
        const JobData& job = Database().GetJob();
        if (!LeavesCentre())
            return false;
        // Heights leave X and Y alone, so another target here changes the name of the system
        // without moving a point.
        if (ChosenWay() == Way::Heights && !qv::EqualNoCase(TargetName(), job.ucs.GetName()) &&
            !goesOn(u"Przeliczenie H zmieni wysokości i nazwę układu. Współrzędne X i Y pozostaną bez zmian.\n"
                    "Kontynuować?"_s))
            return false;
        // `places` is empty for heights, so this question and the check of the area fall away
        // there.
        if (transformation_.places && (!job.rasters.empty() || !Database().Drawing().Elements().empty()) &&
            !goesOn(u"Rastry i rysunki, które nie należą do obiektów, pozostaną w dotychczasowym miejscu.\n"
                    "Kontynuować?"_s))
            return false;
        if (transformation_.places && !StaysInSystem(PointsOf(Database())))
            return false;
        if (!TakesAuxiliaryAsTheyAre())
            return false;
    } else if (!StaysInSystem(chosen_)) {
        return false;
    }
    // The box counts only while it is enabled, because a disabled box can still be ticked.
    const bool storesAuxiliary =
        auxiliary_->isChecked() || (replacesAuxiliary_->isEnabled() && replacesAuxiliary_->isChecked());
    return !storesAuxiliary ||
           QvMessageBox(
               u"UWAGA!\nWyliczone współrzędne zapisane w atrybutach dla układu dodatkowego nie są eksportowane "
               "do programu PLANORIS Vedra.\nKontynuować?"_s,
               {.icon = QvIcon::Warning, .buttons = {QvButton::Yes, QvButton::No}, .defaultButton = QvButton::Yes}) ==
               QvButton::Yes;
}

// An empty name from OtherSystemOfCentre lets the run pass without a question. Otherwise the user
// has to agree, with No as the default.
bool CCoordinateTrans::LeavesCentre() const
{
    const std::string centre = qv::OtherSystemOfCentre(Database().GetJob(), TargetName());
    return centre.empty() ||
           QvMessageBox(
               u"Ośrodek prowadzi mapę tej roboty w układzie '%1'.\nW układzie '%2' roboty nie można "
               "eksportować dla ośrodka ani aktualizować, dopóki nie wróci do układu ośrodka.\nKontynuować?"_s.arg(
                   ToQt(centre), ToQt(TargetName())),
               {.icon = QvIcon::Warning, .buttons = {QvButton::Yes, QvButton::No}, .defaultButton = QvButton::No}) ==
               QvButton::Yes;
}

// Every system in use keeps lengths to a metre in a kilometre.
bool CCoordinateTrans::KeepsSizes() const
{
    // The scale may be off by less than this: 1.0015 passes, while 1.003 leads to the question,
    // which then shows 100 m as 100.30 m.
    constexpr double tolerance = 0.002;
    if (!UsesTies())
        return true;
    // The distortion is measured at the first tie point, so the list must not be empty; Check has
    // already demanded a result computed from it. A mirrored map leads to the question even when
    // its scale is exactly 1.
    const qv::Distortion distortion = FindDistortion(transformation_.places, ties_->Points().front().primary);
    if (!distortion.isMirrored && std::abs(distortion.scale - 1) < tolerance)
        return true;
    return QvMessageBox(
               u"%1\nSprawdź punkty łączne.\nKontynuować?"_s.arg(
                   distortion.isMirrored
                       ? u"Transformacja odbija mapę lustrzanie."_s
                       : u"Transformacja zmienia długości: 100 m da %1 m."_s.arg(100 * distortion.scale, 0, 'f', 2)),
               {.icon = QvIcon::Warning, .buttons = {QvButton::Yes, QvButton::No}, .defaultButton = QvButton::No}) ==
           QvButton::Yes;
}

// Wrong tie points, or a wrong target, carry points anywhere, and there no object could be changed any more.
bool CCoordinateTrans::StaysInSystem(std::span<const OBJHANDLE> points) const
{
    // Without a known target there is no area to test against, so the points pass here. For the
    // whole job, ChangeSystem refuses such a target itself.
    const auto target = GetAllowedUcs(TargetName(), Document().Register().GetOffice());
    if (!target)
        return true;
    const qv::PointsOutside outside =
        qv::Beside([&] { return FindPointsOutside(Database(), points, transformation_, *target); });
    return outside.count == 0 ||
           QvMessageBox(
               u"Poza obszarem układu docelowego (%1) znajdzie się punktów: %2 z %3.\n%4\n%5Kontynuować?"_s
                   .arg(ToQt(TargetName()))
                   .arg(outside.count)
                   .arg(outside.of)
                   .arg(ToQt(outside.reason), UsesTies() ? u"Sprawdź punkty łączne.\n"_s : QString()),
               {.icon = QvIcon::Warning, .buttons = {QvButton::Yes, QvButton::No}, .defaultButton = QvButton::No}) ==
               QvButton::Yes;
}

// Asks before stored auxiliary coordinates are taken over in place of transformed ones from which
// they differ. There is nothing to compare when X and Y stay, when the target is unknown or when
// taking over is switched off.
bool CCoordinateTrans::TakesAuxiliaryAsTheyAre() const
{
    const auto target = GetAllowedUcs(TargetName(), Document().Register().GetOffice());
    if (!transformation_.places || !target || !takesAuxiliary_->isChecked())
        return true;
    const qv::AuxiliaryOffsets offsets =
        qv::Beside([&] { return FindAuxiliaryOffsets(Database(), transformation_, *target); });
    if (offsets.count == 0)
        return true;
    const MapObject& farthest = *Database().GetLiveObject(offsets.point);
    return QvMessageBox(
               u"Współrzędne dodatkowe w układzie docelowym leżą gdzie indziej niż przeliczone. Punktów: %1 "
               "z %2, najdalej %3 m: %4 %5.\nPunkt przesunięty po poprzedniej transformacji wróci na dawne "
               "miejsce. Aby przeliczyć wszystkie, wyłącz „Przejmij współrzędne dodatkowe”.\nKontynuować?"_s
                   .arg(offsets.count)
                   .arg(offsets.of)
                   .arg(ToQt(qv::FormatFixed(offsets.farthest, 2)), ToQt(farthest.code->name),
                        ToQt(Database().GetObjectName(farthest))),
               {.icon = QvIcon::Warning, .buttons = {QvButton::Yes, QvButton::No}, .defaultButton = QvButton::No}) ==
           QvButton::Yes;
}

CQvError CCoordinateTrans::ChangeSystem(qv::OperationHost& host)
{
    const auto target = GetAllowedUcs(TargetName(), Document().Register().GetOffice());
    if (!target)
        return CQvError("Nie wybrano układu docelowego!"_pl);
    // Read before the change, while the view still shows the old coordinates. `window` starts
    // empty and gathers the moved corners.
    CQvRect shown = Place().View().GetWindow(), window;
    // X and Y that stay put end the method here even on success, as the view can then remain where
    // it is. The callback hands the answer of Progress back to the change.
    if (CQvError error = ChangeJobSystem(
            Database(), transformation_,
            {*target, takesAuxiliary_->isChecked(), replacesAuxiliary_->isEnabled() && replacesAuxiliary_->isChecked()},
            [&host](double percent) { return host.Progress(percent); });
        error.IsError() || !transformation_.places)
        return error;
    // Two opposite corners stand for the whole window. A corner that cannot be transformed, or
    // comes out infinite or undefined, is left out; the others lose their fraction, so 5400123.7
    // becomes 5400123.
    for (const CQvPoint2& corner : {CQvPoint2{shown.minX, shown.minY}, CQvPoint2{shown.maxX, shown.maxY}})
        if (const auto moved = transformation_.places(corner);
            !moved.IsError() && std::isfinite(moved.value.x) && std::isfinite(moved.value.y))
            window.Include(CQvPoint2{std::trunc(moved.value.x), std::trunc(moved.value.y)});
    // With neither corner usable there is no window to go to, so the whole map is shown.
    if (window.IsEmpty())
        Place().View().ZoomAll();
    else
        Place().View().ZoomToRect(window);
    return {};
}

CQvError CCoordinateTrans::Transform()
{
    const auto host = Place().MakeHost(u"Transformacja współrzędnych"_s);
    host->BeginStep("Transformacja współrzędnych:"_pl);
    if (wholeJob_->isChecked())
        return ChangeSystem(*host);
    auto [given, error] =
        SetAuxiliaryCoordinates(Database(), chosen_, transformation_, TargetName(), replacesAuxiliary_->isChecked(),
                                [&host](double percent) { return host->Progress(percent); });
    // Kept for Purpose, which puts the number into the report on this path alone.
    given_ = given;
    return error;
}

// The order matters. FollowMap comes first, so that Check finds no result that belongs to former
// places of the points. Prepare builds the transformation that Confirm tries out. The head of the
// report is made before Transform, while the job still has its old system, but Purpose is called
// after it, because it needs the number of points that Transform stored.
CQvError CCoordinateTrans::Apply()
{
    ties_->FollowMap();
    if (CQvError error = Check(); error.IsError())
        return error;
    if (CQvError error = Prepare(); error.IsError())
        return error;
    if (!Confirm())
        return CQvError::Cancelled();
    const std::string header = ReportHead();
    const CQvError outcome = Transform();
    if (outcome.IsError())
        return outcome;
    if (outcome.IsWarning())
        DisplayError(outcome);
    // The coordinates are transformed, whatever becomes of the report.
    WriteReport(header + Purpose());
    return {};
}

// --- The report

// Tells of the job as it was before.
std::string CCoordinateTrans::ReportHead() const
{
    // A built-in method is named by its text in the list; the other ways have fixed titles.
    std::string title;
    switch (ChosenWay()) {
    case Way::Affine:
        title = "Raport z transformacji współrzędnych metodą AFINICZNĄ"_pl;
        break;
    case Way::Helmert:
        title = "Raport z transformacji współrzędnych metodą HELMERTA"_pl;
        break;
    case Way::Heights:
        title = "Raport z przeliczenia wysokości"_pl;
        break;
    case Way::BuiltIn:
        title = qv::Format("Raport z transformacji współrzędnych metodą %s"_pl, FromQt(way_->currentText()));
        break;
    }
    return qv::FormatReportHeader(Database(), Document().GetPath(), title);
}

// And of what was done with it.
std::string CCoordinateTrans::Purpose() const
{
    if (auxiliary_->isChecked())
        return qv::Format("Wyznaczanie współrzędnych dodatkowych dla %i punktów.\n"_pl, given_);
    return qv::Format("Docelowy układ współrzędnych: '%s'\n"_pl, TargetName()) +
           "Transformacja całego układu współrzędnych.\n"_pl;
}

std::string CCoordinateTrans::Settings() const
{
    const std::string shift = qv::FormatFixed(heightShift_, 3);
    // The run for heights has no method and no corrections to tell of, so the shift is all.
    if (ChosenWay() == Way::Heights)
        return qv::Format("H = %sm\n", shift);
    std::string text;
    // The way is tested first because `global_` can still hold the method of an earlier run.
    if (ChosenWay() == Way::BuiltIn && global_.LacksCorrections())
        text = "UWAGA! " + std::string(qv::CommonText(noCorrections)) + "\n";
    if (usesHausbrandt_->isChecked())
        text += ChosenWay() == Way::BuiltIn
                    ? qv::Format("Włączone rozrzucanie błędów metodą Hausbrandta z plikiem parametrów '%s'.\n"_pl,
                                 FromQt(hausbrandtFile_->currentData().toString()))
                    : "Włączone rozrzucanie błędów metodą Hausbrandta.\n"_pl;
    return text + (shiftsHeights_->isChecked() ? qv::Format("Włączone przeliczanie wysokości. H = %sm\n"_pl, shift)
                                               : "Wyłączone przeliczanie wysokości.\n"_pl);
}

// Reads the points from `global_`, so it fits only a run by a built-in method that Prepare has set
// up with a Hausbrandt file.
void CCoordinateTrans::ReportHausbrandt(CQvReport& report) const
{
    const int decimals = Document().GetSettings().coordinateDecimals;
    const auto& points = global_.GetHausbrandt().GetParams();
    const auto count = static_cast<double>(points.size());
    report.PutText("\nWykaz punktów do rozrzucania błędów metodą Hausbrandta:\n"_pl);
    report.Table();
    report.Row(CQvReport::HeaderGrey);
    for (const char* title : {"Numer", "Xw", "Yw", "Vx", "Vy", "Mpo"})
        report.Cell(title, {.isHeader = true});
    double sum = 0;
    for (const CQvHausbrandt::CParams& point : points) {
        // The length of the correction is divided by the root of 2n - 4. Below three points that
        // root would be zero or undefined, so the error is given as 0. With four points and a
        // correction of 0.03 and 0.04 it is 0.05 / 2 = 0.025.
        const double error =
            points.size() < 3 ? 0 : std::hypot(point.correction.x, point.correction.y) / std::sqrt(2 * count - 4);
        sum += error;
        report.Row();
        report.Cell(point.name);
        for (const double value : {point.point.x, point.point.y})
            report.Cell(value, decimals, {.across = CQvReport::Right});
        for (const double value : {point.correction.x, point.correction.y, error})
            report.Cell(value, qv::DeviationDecimals(decimals), {.across = CQvReport::Right});
    }
    // An empty list gives 0 here, which avoids a division by zero. Four points with an error of
    // 0.025 each have the mean 0.025, and the next line but one divides it by the root of 4 and
    // prints 0.0125.
    const double mean = points.empty() ? 0 : sum / count;
    report.PutText(qv::Format("\nBłąd średni = %.4lf\n"_pl, mean));
    report.PutText(
        qv::Format("Błąd średni wartości wyrównanej = %.4lf\n\n\n"_pl, points.empty() ? 0 : mean / std::sqrt(count)));
}

void CCoordinateTrans::WriteReport(const std::string& head) const
{
    // Without a file of the user's own, the chosen style is ignored: the report is HTML and goes
    // to TRANS.HTML in the folder of jobs.
    const bool hasOwnFile = hasReport_->isChecked();
    CQvReport report("Raport z transformacji współrzędnych"_pl, hasOwnFile ? reportStyle_ : CQvReport::Style::Html);
    report.PutText(head + Settings());
    // The tie points are written from the panel's result, which must therefore still be there
    // after the transformation. Heights, and a built-in method without Hausbrandt, add no table.
    if (UsesTies())
        WriteTieReport(report, ties_->GetResult()->transformation, ties_->Points(), ties_->GetResult()->accuracy,
                       Document().GetSettings().coordinateDecimals);
    else if (ChosenWay() == Way::BuiltIn && usesHausbrandt_->isChecked())
        ReportHausbrandt(report);
    const auto file = hasOwnFile ? reportFile_ : Document().GetSettings().jobsFolder / "TRANS.HTML";
    // A workbook cannot grow; the user has agreed to replace the one that was there.
    const bool isWorkbook = report.GetStyle() == CQvReport::Style::Xls || report.GetStyle() == CQvReport::Style::Xlsx;
    const auto write = [&] { return report.GetResult(file, {.checksum = true, .extend = !isWorkbook}); };
    // A failure is shown and not returned, so the caller still sees the transformation as done.
    if (CQvError error = qv::Beside(write); error.IsError())
        DisplayError(error.SetErrFileAndLine());
}
