/*
 * Checks where the symbols of a code are placed, how unknown symbols are reported and replaced,
 * and how rows, fills and forms of an object's own are built. The codes come from a register text
 * below, which the fixture loads in place of the demonstration one. Most placements are compared
 * as text, so that a whole table of codes and shapes fits into one test. The row test bypasses the
 * register's symbols and fills in the structures by hand.
 */
#include "core/presentation/ownform.h"
#include "core/presentation/placementedits.h"
#include "core/presentation/symbolrows.h"
#include "core/presentation/symbols.h"
#include "presentationfixture.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/text/numbers.h"

#include <gmock/gmock.h>

using namespace qv;

namespace {

// Codes whose names tell the placement of their one symbol. ZABEK is 0.3 m wide at 1:500.
constexpr std::string_view Codes = R"([TABLICE]
WERSJA=V.9
SYSTEM=PLANORIS V
KATEGORIA=EGiB,Ewidencja
GRUPA=Corners,CORNERS,Corners
POLE=_code,1,2,8,0,0,Kod
KOD=100,CORNER,Corner,64,0,,0,0,0
GRUPA=Signs,SIGNS,Signs
POLE=_code,1,2,8,0,0,Kod
POLE=_identifier,2,1,8,0,0,Id
POLE=_number,10,1,2,0,0,Number
KOD=201,L1,,2,0,,255,0.18,2060,,100
SYMBOL=2,1,'STRZALKA',1,0,0,0
KOD=202,L2,,2,0,,255,0.18,2060,,100
SYMBOL=2,1,'STRZALKA',2,0,0,0
KOD=204,L4,,2,0,,255,0.18,2060,,100
SYMBOL=2,1,'STRZALKA',4,0,0,0
KOD=266,L66,,2,0,,255,0.18,2060,,100
SYMBOL=2,1,'STRZALKA',66,0,0,0
KOD=268,L68,,2,0,,255,0.18,2060,,100
SYMBOL=2,1,'STRZALKA',68,0,0,0
KOD=208,L8,,2,0,,255,0.18,2060,,100
SYMBOL=2,1,'STRZALKA',8,0,0,0
KOD=264,L64,,2,0,,255,0.18,2060,,100
SYMBOL=2,1,'STRZALKA',64,0,0,0
KOD=212,L512,,2,0,,255,0.18,2060,,100
SYMBOL=2,1,'STRZALKA',512,0,0,0
KOD=228,L128,,2,0,,255,0.18,2061,,100
SYMBOL=2,1,'STRZALKA',128,0,0,0
KOD=301,A1,,4,0,,255,0.18,2060,,100
SYMBOL=2,1,'STRZALKA',1,1,0,0
KOD=308,A8,,4,0,,255,0.18,2060,,100
SYMBOL=2,1,'STRZALKA',8,0,0,0
KOD=324,A1024,,4,0,,255,0.18,2061,,100
SYMBOL=2,1,'STRZALKA',1024,0,0,0
KOD=340,GRID,,4,0,,255,0.18,2060,,100
SYMBOL=2,1,'LAKA',1,1,0,0,0;0;20;20
KOD=341,BADGRID,,4,0,,255,0.18,2060,,100
SYMBOL=2,1,'LAKA',1,1,0,0,0;0;20;0
KOD=396,A4096,,4,0,,255,0.18,2060,,100
SYMBOL=2,1,'anything',4096,1,0,0
KOD=401,LOST,,1,0,,255,0.18,2060,,100
SYMBOL=2,1,'ABC',1,1,0,0
SYMBOL=2,2,_number,1,1,0,0
KOD=403,NAMED,,1,0,,255,0.18,2060,,100
OPIS=2,Field_with_a_long_name,Label,1,1,0,0,1,2,2,8,-1,_number
KOD=402,NONE,,1,0,,255,0.18,2060,,100
SYMBOL=2,1,'',1,1,0,0
)";

// The register text above replaces just the main file of the demonstration set. Pictures such as
// STRZALKA are used by name and are not defined in that text.
class SymbolsTest : public PresentationTest
{
public:
    SymbolsTest() : PresentationTest(Codes) {}

    // Writes each symbol as "north,east@angle" with the angle in grads, 400 to the full circle,
    // separated by spaces. A minus at the end marks a symbol that is not drawn. "0,15@100" is a
    // symbol 15 m east of the origin, turned by a quarter. No symbols give an empty text.
    std::string Placed(const MapObject& object) const
    {
        std::string text;
        for (const OBJSYMBSTC& symbol : BuildCodePresentation(database, object))
            text += (text.empty() ? "" : " ") + FormatGeneral(symbol.position.x, 3) + "," +
                    FormatGeneral(symbol.position.y, 3) + "@" + FormatGeneral(GMRad2Grad(symbol.angle), 3) +
                    (symbol.drawn ? "" : "-");
        return text;
    }
};

} // namespace

