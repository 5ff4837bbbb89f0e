// What comes out of drawings of other programs.
#include "drawings.h"
#include "qvcommon/dxf/importdxfentities.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/arcs.h"

#include <ctime>
#include <gmock/gmock.h>

using testing::DoubleNear;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// Takes the coordinates in the order of the drawing, right and then up, while points of this
// program have x up and y to the right. At(100, 205) is thus x = 205, y = 100.
MATCHER_P2(At, east, north, "")
{
    return std::abs(arg.y - east) < 1e-6 && std::abs(arg.x - north) < 1e-6;
}

// Expects one element of the type. If none came, an empty one is returned, so the test fails in
// its checks and not by taking the front of an empty vector.
template <typename Entity>
Entity ReadOne(const std::string& pairs)
{
    DrawingFile file;
    file.PutEntities(pairs);
    ListReader reader(file.Path());
    EXPECT_EQ(reader.LoadDxf().GetCode(), 0);
    const std::vector<Entity> all = reader.All<Entity>();
    EXPECT_THAT(all, SizeIs(1)) << pairs;
    return all.empty() ? Entity() : all.front();
}

// Centre (100, 200), radius 5, from 0 to 90 degrees.
const std::string arc = "0 ARC|10 100|20 200|40 5|50 0|51 90|";
// The normal of the plane points down, which turns the x axis of the element round: 3 becomes -3
// in the drawing.
const std::string mirrored = "210 0|220 0|230 -1|";

} // namespace

TEST(DxfReading, ArcsBendTheWayTheyDoInTheDrawing)
{
    const QvPoints3 plain = ReadOne<CQvDxfPolylineEntity>(arc).points;
    // An arc is three points: an end, the middle and the other end. The middle lies at 45 degrees,
    // 5 * sqrt(0.5) = 3.54 from the centre both ways.
    ASSERT_THAT(plain, SizeIs(3));
    EXPECT_THAT(plain[0], At(100, 205));
    EXPECT_THAT(plain[1], At(100 + 5 * std::sqrt(0.5), 200 + 5 * std::sqrt(0.5)));
    EXPECT_THAT(plain[2], At(105, 200));

    const QvPoints3 other = ReadOne<CQvDxfPolylineEntity>(arc + mirrored).points;
    ASSERT_THAT(other, SizeIs(3));
    EXPECT_THAT(other[0], At(-100, 205));
    EXPECT_THAT(other[1], At(-100 - 5 * std::sqrt(0.5), 200 + 5 * std::sqrt(0.5)));
    EXPECT_THAT(other[2], At(-105, 200));
}

TEST(DxfReading, BulgesOfMirroredPolylinesTurnRound)
{
    // Group 42 is the tangent of a quarter of the angle, so 1 is a half circle. It goes
    // counterclockwise from (0, 0) to (10, 0), therefore below the line, through (5, -5).
    const std::string line = "0 LWPOLYLINE|90 2|10 0|20 0|42 1|10 10|20 0|";
    EXPECT_THAT(ReadOne<CQvDxfPolylineEntity>(line).points[1], At(5, -5));
    EXPECT_THAT(ReadOne<CQvDxfPolylineEntity>(line + mirrored).points[1], At(-5, -5));
}

TEST(DxfReading, MirroredTextsAndSymbolsTurnWithTheDrawing)
{
    // Turning x round makes 180 - 30 = 150 degrees of the 30. The expected rotation has a full
    // circle added so that it is not negative.
    const auto text = ReadOne<CQvDxfTextEntity>("0 TEXT|10 3|20 4|40 2|1 a|50 30|" + mirrored);
    EXPECT_THAT(text.position, At(-3, 4));
    EXPECT_NEAR(text.rotation, -60 * qv::Degree + qv::FullCircle, 1e-9); // 150 degrees in the drawing

    const auto symbol = ReadOne<CQvDxfBlockInsertEntity>("0 INSERT|2 A|10 3|20 4|41 2|42 3|50 30|" + mirrored);
    EXPECT_THAT(symbol.position, At(-3, 4));
    EXPECT_NEAR(symbol.rotation, -60 * qv::Degree + qv::FullCircle, 1e-9);
    EXPECT_EQ(symbol.xFactor, 2);
    // A rotation alone cannot mirror a symbol, so the reflection is kept as the sign of one
    // factor.
    EXPECT_EQ(symbol.yFactor, -3);
}

