// Every recorder's own way of writing, and what of it must not go wrong.
#include "core/fieldbook/fieldbook.h"
#include "core/fieldbook/fieldbookreport.h"
#include "core/fieldbook/merging.h"
#include "core/fieldbook/recorderunits.h"
#include "core/fieldbook/tacheometry.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/format.h"
#include "recorders.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// The format must exist, as the pointer is followed unchecked. A reading that fails is reported,
// but the test goes on with whatever value came back.
qv::FieldBook Read(int format, std::string_view text, const CQvUcs& ucs = {})
{
    const auto book = qv::ReadFieldBook(*qv::FindFieldBookFormat(format), text, ucs);
    EXPECT_FALSE(book.IsError()) << book.error.GetMessage();
    return book.value;
}

// Keeps the order of the records and also empty numbers, so a comparison shows both which records
// there are and how they were arranged.
std::vector<std::string> Numbers(const qv::FieldBook& book)
{
    std::vector<std::string> numbers;
    for (const REGISTERDATA_STC& record : book.records)
        numbers.push_back(record.number);
    return numbers;
}

} // namespace

TEST(RecorderUnits, BecomeMetresAndGrads)
{
    // The last argument is the unit. '2' is grads with five decimals, so only the point is set.
    EXPECT_EQ(RegAngle2Grad(12345678, UsualDecimals, '2'), "123.45678");
    // Decimal degrees: 90.00000 times 10/9 is 100 grads.
    EXPECT_EQ(RegAngle2Grad(9000000, UsualDecimals, '3'), "100.00000");
    // Degrees, minutes, seconds and tenths run together: 12 34 53 0 is 12.58139 degrees, which
    // makes 13.97932 grads.
    EXPECT_EQ(RegAngle2Grad(1234530, UsualDecimals, '4'), "13.97932");
    // Here the full circle has 6400 parts, so 6400.0000 becomes 400.
    EXPECT_EQ(RegAngle2Grad(64000000, UsualDecimals, '5'), "400.0000");
    // 12.345 feet times 0.3048 is 3.76276, rounded to four decimals. With '7' the number has one
    // more decimal in and one more out.
    EXPECT_EQ(RegDist2Metre(12345, UsualDecimals, '1'), "3.7628");
    EXPECT_EQ(RegDist2Metre(123456, UsualDecimals, '7'), "3.76294") << "feet to the ten-thousandth";
    EXPECT_EQ(RegDist2Metre(5612345678, UsualDecimals, '0'), "5612345.678") << "more than 32 bits";
    // The decimals are minutes and seconds, not a fraction: 90 degrees 30 minutes is 90.5 degrees,
    // or 100.55556 grads.
    EXPECT_EQ(RegAngleText2Grad("90.3000", 'D'), "100.55556");
    EXPECT_EQ(RegAngleText2Grad("90.3", 'D'), "100.55556") << "30 minutes, not 3";
    EXPECT_EQ(RegAngleText2Grad("123.45305", 'D'), "137.50941") << "30.5 seconds";
    // The number overflows a double and has to come out as missing, not as infinity.
    EXPECT_EQ(RegDistText2Metre("1e999", 'F'), "") << "no such length";
    EXPECT_EQ(RegDistText2Metre("10", 'F'), "3.048");
}

TEST(Gsi, KeepsSightingsThatEndInBlanksAndRefusesCutOnes)
{
    // Each word takes 16 characters with its blank. The 70 characters used for the second line
    // therefore end behind "87..10", a word without its value, and the whole line is skipped
    // although the readings before it are complete.
    const std::string_view words = "110012+00000123 21.322+23456789 22.322+10012345 31..00+00012345 87..10+00001500 ";
    const qv::FieldBook book = Read(8, std::string(words) + "  \r\n" + std::string(words.substr(0, 70)) + "\n");
    ASSERT_THAT(book.records, SizeIs(1));
    EXPECT_EQ(book.linesSkipped, 1u);
    EXPECT_EQ(book.records[0].direction, "234.56789");
    EXPECT_EQ(book.records[0].dist, "12.345");
    EXPECT_EQ(book.records[0].vertKind, RegisterVertical::Zenith) << "nobody aims at the sky all day";
    EXPECT_EQ(book.records[0].targetHeight, "1.500");
}

TEST(Gsi, HeightDifferencesKeepTheirSign)
{
    // Word 32 is the horizontal distance and word 33 the height difference; the minus in front of
    // the digits must survive the division by 1000.
    const qv::FieldBook book = Read(8, "110001+00000102 21.322+06000000 32..00+00050000 33..00-00001250 \n");
    ASSERT_THAT(book.records, SizeIs(1));
    EXPECT_EQ(book.records[0].distKind, RegisterDistance::Horizontal);
    EXPECT_EQ(book.records[0].vertKind, RegisterVertical::HeightDifference);
    EXPECT_EQ(book.records[0].vert, "-1.250");
}

