#include "core/register/offices.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace {

TEST(Offices, LimitTheCoordinateSystemsOfTheirJobs)
{
    constexpr int county = 4; // uses 2000_18 alone
    const auto names = GetAllowedUcsNames(county);
    ASSERT_EQ(names.size(), 1u);
    EXPECT_EQ(names[0].name, "2000_18");
    const auto ucs = GetAllowedUcs("2000_18", county);
    ASSERT_TRUE(ucs);
    EXPECT_FALSE(ucs->CheckCoordinates({5700000, 6500000}).IsError());
    EXPECT_TRUE(ucs->CheckCoordinates({5750000, 6500000}).IsError());
    EXPECT_FALSE(GetAllowedUcs("1992", county));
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
    EXPECT_EQ(&qv::GetOffice(65), &qv::GetOffice(0));
    EXPECT_EQ(qv::FindOfficeIndex(qv::GetOffice(0).name), 0);
    EXPECT_EQ(qv::FindOfficeIndex(""), 0);
}

} // namespace
