// The parts of a parcel add up to the parcel, to the last digit that is shown.
#include "core/settlement/settledlines.h"
#include "core/settlement/settlement.h"
#include "qvcommon/geometry/measures.h"

#include <gmock/gmock.h>
#include <random>

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pair;

namespace {

QvPoints3 Box(double x0, double y0, double x1, double y1)
{
    return {{x0, y0}, {x0, y1}, {x1, y1}, {x1, y0}, {x0, y0}};
}

qv::ParcelToSettle Parcel(QvPoints3 outline, double unit = 1e-4)
{
    qv::ParcelToSettle parcel;
    parcel.planeArea = parcel.correctedArea = std::abs(GMPolyArea(outline)) * unit;
    parcel.outline = std::move(outline);
    return parcel;
}

std::vector<std::pair<std::string, double>> PartsOf(const std::vector<qv::ParcelPart>& parts)
{
    std::vector<std::pair<std::string, double>> found;
    for (const qv::ParcelPart& part : parts)
        found.emplace_back(part.key, part.area);
    return found;
}

} // namespace

TEST(Settlement, CutsAParcelByEveryLayer)
{
    const std::vector<qv::ClassifiedArea> land = {{{}, "A ", "", Box(-50, -50, 40, 150), 0},
                                                  {{}, "B ", "", Box(40, -50, 90, 150), 0},
                                                  {{}, "X", "", Box(-50, -50, 150, 50), 1}};
    const qv::SettlementRules metres{0, 1, false, QvRoundErrType::BySize};
    const auto settled = SettleAreas({Parcel(Box(0, 0, 100, 100), 1)}, land, metres);
    ASSERT_TRUE(settled);
    // What lies under no contour of the first layer is still cut by the second.
    EXPECT_THAT(PartsOf(settled->front().summed),
                ElementsAre(Pair("A ", 2000), Pair("A X", 2000), Pair("B ", 2500), Pair("B X", 2500), Pair("X", 500)));
    EXPECT_FALSE(settled->front().isDistributed); // 500 square metres belong to nobody
}

TEST(Settlement, RoundedPartsAddUp)
{
    // A third of a hectare each: somebody has to take the rest.
    const std::vector<qv::ClassifiedArea> land = {{{}, "A", "", Box(0, 0, 33.333, 100), 0},
                                                  {{}, "B", "", Box(33.333, 0, 66.666, 100), 0},
                                                  {{}, "C", "", Box(66.666, 0, 100, 100), 0}};
    const auto settled = SettleAreas({Parcel(Box(0, 0, 100, 100))}, land, {});
    ASSERT_TRUE(settled);
    EXPECT_TRUE(settled->front().isDistributed);
    EXPECT_THAT(PartsOf(settled->front().pieces),
                ElementsAre(Pair("A", DoubleNear(0.3333, 1e-9)), Pair("B", DoubleNear(0.3333, 1e-9)),
                            Pair("C", DoubleNear(0.3334, 1e-9))));
}

TEST(Settlement, PartsGrowWithTheirParcel)
{
    const std::vector<qv::ClassifiedArea> land = {{{}, "A", "", Box(0, 0, 30, 100), 0},
                                                  {{}, "B", "", Box(30, 0, 100, 100), 0}};
    qv::ParcelToSettle parcel = Parcel(Box(0, 0, 100, 100), 1);
    parcel.correctedArea = 10100; // the ground is larger than its map
    const auto settled = SettleAreas({parcel}, land, {0, 1, true, QvRoundErrType::BySize});
    ASSERT_TRUE(settled);
    EXPECT_THAT(PartsOf(settled->front().pieces), ElementsAre(Pair("A", 3030), Pair("B", 7070)));
    EXPECT_NEAR(settled->front().pieces[0].computedArea, 3030, 1e-6);
}

TEST(Settlement, ShowsWhereGroundIsMissing)
{
    const std::vector<qv::ClassifiedArea> land = {{{}, "A", "", Box(0, 0, 40, 100), 0},
                                                  {{}, "B", "", Box(40, 0, 90, 100), 0},
                                                  {{}, "C", "", Box(300, 0, 400, 100), 0},
                                                  {{}, "D", "", Box(350, 0, 400, 100), 0}};
    const auto settled = SettleAreas(
        {Parcel(Box(0, 0, 100, 100)), Parcel(Box(200, 0, 300, 100)), Parcel(Box(300, 0, 400, 100))}, land, {});
    ASSERT_TRUE(settled);
    EXPECT_THAT(PartsOf((*settled)[0].pieces), ElementsAre(Pair("A", 0.4), Pair("B", 0.5)));
    EXPECT_FALSE((*settled)[0].isDistributed);
    EXPECT_TRUE((*settled)[1].pieces.empty()); // only touched
    EXPECT_FALSE((*settled)[1].isDistributed);
    EXPECT_THAT(PartsOf((*settled)[2].pieces), ElementsAre(Pair("C", 1), Pair("D", 0.5))); // laid over each other
    EXPECT_FALSE((*settled)[2].isDistributed);
}

