/*
 * Shows the settled parcels in one list and the parts of the selected parcel in another, as sums
 * or as single pieces. Filter decides which parcels are listed, keeps the selection where it can
 * and ends in ShowParts, so a change of filter, bounds or summing runs through it. The parcel list
 * holds pointers into settled_, which therefore has to stay unchanged while the window lives.
 * WatchMap registers the objects the result depends on, and the window shows a notice once the map
 * no longer matches it.
 */
#include "gui/settlement/accountresultdlg.h"

#include "core/attributes/units.h"
#include "gui/editing/record/record.h"
#include "gui/picks/mapmarks.h"
#include "gui/shell/services/recordmoredlg.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/kit/busy.h"
#include "qvcontrols/lists/emptyhint.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QRadioButton>

#include <cmath>

using namespace Qt::StringLiterals;

CAccountResultDlg::CAccountResultDlg(qv::Workplace& place, std::vector<qv::SettledParcel> settled,
                                     const qv::SettlementRules& rules, int unit, std::string title,
                                     std::vector<const CODESTC*> codes)
    : MapDialog(place, WindowNumber::AccountResult, "settlementResults",
                u"Wyniki rozliczania obiektów powierzchniowych"_s),
      settled_(std::move(settled)), rules_(rules), unit_(unit), title_(std::move(title)), codes_(std::move(codes)),
      input_(place.Document())
{
    qv::Form form(this);
    oldMark_ = Make<QLabel>("oldMark", u"Mapa zmieniła się po tym rozliczeniu. Rozlicz obiekty ponownie."_s);
    oldMark_->hide();
    form.Row(oldMark_);
    MakeLists(form);
    form.Buttons({MakeCancel(u"&Zamknij"_s)});
    Filter();
    // The less important key is sorted first. This relies on QSort keeping rows with equal codes
    // in the order of their names.
    for (const int column : {1, 0}) // by code, then by name
        parcels_->QSort(column);
    parcels_->SelectRow(0);
    // Selecting the first row above has set the flag through the selection handler. It is cleared
    // because the user has not chosen anything yet, and Reported then takes the whole list.
    isSelectedByUser_ = false;
    resize(760, 720);
    // Connected before WatchMap starts, so that no signal from it is missed.
    connect(&input_, &qv::ResultInput::becameOld, oldMark_, &QLabel::show);
    qv::RunBeside([this] { WatchMap(); });
}

// The parcels, and what lies in them now or later.
void CAccountResultDlg::WatchMap()
{
    // Filled first, because IsInSettled, handed over at the end, looks parcels up in this set.
    for (const qv::SettledParcel& parcel : settled_)
        settledParcels_.Insert(parcel.parcel.object);
    std::vector<OBJHANDLE> objects;
    qv::ObjectSet known;
    // Null handles are skipped, and an object found near several parcels is listed once.
    const auto add = [&](OBJHANDLE object) {
        if (object && known.Insert(object))
            objects.push_back(object);
    };
    for (const qv::SettledParcel& settled : settled_) {
        add(settled.parcel.object);
        const MapObject* parcel = Database().GetLiveObject(settled.parcel.object);
        if (!parcel)
            continue;
        // The search goes by the extent of the parcel, so an object that merely lies close may be
        // watched as well. Removed objects are searched too.
        for (const OBJHANDLE near : Database().WithRemoved().FindInExtent(Database().GetExtent(*parcel), OBJSEL::Areas))
            if (std::ranges::count(codes_, Database().GetObjectByHandle(near)->code) > 0)
                add(near);
    }
    input_.Computed(objects, [this](const MapObject& object) { return IsInSettled(object); });
}

bool CAccountResultDlg::IsInSettled(const MapObject& object) const
{
    // Covers objects that were not there when the list was made: one of a settled code matters if
    // a settled parcel is found in its extent. Parcels removed since then still count, as the
    // search includes them.
    return std::ranges::count(codes_, object.code) > 0 &&
           std::ranges::any_of(Database().WithRemoved().FindInExtent(Database().GetExtent(object), OBJSEL::Areas),
                               [this](OBJHANDLE area) { return settledParcels_.Contains(area); });
}

