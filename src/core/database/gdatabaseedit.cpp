// Storing and changing objects.
#include "core/database/exportmarks.h"
#include "core/database/faults.h"
#include "core/database/gdatabasecontent.h"
#include "core/database/geometry.h"
#include "core/database/groupoccurrences.h"
#include "core/database/handedindrawing.h"
#include "core/database/positioncheck.h"
#include "core/register/coderegister.h"
#include "core/register/offices.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/polish.h"

#include <QUuid>

#include <algorithm>

namespace {

// What is edited is drawn from its code again, in every scale.
void DropOwnDrawing(MapObject& object, std::string_view scaleName)
{
    const auto isOwn = [](const SYMBPLACESTC& place) { return place.kind == SYMBPLACESTC::Kind::OwnPrimitives; };
    // Only the given scale decides whether anything is dropped. An object with own primitives in
    // another scale alone keeps them; one hit in this scale removes the own placements of every
    // scale, together with the primitives they show.
    const bool showsOwn = std::ranges::any_of(object.Parts().symbolPlacements, [&](const SYMBPLACESTC& place) {
        return isOwn(place) && place.scaleName == scaleName;
    });
    if (!showsOwn)
        return;
    std::erase_if(object.EditParts().symbolPlacements, isOwn);
    object.EditParts().ownPrimitives = nullptr;
}

} // namespace

// --- Shared steps

void CGDatabase::Content::SetNow(MapObject& object, std::string_view field)
{
    SetFieldText(owner, object, field, Now());
}

void CGDatabase::Content::MarkChange(MapObject& object)
{
    // Which parts changed is not known here. An object without an entry in changedSince counts as
    // changed in any part, so the entry has to go rather than stay incomplete.
    ForgetChangedParts(object);
    if (!object.IsVertexPoint())
        SetNow(object, SystemField::ModificationDate);
    // Settled gets the flags with the new mark already in them; otherwise Graphic could stay
    // beside Changed.
    object.flags = Settled(object.flags | ChangeMark());
}

// Gives no flags inside an untracked scope, so callers can add the result without asking first.
// While a stage is corrected, the exported mark comes with the plain one.
ObjectFlags CGDatabase::Content::ChangeMark() const
{
    if (!TracksChanges())
        return {};
    return job.correctsStage ? ObjectFlag::Changed | ObjectFlag::ChangedExported : ObjectFlags(ObjectFlag::Changed);
}

ObjectFlags CGDatabase::Content::RelationMark() const
{
    if (!TracksChanges())
        return {};
    return job.correctsStage ? ObjectFlag::RelationChanged | ObjectFlag::RelationChangedExported
                             : ObjectFlags(ObjectFlag::RelationChanged);
}

// "Only the drawing changed" says nothing beside a change of the data, nor of an object that goes to the centre whole.
ObjectFlags CGDatabase::Content::Settled(ObjectFlags flags)
{
    const bool isNew = flags.Has(ObjectFlag::Entered) && !flags.HasAny(qv::AnyExportedChange | ObjectFlag::Accepted);
    // Changed with Graphic becomes Changed alone. Entered with Graphic loses Graphic, too, but
    // Entered, Accepted and Graphic together keep it, because the object is no longer new.
    return isNew || flags.Has(ObjectFlag::Changed) ? flags.Without(ObjectFlag::Graphic) : flags;
}

void CGDatabase::Content::ChangeFlags(const MapObject& object, ObjectFlags clear, ObjectFlags set)
{
    // A mark that comes from outside tells nothing of the relations before it.
    if (!object.flags.HasAny(ChangedByPartner) && relationsBefore.contains(object.handle))
        EditRelationsBefore().erase(object.handle);
    // Clearing comes before setting, so a flag that is in both sets ends up set.
    const ObjectFlags now = Settled(object.flags.Without(clear) | set);
    // An object that was handed in and now has a local change as well. If it had none before, it
    // gets an empty entry, which says that no part has changed since; a missing entry would say
    // that any may have. If it had one, its entry stays as it is.
    if (object.flags.HasAny(qv::AnyExportedChange) && now.HasAny(qv::AnyExportedChange) && now.HasAny(AnyChange)) {
        if (!object.flags.HasAny(AnyChange)) // it only goes out again, as it was handed in
            changedSince[std::string(object.ValueOf(SystemField::Identifier))].clear();
    } else if (set.Has(ObjectFlag::Changed)) {
        ForgetChangedParts(object);
    }
    // Handed in means: the call sets an exported mark and no local change is left. Only then does
    // the drawing of a live object get noted.
    const bool isHandedIn = object.IsLive() && set.HasAny(qv::AnyExportedChange) && !now.HasAny(AnyChange);
    // An object whose drawing is noted already does not reach EditJob.
    if (isHandedIn && !qv::IsDrawingNoted(job, object))
        qv::NoteDrawingHandedIn(EditJob(), object);
    // The flags are stored last. The object may be the stored record itself, and the tests above
    // compare its old flags with the new ones.
    store.SetFlags(object.handle, now);
}

