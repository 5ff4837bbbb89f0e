/*
 * Checks which coordinate systems and transformations a job may use, given the index of its
 * office, and how an office is found by name. Index 0 stands for no office and gives the wide
 * choice, while a real office narrows both the systems and the changes between them. The last test
 * carries corners of the working windows of offices 1 to 4 through every transformation allowed to
 * them and expects to land within the target system.
 */
#include "core/register/offices.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/ucs/qvglobaltransformation.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace {

TEST(Offices, LimitTheCoordinateSystemsOfTheirJobs)
{
    constexpr int county = 63; // uses 2000_18 alone
    const auto names = GetAllowedUcsNames(county);
    ASSERT_EQ(names.size(), 1u);
    EXPECT_EQ(names[0].name, "2000_18");
    const auto ucs = GetAllowedUcs("2000_18", county);
    ASSERT_TRUE(ucs);
    EXPECT_FALSE(ucs->CheckCoordinates({5660000, 6430000}).IsError());
    // 90 km further north than the point above, and outside the area of this system.
    EXPECT_TRUE(ucs->CheckCoordinates({5750000, 6430000}).IsError());
    EXPECT_FALSE(GetAllowedUcs("1992", county));
    // The target is not among the systems of the county, and that is enough to refuse the change.
    EXPECT_TRUE(GetAllowedUcsTransformation("2000_18", "1992", county).IsError());
    EXPECT_TRUE(GetAllowedUcsTransformationNames("1992", county).empty());
}

TEST(Offices, WithoutOneMostSystemsAreOffered)
{
    const auto names = GetAllowedUcsNames(0);
    const auto offers = [&](std::string_view name) {
        return std::ranges::any_of(names, [&](const auto& entry) { return entry.name == name; });
    };
    EXPECT_TRUE(offers("1992"));
    EXPECT_FALSE(offers("ELD84_19"));
    // A system that is no longer offered can still be had by its name, in contrast to an unknown
    // one.
    EXPECT_TRUE(GetAllowedUcs("ELD84_19", 0)); // older jobs still open
    EXPECT_FALSE(GetAllowedUcs("2000_99", 0));
    EXPECT_FALSE(GetAllowedUcsTransformation("2000_18", "1992", 0).IsError());
    EXPECT_FALSE(GetAllowedUcsTransformationNames("2000_18", 0).empty());
}

TEST(Offices, AreFoundByNameWithoutCase)
{
    const int index = qv::FindOfficeIndex("MIASTO PRZYKŁADÓW"_pl);
    ASSERT_EQ(index, 2);
    EXPECT_EQ(qv::GetOffice(index).phrase, " dla miasta Przykładowa"_pl);
    EXPECT_EQ(qv::GetOffice(index).systems[0].workingArea.size(), 4u);
    // An index beyond the offices falls back to the entry for none instead of failing.
    EXPECT_EQ(&qv::GetOffice(65), &qv::GetOffice(0));
    EXPECT_EQ(qv::FindOfficeIndex(qv::GetOffice(0).name), 0);
    EXPECT_EQ(qv::FindOfficeIndex(""), 0);
}

// A job of the office may change between its systems.
TEST(Offices, WorkInTheSamePlaceInAllTheirSystems)
{
    // Goes through each system of an office as source and follows all transformations allowed from
    // it.
    for (int index = 1; index <= 4; ++index)
        for (const auto& [source, window, area] : qv::GetOffice(index).systems)
            for (const auto& transformation : GetAllowedUcsTransformationNames(source, index)) {
                const auto change = GetAllowedUcsTransformationByName(transformation.name, index).value;
                const CQvUcs target = *GetAllowedUcs(change.GetTrgCoordSystemName(), index);
                CQvGlobalTransformation carry;
                ASSERT_FALSE(carry.SetTransParam(change, *GetAllowedUcs(source, index), target).IsError());
                // Two opposite corners of the window stand for the whole of it.
                for (const CQvPoint2& corner :
                     {CQvPoint2{window.bottom, window.left}, CQvPoint2{window.top, window.right}}) {
                    constexpr double rounding = 3000; // windows are whole kilometres, and turned against each other
                    const CQvPoint2 there = carry.TransXY(corner).value;
                    EXPECT_TRUE(there.x > target.GetBottom() - rounding && there.x < target.GetTop() + rounding &&
                                there.y > target.GetLeft() - rounding && there.y < target.GetRight() + rounding)
                        << index << " " << transformation.name << " " << there.x << " " << there.y;
                }
            }
}

} // namespace
