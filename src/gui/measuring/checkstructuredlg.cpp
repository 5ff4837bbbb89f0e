/*
 * Asks which areas to check, runs the structure check on them and draws the doubtful edges on the
 * mark layer. The areas are either objects chosen in another dialog, kept in a list of handles, or
 * those of the groups selected in the list. Apply collects them through AreasToCheck and returns
 * an error message while there is nothing to check.
 */
#include "gui/measuring/checkstructuredlg.h"

#include "core/checks/structurecheck.h"
#include "gui/editing/selection/selectobjsdlg.h"
#include "gui/shell/documentdrawing.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/kit/busy.h"

#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;

CGCheckStructure::CGCheckStructure(qv::Workplace& place)
    : MapDialog(place, WindowNumber::CheckStructure, "checkStructure", u"Kontrola struktur"_s, &place.Frame()),
      chosenOnly_(Make<QRadioButton>("chosen", u"&Obiekty"_s)), count_(new QLabel(u"Wybrano 0 obiektów."_s))
{
    auto* choose = Make<QPushButton>("choose", u"&Wybierz..."_s);
    byGroup_ = Make<QRadioButton>("byGroup", u"&Grupy"_s);
    groupList_ = Make<QListWidget>("groups");
    groupList_->setSelectionMode(QAbstractItemView::ExtendedSelection);
    // The list and groups_ are filled in step, so row 2 of the list is groups_[2]. AreasToCheck
    // relies on it, so the list must not be sorted or filtered on its own.
    for (const auto& table : place.Document().Register().GetTables())
        if (!table->codes.empty() && table->codeTypes.HasAny(CodeType::Area)) {
            groups_.push_back(table.get());
            groupList_->addItem(ToQt(table->name));
        }

    qv::Form form(this);
    form.Row(chosenOnly_);
    form.Row(count_, choose);
    form.Row(byGroup_);
    form.Row(groupList_);
    form.Buttons({MakeOk(), MakeCancel()});

    const auto follow = [this, choose] {
        count_->setEnabled(chosenOnly_->isChecked());
        choose->setEnabled(chosenOnly_->isChecked());
        groupList_->setEnabled(byGroup_->isChecked());
    };
    connect(chosenOnly_, &QRadioButton::toggled, this, follow);
    connect(choose, &QPushButton::clicked, this, &CGCheckStructure::Choose);
    connect(groupList_, &QListWidget::itemDoubleClicked, this, &CGCheckStructure::accept);
    // Comes after the connections, because the signal it sends runs follow for the first time and
    // so disables the list of groups.
    chosenOnly_->setChecked(true);
}

void CGCheckStructure::Choose()
{
    ObjectChoice choice{.limits = {.kind = OBJSEL::Areas}};
    // A new choice replaces the former one. It is kept when the user turns to the groups and back.
    choice.chosen = [this](const std::vector<OBJHANDLE>& objects) {
        chosen_ = objects;
        count_->setText(u"Wybrano %1 obiektów."_s.arg(chosen_.size()));
    };
    SelectObjectsFor(*this, Place(), std::move(choice));
}

std::vector<OBJHANDLE> CGCheckStructure::AreasToCheck() const
{
    if (chosenOnly_->isChecked())
        return chosen_;
    std::vector<OBJHANDLE> areas;
    // A group may also hold codes of lines or points, so each code is tested again here. A
    // selected group can therefore give no areas at all.
    for (const QModelIndex& row : groupList_->selectionModel()->selectedRows())
        for (const CODESTC* code : groups_[std::size_t(row.row())]->codes)
            if (code->type == CodeType::Area) {
                const std::span<const OBJHANDLE> ofCode = Database().GetObjectsOfCode(*code);
                areas.insert(areas.end(), ofCode.begin(), ofCode.end());
            }
    return areas;
}

CQvError CGCheckStructure::Apply()
{
    const std::vector<OBJHANDLE> areas = AreasToCheck();
    // Three cases end here: no objects chosen, groups selected that hold no areas, and no group
    // selected.
    if (areas.empty())
        return CQvError(chosenOnly_->isChecked() ? "Wybierz obiekty powierzchniowe do kontroli."_pl
                        : groupList_->selectionModel()->hasSelection()
                            ? "W zaznaczonych grupach nie ma obiektów powierzchniowych."_pl
                            : "Zaznacz na liście grupy, których obiekty powierzchniowe mają być sprawdzone."_pl);
    const DocumentSettings& settings = Document().GetSettings();
    constexpr double width = -3; // pixels
    std::vector<JobDrawing::Element> marks;
    for (qv::DoubtfulEdge& edge : qv::Beside([&] { return qv::CheckStructure(Database(), areas); })) {
        // An edge that belongs to one area gets the main mark colour, the others get the auxiliary
        // one.
        const qv::Colour colour = edge.areas == 1 ? settings.markColour : settings.auxiliaryMarkColour;
        marks.emplace_back(CPrimPolyline{{colour}, std::move(edge.line), CPrimPolyline::Kind::Straight, width});
    }
    qv::AddToDrawing(Document(), qv::MarkLayer, std::move(marks));
    return {};
}