std::string CAccountResultDlg::Area(double area) const
{
    return qv::FormatFixed(area, rules_.decimals);
}

void CAccountResultDlg::MakeLists(qv::Form& form)
{
    const QString area = u"Powierzchnia [%1]"_s.arg(ToQt(UnitName(unit_)));
    using Parcel = const qv::SettledParcel*;
    // The rows are pointers into settled_, so sorting and filtering copy no parcels.
    parcels_ = new qv::TableList<Parcel>(
        {{{.title = u"Kod"_s, .width = 80}, [](const Parcel& one) { return ListCell{one->parcel.code}; }},
         {{.title = u"Nazwa"_s, .width = 140}, [](const Parcel& one) { return ListCell{one->parcel.name}; }},
         {{.title = u"Numer"_s, .width = 90}, [](const Parcel& one) { return ListCell{one->parcel.number}; }},
         {{.title = area, .width = 140, .sortAs = SortAs::Value, .right = true},
          [this](const Parcel& one) { return ListCell{Area(one->area)}; }},
         {{.title = u"Suma"_s, .width = 70, .tooltip = u"* suma części różni się od powierzchni działki"_s},
          [](const Parcel& one) { return ListCell{one->isDistributed ? "" : "*"}; }}},
        this);
    parcels_->setObjectName("parcels"_L1);
    parts_ = new qv::TableList<qv::ParcelPart>(
        {{{.title = u"Nazwa"_s, .width = 320}, [](const qv::ParcelPart& one) { return ListCell{one.key}; }},
         {{.title = u"Numer"_s, .width = 90}, [](const qv::ParcelPart& one) { return ListCell{one.number}; }},
         {{.title = area, .width = 140, .sortAs = SortAs::Value, .right = true},
          [this](const qv::ParcelPart& one) { return ListCell{Area(one.area)}; }}},
        this);
    parts_->setObjectName("parts"_L1);
    qv::HintWhileEmpty(*parts_,
                       u"Tu są części zaznaczonej działki. Gdy wiele działek ich nie ma, rozlicz je według innych "
                       "obiektów, na przykład klasoużytków."_s);
    MakeFilter(form);
    form.Row(parcels_);
    const auto count = [this](const char* name) {
        auto* field = Make<QLineEdit>(name);
        field->setReadOnly(true);
        return field;
    };
    parcelCount_ = count("parcelCount");
    partCount_ = count("partCount");
    auto* show = Make<QPushButton>("showParcels", u"&Pokaż>"_s);
    auto* record = Make<QPushButton>("recordOfParcel", u"Przegląda&j..."_s);
    auto* details = Make<QPushButton>("detailsOfParcel", u"&Więcej..."_s);
    form.Row(u"Liczba obiektów:"_s, parcelCount_, details, record, show);
    form.Row(parts_);
    showPieces_ = Make<QPushButton>("showPieces", u"P&okaż>"_s);
    detailsOfPart_ = Make<QPushButton>("detailsOfPart", u"W&ięcej..."_s);
    recordOfPart_ = Make<QPushButton>("recordOfPart", u"Prz&eglądaj..."_s);
    form.Row(u"Liczba części:"_s, partCount_, detailsOfPart_, recordOfPart_, showPieces_);
    MakeButtons(form);
    connect(show, &QPushButton::clicked, this, [this] { ShowParcels(); });
    connect(details, &QPushButton::clicked, this, [this] {
        if (const OBJHANDLE parcel = SelectedParcel())
            CRecordMoreDlg::Show(Document(), parcel, this);
    });
    connect(record, &QPushButton::clicked, this, [this] { OpenRecordOf(SelectedParcel()); });
    // Comes after MakeButtons, since the handlers use the buttons and the check box for sums.
    ConnectLists();
}

