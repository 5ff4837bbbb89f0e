#include "gui/editing/selection/selectobjsdlg.h"

#include "core/database/objectset.h"
#include "gui/editing/selection/filterdlg.h"
#include "gui/editing/selection/selectobjscodesdlg.h"
#include "gui/editing/selection/selectobjsfiltercopydlg.h"
#include "gui/register/gselectcode.h"
#include "gui/shell/workplace.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/controls/datetimectrl.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/dialogs/modeless.h"
#include "qvcontrols/kit/busy.h"
#include "qvcontrols/kit/cursors.h"
#include "qvcontrols/lists/emptyhint.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QListWidget>
#include <QPushButton>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// The group chosen last is proposed again as long as the program runs.
constexpr const char* lastGroup = "lastSelectedGroup";

QString GroupName(const QUERYSTC& query)
{
    return ToQt(query.category ? query.category->name : query.table->name);
}

QString GroupText(const QUERYSTC& query)
{
    return query.category ? u"<%1>"_s.arg(GroupName(query)) : GroupName(query);
}

} // namespace

CSelectObjsDlg::CSelectObjsDlg(CTesseraDoc& document, CTesseraView& view, ObjectChoice choice, QWidget* parent)
    : CGCfgDialog(WindowNumber::SelectObjs, "selectObjects",
                  choice.title.isEmpty() ? u"Wybierz obiekty"_s : choice.title, "Wybierz obiekty.ini", parent),
      document_(document), view_(&view), choice_(std::move(choice)),
      offer_(FindSelectionOffer(document.Register(), choice_.limits)), regionMarks_(view)
{
    MakeControls();
    LayOut();
    FillGroups();
    sinceDate_->SetDateTime(document_.Database().GetJob().lastExport);
    ShowCriteria();
    UpdateButtons();
    list_->setFocus();
    connect(&document_, &CTesseraDoc::aboutToReplaceJob, this, &CSelectObjsDlg::reject);
}

CSelectObjsDlg::~CSelectObjsDlg()
{
    if (view_)
        view_->SetSelected({});
    if (choice_.ended)
        choice_.ended();
}

void CSelectObjsDlg::MakeControls()
{
    list_ = Make<QListWidget>("entries");
    list_->setSelectionMode(QAbstractItemView::ExtendedSelection);
    qv::HintWhileEmpty(
        *list_, u"Wskaż obiekty na mapie albo dodaj filtr. Bez tego zostaną wybrane wszystkie z dostępnych grup."_s);
    connect(list_, &QListWidget::itemSelectionChanged, this, &CSelectObjsDlg::UpdateButtons);
    const auto button = [this](const char* name, const QString& text, auto clicked) {
        auto* made = Make<QPushButton>(name, text);
        made->setAutoDefault(false);
        connect(made, &QPushButton::clicked, this, clicked);
        return made;
    };
    change_ = button("change", u"Z&mień"_s, &CSelectObjsDlg::ChangeFilters);
    copy_ = button("copy", u"Ko&piuj"_s, &CSelectObjsDlg::CopyFilter);
    remove_ = button("remove", u"U&suń"_s, &CSelectObjsDlg::RemoveEntries);
    pick_ = button("pick", u"&Wskaż>"_s, [this] { PickObjects(true); });
    unpick_ = button("unpick", u"&Usuń wsk.>"_s, [this] { PickObjects(false); });
    codes_ = button("codes", u"&Kody..."_s, &CSelectObjsDlg::ChooseCodes);
    group_ = Make<QComboBox>("group");
    filter_ = button("filter", u"&Filtr..."_s, &CSelectObjsDlg::AddFilter);

    const auto box = [this](const char* name, const QString& text) {
        auto* made = Make<QCheckBox>(name, text);
        connect(made, &QCheckBox::clicked, this, [this] {
            SetModified();
            ShowCriteria();
        });
        return made;
    };
    visibleOnly_ = box("visibleOnly", u"Tylko z wido&cznych warstw"_s);
    inRegion_ = box("inRegion", u"Filtruj geome&trycznie"_s);
    drawRegion_ = button("drawRegion", u"Z o&bszaru>"_s, &CSelectObjsDlg::PickRegion);
    changedOnly_ = box("changedOnly", u"Tylko nowe lub zmodyfikowane w PLANORIS &Orvex"_s);
    changedOnly_->setToolTip(u"Bez tego, co przekazano już do ODGiK: to wybierz według dnia"_s);
    since_ = box("since", u"Tylko zmodyfikowane od d&nia"_s);
    sinceDate_ = Make<CQvDateTimeCtrl>("sinceDate", CQvDateTimeCtrl::DateAndTime);
    connect(sinceDate_, &CQvDateTimeCtrl::dateTimeChanged, this, [this] { SetModified(); });
}

