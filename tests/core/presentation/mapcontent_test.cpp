/*
 * Tests the picture of a database that MapContent keeps: what a window finds and in which order,
 * and how changes, options, scales and labels arranged for one map affect it. Most tests add
 * objects, build the content and compare the handles found in a window. Some pass the notices of
 * the database on to Update through a listener, and after another scale Reset is called. The last
 * tests look at the overview, at symbols as a measure of legibility and at labels that quote
 * another object, two of these with small code tables of their own.
 */
#include "presentationfixture.h"

#include <functional>
#include <gmock/gmock.h>
#include <optional>

using namespace qv;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Keeps the order of the query and its repetitions, so a comparison checks the order of drawing
// and also how often an object is drawn.
std::vector<OBJHANDLE> ObjectsIn(const MapContent& content, const CQvRect& window)
{
    std::vector<OBJHANDLE> objects;
    for (const DrawnObject& drawn : content.Query(window))
        objects.push_back(drawn.key.object);
    return objects;
}

} // namespace

TEST_F(PresentationTest, ObjectsAreDrawnInTheOrderOfTheirCodes)
{
    // The objects are added in another order than the one expected below, so the order of adding
    // cannot pass for that of the codes.
    const OBJHANDLE corner = Add("GEPPGD", "0,0");
    const OBJHANDLE house = Add("GESBUD", "2,2 2,12 10,12 10,2 2,2");
    const OBJHANDLE parcel = Add("GESDZI", "0,0 0,30 30,30 30,0 0,0");
    const OBJHANDLE far = Add("GESDZI", "5000,0 5000,30 5030,30 5030,0 5000,0");
    const MapContent content(database, measure);
    // The ground below a house is hidden, so it stands in the picture twice.
    EXPECT_THAT(ObjectsIn(content, {0, 0, 30, 30}), ElementsAre(parcel, corner, house, house));
    // The window lies inside the parcel and touches none of its edges, yet the parcel must be
    // found.
    EXPECT_THAT(ObjectsIn(content, {5010, 10, 5011, 11}), ElementsAre(far));
    // Index 2 is the first of the two entries of the house: its blanking has to come before its
    // own lines, or it would hide them.
    EXPECT_EQ(content.Query({0, 0, 30, 30})[2].key.kind, DrawKind::Blanking);
}

TEST_F(PresentationTest, TheMapFollowsChanges)
{
    const OBJHANDLE house = Add("GESBUD", "2,2 2,12 10,12 10,2 2,2");
    MapContent content(database, measure);
    CQvRect changed;
    // Update returns the part of the map to be drawn anew, which is kept here for the checks that
    // follow.
    database.AddListener([&](const ChangeNotice& notice) { changed = content.Update(notice); });
    const CQvRect whole = content.GetWholeExtent();
    EXPECT_EQ(whole, content.GetList(house)->extent);

    // The point is moved, not the house, so the content has to find out which object uses it.
    EXPECT_FALSE(
        database.MovePoint(OBJHANDLE(ObjectKind::Point, Get(house).Parts().visible[1].point), {2, 500}).IsError());
    EXPECT_TRUE(changed.Contains({2, 500}));
    EXPECT_THAT(ObjectsIn(content, {1, 495, 3, 501}), ElementsAre(house, house));
    EXPECT_FALSE(database.EraseObject(house).IsError());
    EXPECT_THAT(ObjectsIn(content, {0, 0, 1000, 1000}), IsEmpty());
    // With its last object gone the extent must become empty and not stay at its former size.
    EXPECT_TRUE(content.GetWholeExtent().IsEmpty());
}