TEST_F(SymbolsTest, StandWhereTheirCodeWantsThem)
{
    const std::string corner = "0,0 0,30 10,30"; // east, then north
    const std::string square = "0,0+a 0,20a 20,20 20,0 0,0";
    // The first row spells out the tuple, and the rows in bare braces take their type from it. The
    // placement numbers can be added up: L66 is 2 + 64 and gives the start of L2 followed by both
    // corner symbols of L64. L68 is 4 + 64, but there the symbol at the end is turned half round
    // against L4, 200 instead of 0. BADGRID differs from GRID in a last grid number of 0 and falls
    // back to a single symbol in the middle, 10,10.
    for (const auto& [code, shape, expected] : {
             std::tuple("L1", corner, "0,15@100"),
             {"L1", std::string("0,0"), "0,0@100"},
             {"L2", corner, "0,0@100"},
             {"L2", "0,0* 0,30 10,30", ""},
             {"L4", corner, "10,30@0"},
             {"L66", corner, "0,0@100 0,30@300 0,30@0"}, // at the start, and on both sides of the corner
             {"L66", "0,0 0,1 10,1", "0,1@0"},           // no room on the short segment
             {"L68", corner, "10,30@200 0,30@300 0,30@0"},
             {"L8", corner, "0,30@250"},
             {"L8", "10,30 0,30 0,0", "0,30@250"}, // the same line, drawn the other way
             {"L64", corner, "0,30@300 0,30@0"},
             {"L512", corner, "0,30@0"},
             {"L128", "0,0a 0,30a 50,30", "0,15@100"},
             {"A1", square, "10,10@0"},
             {"A8", square, "0,0@350 0,20@250 20,20@150 20,0@50"},
             {"A8", "0,0+ 20,0 20,20 0,20 0,0", "0,0@350 20,0@50 20,20@150 0,20@250"},
             {"A1024", square, "10,10@100"},
             {"GRID", square, "0,10@0 10,10@0"},            // others would stick out
             {"GRID", "0,0+ 0,3 3,3 3,0 0,0", "1.5,1.5@0"}, // no room: one all the same
             {"BADGRID", square, "10,10@0"},
         }) {
        EXPECT_EQ(Placed(Make(code, shape)), expected) << code << " " << shape;
    }
}

TEST_F(SymbolsTest, UnknownOnesAreReportedAndReplaced)
{
    // No object uses a code yet, so there is nothing to report.
    EXPECT_EQ(GetMissingSymbolsText(database), "");
    // LOST asks for two symbols: ABC is named in the code itself, XYZ is read from the field
    // _number of the object.
    const OBJHANDLE lost = Add("LOST", "1,1", {{"_number", "XYZ"}});
    Add("LOST", "2,2", {{"_number", "XYZ"}});
    Add("NONE", "3,3");
    Add("A4096", "0,0+ 0,20 20,20 20,0 0,0");
    // Each name is listed once although two objects use it. The name in A4096 is left out, as that
    // placement fills the area and needs no picture.
    EXPECT_EQ(GetMissingSymbolsText(database), "Brak definicji symboli: ABC, XYZ. Zastąpiono symbolem 'PUNKT'."_pl);
    // Index 1 is the symbol named by the field; it gets the picture PUNKT in place of the unknown
    // one.
    EXPECT_EQ(BuildCodePresentation(database, Get(lost))[1].symbol->name, "PUNKT");
    EXPECT_EQ(Placed(Make("NONE", "3,3")), "");
}

TEST_F(SymbolsTest, LabelsOfLongFieldsKeepTheirPlacements)
{
    const OBJHANDLE point = Add("NAMED", "1,1", {{"_number", "7"}});
    // The second pass matters most: the placement stored by the first move has to be recognised
    // under the long field name. Otherwise the label would stay at 5,5 or appear twice.
    for (const CQvPoint2 place : {CQvPoint2{5, 5}, {6, 6}}) {
        const OBJDESCSTC label = BuildPresentation(database, Get(point)).labels.at(0);
        EXPECT_FALSE(SetDescPosition(database, point, label, place).IsError());
        const std::vector<OBJDESCSTC> labels = BuildPresentation(database, Get(point)).labels;
        ASSERT_EQ(labels.size(), 1u);
        EXPECT_EQ(labels[0].position, place);
    }
}