TEST(DxfReading, BlocksMayBeMirroredAndRepeated)
{
    DrawingFile file;
    // Two columns 10 apart and two rows 5 apart. The steps turn with the block: at 90 degrees a
    // column goes 10 up, to (3, 14), and a row 5 to the left, to (-2, 4). A factor of 0 is read as
    // 1.
    file.PutEntities("0 INSERT|2 A|10 3|20 4|41 -2|42 0|50 90|70 2|71 2|44 10|45 5");
    ListReader reader(file.Path());
    ASSERT_EQ(reader.LoadDxf().GetCode(), 0);
    const auto inserts = reader.All<CQvDxfBlockInsertEntity>();
    ASSERT_THAT(inserts, SizeIs(4));
    EXPECT_EQ(inserts[0].xFactor, -2);
    EXPECT_EQ(inserts[0].yFactor, 1);
    EXPECT_THAT(inserts[1].position, At(3, 14));
    EXPECT_THAT(inserts[2].position, At(-2, 4));
}

TEST(DxfReading, PointsWithoutAPlaneOfTheirOwnStayWhereTheyAre)
{
    // Points and ellipses are given in coordinates of the drawing itself, so the normal does not
    // move them.
    EXPECT_THAT(ReadOne<CQvDxfBlockInsertEntity>("0 POINT|10 3|20 4|" + mirrored).position, At(3, 4));
    // The normal still decides which way an ellipse runs. From (5, 4) a quarter goes down to (3,
    // 3), not up to (3, 5).
    const auto ellipse =
        ReadOne<CQvDxfPolylineEntity>("0 ELLIPSE|10 3|20 4|11 2|21 0|40 0.5|41 0|42 1.5707963267948966|" + mirrored);
    EXPECT_THAT(ellipse.points.front(), At(5, 4));
    EXPECT_THAT(ellipse.points.back(), At(3, 3));
}

TEST(DxfReading, SplinesAreTheCurveAndNotItsControlPoints)
{
    // With four knots at 0 and four at 1 this is a Bézier curve. In the middle x = (3 * 3 + 3) / 8
    // = 1.5 and y = (3 * 3 + 3 * 3) / 8 = 2.25, although none of the control points lies there.
    const std::string controls = "10 0|20 0|10 0|20 3|10 3|20 3|10 3|20 0|";
    const auto computed =
        ReadOne<CQvDxfPolylineEntity>("0 SPLINE|70 8|71 3|40 0|40 0|40 0|40 0|40 1|40 1|40 1|40 1|" + controls);
    EXPECT_EQ(computed.form, CQvDxfPolylineEntity::Form::Curve);
    EXPECT_THAT(computed.points.front(), At(0, 0));
    EXPECT_THAT(computed.points[4], At(1.5, 2.25));
    EXPECT_THAT(computed.points.back(), At(3, 0));
    // Two billion announced points are none as long as they do not come.
    EXPECT_THAT(ReadOne<CQvDxfPolylineEntity>("0 SPLINE|73 2000000000|" + controls).points, SizeIs(4));
    // Groups 11 and 21 are points the curve passes through; when present they are taken instead of
    // the four control points.
    EXPECT_THAT(ReadOne<CQvDxfPolylineEntity>("0 SPLINE|74 2|" + controls + "11 7|21 7|11 8|21 8|").points, SizeIs(2));
}

// The line has three vertices, and closing it adds the first again as a fourth. Bit 2 means
// closed: it is looked for in group 71 where there is one, as in "70 2|71 1", which stays open,
// and otherwise in group 70.
TEST(DxfReading, AMultilineIsClosedWhereItsFlagsSaySo)
{
    // Group 70 is the side on which the lines lie, but in files without flags of their own.
    for (const auto& [groups, points] : {std::pair("70 0|71 3|", 4U), {"70 2|71 1|", 3U}, {"70 2|", 4U}, {"70 1|", 3U}})
        EXPECT_THAT(ReadOne<CQvDxfPolylineEntity>("0 MLINE|" + std::string(groups) +
                                                  "10 0|20 0|30 0|11 0|21 0|11 5|21 0|11 5|21 5|")
                        .points,
                    SizeIs(points))
            << groups;
}