TEST_F(PresentationTest, TheMapEndsWithTheFarthestShownObjects)
{
    const auto addTree = [this](int north, int east) {
        return Add("BOPDRL", std::to_string(north) + "," + std::to_string(east));
    };
    CGDatabase::Untracked fromCentre(database); // else nothing would be left of the removed ones
    std::vector<OBJHANDLE> shown;
    // The grid is skewed by a tenth, as 0,4000 becomes 400,4000. The lowest values thus belong to
    // the tree at 0,0 alone and the highest to the one at 4400,4400.
    for (const int north : {0, 2000, 4000})
        for (const int east : {0, 2000, 4000})
            shown.push_back(addTree(north + east / 10, east + north / 10));
    // One tree lies far beyond each of the four sides, so counting any one of them would move the
    // extent.
    const std::array removed = {addTree(-9000, 2000), addTree(9000, 2000), addTree(2000, -9000), addTree(0, 9000)};
    fromCentre.End();
    for (const OBJHANDLE tree : removed) {
        EXPECT_FALSE(database.RemoveObject(tree).IsError());
        // A removed object, unlike an erased one, can still be fetched from the database. The
        // extent has to leave it out nevertheless.
        EXPECT_TRUE(database.GetLiveObject(tree));
    }
    const MapContent content(database, measure);
    CQvRect whole;
    for (const OBJHANDLE tree : shown)
        whole.Include(content.GetList(tree)->extent);
    EXPECT_EQ(content.GetWholeExtent(), whole);
}

TEST_F(PresentationTest, ListsOutliveTheSymbolsOfTheirScale)
{
    const OBJHANDLE tree = Add("BOPDRL", "5,5");
    MapContent content(database, measure);
    // The shared pointer keeps this list beyond the Reset below, as a drawing still under way
    // would.
    const std::shared_ptr<const DisplayList> before = content.GetList(tree);
    SetScale(8);
    content.Reset();
    // The size is read through the symbol of the item, so the old list must also keep alive the
    // symbols of scale 2.
    const auto sizeOf = [](const DisplayList& list) { return std::get<SymbolItem>(list.body.at(0)).symbol->size; };
    EXPECT_GT(sizeOf(*content.GetList(tree)), sizeOf(*before));
}

TEST_F(PresentationTest, ChangedObjectsShowTheirColoursAboveAllOthers)
{
    CGDatabase::Untracked fromCentre(database);
    const OBJHANDLE old = Add("GESDZI", "0,0+ 0,30 30,30 30,0 0,0", {{"_identifier", "A"}});
    const OBJHANDLE gone = Add("GESDZI", "0,0+ 0,20 30,20 30,0 0,0", {{"_identifier", "B"}});
    const OBJHANDLE house = Add("GESBUD", "2,2+ 2,12 10,12 10,2 2,2", {{"_identifier", "C"}});
    fromCentre.End();
    EXPECT_FALSE(database.RemoveObject(gone).IsError());
    // Get gives a copy to work on here; the database learns of the new number with
    // CommitObjectChange.
    MapObject changed = Get(old);
    EXPECT_NE(SetAttrValue(database, changed, "_number", "9"), SetResult::Refused);
    EXPECT_FALSE(database.CommitObjectChange(std::move(changed)).IsError());

    MapContent content(database, measure);
    // Without the colours the removed parcel is not drawn, and the changed one keeps its place
    // below the house.
    EXPECT_THAT(ObjectsIn(content, {0, 0, 30, 30}), ElementsAre(old, house, house));
    MapOptions colours;
    colours.colourChanges = colours.colourChanged = colours.colourRemoved = colours.colourOriginal = true;
    content.SetOptions(colours);
    // Unchanged objects come first, then the originals, then the removed and the changed object,
    // so that nothing unchanged covers a change.
    EXPECT_THAT(ObjectsIn(content, {0, 0, 30, 30}),
                ElementsAre(house, house, Get(gone).original, Get(old).original, gone, old));
    // The first item of the body has to be a line, since std::get throws on any other kind.
    const auto colourOf = [&](OBJHANDLE object) {
        return std::get<StrokeItem>(content.GetList(object)->body.at(0)).pen.colour;
    };
    EXPECT_EQ(colourOf(old), colours.changed);
    EXPECT_EQ(colourOf(gone), colours.removed);
    EXPECT_EQ(colourOf(Get(old).original), colours.original);
    EXPECT_EQ(colourOf(house), Colour());
}

