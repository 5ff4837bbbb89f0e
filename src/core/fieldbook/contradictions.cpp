/*
 * Checks a computed field book for things that do not agree or were left out, and tells the user
 * about them in Polish sentences. The checks run one after another over the same records, which
 * they leave unchanged, and add to one shared list of messages. They rely on the computed flags
 * and on the coordinates in the records, so the computation has to come first. The first checks
 * compare computed points with known ones and with each other, the next looks for stations and
 * reference points in one place, and the last ones count rows that lack something.
 */
#include "core/fieldbook/contradictions.h"

#include "core/fieldbook/orientation.h"
#include "core/fieldbook/places.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <unordered_set>

namespace {

using Messages = std::vector<std::string>;

// Of points that were not computed themselves. A number may stand for several.
class KnownPoints
{
public:
    // The key is made of the number alone, since the codes of two sightings of one point may
    // differ; FindNearest judges the code afterwards. The object keeps a reference to the records
    // and hands out pointers into them, so they must outlive it and stay as they are meanwhile.
    explicit KnownPoints(const qv::Observations& records) : records_(records)
    {
        for (std::size_t i = 0; i < records.size(); ++i)
            if (const REGISTERDATA_STC& record = records[i];
                qv::IsKnownPoint(record) && !record.computed && !record.number.empty() && qv::HasCoordinates(record))
                points_.emplace(qv::PointKey({}, record.number), i);
    }

    // Null when no known point has the number. Recorders give a code to the sighting of the next station, but none to
    // the station itself.
    const REGISTERDATA_STC* FindNearest(std::size_t measured) const
    {
        // The record at this index must have coordinates, because DistanceOf reads them without
        // asking. The caller sees to that before it calls.
        const REGISTERDATA_STC& point = records_[measured];
        const REGISTERDATA_STC* nearest = nullptr;
        const auto [first, last] = points_.equal_range(qv::PointKey({}, point.number));
        for (auto known = first; known != last; ++known) {
            const REGISTERDATA_STC& other = records_[known->second];
            // A station without a code matches a coded sighting only if it comes later in the
            // book. For a sighting in record 4, such a station in record 9 counts, while one in
            // record 2 has to pass IsSamePoint.
            const bool isNextStation =
                other.kind == RegisterKind::Station && other.code.empty() && known->second > measured;
            // The map promises no order among points of one number, so taking the first would make
            // the result a matter of chance. The nearest one also gives the smallest distance to
            // complain about.
            if ((qv::IsSamePoint(point, other) || isNextStation) &&
                (!nearest || DistanceOf(point, other) < DistanceOf(point, *nearest)))
                nearest = &other;
        }
        return nearest;
    }