TEST(Gsi, EveryWordHasItsOwnUnit)
{
    // The digit before the sign holds the unit of that word alone: 4 for the direction in degrees,
    // minutes and seconds, 1 for the distance in feet, 0 for the target height in millimetres.
    const qv::FieldBook book = Read(8, "110001+00000102 21.324+09000000 31..01+00012345 87..10+00001500 \n");
    ASSERT_THAT(book.records, SizeIs(1));
    EXPECT_EQ(book.records[0].direction, "100.00000") << "degrees";
    EXPECT_EQ(book.records[0].dist, "3.7628") << "feet";
    EXPECT_EQ(book.records[0].targetHeight, "1.500");
}

TEST(Gsi, EastingsFirstAreRecognisedByTheSystemOfTheJob)
{
    // Words 84 and 85 are taken as x and y in their order as long as nothing is known of the
    // system. In 2000_18 eastings lie around 6 500 000, so there the first value is recognised as
    // y and the two change places. The star marks words with 16 digits.
    const std::string_view station = "*110001+00000000000000S1 84..10+0000006500000000 85..10+0000005700000000 ";
    EXPECT_EQ(Read(8, station).records.at(0).x, "6500000.000");
    EXPECT_EQ(Read(8, station, CQvUcs::GetQvUcs("2000_18").value).records.at(0).x, "5700000.000");
}

// The usual output of an instrument that has a station and an orientation: polar values and coordinates in one line.
TEST(Gsi, SightingsWithComputedCoordinatesAreMeasuredPoints)
{
    // S1 stands at 5000, 6000 and R1 lies 100 m due east of it. The place that the instrument
    // wrote for point 101 is 4000, 6000, far from what its readings give, so the result shows
    // which of the two was used.
    const std::string station = "110001+000000S1 84..10+05000000 85..10+06000000 86..10+00100000 88..10+00001500 \n";
    const std::string known = "110002+000000R1 81..10+05000000 82..10+06100000 \n";
    const std::string sightings =
        "110003+000000R1 21.322+01000000 22.322+10000000 31..00+00100004 81..00+05000001 82..00+06100004 \n"
        "110004+00000101 21.322+06000000 22.322+10000000 31..00+00050000 81..00+04000000 82..00+06000000 \n";
    // The known place of R1 and the sighting to it become one record, which leaves three: station,
    // reference, point.
    qv::Observations records = qv::MergeRecords(Read(8, station + known + sightings).records);
    ASSERT_THAT(records, SizeIs(3));
    EXPECT_EQ(records[1].kind, RegisterKind::Reference);
    EXPECT_EQ(records[1].y, "6100.000");
    EXPECT_TRUE(qv::ComputeTacheometry(records, {}).isComputed);
    // R1 has the azimuth 100 and reads 10, so the circle is turned by 90. Point 101 reads 60,
    // which makes the azimuth 150, and 5000 - 50 * 0.70711 is 4964.6447. Only eight characters are
    // compared, so the last digit is cut, not rounded.
    EXPECT_EQ(records[2].x.substr(0, 8), "4964.644") << "from the known points";

    // Without the line of the known point there is no reference. Both sightings then count as
    // placed by the instrument, and it is left to the caller whether those places stay.
    records = qv::MergeRecords(Read(8, station + sightings).records);
    EXPECT_EQ(qv::CountPlacedByInstrument(records), 2u);
    EXPECT_FALSE(qv::ComputeTacheometry(records, {}, {}, qv::InstrumentPlaces::Keep).isComputed);
    EXPECT_EQ(records[2].kind, RegisterKind::Measured);
    // Keep leaves the instrument's place as it was read; the call without it, below, empties the
    // field.
    EXPECT_EQ(records[2].x, "4000.000");
    (void)qv::ComputeTacheometry(records, {});
    EXPECT_EQ(records[2].x, "") << "nobody knows where the instrument looked";
}

// Sightings that a free station is computed from stand before it, those of the station before end there.
TEST(Gsi, StationsOwnTheirSightings)
{
    // All these sightings have the same readings, so only the number tells one from another.
    const auto sight = [](const std::string& number) {
        return "110001+" + number + " 21.322+01000000 22.322+10000000 31..00+00050000 \n";
    };
    const std::string station = "110002+000000S1 84..10+05000000 85..10+06000000 86..10+00000000 88..10+00001500 \n";
    // A station that gives nothing but its height opens a new setup: what stands before it stays
    // with the station before.
    const std::string bare = "110009+000000S2 88..10+00001600 \n";
    // A station with a place from word 25 onwards closes a setup that began before it. Sightings
    // already read have to move behind it, or they would be computed from the wrong station.
    const std::string free = "110009+000000S2 25..00+00000000 84..00+05000000 85..00+06000000 86..00+00100000 \n";
    const std::string details = station + sight("00000001") + sight("00000002");
    const std::string known = sight("00001001") + sight("00001002");
    const std::string last = sight("00000003");
    // In the third case 1001 and 1002 go to S2 while 1 and 2 stay with S1. In the fourth the sight
    // to S2 itself ends the work on S1, so 3 belongs to S2. In the fifth the bare line and the
    // free one name the same station, which appears once.
    for (const auto& [text, order] : std::vector<std::pair<std::string, std::vector<std::string>>>{
             {details + bare + last, {"S1", "1", "2", "S2", "3"}},
             {known + free + last, {"S2", "1001", "1002", "3"}},
             {details + known + free + last, {"S1", "1", "2", "S2", "1001", "1002", "3"}},
             {details + sight("000000S2") + last + free, {"S1", "1", "2", "S2", "S2", "3"}},
             {details + bare + known + free + last, {"S1", "1", "2", "S2", "1001", "1002", "3"}}}) {
        const qv::FieldBook book = Read(8, text);
        EXPECT_EQ(Numbers(book), order) << text;
        // S1 was written with the height 0 and shows none; S2 brings its height of 100.
        EXPECT_EQ(book.records[0].h, order[0] == "S1" ? "" : "100.000") << "zeros are missing values";
    }
}