TEST_F(PresentationTest, LabelsForThisMapOnlyGoWithTheNextChange)
{
    const OBJHANDLE parcel = Add("GESDZI", "0,0+ 0,30 30,30 30,0 0,0", {{"_number", "7"}});
    MapContent content(database, measure);
    std::vector<OBJDESCSTC> labels = content.GetPresentation(parcel).labels;
    labels.at(0).position = {300, 300};
    // The label is far outside its parcel, so the returned area must reach out to it, and a window
    // there must find the parcel.
    EXPECT_TRUE(content.SetTemporaryLabels(parcel, labels).Contains({300, 300}));
    EXPECT_THAT(ObjectsIn(content, {299, 299, 301, 301}), ElementsAre(parcel));
    EXPECT_TRUE(content.HasTemporaryLabels());
    // Dropping the labels has to return the place they leave, or the old text would stay on the
    // screen.
    EXPECT_TRUE(content.DropTemporaryLabels().Contains({300, 300}));
    EXPECT_FALSE(content.HasTemporaryLabels());
    EXPECT_THAT(ObjectsIn(content, {299, 299, 301, 301}), IsEmpty());
}

TEST_F(PresentationTest, ACodeInAnotherLookKeepsLabelsWhereTheyWerePut)
{
    const OBJHANDLE parcel = Add("GESDZI", "0,0+ 0,30 30,30 30,0 0,0", {{"_number", "7"}});
    // This object of another code shows at the end that hiding the code of the parcel leaves other
    // codes alone.
    const OBJHANDLE house = Add("GESBUD", "0,0+ 0,10 10,10 10,0 0,0");
    MapContent content(database, measure);
    std::vector<OBJDESCSTC> labels = content.GetPresentation(parcel).labels;
    labels.at(0).position = {300, 300};
    static_cast<void>(content.SetTemporaryLabels(parcel, labels));

    const CODESTC* code = Get(parcel).code;
    const std::array changed = {code};
    // The settings are changed directly, so the content does not learn of it until UpdateCodes is
    // called.
    codes->GetSettings(code)->colour = {0x123456};
    EXPECT_TRUE(content.UpdateCodes(changed).Contains({300, 300}));
    EXPECT_EQ(content.GetPresentation(parcel).colour, Colour{0x123456});
    EXPECT_EQ(content.GetPresentation(parcel).labels.at(0).position, (CQvPoint2{300, 300}));

    codes->GetSettings(code)->visible = false;
    // Nothing of the parcel is drawn any more, but the area must still hold the place where its
    // label was, so that it gets wiped.
    EXPECT_TRUE(content.UpdateCodes(changed).Contains({300, 300}));
    EXPECT_FALSE(content.GetList(parcel));
    EXPECT_TRUE(content.GetList(house));
}

TEST_F(PresentationTest, LabelsForThisMapOnlyLastInTheirScale)
{
    const OBJHANDLE parcel = Add("GESDZI", "0,0+ 0,30 30,30 30,0 0,0", {{"_number", "7"}});
    const OBJHANDLE other = Add("GESDZI", "0,50+ 0,80 30,80 30,50 0,50", {{"_number", "8"}});
    MapContent content(database, measure);
    std::vector<OBJDESCSTC> labels = content.GetPresentation(parcel).labels;
    labels.at(0).position = {300, 300};
    labels.push_back(labels[0]); // a copy
    labels.back().position = {900, 900};
    static_cast<void>(content.SetTemporaryLabels(parcel, labels));
    // An empty list is an arrangement too: this parcel is to show no labels, which differs from
    // having nothing arranged.
    static_cast<void>(content.SetTemporaryLabels(other, {}));
    // True when both copies of the moved label are found at their places and the other parcel
    // still has no labels.
    const auto isArranged = [&] {
        return ObjectsIn(content, {299, 299, 301, 301}) == std::vector{parcel} &&
               ObjectsIn(content, {899, 899, 901, 901}) == std::vector{parcel} &&
               content.GetPresentation(other).labels.empty();
    };
    const std::array codesOfBoth = {Get(parcel).code};
    // The ways run one after another on the same content, so each starts from what the former ones
    // have left. The arrangement has to outlast the whole row.
    const std::vector<std::pair<const char*, std::function<void()>>> ways = {
        {"changes coloured",
         [&] {
             MapOptions options;
             options.colourChanges = true;
             content.SetOptions(options);
         }},
        {"names of points", [&] { content.SetOptions({.pointNames = true}); }},
        {"a code in another look", [&] { static_cast<void>(content.UpdateCodes(codesOfBoth)); }},
        {"another drawing below", [&] { content.Reset(); }},
        {"another scale and back",
         [&] {
             // In scale 4 the labels arranged in scale 2 must be neither shown nor reported, but
             // they have to be there again when that scale returns.
             SetScale(4);
             content.Reset();
             EXPECT_FALSE(isArranged());
             EXPECT_FALSE(content.HasTemporaryLabels());
             SetScale(2);
             content.Reset();
         }},
    };
    for (const auto& [way, go] : ways) {
        go();
        EXPECT_TRUE(isArranged()) << way;
    }
    database.AddListener([&](const ChangeNotice& notice) { static_cast<void>(content.Update(notice)); });
    // The parcel is erased while another scale is shown, and its labels of scale 2 must go all the
    // same. Those of the other parcel stay, so HasTemporaryLabels is still true.
    SetScale(4);
    content.Reset();
    EXPECT_FALSE(database.EraseObject(parcel).IsError());
    SetScale(2);
    content.Reset();
    EXPECT_TRUE(content.HasTemporaryLabels());
    EXPECT_THAT(ObjectsIn(content, {299, 299, 301, 301}), IsEmpty());
}

