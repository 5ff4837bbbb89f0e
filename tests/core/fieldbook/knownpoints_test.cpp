// What a file says of stations and reference points, where the map, the other sightings or a lost line say otherwise.
// One small day: from station 2001 the known point 1001 lies 100 metres to the north, 1002 as far to the east.
#include "../exchange/jobfixture.h"
#include "core/attributes/attributes.h"
#include "core/fieldbook/completion.h"
#include "core/fieldbook/fieldbook.h"
#include "core/fieldbook/merging.h"
#include "core/fieldbook/tacheometry.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"

#include <gmock/gmock.h>

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

constexpr int gsi = 8, gts700 = 10, geodimeter = 16;

class KnownPointsOfFiles : public JobTest
{
protected:
    // Azimuth 0 points to 1001 and 100 gon to 1002. A sight of 50 m read at 100, after a backsight
    // to 1001 read at 0, therefore ends at 5000.00 6050.00, the place several tests expect.
    KnownPointsOfFiles()
    {
        database.SetJob({}); // local coordinates
        Add("OSPPOM", "2001", {5000, 6000});
        Add("OSPPOM", "1001", {5100, 6000});
        Add("OSPPOM", "1002", {5000, 6100});
    }

    // The code has to be in the job's code table, since the result of the lookup is dereferenced
    // unchecked. A number may be added twice: tests do so to put a second 1001 or 2001 on the map.
    void Add(const char* code, const char* number, const CQvPoint2& place)
    {
        MapObject point(*codes->GetCodeByName(code), place);
        SetAttrValue(database, point, "_number", number);
        database.AddObject(std::move(point));
    }

    // Replaces records and skipped, but leaves completion and messages from the former Compute. A
    // failed assertion returns from here only, so the calling test goes on with the records it had
    // before.
    void Read(int format, std::string_view text)
    {
        const qv::FieldBookFormat& chosen = *qv::FindFieldBookFormat(format);
        auto book = qv::ReadFieldBook(chosen, text, {});
        ASSERT_FALSE(book.IsError()) << book.error.GetMessage();
        skipped = book.value.linesSkipped;
        // Where a format spreads one sight over several records they are joined first, so that the
        // indices used in the tests count whole sights.
        records = chosen.isInPieces ? qv::MergeRecords(book.value.records) : book.value.records;
    }

    // Both buttons, one after the other.
    void Compute()
    {
        // The order matters: completion writes coordinates from the map into the records, and the
        // tacheometry computes from them. Both change records in place, so a second Compute starts
        // from what the first one left there.
        completion = qv::CompleteCoordinates(database, records);
        messages = qv::ComputeTacheometry(records, {}).messages;
    }

    // Rounded to centimetres: "5000.00 6050.00".
    std::string PlaceOf(std::string_view number) const
    {
        // Stations and references are passed over, so a sighted reference of the same number
        // cannot answer for a measured point. Of several measured ones the first counts.
        const auto found = std::ranges::find_if(records, [&](const REGISTERDATA_STC& record) {
            return record.kind == RegisterKind::Measured && record.number == number;
        });
        // A dash means either that there is no such measured record or that it got no coordinates.
        if (found == records.end() || !qv::HasCoordinates(*found))
            return "-";
        return qv::FormatFixed(*qv::NumberIn(found->x), 2) + ' ' + qv::FormatFixed(*qv::NumberIn(found->y), 2);
    }

    // Tests change kinds, numbers and coordinates here between Read and Compute, as a user would
    // in the table.
    qv::Observations records;
    std::size_t skipped = 0;
    // Its lists hold indices into records, so they fit only the records of the last Compute.
    qv::Completion completion;
    std::vector<std::string> messages;
};

// One sight at a zenith of 100 gon, so the slope length is also the horizontal one. Direction and
// slope are words of eight digits: 10000000 is 100 gon and 00050000 is 50 m.
std::string GsiSight(const std::string& number, const char* direction, const char* slope, const char* more = "")
{
    // The number is filled with zeros to eight digits. It must not be longer, because the unsigned
    // difference would wrap round.
    return "110001+" + std::string(8 - number.size(), '0') + number + " 21.322+" + direction +
           " 22.322+10000000 31..00+" + slope + ' ' + more + "\r\n";
}

} // namespace