void CGDatabase::Content::AddFlags(OBJHANDLE handle, ObjectFlags flags)
{
    // The handle must name a stored object, since the result of Find is used without a test here
    // and below.
    if (flags.Has(ObjectFlag::Changed))
        ForgetChangedParts(*store.Find(handle));
    store.SetFlags(handle, Settled(store.Find(handle)->flags | flags));
}

CQvError CGDatabase::Content::CheckVertices(const MapObject& object) const
{
    // A vertex holds only an index, so the handle is built from it with the kind Point. The first
    // point that is not live ends the test; an object without vertices passes.
    for (const VERTSTC& vertex : object.Parts().Vertices())
        if (!FindLive(OBJHANDLE(ObjectKind::Point, vertex.point)))
            return CQvError("Obiekt ma w definicji punkt, którego nie ma w robocie!"_pl, {}, qv::faults::PointIsGone);
    return {};
}

// --- Points of an edit, and moved ones

std::vector<OBJHANDLE> CGDatabase::CollectDraftPoints(const std::function<void()>& edit)
{
    std::vector<OBJHANDLE> drafts;
    // New points go to the end of the table. With 40 points before the edit and 43 after it, slots
    // 40 to 42 are looked at. A point that AddObject found in place lies before them and does not
    // become a draft.
    const std::size_t before = TableSize(ObjectKind::Point);
    Operation operation = content_->Begin();
    edit();
    for (std::size_t i = before; i < TableSize(ObjectKind::Point); ++i)
        if (const MapObject* point = Slot(ObjectKind::Point, i); point->IsVertexPoint() && point->IsLive())
            drafts.push_back(point->handle);
    // The points count as drafts before the operation is committed, not only afterwards.
    content_->draftPoints.insert(drafts.begin(), drafts.end());
    operation.Commit();
    return drafts;
}

void CGDatabase::SettleDraftPoints(std::span<const OBJHANDLE> points)
{
    Operation operation = content_->Begin();
    for (const OBJHANDLE point : points)
        content_->EraseIfUnused(point);
    operation.Commit();
    // Points that a line uses now leave the set as well; being erased is not what ends a draft.
    // Until the commit they still count as drafts.
    for (const OBJHANDLE point : points)
        content_->draftPoints.erase(point);
}

// Whoever still stands there, too, has not seen the vertex move. What was drawn here may be younger than the move; all
// others on the vertex have a version that stands where it was.
bool CGDatabase::Content::MaySeeItMoved(const MapObject& user, std::uint32_t vertex, const CQvPoint2& from) const
{
    // Tells whether a version has a plain vertex at the old place. A point with a record of its
    // own does not count, even if it lies there.
    const auto standsThere = [&](const MapObject& version) {
        return std::ranges::any_of(version.Parts().Vertices(), [&](const VERTSTC& one) {
            const MapObject& point = *store.Find(OBJHANDLE(ObjectKind::Point, one.point));
            return point.IsVertexPoint() && !IsMoved(point.position, from);
        });
    };
    if (standsThere(user))
        return false;
    const MapObject* original = store.Find(user.original);
    if (!original) // what the centre accepted as it is stands where it was handed in
        return user.flags.Has(ObjectFlag::Entered) &&
               (!user.flags.Has(ObjectFlag::Accepted) || user.flags.HasAny(AnyChange));
    const bool stoodOnVertex =
        std::ranges::any_of(original->Parts().Vertices(), [&](const VERTSTC& one) { return one.point == vertex; });
    // The original version must have stood at the old place on another point. If it names this
    // vertex itself, the answer is no.
    return !stoodOnVertex && standsThere(*original);
}

