/*
 * Takes the database through short scenarios, each with a fresh fixture: points and shapes are
 * stored, edited and looked up again through handles. How an object came in decides what follows.
 * One from AddDownloaded carries no marks, so a later edit can be told apart and reverted, while
 * one from AddObject counts as entered here. Other tests write a list of records by hand and give
 * it to Load, where the position among records of the same kind becomes the index in the handle.
 */
#include "core/database/exportmarks.h"
#include "databasefixture.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

TEST_F(DatabaseTest, APlainVertexPointIsUsedAgainOnlyAtExactlyTheSamePlace)
{
    const OBJHANDLE first = AddCorner(10, 20);
    // Pins the numeric form of a handle: the first point of an empty database has the value 2.
    EXPECT_EQ(first.Value(), 2u);
    EXPECT_EQ(AddCorner(10, 20), first);
    // The next double above 10 already makes a new point, so there is no tolerance.
    EXPECT_NE(AddCorner(std::nextafter(10, 11), 20), first);
    // A point with a record of its own never is.
    EXPECT_NE(database.AddObject(MapObject(Code("STONE"), {10, 20})), first);
    EXPECT_EQ(database.TableSize(ObjectKind::Point), 3u);
    // Plain corners are left out of the count unless asked for: of the three points only the stone
    // has a record of its own.
    EXPECT_EQ(database.CountObjects(OBJSEL::Points), 1u);
    EXPECT_EQ(database.CountObjects(OBJSEL::Points, true), 3u);
    // Nor is one that was removed.
    ASSERT_FALSE(database.RemoveObject(first).IsError());
    const OBJHANDLE next = AddCorner(10, 20);
    EXPECT_NE(next, first);
    EXPECT_EQ(AddCorner(10, 20), next);
}

TEST_F(DatabaseTest, OneNoticeTellsWhatATransactionDid)
{
    const OBJHANDLE a = AddCorner(0, 0), b = AddCorner(0, 10), c = AddCorner(10, 10);
    const OBJHANDLE fence = database.AddObject(Shape("FENCE", {a, b}));
    std::vector<ChangeNotice> notices;
    // Registered after the fence was stored, so that only the transaction is heard.
    database.AddListener([&](const ChangeNotice& notice) { notices.push_back(notice); });
    OBJHANDLE parcel;
    {
        CGDatabase::Transaction transaction(database);
        parcel = database.AddObject(Shape("PARCEL", {a, b, c, a}));
        EXPECT_FALSE(database.MovePoint(a, {-1, 0}).IsError());
        EXPECT_FALSE(database.RemoveObject(fence).IsError());
        transaction.Commit();
    }
    ASSERT_EQ(notices.size(), 1u);
    EXPECT_THAT(notices[0].added, ElementsAre(parcel));
    // A removed object keeps its record and is therefore reported as changed. The points b and c
    // are not named, although the new parcel stands on them.
    EXPECT_THAT(notices[0].changed, ElementsAre(a, fence));
    {
        CGDatabase::Transaction transaction(database);
        EXPECT_FALSE(database.EraseObject(parcel).IsError());
        // Erasing the parcel takes c along, since nothing else stands on that plain corner.
        // Dropping the transaction must bring back both, without a notice.
        EXPECT_EQ(database.GetLiveObject(c), nullptr);
    }
    EXPECT_EQ(notices.size(), 1u);
    EXPECT_TRUE(Get(parcel).IsLive());
    EXPECT_THAT(database.FindObjectsOnPoint(c), ElementsAre(parcel));
}

