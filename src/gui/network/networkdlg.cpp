/*
 * Builds the window for horizontal networks: the pages that a kind of network needs, the fields
 * above them and the buttons below. The pages share one desk, which holds the model and the
 * results; its callback runs Sync, which refreshes the pages and then the buttons. New, Change and
 * Delete go to the page in front, while the buttons for files, computing and saving run the
 * methods of networkdlgwork.cpp. Tab numbers and indexes of pages_ must stay equal, since the code
 * goes from one to the other without a lookup. RegisterNetwork ties three commands to the window.
 */
#include "gui/network/networkdlg.h"

#include "core/network/networkfile.h"
#include "core/register/offices.h"
#include "gui/network/adjustedlist.h"
#include "gui/network/computedlist.h"
#include "gui/network/observationlist.h"
#include "qvcontrols/dialogs/binder.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/dialogs/modeless.h"

#include <QButtonGroup>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QTabWidget>
#include <QVBoxLayout>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

QString TitleOf(qv::NetworkKind kind)
{
    switch (kind) {
    case qv::NetworkKind::Traverses:
        return u"Ciągi poligonowe"_s;
    case qv::NetworkKind::Intersection:
        return u"Wcięcie dowolne"_s;
    default:
        return u"Ścisłe wyrównanie poziomej sieci geodezyjnej"_s;
    }
}

qv::NetworkDecimals DecimalsOf(const DocumentSettings& settings)
{
    return {settings.coordinateDecimals, settings.angleDecimals};
}

} // namespace

CAdjustmentHorizontalNetworkDlg::CAdjustmentHorizontalNetworkDlg(qv::Workplace& place, qv::NetworkKind kind)
    : MapDialog(place, WindowNumber::HorizontalNetwork, "network", TitleOf(kind)),
      desk_{place, qv::NetworkModel(kind, DecimalsOf(place.Document().GetSettings()))},
      tabs_(Make<QTabWidget>("pages")), jobNumber_(Make<QLineEdit>("jobNumber"))
{
    // Bound before the pages exist, because each page gets a reference to this desk. The first
    // full refresh is the Sync at the end of the constructor, when the pages and buttons are
    // there.
    desk_.changed = [this] { Sync(); };
    const JobData& job = place.Database().GetJob();
    jobNumber_->setText(ToQt(job.jobIdentifier));
    // The field is locked only when both hold: the job brings an identifier and the office is
    // PortalOffice. With an empty identifier it stays open in that office, too.
    jobNumber_->setEnabled(job.jobIdentifier.empty() || place.Document().Register().GetOffice() != qv::PortalOffice);
    MakePages();
    LayOut();
    const auto enterPage = [this] {
        CurrentPage().Widget().setFocus();
        UpdateButtons();
    };
    // Connected after the pages are in, because a tab widget already reports a change of the
    // current tab when it gets its first one. The direct call below makes up for that missed
    // signal.
    connect(tabs_, &QTabWidget::currentChanged, this, enterPage);
    enterPage();
    resize(fontMetrics().averageCharWidth() * 186, fontMetrics().height() * 32);
    Sync();
}

CAdjustmentHorizontalNetworkDlg::~CAdjustmentHorizontalNetworkDlg() = default;

// The optional widget is a container with the list and its extra fields. Without it the list
// itself becomes the content of the tab.
void CAdjustmentHorizontalNetworkDlg::AddPage(NetworkPage* page, qv::NetworkTable table, const QString& title,
                                              QWidget* widget)
{
    // The entry and the tab are added in the same step, so that both get the same number;
    // CurrentPage and ShowRows depend on it. A tab added or moved in any other way would break
    // them.
    pages_.push_back({page, table});
    tabs_->addTab(widget ? widget : &page->Widget(), title);
    // The static cast demands that the widget of a page is a CQvListCtrlEx, even when a container
    // surrounds it on the tab.
    connect(static_cast<CQvListCtrlEx*>(&page->Widget()), &CQvListCtrlEx::selectedRowsChanged, this,
            &CAdjustmentHorizontalNetworkDlg::UpdateButtons);
}