TEST(Gsi, WhatWasMeasuredComesBeforeWhatFollowsFromIt)
{
    // The line holds the readings and also what the instrument derived from them. 50 m at 101
    // grads drops by 0.785, and the heights of 1.5 and 2.5 take off 1 more: together the -1.785 of
    // word 33.
    const std::string line = "110001+00000001 21.322+01000000 81..00+05000000 82..00+06000000 22.322+10100000 "
                             "31..00+00050000 32..00+00049994 33..00-00001785 ";
    // With both heights in the line the slope distance and the zenith angle are enough, so they
    // win over the derived values.
    const qv::FieldBook book = Read(8, line + "87..10+00002500 88..10+00001500 \n");
    ASSERT_THAT(book.records, SizeIs(1));
    const REGISTERDATA_STC& sight = book.records[0];
    EXPECT_EQ(sight.kind, RegisterKind::Measured);
    EXPECT_TRUE(sight.recorded);
    EXPECT_EQ(sight.dist, "50.000");
    EXPECT_EQ(sight.vertKind, RegisterVertical::Zenith);

    // Only the instrument knows both heights.
    const REGISTERDATA_STC risen = Read(8, line + "\n").records.at(0);
    EXPECT_EQ(risen.vertKind, RegisterVertical::HeightDifference);
    // Without the heights the readings alone would give -0.785, a metre too high. The height
    // difference already includes them, so it is taken together with the horizontal distance.
    EXPECT_EQ(risen.vert, "-1.785");
    EXPECT_EQ(risen.distKind, RegisterDistance::Horizontal);
    // Nobody does: they are still to be typed.
    std::string untold = line + "\n";
    // Now the written difference agrees with the bare readings within a millimetre, so no heights
    // went into it and the zenith angle stays.
    untold.replace(untold.find("1785"), 4, "0786");
    EXPECT_EQ(Read(8, untold).records.at(0).vertKind, RegisterVertical::Zenith);
    // A distance of zero is a missing value, as a station's height of zero is.
    EXPECT_EQ(Read(8, "110001+00000001 21.322+01000000 22.322+10100000 31..00+00000000 \n").records.at(0).dist, "");
}

// Instruments keep the code until another one is chosen.
TEST(FieldBooks, AStationHasNotTheCodeOfTheDetailsBeforeIt)
{
    // The code is given once, before or with the first detail, and not repeated after the station.
    // It has to skip the station and still reach point 2.
    const std::pair<int, std::string_view> books[] = {
        {8, "41....+00000BUD \n110001+00000001 21.322+01000000 22.322+10000000 31..00+00050000 \n"
            "110002+000000S2 84..10+05000000 85..10+06000000 88..10+00001500 \n"
            "110003+00000002 21.322+01000000 22.322+10000000 31..00+00050000 \n"},
        {9, "_+1_ ?+00050000m0990000+15050000g+00049994t**+00_*BUD_,1.5_'S2_)1.5_+2_ "
            "?+00050000m0990000+15050000g+00049994t**+00_,1.5"}};
    for (const auto& [format, text] : books) {
        const qv::FieldBook book = Read(format, text);
        ASSERT_THAT(Numbers(book), ElementsAre("1", "S2", "2")) << format;
        EXPECT_EQ(book.records[0].code, "BUD") << format;
        EXPECT_EQ(book.records[1].code, "") << format;
        EXPECT_EQ(book.records[2].code, "BUD") << format;
    }
}

TEST(Gts210, FieldsRunOverLineEnds)
{
    // The direction is broken by a line end: "12" and "34530" make 123 degrees 45 minutes 30
    // seconds, or 137.5093 grads. Number 102 has no readings before the station starts, so it
    // leaves no record.
    const qv::FieldBook book =
        Read(9, "_+101_ ?+00012345m0923456+12\n34530d+00012300t00+00_*BUD_,1.500_+102_'S2_ x+00005000_");
    ASSERT_THAT(Numbers(book), ElementsAre("101", "S2"));
    const REGISTERDATA_STC& point = book.records[0];
    EXPECT_EQ(point.dist, "12.345");
    EXPECT_EQ(point.vert, "102.8691");
    EXPECT_EQ(point.direction, "137.5093");
    EXPECT_EQ(point.code, "BUD");
    EXPECT_EQ(point.targetHeight, "1.500");
    EXPECT_EQ(book.records[1].kind, RegisterKind::Station);
    EXPECT_EQ(book.records[1].x, "5.000");
}

