// What the buttons of the network window do with files, the map and the computations.
#include "core/coretext.h"
#include "core/database/positioncheck.h"
#include "core/fieldbook/fieldbook.h"
#include "core/network/networkimport.h"
#include "core/network/networkreport.h"
#include "core/register/programtitle.h"
#include "gui/editing/selection/selectobjsdlg.h"
#include "gui/methods/similarpoints.h"
#include "gui/network/adjustedlist.h"
#include "gui/network/networkdlg.h"
#include "gui/network/networkreportdlg.h"
#include "gui/network/networksavedlg.h"
#include "gui/shell/services/resultinput.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/filedialog.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/kit/busy.h"

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScopeGuard>
#include <QTabWidget>

#include <array>
#include <cmath>
#include <map>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

// Besides the field books: files that hold what the lists hold.
enum OwnKind
{
    // The first three values are positions in the list that FileTypes returns, and FirstFieldBook
    // is the position of the first field book there. The enum and that list must change together.
    NetworkData,
    FixedPointList,
    ApproximatePointList,
    FirstFieldBook
};

// The order is that of the file dialog, and Import finds the format again by position: type 3 is
// the first entry, format 5, and type 12 is the last, format 15.
constexpr std::array fieldBooks{5, 8, 9, 10, 4, 3, 1, 2, 14, 15}; // numbers of their formats

std::vector<QvFileType> FileTypes()
{
    std::vector<QvFileType> types{{u"Dane do wyrównania sieci"_s, {}},
                                  {u"Numer   X   Y   H - punkty stałe"_s, {}},
                                  {u"Numer   X   Y   H - wsp. przybliżone"_s, {}}};
    for (const int number : fieldBooks) {
        // Dereferenced without a test, so each number in fieldBooks has to be one that
        // FindFieldBookFormat knows.
        const qv::FieldBookFormat& format = *qv::FindFieldBookFormat(number);
        // Most recorders leave the name of the file to the user.
        const bool hasOwnEnding = !format.extension.starts_with("txt");
        types.push_back({ToQt(format.Name()), hasOwnEnding ? ToQt(format.extension) : QString()});
    }
    return types;
}

// There are three ways into the model: a file of network data, a field book, or a coordinate list
// whose points become fixed or approximate ones. Reading is a step of its own before the model is
// changed, so a file that cannot be read leaves the model as it was.
qv::Result<qv::NetworkImport> Import(NetworkDesk& desk, const QvFileAnswer& file)
{
    if (file.type == NetworkData) {
        const auto [text, error] = qv::Beside([&]() -> qv::Result<std::string> {
            std::string whole;
            CQvError unread = qv::ReadTextFile(file.file, whole);
            return unread.IsError() ? qv::Result<std::string>(std::move(unread)) : qv::KeepNetworkSections(whole);
        });
        if (error.IsError())
            return error;
        return qv::ReadNetworkData(desk.model, text, qv::AskAboutConflict);
    }
    const bool isFieldBook = file.type >= FirstFieldBook;
    const qv::FieldBookFormat& format = *qv::FindFieldBookFormat(
        isFieldBook ? fieldBooks.at(static_cast<std::size_t>(file.type - FirstFieldBook)) : qv::CoordinateList);
    const auto [book, error] =
        qv::Beside([&] { return qv::LoadFieldBook(format, file.file, desk.Database().GetJob().ucs); });
    if (error.IsError())
        return error;
    // Matters only for the two coordinate lists. For a field book the value is set but not used.
    const auto kind = file.type == FixedPointList ? qv::ImportedPoints::Fixed : qv::ImportedPoints::Approximate;
    qv::NetworkImport import = isFieldBook
                                   ? qv::AddFieldBookObservations(desk.model, book.records, qv::AskAboutConflict)
                                   : qv::AddPoints(desk.model, book.records, kind, qv::AskAboutConflict);
    // Skipped lines are added to what the import itself reports, on a new line if there is already
    // some text. Load shows a warning whenever this text is not empty.
    if (book.linesSkipped > 0)
        import.loss += qv::Format("%sPominięto wierszy, których nie można odczytać w formacie '%s': %i."_pl,
                                  import.loss.empty() ? "" : "\n", format.Name(), book.linesSkipped);
    return import;
}