void CSelectObjsDlg::LayOut()
{
    qv::Form form(this);
    AddConfigurations(form, u"Szybkie ustawienia:"_s);
    qv::Form chosen = form.Group(u"Wybrane obiekty"_s);
    chosen.Row(list_);
    chosen.Row(change_, copy_, remove_);
    qv::Form onMap = form.Group(u"Graficznie"_s);
    onMap.Row(pick_, unpick_, codes_);
    qv::Form byFilter = form.Group(u"Wg filtrów"_s);
    byFilter.Row(u"&Grupa:"_s, group_, filter_);
    byFilter.Row(visibleOnly_);
    byFilter.Row(inRegion_, drawRegion_);
    byFilter.Row(changedOnly_);
    byFilter.Row(since_, sinceDate_);
    form.Buttons({MakeOk(), MakeCancel()});
}

void CSelectObjsDlg::FillGroups()
{
    // The table of all groups, the categories, then every group alone.
    const TABLESTC* all = offer_.tables.size() > 1 ? offer_.tables.front() : nullptr;
    if (all)
        groups_.push_back({.table = all});
    for (const CATEGORYSTC* category : offer_.categories)
        groups_.push_back({.category = category, .table = all});
    for (const TABLESTC* table : offer_.tables)
        if (table != all)
            groups_.push_back({.table = table});
    const QString last = qApp->property(lastGroup).toString();
    for (const QUERYSTC& group : groups_) {
        group_->addItem(GroupText(group));
        if (GroupName(group) == last)
            group_->setCurrentIndex(group_->count() - 1);
    }
    filter_->setEnabled(!groups_.empty());
}

void CSelectObjsDlg::ShowCriteria()
{
    inRegion_->setEnabled(!region_.empty());
    sinceDate_->setEnabled(since_->isChecked());
}

std::vector<std::size_t> CSelectObjsDlg::SelectedRows() const
{
    std::vector<std::size_t> rows;
    for (int row = 0; row < list_->count(); ++row)
        if (list_->item(row)->isSelected())
            rows.push_back(std::size_t(row));
    return rows;
}

void CSelectObjsDlg::EntriesChanged(const std::vector<std::size_t>& selected)
{
    list_->clear();
    for (const Entry& entry : entries_)
        list_->addItem(entry.isPicked ? u"%1 - Wskazano: %2"_s.arg(GroupText(entry.query)).arg(entry.picked.size())
                                      : u"%1 - Filtr: %2"_s.arg(GroupText(entry.query),
                                                                ToQt(QueryGetFilterText(entry.query, true))));
    if (!selected.empty() && selected.back() < entries_.size())
        list_->setCurrentRow(int(selected.back()));
    for (const std::size_t row : selected)
        if (row < entries_.size())
            list_->item(int(row))->setSelected(true);
    UpdateButtons();
    SetModified();
}

void CSelectObjsDlg::UpdateButtons()
{
    const std::vector<std::size_t> rows = SelectedRows();
    const bool areFilters = std::ranges::none_of(rows, [this](std::size_t row) { return entries_[row].isPicked; });
    remove_->setEnabled(!rows.empty());
    change_->setEnabled(!rows.empty() && areFilters);
    copy_->setEnabled(rows.size() == 1 && areFilters);
}