TEST_F(DatabaseTest, WhatWasRemovedComesOnlyToThoseWhoNameIt)
{
    const OBJHANDLE a = AddCorner(0, 0), b = AddCorner(0, 10);
    MapObject fence = Shape("FENCE", {a, b});
    Set(fence, "_number", "7");
    const OBJHANDLE removed = database.AddObject(fence);
    ASSERT_FALSE(database.RemoveObject(removed).IsError());
    const OBJHANDLE present = database.AddObject(fence); // one that was removed is no duplicate
    ASSERT_TRUE(present);

    // Asks the same question in six ways. The parameter is generic because the database and
    // WithRemoved() are searched alike. The window from y = 4 to 6 crosses the fence between its
    // corners at 0 and 10, so it is found by its line and not by an end point.
    const auto findAll = [&](const auto& search) {
        std::vector<OBJHANDLE> visited;
        search.ForEachObject(OBJSEL::Lines, [&](const MapObject& object) { visited.push_back(object.handle); });
        const auto ofCode = search.GetObjectsOfCode(Code("FENCE"));
        return std::vector{visited,
                           {ofCode.begin(), ofCode.end()},
                           search.FindByNumber(Code("FENCE"), "7"),
                           search.FindInExtent({-1, 4, 1, 6}),
                           search.FindObjectsOnPoint(a),
                           search.FindObjectsOnSegment(a, b)};
    };
    EXPECT_THAT(findAll(database), testing::Each(ElementsAre(present)));
    EXPECT_THAT(findAll(database.WithRemoved()), testing::Each(ElementsAre(removed, present)));
    EXPECT_EQ(database.CountObjects(OBJSEL::Lines), 1u);
    EXPECT_EQ(database.WithRemoved().CountObjects(OBJSEL::Lines), 2u);
}

TEST_F(DatabaseTest, RefusesALineThatStandsThereAlready)
{
    const OBJHANDLE a = AddCorner(0, 0), b = AddCorner(0, 10);
    MapObject fence = Shape("FENCE", {a, b});
    Set(fence, "_number", "7a");
    EXPECT_TRUE(database.AddObject(fence));
    // Differs from the stored number only in case, which still makes a duplicate, but one that is
    // refused only on request. With another number the same shape is accepted.
    Set(fence, "_number", "7A");
    EXPECT_FALSE(database.AddObject(fence, {.refuseDuplicates = true}));
    EXPECT_TRUE(database.AddObject(fence));
    Set(fence, "_number", "8");
    EXPECT_TRUE(database.AddObject(fence, {.refuseDuplicates = true}));
    // There is no point with this index, so the object is refused without any option.
    fence.EditParts().visible.back().point = 1000;
    EXPECT_FALSE(database.AddObject(fence));
}

TEST_F(DatabaseTest, FindsObjectsByPlaceInTableOrder)
{
    const OBJHANDLE a = AddCorner(0, 0), b = AddCorner(0, 3000), c = AddCorner(5, 5);
    const OBJHANDLE stone = database.AddObject(MapObject(Code("STONE"), {5, 5}));
    const OBJHANDLE road = database.AddObject(Shape("FENCE", {a, b}));
    const OBJHANDLE yard = database.AddObject(Shape("PARCEL", {a, c, stone, a}));
    MapObject arc = Shape("FENCE", {a, c, b});
    arc.EditParts().visible[0].flags = VertexFlag::ArcStart;
    const OBJHANDLE bow = database.AddObject(arc);
    // The search goes by extent, not by the exact line: at this height the arc itself runs near x
    // = 622, far outside the window, but its box starts at x = 0.
    EXPECT_THAT(database.FindInExtent({-1, 1500, 1, 1501}), ElementsAre(road, bow));
    // The answer comes by kind, points before lines before areas, so bow stands before yard
    // although it was stored later.
    EXPECT_THAT(database.FindInExtent({4, 4, 6, 6}), ElementsAre(c, stone, bow, yard));
    EXPECT_THAT(database.FindPointsNear({5.05, 5}, 0.1), ElementsAre(c, stone));
    EXPECT_THAT(database.FindObjectsOnSegment(stone, a), ElementsAre(yard));
    // The bow also joins a and b, but by way of c, so they are not neighbours in it.
    EXPECT_THAT(database.FindObjectsOnSegment(a, b), ElementsAre(road));
    EXPECT_THAT(database.FindObjectsOnSegment(c, b, OBJSEL::Areas), IsEmpty());
    // The circle through (0, 0), (5, 5) and (0, 3000) has its centre at (-1495, 1500) and a radius
    // of 2117.79, which puts its rightmost point at 622.79.
    EXPECT_NEAR(database.GetExtent(Get(bow)).maxX, 622.79, 0.01);
}