// Until its end rows come from a file or from the map. They stay there, so that the window may close without a
// question.
[[nodiscard]] auto TakeOver(qv::NetworkModel& model)
{
    // The state is noted when the guard is made, so it has to be made before the first row comes
    // in. If nothing typed was waiting then, the new rows are marked as saved at the end of the
    // scope. If something was, the mark stays, and closing the window still asks about it.
    return qScopeGuard([&model, hadTyping = model.IsInputUnsaved()] {
        if (!hadTyping)
            model.InputSaved();
    });
}

QString Summary(const qv::NetworkModel& model, const qv::NetworkImport& import)
{
    if (import.IsEmpty())
        return u"Nie wczytano żadnych danych."_s;
    QString text = u"Liczba wczytanych rekordów w poszczególnych zakładkach:"_s;
    const auto add = [&](qv::NetworkTable table, std::size_t count) {
        // Tables that this kind of network lacks get no line, while a table that it has is listed
        // even with a count of 0.
        if (model.Has(table))
            text += u"\n%1: %2"_s.arg(ToQt(qv::NameOf(table))).arg(count);
    };
    add(qv::NetworkTable::FixedPoints, import.fixedPoints);
    add(qv::NetworkTable::Directions, import.directions);
    add(qv::NetworkTable::Traverses, import.traverses);
    add(qv::NetworkTable::Angles, import.angles);
    add(qv::NetworkTable::Edges, import.edges);
    // Unlike the tables above, computed points are listed only when the file brought some.
    if (import.computedPoints > 0)
        add(qv::NetworkTable::ComputedPoints, import.computedPoints);
    return text;
}

// The order of the tests sets the priority: a file with both directions and edges leads to the
// directions. ComputedPoints is also the answer when every count is 0, so Load asks only after an
// import that is not empty.
qv::NetworkTable FirstGrown(const qv::NetworkImport& import)
{
    using enum qv::NetworkTable;
    return import.fixedPoints  ? FixedPoints
           : import.directions ? Directions
           : import.traverses  ? Traverses
           : import.angles     ? Angles
           : import.edges      ? Edges
                               : ComputedPoints;
}

} // namespace

void CAdjustmentHorizontalNetworkDlg::Load()
{
    if (!TakeInput()) // a file has a terrain height, too
        return;
    const auto file = QvOpenTypedFile(
        {.title = u"Ładuj z pliku"_s, .types = FileTypes(), .proposed = desk_.WorkFolder(), .parent = this});
    if (!file)
        return;
    // Needs a name, since an unnamed guard would end with this statement. It covers the early
    // return after an error as well.
    const auto taking = TakeOver(desk_.model);
    const auto [import, error] = Import(desk_, *file);
    // Done before the error is looked at, so that the height field and the pages agree with the
    // model whatever the import left in it.
    terrainHeight_ = desk_.model.TerrainHeight();
    Fields().Load();
    Sync();
    if (error.IsError()) {
        DisplayError(error, {.parent = this});
        return;
    }
    if (!import.IsEmpty())
        if (const Page* page = FindPage(FirstGrown(import)))
            tabs_->setCurrentIndex(static_cast<int>(page - pages_.data()));
    QString text = Summary(desk_.model, import);
    if (!import.refusal.empty())
        text += u"\n\nWczytywanie przerwano:\n"_s + ToQt(import.refusal);
    if (!import.loss.empty())
        text += u"\n\n"_s + ToQt(import.loss);
    if (import.withoutList > 0)
        text += u"\n\nWiersze obserwacji, na które to okno nie ma listy: %1.\nPrzyjmie je polecenie 'Ścisłe wyrównanie "
                "poziomej sieci geodezyjnej', które oblicza także ciągi i wcięcia."_s.arg(import.withoutList);
    // A refusal, a loss or a single row without a list is enough to turn the notice into a
    // warning, even if all other rows came in.
    const bool isWhole = import.refusal.empty() && import.loss.empty() && import.withoutList == 0;
    QvMessageBox(text, {.icon = isWhole ? QvIcon::Information : QvIcon::Warning, .parent = this});
    load_->setFocus(); // often there is a further file
}