TEST(DxfReading, AFittedPolylineKeepsTheComputedPoints)
{
    // The vertex with flag 16 is a control point of the curve and is left out; those with 8 were
    // computed from it and stay. Layer and colour come from the polyline, not from its vertices or
    // its end.
    const auto line = ReadOne<CQvDxfPolylineEntity>("0 POLYLINE|8 A|62 1|70 4|0 VERTEX|8 B|62 2|10 9|20 9|70 16|"
                                                    "0 VERTEX|10 1|20 1|70 8|0 VERTEX|10 2|20 2|70 8|0 SEQEND|8 0|");
    EXPECT_THAT(line.points, SizeIs(2));
    EXPECT_EQ(line.layer, "A");
    EXPECT_EQ(line.colour, qv::Colour::FromRgb(255, 0, 0));
}

TEST(DxfReading, TextsReadAsPeopleReadThem)
{
    const auto read = [](const char* name, const std::string& value) {
        return ReadOne<CQvDxfTextEntity>("0 " + std::string(name) + "|10 1|20 1|1 " + value + "|").text;
    };
    // Three percent signs stand for one, and an unknown or unfinished code stays as written.
    EXPECT_EQ(read("TEXT", "50%%%"), "50%");
    EXPECT_EQ(read("TEXT", "10%%d"), "10°"_pl);
    EXPECT_EQ(read("TEXT", "%%uUnder%%u"), "Under");
    EXPECT_EQ(read("TEXT", "\\U+017B\\U+00F3\\U+0142w"), "Żółw"_pl);
    // Formatting goes and its text stays; a new paragraph becomes a bar.
    EXPECT_EQ(read("MTEXT", "{\\fArial;Abc}\\PDef"), "Abc|Def");
    EXPECT_EQ(read("MTEXT", "\\{x\\}"), "{x}");
    EXPECT_EQ(read("MTEXT", "\\H2.5x;Big"), "Big");
    // The two parts of a stacked text get a space before each, or they would run into the number
    // beside them.
    EXPECT_EQ(read("MTEXT", "{\\H0.7x;\\S187.54^186.2;} m"), " 187.54 186.2 m");
    EXPECT_EQ(read("MTEXT", "a\\Nb"), "a|b");
    EXPECT_EQ(read("MTEXT", "C:\\\\Plany"), "C:\\Plany");
    // Six percent signs give two, and the "d" after them is not read again as a degree sign. 185
    // is the number of a letter in the code page.
    EXPECT_EQ(read("TEXT", "%%185 %%%%%%d 50%%"), "ą %%d 50%%"_pl);
    EXPECT_EQ(read("TEXT", "500 m\\U+00B2"), "500 m2");
}

TEST(DxfReading, LettersAreRightWhateverProgramWroteThem)
{
    const auto read = [](const std::string& start, const std::string& value) {
        DrawingFile file;
        qv::DxfOutput out;
        out.Pairs("0 SECTION|2 HEADER|" + start + "0 ENDSEC|0 SECTION|2 ENTITIES|0 TEXT|10 1|20 1|1 " + value +
                  "|0 ENDSEC|0 EOF");
        // The mark of UTF-8 stands at the start even when the text is in another encoding, so it
        // cannot decide how letters are read.
        file.PutText("\xEF\xBB\xBF" + std::string(out.GetText()));
        ListReader reader(file.Path());
        EXPECT_EQ(reader.LoadDxf().GetCode(), 0);
        return reader.All<CQvDxfTextEntity>().at(0).text;
    };
    // Drawings before AC1021 keep their text in the code page named in the header; later ones use
    // UTF-8.
    const std::string older = "9 $ACADVER|1 AC1018|9 $DWGCODEPAGE|3 ";
    EXPECT_EQ(read(older + "ANSI_1252|", "PÓŁNOC"_pl), "PÓŁNOC"_pl); // could be UTF-8, but not of our letters
    // Here the text is UTF-8 although the header names a code page, and it has to be recognised as
    // such.
    EXPECT_EQ(read(older + "ANSI_1252|", "Łąka, 5 m²"), "Łąka, 5 m2"_pl);
    // The same letters have other numbers in this code page, so the bytes must be converted and
    // not just copied.
    EXPECT_EQ(read(older + "dos852|", "\x9D\xA5ka"), "Łąka"_pl);
    // A letter that the program's code page lacks becomes a question mark; the rest of the text is
    // kept.
    EXPECT_EQ(read("9 $ACADVER|1 AC1032|", "Łąka α"), "Łąka ?"_pl);
}

