/*
 * Checks how the text of a label is split and laid out, how its alignment and angle are converted,
 * and which segments of a conduit get labels. The layout tests need no database: they put one
 * label at the origin and compare the texts and bars as a string. The conduit tests build labels
 * from objects of the fixture. In the last of them a label moved by hand is stored with its
 * object, carried over to a changed shape by FollowSegments and then built again from that shape.
 */
#include "core/presentation/labellayout.h"
#include "core/presentation/labels.h"
#include "core/presentation/labelsegments.h"
#include "core/presentation/placementedits.h"
#include "presentationfixture.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/text/gmround.h"
#include "qvcommon/text/numbers.h"

#include <gmock/gmock.h>

using namespace qv;

namespace {

// Rounding comes first, so that the tiny remainders of sines and cosines print as 0 and the
// expected strings stay exact.
std::string Place(const CQvPoint2& point)
{
    return FormatGeneral(GMRound(point.x, -3), 6) + "," + FormatGeneral(GMRound(point.y, -3), 6);
}

// Texts with their places, then the bars.
std::string LayOut(std::string_view text, int vertical, int horizontal = 1, const CQvPoint2& leader = {})
{
    CODEDESCSTC definition;
    OBJDESCSTC label;
    label.definition = &definition;
    label.text = text;
    label.position = {0, 0};
    // At this angle the text runs along y and its lines are stacked along x. In the results the
    // first number is therefore the height of a line and the second the place along it.
    label.angle = Pi / 2;
    label.height = 1;
    label.verticalAlignment = vertical;
    label.horizontalAlignment = horizontal;
    label.leader = leader;
    const LabelLayout layout = LayOutLabel(label, EvenLetters());
    std::string result;
    for (const TextItem& item : layout.texts)
        result += item.text + " " + Place(item.position) + "; ";
    for (const QvPoints3& bar : layout.bars) {
        result += "bar";
        for (const CQvPoint3& point : bar)
            result += " " + Place(point);
        result += "; ";
    }
    return result;
}

} // namespace

TEST(LabelLayout, LinesEndAtBarsAndBreaks)
{
    const auto split = [](std::string_view text) {
        std::string result;
        for (const LabelLine& line : SplitDescriptionText(text))
            result += "[" + line.text + (line.underlined ? "_]" : "]");
        return result;
    };
    // Backslash and n, two characters here, end a line and underline it, while a bar ends it
    // without a line below. Bars beyond the second add no further empty line, and a text of one
    // bar gives no lines at all.
    for (const auto& [text, lines] : {std::pair("12", "[12]"),
                                      {"12\\n345", "[12_][345]"},
                                      {"A||B", "[A][][B]"},
                                      {"A|||B", "[A][][B]"},
                                      {"\\n12", "[_][12]"},
                                      {"A|", "[A][]"},
                                      {"", ""},
                                      {"|", ""}})
        EXPECT_EQ(split(text), lines) << text;
}

TEST(LabelLayout, StandsOnItsPlace)
{
    // With height 1 the lower line reaches up to 1, the bar lies 0.23 above it at 1.23, and the
    // next line stands another 0.23 higher at 1.46. Two lines are thus 2.46 high, and centred ones
    // start at -1.23 and 0.23. An empty underlined line takes the length of its bar from the line
    // below it.
    for (const auto& [text, vertical, expected] : {
             std::tuple("12", 1, "12 0,0; "),
             {"12", 2, "12 -0.5,0; "},
             {"12", 3, "12 -1,0; "},
             {"12\\n345", 1, "12 1.46,0; 345 0,0; bar 1.23,0 1.23,1.2; "},
             {"\\n12", 1, "12 0,0; bar 1.23,0 1.23,1.2; "},
             {"12|345", 2, "12 0.23,0; 345 -1.23,0; "},
         })
        EXPECT_EQ(LayOut(text, vertical), expected) << text << " " << vertical;
    // The leader goes to the nearer end of the first line, which needs no bar of its own.
    EXPECT_EQ(LayOut("12", 1, 1, {-5, 9}), "12 0,0; bar -5,9 -0.23,1.2 -0.23,0; ");
    // Aligned by its right end the text covers -1.2 to 0 along y, so the end nearer to the leader
    // at 9 is now 0, not 1.2.
    EXPECT_EQ(LayOut("12", 1, 3, {-5, 9}), "12 0,0; bar -5,9 -0.23,0 -0.23,-1.2; ");
}