void CAdjustmentHorizontalNetworkDlg::ChooseFixedPoints()
{
    ObjectChoice choice;
    choice.limits.codeTypes = CodeType::Point;
    choice.title = u"Wybierz punkty stałe"_s;
    // The chosen objects arrive through this callback and not as a result of the call below, so
    // everything that depends on them belongs in TakeFixedPoints.
    choice.chosen = [this](const std::vector<OBJHANDLE>& objects) { TakeFixedPoints(objects); };
    SelectObjectsFor(*this, Place(), std::move(choice));
}

void CAdjustmentHorizontalNetworkDlg::TakeFixedPoints(const std::vector<OBJHANDLE>& objects)
{
    const auto taking = TakeOver(desk_.model);
    for (const OBJHANDLE handle : objects) {
        // A handle without a live object is passed over, and so is an object that yields no fixed
        // point. Neither ends the loop.
        const MapObject* object = Database().GetLiveObject(handle);
        const auto point = object ? qv::FixedPointOf(Database(), *object, desk_.pointNumber) : std::nullopt;
        // A row that is not entered ends the whole selection. The points entered before it stay in
        // the model, and the Sync below shows them.
        if (point && !qv::EnterRow(desk_.model, *point, qv::AskAboutConflict).IsDone())
            break;
    }
    Sync();
    tabs_->setCurrentIndex(0);
}

void CAdjustmentHorizontalNetworkDlg::CompleteCoordinates()
{
    const auto taking = TakeOver(desk_.model);
    QStringList ambiguous;
    for (std::size_t i = 0; i < desk_.model.FixedPoints().size(); ++i) {
        CONSTPNT_STC point = desk_.model.FixedPoints()[i];
        // A point with both coordinates is left alone. If only one is missing, both are replaced,
        // so that x and y come from the same place on the map.
        if (qv::IsSet(point.x) && qv::IsSet(point.y))
            continue;
        const auto [place, isAmbiguous] = qv::FindPointOnMap(Database(), point.code, point.number, desk_.pointNumber);
        // Collected during the loop and named together in one message at the end, so that one
        // unclear point does not hold up the others.
        if (isAmbiguous)
            ambiguous << ToQt(point.code + " " + point.number);
        if (!place)
            continue;
        point.x = place->x;
        point.y = place->y;
        static_cast<void>(desk_.model.ChangeFixed(i, point));
    }
    Sync();
    if (!ambiguous.isEmpty())
        QvMessageBox(u"Punkty, których kod i numer są na mapie w różnych miejscach: %1.\n%2\nWskaż je przyciskiem "
                     "'Wybierz pkt. stałe' albo wpisz ich współrzędne."_s.arg(ambiguous.size())
                         .arg(ambiguous.join(u", "_s)),
                     {.icon = QvIcon::Warning, .parent = this});
}

qv::NetworkTask CAdjustmentHorizontalNetworkDlg::MakeTask(qv::OperationHost& host) const
{
    // The height is that of the model and not of the field, so TakeInput must have run before. The
    // task keeps only a pointer to the host, which therefore has to live until the computation has
    // returned.
    return {.reduction = {Database().GetJob().ucs, desk_.model.TerrainHeight()},
            .title = qv::ProgramTitle(Document().Register().GetOffice()),
            .report = desk_.WorkFolder() / "WYZN_WSP.TXT",
            .host = &host};
}

