/*
 * Finds pairs of chosen points that lie within a tolerance of each other, lists them, and lets the
 * user show them on the map, look at one more closely or report them. Choose, ToleranceEntered and
 * Report lead to Search, the last two through Renew, which skips the work while the result still
 * holds. Search puts two rows per pair into the list, the pair's first at an even index and its
 * second right after it. Sorting and the report count on this layout, so whatever fills the list
 * must keep it.
 */
#include "gui/transformation/comparecoordinatedlg.h"

#include "core/reports/filehead.h"
#include "gui/editing/selection/selectobjsdlg.h"
#include "gui/shell/services/recordmoredlg.h"
#include "gui/shell/services/report.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/naturalorder.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/controls/qvcombobox.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/lists/emptyhint.h"

#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

constexpr std::size_t mostPairs = 100'000;
// The smallest tolerance is one unit of the eighth decimal, the last that the field takes.
constexpr double smallestTolerance = 1e-8, largestTolerance = 999'999;

} // namespace

CCompareCoordinateDlg::CCompareCoordinateDlg(qv::Workplace& place)
    : MapDialog(place, WindowNumber::CompareCoordinate, "compareCoordinates", u"Porównaj współrzędne"_s),
      decimals_(std::max(place.Document().GetSettings().coordinateDecimals, 0)), input_(place.Document())
{
    // One unit of the last decimal shown for coordinates: 3 decimals give 0.001 m. `searched_`
    // starts with the same value, so that leaving the field untouched does not count as a new
    // tolerance.
    tolerance_ = searched_ = std::pow(10., -decimals_);
    qv::Form form(this);
    count_ = Make<QLineEdit>("count", u"0"_s);
    count_->setReadOnly(true);
    auto* choose = Make<QPushButton>("choose", u"W&ybierz..."_s);
    QList<qv::Form> halves = form.Columns(2);
    halves[0].Row(u"Wybrano obiektów:"_s, count_, choose);
    auto* tolerance =
        Fields().Real(Make<QLineEdit>("tolerance"), tolerance_,
                      {.decimals = 8, .min = smallestTolerance, .max = largestTolerance, .dropsZeros = true});
    halves[1].Row(u"Dokładność porównania [&m]:"_s, tolerance);
    MakeList();
    form.Row(pairs_);
    show_ = Make<QPushButton>("show", u"Po&każ>"_s);
    more_ = Make<QPushButton>("more", u"&Więcej..."_s);
    precision_ = Make<CQvComboBox>("precision");
    // The index of an entry is its number of decimals, which the handler of currentIndexChanged
    // relies on: entry 0 reads "0", entry 3 reads "0.123".
    for (int i = 0; i <= 8; ++i)
        precision_->addItem(i == 0 ? u"0"_s : u"0."_s + u"12345678"_s.first(i));
    precision_->setCurrentIndex(decimals_ <= 8 ? decimals_ : 0);
    form.Row(show_, more_);
    form.Row(u"Precyzja &odległości:"_s, precision_);
    auto* toViewer = Make<QRadioButton>("toViewer", u"Na &drukarkę"_s);
    toFile_ = Make<QRadioButton>("toFile", u"Do &pliku"_s);
    toViewer->setChecked(true);
    auto* report = Make<QPushButton>("report", u"&Raport"_s);
    form.Row(toViewer, toFile_, report);
    QPushButton* close = MakeCancel(u"Zamknij"_s);
    form.Buttons({close});
    for (QPushButton* button : {choose, show_, more_, report, close})
        button->setAutoDefault(false); // Enter takes the tolerance
    connect(choose, &QPushButton::clicked, this, &CCompareCoordinateDlg::Choose);
    // Later, since it may ask: the field is also left while windows change places, and none may open then.
    connect(tolerance, &QLineEdit::editingFinished, this, &CCompareCoordinateDlg::ToleranceEntered,
            Qt::QueuedConnection);
    connect(precision_, &QComboBox::currentIndexChanged, this, [this](int decimals) {
        decimals_ = decimals;
        pairs_->Refresh();
    });
    connect(pairs_, &CQvListCtrlEx::selectedRowsChanged, this, &CCompareCoordinateDlg::Follow);
    connect(show_, &QPushButton::clicked, this, [this] { ShowSelected(); });
    // Taking the front is allowed because Follow enables this button only while exactly one row is
    // selected.
    connect(more_, &QPushButton::clicked, this,
            [this] { CRecordMoreDlg::Show(Document(), SelectedObjects().front(), this); });
    connect(report, &QPushButton::clicked, this, &CCompareCoordinateDlg::Report);
    // Nothing is selected yet, so this disables the buttons that need a selection.
    Follow();
}