TEST(Gts210, BlocksOfACableEndWithCheckSums)
{
    // The three digits before \x03 are a check sum and no part of the data. The direction 1505000
    // goes on in the next block with 0g, so 048 must be taken out before the blocks are joined.
    // The second \x02 is a literal of its own because the 0 behind it would otherwise be read as a
    // part of the escape.
    const qv::FieldBook book = Read(9, "\x02_'_)1.540_+33_ ?+00050000m0990000+1505000048\x03\n"
                                       "\x02"
                                       "0g+00049994t**+00+00105_*_,1.500_    1081\x03\n\x04\n");
    // The station has an empty number but still counts, as its height of 1.540 passes to point 33.
    ASSERT_THAT(Numbers(book), ElementsAre("", "33"));
    EXPECT_EQ(book.linesSkipped, 0u);
    EXPECT_EQ(book.records[1].direction, "150.5000");
    EXPECT_EQ(book.records[1].targetHeight, "1.500");
    EXPECT_EQ(book.records[1].instrHeight, "1.540");
}

TEST(Gts700, TheStationOfAResectionStandsBeforeItsPoints)
{
    // The sightings of a resection are written before the STN line and have to move behind it.
    // UNITS applies to heights as well: 1.50 feet are 0.457 m.
    const qv::FieldBook book = Read(
        10, "UNITS F,D\nRES_OBS P1,1.500,x\nRES_OBS P2,1.500,x\nSTN S1,1.50,x\nSS 1,0,k\nSD 0.0000,90.0000,10.000\n");
    EXPECT_THAT(Numbers(book), ElementsAre("S1", "P1", "P2", "1"));
    EXPECT_EQ(book.records[0].instrHeight, "0.457");

    // The offset goes one metre to the side at the end of 10 m: the distance becomes the root of
    // 101 and the direction turns by the angle. Point 2 has no SD line yet when its OFFSET comes,
    // so there is nothing to shift and that line is skipped.
    const qv::FieldBook moved = Read(10, "SS 1,0,k\nSD 0,100,10.000\nOFFSET 0,1.000,0\nSS 2,0,k\nOFFSET 0,1.000,0\n");
    EXPECT_EQ(moved.records[0].dist, "10.050");
    EXPECT_EQ(moved.records[0].direction, "6.34510") << "atan(0.1)";
    EXPECT_EQ(moved.linesSkipped, 1u);
}

TEST(Gts700, PlacesBelongToThePointNamedLast)
{
    // The first XYZ follows STN and so belongs to S1, even though P1 ends up behind S1 in the
    // list. The second follows SS 1 and marks that point as recorded. The heading lines are known
    // and do not count as skipped.
    const qv::FieldBook book = Read(10, "GTS-700 v3.0\nJOB 12,x\nRES_OBS P1,1.500,x\nSD 0,100,10\nSTN S1,1.50,x\n"
                                        "XYZ 1,2,3\nSS 1,0,k\nSD 0,100,10\nXYZ 4,5,6\n");
    EXPECT_EQ(book.linesSkipped, 0u);
    EXPECT_EQ(book.records.at(0).x, "1");
    EXPECT_EQ(book.records.at(1).x, "");
    EXPECT_TRUE(book.records.at(2).recorded);
}

namespace {

// The format has fixed columns: five signs for the code and twelve for the number, which stands at
// the right edge. The values are three fields of 23 signs with their bars, 69 together.
std::string M5Line(const char* type, const char* code, const char* number, const char* values)
{
    return qv::Format("For M5|Adr 00001|%-3s%11s%-5s%12s|%-69s \r\n", type, "", code, number, values);
}

} // namespace

// The program for setting up writes the known point first, then the station.
TEST(Zeiss, SetUpsOfTheInstrumentAreUnderstood)
{
    // Point 7 has angles but no distance and stands directly before station 8, so it is the
    // backsight and is put behind the station. The second TI line changes the target height to
    // 1.300 and says nothing of the instrument, whose 1.500 stays. The two lines of point 9 make
    // one record.
    const qv::FieldBook book =
        Read(1, M5Line("TI", "INPUT", "", "th          1.600 m   |ih          1.500 m   |                      |") +
                    M5Line("PI1", "A", "7", "                      |Hz        90.0000 DMS |V1        90.0000 DMS |") +
                    M5Line("PI1", "S", "8", "Y           2.000 m   |X           1.000 m   |Z           3.000 m   |") +
                    M5Line("TI", "PR", "", "th          1.300 m   |PC         -0.010 m   |A           0.010 m   |") +
                    M5Line("PI1", "", "9", "SD          7.250 m   |Hz       270.1530 DMS |V1        90.3000 DMS |") +
                    M5Line("PI1", "", "9", "Y          -7.250 m   |X           0.500 m   |Z          -0.060 m   |"));
    EXPECT_EQ(book.linesSkipped, 0u);
    ASSERT_THAT(Numbers(book), ElementsAre("8", "7", "9"));
    EXPECT_EQ(book.records[0].kind, RegisterKind::Station);
    EXPECT_EQ(book.records[0].x, "1.000");
    EXPECT_EQ(book.records[1].kind, RegisterKind::Reference);
    const REGISTERDATA_STC& sight = book.records[2];
    // 270.1530 is 270 degrees 15 minutes 30 seconds, 270.25833 degrees, and so 300.28704 grads.
    // The 0.500 shows that X is found by its label, since Y stands first in the line.
    EXPECT_EQ((std::vector{sight.direction, sight.x, sight.targetHeight, sight.instrHeight}),
              (std::vector<std::string>{"300.28704", "0.500", "1.300", "1.500"}));
    EXPECT_TRUE(sight.recorded);
}

