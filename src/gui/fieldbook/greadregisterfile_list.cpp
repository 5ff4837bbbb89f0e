// How observations come into the list, change and go.
#include "core/fieldbook/places.h"
#include "gui/fieldbook/greadregisterfile.h"
#include "gui/fieldbook/observationlist.h"
#include "qvcontrols/dialogs/messagebox.h"

#include <algorithm>
#include <unordered_set>

using namespace Qt::StringLiterals;

namespace {

// What all the records have in common; fields in which they differ are empty.
REGISTERDATA_STC SharedValues(const qv::Observations& records, const std::vector<int>& selected)
{
    // The selection must hold at least one record, since front() is read below. Fields that are
    // not shared here, such as number, readings and coordinates, stay at their defaults.
    REGISTERDATA_STC shared;
    const auto share = [&](auto field) {
        // The first selected record is the yardstick. With target heights 1.50, 1.50 and 1.60 the
        // third differs, so that the shared height stays empty; with 1.50 three times it is 1.50.
        const auto& first = records[static_cast<std::size_t>(selected.front())].*field;
        if (std::ranges::all_of(selected, [&](int i) { return records[static_cast<std::size_t>(i)].*field == first; }))
            shared.*field = first;
    };
    share(&REGISTERDATA_STC::kind);
    share(&REGISTERDATA_STC::code);
    share(&REGISTERDATA_STC::distKind);
    share(&REGISTERDATA_STC::vertKind);
    share(&REGISTERDATA_STC::heightSource);
    share(&REGISTERDATA_STC::targetHeight);
    share(&REGISTERDATA_STC::instrHeight);
    return shared;
}

// Takes over what was chosen or typed.
REGISTERDATA_STC WithGiven(REGISTERDATA_STC record, const REGISTERDATA_STC& given)
{
    const auto take = [&](auto field) {
        // A field at its default means "leave as it is". So each record keeps its own value where
        // the selected ones differed, and a code or height cannot be emptied for several records
        // at once.
        if (given.*field != REGISTERDATA_STC().*field)
            record.*field = given.*field;
    };
    take(&REGISTERDATA_STC::kind);
    take(&REGISTERDATA_STC::code);
    take(&REGISTERDATA_STC::distKind);
    take(&REGISTERDATA_STC::vertKind);
    take(&REGISTERDATA_STC::heightSource);
    take(&REGISTERDATA_STC::targetHeight);
    take(&REGISTERDATA_STC::instrHeight);
    return record;
}

// What the user has changed is a new observation.
void Change(REGISTERDATA_STC& record, REGISTERDATA_STC changed)
{
    // An untouched record keeps its leftOut, which the lines below would clear.
    if (changed == record)
        return;
    // A place that was computed from the very sighting, by whomever, is no knowledge about a point that becomes known.
    if (changed.kind != record.kind && (changed.computed || changed.recorded))
        qv::ForgetPlace(changed);
    changed.leftOut.reset();
    record = std::move(changed);
}

} // namespace

// Whatever was read last, observations may have been typed since.
bool CGReadRegisterFile::IsCoordinateList() const
{
    // An empty list passes as well, because all_of holds when there is nothing to test; then the
    // format alone decides.
    return format_->isCoordinates && std::ranges::all_of(records_, [](const REGISTERDATA_STC& record) {
               return record.dist.empty() && record.direction.empty();
           });
}

// Lists of points without codes need no computation at all.
bool CGReadRegisterFile::IsPlainList() const
{
    return IsCoordinateList() && (format_->number == qv::CoordinateList || format_->number == qv::PlainCoordinateList);
}

void CGReadRegisterFile::AddRecord()
{
    const std::vector<int> selected = list_->GetSelected();
    // The new record goes before the selected row. The empty row has the index records_.size(), so
    // choosing it means the end, just as no selection does; that is why GetSelected is used here
    // and not SelectedRecords.
    const int place = selected.empty() ? static_cast<int>(records_.size()) : selected.front();
    const REGISTERDATA_STC measured{.kind = RegisterKind::Measured, .heightSource = RegisterHeight::HAndUpper};
    CGDataRegister dialog(document_, measured, RegisterField::All, this);
    if (dialog.exec() != Accepted)
        return;
    records_.insert(records_.begin() + place, dialog.GetRecord());
    isListTyped_ = true;
    // The row after the new record gets selected, so that the next one added follows it. With 5
    // records and the empty row chosen, the new one gets index 5 and row 6, the empty one again,
    // is selected; the next goes to index 6.
    ListChanged({place + 1}, false);
}