TEST_F(DatabaseTest, LoadingKeepsPositionsAndCompletesRelations)
{
    std::vector<MapObject> objects;
    objects.emplace_back(Code("DEED"));
    objects.emplace_back(Code("CORNER"), CQvPoint2{1, 1});
    objects.emplace_back(Code("STONE"), CQvPoint2{2, 2});
    objects.push_back(objects.back());
    objects.back().flags = ObjectFlag::Original;
    for (int i : {2, 3})
        Set(objects[i], "_identifier", "A1");
    const RELATIONSTC* deeds = codes->GetRelation("Deeds");
    // Indices count within a kind: the corner is point 0, the stone point 1 and its original
    // version point 2.
    const OBJHANDLE deed(ObjectKind::Info, 0), stone(ObjectKind::Point, 1), original(ObjectKind::Point, 2);
    // Lists the stone twice and an area that does not exist. The load has to keep one entry, drop
    // the dangling one and add the matching entry to the stone.
    objects[0].EditParts().relations = {
        {deeds, stone, false}, {deeds, OBJHANDLE(ObjectKind::Area, 9), false}, {deeds, stone, false}};
    ASSERT_FALSE(database.Load({}, objects).IsError());
    EXPECT_THAT(Get(stone).Parts().relations, ElementsAre(OBJRELSTC{deeds, deed, true}));
    EXPECT_THAT(Get(deed).Parts().relations, ElementsAre(OBJRELSTC{deeds, stone, false}));
    // The two were never linked by hand; the load pairs them by their common identifier.
    EXPECT_EQ(Get(stone).original, original);
    EXPECT_EQ(database.FindByIdentifier("A1")->handle, stone);
    EXPECT_EQ(database.FindByIdentifier("A1", true)->handle, original);
    EXPECT_EQ(database.GetLiveVersion(Get(original))->handle, stone);
}

TEST_F(DatabaseTest, WhatAFileHoldsWithoutIdentifierCountsAsEnteredHere)
{
    std::vector<MapObject> objects{MapObject(Code("STONE"), {1, 1}), MapObject(Code("CORNER"), {2, 2})};
    objects[0].flags = ObjectFlag::Graphic;
    ASSERT_FALSE(database.Load({}, objects).IsError());
    const MapObject &stone = Get({ObjectKind::Point, 0}), &corner = Get({ObjectKind::Point, 1});
    // The load must have given the stone an identifier under which it can be found.
    EXPECT_EQ(database.FindByIdentifier(stone.ValueOf("_identifier")), &stone);
    EXPECT_TRUE(database.GetObjectRights(stone).Has(CodeRight::Erase));
    EXPECT_FALSE(stone.flags.Has(ObjectFlag::Graphic)); // more than its drawing is new
    // A plain corner has no identifier by nature, so the lack of one says nothing about where it
    // came from.
    EXPECT_FALSE(corner.flags.Has(ObjectFlag::Entered));
}

TEST_F(DatabaseTest, DamagedReferencesLeaveTheOpenJobAsItIs)
{
    const OBJHANDLE corner = AddCorner(1, 1);
    std::vector<MapObject> objects{MapObject(Code("CORNER"), {2, 2}), Shape("FENCE", {corner, corner})};
    objects[0].original = OBJHANDLE(ObjectKind::Point, 77);
    // A vertex without its point makes the whole load fail, and the earlier corner at (1, 1) must
    // still be there. The missing original version alone does no such harm: once the fence is gone
    // the load succeeds and just clears that link.
    objects[1].EditParts().visible[1].point = 4'000'000'000;
    EXPECT_TRUE(database.Load({}, objects).IsError());
    EXPECT_EQ(Get(corner).position, (CQvPoint2{1, 1}));
    objects.pop_back();
    EXPECT_FALSE(database.Load({}, objects).IsError());
    EXPECT_FALSE(Get(corner).original);
}

