// Thousands of random edits. After each one every index and every rule of the database is compared with what a
// walk over the plain records gives; at the end everything is reverted, and the start must be back.
#include "databasefixture.h"

#include <algorithm>
#include <map>
#include <random>
#include <ranges>
#include <set>

namespace {

// What a user could see of an object.
struct Picture
{
    // Compared by address, which is enough because the pictures of one run share a register.
    const CODESTC* code;
    bool active;
    CQvPoint2 position;
    // Holds positions in place of point indices, so two shapes are equal when they run through the
    // same places with the same flags, whichever points carry them.
    std::vector<std::pair<CQvPoint2, VertexFlags>> visible, primary;
    std::map<std::string, std::string> values;
    // A set, because the order in which an object lists its relations is not part of what is
    // compared.
    std::set<std::pair<OBJHANDLE, bool>> relations;

    friend bool operator==(const Picture&, const Picture&) = default;
};

using Pictures = std::map<OBJHANDLE, Picture>;

// The first object that differs, in words.
std::string Difference(const Pictures& found, const Pictures& expected)
{
    // The handles of both sides are joined, so an object that stands in just one of them is
    // noticed too. They are walked in handle order, and an empty answer means that the two are
    // equal.
    std::set<OBJHANDLE> handles;
    for (const Pictures* pictures : {&found, &expected})
        for (const auto& [handle, picture] : *pictures)
            handles.insert(handle);
    for (const OBJHANDLE handle : handles) {
        const auto a = found.find(handle), b = expected.find(handle);
        const std::string name =
            "kind " + std::to_string(int(handle.Kind())) + " index " + std::to_string(handle.Index());
        if (a == found.end() || b == expected.end())
            return name + (a == found.end() ? " is missing" : " is there");
        const Picture &x = a->second, &y = b->second;
        if (x != y)
            return name + (x.active != y.active         ? " status"
                           : x.position != y.position   ? " position"
                           : x.visible != y.visible     ? " shape"
                           : x.values != y.values       ? " values"
                           : x.relations != y.relations ? " relations"
                                                        : " primary shape");
    }
    return {};
}

// Copies positions and texts out of the database, so a picture stays as it was while later edits
// change the records. The points of both shapes are looked up here and must therefore still have a
// record.
Picture PictureOf(const CGDatabase& database, const MapObject& object)
{
    Picture picture{object.code, object.active, object.position, {}, {}, {}, {}};
    const PartsView parts = object.Parts();
    const auto shape = [&](const std::vector<VERTSTC>& list) {
        std::vector<std::pair<CQvPoint2, VertexFlags>> points;
        for (const VERTSTC& vertex : list)
            points.emplace_back(database.GetObjectByHandle({ObjectKind::Point, vertex.point})->position, vertex.flags);
        return points;
    };
    picture.visible = shape(parts.visible);
    picture.primary = shape(parts.primary);
    // The first value of a field wins here; how values repeat over several rounds is checked by
    // CheckObjects.
    for (const ATTRVALSTC& value : parts.attributes)
        picture.values.emplace(value.field->name, value.value.View());
    for (const OBJRELSTC& entry : parts.relations)
        picture.relations.emplace(entry.other, entry.otherIsFirst);
    return picture;
}

} // namespace

// Keeps two expectations beside the database: start, the state to which everything must return,
// and told, which is built up from change notices. If a notice is missing or names too little,
// told drifts away from what Everything reads from the records. The parameter seeds the generator,
// so a failing run can be repeated with its seed.
class EditSequence : public DatabaseTest, public testing::WithParamInterface<int>
{
protected:
    EditSequence() : random(static_cast<unsigned>(GetParam()))
    {
        database.AddListener([this](const ChangeNotice& notice) {
            for (const OBJHANDLE handle : notice.removed)
                told.erase(handle);
            for (const auto* list : {&notice.added, &notice.changed})
                for (const OBJHANDLE handle : *list)
                    told.insert_or_assign(handle, PictureOf(database, Get(handle)));
        });
    }

