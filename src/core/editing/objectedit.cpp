#include "core/editing/objectedit.h"

#include "core/attributes/attributes.h"
#include "core/attributes/defaultvalues.h"
#include "core/checks/duplicates.h"
#include "core/checks/modification.h"
#include "core/database/faults.h"
#include "core/database/positioncheck.h"
#include "core/editing/drawingchanges.h"
#include "core/presentation/labelsegments.h"
#include "core/register/coderegister.h"
#include "core/register/offices.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>

namespace {

// What the program computes changes without anybody's edit.
bool IsEdited(const ATTRVALSTC& value)
{
    return !value.field->flags.Has(FieldFlag::NotEditable);
}

template <typename List, typename Wanted, typename Same>
bool HaveSameEntries(const List& a, const List& b, Wanted isWanted, Same isSame)
{
    if (std::ranges::equal(a, b, isSame)) // a town has thousands of relations
        return true;
    const auto isIn = [&](const List& list) {
        return [&](const auto& entry) {
            return !isWanted(entry) ||
                   std::ranges::any_of(list, [&](const auto& other) { return isSame(entry, other); });
        };
    };
    return std::ranges::all_of(a, isIn(b)) && std::ranges::all_of(b, isIn(a));
}

CQvError CheckRight(const CGDatabase& database, const MapObject& edited)
{
    return edited.handle ? CheckObjectModification(database, edited)
                         : database.CheckObjectRights(edited, CodeRight::Insert);
}

} // namespace

CQvError qv::FindEditFault(const CGDatabase& database, const MapObject& edited)
{
    CQvError fault = CheckObjectDefinition(database, edited, ObjectDefinition).error;
    return fault.IsError() ? fault : CheckRight(database, edited);
}

CQvError qv::FindNewFault(const CGDatabase& database, const MapObject& edited)
{
    const MapObject* stored = database.GetLiveObject(edited.handle);
    for (const AnalysisPart part : {AnalysisPart::Geometry, AnalysisPart::Attributes, AnalysisPart::Relations})
        if (CQvError fault = CheckObjectDefinition(database, edited, part).error;
            fault.IsError() && !(stored && CheckObjectDefinition(database, *stored, part).error.IsError()))
            return fault;
    return CheckRight(database, edited);
}

CQvError qv::StoreChanged(CGDatabase& database, MapObject changed)
{
    ObjectEdit edit(database);
    if (!edit.Begin(changed.handle))
        return ErasedObject();
    edit.Change(EditedPart::Object, [&](MapObject& copy) { copy = std::move(changed); });
    return edit.Commit().error;
}

bool qv::SayTheSame(const MapObject& a, const MapObject& b)
{
    const PartsView first = a.Parts(), second = b.Parts();
    const auto all = [](const auto&) { return true; };
    // A newer code set may call a listed value otherwise: then the object is at fault until it says so, too.
    const auto sameValue = [](const ATTRVALSTC& x, const ATTRVALSTC& y) {
        return x.value == y.value && x.description == y.description && x.field == y.field &&
               x.occurrence == y.occurrence;
    };
    const auto sameReason = [](const NILREASONSTC& x, const NILREASONSTC& y) {
        return x.field == y.field && x.relation == y.relation && x.occurrence == y.occurrence && x.reason == y.reason;
    };
    return a.code == b.code && a.active == b.active && a.position == b.position && first.visible == second.visible &&
           first.primary == second.primary &&
           HaveSameEntries(first.attributes, second.attributes, IsEdited, sameValue) &&
           HaveSameEntries(first.nilReasons, second.nilReasons, all, sameReason) &&
           first.relations.size() == second.relations.size() &&
           HaveSameEntries(first.relations, second.relations, all, std::equal_to());
}

qv::ObjectEdit::ObjectEdit(CGDatabase& database) : database_(database) {}

qv::ObjectEdit::~ObjectEdit()
{
    listeners_->clear(); // whoever listens may be gone in part
    End();
}

// --- Beginning and end

bool qv::ObjectEdit::Begin(OBJHANDLE stored)
{
    const MapObject* object = database_.GetLiveObject(stored);
    if (!object)
        return false;
    MapObject copy = *object; // the end of the last edit may move the records
    End();
    Take(std::move(copy));
    return true;
}