// Gives whether the two plain vertices are one that was moved: then all lines on it saw that.
bool CGDatabase::Content::LinkMovedVertex(OBJHANDLE original, OBJHANDLE now, OBJHANDLE before)
{
    // A copy, because its link to the original is set step by step and stored only at the end. The
    // refusals below leave the store as it was.
    MapObject point = *store.Find(now);
    const MapObject& former = *store.Find(before);
    // One that was moved from there first may be out of use: then this one took its place.
    const MapObject* last = store.Find(store.LiveVersionOf(before));
    // The former point can be linked if it is live, or if the live point that names it as original
    // is another one than this and has no users left.
    const bool isFree = former.IsLive() || (last && last->handle != now && !store.IsPointUsed(last->handle.Index()));
    if (!isFree || !IsMoved(point.position, former.position))
        return false;
    // The vertex has an original already. If that lies where the former point was, the version is
    // led to it and the former point goes when unused; if it lies elsewhere, the two are not one
    // vertex.
    if (const MapObject* known = store.Find(point.original)) {
        if (IsMoved(known->position, former.position))
            return false;
        ReplaceVertex(original, before.Index(), known->handle.Index());
        EraseIfUnused(before);
        return true;
    }
    // Every live user of the vertex must be able to have seen the move; users that are not live do
    // not stand in the way.
    const std::vector<OBJHANDLE> users = store.UsersOfPoint(now.Index());
    const auto isLive = [this](OBJHANDLE user) { return store.Find(user)->IsLive(); };
    const auto mayBeMoved = [&](OBJHANDLE user) {
        return !isLive(user) || MaySeeItMoved(*store.Find(user), now.Index(), former.position);
    };
    const auto stoodThere = [&](OBJHANDLE user) { return isLive(user) && store.Find(user)->original; };
    // Others stand there: either one line alone was led elsewhere, or they came after the vertex was moved.
    const bool isStillUsed = std::ranges::any_of(store.UsersOfPoint(before.Index()), isLive);
    // While live objects still stand on the former point, one live user with an original version
    // is not enough: that line alone may have been led elsewhere. Two such users count as a moved
    // vertex. If nobody is left there, no number is asked for.
    if (!std::ranges::all_of(users, mayBeMoved) || (isStillUsed && std::ranges::count_if(users, stoodThere) < 2))
        return false;
    // The unused point gives up its link before the former one gets a new live version. Else two
    // points would name the same original.
    if (last && last->original == before) {
        MapObject unused = *last;
        unused.original = {};
        unused.flags |= ObjectFlag::Erased;
        store.Replace(std::move(unused));
    }
    MapObject place = former;
    place.flags |= ObjectFlag::Original;
    // Live users still need the former point, so it stays as it is, and a copy marked Original
    // takes the old place for the version. Without such users the former point itself becomes the
    // original and no vertex has to be replaced.
    if (isStillUsed) {
        point.original = store.Append(std::move(place));
        ReplaceVertex(original, before.Index(), point.original.Index());
    } else {
        point.original = before;
        store.SetFlags(before, place.flags);
    }
    store.Replace(std::move(point));
    return true;
}

// Since the centre moved it, too, no version stands where it was before.
void CGDatabase::Content::ForgetFormerPlaces(const MapObject& object)
{
    for (const VERTSTC& vertex : object.Parts().Vertices()) {
        const MapObject& moved = *store.Find(OBJHANDLE(ObjectKind::Point, vertex.point));
        // An original place that some object still uses must stay, and so does the link to it.
        if (!moved.IsVertexPoint() || !moved.original || store.IsPointUsed(moved.original.Index()))
            continue;
        MapObject point = moved;
        // Takes the handle out and empties the link in one step: the point is stored without it
        // first, and then the former place is marked Erased.
        const OBJHANDLE original = std::exchange(point.original, {});
        point.flags = point.flags.Without(AnyChange | qv::AnyExportedChange);
        store.Replace(std::move(point));
        store.SetFlags(original, store.Find(original)->flags | ObjectFlag::Erased);
    }
}

