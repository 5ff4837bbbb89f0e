#include "core/editing/dividedrelations.h"

#include "core/database/geometry.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/geometry/lines.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>
#include <limits>

namespace {

// How a part lies to a partner.
struct Nearness
{
    double common = 0; // area, in square metres
    double distance = std::numeric_limits<double>::max();

    friend bool operator<(const Nearness& a, const Nearness& b)
    {
        return a.common != b.common ? a.common > b.common : a.distance < b.distance;
    }
};

double DistanceTo(const QvPoints3& line, const CQvPoint2& place)
{
    double nearest = std::numeric_limits<double>::max();
    for (std::size_t i = 1; i < line.size(); ++i)
        if (!line[i].flags.HasAny(ContourStart))
            nearest = std::min(nearest,
                               GMVectLen(place, GMPointProjectionOnSegment(line[i - 1], line[i], place, false).point));
    return nearest;
}

class Partner
{
public:
    Partner(const CGDatabase& database, const MapObject& object)
        : place_(object.Kind() == ObjectKind::Info ? CQvPoint2() : GetLabelPoint(database, object).position)
    {
        if (object.Kind() == ObjectKind::Area)
            outline_ = VerticesToPolyline(database, object.TopologyVertices(), ObjectKind::Area, qv::UsualArcStep);
    }

    bool HasPlace() const { return !place_.IsNull(); }

    Nearness To(const QvPoints3& part, ObjectKind kind) const
    {
        const bool isArea = kind == ObjectKind::Area;
        if (isArea && GMInPoly(part, place_, qv::SamePlace) != GMPosition::Outside)
            return {Common(part), 0};
        return {isArea ? Common(part) : 0, DistanceTo(part, place_)};
    }

    bool Touches(const QvPoints3& part, ObjectKind kind, const Nearness& nearness) const
    {
        constexpr double sliver = 0.01; // of the partner, where boundaries do not quite agree
        if (outline_.empty())
            return nearness.distance <= qv::SamePlace;
        if (kind == ObjectKind::Area)
            return nearness.common > sliver * std::abs(GMPolyArea(outline_));
        return std::ranges::any_of(part, [this](const CQvPoint3& point) {
            return GMInPoly(outline_, point, qv::SamePlace) != GMPosition::Outside;
        });
    }

private:
    double Common(const QvPoints3& part) const { return outline_.empty() ? 0 : GMPolyIntArea(part, outline_); }

    CQvPoint2 place_;
    QvPoints3 outline_; // of an area
};

bool IsOneAtMost(HowMany wanted)
{
    return wanted == HowMany::AtMostOne || wanted == HowMany::ExactlyOne;
}

// Whatever has one street, locality or conduit shares it with its neighbours, and a document lies nowhere.
bool BelongsToPlace(const OBJRELSTC& entry)
{
    return qv::PartnerTakesOne(entry) || (!qv::TakesOnePartner(entry) && entry.other.Kind() != ObjectKind::Info);
}

bool BelongsTo(const CGDatabase& database, const OBJRELSTC& entry, const std::vector<QvPoints3>& parts, ObjectKind kind,
               std::size_t index)
{
    const MapObject* object = database.GetLiveObject(entry.other);
    if (!object)
        return false;
    const Partner partner(database, *object);
    if (!partner.HasPlace())
        return true;
    std::vector<Nearness> nearness;
    bool isTouched = false;
    for (const QvPoints3& part : parts) {
        nearness.push_back(partner.To(part, kind));
        isTouched |= partner.Touches(part, kind, nearness.back());
    }
    if (qv::PartnerTakesOne(entry))
        return std::min_element(nearness.begin(), nearness.end()) - nearness.begin() ==
               static_cast<std::ptrdiff_t>(index);
    return !isTouched || partner.Touches(parts[index], kind, nearness[index]);
}

} // namespace

bool qv::PartnerTakesOne(const OBJRELSTC& entry)
{
    return IsOneAtMost(entry.otherIsFirst ? entry.relation->FirstSide() : entry.relation->SecondSide());
}

bool qv::TakesOnePartner(const OBJRELSTC& entry)
{
    return IsOneAtMost(entry.otherIsFirst ? entry.relation->SecondSide() : entry.relation->FirstSide());
}

void qv::ShareRelations(const CGDatabase& database, const MapObject& whole, bool wholeStays,
                        std::span<const std::vector<VERTSTC>> lists, std::size_t index, MapObject& part)
{
    const PartList<OBJRELSTC> former = whole.Parts().relations;
    if (former.empty() && part.Parts().relations.empty())
        return;
    std::vector<QvPoints3> parts;
    for (const std::vector<VERTSTC>& list : lists)
        parts.push_back(VerticesToPolyline(database, list, whole.Kind(), UsualArcStep));
    std::vector<OBJRELSTC>& relations = part.EditParts().relations;
    std::erase_if(relations, [&](const OBJRELSTC& entry) {
        return PartnerTakesOne(entry) || std::ranges::count(former, entry) > 0;
    });
    std::ranges::copy_if(former, std::back_inserter(relations), [&](const OBJRELSTC& entry) {
        return !(wholeStays && PartnerTakesOne(entry)) && BelongsTo(database, entry, parts, whole.Kind(), index);
    });
}

MapObject qv::WithoutHandedOnRelations(const MapObject& whole, std::span<const MapObject> parts)
{
    const auto isHandedOn = [&](const OBJRELSTC& entry) {
        return PartnerTakesOne(entry) && std::ranges::any_of(parts, [&](const MapObject& part) {
                   return std::ranges::count(part.Parts().relations, entry) > 0;
               });
    };
    MapObject rest = whole;
    if (std::ranges::any_of(whole.Parts().relations, isHandedOn))
        std::erase_if(rest.EditParts().relations, isHandedOn);
    return rest;
}

void qv::KeepOwnPartners(std::span<const OBJRELSTC> own, MapObject& object)
{
    if (own.empty() && object.Parts().relations.empty())
        return;
    std::vector<OBJRELSTC>& relations = object.EditParts().relations;
    std::erase_if(relations, BelongsToPlace);
    std::ranges::copy_if(own, std::back_inserter(relations), BelongsToPlace);
}