void qv::ObjectEdit::BeginNew(MapObject object)
{
    End();
    object.handle = object.original = {};
    Take(std::move(object));
}

void qv::ObjectEdit::Take(MapObject object)
{
    start_ = object;
    copy_ = std::move(object);
    touched_ = {};
    Tell(EditedPart::Object);
}

void qv::ObjectEdit::End()
{
    companions_.clear();
    typed_.clear();
    copy_ = start_ = {};
    SettlePoints();
}

void qv::ObjectEdit::SettlePoints()
{
    if (const std::vector<OBJHANDLE> points = std::exchange(points_, {}); !points.empty())
        database_.SettleDraftPoints(points);
}

// --- The copy

bool qv::ObjectEdit::IsModified() const
{
    return !SayTheSame(copy_, start_);
}

bool qv::ObjectEdit::IsTyped(std::string_view field) const
{
    const std::optional<ATTRVALSTC> value = FindAttrValue(copy_, field);
    return value && std::ranges::any_of(typed_, [&](const ATTRVALSTC& typed) {
               return typed.field == value->field && typed.value == value->value;
           });
}

bool qv::ObjectEdit::IsOutdated() const
{
    const MapObject* stored = database_.GetLiveObject(copy_.handle);
    return stored && copy_.handle && !SayTheSame(*stored, start_);
}

void qv::ObjectEdit::Change(EditedParts parts, const std::function<void(MapObject& copy)>& change)
{
    CollectPoints([&] { change(copy_); });
    Tell(parts);
}

void qv::ObjectEdit::Tell(EditedParts parts)
{
    touched_ |= parts;
    // A listener may end subscriptions, its own too.
    const auto listeners = listeners_;
    std::vector<int> numbers;
    for (const auto& [number, listener] : *listeners)
        numbers.push_back(number);
    for (const int number : numbers)
        if (const auto found = listeners->find(number); found != listeners->end())
            Listener(found->second)(parts);
}

qv::ObjectEdit::Subscription qv::ObjectEdit::Listen(Listener listener)
{
    const int number = ++lastListener_;
    listeners_->emplace(number, std::move(listener));
    return {this, [listeners = listeners_, number](const void*) { listeners->erase(number); }};
}

OBJHANDLE qv::ObjectEdit::AddPoint(const CQvPoint2& position, AddMode mode, const CODESTC* user)
{
    OBJHANDLE point;
    CollectPoints([&] { point = database_.AddVertexPoint(position, mode, user ? user : copy_.code); });
    return point;
}

void qv::ObjectEdit::CollectPoints(const std::function<void()>& edit)
{
    const std::vector<OBJHANDLE> added = database_.CollectDraftPoints(edit);
    points_.insert(points_.end(), added.begin(), added.end());
}

// What is replaced twice goes once.
void qv::ObjectEdit::AddCompanion(Companion companion)
{
    if (!companion.replaced || !IsReplaced(companion.replaced))
        companions_.push_back(std::move(companion));
}

// --- Checking

bool qv::ObjectEdit::IsReplaced(OBJHANDLE object) const
{
    return std::ranges::any_of(companions_, [&](const Companion& companion) { return companion.replaced == object; });
}

std::vector<qv::EditFinding> qv::ObjectEdit::Check() const
{
    std::vector<EditFinding> findings;
    const auto isThere = [this](OBJHANDLE other) { return !IsReplaced(other); };
    if (const CQvError twice =
            CheckObjectDuplicates(database_, copy_, isThere, start_.handle ? &start_ : nullptr).error;
        twice.IsError())
        findings.push_back({EditFinding::Of::Duplicates, twice});
    std::vector<OBJHANDLE> replaced;
    std::ranges::transform(companions_, std::back_inserter(replaced), &Companion::replaced);
    const AnalysisFinding fault = CheckObjectDefinition(database_, copy_, ObjectDefinition, nullptr, replaced);
    if (fault.error.GetCode() != 0)
        findings.push_back({EditFinding::Of::Definition, fault.error, fault.position});
    if (fault.error.IsError())
        return findings;
    if (const CQvError refusal = CheckRight(database_, copy_); refusal.IsError())
        findings.push_back({EditFinding::Of::Rights, refusal});
    return findings;
}

