// Lengths written along the edges of an area.
#include "core/presentation/edgelengths.h"

#include <gmock/gmock.h>

TEST(EdgeLengths, AreThoseOfTheDrawnLine)
{
    constexpr VertexFlags arc = VertexFlag::ArcStart;
    const auto lengths = [](const std::vector<CQvPoint3>& area) {
        std::vector<std::string> texts;
        for (const qv::TextItem& text : qv::EdgeLengthTexts(area, 1))
            texts.push_back(text.text);
        return texts;
    };
    using testing::ElementsAre;
    // The last edge runs from 20,20 to 0,0, which is 20 times the root of 2, or 28.28.
    EXPECT_THAT(lengths({{0, 0}, {0, 20}, {20, 20}, {0, 0}}), ElementsAre("(20.00)", "(20.00)", "(28.28)"));
    // The arc through 10,10 is half a circle of radius 10, so its length is 31.42 and it has one
    // text.
    EXPECT_THAT(lengths({{0, 0}, {0, 20, arc}, {10, 10}, {0, 0}}), ElementsAre("(20.00)", "(31.42)"));
    // A second arc starting at 10,10 cuts the first to a quarter, 15.71.
    EXPECT_THAT(lengths({{0, 0}, {0, 20, arc}, {10, 10, arc}, {0, 0}, {0, 0}}),
                ElementsAre("(20.00)", "(15.71)", testing::_));
    EXPECT_THAT(lengths({{0, 0, arc}, {0, 10}, {0, 20}, {20, 20}, {0, 0}}),
                ElementsAre("(20.00)", "(20.00)", "(28.28)"))
        << "a straight arc";
}
