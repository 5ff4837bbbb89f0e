/*
 * Shows the relations of the edited object as rows of one table and changes them through
 * relations_. Refresh builds the rows from the copy, then SelectionChanged sets the buttons, the
 * relation box and the counter to fit what is selected. A row holds just a kind and an index into
 * the lists of the copy, so it is good only until those lists change and Refresh has to follow.
 * The commands read the selection anew through GetChosen and hand its indices to relations_,
 * without touching the rows themselves. In an editable record the Add row stands for partners yet
 * to be chosen, and next_ is the relation they will get.
 */
#include "gui/editing/record/recordrelobjsdlg.h"

#include "core/attributes/nilreasons.h"
#include "core/attributes/objectdescformat.h"
#include "gui/editing/selection/selectobjsdlg.h"
#include "gui/map/highlight.h"
#include "gui/shell/services/recordmoredlg.h"
#include "qvcommon/files/qvinifilesection.h"
#include "qvcommon/files/settings.h"
#include "qvcontrols/controls/menubutton.h"

#include <QComboBox>
#include <QGridLayout>
#include <QHeaderView>
#include <QLabel>
#include <QPushButton>

#include <algorithm>
#include <limits>

using namespace Qt::StringLiterals;

namespace {

constexpr std::string_view lastRelationKey = "NewRelName";

CQvIniFileSection RecordSettings()
{
    return {"Relacje", qv::UserSettingsFolder() / "Dialog obiektu.ini"};
}

// The relation that the user gave last is proposed in every record, also after a restart.
std::string& LastRelation()
{
    // Read from the settings once, at the first call. Later calls return the same string, which
    // KeepLastRelation overwrites in place. A file that fails to load or lacks the key gives an
    // empty name.
    static std::string name = [] {
        CQvIniFileSection settings = RecordSettings();
        if (settings.Load().IsError())
            return std::string();
        const int line = settings.FindLine(lastRelationKey);
        return line < 0 ? std::string() : settings.GetValue(line);
    }();
    return name;
}

void KeepLastRelation(const std::string& name)
{
    if (LastRelation() == name)
        return;
    LastRelation() = name;
    CQvIniFileSection settings = RecordSettings();
    settings.AddLine(lastRelationKey, name);
    (void)settings.Insert(); // a convenience: the user would not know what to do about it
}

} // namespace

CRecordRelObjsDlg::CRecordRelObjsDlg(qv::RecordFrame& record, QWidget* parent)
    : RecordPage(record, parent), relations_(record.Edit())
{
    // LayOut and the connections use the controls, so these are made first.
    MakeControls();
    LayOut();
    connect(list_, &CQvListCtrlEx::selectedRowsChanged, this, &CRecordRelObjsDlg::SelectionChanged);
    // With the Add row among the selected ones this opens the choice of partners. Otherwise
    // ShowMore decides, and it does nothing unless exactly one partner is selected.
    connect(list_, &CQvListCtrlEx::cellActivated, this, [this] {
        if (GetChosen().adds)
            ChoosePartners();
        else
            ShowMore();
    });
    // Qt sends activated only for a choice made by the user, so FillRelations can clear and refill
    // the box without setting off ChangeRelation.
    connect(relation_, &QComboBox::activated, this, &CRecordRelObjsDlg::ChangeRelation);
    connect(show_, &QPushButton::clicked, this, [this] { ShowOnMap(false); });
    connect(zoom_, &QPushButton::clicked, this, [this] { ShowOnMap(true); });
    connect(add_, &QPushButton::clicked, this, &CRecordRelObjsDlg::ChoosePartners);
    connect(remove_, &QPushButton::clicked, this, &CRecordRelObjsDlg::Remove);
    connect(more_, &QPushButton::clicked, this, &CRecordRelObjsDlg::ShowMore);
    connect(reasons_, &CQvMenuButton::commandChosen, this,
            [this](int reason) { SetReason(static_cast<NILREASON>(reason)); });
}