void CGReadRegisterFile::ChangeRecords()
{
    // An empty selection falls through both branches below and nothing happens.
    const std::vector<int> selected = SelectedRecords();
    // Storing renews only their places and heights, so that a change would get lost.
    const auto isOnMap = [&](int i) { return bool(records_[static_cast<std::size_t>(i)].object); };
    if (std::ranges::any_of(selected, isOnMap)) {
        QvMessageBox(u"Zaznaczono punkty zapisane już na mapie.\nTam można je zmienić, na tej liście już nie."_s,
                     {.icon = QvIcon::Information, .parent = this});
        return;
    }
    if (selected.size() == 1)
        ChangeOne(static_cast<std::size_t>(selected.front()));
    else if (!selected.empty())
        ChangeSeveral(selected);
}

void CGReadRegisterFile::ChangeOne(std::size_t i)
{
    REGISTERDATA_STC& record = records_[i];
    CGDataRegister dialog(document_, record, RegisterField::All, this);
    if (dialog.exec() != Accepted)
        return;
    REGISTERDATA_STC changed = dialog.GetRecord();
    // Coordinates or a height typed in the dialog are the user's own. The flags that mark the
    // place as computed or recorded must then go, or Change would forget the typed place when the
    // kind changes too.
    const bool isPlaceTyped = changed.x != record.x || changed.y != record.y || changed.h != record.h;
    changed.computed = record.computed && !isPlaceTyped;
    changed.recorded = record.recorded && !isPlaceTyped;
    // This has to come before Change, which overwrites the record: compared afterwards, the two
    // would be equal and the edit would go unnoticed.
    isListTyped_ |= changed != record;
    Change(record, std::move(changed));
    // Even when nothing was changed, closing the dialog with OK marks the list as not computed.
    ListChanged({static_cast<int>(i)}, false);
}

void CGReadRegisterFile::ChangeSeveral(const std::vector<int>& selected)
{
    using enum RegisterField;
    // Only what several observations can share is offered. Numbers, readings and coordinates
    // belong to one record and are changed through ChangeOne.
    REGISTERFIELDMASK_STC offered = Kind | Code | HeightSource;
    // Without distances and directions, nothing here would make use of the way they were measured.
    if (!IsCoordinateList())
        offered |= DistKind | VertKind | TargetHeight | InstrHeight;
    CGDataRegister dialog(document_, SharedValues(records_, selected), offered, this);
    if (dialog.exec() != Accepted)
        return;
    const REGISTERDATA_STC& given = dialog.GetRecord();
    // Only a code that gets replaced by another one counts: "A" becoming "B" asks the user, while
    // filling an empty code or giving "A" again does not.
    const auto changes = [&](int i) {
        const std::string& code = records_[static_cast<std::size_t>(i)].code;
        return !given.code.empty() && !code.empty() && code != given.code;
    };
    // A refusal leaves before the loop, so either all the selected records are changed or none.
    if (std::ranges::any_of(selected, changes) &&
        !QvAskYesNo(u"Wybrane punkty będą miały zmieniony kod obiektu.\nKontynuować?"_s))
        return;
    for (const int i : selected) {
        REGISTERDATA_STC& record = records_[static_cast<std::size_t>(i)];
        Change(record, WithGiven(record, given));
    }
    isListTyped_ = true;
    // A plain list that was computed stays so, since a new code does not touch its coordinates. In
    // other lists the kind or a height may have changed the results, and they must be computed
    // again.
    ListChanged(selected, isComputed_ && IsPlainList());
}

void CGReadRegisterFile::DeleteRecords()
{
    std::vector<int> selected = SelectedRecords();
    // The indexes refer to the list as it was. Erasing records one by one would shift those behind
    // them, so the ones to keep are gathered in their old order instead.
    const std::unordered_set<int> deleted(selected.begin(), selected.end());
    qv::Observations kept;
    for (std::size_t i = 0; i < records_.size(); ++i)
        if (!deleted.contains(static_cast<int>(i)))
            kept.push_back(std::move(records_[i]));
    records_ = std::move(kept);
    // Once the list is empty, nothing typed is left to lose. Otherwise the deletion itself counts
    // as typing, because the file still holds the deleted records.
    isListTyped_ = !records_.empty();
    ListChanged({}, false);
}