TEST(LabelAlignments, AreKeptAsOneNumber)
{
    CODEDESCSTC definition;
    definition.verticalAlignment = 2;
    definition.horizontalAlignment = 1;
    for (int vertical = 1; vertical <= 3; ++vertical)
        for (int horizontal = 1; horizontal <= 3; ++horizontal) {
            // The number has a meaning only together with the definition, so both directions must
            // be given the same one.
            const LabelAlignment back =
                AlignmentFromType(AlignmentToType({vertical, horizontal}, definition), definition);
            EXPECT_EQ(std::pair(back.vertical, back.horizontal), std::pair(vertical, horizontal));
        }
    // Zero stands for the alignment of the definition itself, here 2 and 1.
    EXPECT_EQ(AlignmentToType({2, 1}, definition), 0);
    EXPECT_EQ(AlignmentFromType(11, definition).horizontal, 2);
}

TEST(LabelAngles, AreReadFromTheSouthAndTheEast)
{
    CODEDESCSTC definition;
    definition.turn = LabelTurn::Along;
    // Angles from 0 up to 3.0 stay, while 3.5 lies beyond pi and loses half a turn, and -0.5 gains
    // one. The function returns whether it has turned the angle.
    for (const auto& [angle, turned] : {std::pair(3.5, 3.5 - Pi), {3.0, 3.0}, {0.0, 0.0}, {-0.5, Pi - 0.5}}) {
        double result = angle;
        EXPECT_EQ(FlipDescAngle(definition, result), angle != turned);
        EXPECT_DOUBLE_EQ(result, turned);
    }
}

TEST_F(PresentationTest, EveryLongSegmentOfAConduitHasALabel)
{
    const auto labels = BuildDescriptions(database, Make("GULWOP", "0,0 0,30 40,30 40,0", {{"SSN", "0.11"}}));
    ASSERT_EQ(labels.size(), 3u);
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(labels[static_cast<std::size_t>(i)].number, i);
    EXPECT_EQ(Place(labels[1].position), "20,30");
    EXPECT_DOUBLE_EQ(labels[2].angle, Pi / 2); // runs west, is read towards the east
    // A gap keeps its number.
    const auto withGap = BuildDescriptions(database, Make("GULWOP", "0,0 0,30* 40,30 40,0", {{"SSN", "0.11"}}));
    // The gap begins at the second vertex, so segment 1 has no label and the numbers left are 0
    // and 2.
    ASSERT_EQ(withGap.size(), 2u);
    EXPECT_EQ(withGap[1].number, 2);
}

TEST_F(PresentationTest, LabelsStayWithTheirSegmentsWhenVerticesComeAndGo)
{
    const std::string line = "0,0 0,30 40,30 40,0";
    const OBJHANDLE pipe = Add("GULWOP", line, {{"SSN", "0.11"}});
    // The one of the middle segment is moved beside the end of that segment.
    EXPECT_FALSE(SetDescPosition(database, pipe, BuildDescriptions(database, Get(pipe)).at(1), {35, 31}).IsError());
    const auto labelsOf = [&](const std::string& shape) {
        MapObject changed = Make("GULWOP", shape, {{"SSN", "0.11"}});
        // The placements are worked out from the stored pipe and the new shape, and have to be in
        // the changed object before its labels are built.
        changed.EditParts().descriptionPlacements = FollowSegments(database, Get(pipe), changed);
        std::string text;
        auto labels = BuildDescriptions(database, changed);
        // Sorted by number, so that the expected strings do not depend on the order in which the
        // labels are built.
        std::ranges::sort(labels, {}, &OBJDESCSTC::number);
        for (const OBJDESCSTC& label : labels)
            text += std::to_string(label.number) + ":" + Place(label.position) + " ";
        return text;
    };
    // The moved label keeps its place 35,31 and takes the number of the segment now beside it,
    // such as 2 when a vertex is added in front. The others go to the middle of their segments:
    // 0,0 to 0,10 gives 0,5.
    for (const auto& [shape, labels] : {
             std::pair(line, "0:0,15 1:35,31 2:40,15 "),
             {"0,0 0,10 0,30 40,30 40,0", "0:0,5 1:0,20 2:35,31 3:40,15 "},    // a vertex before it
             {"0,0 0,30 20,30 40,30 40,0", "0:0,15 1:10,30 2:35,31 3:40,15 "}, // in its segment
             {"-9,0 0,0 0,30 40,30 40,0", "0:-4.5,0 1:0,15 2:35,31 3:40,15 "}, // in front of all
             {"0,30 40,30 40,0", "0:35,31 1:40,15 "},                          // the first one goes
             {"0,0 0,30 40,32 40,0", "0:0,15 1:35,31 2:40,16 "},               // a vertex moved
             {"40,0 40,30 0,30 0,0", "0:40,15 1:35,31 2:0,15 "},               // the line turned round
             {"0,0 0,30* 20,30 40,30 40,0", "0:0,15 2:35,31 3:40,15 "},        // a gap has no label
         })
        EXPECT_EQ(labelsOf(shape), labels) << shape;
}