void CSelectObjsDlg::AddFilter()
{
    QUERYSTC query = groups_[std::size_t(group_->currentIndex())];
    if (CFilterDlg(document_.Database(), offer_.codes, {&query}, this).exec() != Accepted)
        return;
    entries_.push_back({std::move(query)});
    EntriesChanged({entries_.size() - 1});
}

void CSelectObjsDlg::ChangeFilters()
{
    const std::vector<std::size_t> rows = SelectedRows();
    std::vector<QUERYSTC*> queries;
    for (const std::size_t row : rows)
        queries.push_back(&entries_[row].query);
    // What the dialog shows are the conditions of the filter with the focus.
    if (const auto current = std::ranges::find(rows, std::size_t(list_->currentRow())); current != rows.end())
        std::swap(queries.front(), queries[std::size_t(current - rows.begin())]);
    if (CFilterDlg(document_.Database(), offer_.codes, std::move(queries), this).exec() == Accepted)
        EntriesChanged(rows);
}

void CSelectObjsDlg::CopyFilter()
{
    const QUERYSTC copied = entries_[SelectedRows().front()].query;
    const auto exists = [this](const std::string& text) {
        return std::ranges::any_of(
            entries_, [&](const Entry& entry) { return !entry.isPicked && QueryGetSelectText(entry.query) == text; });
    };
    std::vector<QUERYSTC> candidates;
    QStringList names;
    for (std::size_t i = 1; i < offer_.tables.size(); ++i) {
        QUERYSTC candidate = copied;
        candidate.category = nullptr;
        candidate.table = offer_.tables[i];
        const std::string text = QueryGetSelectText(candidate);
        // Reading it again finds the fields of the other group, if it has them.
        qv::Result<QUERYSTC> query = ExecuteSelect(document_.Register(), text);
        if (query.IsError() || exists(text))
            continue;
        names += GroupName(query.value);
        candidates.push_back(std::move(query.value));
    }
    if (candidates.empty())
        return;
    CSelectObjsFilterCopyDlg dialog(names, this);
    if (dialog.exec() != Accepted)
        return;
    std::vector<std::size_t> added;
    for (const int row : dialog.GetTicked()) {
        added.push_back(entries_.size());
        entries_.push_back({std::move(candidates[std::size_t(row)])});
    }
    EntriesChanged(added);
}

void CSelectObjsDlg::RemoveEntries()
{
    const std::vector<std::size_t> rows = SelectedRows();
    for (auto row = rows.rbegin(); row != rows.rend(); ++row)
        entries_.erase(entries_.begin() + std::ptrdiff_t(*row));
    ShowPicked();
    EntriesChanged(entries_.empty() ? std::vector<std::size_t>()
                                    : std::vector{std::min(rows.front(), entries_.size() - 1)});
}

void CSelectObjsDlg::ChooseCodes()
{
    const auto choose = [this](const std::vector<int>& allowed, QWidget* parent) {
        CGSelectCode catalogue(document_.Register(), {.codes = allowed}, parent);
        return catalogue.exec() == Accepted ? catalogue.GetSelectedCode() : nullptr;
    };
    CSelectObjsCodesDlg dialog(document_.Register(), offer_.codes, pickCodes_, choose, this);
    if (dialog.exec() != Accepted)
        return;
    pickCodes_ = dialog.GetCodes();
    SetModified();
}

SelectionCriteria CSelectObjsDlg::Criteria() const
{
    SelectionCriteria criteria;
    criteria.visibleCodesOnly = visibleOnly_->isChecked();
    criteria.changedOnly = changedOnly_->isChecked();
    if (since_->isChecked())
        criteria.modifiedSince = sinceDate_->GetDateTime().ToText();
    if (inRegion_->isChecked() && !region_.empty())
        criteria.region = region_;
    return criteria;
}

