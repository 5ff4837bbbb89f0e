/*
 * Collects the objects of a job in one table for each kind and refers to them by handles made of
 * kind and index. Add puts in the object, AddLine and AddArea build on it, and attributes,
 * relations and labels are then attached through the handle. Append joins another builder to this
 * one by shifting its indices. TakeObjects comes last: it gives out the identifiers and empties
 * the tables, after which the handles no longer lead anywhere here.
 */
#include "jobbuilder.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <string>

namespace {

// Turns a failed lookup into an exception that names what was missing, so a misspelt code or value
// stops the making of the job.
template <typename Record>
const Record& Known(const Record* record, std::string_view name)
{
    if (!record)
        throw std::invalid_argument("The code set lacks " + std::string(name));
    return *record;
}

// As surveyors give places. It also makes the job the same with every compiler.
CQvPoint2 ToCentimetre(const CQvPoint2& place)
{
    // A null place has no coordinates to round and must still be recognised as null afterwards.
    if (place.IsNull())
        return place;
    return {std::round(place.x * 100) / 100, std::round(place.y * 100) / 100};
}

// The same at every run, and mixed as those of the centre are.
std::string IdentifierOf(OBJHANDLE object)
{
    std::string digits;
    std::uint64_t state = object.Value();
    while (digits.size() < 32) {
        // The product is meant to wrap at 64 bits, which unsigned numbers do by rule. The digit
        // comes from the top four bits, since the low bits of such a generator repeat after a few
        // steps.
        state = state * 6364136223846793005ULL + 1442695040888963407ULL;
        digits += "0123456789ABCDEF"[state >> 60];
    }
    return digits;
}

} // namespace

OBJHANDLE JobBuilder::Add(std::string_view code, Values values, const CQvPoint2& place)
{
    MapObject object(Known(codes_.GetCodeByName(code), code), ToCentimetre(place));
    const ObjectKind kind = object.Kind();
    std::vector<MapObject>& table = objects_[static_cast<std::size_t>(kind)];
    // The handle takes the size of the table before the object goes in, which is the index it will
    // get. Attributes are set after that, because Set looks the object up by its handle.
    const OBJHANDLE handle(kind, static_cast<std::uint32_t>(table.size()));
    plainPoints_ += object.IsVertexPoint();
    if (values.size() > 0)
        object.EditParts().attributes.reserve(values.size());
    table.push_back(std::move(object));
    for (const auto& [field, value] : values)
        Set(handle, field, value);
    return handle;
}

OBJHANDLE JobBuilder::AddLine(std::string_view code, std::span<const PointIndex> points, Values values)
{
    const OBJHANDLE handle = Add(code, values);
    // Vertices hold indices of points and no coordinates, so lines and areas that are given the
    // same index share the point.
    std::vector<VERTSTC>& vertices = Edit(handle).EditParts().visible;
    vertices.reserve(points.size());
    for (const PointIndex point : points)
        vertices.push_back({point, {}});
    return handle;
}

OBJHANDLE JobBuilder::AddArea(std::string_view code, std::span<const PointIndex> outline, Values values)
{
    const OBJHANDLE handle = AddLine(code, outline, values);
    std::vector<VERTSTC>& vertices = Edit(handle).EditParts().visible;
    // Closes the ring with a copy of the first vertex, so four corners make five vertices. The
    // copy is made before the contour flag is set, which leaves the flag on the first vertex
    // alone. The outline must not be empty.
    vertices.push_back(vertices.front());
    vertices.front().flags = VertexFlag::OuterContour;
    return handle;
}

void JobBuilder::Set(OBJHANDLE object, std::string_view field, std::string_view value, std::uint32_t occurrence)
{
    MapObject& record = Edit(object);
    const FIELDDEFSTC& definition = Known(codes_.GetCodeFieldDef(field, record.code), field);
    std::string_view description;
    // A value from a list must be in the list of the code set and brings its description along;
    // for other types the description stays empty.
    if (definition.type == FieldType::List) {
        const auto entry = std::ranges::find(definition.values, value, &FIELDVALUESTC::value);
        description = Known(entry == definition.values.end() ? nullptr : &*entry, value).description;
    }
    // Adds without looking for an earlier value, so setting a field twice leaves two entries. The
    // entry points to the definition in the code set, which therefore has to outlive the objects.
    record.EditParts().attributes.push_back({&definition, texts_.Add(value), texts_.Add(description), occurrence});
}

void JobBuilder::SetNil(OBJHANDLE object, std::string_view field, NILREASON reason)
{
    MapObject& record = Edit(object);
    record.EditParts().nilReasons.push_back(
        {&Known(codes_.GetCodeFieldDef(field, record.code), field), nullptr, 0, reason});
}