TEST(DxfReading, AnotherFormatIsCalledByItsName)
{
    // Both formats are known by their first bytes, and the message says which one it is instead of
    // complaining about wrong pairs.
    DrawingFile file;
    file.PutText("AutoCAD Binary DXF\r\n\x1A");
    EXPECT_THAT(ListReader(file.Path()).LoadDxf().GetMessage(), testing::HasSubstr("binarna"));
    file.PutText("AC1032");
    EXPECT_THAT(ListReader(file.Path()).LoadDxf().GetMessage(), testing::HasSubstr("DWG"));
}

TEST(DxfReading, ColumnsInATextDoNotMoveIt)
{
    // After group 101 the same group numbers describe the columns. Read as the text's own, they
    // would put it at (1, 0) with a height of 50.
    const auto text = ReadOne<CQvDxfTextEntity>("0 MTEXT|10 500|20 600|40 2|1 a|101 Embedded Object|10 1|20 0|11 500|"
                                                "21 600|40 50|44 9");
    EXPECT_THAT(text.position, At(500, 600));
    EXPECT_EQ(text.height, 2);
    // Lines of such a text lie 5/3 of its height apart; the 44 behind group 101 is not its factor.
    EXPECT_NEAR(text.lineSpacing, 2 * 5.0 / 3, 1e-9);
}

TEST(DxfReading, AJustifiedTextStandsAtItsSecondPoint)
{
    // Once group 72 or 73 is not 0, the text stands at the point in 11 and 21, and the first one
    // no longer counts.
    const std::string points = "10 1|20 1|11 5|21 5|1 a|";
    EXPECT_THAT(ReadOne<CQvDxfTextEntity>("0 TEXT|" + points).position, At(1, 1));
    EXPECT_THAT(ReadOne<CQvDxfTextEntity>("0 TEXT|72 1|" + points).position, At(5, 5));
    EXPECT_THAT(ReadOne<CQvDxfTextEntity>("0 TEXT|73 2|" + points).position, At(5, 5));
    // A fitted text runs between the two points, so both are kept.
    const auto fitted = ReadOne<CQvDxfTextEntity>("0 TEXT|72 5|" + points);
    EXPECT_THAT(fitted.position, At(1, 1));
    EXPECT_THAT(fitted.secondPoint, At(5, 5));
}

TEST(DxfReading, FillsHaveClosedContours)
{
    // A solid gives its corners in a zigzag, so the third and fourth change places; in the order
    // of the file the outline would cross itself.
    const auto solid = ReadOne<CQvDxfHatchEntity>("0 SOLID|10 0|20 0|11 10|21 0|12 0|22 10|13 10|23 10|");
    EXPECT_THAT(solid.outline, testing::ElementsAre(At(0, 0), At(10, 0), At(10, 10), At(0, 10), At(0, 0)));

    // The first contour is a line from (0, 0) to (10, 0) and a half circle back over (5, 5): four
    // points with the closing one. The second is a closed triangle inside it, four points again,
    // so the hole starts at index 4.
    const auto hatch = ReadOne<CQvDxfHatchEntity>(
        "0 HATCH|2 SOLID|91 2|92 1|93 2|72 1|10 0|20 0|11 10|21 0|72 2|10 5|20 0|40 5|50 0|51 180|73 1|97 0|"
        "92 18|72 0|73 1|93 3|10 4|20 1|10 6|20 1|10 5|20 2|97 0|");
    ASSERT_THAT(hatch.outline, SizeIs(8));
    EXPECT_TRUE(hatch.outline[0].flags.Has(VertexFlag::OuterContour));
    EXPECT_TRUE(hatch.outline[1].flags.Has(VertexFlag::ArcStart));
    EXPECT_THAT(hatch.outline[2], At(5, 5));
    EXPECT_TRUE(hatch.outline[4].flags.Has(VertexFlag::Hole));
}