// Shows what went wrong and where. False when there are no results.
bool CAdjustmentHorizontalNetworkDlg::Tell(const qv::NetworkOutcome& outcome)
{
    // A fault goes before an error, and only one of them is shown. A fault without a message still
    // selects its rows. The return value depends on IsDone alone, not on whether anything was
    // shown.
    if (outcome.fault) {
        ShowRows(outcome.fault->rows);
        if (!outcome.fault->message.empty())
            QvMessageBox(outcome.fault->message, {.icon = QvIcon::Warning, .parent = this});
    } else if (outcome.error.GetCode() != 0) {
        DisplayError(outcome.error, {.parent = this});
    }
    return outcome.IsDone();
}

void CAdjustmentHorizontalNetworkDlg::TellIdle(const qv::NetworkOutcome& outcome)
{
    constexpr std::size_t mostTold = 10;
    if (outcome.idle.empty())
        return;
    QString text = u"Wartości, których obliczenie nie używa: %1."_s.arg(outcome.idle.size());
    // At most ten values are listed, while the first line gives their full number: for 14 idle
    // values it says 14, followed by ten rows and an ellipsis. Row numbers start at 0 in the model
    // and at 1 in the text.
    for (const auto& [row, reason] : std::span(outcome.idle).first(std::min(mostTold, outcome.idle.size())))
        text += u"\n%1, wiersz %2: %3"_s.arg(ToQt(qv::NameOf(row.table))).arg(row.row + 1).arg(ToQt(reason));
    if (outcome.idle.size() > mostTold)
        text += u"\n..."_s;
    QvMessageBox(text, {.icon = QvIcon::Warning, .parent = this});
}

// True when observations lead to every point.
bool CAdjustmentHorizontalNetworkDlg::TellMissingPoints()
{
    std::vector<std::string> missing;
    // The approximate x stands for both coordinates here, as it does in the search of
    // RunApproximate.
    for (const RESULT_STC& point : desk_.model.ComputedPoints())
        if (!qv::IsSet(point.xApprox))
            missing.push_back(point.number);
    if (!missing.empty())
        QvMessageBox(u"Do tych punktów nie prowadzi dość obserwacji (%1):\n%2\nSprawdź, czy ciąg jest dokończony."_s
                         .arg(missing.size())
                         .arg(qv::FirstNames(missing)),
                     {.icon = QvIcon::Warning, .parent = this});
    return missing.empty();
}

// True only when the computation succeeded and every point got approximate coordinates. The quiet
// form is the first step of ComputeAdjusted: after a success it leaves the idle values to that
// method, and it shows the assessment only if the outcome is not clean.
bool CAdjustmentHorizontalNetworkDlg::RunApproximate(bool isQuiet)
{
    auto host = Place().MakeHost(u"Współrzędne przybliżone"_s);
    const qv::NetworkOutcome outcome = qv::ComputeApproximateCoordinates(desk_.model, MakeTask(*host));
    // The host ends before the window is activated and before the first message, so that the
    // messages below come from this window alone.
    host.reset();
    activateWindow(); // the questions of the computation gave the keyboard to the main window
    if (outcome.IsDone()) {
        // New approximate coordinates end the life of an earlier adjustment. The flag stops its
        // points from being saved, and the lists are filled again from the emptied results. After
        // a failure all of this is left as it was.
        areResultsComputed_ = false;
        desk_.results = {.terrainHeight = desk_.model.TerrainHeight()};
        summary_->clear();
        for (AdjustedList* list : adjusted_)
            if (list)
                list->Fill();
    }
    Sync();
    if (!isQuiet || !outcome.IsDone())
        TellIdle(outcome);
    if (!Tell(outcome))
        return false;
    const auto lacksPlace = [](const RESULT_STC& point) { return !qv::IsSet(point.xApprox); };
    const auto& points = desk_.model.ComputedPoints();
    const auto missing = std::ranges::find_if(points, lacksPlace);
    // Leads to the first point without coordinates, or to the first row when none lacks them: if
    // only the second of three points has none, the row is 1.
    const auto row = missing == points.end() ? 0 : static_cast<std::size_t>(missing - points.begin());
    ShowRows({{qv::NetworkTable::ComputedPoints, row}});
    if (!isQuiet || !outcome.isClean)
        QvMessageBox("WSTĘPNA OCENA WYNIKÓW\n"_pl + outcome.assessment,
                     {.icon = outcome.isClean ? QvIcon::Information : QvIcon::Warning, .parent = this});
    return TellMissingPoints();
}