void CRecordRelObjsDlg::MakeControls()
{
    list_ = new qv::TableList<Row>(
        {{{.title = u"Kod"_s, .width = 90}, [this](const Row& row) { return CodeCell(row); }},
         {{.title = u"Nazwa"_s, .width = 90}, [this](const Row& row) { return NameCell(row); }},
         {{.title = u"Relacja"_s, .width = 200}, [this](const Row& row) { return RelationCell(row); }}},
        this);
    list_->setObjectName(u"relations"_s);
    list_->horizontalHeader()->setStretchLastSection(true);
    relation_ = new QComboBox(this);
    relation_->setObjectName(u"relation"_s);
    relationLabel_ = new QLabel(u"&Relacja:"_s, this);
    relationLabel_->setBuddy(relation_);
    count_ = new QLabel(this);
    show_ = MakeButton("show", u"&Pokaż>"_s);
    zoom_ = MakeButton("zoom", u"&Zoom>"_s);
    add_ = MakeButton("add", u"&Dodaj..."_s);
    remove_ = MakeButton("remove", u"&Usuń"_s);
    reasons_ = new CQvMenuButton(CQvMenuButton::DropDown, this);
    reasons_->setObjectName(u"nilReasons"_s);
    reasons_->setText(u"&Voidable..."_s);
    reasons_->setToolTip(u"Powód, dla którego nie podano relacji"_s);
    // The number of the reason serves as the command's number; the connection in the constructor
    // casts it back to NILREASON.
    for (const NILREASON reason : ChoosableNilReasons)
        reasons_->AddCommand(static_cast<int>(reason), ToQt(NilReasonLabel(reason, true)));
    more_ = MakeButton("more", u"&Więcej..."_s);
}

void CRecordRelObjsDlg::LayOut()
{
    auto* grid = new QGridLayout(this);
    const std::initializer_list<QWidget*> buttons = {show_, zoom_, add_, remove_, reasons_, more_};
    int line = 0;
    for (QWidget* button : buttons) {
        button->setSizePolicy(QSizePolicy::Minimum, QSizePolicy::Fixed);
        grid->addWidget(button, line++, 1);
    }
    // Six buttons leave line at 6. The empty row 6 takes the spare height and keeps the buttons at
    // the top, the table spans rows 0 to 6, the relation box goes to row 7 and the counter to row
    // 8.
    grid->setRowStretch(line, 1);
    grid->addWidget(list_, 0, 0, line + 1, 1);
    grid->setColumnStretch(0, 1);
    auto* below = new QHBoxLayout;
    below->addWidget(relationLabel_);
    below->addWidget(relation_, 1);
    grid->addLayout(below, line + 1, 0);
    grid->addWidget(count_, line + 2, 0);
}

// --- Rows

const RELATIONSTC* CRecordRelObjsDlg::RelationOf(const Row& row) const
{
    // The result is null for the Add row when the object is offered no relation. Reasons without a
    // relation get no row in Refresh, which is why RelationCell can dereference theirs.
    const PartsView parts = Object().Parts();
    switch (row.kind) {
    case Row::Kind::Partner:
        return parts.relations[row.index].relation;
    case Row::Kind::Reason:
        return parts.nilReasons[row.index].relation;
    default:
        return next_;
    }
}

const MapObject* CRecordRelObjsDlg::PartnerOf(const Row& row) const
{
    // Null for rows of the other kinds. The cells also allow for a partner with no live object: it
    // gets a star for its code and an empty name.
    return row.kind == Row::Kind::Partner ? Database().GetLiveObject(Object().Parts().relations[row.index].other)
                                          : nullptr;
}

bool CRecordRelObjsDlg::MayChange(const Row& row) const
{
    // Both callers deal with the Add row before they ask. A reason has no other object, so its
    // relation is tested with an empty handle.
    const RELATIONSTC* relation = RelationOf(row);
    return IsEditable() && relation &&
           relations_.Applies(*relation, row.kind == Row::Kind::Partner ? Object().Parts().relations[row.index].other
                                                                        : OBJHANDLE());
}

ListCell CRecordRelObjsDlg::CodeCell(const Row& row) const
{
    if (row.kind == Row::Kind::Add)
        return {"   >"};
    if (row.kind == Row::Kind::Reason)
        return {NilReasonKeyword(Object().Parts().nilReasons[row.index].reason)};
    const MapObject* partner = PartnerOf(row);
    return partner ? ListCell{partner->code->name, icons_.Get(*partner)} : ListCell{"*"};
}