TEST(DxfReading, BlocksHoldWhatTheBlocksInThemShow)
{
    DrawingFile file;
    // The blocks are resolved after reading, since "Outer" uses "inner" before it is defined.
    // "Outer" also inserts itself, which must not go on without end.
    file.Put("0 SECTION|2 BLOCKS|0 BLOCK|2 Outer|10 1|20 1|0 INSERT|2 inner|10 2|20 1|41 2|50 90|"
             "0 INSERT|2 outer|10 0|20 0|0 ENDBLK|"
             "0 BLOCK|2 Inner|10 0|20 0|0 LINE|10 0|20 0|11 1|21 0|0 TEXT|10 0|20 0|1 a|7 unknown|0 ENDBLK|0 ENDSEC|"
             "0 SECTION|2 ENTITIES|0 ENDSEC|0 EOF");
    ListReader reader(file.Path());
    ASSERT_EQ(reader.LoadDxf().GetCode(), 0);
    // Upper and lower case make no difference in names.
    const CQvDxfBlock* outer = reader.Definitions().blocks.Find("OUTER");
    ASSERT_TRUE(outer);
    // The line of "Inner" is doubled to (2, 0), turned to (0, 2) and moved by (2, 1), then the
    // base point (1, 1) is taken off: from (1, 0) to (1, 2) in the drawing. The block's insertion
    // of itself adds no second line.
    ASSERT_THAT(outer->lines, SizeIs(1));
    // x up is the right of the drawing, y right is its lower side.
    EXPECT_THAT(outer->lines[0].points, testing::ElementsAre(At(0, 1), At(-2, 1)));
    ASSERT_THAT(outer->texts, SizeIs(1));
    // The style of the text is not defined, so it gets the default font.
    EXPECT_EQ(outer->texts[0].fontFile, "Arial.ttf");
}

TEST(DxfReading, ABlockWhoseElementsAllFailIsMissing)
{
    // A circle of negative radius fails. Two of them leave "None" without content, and the
    // attribute definition does not save it; "Single" with one failure is still found, and "Half"
    // keeps its line.
    const std::string circle = "|0 CIRCLE|10 0|20 0|40 -1", line = "|0 LINE|10 0|20 0|11 1|21 0";
    DrawingFile file;
    file.Put("0 SECTION|2 BLOCKS|0 BLOCK|2 None" + circle + circle + "|0 ATTDEF|1 a|0 ENDBLK|0 BLOCK|2 Single" +
             circle + "|0 ENDBLK|0 BLOCK|2 Half" + line + circle +
             "|0 ENDBLK|0 ENDSEC|0 SECTION|2 ENTITIES|0 ENDSEC|0 EOF");
    ListReader reader(file.Path());
    ASSERT_EQ(reader.LoadDxf().GetCode(), 0);
    const qv::DxfTable<CQvDxfBlock>& blocks = reader.Definitions().blocks;
    EXPECT_FALSE(blocks.Find("NONE"));
    EXPECT_TRUE(blocks.Find("SINGLE"));
    EXPECT_THAT(blocks.Find("HALF")->lines, SizeIs(1));
}

// All copies together would fill the memory, and to make them only to drop them took minutes.
TEST(DxfReading, LargeArraysInManyBlocksDoNotHoldUpReading)
{
    std::string blocks = "0 BLOCK|2 Line|10 0|20 0|0 LINE|10 0|20 0|11 1|21 0|0 ENDBLK|";
    // One array is 300 * 300 = 90000 lines, and 2000 blocks would make 180 million.
    for (int i = 0; i < 2000; ++i)
        blocks += "0 BLOCK|2 " + std::to_string(i) + "|10 0|20 0|0 INSERT|2 line|10 0|20 0|70 300|71 300|0 ENDBLK|";
    DrawingFile file;
    file.Put("0 SECTION|2 BLOCKS|" + blocks + "0 ENDSEC|0 SECTION|2 ENTITIES|0 ENDSEC|0 EOF");
    ListReader reader(file.Path());
    const std::clock_t start = std::clock(); // of the processor, however busy the machine is
    EXPECT_EQ(reader.LoadDxf().GetCode(), 0);
    EXPECT_LT((std::clock() - start) / CLOCKS_PER_SEC, 10);
    // The first block must be whole, however the rest is limited.
    EXPECT_THAT(reader.Definitions().blocks.Find("0")->lines, SizeIs(90000));
}

