// One simulated day through every recorder's file, with the truth at hand: from reading to the places and heights that
// the program computes.
#include "../database/databasefixture.h"
#include "core/fieldbook/completion.h"
#include "core/fieldbook/fieldbook.h"
#include "core/fieldbook/merging.h"
#include "core/fieldbook/tacheometry.h"
#include "recorders.h"

#include <cmath>
#include <gmock/gmock.h>
#include <map>
#include <numbers>

using testing::IsEmpty;

namespace {

// x runs north and y east, as Sight() takes them; h is the height.
struct Place
{
    double x, y, h;
};

constexpr int Pentax = 17; // writes no height of the instrument

// Points that the map knows. S1 and S2 are stations as well, and the R points serve only as
// references.
const std::map<std::string, Place> Known{{"S1", {5000, 6000, 100}},
                                         {"S2", {5060, 6070, 102}},
                                         {"R1", {5150, 5980, 104}},
                                         {"R2", {4960, 6140, 98}},
                                         {"R3", {4890, 5930, 101}}};
// These never enter the database, so their coordinates can only come from the readings.
const std::map<std::string, Place> Details{{"101", {5021, 6033, 100.5}}, {"102", {4975, 6012, 99.2}},
                                           {"103", {5003, 5951, 101.7}}, {"104", {5088, 6064, 102.9}},
                                           {"105", {5041, 6101, 96.4}},  {"106", {5049, 6039, 103.3}}};

// Turns true places into the readings that an instrument on a known point would show. Sightings
// are added in a chain, and the conversion to Station lets such a chain stand directly in the list
// of a day.
class Instrument
{
public:
    Instrument(std::string number, double height, double circle) : circle_(circle)
    {
        const Place& place = Known.at(number);
        station_ = {.number = number, .x = place.x, .y = place.y, .h = place.h, .instrument = height};
    }

    // The second position turns the telescope over and the circle by a half.
    Instrument& Sight(std::string number, double target, int position = 1)
    {
        // atan2 gives radians; a half circle is 200 grads.
        constexpr double grads = 200 / std::numbers::pi;
        const bool isDetail = Details.contains(number);
        const Place& place = isDetail ? Details.at(number) : Known.at(number);
        const double north = place.x - station_.x;
        const double east = place.y - station_.y;
        // From the axis of the instrument to the target, not from ground to ground: S1 to R1 is
        // 104 + 1.5 - 100 - 1.55 = 3.95.
        const double rise = place.h + target - station_.h - station_.instrument;
        const double flat = std::hypot(north, east);
        const double direction = std::atan2(east, north) * grads - circle_ + (position == 2 ? 200 : 0);
        // Counted from straight up: 100 is level and less than 100 looks upwards. In the second
        // position the same sight reads 400 minus this.
        const double zenith = std::atan2(flat, rise) * grads;
        // S2 seen from S1 is still to be determined, so it is no reference; S1 seen from S2 is
        // one.
        const bool isReference = !isDetail && !(station_.number == "S1" && number == "S2");
        // fmod keeps the sign, so 800 is added first. S1 to R1 has the azimuth -8.44, less 123.4
        // makes -131.84, and the circle shows 268.16.
        station_.sightings.push_back({number, isReference, std::fmod(direction + 800, 400),
                                      position == 2 ? 400 - zenith : zenith, std::hypot(flat, rise), target});
        return *this;
    }

    operator Station() const { return station_; }

private:
    Station station_;
    double circle_; // azimuth of its zero
};

// References in both positions and again at the end; the last sight goes to the next station.
FieldDay Day()
{
    // The circles of the two stations have different zeros, so a station's orientation has to come
    // from its own references. Target heights change between the sights, so a height carried over
    // from the sight before would show in the result.
    return {Instrument("S1", 1.55, 123.4)
                .Sight("R1", 1.5)
                .Sight("R2", 1.5)
                .Sight("R2", 1.5, 2)
                .Sight("R1", 1.5, 2)
                .Sight("101", 1.5)
                .Sight("102", 2.2)
                .Sight("103", 1.3, 2)
                .Sight("R1", 1.5)
                .Sight("S2", 1.5),
            Instrument("S2", 1.62, 20)
                .Sight("S1", 1.5)
                .Sight("R3", 1.5, 2)
                .Sight("104", 3)
                .Sight("105", 1.3, 2)
                .Sight("106", 1.3)
                .Sight("S1", 1.4)};
}

// Puts the known points into the database with number and place but without a height, and runs
// once for each recorder.
class FieldDays : public DatabaseTest, public testing::WithParamInterface<Recorder>
{
protected:
    FieldDays()
    {
        for (const auto& [number, place] : Known) {
            MapObject stone(Code("STONE"), {place.x, place.y});
            Set(stone, "_number", number);
            database.AddObject(stone);
        }
    }

