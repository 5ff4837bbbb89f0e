#include "core/fieldbook/completion.h"

#include "core/attributes/attributes.h"
#include "core/fieldbook/orientation.h"
#include "core/fieldbook/places.h"
#include "core/register/coderegister.h"
#include "core/selection/numberedpoints.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <iterator>
#include <optional>

namespace {

// A county has many points of each number, from boundary marks to manholes. Known ones are those of the code that the
// recorder gives, without a code those of the control network.
enum class MapPoints
{
    Known,
    Others
};

bool IsControlPoint(const CODESTC& code)
{
    constexpr std::string_view controlNetwork = "OSNOWA";
    return code.table && code.table->identifier == controlNetwork;
}

std::vector<OBJHANDLE> FindPoints(const CGDatabase& database, const REGISTERDATA_STC& record, MapPoints points)
{
    const CGCodeRegister& codes = database.GetRegister();
    std::vector<OBJHANDLE> found;
    const auto search = [&](const CODESTC& code, qv::NumberField field) {
        if (code.type == CodeType::Point)
            std::ranges::copy(qv::FindPointsByNumber(database, code, record.number, field), std::back_inserter(found));
    };
    using enum qv::NumberField;
    const qv::NumberField usual = codes.GetHeatPipeMode() == 1 ? Previous : Own;
    const CODESTC* given = codes.GetCodeByName(record.code, CodeRight::Insert);
    if (points == MapPoints::Known) {
        for (const auto& code : codes.GetCodes())
            if (record.code.empty() ? IsControlPoint(*code) : code.get() == given)
                search(*code, usual);
        return found;
    }
    // Field books store the number of a point that gets its own one later in the other field.
    for (const qv::NumberField field : {usual, usual == Own ? Previous : Own})
        for (const auto& code : codes.GetCodes())
            if (found.empty() || field == usual)
                if (record.code.empty() || code.get() == given)
                    search(*code, field);
    return found;
}

std::vector<qv::PointPlace> PlacesOnMap(const CGDatabase& database, const REGISTERDATA_STC& record, MapPoints points)
{
    std::vector<qv::PointPlace> places;
    for (const OBJHANDLE handle : FindPoints(database, record, points)) {
        const MapObject& point = *database.GetLiveObject(handle);
        qv::PointPlace place{ObjGetAttrValue(point, "_X").value_or(""), ObjGetAttrValue(point, "_Y").value_or(""),
                             ObjGetAttrValue(point, "_H").value_or("")};
        if (qv::NumberIn(place.x) && qv::NumberIn(place.y))
            places.push_back(std::move(place));
    }
    return places;
}

// Places that were taken over from observations or from the instrument are looked for again: they may have changed, or
// be of no use for a known point.
bool LacksKnownPlace(const REGISTERDATA_STC& record)
{
    return qv::IsKnownPoint(record) && (record.computed || record.recorded || record.x.empty() || record.y.empty());
}

// Surveyors often begin with a station at 0, 0 in the field: in the system of the job that is no place.
void ForgetForeignPlaces(const CQvUcs& ucs, qv::Observations& records)
{
    if (!ucs.IsSet() || ucs.IsLocal())
        return;
    for (REGISTERDATA_STC& record : records)
        if (const auto place = qv::PlaceOf(record);
            place && qv::IsKnownPoint(record) && ucs.CheckCoordinates(*place).IsError())
            qv::ForgetPlace(record);
}

// The last sight before a move often goes to the next station. Some recorders call it a known point, too, though nobody
// knows it yet: it was not spoken of before, and the instrument stands there later.
bool IsNextStation(const qv::Observations& records, std::size_t sighting)
{
    const REGISTERDATA_STC& record = records[sighting];
    if (record.kind != RegisterKind::Reference || record.number.empty() || !qv::NumberIn(record.dist) ||
        !qv::NumberIn(record.direction))
        return false;
    const auto isStation = [](const REGISTERDATA_STC& other) { return other.kind == RegisterKind::Station; };
    const auto isIt = [&](const REGISTERDATA_STC& other) { return qv::EqualNoCase(other.number, record.number); };
    const auto place = records.begin() + static_cast<std::ptrdiff_t>(sighting);
    const auto setup = std::find_if(std::make_reverse_iterator(place), records.rend(), isStation).base();
    return std::none_of(records.begin(), setup, isIt) &&
           std::any_of(place, records.end(), [&](const auto& other) { return isStation(other) && isIt(other); });
}

} // namespace

qv::Completion qv::CompleteCoordinates(const CGDatabase& database, Observations& records)
{
    using enum ListedPlaces::Source;
    ForgetForeignPlaces(database.GetJob().ucs, records);
    const ListedPlaces listed(records);
    Completion result;
    for (std::size_t i = 0; i < records.size(); ++i) {
        REGISTERDATA_STC& record = records[i];
        if (!LacksKnownPlace(record))
            continue;
        std::vector<PointPlace> places = PlacesOnMap(database, record, MapPoints::Known);
        bool isOnMap = !places.empty();
        std::ranges::copy(isOnMap ? listed.Find(i, Known) : listed.Find(i), std::back_inserter(places));
        if (places.empty()) {
            places = PlacesOnMap(database, record, MapPoints::Others);
            isOnMap = !listed.IsObserved(i); // else the computation knows better
            if (!isOnMap && !CommonPlace(places))
                places.clear();
        }
        const PointPlace before{record.x, record.y};
        if (record.computed || record.recorded)
            ForgetPlace(record);
        if (const std::optional<PointPlace> place = CommonPlace(places)) {
            result.completed += place->x != before.x || place->y != before.y;
            TakePlace(record, *place);
            record.computed = !isOnMap;
            std::vector<PointPlace> measured = listed.Find(i, Computed);
            measured.push_back(*place);
            if (isOnMap && !CommonPlace(measured))
                result.elsewhere.push_back(i);
            continue;
        }
        if (places.empty() && listed.IsObserved(i)) {
            record.computed = true;
            result.awaited.push_back(i);
            continue;
        }
        if (places.empty() && IsNextStation(records, i)) {
            record.kind = RegisterKind::Measured;
            continue;
        }
        result.missing.push_back(i);
        if (!places.empty())
            result.ambiguous.push_back(i);
    }
    return result;
}