TEST(DxfReading, BlocksAreToldApartByTheEndOfLongNames)
{
    // The two names are the same up to their 34th character, so shortening them by dropping the
    // end could make them one.
    const std::string start = "STUDZIENKA_KANALIZACYJNA_BETONOWA_";
    DrawingFile file;
    file.Put("0 SECTION|2 TABLES|0 TABLE|2 LAYER|0 LAYER|2 Pipes|62 1|0 ENDTAB|0 ENDSEC|0 SECTION|2 BLOCKS|0 BLOCK|2 " +
             start + "round|0 CIRCLE|8 Pipes|10 0|20 0|40 1|0 ENDBLK|0 BLOCK|2 " + start +
             "square|0 LINE|8 Pipes|62 0|10 0|20 0|11 1|21 1|0 ENDBLK|0 ENDSEC|0 SECTION|2 ENTITIES|0 INSERT|2 " +
             start + "Square|10 0|20 0|0 ENDSEC|0 EOF");
    ListReader reader(file.Path());
    ASSERT_EQ(reader.LoadDxf().GetCode(), 0);
    const qv::DxfTable<CQvDxfBlock>& blocks = reader.Definitions().blocks;
    ASSERT_EQ(blocks.Size(), 2U);
    // The name in the insertion is shortened like that of the block, or it would not be found.
    const CQvDxfBlock* square = blocks.Find(reader.All<CQvDxfBlockInsertEntity>().at(0).name);
    ASSERT_TRUE(square);
    EXPECT_LE(square->name.size(), qv::LongestDxfName);
    // Two points show that it is the line and not the circle of the other block.
    EXPECT_THAT(square->lines.at(0).points, SizeIs(2));
    // Colour 0 is taken from the insertion and stays open until then, while the circle without a
    // colour has that of its layer, red.
    EXPECT_EQ(square->lines[0].colour, qv::InheritedColour);
    EXPECT_EQ(blocks.begin()->lines.at(0).colour, qv::Colour::FromRgb(255, 0, 0));
}

TEST(DxfReading, WhatIsCutOffIsToldAndTheRestIsKept)
{
    // The second line ends with the file, so its last number may lack digits. It is dropped, and
    // the first line is kept.
    const std::string lines = "0 LINE|10 0|20 0|11 1|21 0|0 LINE|10 0|20 0|11 1|21 9";
    DrawingFile file;
    file.Put("0 SECTION|2 ENTITIES|" + lines);
    ListReader reader(file.Path());
    const CQvError error = reader.LoadDxf();
    // A warning, not an error: what was read can be used. The message names the section or table
    // in which the file breaks off.
    EXPECT_TRUE(error.IsWarning());
    EXPECT_THAT(error.GetMessage(), testing::HasSubstr("ENTITIES"));
    EXPECT_THAT(reader.entities, SizeIs(1));

    file.Put("0 SECTION|2 TABLES|0 TABLE|2 LAYER|0 LAYER|2 A");
    EXPECT_THAT(ListReader(file.Path()).LoadDxf().GetMessage(), testing::HasSubstr("LAYER"));
    file.PutText("\x89PNG\r\n");
    // A file that is no drawing at all is an error, because there is nothing to keep.
    EXPECT_TRUE(ListReader(file.Path()).LoadDxf().IsError());
}

TEST(DxfReading, ElementsWithoutSenseAreLeftOut)
{
    DrawingFile file;
    // Group 67 marks elements of the paper layout and 60 invisible ones. Numbers such as 1e300 are
    // finite but make no sense as a place or an angle.
    file.PutEntities("0 LINE|5 AB|10 0|20 0|0 3DFACE|10 0|0 CIRCLE|10 0|20 0|40 -1|0 ARC|10 0|20 0|40 1|50 1e300|51 0|"
                     "0 TEXT|10 0|20 0|1 |0 POINT|10 1e300|20 0|0 LINE|67 1|10 0|20 0|11 1|21 1|"
                     "0 LINE|60 1|10 0|20 0|11 1|21 1|0 POINT|10 1|20 1|50 1e18");
    ListReader reader(file.Path());
    EXPECT_EQ(reader.LoadDxf().GetCode(), 0);
    EXPECT_THAT(reader.entities, SizeIs(1));
    // Of nine elements one is kept and four errors are reported; loading as a whole still
    // succeeds.
    ASSERT_THAT(reader.errors, SizeIs(4));
    // The message names the element by its handle, group 5, so that it can be found in the
    // drawing.
    EXPECT_THAT(reader.errors[0].GetMessage(), testing::HasSubstr("'AB'"));
}