void CAdjustmentHorizontalNetworkDlg::ComputeApproximate()
{
    if (TakeInput())
        RunApproximate(false);
}

void CAdjustmentHorizontalNetworkDlg::ComputeAdjusted()
{
    // For traverses and the intersection the approximate step runs here, and a point that it
    // cannot reach ends the method before the adjustment starts. In an adjustment the user runs
    // that step with its own button.
    if (!TakeInput() || (GetKind() != qv::NetworkKind::Adjustment && !RunApproximate(true)))
        return;
    auto host = Place().MakeHost(u"Wyrównanie sieci"_s);
    const qv::NetworkOutcome outcome = qv::ComputeAdjustedCoordinates(desk_.model, MakeTask(*host), desk_.results);
    host.reset();
    activateWindow();     // the questions of the computation gave the keyboard to the main window
    if (!outcome.fault) { // else the earlier results still stand
        // An outcome that has no fault but is not done, such as one with an error, also clears the
        // flag, and then there is nothing to save. New results count as unsaved even if earlier
        // ones were stored.
        areResultsComputed_ = outcome.IsDone();
        areResultsSaved_ = false;
    }
    if (outcome.IsDone()) {
        for (AdjustedList* list : adjusted_)
            if (list)
                list->Fill();
        QString summary = ToQt(qv::LargestErrorText(desk_.model));
        if (qv::IsSet(desk_.results.unitError))
            summary += u"\nBłąd średni obserwacji o wadze jednostkowej (Mo): %1"_s.arg(
                ToQt(qv::FormatFixed(desk_.results.unitError, 6)));
        // An empty height field can also lead to 0, so the text says what the lengths were
        // computed with. The line is left out when there are no adjusted lengths or when
        // IsCorrection is false for the coordinate system of the job.
        if (desk_.results.terrainHeight == 0 && !desk_.results.lengths.empty() &&
            Database().GetJob().ucs.IsCorrection())
            summary += u"\nWysokość terenu: 0 m. Boki policzono jak na poziomie morza."_s;
        summary_->setText(summary);
        ShowRows({{qv::NetworkTable::ComputedPoints, 0}});
    }
    // Comes before Tell, so that the rows of a fault are selected on pages that already show the
    // new state.
    Sync();
    TellIdle(outcome);
    Tell(outcome);
}

void CAdjustmentHorizontalNetworkDlg::Report()
{
    if (TakeInput())
        CHNetworkReportDlg(desk_, this).exec();
}

bool CAdjustmentHorizontalNetworkDlg::CanSave() const
{
    const auto isInFront = [this](qv::NetworkTable table) {
        // The result of the search is not tested, because MakePages adds both tables for every
        // kind of network. The first page with ComputedPoints is the list of points itself, so an
        // adjusted list in front does not enable saving.
        return std::ranges::find(pages_, table, &Page::table)->page == &CurrentPage();
    };
    return (HasUnsavedResults() && isInFront(qv::NetworkTable::ComputedPoints)) ||
           (!desk_.model.FixedPoints().empty() && isInFront(qv::NetworkTable::FixedPoints));
}