void CAccountResultDlg::ConnectLists()
{
    connect(parcels_, &CQvListCtrlEx::selectedRowsChanged, this, [this] {
        // This runs for selections made by code too. Whoever selects a row without the user must
        // therefore set the flag right afterwards, as the constructor and Filter do.
        isSelectedByUser_ = true;
        ShowParts();
        CRecordMoreDlg::Follow(SelectedParcel());
    });
    connect(parts_, &CQvListCtrlEx::selectedRowsChanged, this, [this] {
        const OBJHANDLE part = SelectedPart();
        for (QPushButton* button : {detailsOfPart_, recordOfPart_})
            button->setEnabled(static_cast<bool>(part));
        // Without a part, as when sums are shown, the details window is left on what it followed
        // before.
        if (part)
            CRecordMoreDlg::Follow(part);
    });
    connect(showPieces_, &QPushButton::clicked, this, [this] { ShowPieces(); });
    connect(detailsOfPart_, &QPushButton::clicked, this,
            [this] { CRecordMoreDlg::Show(Document(), SelectedPart(), this); });
    connect(recordOfPart_, &QPushButton::clicked, this, [this] { OpenRecordOf(SelectedPart()); });
}

OBJHANDLE CAccountResultDlg::SelectedParcel() const
{
    // SelectedRow points to a row that is itself a pointer, hence the double step. Nothing
    // selected gives a null handle.
    const auto* selected = parcels_->SelectedRow();
    return selected ? (*selected)->parcel.object : OBJHANDLE();
}

// A sum belongs to no contour.
OBJHANDLE CAccountResultDlg::SelectedPart() const
{
    const qv::ParcelPart* part = sums_->isChecked() ? nullptr : parts_->SelectedRow();
    return part ? part->object : OBJHANDLE();
}

void CAccountResultDlg::MakeFilter(qv::Form& form)
{
    filter_ = Make<QComboBox>("filter");
    // The order must match Shown, because the index of the entry is cast to it.
    filter_->addItems({u"Wszystkie"_s, u"O powierzchni..."_s, u"Błędne"_s, u"Zawierające 1 i więcej części"_s,
                       u"Zawierające 2 i więcej części"_s, u"Niezawierające żadnej części"_s});
    from_ = Make<QLineEdit>("from");
    to_ = Make<QLineEdit>("to");
    const QString unit = ToQt(UnitName(unit_));
    from_->setPlaceholderText(u"od [%1]"_s.arg(unit));
    to_->setPlaceholderText(u"do [%1]"_s.arg(unit));
    form.Row(u"Wy&świetl obiekty:"_s, filter_, from_, to_);
    // Connected after the entries are added and both bounds exist: adding the first entry already
    // changes the index, and Filter uses from_ and to_.
    connect(filter_, &QComboBox::currentIndexChanged, this, &CAccountResultDlg::Filter);
    for (QLineEdit* bound : {from_, to_}) {
        connect(bound, &QLineEdit::textChanged, this, &CAccountResultDlg::Filter);
        const auto check = [this, bound] {
            // A hidden or blank field is fine. Text that is no number gives an empty value, for
            // which the comparison with 0 is false, so it is reported just like a negative number.
            if (!bound->isVisible() || bound->text().trimmed().isEmpty() || qv::TypedReal(*bound) >= 0)
                return;
            QvMessageBox(u"Błędnie podana powierzchnia."_s, {.icon = QvIcon::Information, .parent = this});
            bound->setText(u"0"_s);
            qv::LeadTo(bound);
        };
        // Later: the field is also left while windows change places, and none may open then.
        connect(bound, &QLineEdit::editingFinished, this, check, Qt::QueuedConnection);
    }
}

void CAccountResultDlg::MakeButtons(qv::Form& form)
{
    sums_ = Make<QCheckBox>("sums", u"&Sumuj według klucza"_s);
    // Checked before the signal is connected below, so Filter does not run while the window is
    // still being built.
    sums_->setChecked(true);
    auto* toViewer = Make<QRadioButton>("toViewer", u"Na &drukarkę"_s);
    toFile_ = Make<QRadioButton>("toFile", u"Do p&liku"_s);
    toViewer->setChecked(true);
    auto* report = Make<QPushButton>("report", u"&Raport"_s);
    auto* menu = new QMenu(report);
    connect(menu->addAction(u"&Raport pionowy"_s), &QAction::triggered, this, [this] { Report(Layout::Vertical); });
    horizontal_ = menu->addAction(u"Raport p&oziomy"_s);
    connect(horizontal_, &QAction::triggered, this, [this] { Report(Layout::Horizontal); });
    report->setMenu(menu);
    form.Row(sums_);
    form.Row(toViewer, toFile_, report);
    connect(sums_, &QCheckBox::toggled, this, &CAccountResultDlg::Filter);
}

