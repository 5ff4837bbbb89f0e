// Files of common points: a line that cannot be read whole must not move a map.
#include "core/transformation/tiepoints.h"
#include "core/transformation/tiereport.h"

#include <gmock/gmock.h>

TEST(TiePoints, OnlyWholeLinesCount)
{
    const std::string text = "5700000.5, 6500000, 101.25, 459309, 500000, 101.5\n"
                             "1\t2\t\t3\t4\n"
                             "1, 2, 1O1.25, 3, 4\n" // a letter in the height
                             "1, 2, , 3\n";
    const auto [points, unreadable] = qv::ReadTiePoints(text);
    EXPECT_THAT(unreadable, testing::ElementsAre(3, 4));
    ASSERT_EQ(points.size(), 2u);
    EXPECT_EQ(points[0].primary.z, 101.25);
    EXPECT_EQ(points[0].secondary.y, 500000);
    EXPECT_FALSE(qv::IsSet(points[1].primary.z));
    EXPECT_EQ(qv::ReadTiePoints(qv::FormatTiePoints(points)).points.size(), 2u);
    EXPECT_EQ(qv::FormatTiePoints(qv::ReadTiePoints(qv::FormatTiePoints(points)).points), qv::FormatTiePoints(points));
}

TEST(TiePoints, DecimalCommasStandBetweenTabs)
{
    const auto read = qv::ReadTiePoints("5701102,25\t6498105,5\t101,5\t5701202,75\t6498205,25\t\n"
                                        "5701102,25\t6498105,5\t\t5701202,75\t6498205,25\n"
                                        "57o1102,25\t6498105,5\t101,5\t5701202,75\t6498205,25\n");
    ASSERT_EQ(read.points.size(), 2u);
    for (const qv::TiePoint& point : read.points) {
        EXPECT_EQ(point.primary.x, 5701102.25);
        EXPECT_EQ(point.primary.y, 6498105.5);
        EXPECT_EQ(point.secondary.x, 5701202.75);
        EXPECT_EQ(point.secondary.y, 6498205.25);
    }
    EXPECT_THAT(read.unreadable, testing::ElementsAre(3));
}

TEST(TiePoints, TheLineInWhichAFileBreaksOffIsNoPoint)
{
    const std::vector<qv::TiePoint> points{{{5700000.5, 6500000, 101}, {459309.25, 500000, 101}},
                                           {{5700100.5, 6500100, 102}, {459409.25, 500100, 102}}};
    const std::string text = qv::FormatTiePoints(points);
    EXPECT_EQ(qv::ReadTiePoints(text.substr(0, text.size() - 1)).points.size(), 2u);
    for (std::size_t size = text.find('\n') + 2; size < text.size() - 1; ++size) {
        const auto read = qv::ReadTiePoints(text.substr(0, size));
        EXPECT_EQ(read.points.size(), 1u) << size;
    }
}

TEST(TiePoints, TheReportHasDeviationsInTheirOwnColumns)
{
    const std::vector<qv::TiePoint> points{{{1, 2, qv::NotSet}, {3, 4, qv::NotSet}}};
    const QvCommonPointsTransformation::Accuracy accuracy{{{0.11, -0.22}}, {0.33}, 0.44, 0.55};
    CQvReport report("", CQvReport::Style::Text);
    qv::WriteTieReport(report, {}, points, accuracy, 2);
    EXPECT_THAT(report.GetResult().value,
                testing::ContainsRegex("1\\.00.*2\\.00.*3\\.00.*4\\.00.*0\\.1100.*-0\\.2200.*0\\.3300"));
}