// Recorded with both objects, and the flag marks the entry of the second, so the relation can be
// followed from either end.
void JobBuilder::Relate(std::string_view relation, OBJHANDLE first, OBJHANDLE second)
{
    const RELATIONSTC& definition = Known(codes_.GetRelation(relation), relation);
    Edit(first).EditParts().relations.push_back({&definition, second, false});
    Edit(second).EditParts().relations.push_back({&definition, first, true});
}

void JobBuilder::PlaceLabel(OBJHANDLE object, std::string_view attribute, const CQvPoint2& place, double below,
                            std::span<const MapScale> scales)
{
    for (const auto& [scale, ground] : scales) {
        DESCPLACESTC placement;
        placement.scaleName = texts_.Add(scale);
        placement.key = texts_.Add(attribute);
        // x points north, so taking from it moves the label down the map. With a ground measure of
        // 0.5, a value of 3 for below lowers it by 1.5 m.
        placement.position = ToCentimetre({place.x - below * ground, place.y});
        placement.flags = DESCPLACESTC::Flag::Shown | DESCPLACESTC::Flag::AutomaticAngle;
        Edit(object).EditParts().descriptionPlacements.push_back(placement);
    }
}

// A placement without the Shown flag, entered for each large and small scale.
void JobBuilder::HideLabel(OBJHANDLE object, std::string_view attribute)
{
    for (const std::span<const MapScale> scales : {std::span(LargeScales), std::span(SmallScales)})
        for (const MapScale& scale : scales) {
            DESCPLACESTC placement;
            placement.scaleName = texts_.Add(scale.name);
            placement.key = texts_.Add(attribute);
            placement.flags = DESCPLACESTC::Flag::AutomaticAngle;
            Edit(object).EditParts().descriptionPlacements.push_back(placement);
        }
}

void JobBuilder::TurnSymbol(OBJHANDLE point, double azimuth)
{
    constexpr char onlySymbol = 1;
    for (const std::span<const MapScale> scales : {std::span(LargeScales), std::span(SmallScales)})
        for (const MapScale& scale : scales) {
            SYMBPLACESTC placement;
            placement.scaleName = texts_.Add(scale.name);
            placement.key = onlySymbol;
            placement.parameters[1] = static_cast<float>(azimuth);
            Edit(point).EditParts().symbolPlacements.push_back(placement);
        }
}

// Plain vertex points are left out: 10 points, 7 of them plain, and 5 lines count as 8.
std::size_t JobBuilder::Count() const
{
    std::size_t count = 0;
    for (const std::vector<MapObject>& table : objects_)
        count += table.size();
    return count - plainPoints_;
}

void JobBuilder::Append(JobBuilder&& other)
{
    // The sizes of the tables are noted before any of them grows, since objects of one kind refer
    // to those of another. With 100 points here already, vertex point 7 of the other builder
    // becomes 107; relations shift by the size of the table that their target is in.
    std::array<std::uint32_t, 5> before{};
    for (std::size_t kind = 0; kind < before.size(); ++kind)
        before[kind] = static_cast<std::uint32_t>(objects_[kind].size());
    for (std::size_t kind = 0; kind < before.size(); ++kind)
        for (MapObject& object : other.objects_[kind]) {
            // Plain vertex points are moved over as they are, without any indices to shift.
            if (!object.IsVertexPoint()) {
                ObjectParts& parts = object.EditParts();
                for (std::vector<VERTSTC>* vertices : {&parts.visible, &parts.primary})
                    for (VERTSTC& vertex : *vertices)
                        vertex.point += before[static_cast<std::size_t>(ObjectKind::Point)];
                for (OBJRELSTC& relation : parts.relations) {
                    const ObjectKind otherKind = relation.other.Kind();
                    relation.other =
                        OBJHANDLE(otherKind, relation.other.Index() + before[static_cast<std::size_t>(otherKind)]);
                }
            }
            objects_[kind].push_back(std::move(object));
        }
    plainPoints_ += other.plainPoints_;
}

// Has to wait until the last Append, because an identifier is worked out from the handle. Villages
// made apart use the same handles, so given earlier, their identifiers would repeat within the
// county.
void JobBuilder::AddIdentifiers()
{
    for (std::size_t kind = 1; kind < objects_.size(); ++kind)
        for (std::uint32_t i = 0; i < objects_[kind].size(); ++i)
            if (const OBJHANDLE object(static_cast<ObjectKind>(kind), i); !Edit(object).IsVertexPoint())
                Set(object, "_identifier", IdentifierOf(object));
}

std::vector<MapObject> JobBuilder::TakeObjects()
{
    AddIdentifiers();
    // Points go first, so the index that a vertex holds is also the place of its point in the
    // result.
    std::vector<MapObject> all = std::move(objects_[static_cast<std::size_t>(ObjectKind::Point)]);
    for (const ObjectKind kind : {ObjectKind::Info, ObjectKind::Line, ObjectKind::Area})
        std::ranges::move(objects_[static_cast<std::size_t>(kind)], std::back_inserter(all));
    return all;
}