void CAdjustmentHorizontalNetworkDlg::Save()
{
    if (!TakeInput())
        return;
    const auto selected = [this](qv::NetworkTable table) { return !FindPage(table)->page->SelectedRows().empty(); };
    // Set by AskForFixedError when it sent the user to the fixed points in the middle of a save.
    // Reading it also clears it, so it steers just the next dialog, which then proposes the
    // computed points and the earlier choice of rows, although the page of fixed points is in
    // front.
    const bool goesOn = std::exchange(isSavingComputed_, false);
    CHNetworkSave2BaseDlg dialog(
        {.hasComputed = HasUnsavedResults(),
         .hasFixed = !desk_.model.FixedPoints().empty(),
         .hasSelectedComputed = HasUnsavedResults() && selected(qv::NetworkTable::ComputedPoints),
         .hasSelectedFixed = selected(qv::NetworkTable::FixedPoints),
         .prefersComputed = goesOn || &CurrentPage() == FindPage(qv::NetworkTable::ComputedPoints)->page,
         .prefersSelected = goesOn && savesOnlySelected_},
        this);
    if (dialog.exec() != QDialog::Accepted)
        return;
    savesOnlySelected_ = dialog.IsOnlySelected();
    const bool isComputed = dialog.GetChoice() == CHNetworkSave2BaseDlg::Computed;
    // Asked for computed points only: they may come from input that was changed after the
    // computation, whereas fixed points are read from the model as they are now.
    if (isComputed && desk_.model.IsInputChanged() && !qv::MayUseOldResult(u"Czy zapisać punkty do bazy?"_s))
        return;
    std::vector<qv::PointToStore> points = PointsToSave(isComputed, savesOnlySelected_);
    // The order matters. The points are checked before the user is asked for an error, and the
    // error is worked into the points before they are stored. Fixed points skip that question, as
    // their error is not computed here.
    if (CheckPoints(points, isComputed) && (!isComputed || AskForFixedError(points)))
        StorePoints(points, isComputed);
}

std::vector<qv::PointToStore> CAdjustmentHorizontalNetworkDlg::PointsToSave(bool isComputed, bool onlySelected)
{
    std::vector<qv::PointToStore> points;
    if (isComputed)
        for (const RESULT_STC& point : desk_.model.ComputedPoints()) {
            const double error = qv::IsSet(point.mp) ? point.mp : 0; // nothing controls it
            points.push_back({point.code, point.number, {point.xAdjusted, point.yAdjusted}, error});
        }
    else
        for (const CONSTPNT_STC& point : desk_.model.FixedPoints())
            points.push_back({point.code, point.number, {point.x, point.y}});
    if (!onlySelected)
        return points;
    std::vector<qv::PointToStore> selected;
    const auto table = isComputed ? qv::NetworkTable::ComputedPoints : qv::NetworkTable::FixedPoints;
    // The selected row numbers serve as indexes, so points must hold every row of the table in the
    // order of the model. Leaving out a row above would move the later ones.
    for (const std::size_t row : FindPage(table)->page->SelectedRows())
        selected.push_back(points[row]);
    return selected;
}

// Stops at the first point with an unknown code or a position that fails the check, and leads the
// user to its row. Saving goes on only when all points pass, so a bad point keeps the good ones
// from being stored, too.
bool CAdjustmentHorizontalNetworkDlg::CheckPoints(const std::vector<qv::PointToStore>& points, bool isComputed)
{
    for (const qv::PointToStore& point : points) {
        QString problem;
        if (!qv::IsPointCode(Database(), point.code))
            problem = ToQt(qv::Format(qv::CoreText(1431), point.number));
        else if (CheckPointInUcs(Database(), point.position).IsError())
            problem = u"Niewyznaczone współrzędne lub spoza zakresu układu, dla punktu:\n%1 - %2"_s.arg(
                ToQt(point.code), ToQt(point.number));
        if (problem.isEmpty())
            continue;
        // The row is looked up by number, because the list may be a selection in which the index
        // is not the row of the model. The result is used without a test, so the number must still
        // be in the model.
        if (isComputed)
            ShowRows({{qv::NetworkTable::ComputedPoints, *desk_.model.FindComputed(point.number)}});
        else
            ShowRows({{qv::NetworkTable::FixedPoints, *desk_.model.FindFixed(point.number)}});
        QvMessageBox(problem, {.icon = QvIcon::Warning, .parent = this});
        return false;
    }
    return true;
}

