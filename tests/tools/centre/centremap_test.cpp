// The stand-in centre follows the rules of a real one, so that faults of the exchange show themselves with it.
#include "centremap.h"

#include <gmock/gmock.h>

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

constexpr const char* issued =
    "[OPCJE]\nWersjaFormatu=1.00\nDataEksportu=2026-01-01\n\n[OBIEKTY]\n"
    "A,GUPKST,1,S1,,,\nB,,100.5,200.5,,\nC,_identifier=S1\nC,_number=1\nE,L1,Uzbrojenie,0\n\n"
    "A,GULKSP,2,L1,,,\nB,S1,100.5,200.5,,65537\nB,,110,200,,65537\nC,_identifier=L1\n";
constexpr const char* current = "L1,1,1\nS1,1,2";

std::string Sent(const CentreMap& map, std::string_view known)
{
    return map.UpdateText(map.DifferencesTo(known), "2026-02-01");
}

} // namespace

TEST(CentreMap, SendsWhatTheJobLacks)
{
    CentreMap map = CentreMap::FromText(issued);
    EXPECT_TRUE(map.DifferencesTo(current).IsEmpty());
    EXPECT_THAT(map.DifferencesTo("S1,1,2\nX,1,1").objects, ElementsAre("L1"));
    EXPECT_THAT(map.DifferencesTo("S1,1,2\nX,1,1").deleted, ElementsAre("X"));

    // A line follows its point, and loses it without losing its shape.
    ASSERT_TRUE(map.MovePoint("S1", 1, 0));
    EXPECT_THAT(map.DifferencesTo(current).objects, ElementsAre("S1"));
    EXPECT_THAT(Sent(map, "S1,2,3"), AllOf(HasSubstr("B,S1,101.500,200.500,,65537"), HasSubstr("E,S1,Uzbrojenie,1")));
    ASSERT_TRUE(map.Delete("S1"));
    EXPECT_THAT(Sent(map, current),
                AllOf(HasSubstr("I=S1"), HasSubstr("B,,101.500,200.500,,65537"), Not(HasSubstr("E,"))));
}

TEST(CentreMap, TakesAPackageAsItsNewestState)
{
    CentreMap map = CentreMap::FromText(issued);
    map.Accept("[OPCJE]\nX=1\n[OBIEKTY]\nA,GUPKST,1,N1,,,33\nB,,1,2,,\nC,_identifier=N1\nC,_status=1\n"
               "A,GULKSP,2,L1,,,1\nC,_identifier=L1\nC,_status=0\n\n[IDENTYFIKATORY_OB]\nN1\nL1\n");
    map = CentreMap::FromText(map.JobText()); // nothing is lost on the disk
    EXPECT_THAT(map.DifferencesTo(current).objects, ElementsAre("N1"));
    EXPECT_THAT(map.DifferencesTo(current).deleted, ElementsAre("L1"));
    map.Accept("[OBIEKTY]\nA,GULKSP,2,L1,,,1\nC,_identifier=L1\nC,_status=1\n"); // deleted since
    EXPECT_THAT(map.DifferencesTo(current).deleted, ElementsAre("L1"));
}
