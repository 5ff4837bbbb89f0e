#include "core/database/gdatabase.h"

#include "core/database/gdatabasecontent.h"
#include "core/database/scalenames.h"
#include "core/database/takenback.h"
#include "core/register/coderegister.h"

#include <algorithm>

// --- Transactions

CGDatabase::Transaction::Transaction(CGDatabase& database) : database_(database)
{
    Content& content = *database_.content_;
    content.levels.push_back({{}, content.drawing.StartRecording()});
    content.store.OpenFrame();
}

CGDatabase::Transaction::~Transaction()
{
    if (committed_)
        return;
    Content& content = *database_.content_;
    ++database_.GetDerived<qv::TakenBackChanges>().count;
    content.store.TakeBackFrame();
    Content::Level level = std::move(content.levels.back());
    content.levels.pop_back();
    content.drawing.TakeBack(level.drawingBefore);
    if (content.levels.empty())
        content.drawing.StopRecording();
    if (level.jobBefore)
        content.job = std::move(*level.jobBefore);
    if (level.relationsBefore)
        content.relationsBefore = std::move(*level.relationsBefore);
}

bool CGDatabase::IsInTransaction() const
{
    return !content_->levels.empty();
}

void CGDatabase::Transaction::Commit()
{
    Content& content = *database_.content_;
    committed_ = true;
    std::optional<JobData> jobBefore = std::move(content.levels.back().jobBefore);
    auto relationsBefore = std::move(content.levels.back().relationsBefore);
    content.levels.pop_back();
    qv::ObjectStore::Changes changes = content.store.CloseFrame();
    if (!content.levels.empty()) {
        if (std::optional<JobData>& outer = content.levels.back().jobBefore; jobBefore && !outer)
            outer = std::move(jobBefore);
        if (auto& outer = content.levels.back().relationsBefore; relationsBefore && !outer)
            outer = std::move(relationsBefore);
        return;
    }
    content.drawing.StopRecording();
    ChangeNotice notice;
    notice.added = std::move(changes.added);
    notice.changed = std::move(changes.changed);
    notice.removed = std::move(changes.removed);
    notice.jobData = jobBefore.has_value();
    notice.onlyDrafts = content.ConcernsOnlyDrafts(notice);
    content.Notify(notice);
}

bool CGDatabase::Content::ConcernsOnlyDrafts(const ChangeNotice& notice) const
{
    const auto isDraft = [this](OBJHANDLE handle) { return draftPoints.contains(handle); };
    return !draftPoints.empty() && notice.changed.empty() && !notice.jobData &&
           std::ranges::all_of(notice.added, isDraft) && std::ranges::all_of(notice.removed, isDraft);
}

void CGDatabase::Content::Notify(const ChangeNotice& notice) const
{
    if (notice.added.empty() && notice.changed.empty() && notice.removed.empty() && !notice.everything &&
        !notice.jobData)
        return;
    // A listener that another one adds hears of the next change.
    const std::size_t count = listeners.size();
    for (std::size_t i = 0; i < count; ++i) {
        const Listener listener = listeners[i];
        listener(notice);
    }
}

void CGDatabase::AddListener(Listener listener) const
{
    content_->listeners.push_back(std::move(listener));
}

std::shared_ptr<void>& CGDatabase::DerivedPlace(const std::type_info& type) const
{
    return content_->derived[type];
}

// --- The job

CGDatabase::CGDatabase(const CGCodeRegister& codeRegister, DatabaseSettings settings)
    : content_(std::make_unique<Content>(*this, codeRegister, settings))
{
}

CGDatabase::~CGDatabase() = default;

const CGCodeRegister& CGDatabase::GetRegister() const
{
    return *content_->codeRegister;
}

const DatabaseSettings& CGDatabase::GetSettings() const
{
    return content_->settings;
}

void CGDatabase::SetSettings(const DatabaseSettings& settings)
{
    content_->settings = settings;
}

CGDatabase::operator qv::JobBasis() const
{
    return {content_->job.ucs, *content_->codeRegister, content_->store.Table(ObjectKind::Point), content_->texts};
}

qv::TextPool& CGDatabase::Texts() const
{
    return content_->texts;
}

const JobData& CGDatabase::GetJob() const
{
    return content_->job;
}