void CCompareCoordinateDlg::MakeList()
{
    // Both rows of a pair stay together in any order.
    const auto byPair = [this](auto value) {
        return [this, value](int a, int b) {
            const auto& rows = pairs_->Rows();
            const Row &pairA = rows[static_cast<std::size_t>(a / 2 * 2)],
                      &pairB = rows[static_cast<std::size_t>(b / 2 * 2)];
            const auto order = a / 2 == b / 2 ? std::weak_ordering::equivalent : value(pairA, pairB);
            // Equal pairs, and the two rows of one pair, are ordered by index. Without this, rows
            // of pairs with equal values could mix, since only the index tells them apart.
            return order < 0 ? -1 : order > 0 ? 1 : a - b;
        };
    };
    const auto text = [byPair](const QString& title, int width, std::string Row::*value) {
        return qv::TableList<Row>::Column{
            {.title = title, .width = width, .compare = byPair([value](const Row& a, const Row& b) {
                                                 return CmpNumber(a.*value, b.*value);
                                             })},
            [value](const Row& row) { return ListCell{row.*value}; }};
    };
    // The decimals come as a function that is asked whenever a cell's text is made. So a new
    // precision needs only a Refresh of the list and no new search.
    const auto number = [byPair](const QString& title, double (*value)(const Row&), std::function<int()> decimals) {
        return qv::TableList<Row>::Column{
            {.title = title, .width = 110, .right = true, .compare = byPair([value](const Row& a, const Row& b) {
                                                              return std::weak_order(value(a), value(b));
                                                          })},
            [value, decimals](const Row& row) {
                // An unset value leaves its cell empty. The distance is set only in the second row
                // of a pair, so it is shown once.
                return ListCell{qv::IsSet(value(row)) ? qv::FormatFixed(value(row), decimals()) : std::string()};
            }};
    };
    const auto usual = [this] { return Document().GetSettings().coordinateDecimals; };
    pairs_ = new qv::TableList<Row>(
        {text(u"Kod"_s, 100, &Row::code), text(u"Nazwa"_s, 170, &Row::name),
         number(
             u"X"_s, [](const Row& row) { return row.place.x; }, usual),
         number(
             u"Y"_s, [](const Row& row) { return row.place.y; }, usual),
         number(
             u"Odległość [m]"_s, [](const Row& row) { return row.distance; }, [this] { return decimals_; })},
        this);
    pairs_->setObjectName("pairs"_L1);
    qv::HintWhileEmpty(*pairs_, u"Wybierz punkty. Pojawią się tu pary leżące bliżej siebie niż podana dokładność."_s);
    pairs_->setMinimumWidth(fontMetrics().averageCharWidth() * 105);
    pairs_->setMinimumHeight(pairs_->GetApproximateViewHeight(12));
}

void CCompareCoordinateDlg::Choose()
{
    // A tolerance that the field refuses stops here, before any points are chosen, since the
    // choice ends in a search with it.
    if (!Fields().Store())
        return;
    ObjectChoice choice;
    choice.limits.kind = OBJSEL::Points;
    // Runs when the user has chosen. It searches directly and not through Renew, as the points
    // themselves are new.
    choice.chosen = [this](const std::vector<OBJHANDLE>& points) {
        points_ = points;
        count_->setText(QString::number(points.size()));
        Search();
    };
    SelectObjectsFor(*this, Place(), std::move(choice));
}

void CCompareCoordinateDlg::ToleranceEntered()
{
    if (Fields().Store())
        Renew();
}

void CCompareCoordinateDlg::Renew()
{
    // Exact comparison is right here, because `searched_` is a plain copy of the tolerance of the
    // last search. Leaving the field with the same value over unchanged points costs nothing.
    if (input_.IsOld() || tolerance_ != searched_)
        Search();
}