TEST_F(DatabaseTest, OneOriginalVersionBelongsToOneObject)
{
    std::vector<MapObject> objects(4, MapObject(Code("CORNER"), {1, 1}));
    // Two corners claim the same original version, and the first one keeps it. The last record
    // claims one that is erased and gets none.
    objects[0].original = objects[1].original = OBJHANDLE(ObjectKind::Point, 2);
    objects[2].flags = ObjectFlag::Original;
    objects[3].flags = ObjectFlag::Original | ObjectFlag::Erased;
    objects.push_back(objects[0]);
    objects[4].original = OBJHANDLE(ObjectKind::Point, 3);
    ASSERT_FALSE(database.Load({}, objects).IsError());
    EXPECT_TRUE(Get({ObjectKind::Point, 0}).original);
    EXPECT_FALSE(Get({ObjectKind::Point, 1}).original);
    EXPECT_FALSE(Get({ObjectKind::Point, 4}).original);
}

TEST_F(DatabaseTest, APartnerCountsAsChangedUntilTheEditIsReverted)
{
    const OBJHANDLE deed = AddDownloaded(MapObject(Code("DEED")), "D");
    const OBJHANDLE stone = AddDownloaded(MapObject(Code("STONE"), {1, 1}), "S");
    const auto relate = [&] {
        MapObject edited = Get(deed);
        edited.EditParts().relations = {{codes->GetRelation("Deeds"), stone, false}};
        EXPECT_FALSE(database.CommitObjectChange(edited).IsError());
    };
    relate();
    // The partner carries this one mark and gets no original version, since nothing but its
    // relations has changed.
    EXPECT_EQ(Get(stone).flags, ObjectFlags(ObjectFlag::RelationChanged));
    EXPECT_TRUE(Get(deed).flags.Has(ObjectFlag::RelationChanged));
    EXPECT_FALSE(Get(stone).original);
    EXPECT_FALSE(database.RevertObjects({&deed, 1}).IsError());
    EXPECT_THAT(Get(stone).Parts().relations, IsEmpty());
    EXPECT_EQ(database.CountChangedObjects(), 0u);
    // What the centre has heard of must be told again.
    database.SetExportState(true);
    relate();
    EXPECT_FALSE(database.RevertObjects({&deed, 1}).IsError());
    // After an export, reverting cannot simply clear the marks: the partner stays marked so that
    // the end of the relation is sent as well.
    EXPECT_TRUE(Get(stone).flags.Has(ObjectFlag::RelationChanged | ObjectFlag::RelationChangedExported));
}

TEST_F(DatabaseTest, GoingBackFromAnExportedChangeIsAChange)
{
    const OBJHANDLE stone = AddDownloaded(MapObject(Code("STONE"), {1, 1}), "S");
    ASSERT_FALSE(database.MovePoint(stone, {2, 2}).IsError());
    // Swaps the open mark for the exported one, as a hand-over to the centre does.
    database.SetObjectFlags(stone, ObjectFlag::Changed, ObjectFlag::ChangedExported); // handed in
    ASSERT_FALSE(database.RevertObjects({&stone, 1}).IsError());
    EXPECT_EQ(Get(stone).position, (CQvPoint2{1, 1}));
    // The centre now knows the position (2, 2), so being back at (1, 1) is a new change to report,
    // and the original version is kept.
    EXPECT_TRUE(Get(stone).flags.Has(ObjectFlag::Changed));
    EXPECT_EQ(database.CountChangedObjects(), 1u);
    EXPECT_TRUE(Get(stone).original);
}