void CAdjustmentHorizontalNetworkDlg::MakePages()
{
    using enum qv::NetworkTable;
    // The row type comes in as an empty tag, since the page class, its title and the test whether
    // this network has the table all follow from it.
    const auto add = [&]<typename Row>(std::type_identity<Row>) {
        if (desk_.model.Has(qv::TableOf<Row>))
            AddPage(new ObservationList<Row>(desk_), qv::TableOf<Row>, ToQt(qv::NameOf(qv::TableOf<Row>)));
    };
    // The fixed points must stay the first tab: TakeFixedPoints and AskForFixedError lead to them
    // by selecting tab 0.
    auto* fixed = new ObservationList<CONSTPNT_STC>(desk_);
    AddPage(fixed, FixedPoints, ToQt(qv::NameOf(FixedPoints)), MakeFixedPage(*fixed));
    add(std::type_identity<DIRECTIONDATA_STC>());
    add(std::type_identity<SEQUENCEDATA_STC>());
    add(std::type_identity<ANGLEDATA_STC>());
    add(std::type_identity<EDGEDATA_STC>());
    auto* computed = new ComputedList(desk_);
    AddPage(computed, ComputedPoints, ToQt(qv::NameOf(ComputedPoints)), MakeComputedPage(*computed));

    // The adjusted lists are entered under ComputedPoints, too. FindPage returns the first match,
    // so the list of computed points must be added before them; otherwise saving and ShowRows
    // would work on the selection of an adjusted list.
    const auto addAdjusted = [&](std::size_t place, AdjustedList::Results results, const QString& title) {
        adjusted_[place] = new AdjustedList(desk_, results);
        AddPage(adjusted_[place], ComputedPoints, title);
    };
    addAdjusted(0, &qv::NetworkResults::angles, u"Kąty (wyrównane)"_s);
    // Without a table of edges slot 1 of adjusted_ stays null, which is why the loops over this
    // array test each pointer.
    if (desk_.model.Has(Edges))
        addAdjusted(1, &qv::NetworkResults::azimuths, u"Azymuty (wyrównane)"_s);
    addAdjusted(2, &qv::NetworkResults::lengths, u"Boki (wyrównane)"_s);
}

// The error typed below the list does not go to the model. AskForFixedError reads it from the
// field when computed points are saved.
QWidget* CAdjustmentHorizontalNetworkDlg::MakeFixedPage(NetworkPage& list)
{
    auto* page = new QWidget(this);
    fixedError_ = new QLineEdit(page);
    fixedError_->setObjectName("fixedError"_L1);
    fixedError_->setMaximumWidth(fontMetrics().averageCharWidth() * 12);
    auto* complete = new QPushButton(u"Uzup&ełnij współrzędne"_s, page);
    complete->setObjectName("complete"_L1);
    complete->setAutoDefault(false);
    connect(complete, &QPushButton::clicked, this, &CAdjustmentHorizontalNetworkDlg::CompleteCoordinates);

    auto* below = new QHBoxLayout;
    below->addWidget(new QLabel(u"Maks. średni błąd położenia punktu stałego:"_s, page));
    below->addWidget(fixedError_);
    below->addStretch();
    below->addWidget(complete);
    auto* rows = new QVBoxLayout(page);
    rows->setContentsMargins({});
    rows->addWidget(&list.Widget());
    rows->addLayout(below);
    return page;
}

// The label under the list is filled after a successful adjustment and cleared by a new
// computation of approximate coordinates, which also empties the results that it describes.
QWidget* CAdjustmentHorizontalNetworkDlg::MakeComputedPage(NetworkPage& list)
{
    auto* page = new QWidget(this);
    summary_ = new QLabel(page);
    summary_->setObjectName("summary"_L1);
    auto* rows = new QVBoxLayout(page);
    rows->setContentsMargins({});
    rows->addWidget(&list.Widget());
    rows->addWidget(summary_);
    return page;
}

QPushButton* CAdjustmentHorizontalNetworkDlg::MakeButton(const char* name, const QString& text,
                                                         void (CAdjustmentHorizontalNetworkDlg::*run)())
{
    auto* button = Make<QPushButton>(name, text);
    // Push buttons in a dialog are auto-default ones, so without this Enter in a field could press
    // one of them.
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, run);
    return button;
}

// Which of the two numbers of a point the observations mean.
QWidget* CAdjustmentHorizontalNetworkDlg::MakeNumberChoice()
{
    auto* other = Make<QRadioButton>("otherNumber", u"Nr inny lub numer"_s);
    auto* own = Make<QRadioButton>("ownNumber", u"Numer"_s);
    other->setChecked(true);
    // One handler is enough for both buttons, since toggled reports the loss of the check as well
    // as the gain.
    connect(own, &QRadioButton::toggled, this,
            [this](bool isOwn) { desk_.pointNumber = isOwn ? qv::PointNumber::Own : qv::PointNumber::OtherOrOwn; });
    auto* choice = new QWidget(this);
    auto* numbers = new QHBoxLayout(choice);
    numbers->setContentsMargins({});
    numbers->addWidget(new QLabel(u"Identyfikacja punktów po:"_s));
    numbers->addWidget(other);
    numbers->addWidget(own);
    return choice;
}