    // Gives 0 to count - 1, so count must be at least 1.
    int Number(int count) { return std::uniform_int_distribution(0, count - 1)(random); }
    // There are just 12 * 12 places, with coordinates from 0 to 110. Points therefore often fall
    // on each other, and corners are reused instead of being spread out.
    CQvPoint2 Place() { return {Number(12) * 10.0, Number(12) * 10.0}; }

    std::vector<OBJHANDLE> Live(OBJSEL selector) const
    {
        // Removed objects are included, so a handle from here may belong to an inactive object.
        // Collecting the handles first lets callers edit the database while they go through the
        // list.
        std::vector<OBJHANDLE> handles;
        database.WithRemoved().ForEachObject(selector,
                                             [&](const MapObject& object) { handles.push_back(object.handle); });
        return handles;
    }
    OBJHANDLE Any(OBJSEL selector)
    {
        const std::vector<OBJHANDLE> handles = Live(selector);
        // Number cannot choose from nothing, so an empty selection gives an empty handle.
        return handles.empty() ? OBJHANDLE()
                               : handles[static_cast<std::size_t>(Number(static_cast<int>(handles.size())))];
    }
    Pictures Everything() const
    {
        Pictures pictures;
        for (const OBJHANDLE handle : Live(OBJSEL::All))
            pictures.emplace(handle, PictureOf(database, Get(handle)));
        return pictures;
    }

    OBJHANDLE AnyCorner()
    {
        // In about one case of three an existing point is taken, which ties shapes to stones and
        // to each other. An inactive one is passed over, as no new line should stand on a removed
        // point.
        if (const OBJHANDLE stone = Any(OBJSEL::Points); Number(3) == 0 && stone && Get(stone).active)
            return stone;
        const CQvPoint2 place = Place();
        return AddCorner(place.x, place.y);
    }
    MapObject NewShape()
    {
        // The three corners may coincide, so degenerate shapes are part of the trial. The parcel
        // repeats its first corner to close the ring, while the fence stays open.
        const OBJHANDLE a = AnyCorner(), b = AnyCorner(), c = AnyCorner();
        MapObject shape = Number(2) ? Shape("PARCEL", {a, b, c, a}) : Shape("FENCE", {a, b, c});
        if (Number(4) == 0)
            shape.EditParts().primary = {{a.Index(), {}}, {b.Index(), {}}};
        // With just twenty numbers, many objects share one, which gives the number index several
        // entries under the same key.
        Set(shape, "_number", std::to_string(Number(20)));
        return shape;
    }

    int EraseUnusedCorners()
    {
        int erased = 0;
        for (const OBJHANDLE point : Live(OBJSEL::Points))
            erased += database.EraseUnusedVertexPoint(point);
        return erased;
    }

    void Start();
    void Step();
    void EditAttributes(OBJHANDLE handle);
    void EditShape(OBJHANDLE handle);
    void EditRelation(OBJHANDLE handle);
    void DropATransaction();
    void Reload();
    void RevertAll();

    void CheckPoints() const;
    void CheckObjects() const;
    void CheckOriginals() const;
    void CheckIndexes();

    std::mt19937 random;
    Pictures start;
    Pictures told; // from the notices alone
};