TEST_F(DatabaseTest, APointStaysAsLongAsALineNeedsIt)
{
    const OBJHANDLE stone = AddDownloaded(MapObject(Code("STONE"), {1, 1}), "S");
    CGDatabase::Untracked fromCentre(database);
    // Done untracked, the removal belongs to the state that a revert goes back to. Reverting the
    // later restore therefore means removing the stone again, which is refused while the fence
    // stands on it.
    ASSERT_FALSE(database.RemoveObject(stone).IsError()); // at the centre
    fromCentre.End();
    ASSERT_FALSE(database.RestoreObject(stone).IsError());
    const OBJHANDLE fence = database.AddObject(Shape("FENCE", {stone, AddCorner(0, 9)}));
    EXPECT_TRUE(database.RevertObjects({&stone, 1}).IsError());
    EXPECT_TRUE(Get(stone).active);
    ASSERT_FALSE(database.EraseObject(fence).IsError());
    EXPECT_FALSE(database.RevertObjects({&stone, 1}).IsError());
    EXPECT_FALSE(Get(stone).active);
}

TEST_F(DatabaseTest, ANewObjectCanGoBackToWhatTheCentreAccepted)
{
    const OBJHANDLE stone = database.AddObject(MapObject(Code("STONE"), {1, 1}));
    ASSERT_FALSE(database.MovePoint(stone, {2, 2}).IsError());
    // Until the centre has accepted the stone there is no earlier version to return to, so moving
    // it keeps none.
    EXPECT_FALSE(Get(stone).original);
    database.SetObjectFlags(stone, ObjectFlag::Changed, ObjectFlag::ChangedExported); // handed in
    // Makes (2, 2) the accepted state; the next move keeps that as the original version, and the
    // revert ends there and not at (1, 1).
    database.AcceptExported();
    ASSERT_FALSE(database.MovePoint(stone, {3, 3}).IsError());
    EXPECT_TRUE(database.CheckEraseObject(Get(stone), true).IsError()); // it would come back
    ASSERT_FALSE(database.RevertObjects({&stone, 1}).IsError());
    EXPECT_EQ(Get(stone).position, (CQvPoint2{2, 2}));
    EXPECT_EQ(database.CountChangedObjects(), 0u);
}

// Else it would go into every later package.
TEST_F(DatabaseTest, ARelationThatTheCentreAcceptedIsNoChangeAnyMore)
{
    const OBJHANDLE stone = AddDownloaded(MapObject(Code("STONE"), {1, 1}), "S");
    const OBJHANDLE deed = AddDownloaded(MapObject(Code("DEED")), "D");
    MapObject tied = Get(deed);
    tied.EditParts().relations.push_back({codes->GetRelation("Deeds"), stone, false});
    ASSERT_FALSE(database.CommitObjectChange(std::move(tied)).IsError());
    // Turns each kind of open mark into its exported counterpart on all objects, as an export
    // would.
    for (const auto& [changed, exported] : qv::ExportMarks)
        database.SetAllObjectsFlags(changed, exported);
    database.AcceptExported();
    EXPECT_EQ(database.GetKnownRelations(Get(deed)), Get(deed).Parts().relations);
    EXPECT_EQ(database.GetKnownRelations(Get(stone)), Get(stone).Parts().relations);
    // Makes sure that the comparisons above were not between two empty lists.
    EXPECT_EQ(Get(stone).Parts().relations.size(), 1U);
}