void CGDatabase::SetJob(JobData job)
{
    Transaction transaction(*this);
    const JobData& before = content_->levels.back().jobBefore.emplace(std::exchange(content_->job, std::move(job)));
    if (!before.ucs.IsSameAs(content_->job.ucs))
        content_->MeasureAgain();
    transaction.Commit();
}

void CGDatabase::EditJob(const std::function<void(JobData&)>& edit)
{
    Operation operation = content_->Begin();
    const CQvUcs before = content_->job.ucs;
    edit(content_->EditJob());
    if (!before.IsSameAs(content_->job.ucs))
        content_->MeasureAgain();
    operation.Commit();
}

JobData& CGDatabase::Content::EditJob()
{
    if (std::optional<JobData>& before = levels.back().jobBefore; !before)
        before = job;
    return job;
}

void CGDatabase::KeepView(JobView view)
{
    content_->job.view = std::move(view);
}

void CGDatabase::ForgetRasterHistory()
{
    for (RASTERSTC& raster : content_->job.rasters)
        raster.previous = nullptr;
}

JobDrawing& CGDatabase::Drawing()
{
    return content_->drawing;
}

const JobDrawing& CGDatabase::Drawing() const
{
    return content_->drawing;
}

std::string_view CGDatabase::GetScaleName() const
{
    return SheetScaleName(content_->job.mapScale, content_->codeRegister->GetVersion());
}

void CGDatabase::SetNamer(Namer namer)
{
    content_->namer = std::move(namer);
}

void CGDatabase::SetRemovalStamp(RemovalStamp stamp)
{
    content_->removalStamp = std::move(stamp);
}

CGDatabase::Untracked::Untracked(CGDatabase& database) : database_(&database)
{
    ++database.content_->untracked;
}

void CGDatabase::Untracked::End()
{
    if (CGDatabase* database = std::exchange(database_, nullptr))
        --database->content_->untracked;
}

void CGDatabase::SetExportState(bool on)
{
    if (on != content_->job.correctsStage)
        EditJob([on](JobData& job) { job.correctsStage = on; });
}

bool CGDatabase::GetExportState() const
{
    return content_->job.correctsStage;
}

// --- Look-ups

const MapObject* CGDatabase::Content::FindLive(OBJHANDLE handle) const
{
    const MapObject* object = store.Find(handle);
    return object && object->IsLive() ? object : nullptr;
}

const MapObject* CGDatabase::GetObjectByHandle(OBJHANDLE handle) const
{
    return content_->store.Find(handle);
}

const MapObject* CGDatabase::GetLiveObject(OBJHANDLE handle) const
{
    const MapObject* object = content_->store.Find(handle);
    return object && !object->flags.Has(ObjectFlag::Erased) ? object : nullptr;
}

const MapObject* CGDatabase::GetVertexPoint(const VERTSTC& vertex) const
{
    return GetLiveObject(OBJHANDLE(ObjectKind::Point, vertex.point));
}

const MapObject* CGDatabase::FindByIdentifier(std::string_view identifier, bool original) const
{
    return content_->store.FindByIdentifier(identifier, original);
}

const MapObject* CGDatabase::GetLiveVersion(const MapObject& object) const
{
    return object.flags.Has(ObjectFlag::Original) ? content_->FindLive(content_->store.LiveVersionOf(object.handle))
                                                  : &object;
}

std::size_t CGDatabase::TableSize(ObjectKind kind) const
{
    return content_->store.Table(kind).Size();
}

const MapObject* CGDatabase::Slot(ObjectKind kind, std::size_t index) const
{
    return &content_->store.Table(kind)[index];
}

std::size_t CGDatabase::CountChangedObjects() const
{
    return content_->store.CountChanged();
}

CQvRect CGDatabase::GetExtent(const MapObject& object) const
{
    return content_->store.ExtentOf(object);
}

CQvRect CGDatabase::GetWholeExtent() const
{
    CQvRect extent;
    WithRemoved().ForEachObject(OBJSEL::All, [&](const MapObject& object) {
        if (object.Kind() != ObjectKind::Info)
            extent.Include(GetExtent(object));
    });
    return extent;
}

CQvRect CGDatabase::GetObjectsExtent() const
{
    CQvRect extent;
    ForEachObject(OBJSEL::All, [&](const MapObject& object) {
        if (object.Kind() != ObjectKind::Info && object.code->settings.visible)
            extent.Include(GetExtent(object));
    });
    return extent;
}