// A surveyor calls his stones "S" and his trees "A".
TEST(Zeiss, DetailsMayHaveTheLettersOfASetUp)
{
    const char* const sight = "SD          7.250 m   |Hz        70.1530 DMS |V1        90.3000 DMS |";
    const char* const place = "Y           2.000 m   |X           1.000 m   |Z           3.000 m   |";
    // The letters alone decide nothing. A 7 without a distance before S 8 with a place is a setup;
    // A 1 and S 2 have distances, so they are details and keep their letters as codes. The place
    // of S 2 that follows belongs to the sighting just read and opens no new station.
    const qv::FieldBook book =
        Read(1, M5Line("PI1", "A", "7", "                      |Hz        90.0000 DMS |                      |") +
                    M5Line("PI1", "S", "8", place) + M5Line("PI1", "A", "1", sight) + M5Line("PI1", "S", "2", sight) +
                    M5Line("PI1", "S", "2", place) + M5Line("PI1", "", "3", sight));
    std::string told;
    // One text for kind, code and number of all records, so that the order is compared too. 2 is a
    // station, 3 a reference and 1 a measured point.
    for (const REGISTERDATA_STC& record : book.records)
        told += qv::Format("%i %s %s|", static_cast<int>(record.kind), record.code, record.number);
    EXPECT_EQ(told, "2  8|3  7|1 A 1|1 S 2|1  3|");

    // A book of places alone.
    const qv::FieldBook places =
        Read(1, M5Line("PI1", "S", "8", place) + M5Line("PI1", "", "1", place) + M5Line("PI1", "S", "2", place));
    EXPECT_EQ(places.records[0].kind, RegisterKind::Station);
    // Without sightings the S at the start is still the station, but the one after a listed point
    // is only a point with that code.
    EXPECT_EQ(places.records[2].kind, RegisterKind::Measured);
}

// Surveyors set up the 27 signs for number and code as they like.
TEST(Zeiss, NumbersAreFoundWhereverTheyStand)
{
    // Fills the 27 signs with the given text and returns code and number with a slash between
    // them, so an empty part remains visible.
    const auto marking = [](const char* text) {
        const std::string place = "X           1.000 m   |Y           2.000 m   |                      |";
        const qv::FieldBook book = Read(1, qv::Format("For M5|Adr 00001|PI1 %-27s|%s\r\n", text, place));
        return book.records.at(0).code + '/' + book.records.at(0).number;
    };
    // Digits are the number and letters the code whichever comes first and in whichever column,
    // and codes are put in capitals.
    EXPECT_EQ(marking("17           bud"), "BUD/17");
    EXPECT_EQ(marking("        1234"), "/1234");
    EXPECT_EQ(marking("             bud"), "BUD/");
    EXPECT_EQ(marking("         12345"), "/12345");
    EXPECT_EQ(marking("              123"), "/123");
    EXPECT_EQ(marking("bud                 17"), "BUD/17");
    EXPECT_EQ(marking("          bud            17"), "BUD/17");
    EXPECT_EQ(marking("            bud          17"), "BUD/17");
}

TEST(Zeiss, HeightsOfStationsFollowTheirPlaces)
{
    const auto line = [](const char* remark, const char* number, const char* code, const char* values) {
        return qv::Format("   0001 %-16s%3s%-5s    %-43s\r\n", remark, number, code, values);
    };
    // The line of 12 has only a Z and makes no point: its 150.125 becomes the height of station
    // 11, whose own Z is 0.000. The line with scale and orientation gives no record either, yet it
    // is understood and so not counted as skipped. Number 11 appears twice, once under A and once
    // as the station.
    const qv::FieldBook book =
        Read(2, line("OR.COOR", "", "", "") + line("", "11", "A", "X       10.250 Y       -20.500") +
                    line("", "", "", "m     1.000000 Om      12.5000") +
                    line("", "11", "S", "X       30.000 Y       -40.000 Z     0.000") +
                    line("", "12", "S", "                               Z   150.125") +
                    line("", "13", " 0863", "X       31.125 Y       -41.375 Z   151.500") + "END        \r\n");
    EXPECT_EQ(book.linesSkipped, 0u);
    ASSERT_THAT(Numbers(book), ElementsAre("11", "11", "13"));
    EXPECT_EQ(book.records[1].h, "150.125");
    const REGISTERDATA_STC& point = book.records[2];
    EXPECT_EQ((std::vector{point.code, point.x, point.y, point.h}),
              (std::vector<std::string>{"0863", "31.125", "-41.375", "151.500"}));
}