void CAdjustmentHorizontalNetworkDlg::LayOut()
{
    using Dlg = CAdjustmentHorizontalNetworkDlg;
    const bool isAdjustment = GetKind() == qv::NetworkKind::Adjustment;
    numberChoice_ = MakeNumberChoice();
    // Ties the field to terrainHeight_. TakeInput moves the value from there to the model, and
    // Load goes the other way after a file was read.
    auto* height =
        Fields().Real(Make<QLineEdit>("terrainHeight"), terrainHeight_, {.min = -500, .max = 9000, .empty = 0});
    auto* fields = new QHBoxLayout;
    const auto addField = [&](const QString& label, QWidget* field) {
        auto* text = new QLabel(label, this);
        text->setBuddy(field);
        // Screen readers get the label without its mnemonic mark and colon: "Id z&głoszenia:"
        // becomes "Id zgłoszenia".
        field->setAccessibleName(QString(label).remove(u'&').remove(u':'));
        fields->addWidget(text);
        fields->addWidget(field);
    };
    addField(u"Średnia wysokość &terenu [m]:"_s, height);
    addField(u"Id z&głoszenia:"_s, jobNumber_);
    jobNumber_->setMinimumWidth(fontMetrics().averageCharWidth() * 24);
    fields->addStretch();
    auto* choice = new QHBoxLayout;
    choice->addWidget(numberChoice_);
    choice->addStretch();

    const auto row = [](std::initializer_list<QPushButton*> buttons) {
        auto* layout = new QHBoxLayout;
        for (QPushButton* button : buttons)
            layout->addWidget(button);
        return layout;
    };
    load_ = MakeButton("load", u"Ładuj z &pliku..."_s, &Dlg::Load);
    new_ = MakeButton("new", u"&Nowy..."_s, &Dlg::New);
    change_ = MakeButton("change", u"Z&mień..."_s, &Dlg::Change);
    delete_ = MakeButton("delete", u"&Usuń"_s, &Dlg::Delete);
    QHBoxLayout* editing = row({load_, MakeButton("chooseFixed", u"&Wybierz pkt. stałe..."_s, &Dlg::ChooseFixedPoints),
                                new_, change_, delete_});
    editing->addStretch();

    auto* approximate = MakeButton("approximate", u"W&sp. przybliżone"_s, &Dlg::ComputeApproximate);
    // Traverses and the intersection do not show this button, because ComputeAdjusted runs the
    // approximate step for them.
    approximate->setVisible(isAdjustment);
    auto* adjust = MakeButton("adjust", isAdjustment ? u"Wsp. w&yrównane"_s : u"&Oblicz"_s, &Dlg::ComputeAdjusted);
    auto* report = MakeButton("report", u"&Raport..."_s, &Dlg::Report);
    save_ = MakeButton("save", u"&Zapisz do bazy..."_s, &Dlg::Save);
    QHBoxLayout* results = row({approximate, adjust, report, save_});
    results->addStretch();
    QPushButton* cancel = MakeCancel();
    cancel->setAutoDefault(false);
    results->addWidget(cancel);

    auto* rows = new QVBoxLayout(this);
    rows->addLayout(fields);
    rows->addLayout(choice);
    rows->addWidget(tabs_, 1);
    rows->addLayout(editing);
    rows->addLayout(results);
}

// Needs at least one tab, as the tab widget gives -1 for its current index while it is empty.
NetworkPage& CAdjustmentHorizontalNetworkDlg::CurrentPage() const
{
    return *pages_[static_cast<std::size_t>(tabs_->currentIndex())].page;
}

// Gives the first page with this table, or null when this kind of network has none. The pointer
// goes into pages_ and is good only as long as no page is added.
CAdjustmentHorizontalNetworkDlg::Page* CAdjustmentHorizontalNetworkDlg::FindPage(qv::NetworkTable table)
{
    const auto page = std::ranges::find(pages_, table, &Page::table);
    return page == pages_.end() ? nullptr : &*page;
}