// The backsight to the north reads 50, so a reading of 150 is azimuth 100 and point 1 lies 50 m to
// the east. The instrument took 150 for the azimuth itself: 50 times its cosine is -35.36, hence
// the 4964.64 in the file.
TEST_F(KnownPointsOfFiles, TheInstrumentsOwnPlaceGivesWayToTheMap)
{
    // The heading is repeated above what the instrument computed; its circle is not oriented.
    Read(gts700, "UNITS M,G\nSTN 2001,1.5,\nXYZ 5000,6000,100\nBS 1001,1.500\nSD 50,100,100\nBS 1001,1.500\n"
                 "XYZ 5070.71,6070.71,100\nSS 1,1.5,BUD\nSD 150,100,50\nXYZ 4964.64,6035.36,100\n");
    Compute();
    EXPECT_EQ(skipped, 0u);
    EXPECT_EQ(PlaceOf("1"), "5000.00 6050.00");
}

TEST_F(KnownPointsOfFiles, TypedOnesThatTheMapKnowsOtherwiseAreNamed)
{
    // The backsight has no length: nothing else could tell. Beside it the instrument writes zeros.
    Read(gsi, "110001+00002001 84..10+05010000 85..10+06000000 88..10+00001500 \r\n" +
                  GsiSight("1001", "00000000", "00000000", "81..00+00000000 82..00+00000000 83..00+00000000") +
                  GsiSight("1", "10000000", "00050000"));
    // The records are indexed below, so a wrong count must end the test here.
    ASSERT_THAT(records, SizeIs(3));
    EXPECT_EQ(records[1].x, "") << "zeros are missing values";
    Compute();
    EXPECT_THAT(messages, ElementsAre(HasSubstr("bez odległości: 1 (1001)"_pl)));
    // The file gives the sight to 1001 as a measured point. Only as a reference does it give the
    // direction, and its missing length is then no matter for complaint.
    records[1].kind = RegisterKind::Reference;
    Compute();
    ASSERT_THAT(completion.differences, SizeIs(1));
    EXPECT_EQ(completion.differences[0].record, 0u);
    EXPECT_EQ(qv::NumberIn(completion.differences[0].onMap.x), 5000);
    // Typed 5010 against 5000 on the map, with the same y.
    EXPECT_DOUBLE_EQ(completion.differences[0].distance, 10);
    EXPECT_EQ(records[0].x, "5010.000") << "it is the surveyor who decides";
    records[0].x = "5000";
    Compute();
    EXPECT_THAT(completion.differences, IsEmpty());
    // This rests on the corrected x: from 5010 the same sight would end at 5010.00 6050.00.
    EXPECT_EQ(PlaceOf("1"), "5000.00 6050.00");
}

TEST_F(KnownPointsOfFiles, ANewStationIsNoBoundaryMarkOfItsNumber)
{
    // This mark is 12 m from 1001, while the station measures 100 m to it.
    Add("GEPPGD", "77", {5088, 6000});
    Read(gsi, "110001+00000077 88..10+00001500 \r\n" + GsiSight("1001", "00000000", "00100000") +
                  GsiSight("1", "10000000", "00050000"));
    records[1].kind = RegisterKind::Reference;
    Compute();
    // The station stays without coordinates, and the mark is only named as a namesake. Without a
    // station point 1 cannot be computed either.
    EXPECT_THAT(completion.missing, ElementsAre(0));
    ASSERT_THAT(completion.namesakes, SizeIs(1));
    EXPECT_EQ(completion.namesakes[0].codes, "GEPPGD");
    EXPECT_EQ(PlaceOf("1"), "-");
    // With the code given, the number and code together name the object on the map, and its
    // coordinates are taken.
    records[0].code = "GEPPGD"; // it is the mark after all
    Compute();
    EXPECT_THAT(completion.missing, IsEmpty());
    EXPECT_EQ(records[0].x, "5088");
}