TEST_F(SymbolsTest, AFillNeedsNoPicture)
{
    const DisplayList list = Draw(Make("A4096", "0,0+ 0,20 20,20 20,0 0,0"));
    ASSERT_EQ(list.body.size(), 1u);
    // Five points, because the square is closed by repeating its first vertex. std::get throws if
    // the item is anything but a fill.
    EXPECT_EQ(std::get<FillItem>(list.body[0]).points.size(), 5u);
}

TEST_F(SymbolsTest, RowsLeaveEqualRestsAtBothEnds)
{
    // The symbol below holds plain pointers to this primitive and to the picture, so both must
    // live as long as it is used.
    CODEPRIMITIVESTC primitive;
    primitive.placement = SymbolPlacement::AlongLine;
    primitive.lineStyle = 0x10;
    def_symbol picture;
    picture.highest = {0.5, 0.5};
    picture.lowest = {0, 0};
    OBJSYMBSTC symbol;
    symbol.primitive = &primitive;
    symbol.symbol = &picture;
    // On 10 m with a spacing of 3 the row stands at 2, 5 and 8, which leaves 2 m at either end. On
    // 2 m one symbol stands in the middle, and 0.9 m is too short for any. A gap on the first
    // vertex takes out the first segment, so the row covers 10 to 20 and starts at 12. A spacing
    // of 0 gives no row instead of an endless one.
    for (const auto& [spacing, shape, expected] : {
             std::tuple(3.0, "0,0 0,10", "2 5 8"),
             {3.0, "0,0 0,2", "1"},
             {3.0, "0,0 0,0.9", ""},
             {3.0, "0,0* 0,10 0,20", "12 15 18"},
             {0.0, "0,0 0,10", ""},
         }) {
        primitive.spacing = spacing;
        const MapObject object = Make("L1", shape);
        std::string text;
        // The shapes run due east along north 0, so the east coordinate alone tells the place.
        for (const SymbolInsert& insert : PlaceSymbolRow(database, object, DrawnShape(database, object), symbol))
            text += (text.empty() ? "" : " ") + FormatGeneral(insert.position.y, 6);
        EXPECT_EQ(text, expected) << spacing << " " << shape;
    }
    // Some 100,000 symbols would be needed at this spacing on 10 m; the row stops at
    // LongestSymbolRow.
    primitive.spacing = 0.0001;
    const MapObject endless = Make("L1", "0,0 0,10");
    EXPECT_EQ(PlaceSymbolRow(database, endless, DrawnShape(database, endless), symbol).size(), LongestSymbolRow);
}

TEST_F(SymbolsTest, OwnFormsBelongToOneScale)
{
    MapObject object = Make("A1", "0,0+ 0,20 20,20 20,0 0,0");
    auto own = std::make_shared<CPrimObjContainer>();
    CPrimObjText text;
    // Each primitive carries the name of the scale it belongs to. NMW500 is picked at scale bit 2
    // and NMW1000 at 4.
    text.scaleName = database.Texts().Add("NMW500");
    text.text = database.Texts().Add(std::string(100, 'x'));
    text.justification = 5;
    own->texts.push_back(text);
    CPrimObjArc circle;
    circle.scaleName = database.Texts().Add("NMW1000");
    circle.kind = PrimitiveKind::Circle;
    circle.centre = {5, 5, 0};
    circle.radius = 2;
    own->arcs.push_back(circle);
    object.EditParts().ownPrimitives = own;

    const auto at500 = BuildPresentation(database, object).ownForm;
    ASSERT_EQ(at500->texts.size(), 1u);
    // Of the 100 letters 63 are kept.
    EXPECT_EQ(at500->texts[0].text.size(), 63u);
    // Justification 5 comes out as vertical alignment 2.
    EXPECT_EQ(at500->texts[0].verticalAlignment, 2);
    // The circle belongs to NMW1000 and must not turn up at this scale.
    EXPECT_TRUE(at500->polylines.empty());
    SetScale(4);
    const DisplayList at1000 = Draw(object);
    // The circle has its centre at 5,5 and radius 2, so 7,5 lies on its rim and is covered only if
    // the extent takes in the curve and not just the centre.
    EXPECT_TRUE(at1000.extent.Contains({7, 5})); // all around
    EXPECT_TRUE(BuildPresentation(database, object).ownForm->texts.empty());
    SetScale(8);
    // A scale for which the object has no primitives gives a null pointer, not an empty form, so
    // callers have to test it before use.
    EXPECT_EQ(BuildPresentation(database, object).ownForm, nullptr);
}