    // Not every recorder tells what a line is; the surveyor knows.
    static void Declare(qv::Observations& records)
    {
        const REGISTERDATA_STC* station = nullptr;
        for (REGISTERDATA_STC& record : records) {
            // This has to come first: a station found here is remembered for the records behind it
            // and is no longer open to the last rule, which would make a reference of its known
            // number.
            if (record.kind == RegisterKind::Measured && record.direction.empty())
                record.kind = RegisterKind::Station;
            if (record.kind == RegisterKind::Station)
                station = &record;
            // The same exception as in Instrument::Sight(): S2 seen from S1 stays a measured point
            // whose place is computed.
            const bool isForward = station && station->number == "S1" && record.number == "S2";
            if (record.kind == RegisterKind::Measured && Known.contains(record.number) && !isForward)
                record.kind = RegisterKind::Reference;
        }
    }
};

} // namespace

TEST_P(FieldDays, GiveTheTrueCoordinates)
{
    const qv::FieldBookFormat& format = *qv::FindFieldBookFormat(GetParam().format);
    auto [book, error] = qv::ReadFieldBook(format, GetParam().write(Day()), {});
    ASSERT_FALSE(error.IsError()) << error.GetMessage();
    EXPECT_EQ(book.linesSkipped, 0u);
    // Pieces are joined before Declare(), which would take a measured piece without a direction
    // for a station.
    qv::Observations records = format.isInPieces ? qv::MergeRecords(book.records) : book.records;
    Declare(records);
    // Stations and references get their places from the map here; the computation below needs
    // them.
    EXPECT_THAT(qv::CompleteCoordinates(database, records).missing, IsEmpty());
    std::size_t stations = 0;
    for (REGISTERDATA_STC& record : records)
        if (record.kind == RegisterKind::Station) {
            const Station& truth = Day().at(stations++);
            record.h = std::to_string(truth.h); // neither the map nor every recorder has it
            if (GetParam().format == Pentax)
                record.instrHeight = std::to_string(truth.instrument);
        }

    const qv::TacheometryResult result = qv::ComputeTacheometry(records, {});
    EXPECT_THAT(result.messages, IsEmpty());
    std::size_t points = 0;
    for (const REGISTERDATA_STC& record : records) {
        if (record.kind != RegisterKind::Measured)
            continue;
        const bool isDetail = Details.contains(record.number);
        const Place& truth = isDetail ? Details.at(record.number) : Known.at(record.number);
        // An empty or unreadable value becomes 0, which is far from all true values and so fails.
        // Two millimetres leave room for the rounding of the formats.
        EXPECT_NEAR(qv::NumberIn(record.x).value_or(0), truth.x, 0.002) << record.number;
        EXPECT_NEAR(qv::NumberIn(record.y).value_or(0), truth.y, 0.002) << record.number;
        EXPECT_NEAR(qv::NumberIn(record.h).value_or(0), truth.h, 0.002) << record.number;
        ++points;
    }
    // Six details and S2. Without the count, lost records would pass unnoticed, as the loop looks
    // only at those that are there.
    EXPECT_EQ(points, Details.size() + 1) << "and the next station";
}

// The recorder's name becomes part of the test's name, so it may hold only letters, digits and
// underscores.
INSTANTIATE_TEST_SUITE_P(Recorders, FieldDays, testing::ValuesIn(Recorders().begin(), Recorders().end()),
                         [](const auto& info) { return std::string(info.param.name); });