// Stores 24 objects as downloaded: numbers 0 to 3 are deeds, 4 to 9 stones and 10 to 23 parcels or
// fences. Each deed then gets a relation, and the whole is loaded anew as a clean starting point.
void EditSequence::Start()
{
    CGDatabase::Untracked fromCentre(database);
    for (int i = 0; i < 24; ++i) {
        const CQvPoint2 place = Place();
        MapObject object = i < 4 ? MapObject(Code("DEED")) : i < 10 ? MapObject(Code("STONE"), place) : NewShape();
        Set(object, "_version_number", "3");
        AddDownloaded(std::move(object), "ID" + std::to_string(i));
    }
    for (const OBJHANDLE deed : Live(OBJSEL::Info))
        EditRelation(deed);
    fromCentre.End();
    std::vector<MapObject> objects;
    database.WithRemoved().ForEachObject(OBJSEL::All, [&](const MapObject& object) {
        objects.push_back(object);
        // Without its marks and its link to an original version, each record counts as just
        // received from the centre.
        objects.back().original = {};
        objects.back().flags = {};
    });
    // Through a load, so that its indexes are compared as well.
    ASSERT_EQ(objects.size(), database.TableSize(ObjectKind::Info) + database.TableSize(ObjectKind::Point) +
                                  database.TableSize(ObjectKind::Line) + database.TableSize(ObjectKind::Area));
    ASSERT_FALSE(database.Load({}, std::move(objects)).IsError());
    // The expectation is set directly, so the notices only have to account for what happens from
    // here on.
    start = told = Everything();
}

void EditSequence::EditAttributes(OBJHANDLE handle)
{
    MapObject edited = Get(handle);
    if (!edited.IsVertexPoint())
        Set(edited, "_number", std::to_string(Number(20)));
    // Without a thought for what stands there already.
    if (const FIELDDEFSTC* use = codes->GetCodeFieldDef("USE", edited.code)) {
        const auto round = [this] { return static_cast<std::uint32_t>(Number(4)); };
        // The round of the value and that of the reason are drawn apart, each from 0 to 3. They
        // may clash or leave gaps, for instance a use in round 3 and a reason in round 1, and the
        // commit has to put that in order before CheckObjects looks.
        SetEntry(edited.EditParts().attributes, *use, database.Texts().Add(Number(3) ? "garden" : ""), round());
        edited.EditParts().nilReasons.assign(1, {use, nullptr, round(), NILREASON::Missing});
    }
    EXPECT_FALSE(database.CommitObjectChange(std::move(edited)).IsError());
}

void EditSequence::EditShape(OBJHANDLE handle)
{
    if (!handle)
        return;
    MapObject edited = Get(handle);
    std::vector<VERTSTC>& vertices = edited.EditParts().visible;
    // Runs from 1 to size - 1, so the first vertex stays where it is and an insertion never comes
    // after the last one. A vertex is taken out only while there are more than four.
    const auto at = static_cast<std::ptrdiff_t>(1 + Number(static_cast<int>(vertices.size()) - 1));
    if (vertices.size() > 4 && Number(2))
        vertices.erase(vertices.begin() + at);
    else
        vertices.insert(vertices.begin() + at, {AnyCorner().Index(), {}});
    EXPECT_FALSE(database.CommitObjectChange(std::move(edited)).IsError());
    // A corner that was taken out of the shape may now carry nothing.
    EraseUnusedCorners();
}

void EditSequence::EditRelation(OBJHANDLE handle)
{
    // The partner may be one that the object is tied to already. The commit must then keep a
    // single entry, which CheckObjects verifies on both sides.
    const OBJHANDLE other = Any(OBJSEL::LinesAndAreas);
    if (!handle || !other)
        return;
    MapObject edited = Get(handle);
    std::vector<OBJRELSTC>& relations = edited.EditParts().relations;
    // The last relation is never taken away, so every deed that has one keeps at least one.
    if (relations.size() > 1 && Number(2))
        relations.pop_back();
    else
        relations.push_back({codes->GetRelation("Deeds"), other, false});
    EXPECT_FALSE(database.CommitObjectChange(std::move(edited)).IsError());
}

void EditSequence::DropATransaction()
{
    const Pictures before = Everything();
    const std::size_t changed = database.CountChangedObjects();
    {
        // Never committed, so leaving the block must undo the four steps together. No notice may
        // come out of it either: told is left alone here and is compared again after the step.
        CGDatabase::Transaction transaction(database);
        for (int i = 0; i < 4; ++i)
            Step();
        CheckPoints();
        CheckIndexes();
    }
    EXPECT_EQ(Difference(Everything(), before), "");
    EXPECT_EQ(database.CountChangedObjects(), changed);
}