TEST(Geodimeter, TheInstrumentHeightMayStandBehindTheBacksight)
{
    // S is given first as a point and then as a station with the same place, and one record
    // remains. The 3=1.65 comes after the backsight R but belongs to the station, from where it
    // reaches point 1.
    const qv::FieldBook book = Read(16, "5=S\n37=1\n38=2\n0=Diff 0.0\n2=S\n37=1\n38=2\n62=R\n37=3\n38=4\n21=9\n3=1.65\n"
                                        "5=1\n7=9\n8=100\n9=5\n37=7\n38=8\n");
    EXPECT_EQ(book.linesSkipped, 0u);
    ASSERT_THAT(Numbers(book), ElementsAre("S", "R", "1"));
    EXPECT_EQ(book.records[0].instrHeight, "1.65");
    EXPECT_EQ(book.records[2].instrHeight, "1.65");
    // R has a place but no readings, so its place was known beforehand; that of point 1 comes with
    // its sighting.
    EXPECT_FALSE(book.records[1].recorded);
    EXPECT_TRUE(book.records[2].recorded);
}

TEST(Nikon300, TypedStationsHoldTheInstrumentHeight)
{
    // Number and instrument height share one field: 1001--1.475 gives the number 1001 and 1.475.
    const qv::FieldBook book =
        Read(14, "1 , 2 , MD , 1001--1.475, 0.000, 7.000\n1 , 0 , MD , 46 , 20.000 , 180.0000 , 90.0000 , 1.300\n");
    ASSERT_THAT(Numbers(book), ElementsAre("1001", "46"));
    EXPECT_EQ(book.records[0].instrHeight, "1.475");
    EXPECT_EQ(book.records[0].y, "7.000");
}

// Most sights of a facade go up steeply. The one to a known point is level.
TEST(ZenithAngles, OneLevelSightProvesThem)
{
    // A single angle of 98.5 grads, near 100, speaks for zenith angles in the whole file, against
    // nine steep ones that would fit either way. With 1.50 the level sight lies near zero, and the
    // same nine are elevations. The record looked at is one of the steep ones.
    std::string text = "1,0,MG,1,150.0,0,98.5,1.5\n";
    for (int i = 0; i < 9; ++i)
        text += "1,0,MG,2,7.0,0,31.5,1.5\n";
    EXPECT_EQ(Read(14, text).records.back().vertKind, RegisterVertical::Zenith);
    text.replace(text.find("98.5"), 4, "1.50");
    EXPECT_EQ(Read(14, text).records.back().vertKind, RegisterVertical::Elevation);
}

TEST(ZenithAngles, SteepSightsAreToldByBothPositionsOrByLookingDown)
{
    // In two positions zenith angles add up to 400, as 165 and 235 do, and elevations to 200, as
    // 65 and 135 do. The third case has two different points, so there is no pair; read as
    // elevations, 165 and 172 would lie beyond the vertical, while as zenith angles they simply
    // look down.
    struct
    {
        const char* sights;
        RegisterVertical kind;
    } const cases[] = {
        {"1,0,MG,1,9,10,165,1.5\n1,0,MG,1,9,210,235,1.5\n", RegisterVertical::Zenith},
        {"1,0,MG,1,9,10,65,1.5\n1,0,MG,1,9,210,135,1.5\n", RegisterVertical::Elevation},
        {"1,0,MG,1,9,10,165,1.5\n1,0,MG,2,9,30,172,1.5\n", RegisterVertical::Zenith},
        {"1,0,MG,1,9,10,0.0000,1.5\n1,0,MG,2,9,30,0.0000,1.5\n", RegisterVertical::Zenith}, // not measured
    };
    for (const auto& [sights, kind] : cases)
        EXPECT_EQ(Read(14, sights).records.back().vertKind, kind) << sights;
}

TEST(Geodimeter, UnitsHoldForWhatFollowsAndUnknownOnesEndTheReading)
{
    const qv::FieldBook book = Read(16, "23=3323\n2=S1\n5=101\n7=90\n9=100\n5=102\n5=103\n7=1\n");
    EXPECT_THAT(Numbers(book), ElementsAre("S1", "101", "103"));
    EXPECT_EQ(book.records[1].direction, "100.00000000");
    EXPECT_EQ(book.records[1].dist, "30.4800");
    const auto refused = [](std::string_view text) {
        return qv::ReadFieldBook(*qv::FindFieldBookFormat(16), text, {}).error.GetMessage();
    };
    // Converting with a guessed unit would give plausible but wrong values, so the message names
    // the digit that is not known.
    EXPECT_THAT(refused("23=3314"), HasSubstr("'4'"));
    EXPECT_THAT(refused("23=3351"), HasSubstr("'5'"));
}