// Their labels tell nothing about where they lie.
TEST_F(PresentationTest, ObjectsWithAFormOfTheirOwnAreFoundWhereItLies)
{
    MapObject parcel = Make("GESDZI", "0,0+ 0,30 30,30 30,0 0,0");
    auto form = std::make_shared<CPrimObjContainer>();
    CPrimObjArc circle;
    // The form is tied to the scale by name, so it takes the name of the scale now set in the
    // database.
    circle.scaleName = database.Texts().Add(database.GetScaleName());
    circle.kind = PrimitiveKind::Circle;
    // The circle lies some 9000 away from the parcel, so a search by the outline or the labels
    // would miss it.
    circle.centre = {9000, 5, 0};
    circle.radius = 2;
    circle.width = 3;
    form->arcs.push_back(circle);
    parcel.EditParts().ownPrimitives = form;
    const OBJHANDLE stored = database.AddObject(parcel);
    MapContent content(database, measure);
    const CQvRect there{8990, 0, 9010, 10};
    EXPECT_THAT(ObjectsIn(content, there), ElementsAre(stored));
    // The widest pen has to take in the width of own forms as well, here 3.
    EXPECT_GE(content.GetWidestPen(), 3);
    EXPECT_TRUE(content.GetWholeExtent().Contains({9001, 5}));
    MapOptions names;
    names.pointNames = true;
    content.SetOptions(names);
    EXPECT_THAT(ObjectsIn(content, there), ElementsAre(stored));
}

// While an import runs, the window shows what there is so far.
TEST_F(PresentationTest, WhatIsTakenBackLeavesNothingOnTheMap)
{
    const OBJHANDLE corner = Add("GEPPGD", "0,0");
    const MapContent content(database, measure);
    const CQvRect everywhere{-100, -100, 1000, 1000};
    // Held in an optional so that the test can end it at will. Nothing is committed, so reset
    // takes back what was added since it began.
    std::optional<CGDatabase::Transaction> change(std::in_place, database);
    const OBJHANDLE second = Add("GEPPGD", "500,0");
    // The test does not call Update, so the query itself has to show the state inside the open
    // transaction.
    EXPECT_THAT(ObjectsIn(content, everywhere), ElementsAre(corner, second));
    change.reset();
    change.emplace(database); // somebody stopped an import and goes on with another one
    EXPECT_THAT(ObjectsIn(content, everywhere), ElementsAre(corner));
    change.reset();
    EXPECT_THAT(ObjectsIn(content, everywhere), ElementsAre(corner));
}