const std::vector<qv::ParcelPart>& CAccountResultDlg::PartsOf(const qv::SettledParcel& parcel) const
{
    // Gives a reference into settled_, valid as long as the parcel is.
    return sums_->isChecked() ? parcel.summed : parcel.pieces;
}

bool CAccountResultDlg::IsShown(const qv::SettledParcel& parcel) const
{
    // What is no number limits to nothing, so that no report can take it for "no limit".
    const auto bound = [](const QLineEdit* field) {
        // A blank field gives 0, which means no limit, while unreadable text gives an empty value
        // and the filter by size then shows no parcels.
        return field->text().trimmed().isEmpty() ? 0 : qv::TypedReal(*field);
    };
    const std::optional<double> from = bound(from_), to = bound(to_);
    // A tolerance far below the last decimal shown: with 4 decimals it is 0.000001. A part of
    // 0.12339999 then still passes a lower bound of 0.1234.
    const double nothing = std::pow(10, -rules_.decimals) / 100; // sums of decimals are not exact
    switch (static_cast<Shown>(filter_->currentIndex())) {
    case Shown::BySize:
        // At least one bound must be above 0, so two blank fields show nothing. From 0.5 with a
        // blank upper bound keeps parcels with some part of 0.5 or more, whether that part is a
        // sum or a piece depending on the check box.
        return from && to && (*from > 0 || *to > 0) &&
               std::ranges::any_of(PartsOf(parcel), [=](const qv::ParcelPart& part) {
                   return part.area > *from - nothing && (*to <= 0 || part.area < *to + nothing);
               });
    case Shown::Faulty:
        return !parcel.isDistributed;
    // Parts are counted by pieces even when sums are shown: three pieces with one key make one
    // sum, but the parcel still counts as having more than one part.
    case Shown::WithParts:
        return !parcel.pieces.empty();
    case Shown::WithMoreParts:
        return parcel.pieces.size() > 1;
    case Shown::WithoutParts:
        return parcel.pieces.empty();
    default:
        return true;
    }
}

void CAccountResultDlg::Filter()
{
    const bool bySize = static_cast<Shown>(filter_->currentIndex()) == Shown::BySize;
    from_->setVisible(bySize);
    to_->setVisible(bySize);
    const auto* selected = parcels_->SelectedRow();
    // Copied out before SetRows replaces the rows that selected points into. The parcel itself
    // stays in settled_.
    const qv::SettledParcel* const looked = selected ? *selected : nullptr;
    std::vector<const qv::SettledParcel*> shown;
    for (const qv::SettledParcel& parcel : settled_)
        if (IsShown(parcel))
            shown.push_back(&parcel);
    parcelCount_->setText(QString::number(shown.size()));
    // Remembered because selecting a row below sets the flag through the handler.
    const bool wasByUser = isSelectedByUser_;
    parcels_->SetRows(std::move(shown));
    // The parcel that the user looks at stays selected, else the first one is.
    const auto& rows = parcels_->Rows();
    // With nothing selected before, looked is null and is not found, so the first row is taken.
    const auto kept = std::ranges::find(rows, looked);
    if (!rows.empty())
        parcels_->SelectRow(kept == rows.end() ? 0 : parcels_->GetViewPos(static_cast<int>(kept - rows.begin())));
    // If the parcel that the user had chosen is filtered out, the first row was selected by code,
    // and reports go back to taking the whole list.
    isSelectedByUser_ = wasByUser && kept != rows.end();
    // Needed even if the same parcel stays selected, as switching between sums and pieces changes
    // its parts.
    ShowParts();
}