TEST(Readings, ShowNoZerosThatTheirFormatFillsUpWith)
{
    // Zeros at the end go, but four decimals stay: 1.700000 is shown as 1.7000. The zeros of a
    // whole number count and must not be touched.
    for (const auto& [text, shown] : {std::pair{"344.059700", "344.0597"},
                                      {"1.700000", "1.7000"},
                                      {"99.85219", "99.85219"},
                                      {"1000000", "1000000"}})
        EXPECT_EQ(qv::ReadingText(text), shown);
}

TEST(Pentax, DamagedNumbersAreMissingAndOtherFormatsRefused)
{
    // 12x is not cut down to 12 but left out, while the rest of the point is kept. P8 lacks the
    // closing colon that P7 has and gives no record. The heading and the code may be in small
    // letters.
    const qv::FieldBook book = Read(
        17,
        "enq:dc1\nSTS S1\nPPD 101\nPPC bud\nRTH 12x\nRTD 45.25\nEOF\n001:P7:5000.00:6000.00:101.00:\n002:P8:1:2:3\n");
    EXPECT_THAT(Numbers(book), ElementsAre("S1", "101", "P7"));
    EXPECT_EQ(book.records[1].code, "BUD");
    EXPECT_EQ(book.records[1].direction, "");
    EXPECT_EQ(book.records[1].dist, "45.250000");
    EXPECT_EQ(book.linesSkipped, 2u);
    EXPECT_TRUE(qv::ReadFieldBook(*qv::FindFieldBookFormat(17), "ENQ:DC2\n", {}).IsError());
}

TEST(MGeo, HeightsHoldForOneStation)
{
    // Text before the \x11 is a heading. The $ makes R1 a reference, and 1E20 stands for a
    // distance that was not measured.
    const qv::FieldBook book = Read(5, "nothing\n\x11 A.TCH\nS1\tK\t0\tx\t0\t1.55\n$R1\tk\t1E20\t10\t100\t1.3\n"
                                       "101\tbud\t25.43\t123.4567\t99.8\t1.4\nB.TCH\nS2\tK\n102\tbud\t1\t2\t3\n");
    ASSERT_THAT(Numbers(book), ElementsAre("S1", "R1", "101", "S2", "102"));
    EXPECT_EQ(book.linesSkipped, 0u) << "a heading";
    EXPECT_EQ(book.records[1].kind, RegisterKind::Reference);
    EXPECT_EQ(book.records[1].dist, "");
    EXPECT_EQ(book.records[2].distKind, RegisterDistance::Slope);
    EXPECT_EQ(book.records[2].vertKind, RegisterVertical::Zenith);
    EXPECT_EQ(book.records[2].targetHeight, "1.4");
    EXPECT_EQ(book.records[2].instrHeight, "1.55");
    // S2 comes without a height, and the 1.55 of S1 must not pass to it.
    EXPECT_EQ(book.records[4].instrHeight, "");
}

TEST(PointLists, FieldsKeepTheirPlaces)
{
    // Commas may be decimal signs or separators, and blanks may separate fields or group
    // thousands, so the same signs have to be told apart by the line they stand in. In the UTF-8
    // case the number begins with a Polish letter that comes out as one byte, \243, and the
    // thousands are grouped by hard blanks. An octal escape ends after three digits, so the 12
    // behind it is text.
    struct
    {
        int format;
        const char* line;
        std::vector<std::string> values; // code, number, x, y, h; none: the line is of no use
    } const cases[] = {
        {6, "12 5000,25 6000,75 101,5", {"", "12", "5000.25", "6000.75", "101.5"}},
        {6, "12, 5000, 6000 , 101,5", {"", "12", "5000", "6000", "101.5"}},
        {6, "12; 5 000.00;6 000.00;", {"", "12", "5000.00", "6000.00", ""}},
        {6, "\305\20112\t5\302\240000,25\t6\302\240000,75", {"", "\24312", "5000.25", "6000.75", ""}}, // UTF-8
        {7, "5000\t\t6000\t\t101", {"", "", "5000", "6000", "101"}},
        {7, "5000\t6000\t", {"", "", "5000", "6000", ""}},
        {12, "bud 5000 6000", {"BUD", "", "5000", "6000", ""}},
        {11, "bud;17;5000.00;;101.50", {}},
        {11, "bud 17", {}},
        {7, "5000 6000 x", {}},
    };
    for (const auto& [format, line, values] : cases) {
        const qv::FieldBook book = Read(format, line);
        // A line without expected values must be counted as skipped, so it cannot vanish silently.
        EXPECT_EQ(book.linesSkipped, values.empty() ? 1u : 0u) << line;
        if (!book.records.empty()) {
            const REGISTERDATA_STC& point = book.records[0];
            EXPECT_EQ((std::vector{point.code, point.number, point.x, point.y, point.h}), values) << line;
        }
    }
}