TEST_F(PresentationTest, TheOwnDrawingOfTheJobIsFoundByPlace)
{
    const MapContent content(database, measure);
    // The own drawing has a query of its own, apart from that for objects.
    const auto count = [&](const CQvRect& window) { return content.GetDrawing().Query(window).size(); };
    const CQvRect here{0, 0, 10, 10}, there{500, 500, 510, 510};
    JobDrawing& drawing = database.Drawing();
    CPrimPolyline line;
    line.points = {{1, 1}, {2, 2}};
    line.layer = drawing.FindOrAddLayer("Szkic");
    line.width = 3;
    const PRIMHANDLE added = drawing.Add(line);
    drawing.Add(CPrimPoint{{}, 0, {505, 505}});
    EXPECT_EQ(count(here), 1u);
    EXPECT_GE(content.GetWidestPen(), 3);
    // The longer line now reaches from 1,1 to 506,506, so it is found in both windows, and the one
    // at 500 holds the line and the point.
    line.points.push_back({506, 506});
    drawing.Replace(added, line);
    EXPECT_EQ(count(here), 1u);
    EXPECT_EQ(count(there), 2u);
    // Hiding the layer takes out the line, while the point, which was not put on that layer, is
    // still counted.
    drawing.SetLayerVisible("Szkic", false);
    EXPECT_EQ(count(there), 1u);
    drawing.SetLayerVisible("Szkic", true);
    drawing.Remove(added);
    EXPECT_EQ(count(here), 0u);
    EXPECT_EQ(count(there), 1u);
}

namespace {

// A shape may turn up in several layers or parts, so the handles are sorted and repeated ones
// dropped. Expected lists must therefore be in the order of handles, not of drawing.
std::vector<OBJHANDLE> ObjectsIn(const Overview& overview)
{
    std::vector<OBJHANDLE> objects;
    for (const auto& part : overview)
        for (const OverviewPart::Layer& layer : part->layers)
            layer.shapes.ForEach([&](const PackedShapes::Shape& shape) { objects.push_back(shape.object); });
    std::ranges::sort(objects);
    objects.erase(std::ranges::unique(objects).begin(), objects.end());
    return objects;
}

} // namespace

TEST_F(PresentationTest, TheOverviewFollowsChanges)
{
    const OBJHANDLE tree = Add("BOPDRL", "5,5");
    const OBJHANDLE house = Add("GESBUD", "2,2 2,12 10,12 10,2 2,2");
    const OBJHANDLE far = Add("GESBUD", "9002,2 9002,12 9010,12 9010,2 9002,2");
    MapContent content(database, measure);
    database.AddListener([&](const ChangeNotice& notice) { static_cast<void>(content.Update(notice)); });
    const CQvRect here{0, 0, 20, 20}, everywhere{0, 0, 10000, 20};
    // The second argument limits how many squares may be packed in one call. If more are needed
    // there is no result, so the limit must be ample wherever the result is dereferenced.
    constexpr std::size_t all = 1000;
    EXPECT_THAT(ObjectsIn(*content.QueryOverview(here, all)), ElementsAre(tree, house));
    EXPECT_FALSE(content.QueryOverview(everywhere, 0)) << "one square is still to be packed";
    EXPECT_THAT(ObjectsIn(*content.QueryOverview(everywhere, all)), ElementsAre(tree, house, far));

    // The copy holds its parts by pointer. Update has to put new parts in place of the old ones
    // and not alter them, or this copy would lose the house.
    const Overview before = *content.QueryOverview(here, all);
    EXPECT_FALSE(database.EraseObject(house).IsError());
    EXPECT_THAT(ObjectsIn(*content.QueryOverview(here, all)), ElementsAre(tree));
    EXPECT_THAT(ObjectsIn(before), ElementsAre(tree, house)) << "a worker may still draw it";
}

namespace {

// The table has one code with a symbol and no line OPIS, so no description can supply a height.
struct WithoutLabels : PresentationTest
{
    WithoutLabels()
        : PresentationTest("[TABLICE]\nWERSJA=V.9\nSYSTEM=PLANORIS V\nKATEGORIA=EGiB,Ewidencja\n"
                           "GRUPA=Signs,SIGNS,Signs\nPOLE=_code,1,2,8,0,0,Kod\n"
                           "KOD=401,SIGN,,1,0,,255,0.18,2060,,100\nSYMBOL=2,1,'LAKA',1,1,0,0\n")
    {
    }
};

} // namespace