// Selects the rows, those of the last one's page in front.
void CAdjustmentHorizontalNetworkDlg::ShowRows(const std::vector<qv::NetworkRow>& rows)
{
    // Each row brings its page to the front with all rows of that table selected, and rows without
    // a page are passed over. For row 1 of A, row 4 of B and row 2 of A, page A gets 1 and 2, then
    // B gets 4, then A gets 1 and 2 again and stays in front.
    for (const qv::NetworkRow& row : rows) {
        const Page* page = FindPage(row.table);
        if (!page)
            continue;
        std::vector<std::size_t> onPage;
        for (const qv::NetworkRow& other : rows)
            if (other.table == row.table)
                onPage.push_back(other.row);
        tabs_->setCurrentIndex(static_cast<int>(page - pages_.data()));
        page->page->SelectRows(onPage);
        page->page->Widget().setFocus();
    }
}

void CAdjustmentHorizontalNetworkDlg::Sync()
{
    for (const Page& page : pages_)
        page.page->Sync();
    // The choice is open only while the model is empty, so that fixed points taken from the map by
    // one meaning of the number are not mixed with points taken by the other.
    numberChoice_->setEnabled(desk_.model.IsEmpty());
    UpdateButtons();
}

void CAdjustmentHorizontalNetworkDlg::UpdateButtons()
{
    if (pages_.empty() || !save_)
        return;
    const NetworkPage& page = CurrentPage();
    const bool hasSelection = !page.SelectedRows().empty();
    new_->setEnabled(page.CanAdd());
    change_->setEnabled(page.CanChange() && hasSelection);
    // Deleting depends on CanAdd, not on CanChange: a page whose rows can be edited but not added
    // offers no deletion.
    delete_->setEnabled(page.CanAdd() && hasSelection);
    save_->setEnabled(CanSave());
}

void CAdjustmentHorizontalNetworkDlg::New()
{
    CurrentPage().New();
}

void CAdjustmentHorizontalNetworkDlg::Change()
{
    CurrentPage().Change();
}

void CAdjustmentHorizontalNetworkDlg::Delete()
{
    CurrentPage().Delete();
}

// Actions that use the terrain height call this first and stop when it is false, before they touch
// the model or ask anything. The job number and the error of the fixed points are not covered;
// they are read from their fields during saving.
bool CAdjustmentHorizontalNetworkDlg::TakeInput()
{
    if (!Fields().Store())
        return false;
    desk_.model.SetTerrainHeight(terrainHeight_);
    return true;
}

void CAdjustmentHorizontalNetworkDlg::accept() {}

bool CAdjustmentHorizontalNetworkDlg::MayDropWork()
{
    // Unsaved results come first, and their question replaces the one about typed input, so that
    // closing asks once at most. Input that is saved, or an empty model, needs no question.
    if (HasUnsavedResults())
        return QvAskYesNo(u"Nie zapisano wyników! Czy zakończyć działanie polecenia?"_s, QvButton::No);
    return !desk_.model.IsInputUnsaved() || desk_.model.IsEmpty() ||
           QvAskYesNo(
               u"Wprowadzone dane nie zostały zapisane do pliku („Raport...”). Czy zakończyć działanie polecenia?"_s,
               QvButton::No);
}

void CAdjustmentHorizontalNetworkDlg::keyPressEvent(QKeyEvent* event)
{
    // Only the focus on the list in front holds Esc back. From a field or a button the key goes on
    // to MapDialog, like every other key.
    const bool isInList = focusWidget() == &CurrentPage().Widget();
    if (event->key() != Qt::Key_Escape || !isInList)
        MapDialog::keyPressEvent(event);
}

void qv::RegisterNetwork(Workplace& place)
{
    // The handlers keep a reference to place after this function has returned, so place has to
    // outlive them.
    const auto serve = [&place](Command command, NetworkKind kind) {
        const auto open = [&place, kind](RunningToken running) {
            // A window is used again only when it has the same kind and is visible; a hidden one
            // is passed over and a new one is opened.
            for (auto* open : place.Frame().findChildren<CAdjustmentHorizontalNetworkDlg*>())
                if (open->GetKind() == kind && open->isVisible()) {
                    open->raise();
                    return open->activateWindow();
                }
            OpenModeless<CAdjustmentHorizontalNetworkDlg>(std::move(running), place, kind);
        };
        place.Commands().SetHandler(command, {.run = open, .needs = CommandNeed::CoordinateSystem});
    };
    serve(Command::NetworkAdjustment, NetworkKind::Adjustment);
    serve(Command::Traverses, NetworkKind::Traverses);
    serve(Command::FreeIntersection, NetworkKind::Intersection);
}