void EditSequence::Step()
{
    // The deeds and stones of the start came from the centre and are not erased by the steps, so
    // there is always something to pick here and among the points and deeds below.
    const OBJHANDLE any = Any(OBJSEL::All);
    switch (Number(14)) {
    case 0:
        EXPECT_TRUE(database.AddObject(NewShape()));
        break;
    case 1:
        EXPECT_TRUE(database.AddObject(MapObject(Code("STONE"), Place())));
        break;
    case 2:
        EditAttributes(any);
        break;
    case 3:
        EditShape(Any(OBJSEL::LinesAndAreas));
        break;
    case 4:
    case 5:
    case 6:
        EXPECT_FALSE(database.MovePoint(Any(OBJSEL::Points), Place()).IsError());
        break;
    case 7:
        EditRelation(Any(OBJSEL::Info));
        break;
    case 8:
        // A point that carries something may not be removed, so it is not tried. Removed lines on
        // it count as well.
        if (database.WithRemoved().FindObjectsOnPoint(any).empty()) {
            EXPECT_FALSE(database.RemoveObject(any).IsError());
        }
        break;
    case 9:
        // Must also succeed for an object that is active already.
        EXPECT_FALSE(database.RestoreObject(any).IsError());
        break;
    case 10:
        // What came from the centre is erased nowhere in the program, so it can always come back.
        if (Get(any).flags.Has(ObjectFlag::Entered)) {
            // The two arguments may be evaluated in either order. Once the erase has succeeded the
            // object is no longer live, so the right side is false as well, even if the check runs
            // second.
            EXPECT_EQ(database.EraseObject(any).IsError(),
                      database.CheckEraseObject(Get(any), false).IsError() && Get(any).IsLive());
        }
        break;
    case 11:
        // An empty set means that there is nothing to take back for this object, and no revert is
        // tried.
        if (const std::vector<OBJHANDLE> together = database.CollectRevertSet(any); !together.empty()) {
            EXPECT_FALSE(database.RevertObjects({&any, 1}).IsError());
        }
        break;
    case 12:
        // The commit has to be refused exactly when the right to edit is missing.
        EXPECT_EQ(database.CommitPlacements(any, {DESCPLACESTC()}, {}).IsError(),
                  database.CheckObjectRights(Get(any), CodeRight::Edit).IsError());
        break;
    case 13:
        // The answer is left open, because the object may be of another kind or a point still in
        // use.
        database.EraseUnusedVertexPoint(any);
        break;
    }
}

// --- The rules, by walking all records

void EditSequence::CheckPoints() const
{
    std::map<std::uint32_t, std::set<OBJHANDLE>> users;
    database.WithRemoved().ForEachObject(
        OBJSEL::LinesAndAreas,
        [&](const MapObject& object) {
            // Gathers by hand which objects stand on which point. The last argument of the walk
            // brings in records that are no longer live, such as original versions.
            for (const VERTSTC& vertex : object.TopologyVertices())
                users[vertex.point].insert(object.handle);
            for (const PartList<VERTSTC> list : {object.Parts().visible, object.Parts().primary})
                for (const VERTSTC& vertex : list) {
                    const MapObject& point = Get({ObjectKind::Point, vertex.point});
                    EXPECT_FALSE(point.flags.Has(ObjectFlag::Erased));
                    // An object that is not live may stand on a point that is not live, but a live
                    // one may not.
                    EXPECT_TRUE(point.IsLive() || !object.IsLive());
                }
        },
        true);
    for (const OBJHANDLE point : Live(OBJSEL::Points)) {
        const std::vector<OBJHANDLE> found = database.WithRemoved().FindObjectsOnPoint(point, OBJSEL::All, {}, true);
        const std::set<OBJHANDLE>& expected = users[point.Index()];
        // The set is sorted by handle and free of duplicates, so the index has to answer in that
        // order and name each object once. A point without users gets an empty set from the map
        // and must find nothing.
        EXPECT_TRUE(std::ranges::equal(found, expected));
    }
}

