// Rounding of areas, their tolerances and the paper they are printed on.
#include "qvcommon/geometry/arearounding.h"
#include "qvcommon/geometry/areatolerance.h"
#include "qvcommon/geometry/envelopes.h"
#include "qvcommon/geometry/paperformat.h"

#include <gmock/gmock.h>

using testing::DoubleEq;
using testing::Pointwise;

TEST(AreaRounding, PartsAddUp)
{
    using enum QvRoundErrType;
    using enum GMRoundResult;
    struct Case
    {
        double whole;
        std::vector<double> parts;
        QvRoundErrType type;
        // Zero leaves the whole as the sum to reach; another value replaces it, so parts 5 and 5
        // of 10 become 6 and 6 for a total of 12.
        double total;
        GMRoundResult result;
        std::vector<double> rounded;
    };
    const Case cases[]{
        {10, {3.34, 3.33, 3.33}, Absolute, 0, Done, {3.4, 3.3, 3.3}},
        {10, {3.35, 3.35, 3.30}, Absolute, 0, Done, {3.4, 3.4, 3.2}},
        {10, {1.04, 3.44, 5.52}, BySize, 0, Done, {1.0, 3.4, 5.6}},
        {1.1, {0.04, 1.03}, Absolute, 0, Done, {0, 1.1}},
        {10, {0.14, 5.06, 4.87}, Absolute, 0, Done, {0.1, 5.1, 4.8}},
        {1, {0.2, 0.2}, Absolute, 0, PartsTooSmall, {0.2, 0.2}},
        {0.1, {0.24, 0.24}, Absolute, 0, PartsTooLarge, {0.24, 0.24}},
        {10, {5, 5}, Absolute, 12, Done, {6, 6}},
        {10, {10}, Absolute, 12.04, Done, {12}},
        {-1, {0.24}, Absolute, 0, NegativeWhole, {0.24}},
        {0, {}, Absolute, 0, Done, {}},
    };
    // When the result is not Done, the parts are expected back unchanged.
    for (const Case& c : cases) {
        const GMRoundedAreas rounded = GMRoundAreasInArea(c.whole, c.parts, c.type, -1, c.total);
        EXPECT_EQ(rounded.result, c.result) << c.whole;
        EXPECT_THAT(rounded.parts, Pointwise(DoubleEq(), c.rounded)) << c.whole;
    }
    EXPECT_EQ(GMRoundAreasInArea(10, cases[6].parts, Absolute, -1, 12).whole, 12);
}

TEST(AreaTolerance, BothRules)
{
    EXPECT_DOUBLE_EQ(GMDpMaxArea2005(10000), 30);
    std::vector<GMSurveyedVertex> square{{{0, 0}, 1}, {{10, 0}, 1}, {{10, 10}, 1}, {{0, 10}, 1}, {{0, 0}, 1}};
    EXPECT_DOUBLE_EQ(GetDpMaxArea2012(square).value(), 1);
    // A single vertex of class 2 is enough to raise the tolerance from 1 to 3, and one of class 3
    // leaves it without a value.
    square[2].accuracyClass = 2;
    EXPECT_DOUBLE_EQ(GetDpMaxArea2012(square).value(), 3);
    square[2].accuracyClass = 3;
    EXPECT_FALSE(GetDpMaxArea2012(square));
    EXPECT_FALSE(GetDpMaxArea2012(std::span(square).first(2)));
}

TEST(PaperFormat, Names)
{
    EXPECT_EQ(GMPaperFormat(200, 280), "A4 poziomo");
    EXPECT_EQ(GMPaperFormat(280, 200), "A4 pionowo");
    // A margin of 10 on both sides makes 220 by 300, more than the 210 by 297 mm of A4.
    EXPECT_EQ(GMPaperFormat(200, 280, 10), "A3 poziomo");
    EXPECT_EQ(GMPaperFormat(200, 500), "2xA4 poziomo");
    // Upright A4 sheets are 210 mm wide, so a width of 1000 needs five of them.
    EXPECT_EQ(GMPaperFormat(250, 1000), "5xA4 pionowo");
    EXPECT_EQ(GMPaperFormat(250, 800), "2xA3 poziomo");
    EXPECT_EQ(GMPaperFormat(1000, 1600), "2xA0 pionowo");
    // Even the shorter side exceeds 1189 mm, the long side of A0, so no row of sheets fits.
    EXPECT_EQ(GMPaperFormat(1200, 1300), "");
}

TEST(Envelopes, ContoursThatEncloseNothingAreLeftOut)
{
    // The marks at 4 and 9 split the twelve points into contours of 4, 5 and 3. The last one gets
    // no envelope.
    QvPoints3 structure(12, CQvPoint3(1, 2));
    structure[4].flags = VertexFlag::OuterContour;
    structure[9].flags = VertexFlag::Hole;
    const std::vector<QvPoints3> envelopes = GMStructure2Envelopes(structure);
    ASSERT_EQ(envelopes.size(), 2U);
    EXPECT_EQ(envelopes[0].size(), 4U);
    EXPECT_EQ(envelopes[1].size(), 5U);
}