void CCompareCoordinateDlg::Search()
{
    // Noted before the search, so that Renew can later tell whether points or tolerance have
    // changed since.
    input_.Computed(points_);
    searched_ = tolerance_;
    std::vector<const MapObject*> objects;
    QvPoints2 places;
    // Objects and positions are filled side by side, so an index in a found pair serves for both.
    // Points that were removed or are not active are left out, while `points_` and the shown count
    // keep them.
    for (const OBJHANDLE handle : points_)
        if (const MapObject* point = Database().GetLiveObject(handle); point && point->active) { // may be removed since
            objects.push_back(point);
            places.push_back(point->position);
        }
    // The host lives only inside this lambda, so its progress display ends before the list is
    // filled or a message appears.
    const auto found = [&] {
        const auto host = Place().MakeHost(u"Porównywanie współrzędnych"_s);
        return qv::FindClosePoints(places, tolerance_, mostPairs,
                                   [&host](double percent) { return host->Progress(percent); });
    }();
    // Without a result the old rows would not match the points and tolerance just noted, so the
    // window closes instead of showing them.
    if (!found) {
        close();
        return;
    }
    std::vector<Row> rows;
    // A point gets a row in every pair it belongs to: the pairs (0, 4) and (2, 4) give rows for
    // the points 0, 4, 2, 4. The second row of each pair carries the distance.
    for (const qv::ClosePair& pair : found->pairs)
        for (const std::size_t index : {pair.first, pair.second}) {
            const MapObject& point = *objects[index];
            rows.push_back({point.handle, point.code->name, Database().GetObjectName(point), point.position,
                            index == pair.second ? pair.distance : qv::NotSet});
        }
    // Until the first search an empty list asks for points; from now on it means that no pair was
    // found.
    qv::HintWhileEmpty(*pairs_, u"Brak par w tej odległości."_s);
    pairs_->SetRows(std::move(rows));
    Follow();
    // The search stops at 100,000 pairs. The report is made from the same rows, so it lacks the
    // others too.
    if (!found->isComplete)
        QvMessageBox(
            u"Znaleziono ponad %L1 par. Lista pokazuje pierwsze z nich; podaj mniejszą wartość w polu 'Dokładność porównania'."_s
                .arg(mostPairs),
            {.icon = QvIcon::Warning});
}

std::vector<OBJHANDLE> CCompareCoordinateDlg::SelectedObjects() const
{
    std::vector<OBJHANDLE> objects;
    // A point selected in several pairs is returned once for each of its rows.
    for (const int row : pairs_->GetSelected())
        objects.push_back(pairs_->Rows()[static_cast<std::size_t>(row)].object);
    return objects;
}

void CCompareCoordinateDlg::Follow()
{
    const std::vector<OBJHANDLE> selected = SelectedObjects();
    show_->setEnabled(!selected.empty());
    // The list keeps handles, and the point may have been removed since the search, so the object
    // is looked up again.
    more_->setEnabled(selected.size() == 1 && Database().GetLiveObject(selected.front()));
    // With no row or several rows selected, the window with more data gets an empty handle.
    CRecordMoreDlg::Follow(selected.size() == 1 ? selected.front() : OBJHANDLE());
}

qv::MapSteps CCompareCoordinateDlg::ShowSelected()
{
    // Lives in the coroutine's frame, so the dialog stays suspended until the look at the map has
    // ended, and not just until the first wait.
    const qv::Suspended hidden(*this);
    co_await Map().Look(SelectedObjects());
}

void CCompareCoordinateDlg::Report()
{
    if (!Fields().Store())
        return;
    Renew(); // the pairs of what is typed now, and of the points as they stand
    // The proposed file lies in the job's folder. For a job without a path the folder is empty and
    // the bare name remains.
    const auto target = qv::ChooseReportTarget(
        toFile_->isChecked() ? qv::ReportOutlet::File : qv::ReportOutlet::Viewer,
        Document().GetPath().parent_path() / qv::PathFromText("Porównanie współrzędnych"_pl), this);
    // No target means that the user gave up the choice; nothing has been written by then.
    if (!target)
        return;
    CQvReport report("Porównanie współrzędnych"_pl, target->style);
    report.PutText(qv::FormatReportHeader(Database(), Document().GetPath(), "Porównanie współrzędnych"_pl) +
                   qv::Format("Dokładność porównania [m]: %lg\n"_pl, tolerance_));
    report.Table();
    report.Row(CQvReport::HeaderGrey);
    for (const char* title : {"Kod", "Nazwa", "X", "Y", "Odległość [m]"_pl})
        report.Cell(title, {.isHeader = true});
    // Coordinates use the decimals of the document's settings, distances the precision chosen in
    // this window.
    const int decimals = Document().GetSettings().coordinateDecimals;
    const std::vector<Row>& rows = pairs_->Rows();
    for (std::size_t i = 0; i < rows.size(); ++i) {
        report.Row();
        report.Cell(rows[i].code);
        report.Cell(rows[i].name);
        report.Cell(rows[i].place.x, decimals, {.across = CQvReport::Right});
        report.Cell(rows[i].place.y, decimals, {.across = CQvReport::Right});
        // The distance stands in the second row of a pair, but its cell is put into the first and
        // spans both: row 0 prints the distance of row 1, and row 1 adds no cell. Rows come in
        // twos, so `i + 1` exists for every even `i`.
        if (i % 2 == 0)
            report.Cell(rows[i + 1].distance, decimals_, {.across = CQvReport::Right, .rowSpan = 2});
    }
    qv::FinishReport(report, *target, {.checksum = true});
}