// The overview has no symbols, so it must wait until nobody could tell them.
TEST_F(WithoutLabels, SymbolsCountAsLegible)
{
    // The test adds no object, so the value has to come from the codes and their symbols.
    EXPECT_GT(MapContent(database, measure).GetTallestLabel(), 0.5);
}

namespace {

// The description of HOUSE takes its text from the number of the street at the other end of the
// relation At. The house has no number of its own, so what it shows comes from there.
struct QuotingLabels : PresentationTest
{
    QuotingLabels()
        : PresentationTest(
              "[TABLICE]\nWERSJA=V.9\nSYSTEM=PLANORIS V\nKATEGORIA=EGiB,Ewidencja\n"
              "GRUPA=Corners,CORNERS,Corners\nPOLE=_code,1,2,8,0,0,Kod\nKOD=100,CORNER,Corner,64,0,,0,0,0\n"
              "GRUPA=Signs,SIGNS,Signs\nPOLE=_code,1,2,8,0,0,Kod\nPOLE=_identifier,2,1,8,0,0,Id\n"
              "POLE=_number,10,1,2,0,0,Number\n"
              "KOD=401,STREET,,1,0,,255,0.18,2060,,100\n"
              "KOD=402,HOUSE,,1,0,,255,0.18,2060,,100\n"
              "OPIS=2,_number,Street,1,1,0.5,0.9,1,2,1.5,8,-1,_rel.[At]._number\n"
              "RELACJA=At,Street,House,,9\nOBIEKTY1=STREET\nOBIEKTY2=HOUSE\n")
    {
        // The street is a member with an initialiser, so it is already in the database when this
        // body runs and the relation can point to it.
        MapObject house = Make("HOUSE", "5,5");
        house.EditParts().relations.push_back({codes->GetRelation("At"), street, true});
        quoting = database.AddObject(std::move(house));
    }

    // A failed ASSERT leaves this function only; the test that called it goes on.
    void Rename(OBJHANDLE object, const char* name)
    {
        MapObject renamed = Get(object);
        EXPECT_NE(SetAttrValue(database, renamed, "_number", name), SetResult::Refused);
        ASSERT_FALSE(database.CommitObjectChange(std::move(renamed)).IsError());
    }

    // The street is far from the house at 5,5, so a changed area that holds that place must come
    // from the quoted label.
    const OBJHANDLE street = Add("STREET", "500,500", {{"_number", "Old"}});
    OBJHANDLE quoting;
};

} // namespace

TEST_F(QuotingLabels, FollowTheObjectThatTheyQuote)
{
    MapContent content(database, measure);
    ASSERT_EQ(content.GetPresentation(quoting).labels.at(0).text, "Old");
    CQvRect changed;
    database.AddListener([&](const ChangeNotice& notice) { changed = content.Update(notice); });
    Rename(street, "New");
    EXPECT_EQ(content.GetPresentation(quoting).labels.at(0).text, "New");
    EXPECT_TRUE(changed.Contains({5, 5})) << "the map there has to be drawn anew";
}

TEST_F(QuotingLabels, StayWhereTheyWerePutForThisMapOnlyUntilTheirOwnObjectChanges)
{
    MapContent content(database, measure);
    std::vector<OBJDESCSTC> labels = content.GetPresentation(quoting).labels;
    labels.at(0).position = {300, 300};
    static_cast<void>(content.SetTemporaryLabels(quoting, labels));
    database.AddListener([&](const ChangeNotice& notice) { static_cast<void>(content.Update(notice)); });
    // The change of the street alters the text but not the place, since the house itself has not
    // changed.
    Rename(street, "New");
    EXPECT_EQ(content.GetPresentation(quoting).labels.at(0).text, "New");
    EXPECT_THAT(ObjectsIn(content, {299, 299, 301, 301}), ElementsAre(quoting));
    // Now the house itself changes, which ends the arrangement and takes the label away from
    // 300,300.
    Rename(quoting, "7");
    EXPECT_THAT(ObjectsIn(content, {299, 299, 301, 301}), IsEmpty());
    EXPECT_FALSE(content.HasTemporaryLabels());
}