void CAccountResultDlg::ShowParts()
{
    const auto* selected = parcels_->SelectedRow();
    parts_->SetRows(selected ? PartsOf(**selected) : std::vector<qv::ParcelPart>());
    partCount_->setText(QString::number(parts_->Rows().size()));
    const bool showsPieces = !sums_->isChecked();
    // Pieces can be shown on the map and printed in the horizontal report; sums cannot. The two
    // buttons below wait until a part is selected.
    showPieces_->setEnabled(showsPieces && !parts_->Rows().empty());
    detailsOfPart_->setEnabled(false);
    recordOfPart_->setEnabled(false);
    horizontal_->setEnabled(showsPieces);
}

std::vector<const qv::SettledParcel*> CAccountResultDlg::Chosen() const
{
    const bool areAll = parcels_->IsNoSelection(); // counts all rows
    std::vector<const qv::SettledParcel*> chosen;
    // Goes through the view from top to bottom, so the result follows the order in which the list
    // is sorted. GetIndex leads from there to the row itself.
    for (int row = 0; row < parcels_->GetRowCount(); ++row)
        if (areAll || parcels_->IsRowSelected(row))
            chosen.push_back(parcels_->Rows()[static_cast<std::size_t>(parcels_->GetIndex(row))]);
    return chosen;
}

std::vector<const qv::SettledParcel*> CAccountResultDlg::Reported() const
{
    // Tells a selection by the user from the first row selected by code. Right after opening, one
    // row is selected but the whole list is reported; once the user clicks a row, just the
    // selection is.
    if (isSelectedByUser_)
        return Chosen();
    std::vector<const qv::SettledParcel*> all;
    for (int row = 0; row < parcels_->GetRowCount(); ++row)
        all.push_back(parcels_->Rows()[static_cast<std::size_t>(parcels_->GetIndex(row))]);
    return all;
}

qv::MapSteps CAccountResultDlg::ShowParcels()
{
    // The guard lives in the coroutine and lasts until the user has finished looking at the map.
    const qv::Suspended hidden(*this);
    std::vector<OBJHANDLE> objects;
    for (const qv::SettledParcel* parcel : Chosen())
        objects.push_back(parcel->parcel.object);
    co_await Map().Look(std::move(objects));
}

qv::MapSteps CAccountResultDlg::ShowPieces()
{
    const qv::Suspended hidden(*this);
    const bool areAll = parts_->IsNoSelection();
    std::vector<qv::DisplayItem> lines;
    // Here the loop runs over the data, not the view, so the index is turned into a view position
    // before asking whether it is selected.
    for (std::size_t i = 0; i < parts_->Rows().size(); ++i)
        if (areAll || parts_->IsRowSelected(parts_->GetViewPos(static_cast<int>(i))))
            for (const PO_VERTEX_LIST& contour : parts_->Rows()[i].polygon) {
                QvPoints3 closed(contour.vertices.begin(), contour.vertices.end());
                // The first vertex is repeated to close the outline: A, B, C becomes A, B, C, A. A
                // contour must therefore have at least one vertex.
                closed.push_back(closed.front());
                lines.push_back(qv::MapMarks::Line(std::move(closed), Document().GetSettings().markColour, 3));
            }
    // Kept as a local so that the marks exist throughout the wait below. The view is led to the
    // whole parcel, which puts the pieces in their surroundings.
    qv::MapMarks marks(Place().View());
    marks.Show(std::move(lines));
    std::vector<OBJHANDLE> around;
    if (const auto* parcel = parcels_->SelectedRow())
        around.push_back((*parcel)->parcel.object);
    co_await Map().Look(around);
}

void CAccountResultDlg::OpenRecordOf(OBJHANDLE object)
{
    // Covers a null handle, when nothing is selected, and an object removed since the settlement.
    if (!Database().GetLiveObject(object))
        return;
    qv::RecordRequest request;
    request.object = object;
    request.opener = this;
    // The window hides while the record is open and comes back when it is closed, whatever the
    // outcome.
    request.closed = [this](bool) { show(); };
    hide();
    OpenRecord(Place(), std::move(request));
}