TEST(DxfReading, DefinitionsFollowTheirTables)
{
    DrawingFile file;
    file.Put(
        "0 SECTION|2 HEADER|9 $ACADVER|1 AC1021|9 $CELWEIGHT|370 25|9 $LTSCALE|40 2.0|0 ENDSEC|0 SECTION|2 TABLES|"
        "0 TABLE|2 LTYPE|70 1|0 LTYPE|2 DASHED|70 0|49 0.5|74 0|49 -0.25|74 4|75 133|340 AD|46 2|0 LTYPE|2 ONE|70 0|"
        "49 1|0 ENDTAB|0 TABLE|2 LAYER|70 1|0 LAYER|2 \xC5\x81\xC4\x85ka|62 -3|370 -3|70 0|0 ENDTAB|"
        "0 TABLE|2 STYLE|0 STYLE|5 AD|2 |70 1|3 qv.shx|0 STYLE|2 Drawn|70 0|50 15|3 txt.shx|0 ENDTAB|0 ENDSEC|"
        "0 SECTION|2 ENTITIES|0 LINE|6 dashed|48 3|10 0|20 0|11 1|21 1|0 ENDSEC|0 EOF");
    ListReader reader(file.Path());
    ASSERT_EQ(reader.LoadDxf().GetCode(), 0);
    const qv::DxfDefinitions& known = reader.Definitions();
    const CQvDxfLayerTable* layer = known.layers.Find("łąka"_pl);
    ASSERT_TRUE(layer);
    // A negative colour switches the layer off; the number without its sign is the colour, here 3
    // for green.
    EXPECT_TRUE(layer->isOff);
    EXPECT_EQ(layer->colour, qv::Colour::FromRgb(0, 255, 0));
    // The layer asks for the default width with -3, and the header gives it as 25 hundredths.
    EXPECT_EQ(layer->lineWidth, 0.25);
    ASSERT_TRUE(known.lineTypes.Find("dashed"));
    // The shape in the pattern finds its font file through the handle AD of a style, even though
    // that style has no name.
    EXPECT_THAT(FormatDxfLinePattern(known.lineTypes.Find("dashed")->pattern),
                testing::ElementsAre("0.500000000000000", "-0.250000000000000", "[OKRAG,qv.shx,s=2.000000000000000]"));
    // A pattern of one element has no gap to repeat, so the line type is not kept.
    EXPECT_FALSE(known.lineTypes.Find("ONE"));
    EXPECT_EQ(known.fontStyles.Find("Drawn")->fontFile, "Arial.ttf");
    // A font drawn by strokes is replaced, and its slant of 15 degrees becomes italic.
    EXPECT_NE(known.fontStyles.Find("Drawn")->trueTypeFlags & CQvDxfFontStyle::Italic, 0);
    // The scale of the whole drawing times that of the element: 2 * 3.
    EXPECT_EQ(reader.All<CQvDxfPolylineEntity>().at(0).lineScale, 6);
}

TEST(DxfReading, ChainsAreClosedOrOpen)
{
    DrawingFile file;
    file.PutEntities("0 LWPOLYLINE|70 1|10 0|20 0|10 9|20 0|10 9|20 9|0 LINE|10 0|20 0|11 1|21 1|0 TEXT|10 0|20 0|1 a");
    const auto [chains, error] = ImportDxfEntities(file.Path(), qv::DxfAxes::Drawing);
    ASSERT_THAT(chains.closed, SizeIs(1));
    // With the axes of the drawing x stays to the right: the second vertex is x = 9, y = 0, which
    // At takes as (0, 9).
    EXPECT_THAT(chains.closed[0][1], At(0, 9));
    // The line is the open chain; the text adds none.
    EXPECT_THAT(chains.open, SizeIs(1));
}