// Every village has its control point 1001. What the book itself says decides.
TEST_F(KnownPointsOfFiles, APointOfAnotherVillageIsNotTaken)
{
    // Both points 1001 lie exactly north of station 2001, one at 100 m and one at 7000 m, so a
    // direction alone cannot tell them apart.
    Add("OSPPOM", "1001", {12000, 6000});
    // Each call reads the book afresh, so coordinates filled in by an earlier Compute do not
    // decide the next case.
    const auto read = [&](const char* length) {
        Read(gsi, "110001+00002001 88..10+00001500 \r\n" + GsiSight("1001", "00000000", length) +
                      GsiSight("1", "10000000", "00050000"));
        records[1].kind = RegisterKind::Reference;
    };
    constexpr auto none = "00000000";
    read(none);
    Compute();
    // Record 1 is the backsight. With no length to choose by, neither place is written and point 1
    // stays uncomputed.
    EXPECT_THAT(completion.ambiguous, ElementsAre(1));
    EXPECT_EQ(PlaceOf("1"), "-");
    read(none);
    // A reference with coordinates in the book itself settles which 1001 is meant. It is put in
    // front, so the station moves to index 1 and the backsight to index 2.
    records.insert(records.begin(), {.kind = RegisterKind::Reference, .number = "1001", .x = "5100", .y = "6000"});
    Compute();
    EXPECT_THAT(completion.missing, IsEmpty());
    EXPECT_EQ(PlaceOf("1"), "5000.00 6050.00");

    // Now the station has two places as well. Of the four pairs only the old 2001 and the old 1001
    // are 100 m apart: the new pair is 500 m apart and the mixed ones about 7 km, so the measured
    // length confirms both records at once.
    Add("OSPPOM", "2001", {12000, 6500}); // 500 metres from the other 1001
    read("00100000");
    Compute();
    EXPECT_THAT(completion.confirmed, ElementsAre(0, 1));
    EXPECT_EQ(PlaceOf("1"), "5000.00 6050.00");
}

// The next village has stations of the same numbers. A free one is for a resection, one hung on it is computed.
TEST_F(KnownPointsOfFiles, ANewStationIsNotTheOldOneOfItsNumber)
{
    // By its sights 3005 stands midway between 1001 and 2001, 50 m from each, thus at 5050 6000.
    // These two places on the map are 7 km away and must not be taken.
    Add("OSPPOM", "3005", {12000, 6000});
    Add("OSPPOM", "3006", {12000, 6100});
    // The records are 0 to 3 for the first setup and 4 to 6 for the second. Station 3006 is
    // sighted from 3005 and can be computed only after it.
    const std::string free = "STN 3005,1.5,\nFS 1001,1.5,OSPPOM\nSD 0,100,50\nFS 2001,1.5,OSPPOM\nSD 200,100,50\n"
                             "SS 3006,1.5,OSPPOM\nSD 100,100,40\n",
                      hung = "STN 3006,1.5,\nFS 3005,1.5,OSPPOM\nSD 300,100,40\nSS 1,1.5,BUD\nSD 0,100,10\n";
    Read(gts700, free + hung);
    Compute();
    // Only 3005 is free, having sights to two known points. 3006 sees nothing but 3005 and has to
    // wait for it.
    EXPECT_THAT(qv::FindFreeStations(database, records), ElementsAre(0));
    EXPECT_THAT(completion.namesakes, IsEmpty());
    EXPECT_EQ(PlaceOf("1"), "-");

    Add("OSPPOM", "3005", {5050, 6000}); // the resection
    Read(gts700, free + hung);
    Compute();
    EXPECT_THAT(completion.missing, IsEmpty());
    // Record 4 is station 3006, which is on the map only in the wrong place and gets its
    // coordinates from the sight of 3005.
    EXPECT_THAT(completion.awaited, ElementsAre(4));
    // From 5050 6000 the sight of 40 m to the east gives 3006 at 5050 6040, and 10 m north of that
    // is point 1.
    EXPECT_EQ(PlaceOf("1"), "5060.00 6040.00");

    // Old coordinates a metre off are still those of the station; neither does a wrong backsight move it.
    Add("OSPPOM", "4001", {5051, 6001});
    Read(gts700, free);
    // The same sights under another number. From 5051 6001 the lengths to 1001 and 2001 would be
    // 49.01 and 51.01 m instead of 50, near enough for the map to be believed.
    records[0].number = "4001";
    Compute();
    EXPECT_EQ(records[0].x, "5051");
    Read(gts700, "STN 2001,1.5,\nFS 1001,1.5,OSPPOM\nSD 0,100,70\nSS 1,1.5,BUD\nSD 0,100,10\n");
    Compute();
    // The backsight measures 70 m where the map has 100. The station has only one place on the
    // map, so it is kept and the difference goes into a message.
    EXPECT_EQ(records[0].x, "5000");
    EXPECT_THAT(messages, Contains(HasSubstr("zmierzono 70.00 m")));
}