ListCell CRecordRelObjsDlg::NameCell(const Row& row) const
{
    if (row.kind == Row::Kind::Reason)
        return {NilReasonLabel(Object().Parts().nilReasons[row.index].reason, true)};
    const MapObject* partner = PartnerOf(row);
    return {partner ? FormatObjectName(Database(), *partner) : std::string()};
}

ListCell CRecordRelObjsDlg::RelationCell(const Row& row) const
{
    switch (row.kind) {
    case Row::Kind::Partner:
        return {relations_.LabelOf(Object().Parts().relations[row.index])};
    case Row::Kind::Reason:
        return {relations_.LabelOf(*Object().Parts().nilReasons[row.index].relation)};
    default:
        return {}; // the list below says what comes next
    }
}

void CRecordRelObjsDlg::Refresh(qv::EditedParts parts)
{
    if (!parts.HasAny(qv::EditedPart::Object | qv::EditedPart::Relations))
        return;
    // For another object, the proposal is the relation that the user gave last if it is among the
    // offered ones, else the first offered, else none. A mere change of relations leaves next_
    // alone, so that adding can go on with the same relation.
    if (parts.Has(qv::EditedPart::Object)) {
        const std::vector<const RELATIONSTC*> all = relations_.Offered();
        const auto last = std::ranges::find(all, LastRelation(), &RELATIONSTC::name);
        next_ = last != all.end() ? *last : all.empty() ? nullptr : all.front();
    }
    // Whoever adds partners goes on adding.
    const std::vector<int> selected = list_->GetSelected();
    // Asked before SetRows, as the selected numbers belong to the old rows.
    const bool adds = !parts.Has(qv::EditedPart::Object) && selected.size() == 1 &&
                      list_->Rows()[static_cast<std::size_t>(selected.front())].kind == Row::Kind::Add;
    // The largest int is cut down to the last row below. With three partners the Add row is built
    // as row 3; after a fourth one there are five rows, and row 4 is selected. Without adding, the
    // row number is kept as far as possible: a focus on row 4 with four rows left goes to row 3.
    const int focused = adds ? std::numeric_limits<int>::max() : std::max(list_->GetFocusedRow(), 0);
    const PartsView lists = Object().Parts();
    std::vector<Row> rows;
    // Unknown relations get no row, so a row's number can differ from its index. If relation 1 of
    // 0 to 2 is unknown, rows 0 and 1 hold the indices 0 and 2.
    for (std::size_t i = 0; i < lists.relations.size(); ++i)
        if (!lists.relations[i].relation->isUnknown)
            rows.push_back({Row::Kind::Partner, i});
    for (std::size_t i = 0; i < lists.nilReasons.size(); ++i)
        if (lists.nilReasons[i].relation && !lists.nilReasons[i].relation->isUnknown)
            rows.push_back({Row::Kind::Reason, i});
    if (IsEditable())
        rows.push_back({Row::Kind::Add});
    list_->SetRows(std::move(rows));
    for (QWidget* control : std::initializer_list<QWidget*>{relationLabel_, relation_})
        control->setVisible(IsEditable());
    if (list_->GetRowCount() > 0)
        list_->SelectRow(std::min(focused, list_->GetRowCount() - 1));
    // Called outright, because the same row number may now stand for something else, and an empty
    // table has no row to select.
    SelectionChanged();
}

// --- What is selected

CRecordRelObjsDlg::Chosen CRecordRelObjsDlg::GetChosen() const
{
    // mayChange starts true and is cleared by one row that may not be changed; mayRemove starts
    // false and is set by one row that may be removed. The Add row affects neither and is not
    // among the indices.
    Chosen chosen;
    for (const int selected : list_->GetSelected()) {
        const Row& row = list_->Rows()[static_cast<std::size_t>(selected)];
        if (row.kind == Row::Kind::Add) {
            chosen.adds = true;
            continue;
        }
        const bool mayChange = MayChange(row);
        chosen.mayChange &= mayChange;
        chosen.mayRemove |=
            row.kind == Row::Kind::Partner ? relations_.MayRemove(Object().Parts().relations[row.index]) : mayChange;
        (row.kind == Row::Kind::Partner ? chosen.partners : chosen.reasons).push_back(row.index);
    }
    return chosen;
}