void EditSequence::CheckObjects() const
{
    std::size_t changed = 0;
    for (const OBJHANDLE handle : Live(OBJSEL::All)) {
        const MapObject& object = Get(handle);
        changed += object.flags.HasAny(AnyChange);
        // A mark for a change of the drawing alone may not stand beside one that covers the whole
        // object.
        EXPECT_FALSE(object.flags.HasAny(ObjectFlag::Entered | ObjectFlag::Changed) &&
                     object.flags.Has(ObjectFlag::Graphic));
        for (const OBJRELSTC& entry : object.Parts().relations) {
            const MapObject& other = Get(entry.other);
            // The same relation seen from the partner: if a deed holds {Deeds, fence, false}, the
            // fence must hold {Deeds, deed, true} exactly once.
            const OBJRELSTC back{entry.relation, handle, !entry.otherIsFirst};
            EXPECT_TRUE(other.IsLive());
            EXPECT_EQ(std::ranges::count(other.Parts().relations, back), 1);
        }
        // Each round of the one group holds a use or the reason for having none.
        std::multiset<std::uint32_t> rounds;
        for (const ATTRVALSTC& entry : object.Parts().attributes)
            if (!entry.field->group.empty())
                rounds.insert(entry.occurrence);
        for (const NILREASONSTC& entry : object.Parts().nilReasons)
            rounds.insert(entry.occurrence);
        // Rounds must be numbered from 0 without gaps or repeats. A multiset keeps a clash
        // visible: {0, 0} differs from {0, 1}, just as {0, 2} does.
        EXPECT_TRUE(std::ranges::equal(rounds, std::views::iota(0u, static_cast<unsigned>(rounds.size()))));
    }
    EXPECT_EQ(database.CountChangedObjects(), changed);
}

void EditSequence::CheckOriginals() const
{
    std::set<OBJHANDLE> originals;
    database.WithRemoved().ForEachObject(
        OBJSEL::All,
        [&](const MapObject& object) {
            if (object.flags.Has(ObjectFlag::Original)) {
                EXPECT_NE(database.GetLiveVersion(object), nullptr);
            } else if (object.original) {
                // The insertion fails if another object has claimed the same original version
                // before.
                EXPECT_TRUE(originals.insert(object.original).second);
            }
        },
        true);
    for (const auto& [handle, before] : start) {
        const MapObject& object = Get(handle);
        ASSERT_TRUE(object.IsLive());
        // An object from the start without an original version has not been changed itself, though
        // its relations may have been.
        if (!object.original) {
            EXPECT_FALSE(object.flags.Has(ObjectFlag::Changed));
            continue;
        }
        // The original version still shows what came from the centre, wherever its points have gone.
        const Picture original = PictureOf(database, Get(object.original));
        EXPECT_EQ(original.position, before.position);
        EXPECT_TRUE(original.visible == before.visible);
        EXPECT_TRUE(original.primary == before.primary);
        // Values and relations are left to the comparison with start at the very end.
        EXPECT_EQ(original.active, before.active);
    }
}