// One day in two villages. Only the first sight to 1001 has a length.
TEST_F(KnownPointsOfFiles, AStationOfSeveralVillagesIsNoFreeOne)
{
    // No sight here has a length, so nothing chooses between the two places of 2001.
    Add("OSPPOM", "2001", {9000, 9000});
    records = {{.kind = RegisterKind::Station, .number = "2001"},
               {.kind = RegisterKind::Measured, .number = "1001", .direction = "0"},
               {.kind = RegisterKind::Measured, .number = "1002", .direction = "100"}};
    EXPECT_THAT(qv::CompleteCoordinates(database, records).ambiguous, ElementsAre(0));
    EXPECT_THAT(qv::FindFreeStations(database, records), IsEmpty());
    // There is no 2002 on the map. Two sights to known points then make the station free, even
    // though both are of kind Measured.
    records[0].number = "2002";
    EXPECT_THAT(qv::FindFreeStations(database, records), ElementsAre(0));
}

TEST_F(KnownPointsOfFiles, WhatWasFoundInOneVillageSaysNothingOfTheNext)
{
    Add("OSPPOM", "1001", {12000, 6000});
    // 2002 is 30 m from 2001, while 2003 is 100 m from the far 1001.
    Add("OSPPOM", "2002", {5000, 6030});
    Add("OSPPOM", "2003", {11900, 6000});
    const auto setUp = [](const char* station, const char* length) {
        // The station's number must have four digits to fill the word of eight.
        return "110001+0000" + std::string(station) + " 88..10+00001500 \r\n" + GsiSight("1001", "00000000", length) +
               GsiSight("1", "10000000", "00050000");
    };
    // Three records for each setup, so the backsights are 1, 4 and 7. Only the first one has a
    // length, and it settles 1001 as the near one.
    Read(gsi, setUp("2001", "00100000") + setUp("2002", "00000000") + setUp("2003", "00000000"));
    for (const std::size_t backsight : {1, 4, 7})
        records[backsight].kind = RegisterKind::Reference;
    Compute();
    // The backsight of 2002 has no length of its own and takes over the choice made at 2001.
    EXPECT_EQ(records[4].x, "5100") << "the same village";
    EXPECT_EQ(records[7].x, "");
    // For 2003, about 7 km away, that choice does not count, and its own backsight has no length
    // to replace it.
    EXPECT_THAT(completion.ambiguous, ElementsAre(7));
}

TEST_F(KnownPointsOfFiles, ANextStationInAnotherPlaceIsTold)
{
    // This sight puts 2002 at 5000 6060, and the tests below compare the heading of the next setup
    // with that.
    const std::string first = "STN 2001,1.5,\nXYZ 5000,6000,100\nBS 1001,1.500\nSD 0,100,100\n"
                              "SS 2002,1.5,OSPPOM\nSD 100,100,60\n";
    const std::string second = "BS 2001,1.5\nSD 300,100,60\nSS 1,1.5,BUD\nSD 0,100,10\n";
    Read(gts700, first + "STN 2002,1.5,\nXYZ 5000,6010,100\n" + second);
    Compute();
    // The heading says 6010 and the sight 6060, which makes the 50 m.
    EXPECT_THAT(messages, Contains(HasSubstr("'2002' zmierzono 50.00 m od znanego punktu")));

    // An instrument that repeats the first station's coordinates knows nothing of the second one.
    Read(gts700, first + "STN 2002,1.5,\nXYZ 5000,6000,100\n" + second);
    Compute();
    EXPECT_THAT(messages, IsEmpty());
    // The station is taken from the sight, and point 1 is 10 m north of it.
    EXPECT_EQ(PlaceOf("1"), "5010.00 6060.00");

    // When nobody sighted it, the same places are at least told.
    Read(gts700, "STN 2001,1.5,\nXYZ 5000,6000,100\nSTN 2003,1.5,\nXYZ 5000,6000,100\n" + second);
    Compute();
    EXPECT_THAT(messages, Contains(HasSubstr("'2003' ma te same współrzędne co stanowisko '2001'"_pl)));
    // Station and backsight share one place, so there is no azimuth between them.
    EXPECT_THAT(messages, Contains(HasSubstr("nie daje kierunku")));
}