TEST(PointLists, TheLineInWhichAFileBreaksOffIsNoPoint)
{
    for (const std::string_view text :
         {"1 5701100.25 6498100.75 101.55\n12 5701200.25 6498200.75 102.55\n3 5701300.25 6498300.75 103.55\n",
          "1;5701100,25;6498100,75;101,55\r\n12;5701200,25;6498200,75;102,55\r\n3;5701300,25;6498300,75;103,55\r\n"}) {
        const qv::Observations whole = Read(6, text).records;
        ASSERT_THAT(whole, SizeIs(3));
        // Just behind the last digit, before the line end, whether that is \n or \r\n.
        const std::size_t end = text.find_last_of('5') + 1;
        EXPECT_THAT(Read(6, text.substr(0, end)).records, SizeIs(3)) << "lists that are typed end without a line end";
        // Searching back from 20 signs before the end finds the 3 inside 5701300, so the first cut
        // leaves "3 5701" and the last one "103.5". Some of these rests look like a good point,
        // with a shorter height or with none, and still must not become one.
        for (std::size_t size = text.rfind('3', end - 20); size < end; ++size) {
            const qv::FieldBook cut = Read(6, text.substr(0, size));
            EXPECT_THAT(cut.records, testing::ElementsAre(whole[0], whole[1])) << text.substr(0, size);
        }
    }
}

// Surveyors often forget to choose the recorder.
TEST(FieldBooks, TheFileOfAnotherRecorderNamesIt)
{
    // One reference and one detail are enough for each recorder to write a file with its own
    // marks.
    const FieldDay day{{"S1", 5000, 6000, 100, 1.5, {{"1", true, 10, 100, 50, 1.5}, {"2", false, 20, 99, 40, 1.5}}}};
    for (const Recorder& recorder : Recorders())
        for (const qv::FieldBookFormat& format : qv::FieldBookFormats())
            if (format.number != recorder.format && format.IsText()) {
                const auto book = qv::ReadFieldBook(format, recorder.write(day), {});
                // The file must be refused, and the message must name the format it really has,
                // not the one that was chosen.
                EXPECT_THAT(book.error.GetMessage(), HasSubstr(qv::FindFieldBookFormat(recorder.format)->Name()))
                    << format.Name();
            }
}

// A number without its last digits would be a wrong one.
TEST(FieldBooks, ABrokenTransferGivesNoWrongValue)
{
    // The readings have four decimals that are not zeros, so a value that lost its last digit
    // differs from the whole one.
    const Station station{"S1",
                          5000,
                          6000,
                          100,
                          1.55,
                          {{"1001", true, 10.1234, 99.8765, 50.123, 1.5},
                           {"101", false, 30.3456, 97.6543, 30.345, 1.55},
                           {"102", false, 40.4567, 96.5432, 20.456, 1.35},
                           {"103", false, 60.5678, 95.4321, 60.567, 1.75}}};
    constexpr int heightBehindSighting = 9; // a break between them cannot be seen
    for (const Recorder& recorder : Recorders()) {
        // Only what the later comparison may demand. Where a break before the height cannot be
        // noticed, the height is blank on both sides.
        const auto values = [&](const REGISTERDATA_STC& record) {
            return std::vector{record.dist, record.direction, record.vert,
                               recorder.format == heightBehindSighting ? "" : record.targetHeight};
        };
        const std::string text = recorder.write({station});
        const qv::Observations whole = Read(recorder.format, text).records;
        // Tries each length from two thirds of the text on, so the break falls within each field
        // of the last lines once.
        for (std::size_t size = text.size() * 2 / 3; size < text.size(); ++size)
            for (const REGISTERDATA_STC& record : Read(recorder.format, text.substr(0, size)).records) {
                // A missing reading is allowed, as it can be seen; only records that look complete
                // are compared.
                if (record.dist.empty() || record.direction.empty() || record.vert.empty())
                    continue;
                // Found by number, not by position, because a cut file may have fewer records.
                const auto same = std::ranges::find(whole, record.number, &REGISTERDATA_STC::number);
                ASSERT_NE(same, whole.end()) << recorder.name << " " << size;
                EXPECT_EQ(values(record), values(*same)) << recorder.name << " " << size;
            }
    }
}

TEST(FieldBooks, ALargeFileOfAnotherKindIsRefusedByItsStart)
{
    const QTemporaryDir folder;
    const std::filesystem::path file = qv::PathFromQt(folder.filePath(QStringLiteral("points.txt")));
    const auto load = [&](std::string_view line) {
        // Repeats the line until the file has three million bytes.
        std::string text;
        while (text.size() < 3'000'000)
            text += line;
        EXPECT_FALSE(qv::WriteWholeFile(file, text).IsError());
        return qv::LoadFieldBook(*qv::FindFieldBookFormat(qv::CoordinateList), file, {});
    };
    EXPECT_TRUE(load("<gml:posList>no point at all</gml:posList>\n").IsError());
    // Here the whole file is one single line, so the refusal cannot depend on finding the end of
    // the first one.
    EXPECT_TRUE(load("without any line end ").IsError());
    // The line has 25 bytes, so 3 000 000 bytes are exactly 120 000 points: a large file of the
    // right kind is read to its end.
    EXPECT_EQ(load("12 5000.25 6000.75 101.5\n").value.records.size(), 120'000u);
}