void CGDatabase::LinkMovedVertices(std::span<const OBJHANDLE> objects)
{
    const qv::ObjectStore& store = content_->store;
    // Gives the plain vertex points of the first list that the second lacks, each once and in
    // their order. With vertices 5, 6, 7 in the original and 5, 9, 7 in the live object, the two
    // calls below give 6 and 9.
    const auto onlyIn = [&store](PartList<VERTSTC> vertices, PartList<VERTSTC> others) {
        std::vector<OBJHANDLE> points;
        for (const VERTSTC& vertex : vertices) {
            const OBJHANDLE point(ObjectKind::Point, vertex.point);
            const bool isShared = std::ranges::find(others, vertex.point, &VERTSTC::point) != others.end();
            if (!isShared && store.Find(point)->IsVertexPoint() && std::ranges::find(points, point) == points.end())
                points.push_back(point);
        }
        return points;
    };
    Operation operation = content_->Begin();
    // A pass of its own for all objects, before the first pairing, so outdated links are gone when
    // the second pass reads the originals of points.
    for (const OBJHANDLE handle : objects)
        if (const MapObject* live = content_->FindLive(handle))
            content_->ForgetFormerPlaces(*live);
    for (const OBJHANDLE handle : objects)
        for (const auto list : {&PartsView::visible, &PartsView::primary}) {
            // Looked up anew for each list, since linking the vertices of the first one may have
            // replaced records.
            const MapObject* live = content_->FindLive(handle);
            const MapObject* original = live ? store.Find(live->original) : nullptr;
            if (!original)
                continue;
            const OBJHANDLE version = original->handle;
            const std::vector<OBJHANDLE> former = onlyIn(original->Parts().*list, live->Parts().*list);
            std::vector<OBJHANDLE> now = onlyIn(live->Parts().*list, original->Parts().*list);
            std::erase_if(now, [&](OBJHANDLE point) { // are linked already, or lie where one was before
                const MapObject& there = *store.Find(point);
                return std::ranges::any_of(former, [&](OBJHANDLE before) {
                    return before == there.original || !IsMoved(store.Find(before)->position, there.position);
                });
            });
            for (const OBJHANDLE before : former) {
                // Others may have been set beside it.
                const CQvPoint2 place = store.Find(before)->position;
                // From a former place at (0, 0), a point at (3, 4) is 5 away and one at (6, 8) is
                // 10, so the first is tried. With no points left, the result is the end, which is
                // tested below.
                const auto nearest = std::ranges::min_element(now, {}, [&](OBJHANDLE point) {
                    const CQvPoint2 there = store.Find(point)->position;
                    return std::hypot(there.x - place.x, there.y - place.y);
                });
                // Only a successful link uses up the point. After a refusal the next nearest is
                // not tried for this place, but the point remains for the other places.
                if (nearest != now.end() && content_->LinkMovedVertex(version, *nearest, before))
                    now.erase(nearest);
            }
        }
    operation.Commit();
}

bool CGDatabase::IsUnusedDraft(OBJHANDLE point) const
{
    return !content_->draftPoints.empty() && content_->draftPoints.contains(point) &&
           !content_->store.IsPointUsed(point.Index());
}

OBJHANDLE CGDatabase::AddOriginalVersion(MapObject original)
{
    Content& content = *content_;
    if (original.Kind() == ObjectKind::None)
        return {};
    // Only the range of the index is tested. A point that is erased will do for an original
    // version, unlike in CheckVertices.
    for (const VERTSTC& vertex : original.Parts().Vertices())
        if (vertex.point >= TableSize(ObjectKind::Point))
            return {};
    original.original = {};
    original.flags = original.flags.Without(ObjectFlag::Erased) | ObjectFlag::Original;
    const MapObject* live = FindByIdentifier(original.ValueOf(SystemField::Identifier));
    Operation operation = content.Begin();
    const OBJHANDLE handle = content.store.Append(std::move(original));
    // Only a live object of the same kind that has no version yet is linked. Otherwise the version
    // stays free, and FindFreeOriginal can find it by its identifier when its object comes. The
    // kind is taken from the handle because the version was moved away.
    if (live && live->Kind() == handle.Kind() && !live->original) {
        MapObject linked = *live;
        linked.original = handle;
        content.store.Replace(std::move(linked));
    }
    operation.Commit();
    return handle;
}

// --- Original versions

bool CGDatabase::Content::NeedsOriginal(const MapObject& object) const
{
    // The centre knows what it accepted, whoever entered it.
    const bool isKnown = !object.flags.Has(ObjectFlag::Entered) ||
                         (object.flags.Has(ObjectFlag::Accepted) && !object.flags.HasAny(AnyChange));
    // Entered alone needs no version. Entered with Accepted needs one, until a local change is
    // there as well. An object that has a version keeps the one it has.
    return TracksChanges() && isKnown && !object.original;
}

