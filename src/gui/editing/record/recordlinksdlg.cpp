/*
 * Lists the objects connected with the one in the record and leads to them on the map or in a
 * second window. Refresh fills the list and selects its first row; SelectionChanged then sets the
 * buttons, the count and the object that CRecordMoreDlg follows. The context menu clicks the same
 * buttons, so both ways share one state.
 */
#include "gui/editing/record/recordlinksdlg.h"

#include "core/database/geometry.h"
#include "gui/map/highlight.h"
#include "gui/shell/services/objectlist.h"
#include "gui/shell/services/recordmoredlg.h"

#include <QGridLayout>
#include <QLabel>
#include <QMenu>
#include <QPushButton>

#include <algorithm>

using namespace Qt::StringLiterals;

CRecordLinksDlg::CRecordLinksDlg(qv::RecordFrame& record, QWidget* parent) : RecordPage(record, parent)
{
    list_ = new ObjectList(Database(), {.columns = ObjectList::Columns::Name, .icons = true}, this);
    list_->setObjectName(u"linked"_s);
    count_ = new QLabel(this);
    count_->setObjectName(u"count"_s);
    show_ = MakeButton("show", u"&Pokaż>"_s);
    zoom_ = MakeButton("zoom", u"&Zoom>"_s);
    more_ = MakeButton("more", u"&Więcej..."_s);
    auto* grid = new QGridLayout(this);
    // The list spans four rows beside three buttons; the stretch in the fourth keeps the buttons
    // at the top.
    grid->addWidget(list_, 0, 0, 4, 1);
    grid->addWidget(show_, 0, 1);
    grid->addWidget(zoom_, 1, 1);
    grid->addWidget(more_, 2, 1);
    grid->setRowStretch(3, 1);
    grid->setColumnStretch(0, 1);
    grid->addWidget(count_, 4, 0);

    // The list's own menu is off because ShowMenu builds one and appends the list's default
    // entries to it.
    list_->SetOwnMenu(false);
    list_->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(list_, &QWidget::customContextMenuRequested, this, &CRecordLinksDlg::ShowMenu);
    connect(list_, &ObjectList::selectedRowsChanged, this, &CRecordLinksDlg::SelectionChanged);
    connect(list_, &ObjectList::cellActivated, this, &CRecordLinksDlg::ShowMore);
    connect(show_, &QPushButton::clicked, this, [this] { ShowOnMap(false); });
    connect(zoom_, &QPushButton::clicked, this, [this] { ShowOnMap(true); });
    connect(more_, &QPushButton::clicked, this, &CRecordLinksDlg::ShowMore);
}

void CRecordLinksDlg::Refresh(qv::EditedParts parts)
{
    // Changes of values alone leave the list, and with it the user's selection, as it is.
    if (!parts.HasAny(qv::EditedPart::Object | qv::EditedPart::Vertices))
        return;
    list_->SetObjects(FindConnectedObjects(Database(), Object()));
    if (!list_->GetRows().empty())
        list_->SelectRow(0);
    // Called directly, too, so that an empty list, where no row is selected, still disables the
    // buttons and sets the count.
    SelectionChanged();
}

// Show and zoom take any number of objects, "more" exactly one. Positions count from 0 as the list
// is displayed, so position 1 of 5 rows reads "Obiekt 2 z 5.". With none or several selected,
// Follow gets an empty handle.
void CRecordLinksDlg::SelectionChanged()
{
    const std::vector<OBJHANDLE> selected = list_->GetSelectedObjects();
    const bool isOne = selected.size() == 1;
    show_->setEnabled(!selected.empty());
    zoom_->setEnabled(!selected.empty());
    more_->setEnabled(isOne);
    if (list_->GetRows().empty())
        count_->setText(u"Brak obiektów."_s);
    else if (isOne)
        count_->setText(
            u"Obiekt %1 z %2."_s.arg(list_->GetViewPos(list_->GetSelected().front()) + 1).arg(list_->GetRows().size()));
    else
        count_->clear();
    CRecordMoreDlg::Follow(isOne ? selected.front() : OBJHANDLE());
}

void CRecordLinksDlg::ShowMenu(const QPoint& position)
{
    QMenu menu;
    menu.addAction(u"&Pokaż>"_s, show_, &QPushButton::click)->setEnabled(show_->isEnabled());
    menu.addAction(u"&Więcej"_s, more_, &QPushButton::click)->setEnabled(more_->isEnabled());
    menu.addSeparator();
    list_->AppendDefaultPopupMenu(menu, position);
    // The position is relative to the viewport, not to the list with its headers and frame.
    menu.exec(list_->viewport()->mapToGlobal(position));
}

void CRecordLinksDlg::ShowMore()
{
    // Activating a cell gets here without the button, so the number of selected objects is tested
    // again.
    if (const std::vector<OBJHANDLE> selected = list_->GetSelectedObjects(); selected.size() == 1)
        CRecordMoreDlg::Show(Place().Document(), selected.front(), window());
}

qv::MapSteps CRecordLinksDlg::ShowOnMap(bool zooms)
{
    // Both locals live in the coroutine while the user looks at the map: the window stays away
    // until Look ends and comes back when `hidden` is destroyed. The highlight is shared with
    // Look.
    const qv::Suspended hidden(*window());
    const auto shown = std::make_shared<qv::Highlight>(Place().View(), Database(), list_->GetSelectedObjects(),
                                                       Place().Document().GetSettings().auxiliaryMarkColour);
    shown->BringIntoView(zooms);
    co_await Map().Look(shown);
}