// --- Storing

// Labels were moved, or the object selected, while the copy lay in a window: that is none of its business.
void qv::ObjectEdit::KeepOthersWork()
{
    const MapObject& stored = *database_.GetLiveObject(copy_.handle);
    copy_.flags = stored.flags;
    if (touched_.Has(EditedPart::Placements))
        return;
    const PartsView parts = stored.Parts();
    ObjectParts& mine = copy_.EditParts();
    mine.descriptionPlacements = FollowSegments(database_, stored, copy_);
    mine.symbolPlacements = parts.symbolPlacements;
    mine.ownPrimitives = parts.ownPrimitives;
    if (copy_.Kind() == ObjectKind::Point)
        MovePlaces(mine, stored.position, copy_.position);
}

void qv::ObjectEdit::RestorePoints()
{
    const auto isLost = [this](const VERTSTC& vertex) { return IsLost(vertex); };
    if (std::ranges::any_of(copy_.Parts().visible, isLost) || std::ranges::any_of(copy_.Parts().primary, isLost))
        Change(EditedPart::Vertices, [this](MapObject&) { ReplaceLostPoints(); });
}

// Another edit that was given up, or an erased object, may have taken a vertex point along that this one uses, too.
bool qv::ObjectEdit::IsLost(const VERTSTC& vertex) const
{
    const MapObject* point = database_.GetObjectByHandle(OBJHANDLE(ObjectKind::Point, vertex.point));
    return point && point->IsVertexPoint() && !point->IsLive();
}

void qv::ObjectEdit::ReplaceLostPoints()
{
    copy_.EditVertices([this](VERTSTC& vertex) {
        if (!IsLost(vertex))
            return;
        const CQvPoint2 place = database_.GetObjectByHandle(OBJHANDLE(ObjectKind::Point, vertex.point))->position;
        vertex.point = database_.AddVertexPoint(place, {}, copy_.code).Index();
    });
}

CQvError qv::ObjectEdit::Store()
{
    ReplaceLostPoints();
    if (database_.GetRegister().GetOffice() == PortalOffice)
        StampJobNumber(database_, copy_);
    if (copy_.handle) {
        KeepOthersWork();
        return database_.CommitObjectChange(copy_);
    }
    copy_.handle = database_.AddObject(copy_, {.checkPosition = true});
    if (copy_.handle)
        return {};
    CQvError reason = copy_.Kind() == ObjectKind::Point ? CheckObjectCoordinates(database_, copy_) : CQvError();
    return reason.IsError() ? reason : CQvError("Nie można zapisać obiektu: jego punktów nie ma w robocie."_pl);
}

qv::Result<OBJHANDLE> qv::ObjectEdit::Commit(Outdated outdated)
{
    const MapObject before = copy_;
    if (before.handle && !database_.GetLiveObject(before.handle))
        return ErasedObject();
    if (outdated == Outdated::Refuse && IsOutdated())
        return CQvError("Obiekt zmienił się od czasu, gdy rozpoczęto jego edycję."_pl).SetErrFileAndLine();

    std::vector<VERTSTC> former;
    if (const MapObject* stored = database_.GetLiveObject(before.handle))
        std::ranges::copy(stored->Parts().Vertices(), std::back_inserter(former));
    CGDatabase::Transaction transaction(database_);
    CQvError error = Store();
    for (const Companion& companion : companions_)
        if (!error.IsError())
            error = companion.run(database_);
    if (error.IsError()) {
        copy_ = before;
        return error.SetErrFileAndLine();
    }
    const OBJHANDLE handle = copy_.handle;
    for (const VERTSTC& vertex : former) // he took some out
        database_.EraseUnusedVertexPoint(OBJHANDLE(ObjectKind::Point, vertex.point));
    companions_.clear();
    SettlePoints();
    transaction.Commit();
    Take(*database_.GetObjectByHandle(handle));
    return handle;
}