TEST_F(DatabaseTest, PlainPointsGoWhenNothingStandsOnThem)
{
    const OBJHANDLE a = AddCorner(0, 0), b = AddCorner(0, 10), c = AddCorner(5, 5), d = AddCorner(6, 6);
    const OBJHANDLE stone = database.AddObject(MapObject(Code("STONE"), {7, 7}));
    database.AddObject(Shape("FENCE", {a, b}));
    // The corner a carries the fence, the stone has a record of its own even with nothing on it,
    // and an empty handle is simply turned down.
    for (const OBJHANDLE kept : {a, stone, OBJHANDLE()})
        EXPECT_FALSE(database.EraseUnusedVertexPoint(kept));
    EXPECT_TRUE(database.EraseUnusedVertexPoint(d));
    EXPECT_TRUE(Get(c).IsLive());
    EXPECT_TRUE(database.EraseUnusedVertexPoint(c));
    // A second attempt finds nothing left to erase.
    EXPECT_FALSE(database.EraseUnusedVertexPoint(c));
}

TEST_F(DatabaseTest, ADroppedTransactionTakesJobAndDrawingBack)
{
    {
        CGDatabase::Transaction transaction(database);
        JobData job;
        job.mapScale = 4;
        database.SetJob(job);
        database.Drawing().Add(CPrimText());
        EXPECT_EQ(database.GetScaleName(), "NMW1000");
    }
    EXPECT_EQ(database.GetScaleName(), "NMW500");
    {
        CGDatabase::Transaction transaction(database);
        // The job can be replaced as a whole or edited in place, and both ways must be undone when
        // the transaction is dropped.
        database.EditJob([](JobData& job) { job.mapScale = 4; });
        EXPECT_EQ(database.GetScaleName(), "NMW1000");
    }
    EXPECT_EQ(database.GetScaleName(), "NMW500");
    EXPECT_THAT(database.Drawing().Elements(), IsEmpty());
}

TEST_F(DatabaseTest, AValueAndAReasonForHavingNoneNeverStandTogether)
{
    MapObject parcel(Code("PARCEL"));
    const FIELDDEFSTC* use = codes->GetCodeFieldDef("USE", parcel.code);
    const FIELDDEFSTC* area = codes->GetCodeFieldDef("_area", parcel.code);
    parcel.EditParts().attributes = {{use, database.Texts().Add("garden"), {}, 3}};
    // The reason in round 3 gives way to the value there, and the one for the area goes too.
    // Rounds 1 and 3 remain and are renumbered to 0 and 1.
    parcel.EditParts().nilReasons = {{use, nullptr, 1, NILREASON::Missing},
                                     {use, nullptr, 3, NILREASON::Missing},
                                     {area, nullptr, 0, NILREASON::Unknown}};
    parcel.EditParts().visible =
        Shape("PARCEL", {AddCorner(0, 0), AddCorner(0, 9), AddCorner(9, 9), AddCorner(0, 0)}).Parts().visible;
    const auto check = [&](const MapObject& stored) {
        // Two repetitions are left, the first of them without a use.
        EXPECT_EQ(FindEntry(stored.Parts().attributes, "USE", 1)->value.View(), "garden");
        ASSERT_EQ(stored.Parts().nilReasons.size(), 1u);
        EXPECT_EQ(stored.Parts().nilReasons[0].occurrence, 0u);
    };
    check(Get(database.AddObject(parcel)));
    // The corner at (0, 0) was asked for twice but stored once, so three points make up the ring.
    // They are loaded in their old order, which keeps the vertex indices of the unprocessed parcel
    // valid.
    std::vector<MapObject> file{Get({ObjectKind::Point, 0}), Get({ObjectKind::Point, 1}), Get({ObjectKind::Point, 2}),
                                parcel};
    ASSERT_FALSE(database.Load({}, file).IsError());
    check(Get({ObjectKind::Area, 0}));
}

TEST_F(DatabaseTest, LinesOnAMovedCornerCountAsChanged)
{
    const OBJHANDLE a = AddCorner(0, 0), b = AddCorner(0, 10), c = AddCorner(5, 5);
    const OBJHANDLE fence = AddDownloaded(Shape("FENCE", {a, b}), "F");
    const OBJHANDLE other = AddDownloaded(Shape("FENCE", {b, c}), "O");
    ASSERT_FALSE(database.MovePoint(a, {1, 1}).IsError());
    EXPECT_TRUE(Get(fence).flags.Has(ObjectFlag::Changed));
    // Shares only b with the fence, and that corner did not move.
    EXPECT_FALSE(Get(other).flags.Has(ObjectFlag::Changed));
}