MapObject CGDatabase::Content::MakeVersionBefore(const MapObject& object) const
{
    MapObject copy = object;
    copy.flags |= ObjectFlag::Original;
    // An object without attributes does not get its first one through this.
    if (!copy.Parts().attributes.empty())
        SetFieldText(owner, copy, SystemField::VersionNumber, "0");
    // Partners may have changed the relations without making a version. Then the list from before
    // their first edit is put in, so the version does not show entries that came later.
    if (const auto before = relationsBefore.find(object.handle);
        before != relationsBefore.end() && object.flags.HasAny(ChangedByPartner))
        copy.EditParts().relations = before->second;
    return copy;
}

void CGDatabase::Content::MakeOriginal(OBJHANDLE handle)
{
    const MapObject& object = *store.Find(handle);
    // This makes repeated calls harmless: the version from before the first change stays, and
    // later ones add none.
    if (!NeedsOriginal(object))
        return;
    MapObject copy = MakeVersionBefore(object);
    MapObject linked = object;
    // The version is appended first, since the live object needs its handle for the link.
    linked.original = store.Append(std::move(copy));
    // The centre knows the object, but not the change to come.
    linked.flags = linked.flags.Without(ObjectFlag::Accepted | ObjectFlag::Entered);
    store.Replace(std::move(linked));
}

void CGDatabase::Content::ReplaceVertex(OBJHANDLE user, std::uint32_t from, std::uint32_t to)
{
    // Every vertex on the old point is led to the new one, also when the object uses it more than
    // once. Measures, dates and change marks stay as they are.
    MapObject object = *store.Find(user);
    object.EditVertices([from, to](VERTSTC& vertex) { vertex.point = vertex.point == from ? to : vertex.point; });
    store.Replace(std::move(object));
}

void CGDatabase::Content::KeepOriginalsInPlace(const MapObject& point)
{
    // First the live users get their versions, so that the second loop finds these as well. For a
    // point without an original it ends there, as there is nowhere to lead them.
    for (const OBJHANDLE user : store.UsersOfPoint(point.handle.Index()))
        if (store.Find(user)->IsLive())
            MakeOriginal(user);
    if (!point.original)
        return;
    const std::uint32_t from = point.handle.Index();
    const std::uint32_t to = point.original.Index();
    // With point 12 and its original 30, a version on 12 is led to 30, while the live line stays
    // on 12 and moves with it.
    for (const OBJHANDLE user : store.UsersOfPoint(from))
        if (store.Find(user)->flags.Has(ObjectFlag::Original))
            ReplaceVertex(user, from, to);
}

void CGDatabase::Content::RefreshUsers(const MapObject& point, std::span<const OBJHANDLE> except)
{
    // An export names the shape of a line by its plain vertex points, so their lines count as changed. Points with
    // a record of their own are exported themselves; only one office wants their lines as well.
    const bool marksUsers = TracksChanges() && (point.IsVertexPoint() || codeRegister->GetOffice() == qv::PortalOffice);
    // The list of exceptions must be sorted, because it is searched by halves. The new position
    // must be stored before this runs, or the lines would be measured on the old one.
    for (const OBJHANDLE handle : store.UsersOfPoint(point.handle.Index())) {
        if (!store.Find(handle)->IsLive() || std::ranges::binary_search(except, handle))
            continue;
        MapObject user = *store.Find(handle);
        RefreshMeasures(owner, user);
        if (marksUsers)
            MarkChange(user);
        store.Replace(std::move(user));
    }
}

void CGDatabase::Content::MeasureAgain()
{
    const auto measure = [this](const MapObject& object) {
        if (object.IsVertexPoint())
            return;
        MapObject measured = object;
        Complete(owner, measured);
        // Only the values are compared, and an object that measures the same is not stored again.
        // No change mark or date is set: another coordinate system is no edit of the object.
        if (!std::ranges::equal(measured.Parts().attributes, object.Parts().attributes, {}, &ATTRVALSTC::value,
                                &ATTRVALSTC::value))
            store.Replace(std::move(measured));
    };
    constexpr bool withOriginals = true; // else a comparison would find changes that nobody made
    owner.WithRemoved().ForEachObject(OBJSEL::All, measure, withOriginals);
}

