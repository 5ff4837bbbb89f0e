// Random changes in nested frames, most of them taken back: after each frame every index must be the one that the
// records alone give when they are loaded.
#include "core/database/objectstore.h"
#include "databasefixture.h"

#include <random>

namespace {

constexpr int identifiers = 1000, numbers = 50; // so few that objects share them
// One code in the list below leads to each kind except Point, which has two.
constexpr std::array kinds = {ObjectKind::Info, ObjectKind::Point, ObjectKind::Line, ObjectKind::Area};
constexpr std::array codeNames = {"DEED", "CORNER", "STONE", "FENCE", "PARCEL"};

using Tables = qv::ObjectStore::Tables;

// Copies record by record, so that later changes in the store cannot reach the result.
Tables RecordsOf(const qv::ObjectStore& store)
{
    Tables tables;
    for (const ObjectKind kind : kinds)
        for (std::size_t i = 0; i < store.Table(kind).Size(); ++i)
            tables[static_cast<std::size_t>(kind)].Append(store.Table(kind)[i]);
    return tables;
}

} // namespace

class ObjectStoreTest : public DatabaseTest
{
protected:
    // Gives 0 to count - 1. The count must not be 0, since the subtraction would wrap round to the
    // largest number; that is why the test fills the tables before it changes anything.
    std::uint32_t Number(std::size_t count)
    {
        return std::uniform_int_distribution(0u, static_cast<unsigned>(count) - 1)(random);
    }
    // A grid of 300 by 300 places, 10 m apart, so that several points come to lie in one place.
    CQvPoint2 Place() { return {Number(300) * 10.0, Number(300) * 10.0}; }

    MapObject Make()
    {
        MapObject object(Code(codeNames[Number(codeNames.size())]));
        if (object.Kind() == ObjectKind::Point)
            object.position = Place();
        Fill(object);
        return object;
    }
    // Other values, and other vertices near each other.
    void Fill(MapObject& object)
    {
        if (!object.IsVertexPoint()) {
            Set(object, "_identifier", "ID" + std::to_string(Number(identifiers)));
            // Both cases of the letter occur, because numbers are looked up without regard to
            // case.
            Set(object, "_number", (Number(2) ? "a" : "A") + std::to_string(Number(numbers)));
        }
        // Relies on the order of the kinds: those before Line get no vertices here.
        if (object.Kind() < ObjectKind::Line)
            return;
        const std::size_t points = store.Table(ObjectKind::Point).Size();
        for (auto* list : {&object.EditParts().visible, &object.EditParts().primary}) {
            list->clear();
            // Half the lists are left empty at once and the others get up to five vertices, so
            // objects without geometry are common. The first vertex is then repeated to close the
            // list, for lines as well.
            for (std::uint32_t i = Number(2) ? Number(6) : 0; i > 0; --i)
                list->push_back({Number(points), Number(4) ? VertexFlags() : VertexFlag::ArcStart});
            if (!list->empty())
                list->push_back(list->front());
        }
    }
    // Picks the kind first, so that the rarer kinds are changed as often as the many points.
    // Erased and original records can be hit too.
    OBJHANDLE Any()
    {
        const ObjectKind kind = kinds[Number(kinds.size())];
        return {kind, Number(store.Table(kind).Size())};
    }

    void Change()
    {
        // A copy, to be altered freely and handed back; the store must learn of the change through
        // its own methods to keep its indexes right.
        MapObject object = *store.Find(Any());
        switch (Number(5)) {
        case 0:
            store.Append(Make());
            break;
        case 1:
            Fill(object);
            // One point in four goes to the default position, so that many share a single place.
            if (object.Kind() == ObjectKind::Point)
                object.position = Number(4) ? Place() : CQvPoint2();
            store.Replace(std::move(object));
            break;
        case 2:
            // Makes the object a version of some record of its kind. An original may have one live
            // version at most, so nothing is done if it has one already or if this object is not
            // live itself.
            object.original = {object.Kind(), Number(store.Table(object.Kind()).Size())};
            if (store.LiveVersionOf(object.original) || !object.IsLive())
                break;
            store.Replace(std::move(object));
            break;
        case 3:
            // Turns the mark over, which the count of changed objects must follow.
            object.flags.Set(ObjectFlag::Changed, !object.flags.Has(ObjectFlag::Changed));
            store.SetFlags(object.handle, object.flags);
            break;
        case 4:
            if (object.original && store.LiveVersionOf(object.original) != object.handle)
                break; // another one has it now
            // Half the time the object becomes plain and live, otherwise erased or original with
            // equal chance.
            store.SetFlags(object.handle, Number(2)   ? ObjectFlags()
                                          : Number(2) ? ObjectFlags(ObjectFlag::Erased)
                                                      : ObjectFlags(ObjectFlag::Original));
            break;
        }
    }
    // Many new records at once.
    void Grow()
    {
        // Appends to tables shared with the store, which must not notice it until it gives way to
        // the larger one.
        Tables tables = store.ShareTables();
        for (int i = 0; i < 300; ++i) {
            MapObject object = Make();
            qv::RecordTable& table = tables[static_cast<std::size_t>(object.Kind())];
            // The handle's index must be the place in the table, so it is taken from the size
            // before the record is appended.
            object.handle = {object.Kind(), static_cast<std::uint32_t>(table.Size())};
            table.Append(std::move(object));
        }
        // Leaving here drops the tables, and the store must be as before.
        if (Number(3) == 0) // they are not wanted any more
            return;
        qv::ObjectStore larger;
        larger.Load(std::move(tables));
        // This also happens inside open frames, which must still be able to go back to the state
        // before the growth.
        store.GiveWayTo(std::move(larger));
    }
    // Frames nest up to four deep. One in three keeps its changes, and these must then vanish if a
    // frame around it is taken back.
    void RunFrame(int depth)
    {
        const Tables before = RecordsOf(store);
        store.OpenFrame();
        for (int i = 0; i < 30; ++i)
            if (depth < 3 && Number(20) == 0)
                RunFrame(depth + 1);
            else if (Number(20) == 0)
                Grow();
            else
                Change();
        if (Number(3) == 0) {
            store.CloseFrame();
            return;
        }
        store.TakeBackFrame();
        // Sizes are checked first and stop the frame on a difference, because the comparison reads
        // the store's tables by the indexes of the expected records.
        for (const ObjectKind kind : kinds)
            ASSERT_EQ(store.Table(kind).Size(), before[static_cast<std::size_t>(kind)].Size());
        Compare(before);
    }