TEST(Settlement, GivesSmallPartsToLargerOnes)
{
    // Square metres without decimals; every stripe is one metre high.
    using Stripe = std::pair<const char*, double>;
    const struct
    {
        std::vector<Stripe> stripes;
        std::vector<std::pair<std::string, double>> parts;
        bool isDistributed;
    } cases[] = {
        {{{"A", 30.3}, {"B", 60.3}, {"A", 0.4}}, {{"A", 31}, {"B", 60}}, true},
        {{{"A", 0.45}, {"B", 0.45}}, {{"A", 1}}, true}, // else nothing would be left of the parcel
        {{{"A", 0.1}, {"B", 0.1}, {"C", 0.1}}, {}, true},
        {{{"A", 0.3}, {"", 90}}, {}, false}, // nobody gets what no contour covers
    };
    for (const auto& one : cases) {
        std::vector<qv::ClassifiedArea> land;
        double x = 0;
        for (const auto& [key, width] : one.stripes) {
            if (*key)
                land.push_back({{}, key, "", Box(x, 0, x + width, 1), 0});
            x += width;
        }
        const auto settled = SettleAreas({Parcel(Box(0, 0, x, 1), 1)}, land, {0, 1, false, QvRoundErrType::BySize});
        ASSERT_TRUE(settled);
        EXPECT_EQ(PartsOf(settled->front().summed), one.parts) << one.stripes.size();
        EXPECT_EQ(settled->front().isDistributed, one.isDistributed) << one.stripes.size();
    }
}

TEST(Settlement, LosesNoGroundInRandomParcels)
{
    std::mt19937 random(7);
    std::uniform_real_distribution<double> place(0, 200), size(5, 80);
    std::vector<qv::ClassifiedArea> land;
    for (int i = 0; i < 20; ++i) // stripes that cover everything, each a little slanted
        land.push_back(
            {{},
             i % 2 ? "R" : "L",
             "",
             {{i * 20.0, -10}, {i * 20.0 + 7, 400}, {i * 20.0 + 27, 400}, {i * 20.0 + 20, -10}, {i * 20.0, -10}},
             0});
    std::vector<qv::ParcelToSettle> parcels;
    for (int i = 0; i < 300; ++i) {
        const double x = place(random) + 30, y = place(random);
        parcels.push_back(
            Parcel({{x, y}, {x + 3, y + size(random)}, {x + size(random), y + 60}, {x + 50, y - 5}, {x, y}}, 1));
    }
    const auto settled = SettleAreas(parcels, land, {2, 1, false, QvRoundErrType::Absolute});
    ASSERT_TRUE(settled);
    for (const qv::SettledParcel& parcel : *settled) {
        double computed = 0, rounded = 0, summed = 0;
        for (const qv::ParcelPart& part : parcel.pieces) {
            computed += part.computedArea;
            rounded += part.area;
        }
        for (const qv::ParcelPart& part : parcel.summed)
            summed += part.area;
        EXPECT_NEAR(computed, parcel.parcel.planeArea, 0.2); // clipping joins vertices less than a millimetre apart
        if (parcel.isDistributed) {
            EXPECT_NEAR(rounded, parcel.area, 1e-6);
        }
        EXPECT_NEAR(summed, rounded, 1e-6);
        EXPECT_LE(parcel.summed.size(), 2U);
    }
}

TEST(Settlement, LinesAreCutIntoLengths)
{
    // Goes through a hollow area, whose edges come in no order that the line would know, and through another one.
    QvPoints3 ring = Box(10, 0, 20, 10);
    QvPoints3 hole = Box(13, 2, 16, 8);
    hole.front().flags = VertexFlag::Hole;
    ring.insert(ring.end(), hole.begin(), hole.end());
    const std::vector<qv::ClassifiedArea> land = {{{}, "ring", "1", ring, 0}, {{}, "B", "2", Box(25, 0, 50, 10), 0}};
    qv::ParcelToSettle pipe = Parcel({{0, 5}, {30, 5}, {30, 25}});
    pipe.object = OBJHANDLE(ObjectKind::Line, 1);
    pipe.planeArea = pipe.correctedArea = 50;
    const auto settled = SettleAreas({pipe}, land, {2, 1, false, QvRoundErrType::BySize});
    ASSERT_TRUE(settled);
    EXPECT_THAT(PartsOf(settled->front().pieces), ElementsAre(Pair("ring", 3), Pair("ring", 4), Pair("B", 10)));
    EXPECT_THAT(PartsOf(settled->front().summed), ElementsAre(Pair("B", 10), Pair("ring", 7)));
    EXPECT_THAT(settled->front().summed[0].polygon, ElementsAre(PO_VERTEX_LIST{{{25, 5}, {30, 5}, {30, 10}}}));
    EXPECT_EQ(settled->front().summed[1].polygon.size(), 2U);

    const QvPoints3 thin = LineToThinPolygon(pipe.outline);
    EXPECT_EQ(thin.size(), 6U);
    EXPECT_NEAR(GMPolyArea(thin), 50 * 0.00005, 1e-8);
}