void CRecordRelObjsDlg::SelectionChanged()
{
    const Chosen chosen = GetChosen();
    const std::size_t count = chosen.partners.size() + chosen.reasons.size();
    const bool isOnePartner = count == 1 && chosen.partners.size() == 1 && !chosen.adds;
    const bool addsOnly = chosen.adds && count == 0;
    show_->setEnabled(!chosen.partners.empty());
    zoom_->setEnabled(!chosen.partners.empty());
    more_->setEnabled(isOnePartner);
    // For partners, mayRemove comes from relations_ without a test of IsEditable, so that is
    // tested here.
    remove_->setEnabled(IsEditable() && chosen.mayRemove);
    add_->setEnabled(addsOnly && next_);
    // The menu has two uses: on the Add row alone it gives a reason for next_, on reason rows it
    // replaces the reason. A partner in the selection turns it off.
    reasons_->setEnabled(addsOnly ? next_ && relations_.TakesReason(*next_)
                                  : IsEditable() && chosen.partners.empty() && count > 0 && chosen.mayChange);
    FillRelations();

    // IsEditable() counts as 1 or 0 and takes the Add row off the total. Five rows in an editable
    // record, with the second on the screen selected, give "2 z 4."
    const auto total = static_cast<int>(list_->Rows().size()) - IsEditable();
    count_->setText(count == 1 && !chosen.adds
                        ? u"%1 z %2."_s.arg(list_->GetViewPos(list_->GetSelected().front()) + 1).arg(total)
                        : u"%1."_s.arg(total));
    CRecordMoreDlg::Follow(isOnePartner ? Object().Parts().relations[chosen.partners.front()].other : OBJHANDLE());
}

// What all selected rows may be.
void CRecordRelObjsDlg::FillRelations()
{
    // Starts with all that is offered and strikes out what some selected row cannot take. The Add
    // row strikes out nothing, while one row that may not be changed empties the list.
    offered_ = IsEditable() ? relations_.Offered() : std::vector<const RELATIONSTC*>();
    const RELATIONSTC* present = nullptr;
    bool isFirst = true;
    for (const int selected : list_->GetSelected()) {
        const Row& row = list_->Rows()[static_cast<std::size_t>(selected)];
        if (row.kind != Row::Kind::Add && !MayChange(row))
            offered_.clear();
        std::erase_if(offered_, [&](const RELATIONSTC* relation) {
            return row.kind == Row::Kind::Reason ? !relations_.TakesReason(*relation)
                   : row.kind == Row::Kind::Partner
                       ? !relations_.Applies(*relation, Object().Parts().relations[row.index].other)
                       : false;
        });
        const RELATIONSTC* own = RelationOf(row);
        // Stays set only while the rows agree. For relations A, B, B it goes from A to null and
        // remains null, so that no entry is found below and the box shows index -1.
        present = isFirst || present == own ? own : nullptr;
        isFirst = false;
    }
    relation_->clear();
    for (const RELATIONSTC* relation : offered_)
        relation_->addItem(ToQt(relation->name));
    const auto found = std::ranges::find(offered_, present);
    relation_->setCurrentIndex(found == offered_.end() ? -1 : static_cast<int>(found - offered_.begin()));
    // isFirst is still true when nothing is selected.
    const bool isUsable = !offered_.empty() && !isFirst;
    relation_->setEnabled(isUsable);
    relationLabel_->setEnabled(isUsable);
}

// --- Commands

