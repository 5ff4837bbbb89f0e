// The commands that open the record.
#include "gui/editing/record/recorddlg.h"
#include "gui/register/gselectcode.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// The code is chosen before the record opens, because entering needs an object that has at least
// its code. Giving up returns without a record, and `running` ends with the function.
void EnterNewObjects(qv::Workplace& place, RunningToken running)
{
    CGSelectCode catalogue(place.Document().Register(), {.rights = CodeRight::Insert}, &place.Frame());
    if (catalogue.exec() != QDialog::Accepted || !catalogue.GetSelectedCode())
        return;
    // The new object is made from the chosen code while the catalogue, which gave the pointer to
    // it, still exists.
    qv::RecordRequest request{.mode = qv::RecordMode::Enter, .prepared = MapObject(*catalogue.GetSelectedCode())};
    request.offersAuto = true;
    OpenRecord(place, std::move(request), std::move(running));
}

// Corners that were drawn do not keep the record from going on to another object, but reading the same one again would
// take them away.
bool HoldsWork(CRecordDlg& record, OBJHANDLE next)
{
    return record.IsTyped() || (record.Edit().Object().handle == next && record.Edit().IsModified());
}

} // namespace

void qv::OpenRecord(Workplace& place, RecordRequest request, RunningToken running)
{
    (new CRecordDlg(place, std::move(request), std::move(running)))->Begin();
}

CRecordDlg* qv::RecordBeside::Opened() const
{
    // The cast holds because Show and Edit put nothing but a CRecordDlg into record_. The QPointer
    // turns null by itself once the dialog is deleted.
    auto* record = static_cast<CRecordDlg*>(record_.data());
    return record && record->Edit().IsOpen() ? record : nullptr; // a closed one goes a little later
}

// Having no open record counts as closed.
bool qv::RecordBeside::Close()
{
    CRecordDlg* record = Opened();
    return !record || record->close();
}

void qv::RecordBeside::Show(Workplace& place, OBJHANDLE object, QWidget* list)
{
    if (CRecordDlg* record = Opened(); record && !edits_)
        return record->LookAt(object);
    // Reached with a record that edits, or with none. If the user keeps his work, that record
    // stays and the object is not shown.
    if (!Close())
        return;
    auto* record = new CRecordDlg(place, {.mode = RecordMode::View, .object = object, .opener = list}, {});
    record_ = record;
    edits_ = false;
    // Set before Begin, as it has to be there when the window is first shown.
    record->setAttribute(Qt::WA_ShowWithoutActivating); // the keys belong to the list
    record->Begin();
}

// `selected` must hold at least one object, since its first is read without a test.
void qv::RecordBeside::Edit(Workplace& place, const std::vector<OBJHANDLE>& selected, QWidget* list,
                            std::function<void(const MapObject& before)> changed)
{
    if (!edits_)
        Close();
    CRecordDlg* record = Opened();
    if (!record) {
        RecordRequest request{.mode = RecordMode::Edit, .object = selected.front(), .opener = list};
        request.changed = std::move(changed);
        record_ = record = new CRecordDlg(place, std::move(request), {});
        edits_ = true;
        return record->Begin();
    }
    // Say A and B are selected, A first. A record on B with typed text is only raised. One on B
    // with nothing but drawn corners may have to ask, then goes to A. One on A with drawn corners
    // is only raised, as reading A again would lose them. One on C asks whatever was done there.
    const bool isSelected = std::ranges::find(selected, record->Edit().Object().handle) != selected.end();
    if (!isSelected || !HoldsWork(*record, selected.front())) {
        if (!record->MayDropWork())
            return;
        record->LookAt(selected.front());
    }
    record->raise();
    record->activateWindow();
}

// Unlike Edit this never asks: a record that holds work simply stays. One that edits follows the
// first of several objects, where one that only shows is closed.
void qv::RecordBeside::Follow(const std::vector<OBJHANDLE>& selected)
{
    CRecordDlg* record = Opened();
    if (!record || selected.empty())
        return;
    if (!edits_ && selected.size() > 1)
        Close();
    else if (!HoldsWork(*record, selected.front()))
        record->LookAt(selected.front());
}

void qv::RegisterRecord(Workplace& place)
{
    for (const RecordModeRow& row : RecordModes) {
        if (row.command == Command::None)
            continue;
        // `place` is captured by reference and must outlive the handlers; the mode is copied, as
        // each handler needs its own.
        const auto open = [&place, mode = row.mode](RunningToken running) {
            if (mode == RecordMode::Enter)
                EnterNewObjects(place, std::move(running));
            else
                OpenRecord(place, {.mode = mode}, std::move(running));
        };
        place.Commands().SetHandler(row.command, {.run = open, .needs = CommandNeed::CoordinateSystem});
    }
}