    static double DistanceOf(const REGISTERDATA_STC& a, const REGISTERDATA_STC& b)
    {
        // Both records need coordinates, else an empty optional would be read. For known points
        // the constructor's filter takes care of it.
        return GMVectLen(*qv::PlaceOf(a), *qv::PlaceOf(b));
    }

private:
    const qv::Observations& records_;
    std::unordered_multimap<std::string, std::size_t> points_;
};

// Somebody sighted a known point once more, or gave its number to another one.
void CompareWithKnownPoints(const qv::Observations& records, Messages& messages)
{
    const KnownPoints known(records);
    // Stays null until the first station, so points before it are compared without the exception
    // for the occupied point.
    const REGISTERDATA_STC* station = nullptr;
    for (std::size_t i = 0; i < records.size(); ++i) {
        const REGISTERDATA_STC& record = records[i];
        if (record.kind == RegisterKind::Station)
            station = &record;
        // Nobody sights the point that he stands on.
        if (record.kind != RegisterKind::Measured || !record.computed || !qv::HasCoordinates(record) ||
            (station && qv::IsSamePoint(record, *station)))
            continue;
        const REGISTERDATA_STC* point = known.FindNearest(i);
        if (!point)
            continue;
        const double distance = KnownPoints::DistanceOf(record, *point);
        const auto height = qv::NumberIn(record.h);
        // A known point without a height takes the measured one as its own, which makes the
        // difference 0 and gives no message. With 101.25 measured and 101.10 known the rise is
        // 0.15, more than DoubtfulHeight, and is told.
        const double rise = height ? std::abs(*height - qv::NumberIn(point->h).value_or(*height)) : 0;
        // The height is looked at only when the position fits: for a point that lies elsewhere, a
        // different height says nothing new. So a record gives one message at most.
        if (distance > qv::DoubtfulLength)
            messages.push_back(qv::Format("Punkt '%s' '%s' zmierzono %.2lf m od znanego punktu o tym samym numerze."_pl,
                                          record.code, record.number, distance));
        else if (rise > qv::DoubtfulHeight)
            messages.push_back(qv::Format("Wysokość znanego punktu '%s' '%s' różni się o %.2lf m od zmierzonej."_pl,
                                          record.code, record.number, rise));
    }
}

// A traverse that comes back to one of its points, or two points of one number: the first place was taken.
void CompareNewStations(const qv::Observations& records, Messages& messages)
{
    const qv::ListedPlaces listed(records);
    std::unordered_set<std::string> told;
    for (std::size_t i = 0; i < records.size(); ++i) {
        const REGISTERDATA_STC& record = records[i];
        if (!qv::IsKnownPoint(record) || !record.computed)
            continue;
        const std::vector<qv::PointPlace> places = listed.Find(i);
        // The insertion comes last in the condition, so a number is marked as told only when its
        // message is really written. As the key has no code, a number is told once, even if points
        // of several codes bear it.
        if (!places.empty() && !qv::CommonPlace(places) && told.insert(qv::PointKey({}, record.number)).second)
            messages.push_back(
                qv::Format("Punkt '%s' '%s' zmierzono z różnych stanowisk w różnych miejscach. Przyjęto pierwsze."_pl,
                           record.code, record.number));
    }
}

// Some instruments repeat the first station's coordinates at the next ones. A reference point in the same place shows
// no direction.
void CompareStations(const qv::Observations& records, Messages& messages)
{
    std::vector<const REGISTERDATA_STC*> stations;
    const auto isThere = [](const REGISTERDATA_STC& record) {
        return [&record](const REGISTERDATA_STC* other) {
            // Two setups on the same station rightly share a place, so only a different number
            // counts here.
            return !qv::EqualNoCase(other->number, record.number) && qv::PlaceOf(*other) == qv::PlaceOf(record);
        };
    };
    const auto tell = [&](const char* text, const REGISTERDATA_STC& a, const REGISTERDATA_STC& b) {
        std::string message = qv::Format(text, a.number, b.number);
        // A station that is set up several times would give the same sentence again and again. The
        // whole text is compared, so another pair of numbers still gets its own message.
        if (std::ranges::find(messages, message) == messages.end())
            messages.push_back(std::move(message));
    };
    for (const REGISTERDATA_STC& record : records) {
        if (!qv::IsKnownPoint(record) || !qv::HasCoordinates(record))
            continue;
        if (record.kind == RegisterKind::Station) {
            // The search takes the earliest match. If stations A, B and C share one place, B and C
            // are both told against A.
            if (const auto same = std::ranges::find_if(stations, isThere(record)); same != stations.end())
                tell("Stanowisko '%s' ma te same współrzędne co stanowisko '%s'."_pl, record, **same);
            stations.push_back(&record);
        } else if (!stations.empty() && qv::PlaceOf(*stations.back()) == qv::PlaceOf(record)) {
            tell("Punkt nawiązania '%s' ma te same współrzędne co stanowisko '%s': nie daje kierunku."_pl, record,
                 *stations.back());
        }
    }
}

void CountWithoutKind(const qv::Observations& records, Messages& messages)
{
    const auto count = std::ranges::count(records, RegisterKind::Empty, &REGISTERDATA_STC::kind);
    if (count > 0)
        messages.push_back(qv::Format("Wiersze, w których nie wybrano obiektu: %i. Nie obliczono ich."_pl, count));
}

// Mostly the backsight, which nobody has called a reference point yet.
void NameSightingsWithoutLength(const qv::Observations& records, Messages& messages)
{
    // The names stop after ten, but the count goes on. Twelve sightings give the number 12, ten
    // names and then dots.
    constexpr std::size_t mostNames = 10;
    std::string names;
    std::size_t count = 0;
    // The counter is raised only after all other conditions hold, so it counts just the sightings
    // that are told. A length of 0 from an instrument belongs to them too, as ReadFieldBook has
    // emptied that field.
    for (const REGISTERDATA_STC& record : records)
        if (record.kind == RegisterKind::Measured && qv::NumberIn(record.direction) && record.dist.empty() &&
            !qv::HasCoordinates(record) && ++count <= mostNames)
            names += (count > 1 ? ", " : "") + record.number;
    if (count > 0)
        messages.push_back(
            qv::Format("Celowe bez odległości: %i (%s). Jeżeli to punkty nawiązania, wybierz dla nich ten "
                       "obiekt przyciskiem 'Zmień'."_pl,
                       count, names + (count > mostNames ? ", ..." : "")));
}

// Who knows no height at all wants none.
void CountMissingHeights(const qv::Observations& records, Messages& messages)
{
    // A single station or reference point with a readable height is enough for the check to go on.
    const auto isKnown = [](const REGISTERDATA_STC& r) { return qv::IsKnownPoint(r) && qv::NumberIn(r.h); };
    if (std::ranges::none_of(records, isKnown))
        return;
    // Called once for each value of hasKind. A point either has a kind of vertical value or has
    // none, so it is counted in one of the two messages and never in both.
    const auto tell = [&](bool hasKind, const char* text) {
        const auto lacksHeight = [hasKind](const REGISTERDATA_STC& r) {
            return r.kind == RegisterKind::Measured && r.computed && r.h.empty() && qv::NumberIn(r.vert) &&
                   (r.vertKind != RegisterVertical::None) == hasKind;
        };
        if (const auto count = std::ranges::count_if(records, lacksHeight))
            messages.push_back(qv::Format(text, count));
    };
    tell(false, "Nie obliczono wysokości punktów: %i. Nie podano, czym jest ich 'Wartość' (pole 'Typ danych')."_pl);
    tell(true, "Nie obliczono wysokości punktów: %i. Brakuje wysokości stanowiska, instrumentu lub lustra."_pl);
}

} // namespace

std::vector<std::string> qv::FindContradictions(const Observations& records)
{
    // The order of the calls is the order in which the user reads the messages. An empty list
    // means that no check found anything.
    Messages messages;
    CompareWithKnownPoints(records, messages);
    CompareNewStations(records, messages);
    CompareStations(records, messages);
    CountWithoutKind(records, messages);
    NameSightingsWithoutLength(records, messages);
    CountMissingHeights(records, messages);
    return messages;
}
