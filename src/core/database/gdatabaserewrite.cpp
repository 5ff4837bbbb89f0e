// Giving the whole job another state in one step, as a change of the coordinate system does.
#include "core/database/gdatabasecontent.h"
#include "core/register/coderegister.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/base/qvdatetime.h"

#include <mutex>

namespace {

constexpr std::size_t recordsAtATime = 1024;

bool IsRewritten(const MapObject& object)
{
    return object.IsLive() && !object.IsVertexPoint() && object.Kind() != ObjectKind::Info;
}

} // namespace

std::vector<OBJHANDLE> CGDatabase::Rewrite(JobData job, const std::function<bool(MapObject&)>& edit)
{
    Content& content = *content_;
    std::array<qv::RecordTable, 5> tables;
    std::vector<MapObject*> records;
    for (std::size_t kind = 1; kind < tables.size(); ++kind) {
        const qv::RecordTable& stored = content.store.Table(static_cast<ObjectKind>(kind));
        qv::RecordTable& table = tables[kind];
        // Room first, the original versions behind all others; then all cores fill it.
        for (std::size_t i = 0; i < stored.Size(); ++i)
            table.Append({});
        std::vector<std::size_t> originals(stored.Size());
        for (std::size_t i = 0; i < stored.Size(); ++i)
            if (IsRewritten(stored[i]) && content.NeedsOriginal(stored[i])) {
                originals[i] = table.Size();
                table.Append({});
            }
        qv::ForBlocks(stored.Size(), recordsAtATime, [&](std::size_t begin, std::size_t end) {
            for (std::size_t i = begin; i < end; ++i) {
                MapObject& record = table[i];
                record = stored[i];
                if (!IsRewritten(record))
                    continue;
                if (originals[i] != 0) {
                    MapObject& original = table[originals[i]];
                    original = content.MakeVersionBefore(record);
                    original.handle = OBJHANDLE(record.Kind(), static_cast<std::uint32_t>(originals[i]));
                    record.original = original.handle;
                }
                record.flags = Content::Settled(record.flags | content.ChangeMark());
            }
        });
        for (std::size_t i = 0; i < table.Size(); ++i)
            if (table[i].code && !table[i].flags.Has(ObjectFlag::Erased))
                records.push_back(&table[i]);
    }

    const qv::PooledText now = content.texts->Add(CQvDateTime::GetCurrentDateTime());
    std::mutex guard;
    std::vector<OBJHANDLE> refused;
    qv::ForBlocks(records.size(), recordsAtATime, [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i) {
            MapObject& record = *records[i];
            if (!edit(record)) {
                const std::lock_guard lock(guard);
                refused.push_back(record.handle);
            } else if (content.TracksChanges() && IsRewritten(record)) {
                if (const FIELDDEFSTC* field =
                        GetRegister().GetCodeFieldDef(SystemField::ModificationDate, record.code))
                    SetEntry(record.EditParts().attributes, *field, now);
            }
        }
    });
    if (!refused.empty()) {
        std::ranges::sort(refused);
        return refused;
    }
    content.job = std::move(job);
    content.TakeTables(std::move(tables));
    ChangeNotice notice;
    notice.everything = true;
    content.Notify(notice);
    return {};
}
