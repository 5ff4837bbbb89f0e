// The commands that open the record.
#include "gui/editing/record/recorddlg.h"
#include "gui/register/gselectcode.h"

using namespace Qt::StringLiterals;

namespace {

void EnterNewObjects(qv::Workplace& place, RunningToken running)
{
    CGSelectCode catalogue(place.Document().Register(), {.rights = CodeRight::Insert}, &place.Frame());
    if (catalogue.exec() != QDialog::Accepted || !catalogue.GetSelectedCode())
        return;
    qv::RecordRequest request{.mode = qv::RecordMode::Enter, .prepared = MapObject(*catalogue.GetSelectedCode())};
    request.offersAuto = true;
    OpenRecord(place, std::move(request), std::move(running));
}

} // namespace

void qv::OpenRecord(Workplace& place, RecordRequest request, RunningToken running)
{
    (new CRecordDlg(place, std::move(request), std::move(running)))->Begin();
}

void qv::RecordBeside::Show(Workplace& place, OBJHANDLE object, QWidget* list)
{
    if (record_)
        return Follow(object);
    auto* record = new CRecordDlg(place, {.mode = RecordMode::View, .object = object, .opener = list}, {});
    record_ = record;
    record->setAttribute(Qt::WA_ShowWithoutActivating); // the keys belong to the list
    record->Begin();
}

void qv::RecordBeside::Follow(OBJHANDLE object)
{
    if (record_)
        static_cast<CRecordDlg*>(record_.data())->LookAt(object);
}

void qv::RegisterRecord(Workplace& place)
{
    for (const RecordModeRow& row : RecordModes) {
        if (row.command == Command::None)
            continue;
        const auto open = [&place, mode = row.mode](RunningToken running) {
            if (mode == RecordMode::Enter)
                EnterNewObjects(place, std::move(running));
            else
                OpenRecord(place, {.mode = mode}, std::move(running));
        };
        place.Commands().SetHandler(row.command, {.run = open, .needs = CommandNeed::CoordinateSystem});
    }
}
