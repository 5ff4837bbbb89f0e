/*
 * Shows the attribute and relation differences held by a VersionMerge and writes the user's ticks
 * straight back into it. The lists keep no choices of their own: GetDisplayInfo asks the merge for
 * each cell, so a tick changes the merge first, then refreshes the list and emits choiceMade for
 * the owner. Rows on the screen and positions in the merge's vectors are different numbers, and
 * GetIndex or ClickedRows leads from the first to the second.
 */
#include "gui/editing/merge/mergelists.h"

#include "qvcommon/text/codepage.h"
#include "qvcontrols/kit/readable.h"

#include <QKeyEvent>
#include <QPalette>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// The values index the icon array in IconOf, so both must keep the same order.
enum class Sign
{
    Free,      // may be taken
    Taken,     // in place of the other version's
    OnlyOne,   // taken; the other version has none
    Forbidden, // the chosen code has no place for it
};

QIcon IconOf(Sign sign)
{
    static const QIcon icons[] = {QIcon(u":/icons/choice-free.svg"_s), QIcon(u":/icons/choice-taken.svg"_s),
                                  QIcon(u":/icons/choice-only.svg"_s), QIcon(u":/icons/choice-forbidden.svg"_s)};
    return icons[static_cast<int>(sign)];
}

void ShowForbidden(ListCell& cell, const QWidget& list)
{
    cell.italic = true;
    cell.colour = list.palette().color(QPalette::PlaceholderText);
}

} // namespace

std::vector<int> MergeList::ClickedRows(int row)
{
    // A row outside the selection becomes the selection itself. With rows 2 and 3 selected, a
    // click on 3 counts for both, while a click on 5 counts for 5 alone. The result holds data
    // rows, which callers use without GetIndex.
    if (!IsRowSelected(row))
        SelectRow(row);
    return GetSelected();
}

void MergeList::keyPressEvent(QKeyEvent* event)
{
    // Negative when no row has the focus; ColumnToTick must not be asked then, as it looks the row
    // up in the merge.
    const int row = GetFocusedRow();
    if (event->key() == Qt::Key_Space && event->modifiers() == Qt::NoModifier && row >= 0)
        OnChangeCheckState(row, ColumnToTick(row));
    else
        CQvListCtrlEx::keyPressEvent(event);
}

// --- Attributes

CMergeAttributeList::CMergeAttributeList(qv::VersionMerge& merge, QWidget* parent) : MergeList(merge, parent)
{
    InsertColumn({.title = u"Nazwa"_s, .width = 240});
    InsertColumn({.title = u"Wartość bieżąca"_s, .width = 220});
    InsertColumn({.title = u"Wartość z pliku aktualizacyjnego"_s, .width = 220});
    UpdateVirtualSize(static_cast<int>(merge.GetAttributes().size()));
}

ListCell CMergeAttributeList::GetDisplayInfo(int dataRow, int column)
{
    const auto index = static_cast<std::size_t>(dataRow);
    const qv::AttributeDifference& difference = merge_.GetAttributes()[index];
    ListCell cell;
    if (difference.IsStatus())
        cell.colour = palette().color(QPalette::Link);
    if (column == 0) {
        // The label stands only beside the first occurrence, so that a repeated group reads as one
        // block.
        cell.text = difference.occurrence == 0 ? difference.label : std::string();
        return cell;
    }
    const qv::Version version = column == 1 ? qv::Version::Current : qv::Version::Received;
    const qv::AttributeDifference::Side& side = difference.Of(version);
    cell.text = side.text;
    // A version without this attribute gets neither an icon nor the forbidden look.
    if (!side.isDefined)
        return cell;
    // Empty when the attribute can go into the result from neither version. If it is taken from
    // Current, column 2 shows Free, and column 1 shows Taken when Received could replace it or
    // OnlyOne when it could not.
    const auto taken = merge_.TakenFrom(index);
    if (!taken)
        ShowForbidden(cell, *this);
    // Further occurrences of a group follow the first one.
    if (difference.occurrence == 0)
        cell.icon = IconOf(!taken                                         ? Sign::Forbidden
                           : *taken != version                            ? Sign::Free
                           : merge_.CanTake(index, OtherVersion(version)) ? Sign::Taken
                                                                          : Sign::OnlyOne);
    return cell;
}

