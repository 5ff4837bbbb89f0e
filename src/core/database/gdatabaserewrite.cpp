// Giving the whole job another state in one step, as a change of the coordinate system does.
#include "core/database/gdatabasecontent.h"
#include "core/register/coderegister.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/base/qvdatetime.h"

#include <mutex>

std::vector<OBJHANDLE> CGDatabase::Rewrite(JobData job, const std::function<bool(MapObject&)>& edit)
{
    Content& content = *content_;
    std::array<qv::RecordTable, 5> tables;
    std::vector<MapObject*> records;
    for (std::size_t kind = 1; kind < tables.size(); ++kind) {
        const qv::RecordTable& stored = content.store.Table(static_cast<ObjectKind>(kind));
        qv::RecordTable& table = tables[kind];
        for (std::size_t i = 0; i < stored.Size(); ++i)
            table.Append(stored[i]);
        for (std::size_t i = 0; i < stored.Size(); ++i) {
            MapObject& record = table[i];
            if (record.code && !record.flags.Has(ObjectFlag::Erased))
                records.push_back(&record);
            if (!record.IsLive() || record.IsVertexPoint() || record.Kind() == ObjectKind::Info)
                continue;
            if (content.NeedsOriginal(record)) {
                const OBJHANDLE original(record.Kind(), static_cast<std::uint32_t>(table.Size()));
                MapObject& copy = table.Append(content.MakeVersionBefore(record));
                copy.handle = original;
                record.original = original;
                records.push_back(&copy);
            }
            record.flags = Content::Settled(record.flags | content.ChangeMark());
        }
    }

    const qv::PooledText now = content.texts.Add(CQvDateTime::GetCurrentDateTime());
    std::mutex guard;
    std::vector<OBJHANDLE> refused;
    constexpr std::size_t blockSize = 1024;
    qv::ForBlocks(records.size(), blockSize, [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i) {
            MapObject& record = *records[i];
            if (!edit(record)) {
                const std::lock_guard lock(guard);
                refused.push_back(record.handle);
            } else if (content.tracksChanges && record.IsLive() && !record.IsVertexPoint() &&
                       record.Kind() != ObjectKind::Info) {
                if (const FIELDDEFSTC* field = GetRegister().GetCodeFieldDef("_modification_date", record.code))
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