// --- Changing

CQvError CGDatabase::CommitObjectChange(MapObject edited, ChangeDate date)
{
    Content& content = *content_;
    const MapObject* stored = content.FindLive(edited.handle);
    if (!stored || edited.Kind() != stored->Kind())
        return qv::ErasedObject();
    // Both vertex lists must be equal; a change in one of them is enough to have all vertices
    // checked.
    const bool sameVertices =
        edited.Parts().visible == stored->Parts().visible && edited.Parts().primary == stored->Parts().primary;
    // A file may bring lines on erased points; whoever edits only their values is not kept from it.
    if (const CQvError error = sameVertices ? CQvError() : content.CheckVertices(edited); error.IsError())
        return error;

    Operation operation = content.Begin();
    // Read before MakeOriginal, which may give the object its first version. Only an object that
    // had one earlier can have a value taken back.
    const bool wasChanged = !!stored->original;
    content.MakeOriginal(edited.handle);
    // A shift below 0.001 on both axes is still stored with the object, but its neighbours are
    // neither given versions nor measured again.
    const bool isMoved = edited.Kind() == ObjectKind::Point && IsMoved(stored->position, edited.position);
    constexpr ObjectFlags kept = ObjectFlag::Entered | ObjectFlag::Accepted | ObjectFlag::Erased | ObjectFlag::Original;
    edited.original = stored->original;
    // These flags belong to the store, not to the editor. If an accepted object gets its version
    // just now, MakeOriginal has cleared Entered and Accepted there, while the edited copy still
    // has them; the stored state wins.
    edited.flags = edited.flags.Without(kept) | (stored->flags & kept) | content.ChangeMark();
    // Must come before the partners are updated, or they would get entries for relations that the
    // object itself does not keep.
    content.DropInvalidRelations(edited);
    if (content.UpdatePartners(edited.handle, stored->Parts().relations, edited.Parts().relations))
        edited.flags |= content.RelationMark();
    if (content.TracksChanges())
        DropOwnDrawing(edited, GetScaleName());
    Content::Complete(*this, edited);
    if (!edited.IsVertexPoint()) {
        // Without tracking, or with another kind of date, the object keeps the date it brings. An
        // empty one is filled in any case.
        const bool isStamped = content.TracksChanges() && date == ChangeDate::Now;
        if (isStamped || edited.ValueOf(SystemField::ModificationDate).empty())
            content.SetNow(edited, SystemField::ModificationDate);
    }
    // Has to run while the point is still stored at its old position, so the versions of the lines
    // are made from the state before the move.
    if (isMoved)
        content.KeepOriginalsInPlace(*stored);
    // Compares the two states, so it stands before Replace, which takes the edited object away.
    content.NoteChangedParts(*stored, edited);
    if (wasChanged && content.TracksChanges() && date == ChangeDate::Now)
        content.NoteTakenBack(*stored, edited);
    content.store.Replace(std::move(edited));
    // Only now do the lines find the new position of the point when they are measured.
    if (isMoved)
        content.RefreshUsers(*stored);
    operation.Commit();
    return {};
}

CQvError CGDatabase::CommitPlacements(OBJHANDLE object, std::vector<DESCPLACESTC> labels,
                                      std::vector<SYMBPLACESTC> symbols, bool isMarked)
{
    Content& content = *content_;
    const MapObject* stored = content.FindLive(object);
    if (!stored)
        return qv::ErasedObject();
    if (const CQvError error = CheckObjectRights(*stored, CodeRight::Edit); error.IsError())
        return error;
    Operation operation = content.Begin();
    content.MakeOriginal(object);
    // Read from the store again, since MakeOriginal may have set the link and cleared flags. A
    // copy from before would undo that.
    MapObject edited = *content.store.Find(object);
    content.NoteChangedParts(edited, edited); // no data, from now on
    edited.EditParts().descriptionPlacements = std::move(labels);
    edited.EditParts().symbolPlacements = std::move(symbols);
    if (content.TracksChanges()) {
        content.SetNow(edited, SystemField::ModificationDate);
        // Without isMarked only the date tells of the change. Settled below takes Graphic off
        // again if the data has changed, too.
        if (isMarked)
            edited.flags |= content.job.correctsStage ? ObjectFlag::Graphic | ObjectFlag::GraphicExported
                                                      : ObjectFlags(ObjectFlag::Graphic);
        edited.flags = Content::Settled(edited.flags);
    }
    content.store.Replace(std::move(edited));
    operation.Commit();
    return {};
}