int CMergeAttributeList::ColumnToTick(int row) const
{
    // Names the column of the version not taken, so that pressing space again and again switches
    // between both. An attribute taken from neither gives column 1.
    return merge_.TakenFrom(static_cast<std::size_t>(GetIndex(row))) == qv::Version::Current ? 2 : 1;
}

void CMergeAttributeList::OnChangeCheckState(int row, int column)
{
    const std::vector<qv::AttributeDifference>& differences = merge_.GetAttributes();
    // Only the clicked row is tested here. Other selected rows reach TakeAttribute even when they
    // are further occurrences.
    if (column == 0 || differences[static_cast<std::size_t>(GetIndex(row))].occurrence != 0)
        return;
    const qv::Version version = column == 1 ? qv::Version::Current : qv::Version::Received;
    for (const int dataRow : ClickedRows(row))
        merge_.TakeAttribute(static_cast<std::size_t>(dataRow), version);
    Refresh();
    emit choiceMade();
}

// --- Relations

CMergeRelationList::CMergeRelationList(qv::VersionMerge& merge, QWidget* parent) : MergeList(merge, parent)
{
    InsertColumn({.title = u"Zapisać"_s, .width = 60});
    InsertColumn({.title = u"Kod"_s, .width = 70});
    InsertColumn({.title = u"Nazwa"_s, .width = 130});
    InsertColumn({.title = u"Relacja"_s, .width = 190});
    InsertColumn({.title = u"Pochodzenie"_s, .width = 190});
    UpdateVirtualSize(static_cast<int>(merge.GetRelations().size()));
}

ListCell CMergeRelationList::GetDisplayInfo(int dataRow, int column)
{
    const auto index = static_cast<std::size_t>(dataRow);
    const qv::RelationDifference& difference = merge_.GetRelations()[index];
    // Being forbidden goes before being removed: such a relation gets the placeholder colour and
    // not the red one.
    const bool isAllowed = merge_.IsAllowed(index);
    ListCell cell;
    if (!isAllowed)
        ShowForbidden(cell, *this);
    else if (difference.isRemoved)
        cell.colour = qv::Readable(Qt::red, palette());
    switch (column) {
    case 0:
        cell.icon = IconOf(!isAllowed ? Sign::Forbidden : merge_.IsKept(index) ? Sign::Taken : Sign::Free);
        break;
    case 1:
        cell.text = difference.code;
        break;
    case 2:
        cell.text = difference.name;
        break;
    case 3:
        cell.text = difference.relation.relation->name;
        break;
    default:
        cell.text = difference.version == qv::Version::Received ? "Relacja z pliku aktualizacyjnego"_pl
                                                                : "Relacja z bieżącego obiektu"_pl;
    }
    return cell;
}

void CMergeRelationList::OnChangeCheckState(int row, int column)
{
    const auto clicked = static_cast<std::size_t>(GetIndex(row));
    // Only the first column ticks, and a click on a forbidden relation changes nothing, even if
    // allowed ones are selected with it.
    if (column != 0 || !merge_.IsAllowed(clicked))
        return;
    // The clicked row decides for all of them; the others are not flipped one by one. If it is
    // kept and another selected one is not, both end up not kept.
    const bool keep = !merge_.IsKept(clicked);
    for (const int dataRow : ClickedRows(row))
        merge_.KeepRelation(static_cast<std::size_t>(dataRow), keep);
    // Last, since one of the others may have excluded it.
    merge_.KeepRelation(clicked, keep);
    Refresh();
    emit choiceMade();
}
