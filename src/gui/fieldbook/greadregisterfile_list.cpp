// How observations come into the list, change and go.
#include "core/fieldbook/places.h"
#include "gui/fieldbook/greadregisterfile.h"
#include "gui/fieldbook/observationlist.h"
#include "qvcontrols/dialogs/messagebox.h"

#include <algorithm>
#include <ranges>
#include <span>
#include <unordered_set>

using namespace Qt::StringLiterals;

namespace {

// What all the records have in common; fields in which they differ are empty.
REGISTERDATA_STC SharedValues(const qv::Observations& records, const std::vector<int>& selected)
{
    REGISTERDATA_STC shared;
    const auto share = [&](auto field) {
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
void TakeGiven(REGISTERDATA_STC& record, const REGISTERDATA_STC& given)
{
    const auto take = [&](auto field) {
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
}

// A place that was computed from the very sighting, by whomever, is no knowledge about a point that becomes known.
void ForgetOwnPlace(REGISTERDATA_STC& record, const REGISTERDATA_STC& before)
{
    if (record.kind != before.kind && (record.computed || record.recorded))
        qv::ForgetPlace(record);
}

// The notebook tells once for all how its distances and heights are meant. Rows without such values do not say it.
REGISTERDATA_STC NextAfter(std::span<const REGISTERDATA_STC> before)
{
    REGISTERDATA_STC next{.kind = RegisterKind::Measured};
    const auto takeLast = [&](auto field) {
        const auto isGiven = [&](const REGISTERDATA_STC& record) { return record.*field != REGISTERDATA_STC().*field; };
        const auto last = std::ranges::find_if(before | std::views::reverse, isGiven);
        if (last != std::ranges::rend(before))
            next.*field = (*last).*field;
    };
    takeLast(&REGISTERDATA_STC::distKind);
    takeLast(&REGISTERDATA_STC::vertKind);
    takeLast(&REGISTERDATA_STC::heightSource);
    if (next.heightSource == RegisterHeight::None)
        next.heightSource = RegisterHeight::HAndUpper;
    return next;
}

// Without its value the kind would say that one is missing.
REGISTERDATA_STC WithoutIdleKinds(REGISTERDATA_STC record)
{
    if (record.vert.empty())
        record.vertKind = RegisterVertical::None;
    return record;
}

// Codes, and where a height is stored, do not touch the computation.
bool IsSameObservation(REGISTERDATA_STC record, const REGISTERDATA_STC& before)
{
    record.code = before.code;
    record.heightSource = before.heightSource;
    return record == before;
}

} // namespace

// Whatever was read last, observations may have been typed since.
bool CGReadRegisterFile::IsCoordinateList() const
{
    return format_->isCoordinates && std::ranges::all_of(records_, [](const REGISTERDATA_STC& record) {
               return record.dist.empty() && record.direction.empty();
           });
}

void CGReadRegisterFile::AddRecord()
{
    list_->setFocus(); // the keyboard comes back there, not to a button or to the formats
    const std::vector<int> selected = list_->GetSelected();
    auto place = static_cast<std::size_t>(records_.empty() || selected.empty() ? static_cast<int>(records_.size())
                                                                               : selected.front());
    const auto enter = [&](const REGISTERDATA_STC& entered) {
        records_.insert(records_.begin() + static_cast<std::ptrdiff_t>(place), WithoutIdleKinds(entered));
        ++place;
        isListTyped_ = true;
        ListChanged({static_cast<int>(place)}, false);
        return NextAfter(std::span(&entered, 1));
    };
    CGDataRegister(document_, NextAfter(std::span(records_).first(place)), enter, this).exec();
}

void CGReadRegisterFile::ChangeRecords()
{
    list_->setFocus();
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
    const bool isPlaceTyped = changed.x != record.x || changed.y != record.y || changed.h != record.h;
    changed.computed = record.computed && !isPlaceTyped;
    changed.recorded = record.recorded && !isPlaceTyped;
    ForgetOwnPlace(changed, record);
    isListTyped_ |= changed != record;
    const bool isComputed = isComputed_ && IsSameObservation(changed, record);
    record = std::move(changed);
    ListChanged({static_cast<int>(i)}, isComputed);
}

void CGReadRegisterFile::ChangeSeveral(const std::vector<int>& selected)
{
    using enum RegisterField;
    REGISTERFIELDMASK_STC offered = Kind | Code | HeightSource;
    if (!IsCoordinateList())
        offered |= DistKind | VertKind | TargetHeight | InstrHeight;
    CGDataRegister dialog(document_, SharedValues(records_, selected), offered, this);
    if (dialog.exec() != Accepted)
        return;
    const REGISTERDATA_STC& given = dialog.GetRecord();
    const auto changes = [&](int i) {
        const std::string& code = records_[static_cast<std::size_t>(i)].code;
        return !given.code.empty() && !code.empty() && code != given.code;
    };
    const auto changed = std::ranges::count_if(selected, changes);
    if (changed > 0 &&
        !QvAskYesNo(u"Wybrane punkty (%1) będą miały zmieniony kod obiektu.\nKontynuować?"_s.arg(changed)))
        return;
    bool isComputed = isComputed_;
    for (const int i : selected) {
        REGISTERDATA_STC& record = records_[static_cast<std::size_t>(i)];
        const REGISTERDATA_STC before = record;
        TakeGiven(record, given);
        ForgetOwnPlace(record, before);
        isComputed &= IsCoordinateList() || IsSameObservation(record, before);
    }
    isListTyped_ = true;
    ListChanged(selected, isComputed);
}

void CGReadRegisterFile::DeleteRecords()
{
    std::vector<int> selected = SelectedRecords();
    const std::unordered_set<int> deleted(selected.begin(), selected.end());
    qv::Observations kept;
    for (std::size_t i = 0; i < records_.size(); ++i)
        if (!deleted.contains(static_cast<int>(i)))
            kept.push_back(std::move(records_[i]));
    records_ = std::move(kept);
    isListTyped_ = !records_.empty();
    ListChanged({}, false);
}