    // So much that the indexes are built anew when it is taken back; once in a frame that stays open.
    void ChangeMost()
    {
        const Tables before = RecordsOf(store);
        store.OpenFrame();
        // The second round starts from the indexes left by the first take-back, with the outer
        // frame still open. The single change afterwards shows that this frame can still undo its
        // own work.
        for (int round = 0; round < 2; ++round) {
            store.OpenFrame();
            for (int i = 0; i < 20'000; ++i)
                Change();
            store.TakeBackFrame();
            Compare(before);
        }
        Change();
        store.TakeBackFrame();
        Compare(before);
    }

    void Compare(const Tables& records);

    // A fixed seed repeats the same run, so a failure can be found again. One more draw anywhere
    // shifts all that follow.
    std::mt19937 random{1};
    qv::ObjectStore store;
};

// Loads a second store from copies of the records and puts the same questions to both. Records
// live at different addresses in the two, so handles are compared instead of pointers.
void ObjectStoreTest::Compare(const Tables& records)
{
    qv::ObjectStore built;
    Tables copies;
    for (std::size_t kind = 0; kind < records.size(); ++kind)
        for (std::size_t i = 0; i < records[kind].Size(); ++i)
            copies[kind].Append(records[kind][i]);
    built.Load(std::move(copies));

    const auto handleOf = [](const MapObject* object) { return object ? object->handle : OBJHANDLE(); };
    EXPECT_EQ(store.CountChanged(), built.CountChanged());
    for (const char* code : codeNames) {
        for (const bool active : {true, false})
            EXPECT_TRUE(
                std::ranges::equal(store.ObjectsOfCode(Code(code), active), built.ObjectsOfCode(Code(code), active)))
                << code << active;
        for (int i = 0; i < numbers; ++i)
            EXPECT_EQ(store.FindByNumber(Code(code), "a" + std::to_string(i), false),
                      built.FindByNumber(Code(code), "A" + std::to_string(i), false));
    }
    for (int i = 0; i < identifiers; ++i)
        for (const bool original : {false, true})
            EXPECT_EQ(handleOf(store.FindByIdentifier("ID" + std::to_string(i), original)),
                      handleOf(built.FindByIdentifier("ID" + std::to_string(i), original)));
    for (std::uint32_t i = 0; i < built.Table(ObjectKind::Point).Size(); ++i)
        EXPECT_EQ(store.UsersOfPoint(i), built.UsersOfPoint(i));
    for (const ObjectKind kind : kinds)
        for (std::uint32_t i = 0; i < built.Table(kind).Size(); ++i) {
            EXPECT_EQ(store.LiveVersionOf({kind, i}), built.LiveVersionOf({kind, i}));
            EXPECT_EQ(store.ExtentOf(store.Table(kind)[i]), built.ExtentOf(built.Table(kind)[i]));
        }
    for (int i = 0; i < 100; ++i) {
        const CQvPoint2 place = Place();
        // One window in five is 3000 wide and reaches past the edge of the grid; the small ones
        // hold a few places.
        const double size = Number(5) ? 30 : 3000;
        for (const ObjectKind kind : {ObjectKind::Point, ObjectKind::Line, ObjectKind::Area})
            EXPECT_EQ(store.FindInWindow(kind, {place.x, place.y, place.x + size, place.y + size}),
                      built.FindInWindow(kind, {place.x, place.y, place.x + size, place.y + size}));
        // Random places give hits, misses and several points in one spot, where both stores must
        // choose the same.
        EXPECT_EQ(handleOf(store.FindPoint(Code("CORNER"), place, true)),
                  handleOf(built.FindPoint(Code("CORNER"), place, true)));
    }
}

TEST_F(ObjectStoreTest, KeepsEveryIndexAsALoadWouldBuildIt)
{
    store.OpenFrame();
    // Points come first, since the vertices of the mixed objects are drawn from those already
    // stored.
    for (int i = 0; i < 9000; ++i)
        store.Append(MapObject(Code("CORNER"), Place()));
    for (int i = 0; i < 3000; ++i)
        store.Append(Make());
    store.CloseFrame();
    Compare(RecordsOf(store));
    // Starts the large changes from indexes built in one go instead of grown by single appends.
    store.Load(RecordsOf(store));
    ChangeMost();
    // Stops after the first round that fails, as later ones would build on a broken store.
    for (int round = 0; round < 8 && !HasFailure(); ++round) {
        SCOPED_TRACE("round " + std::to_string(round));
        RunFrame(0);
        Compare(RecordsOf(store));
    }
}