TEST_F(DatabaseTest, AMovedPointGetsANewDate)
{
    MapObject stone(Code("STONE"), {0, 0});
    Set(stone, "_modification_date", "2001-01-01 00:00:00");
    const OBJHANDLE handle = database.AddObject(stone);
    ASSERT_FALSE(database.MovePoint(handle, {1, 0}).IsError());
    // Dates are compared as text, which works because the year comes first.
    EXPECT_GT(Get(handle).ValueOf("_modification_date"), "2020");
}

TEST_F(DatabaseTest, APartnerCountsAsChangedWhileItsRelationsDiffer)
{
    const OBJHANDLE corner = AddCorner(0, 0);
    const OBJHANDLE fence = AddDownloaded(Shape("FENCE", {corner, AddCorner(0, 9)}), "F");
    const OBJHANDLE deed = AddDownloaded(MapObject(Code("DEED")), "D");
    const auto relate = [&](std::vector<OBJRELSTC> relations) {
        MapObject edited = Get(deed);
        edited.EditParts().relations = std::move(relations);
        EXPECT_FALSE(database.CommitObjectChange(std::move(edited)).IsError());
    };
    const OBJRELSTC link{codes->GetRelation("Deeds"), fence, false};
    relate({link});
    // Equality, not just a test for the mark: the fence may carry no other one.
    EXPECT_EQ(Get(fence).flags, ObjectFlags(ObjectFlag::RelationChanged));
    EXPECT_FALSE(Get(fence).original);
    relate({});
    EXPECT_TRUE(Get(fence).flags.IsEmpty());
    // The one that still counts is the deed, which was edited itself, even though its relations
    // are back to what they were.
    EXPECT_EQ(database.CountChangedObjects(), 1u);

    // The centre that was told of the relation must hear of its end.
    relate({link});
    // Adds the exported mark without clearing any other.
    database.SetObjectFlags(fence, {}, ObjectFlag::RelationChangedExported);
    EXPECT_FALSE(database.RevertObjects({&deed, 1}).IsError());
    EXPECT_TRUE(Get(fence).Parts().relations.empty());
    EXPECT_TRUE(Get(fence).flags.Has(ObjectFlag::RelationChanged));
}

TEST_F(DatabaseTest, WhoeverEditsAnObjectLosesItsOwnDrawing)
{
    MapObject stone(Code("STONE"), {0, 0});
    stone.EditParts().ownPrimitives = std::make_shared<CPrimObjContainer>();
    for (const char* scale : {"NMW500", "NMW1000"})
        stone.EditParts().symbolPlacements.push_back(
            {.scaleName = database.Texts().Add(scale), .kind = SYMBPLACESTC::Kind::OwnPrimitives});
    const OBJHANDLE handle = database.AddObject(stone);
    const auto formsAfterEdit = [&](int mapScale) {
        JobData job;
        job.mapScale = mapScale;
        database.SetJob(job);
        // Committing an unaltered copy counts as an edit too.
        EXPECT_FALSE(database.CommitObjectChange(Get(handle)).IsError());
        return Get(handle).Parts().symbolPlacements.size();
    };
    EXPECT_EQ(formsAfterEdit(8), 2u); // drawn from the code in 1:2000 anyway
    // In the scale of one of its drawings the edit drops both forms, not just the one for that
    // scale, and the primitives with them. This call must come second, as it leaves nothing to
    // keep.
    EXPECT_EQ(formsAfterEdit(4), 0u);
    EXPECT_FALSE(Get(handle).Parts().ownPrimitives);
}