void CRecordRelObjsDlg::ChangeRelation(int item)
{
    // The item is an index into offered_, which FillRelations put into the box in the same order.
    // The reference is to the relation itself and not to its slot, so it outlives a refill of
    // offered_.
    const RELATIONSTC& relation = *offered_[static_cast<std::size_t>(item)];
    const Chosen chosen = GetChosen();
    if (chosen.adds) {
        next_ = &relation;
        KeepLastRelation(relation.name);
    }
    // Retie changes the copy, and Refresh follows from that. With only the Add row selected the
    // copy stays as it is, so the buttons that depend on next_ are updated here.
    if (!chosen.partners.empty() || !chosen.reasons.empty())
        relations_.Retie(chosen.partners, chosen.reasons, relation);
    else
        SelectionChanged();
}

void CRecordRelObjsDlg::ChoosePartners()
{
    // Activating the Add row leads here without regard to whether the add button is enabled.
    if (!next_)
        return;
    const std::vector<int> codes = relations_.PartnerCodes(*next_);
    if (codes.empty())
        return;
    ObjectChoice choice;
    choice.limits.codes = codes;
    choice.title = ToQt(relations_.LabelOf(*next_));
    // The choice is modeless and may outlive the page; QPointer is null once the page is
    // destroyed.
    choice.chosen = [self = QPointer(this)](const std::vector<OBJHANDLE>& objects) {
        if (self)
            self->AddPartners(objects);
    };
    // Keeps the window hidden after this method has returned. The lambda shares ownership, and
    // ended shows the window again by emptying the optional.
    const auto hidden = std::make_shared<std::optional<qv::Suspended>>(std::in_place, *window());
    choice.ended = [hidden] { hidden->reset(); };
    SelectObjectsModeless(Place().Document(), Place().View(), std::move(choice));
}

void CRecordRelObjsDlg::AddPartners(const std::vector<OBJHANDLE>& objects)
{
    // Comes some time after ChoosePartners, when the edit may already be closed. The relation is
    // next_ as it stands now.
    if (Edit().IsOpen() && next_)
        relations_.Add(*next_, objects);
}

void CRecordRelObjsDlg::Remove()
{
    // Both lists of indices describe the copy as it is at this moment, so they go over in one
    // call.
    const Chosen chosen = GetChosen();
    relations_.Remove(chosen.partners, chosen.reasons);
}

void CRecordRelObjsDlg::SetReason(NILREASON reason)
{
    const Chosen chosen = GetChosen();
    // Selected reasons come first: with the Add row selected beside them, only they are changed.
    if (!chosen.reasons.empty())
        relations_.ChangeReason(chosen.reasons, reason);
    else if (chosen.adds && next_ && relations_.TakesReason(*next_))
        relations_.SetReason(*next_, reason);
}

void CRecordRelObjsDlg::ShowMore()
{
    const Chosen chosen = GetChosen();
    if (chosen.partners.size() == 1)
        CRecordMoreDlg::Show(Place().Document(), Object().Parts().relations[chosen.partners.front()].other, window());
}

qv::MapSteps CRecordRelObjsDlg::ShowOnMap(bool zooms)
{
    // Handles are taken rather than indices, so the highlight does not depend on later changes to
    // the rows.
    std::vector<OBJHANDLE> partners;
    for (const std::size_t index : GetChosen().partners)
        partners.push_back(Object().Parts().relations[index].other);
    // Lives in the coroutine and so lasts through co_await: the window stays hidden until the look
    // on the map has ended.
    const qv::Suspended hidden(*window());
    const auto shown = std::make_shared<qv::Highlight>(Place().View(), Database(), partners,
                                                       Place().Document().GetSettings().markColour);
    shown->BringIntoView(zooms);
    co_await Map().Look(shown);
}

void CRecordRelObjsDlg::ShowFault(const qv::EditFinding& finding)
{
    // The position is matched with the index in the row, not with the row's number: with relation
    // 1 unknown, position 2 is found in row 1. GetViewPos then turns that row into its place on
    // the screen. If none matches, the list still gets the focus.
    const std::vector<Row>& rows = list_->Rows(); // unknown relations have none
    const auto faulty = std::ranges::find_if(
        rows, [&](const Row& row) { return row.kind == Row::Kind::Partner && row.index == finding.position; });
    if (faulty != rows.end())
        list_->SelectRow(list_->GetViewPos(static_cast<int>(faulty - rows.begin())));
    list_->setFocus();
}