void EditSequence::CheckIndexes()
{
    const CQvPoint2 place = Place();
    // Spans 15 units from a grid place, so it takes in that place and its neighbours 10 units on.
    const CQvRect window{place.x, place.y, place.x + 15, place.y + 15};
    std::vector<OBJHANDLE> inWindow, parcels;
    const MapObject* corner = nullptr;
    for (const OBJHANDLE handle : Live(OBJSEL::All)) {
        const MapObject& object = Get(handle);
        // Deeds have no place and are kept out of the search by extent.
        if (object.Kind() != ObjectKind::Info && database.GetExtent(MapObject(object)).Overlaps(window))
            inWindow.push_back(handle);
        if (object.code == &Code("PARCEL"))
            parcels.push_back(handle);
        // Remembers the first active plain corner at the place, the one that AddVertexPoint should
        // hand out.
        if (!corner && object.IsVertexPoint() && object.active && object.position == place)
            corner = &object;
        if (const std::string_view identifier = object.ValueOf("_identifier"); !identifier.empty()) {
            EXPECT_EQ(database.FindByIdentifier(identifier), &object);
        }
        if (const std::string_view number = object.ValueOf("_number"); !number.empty()) {
            EXPECT_EQ(std::ranges::count(database.WithRemoved().FindByNumber(*object.code, number), handle), 1);
        }
        if (object.original && !object.IsVertexPoint()) {
            // With the second argument the original version is found, although it shares its
            // identifier with the live object.
            EXPECT_EQ(database.FindByIdentifier(object.ValueOf("_identifier"), true)->handle, object.original);
        }
    }
    // Compared as lists, so the order in which the search answers has to be that of the walk.
    EXPECT_EQ(database.WithRemoved().FindInExtent(window), inWindow);
    EXPECT_TRUE(std::ranges::equal(database.WithRemoved().GetObjectsOfCode(Code("PARCEL")), parcels));
    // Asked only when a corner is known to be there; otherwise the call would add one and the
    // check itself would change the database.
    if (corner) {
        EXPECT_EQ(database.AddVertexPoint(place), corner->handle);
    }
}

// As when the job is saved and opened again.
void EditSequence::Reload()
{
    std::vector<MapObject> objects;
    // Goes through the tables index by index and takes in records that are no longer live as well.
    // Leaving one out would shift those behind it and break the references to them.
    for (const ObjectKind kind : {ObjectKind::Info, ObjectKind::Point, ObjectKind::Line, ObjectKind::Area})
        for (std::uint32_t i = 0; i < database.TableSize(kind); ++i)
            objects.push_back(Get({kind, i}));
    const Pictures before = Everything();
    const std::size_t changed = database.CountChangedObjects();
    ASSERT_FALSE(database.Load({}, std::move(objects)).IsError());
    EXPECT_EQ(Difference(Everything(), before), "");
    EXPECT_EQ(database.CountChangedObjects(), changed);
}

void EditSequence::RevertAll()
{
    for (const OBJHANDLE handle : Live(OBJSEL::All))
        if (Get(handle).IsLive() && Get(handle).original) {
            EXPECT_FALSE(database.RevertObjects({&handle, 1}).IsError());
        }
    // Deeds go first, then the shapes, and points last, since a point cannot go while a shape
    // stands on it.
    for (const OBJSEL selector : {OBJSEL::Info, OBJSEL::LinesAndAreas, OBJSEL::Points})
        for (const OBJHANDLE handle : Live(selector))
            if (Get(handle).flags.Has(ObjectFlag::Entered)) {
                EXPECT_FALSE(database.EraseObject(handle).IsError());
            }
}

TEST_P(EditSequence, KeepsEveryRuleAndCanBeTakenBack)
{
    Start();
    // Of 40 draws, one reloads, four drop a transaction and the rest take a single step. The loop
    // ends at the first failure, so the trace names the step that broke a rule and later errors do
    // not bury it.
    for (int step = 0; step < 1000 && !HasFailure(); ++step) {
        SCOPED_TRACE("step " + std::to_string(step));
        if (const int choice = Number(40); choice == 0)
            Reload();
        else if (choice < 5)
            DropATransaction();
        else
            Step();
        CheckPoints();
        CheckObjects();
        CheckOriginals();
        CheckIndexes();
        EXPECT_EQ(Difference(told, Everything()), "");
    }
    RevertAll();
    EXPECT_EQ(Difference(Everything(), start), "");
    EXPECT_EQ(database.CountChangedObjects(), 0u);
    // What is left of the plain corners must be in use, as it was at the start.
    EXPECT_EQ(EraseUnusedCorners(), 0);
}

// Runs the seeds 1, 2 and 3; the end of the range is not included.
INSTANTIATE_TEST_SUITE_P(Seeds, EditSequence, testing::Range(1, 4));