CQvError CGDatabase::MovePoint(OBJHANDLE point, const CQvPoint2& position)
{
    const MapObject* stored = content_->FindLive(point);
    if (!stored || stored->Kind() != ObjectKind::Point)
        return qv::ErasedObject();
    // The edit is made on a copy, so CommitObjectChange can compare it with the stored point and
    // see the move.
    MapObject moved = *stored;
    moved.position = position;
    return CommitObjectChange(std::move(moved));
}

// The centre hears of the new place from the point itself. Without that it must hear it from the lines on it.
void CGDatabase::Content::MarkMovedUsers(const MapObject& point)
{
    // Tracking is switched on for this step even inside an untracked scope. Otherwise ChangeMark
    // would give nothing and no line would get a version. The former count comes back at the end.
    const int before = std::exchange(untracked, 0);
    // Comes before the loop, which marks only lines that have an original version. Lines marked
    // Changed already are left alone.
    if (point.original)
        KeepOriginalsInPlace(point);
    for (const OBJHANDLE user : store.UsersOfPoint(point.handle.Index()))
        if (const MapObject& line = *store.Find(user);
            line.IsLive() && line.original && !line.flags.Has(ObjectFlag::Changed))
            AddFlags(user, ChangeMark());
    untracked = before;
}

void CGDatabase::ReleasePoint(OBJHANDLE point)
{
    Content& content = *content_;
    const MapObject* object = content.FindLive(point);
    if (!object || object->Kind() != ObjectKind::Point || object->IsVertexPoint())
        return;
    Operation operation = content.Begin();
    // Of an accepted move only the lines tell: they keep their versions from before it.
    const MapObject* before = content.store.Find(object->original);
    // With an original version, the positions tell whether the point was moved. Without one, only
    // the Accepted mark hints at a move.
    if (before ? IsMoved(before->position, object->position) : object->flags.Has(ObjectFlag::Accepted))
        content.MarkMovedUsers(*object);
    // Collected now, because after the replacement below no line stands on this point any more.
    const std::vector<OBJHANDLE> lines = WithRemoved().FindObjectsOnPoint(point);
    // Live lines stand on the point, their versions possibly on its original, so both are
    // replaced, each at its own place. An empty original handle has no users and is passed over.
    for (const OBJHANDLE version : {point, object->original}) {
        const std::vector<OBJHANDLE> users =
            version ? content.store.UsersOfPoint(version.Index()) : std::vector<OBJHANDLE>();
        if (users.empty())
            continue;
        const CQvPoint2 place = content.store.Find(version)->position;
        // AddVertexPoint gives back a point that is there already, so users whose codes share a
        // vertex code meet on one vertex again. The released point itself stays in the store.
        for (const OBJHANDLE user : users)
            content.ReplaceVertex(user, version.Index(),
                                  AddVertexPoint(place, {}, content.store.Find(user)->code).Index());
    }
    LinkMovedVertices(lines); // they still go back together
    operation.Commit();
}

void CGDatabase::SetObjectFlags(OBJHANDLE handle, ObjectFlags clear, ObjectFlags set)
{
    Content& content = *content_;
    const MapObject* object = content.store.Find(handle);
    if (!object)
        return;
    Operation operation = content.Begin();
    // An unknown handle has returned above without an operation. ChangeFlags also keeps the notes
    // on changed parts and handed-in drawings in step with the flags.
    content.ChangeFlags(*object, clear, set);
    operation.Commit();
}

void CGDatabase::SetAllObjectsFlags(ObjectFlags clear, ObjectFlags set)
{
    Content& content = *content_;
    Operation operation = content.Begin();
    // Goes through every slot, so erased objects and original versions get the flags, too. One
    // operation holds the whole run, so it is committed once and not for each object.
    for (const ObjectKind kind : {ObjectKind::Info, ObjectKind::Point, ObjectKind::Line, ObjectKind::Area})
        for (std::size_t i = 0; i < TableSize(kind); ++i)
            content.ChangeFlags(*Slot(kind, i), clear, set);
    operation.Commit();
}
