/*
 * Writes one and the same day of surveying in the formats of many recorders, so that what is read
 * back from each can be compared. Every writer takes the stations with their sightings and returns
 * the whole file as text, without changing the day or keeping anything between calls. The Zeiss
 * writers share one walk over the day and differ in the layout of a line and in two switches; the
 * others walk it themselves. Angles are in gons and lengths in metres until a format asks for
 * other units. The table at the end joins each writer to its name and format number, and Recorders
 * hands that table out.
 */
#include "recorders.h"

#include "qvcommon/text/format.h"

#include <cmath>
#include <numbers>

using qv::Format;

namespace {

// An angle in gons divided by this gives radians: 100 becomes half of pi.
constexpr double Grads = 200 / std::numbers::pi;

struct Place
{
    double x, y, h;
};

// In the second face the zenith is above 200 and its sine negative, so the sign is dropped: 50 m
// at 300 gon is still 50 m.
double Horizontal(const Sighting& sight)
{
    return std::abs(sight.slope * std::sin(sight.zenith / Grads));
}

// What the instrument computes while its circle is not oriented: a place somewhere else.
Place OwnPlace(const Station& station, const Sighting& sight)
{
    // The circle reading is used as if it were the azimuth, and the height is simply that of the
    // station. From 5000 6000 a sight of 100 m, level and read at 50, gives 5070.71 6070.71.
    const double length = Horizontal(sight);
    return {station.x + length * std::cos(sight.direction / Grads),
            station.y + length * std::sin(sight.direction / Grads), station.h};
}

// A default one is a blank block, which Blocks and Rec500 use to fill a line.
struct Value
{
    const char* type = "";
    std::string text;
    const char* unit = "";
};

using Values = std::vector<Value>;
using ZeissLine = std::string (*)(const char* type, const std::string& code, const std::string& number, Values values);

// Y goes before X here, as the blocks stand in a line.
Values PlaceValues(const Place& place)
{
    return {
        {"Y", Format("%.3f", place.y), "m"}, {"X", Format("%.3f", place.x), "m"}, {"Z", Format("%.3f", place.h), "m"}};
}

// The line function decides the columns. With hasMarks, stations carry ## and references #;
// without it the code stays empty and a reference looks like any other point. With hasOwnPlaces,
// each sight is followed by a second line of the same number with the instrument's own
// coordinates.
std::string Zeiss(const FieldDay& day, ZeissLine line, bool hasMarks, bool hasOwnPlaces)
{
    std::string text = line("TI", "", "", {});
    for (const Station& station : day) {
        text += line("PI1", hasMarks ? "##" : "", station.number, PlaceValues({station.x, station.y, station.h}));
        // The target height in this line serves no sight, since every sighting writes its own
        // before it is measured.
        text += line("TI", "", "", {{"th", "0.100", "m"}, {"ih", Format("%.3f", station.instrument), "m"}});
        for (const Sighting& sight : station.sightings) {
            const char* code = hasMarks && sight.isReference ? "#" : "";
            text += line("TI", "", "", {{"th", Format("%.3f", sight.target), "m"}});
            text += line("PI1", code, sight.number,
                         {{"SD", Format("%.3f", sight.slope), "m"},
                          {"Hz", Format("%.4f", sight.direction), "grd"},
                          {"V1", Format("%.4f", sight.zenith), "grd"}});
            if (hasOwnPlaces)
                text += line("PI1", code, sight.number, PlaceValues(OwnPlace(station, sight)));
        }
    }
    return text + "END\r\n";
}

// Gives three blocks whatever the number of values, blank ones for those that are missing, so that
// the columns stay in place. A fourth value would be left out.
std::string Blocks(const Values& values, const char* pattern)
{
    std::string text;
    for (std::size_t i = 0; i < 3; ++i) {
        const Value value = i < values.size() ? values[i] : Value();
        text += Format(pattern, value.type, value.text, value.unit);
    }
    return text;
}

std::string M5(const FieldDay& day)
{
    // The code stands before the number here, in five places filled on the right, while the number
    // is pushed to the right end of its twelve.
    const ZeissLine line = [](const char* type, const std::string& code, const std::string& number, Values values) {
        return Format("For M5|Adr 00001|%-3s %10s%-5s%12s|", type, "", code, number) +
               Blocks(values, "%-2s %14s %-4s|") + " \r\n";
    };
    return Zeiss(day, line, true, true);
}

std::string Rec500(const FieldDay& day)
{
    const ZeissLine line = [](const char*, const std::string& code, const std::string& number, Values values) {
        // Lines without values come with an empty list, and the three indices below need something
        // to point at.
        values.resize(3);
        // A line without a number is marked INPUT; the type is not written at all. Here the number
        // comes before the code.
        return Format("   0001 %7s%12s%-5s    ", number.empty() ? "INPUT" : "", number, code) +
               Format("%-2s%12s ", values[0].type, values[0].text) +
               Format("%-2s%13s ", values[1].type, values[1].text) +
               Format("%-2s%9s \r\n", values[2].type, values[2].text);
    };
    return Zeiss(day, line, true, false);
}

const char* ShortType(const char* type)
{
    // Compares the text, not the pointers. Whatever is not TI counts as a point line.
    return std::string_view(type) == "TI" ? "TR" : "KR";
}

std::string R5(const FieldDay& day)
{
    // The columns hold only for codes of up to three characters and numbers of up to four.
    const ZeissLine line = [](const char* type, const std::string& code, const std::string& number, Values values) {
        return Format("For R5|Adr 0001|%s %3s%4s|", ShortType(type), code, number) + Blocks(values, "%-2s %11s %-4s|") +
               "\r\n";
    };
    return Zeiss(day, line, false, true);
}

std::string R4(const FieldDay& day)
{
    const ZeissLine line = [](const char* type, const std::string& code, const std::string& number, Values values) {
        return Format("For R4|%s %3s%4s|", ShortType(type), code, number) + Blocks(values, "%-2s %11s %-4s|") + "\r\n";
    };
    // The leanest of the Zeiss files: neither marks nor the instrument's own coordinates.
    return Zeiss(day, line, false, false);
}

std::string MGeo(const FieldDay& day)
{
    std::string text = "Dziennik 1\r\n";
    for (const Station& station : day) {
        // A station gives its name and instrument height but no coordinates, so these have to come
        // from elsewhere. References are known by the $ before their number.
        text += Format("\x11%s.TCH\r\n%s\t\t0\t0\t0\t%.3f\r\n", station.number, station.number, station.instrument);
        for (const Sighting& sight : station.sightings)
            text += Format("%s%s\t\t%.3f\t%.4f\t%.4f\t%.3f\r\n", sight.isReference ? "$" : "", sight.number,
                           sight.slope, sight.direction, sight.zenith, sight.target);
    }
    return text;
}

// An instrument that was told no place writes zeros.
std::string Gsi(const FieldDay& day)
{
    const auto word = [](int index, const char* source, double value, double unit) {
        // Sixteen digits with the sign apart: 1.5 m in thousandths ends in 1500, and 100 gon in
        // hundred-thousandths in 10000000. Only the angles have a unit above 1000, which chooses
        // the digit before the sign.
        return Format("%i..%s%s%s%016i ", index, source, unit > 1000 ? "2" : "0", value < 0 ? "-" : "+",
                      std::llround(std::abs(value) * unit));
    };
    // Filled with zeros to sixteen digits, so a number must not be longer than that.
    const auto name = [](const std::string& text) {
        return "*110001+" + std::string(16 - text.size(), '0') + text + ' ';
    };
    std::string text;
    for (const Station& station : day) {
        // The zeros stand for the station's place only. Its sightings still carry the coordinates
        // that OwnPlace computes from the true station.
        text += name(station.number) + word(84, "1", 0, 1e3) + word(85, "1", 0, 1e3) + word(86, "1", 0, 1e3) +
                word(88, "1", station.instrument, 1e3) + "\r\n";
        for (const Sighting& sight : station.sightings) {
            const Place own = OwnPlace(station, sight);
            text += name(sight.number) + word(81, "2", own.x, 1e3) + word(82, "2", own.y, 1e3) +
                    word(21, "2", sight.direction, 1e5) + word(22, "2", sight.zenith, 1e5) +
                    word(31, "2", sight.slope, 1e3) + word(87, "1", sight.target, 1e3) + "\r\n";
        }
    }
    return text;
}

std::string Gts210(const FieldDay& day)
{
    const auto place = [](const Place& p) {
        return Format("_ x%010i_ y%010i_ z%010i", std::llround(p.x * 1e3), std::llround(p.y * 1e3),
                      std::llround(p.h * 1e3));
    };
    // All stations and sightings first make one long string, because the blocks below are cut by
    // length and not by field.
    std::string fields;
    for (const Station& station : day) {
        // The instrument height closes the station's field, as the target height closes that of
        // each sighting below. References are not marked.
        fields +=
            "_'" + station.number + place({station.x, station.y, station.h}) + Format("_(_)%.3f", station.instrument);
        for (const Sighting& sight : station.sightings)
            fields += Format("_+%s_ ?+%08im%07i+%07ig+%08it**+00+00111", sight.number, std::llround(sight.slope * 1e3),
                             std::llround(sight.zenith * 1e4), std::llround(sight.direction * 1e4),
                             std::llround(Horizontal(sight) * 1e3)) +
                      place(OwnPlace(station, sight)) + Format("_*_,%.3f", sight.target);
    }
    std::string text;
    constexpr std::size_t blockSize = 128;
    // A field may run on from one block to the next. The last block is filled with spaces, and the
    // block number keeps only its last digit, so the eleventh block has 0 again.
    for (std::size_t at = 0; at < fields.size(); at += blockSize)
        text += Format("\x02%-128s%i073\x03\r\n", fields.substr(at, blockSize), at / blockSize % 10);
    return text + "\x04\r\n";
}

std::string Gts700(const FieldDay& day)
{
    std::string text = "GTS-700 v3.0\r\nJOB 12,x\r\nUNITS M,G\r\n";
    for (const Station& station : day) {
        text += Format("STN %s,%.3f,\r\nXYZ %.3f,%.3f,%.3f\r\n", station.number, station.instrument, station.x,
                       station.y, station.h);
        for (const Sighting& sight : station.sightings) {
            const Place own = OwnPlace(station, sight);
            // FS marks a reference and SS any other point, and the target height belongs to this
            // heading. The length comes in a line of its own, in one of two forms.
            text += Format("%s %s,%.3f,\r\n", sight.isReference ? "FS" : "SS", sight.number, sight.target);
            // Horizontal lengths come with the rise from the telescope to the reflector.
            text += sight.zenith < 200 && !sight.isReference
                        ? Format("HD %.4f,%.3f,%.3f\r\n", sight.direction, Horizontal(sight),
                                 sight.slope * std::cos(sight.zenith / Grads))
                        : Format("SD %.4f,%.4f,%.3f\r\n", sight.direction, sight.zenith, sight.slope);
            // Follows the measured values, so a reader meets these unoriented coordinates after
            // the sight they come from.
            text += Format("XYZ %.3f,%.3f,%.3f\r\n", own.x, own.y, own.h);
        }
    }
    return text;
}

std::string Nikon300(const FieldDay& day)
{
    std::string text;
    for (const Station& station : day) {
        // The station's line has the number and instrument height joined by two hyphens, then its
        // coordinates. The sightings carry no sign of being a reference.
        text += Format("1 , 2 , MG , %s--%.3f, %.3f, %.3f, %.3f\r\n", station.number, station.instrument, station.x,
                       station.y, station.h);
        for (const Sighting& sight : station.sightings)
            text += Format("1 , 0 , MG , %s , %.3f , %.4f , %.4f , %.3f\r\n", sight.number, sight.slope,
                           sight.direction, sight.zenith, sight.target);
    }
    return text;
}

// The station's line names its backsight, the other references are points like all others.
std::string Nikon400(const FieldDay& day)
{
    std::string text;
    for (const Station& station : day) {
        // Each station needs at least one sighting, and the first one is taken as the backsight
        // whatever its isReference says.
        const Sighting& back = station.sightings.front();
        // Three lines open a station: one with zero coordinates, one that joins station and
        // backsight with the reading to it, and one with the station's true place. The backsight
        // is written again below among the points, where its length is given.
        text += Format("1,4,MG,%s,,0.000,0.000,0.000\r\n1,0,MG,%s,,%.3f,%s,%.4f\r\n1,1,MG,%s,,%.3f,%.3f,%.3f\r\n", "K9",
                       station.number, station.instrument, back.number, back.direction, station.number, station.x,
                       station.y, station.h);
        for (const Sighting& sight : station.sightings)
            text += Format("1,2,MG,%s,,%.3f,%.4f,%.4f,%.3f\r\n", sight.number, sight.slope, sight.direction,
                           sight.zenith, sight.target);
    }
    return text;
}

std::string Geodimeter(const FieldDay& day)
{
    std::string text = "50=12\r\n23=3311\r\n";
    for (const Station& station : day) {
        const std::string place = Format("37=%.3f\r\n38=%.3f\r\n39=%.3f\r\n", station.x, station.y, station.h);
        // The station's place is written twice, first as a point under 5 and then under the
        // station's own number at 2.
        text += Format("5=%s\r\n%s2=%s\r\n%s", station.number, place, station.number, place);
        // Written only once per station: the exchange below puts it after the values of the first
        // sighting and leaves an empty string for the others. A station without sightings would
        // lose it.
        std::string height = Format("3=%.3f\r\n", station.instrument);
        for (const Sighting& sight : station.sightings) {
            const Place own = OwnPlace(station, sight);
            // Label 62 instead of 5 is what tells a reference from a point.
            text += Format("0=Measured point\r\n%i=%s\r\n6=%.3f\r\n7=%.4f\r\n8=%.4f\r\n9=%.3f\r\n",
                           sight.isReference ? 62 : 5, sight.number, sight.target, sight.direction, sight.zenith,
                           sight.slope) +
                    std::exchange(height, {}) + Format("37=%.3f\r\n38=%.3f\r\n39=%.3f\r\n", own.x, own.y, own.h);
        }
    }
    return text;
}

std::string Pentax(const FieldDay& day)
{
    std::string text = "ENQ:DC1\r\n";
    for (const Station& station : day) {
        // Only the number is given for a station, with neither coordinates nor instrument height,
        // so heights cannot be computed from this file alone. References are not marked either.
        text += "STS " + station.number + "\r\n";
        for (const Sighting& sight : station.sightings)
            text += Format("PPD %s\r\nPFH %.3f\r\nRTH %.4f\r\nRTV %.4f\r\nRTD %.3f\r\n", sight.number, sight.target,
                           sight.direction, sight.zenith, sight.slope);
    }
    return text + "EOF\r\n";
}

// The numbers are those by which FindFieldBookFormat finds the reader, so each must stay with the
// writer of its own format.
constexpr Recorder All[] = {
    {"M5", 1, M5},
    {"Rec500", 2, Rec500},
    {"R5", 3, R5},
    {"R4", 4, R4},
    {"MGeo", 5, MGeo},
    {"LeicaGsi", 8, Gsi},
    {"TopconGts210", 9, Gts210},
    {"TopconGts700", 10, Gts700},
    {"Nikon300", 14, Nikon300},
    {"Nikon400", 15, Nikon400},
    {"Geodimeter", 16, Geodimeter},
    {"Pentax", 17, Pentax},
};

} // namespace

// The table is a constant that lives as long as the program, so the span may be kept.
std::span<const Recorder> Recorders()
{
    return All;
}