std::vector<OBJHANDLE> CSelectObjsDlg::Find() const
{
    const SelectionCriteria criteria = Criteria();
    std::vector<OBJHANDLE> objects;
    qv::RunBeside([&] {
        qv::ObjectSet known;
        const auto add = [&](const std::vector<OBJHANDLE>& found) {
            for (const OBJHANDLE object : found)
                if (document_.Database().GetLiveObject(object) && known.Insert(object))
                    objects.push_back(object);
        };
        const auto run = [&](const QUERYSTC& query) {
            add(RunOfferedQuery(document_.Database(), query, offer_, criteria));
        };
        for (const Entry& entry : entries_)
            entry.isPicked ? add(entry.picked) : run(entry.query);
        if (entries_.empty() && !offer_.tables.empty())
            run({.table = offer_.tables.front()}); // holds all the others
    });
    return objects;
}

bool CSelectObjsDlg::MayTakeAll()
{
    return QvMessageBox(u"Nie wybrano żadnych obiektów.\nCzy wybrać wszystkie obiekty wg filtrów z dostępnych grup?"_s,
                        {.icon = QvIcon::Question, .buttons = {QvButton::Ok, QvButton::Cancel}, .parent = this}) !=
           QvButton::Cancel;
}

void CSelectObjsDlg::accept()
{
    if (entries_.empty() && !MayTakeAll())
        return;
    CGCfgDialog::accept();
    if (result() != Accepted)
        return;
    const CQvWaitCursor wait;
    choice_.chosen(std::exchange(found_, {}));
}

CQvError CSelectObjsDlg::Apply()
{
    const CQvWaitCursor wait;
    if (group_->currentIndex() >= 0)
        qApp->setProperty(lastGroup, GroupName(groups_[std::size_t(group_->currentIndex())]));
    found_ = Find();
    const qv::Reasons locked = DropLocked();
    const std::string lockedText = "Wybrane obiekty, których nie można zmienić:"_pl + qv::ReasonLines(locked);
    if (found_.empty())
        return CQvError(locked.empty() ? "Żaden obiekt nie spełnia tych warunków."_pl : lockedText);
    if (!locked.empty())
        QvMessageBox(ToQt(lockedText), {.icon = QvIcon::Warning, .parent = this});
    return {};
}

// Removed objects go without a word: nobody sees them on the map.
qv::Reasons CSelectObjsDlg::DropLocked()
{
    qv::ReasonCounts locked;
    const CodeRights rights = choice_.limits.rights;
    if (!rights.IsEmpty())
        std::erase_if(found_, [&](OBJHANDLE handle) {
            const MapObject& object = *document_.Database().GetLiveObject(handle);
            const CQvError refusal = document_.Database().CheckObjectRights(object, rights);
            if (refusal.IsError() && object.active)
                locked.Add(refusal.GetMessage());
            return refusal.IsError();
        });
    return locked.List();
}

void SelectObjectsModeless(CTesseraDoc& document, CTesseraView& view, ObjectChoice choice)
{
    // Not of the tool window that is active by chance: whoever closes that would close this one, too.
    QWidget* modal = QApplication::activeModalWidget();
    auto* dialog = new CSelectObjsDlg(document, view, std::move(choice), modal ? modal : view.window());
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    qv::PlaceBesideCentre(*dialog);
    dialog->show();
}

void SelectObjectsFor(QWidget& window, qv::Workplace& place, ObjectChoice choice)
{
    const QPointer<QWidget> hidden(&window);
    choice.chosen = [hidden, chosen = std::move(choice.chosen)](const std::vector<OBJHANDLE>& objects) {
        if (hidden)
            chosen(objects);
    };
    choice.ended = [hidden] {
        if (hidden)
            hidden->show();
    };
    window.hide();
    SelectObjectsModeless(place.Document(), place.View(), std::move(choice));
}

void SelectObjectsFor(qv::Workplace& place, RunningToken running, ObjectChoice choice)
{
    choice.ended = [running = std::move(running), ended = std::move(choice.ended)]() mutable {
        running.reset();
        if (ended)
            ended();
    };
    SelectObjectsModeless(place.Document(), place.View(), std::move(choice));
}