// A height that was put right with an editor, one digit short: nobody knows which one it is.
TEST_F(KnownPointsOfFiles, AHeightThatCannotBeReadIsNotTheFormerOne)
{
    Read(gsi, "110001+00002001 84..10+05000000 85..10+06000000 86..10+00100000 88..10+00001500 \r\n" +
                  GsiSight("1001", "00000000", "00100000", "87..10+00001500 ") +
                  GsiSight("1", "10000000", "00050000", "87..10+0002300 ") + GsiSight("2", "10000000", "00060000") +
                  GsiSight("3", "10000000", "00060000", "87..10+00002300 51..1.+0000+000 "));
    records[1].kind = RegisterKind::Reference;
    // The height with seven digits instead of eight is the one thing counted as skipped.
    EXPECT_EQ(skipped, 1u);
    Compute();
    std::vector<std::string> heights;
    // 1001 has become a reference, so these are points 1, 2 and 3 in this order. An empty height
    // stays empty when cut to five characters.
    for (const REGISTERDATA_STC& record : records)
        if (record.kind == RegisterKind::Measured)
            heights.push_back(record.h.substr(0, 5));
    // Point 3 gives its own target height again: 100 + 1.5 - 2.3 at a level sight.
    EXPECT_EQ(heights.back(), "99.20");
    heights.pop_back();
    // Point 1 has the unreadable height and point 2 names none. It would have inherited the one
    // before, so it must not fall back to the 1.5 of the backsight.
    EXPECT_THAT(heights, testing::Each(""));
    EXPECT_THAT(messages, Contains(HasSubstr("Nie obliczono wysokości"_pl)));
}

// The heading of point 2 is missing.
TEST_F(KnownPointsOfFiles, ALostHeadingLeavesThePointBeforeAsItWas)
{
    // In both books the sight of 70 m at 200 belongs to the lost point. Taken for a second sight
    // of point 1, it would move that point to 4930 6000.
    const std::pair<int, const char*> books[] = {
        {gts700, "STN 2001,1.5,\nXYZ 5000,6000,100\nFS 1001,1.5,\nSD 0,100,100\nSS 1,1.5,BUD\nHV 100,100\n"
                 "SD 100,100,50\nSD 200,100,70\nXYZ 4930,6000,100\nSS 3,1.5,BUD\nSD 300,100,50\n"},
        {geodimeter, "2=2001\n3=1.5\n37=5000\n38=6000\n39=100\n62=1001\n6=1.5\n7=0\n8=100\n9=100\n"
                     "5=1\n4=BUD\n6=1.5\n7=100\n8=100\n9=50\n4=BUD\n6=2.3\n7=200\n8=100\n9=70\n"
                     "5=3\n4=BUD\n6=1.5\n7=300\n8=100\n9=50\n"}};
    for (const auto& [format, text] : books) {
        Read(format, text);
        EXPECT_GT(skipped, 0u) << format;
        Compute();
        EXPECT_EQ(PlaceOf("1"), "5000.00 6050.00") << format;
        EXPECT_EQ(PlaceOf("3"), "5000.00 5950.00") << format;
        // Record 2 is point 1. In the second book the lost point brings a target height of 2.3,
        // which must not replace this one.
        EXPECT_EQ(records.at(2).targetHeight, "1.5") << format;
    }
}

TEST_F(KnownPointsOfFiles, NumberAndCodeMayStandWithoutAGap)
{
    // The marking is filled up to 27 characters and the values to 69, three blocks of 23. The
    // number ends in the nineteenth column of the marking, so a code that starts in the twentieth
    // touches it.
    const auto line = [](const char* marking, const char* values) {
        return qv::Format("For M5|Adr 00001|PI1 %-27s|%-69s \r\n", marking, values);
    };
    Read(1,
         line("                  0S", "X          23.926 m   |Y          46.475 m   |Z           0.000 m   |") +
             line("               1192 0333", "X          23.828 m   |Y          52.894 m   |Z          11.307 m   |") +
             line("               1100CONTR", "X          21.259 m   |Y          59.620 m   |Z          11.256 m   |"));
    ASSERT_THAT(records, SizeIs(3));
    EXPECT_EQ(records[0].kind, RegisterKind::Station);
    EXPECT_EQ(records[0].number, "0");
    EXPECT_EQ(records[1].code + '/' + records[1].number, "0333/1192");
    EXPECT_EQ(records[2].code + '/' + records[2].number, "CONTR/1100");
}