// The accuracy of a point on the map holds that of the points it was computed from.
bool CAdjustmentHorizontalNetworkDlg::AskForFixedError(std::vector<qv::PointToStore>& points)
{
    // Gives up the current save but notes that it was about computed points. Without the note the
    // next dialog would prefer the fixed points, since their page is now in front.
    const auto leadToField = [this] {
        isSavingComputed_ = true;
        tabs_->setCurrentIndex(0);
        qv::LeadTo(fixedError_);
    };
    const std::optional<double> fixedError = qv::TypedReal(*fixedError_);
    // An empty field is a valid answer. Yes leads to the field and ends this save; no goes on
    // without an error. Text that is not a number, or a negative one, is refused.
    if (fixedError_->text().trimmed().isEmpty()) {
        if (QvAskYesNo(u"Czy zapisać w bazie błąd wyznaczenia punktów?\n"
                       "Wymagane podanie maksymalnego błędu położenia punktu stałego."_s,
                       QvButton::Yes)) {
            leadToField();
            return false;
        }
    } else if (!fixedError || *fixedError < 0) {
        leadToField();
        QvMessageBox(u"Wprowadź liczbę."_s, {.icon = QvIcon::Warning, .parent = this});
        return false;
    }
    // The two errors are combined as the root of the sum of their squares: 0.03 and 0.04 give
    // 0.05. A point whose own error was taken as 0 gets just that of the fixed points. Without a
    // typed value the point's own error is dropped as well, and NotSet is stored.
    for (qv::PointToStore& point : points)
        point.error = fixedError ? std::hypot(point.error, *fixedError) : qv::NotSet;
    return true;
}

void CAdjustmentHorizontalNetworkDlg::StorePoints(const std::vector<qv::PointToStore>& points, bool isComputed)
{
    // There are three answers: none ends the save before anything is written, false stores the
    // points but skips the similar ones, and true stores those as well.
    const std::optional<bool> storesSimilar = qv::AskToStoreSimilar(qv::HasSimilarPoints(Database(), points), this);
    if (!storesSimilar)
        return;
    const qv::StoredPoints result =
        qv::StorePoints(Database(), points, {.jobNumber = FromQt(jobNumber_->text()), .skipSimilar = !*storesSimilar});
    // With only a selection saved, the results count as saved if as many points were stored as the
    // model has: 8 stored out of 10 leave them unsaved, and the window still asks on closing.
    const bool areAll = !savesOnlySelected_ || result.stored.size() == desk_.model.ComputedPoints().size();
    if (isComputed && areAll && result.refused.empty()) {
        areResultsSaved_ = true;
        // What was typed is in the points now, unless it came later or the map took none of them.
        if (!desk_.model.IsInputChanged() && !result.stored.empty() && result.skipped.empty())
            desk_.model.InputSaved();
    }
    CurrentPage().Widget().setFocus(); // else the button, grey now, would hand the keyboard on to 'Anuluj'
    UpdateButtons();
    if (result.refused.empty())
        return;
    // Grouped by the text of the reason, so that each reason takes one line with the numbers of
    // its points instead of one line for each point.
    std::map<std::string, std::vector<std::string>> refused;
    for (const qv::StoredPoints::Refusal& refusal : result.refused)
        refused[refusal.error.GetMessage()].push_back(refusal.number);
    QString text = u"Zapisano punktów: %1.\n\nNie zapisano:"_s.arg(result.stored.size());
    for (const auto& [reason, numbers] : refused)
        text += u"\n%1 - %2"_s.arg(qv::FirstNames(numbers), ToQt(reason));
    QvMessageBox(text, {.icon = QvIcon::Warning, .parent = this});
}
