// Giving the whole job another state in one step, as a change of the coordinate system does.
#include "core/database/gdatabasecontent.h"
#include "core/register/coderegister.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/text/polish.h"

#include <atomic>
#include <mutex>

namespace {

// Picks the records that get an original, a change mark and a new date. The others are still
// copied, as the new tables replace the whole store.
bool IsRewritten(const MapObject& object)
{
    return object.IsLive() && !object.IsVertexPoint() && object.Kind() != ObjectKind::Info;
}

} // namespace

// Builds complete new tables and leaves the store untouched, so the result can simply be thrown
// away.
qv::ObjectStore::Tables CGDatabase::Content::CopyForRewriting(bool isChange) const
{
    constexpr std::size_t recordsAtATime = 1024;
    qv::ObjectStore::Tables tables;
    for (std::size_t kind = 1; kind < tables.size(); ++kind) {
        const qv::RecordTable& stored = store.Table(static_cast<ObjectKind>(kind));
        qv::RecordTable& table = tables[kind];
        // Room first, the original versions behind all others; then all cores fill it.
        std::size_t size = stored.Size();
        // Holds for each record the slot of its new original, with 0 for none. With 5 records of
        // which 1 and 3 need one, this becomes 0, 5, 0, 6, 0 and the size 7. No real slot can be
        // 0, as slots start behind the stored records.
        std::vector<std::size_t> originals(size);
        for (std::size_t i = 0; i < stored.Size(); ++i)
            if (IsRewritten(stored[i]) && NeedsOriginal(stored[i]))
                originals[i] = size++;
        table.Resize(size);
        // The table no longer grows, so references into it hold, and each block writes only its
        // own records and the slots reserved for them. That is why no lock is needed.
        qv::ForBlocks(stored.Size(), recordsAtATime, [&](std::size_t begin, std::size_t end) {
            for (std::size_t i = begin; i < end; ++i) {
                MapObject& record = table[i];
                record = stored[i];
                if (!IsRewritten(record))
                    continue;
                if (originals[i] != 0) {
                    MapObject& original = table[originals[i]];
                    // Must be made before the record gets its new link and change mark, or the
                    // original would carry them too.
                    original = MakeVersionBefore(record);
                    original.handle = OBJHANDLE(record.Kind(), static_cast<std::uint32_t>(originals[i]));
                    record.original = original.handle;
                }
                if (isChange || originals[i] != 0)
                    record.flags |= ChangeMark();
            }
        });
    }
    return tables;
}

// Gives an empty list on success, the handles that edit refused, or a cancelled error. In the last
// two cases the job and its objects stay as they were.
qv::Result<std::vector<OBJHANDLE>> CGDatabase::Rewrite(JobData job, const std::function<bool(MapObject&)>& edit,
                                                       const qv::ProgressFunction& progress)
{
    Content& content = *content_;
    // Another system shows the same objects. Dates decide whose work holds when files meet, and what was handed in
    // would count as worked on since.
    const bool isChange = qv::EqualNoCase(job.ucs.GetName(), content.job.ucs.GetName());
    const qv::PooledText now = content.Now();
    const auto count = static_cast<double>(WithRemoved().CountObjects(OBJSEL::All, true));
    std::atomic<std::size_t> done = 0;
    std::atomic<bool> isStopped = false;
    std::mutex guard;
    std::vector<OBJHANDLE> refused;
    const auto rewrite = [&](const qv::JobBasis& basis, MapObject& record) {
        ++done;
        if (isStopped)
            return;
        // A refusal does not stop the run, so the caller hears of all refused records at once.
        if (!edit(record)) {
            const std::lock_guard lock(guard);
            refused.push_back(record.handle);
            return;
        }
        if (isChange && content.TracksChanges() && IsRewritten(record))
            if (const FIELDDEFSTC* field = basis.codes.GetCodeFieldDef(SystemField::ModificationDate, record.code))
                SetEntry(record.EditParts().attributes, *field, now);
        Content::Complete(basis, record);
    };

    // Windows show the job as it was meanwhile.
    qv::ObjectStore next;
    const auto rewriteAll = [&] {
        qv::ObjectStore::Tables tables = content.CopyForRewriting(isChange);
        content.CompleteRecords(job.ucs, tables, {}, rewrite);
        if (refused.empty() && !isStopped)
            next.Load(std::move(tables));
    };
    // Once stopped it stays stopped, and progress is not asked again. With 200 objects and 50 new
    // originals, 250 records are counted, hence the limit at 100 percent.
    const auto goesOn = [&] {
        const double percent = std::min(100.0, 100.0 * static_cast<double>(done) / count); // originals come on top
        isStopped = isStopped || (progress && !progress(percent));
        return !isStopped;
    };
    // Asked before the refusals, since the list may be incomplete after a stop.
    if (!qv::RunAside(rewriteAll, goesOn))
        return CQvError::Cancelled();
    if (!refused.empty()) {
        std::ranges::sort(refused);
        return refused;
    }
    // The first change to the database itself. The job can be moved only now, because rewriteAll
    // reads its coordinate system.
    content.job = std::move(job);
    content.TakeStore(std::move(next));
    return std::vector<OBJHANDLE>();
}
