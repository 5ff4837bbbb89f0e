// Takes number, values, geometry or relations of one object over into another one, as dividing, merging and a change
// of code need it. All of it works on copies in the caller's hands; only new vertex points go into the database.
#pragma once

#include "core/database/gdatabase.h"
#include "qvcommon/base/result.h"

#include <optional>

enum class ObjectPart : std::uint8_t
{
    Number = 0x1,
    Values = 0x2, // all but the number and what the program keeps itself
    Geometry = 0x4,
    Relations = 0x8,
    JobNumber = 0x10, // of the open job, not of the source
    // With those that the code set does not know, from another version of the same object.
    AllRelations = 0x28,
};
QV_FLAG_OPERATORS(ObjectPart)
using ObjectPartSet = qv::Flags<ObjectPart>;

// Fields, relations and vertices that the target's code does not allow stay behind.
MapObject CopyObjectParts(CGDatabase& database, MapObject target, const MapObject& source, ObjectPartSet parts);

// Without the values that no two objects share: numbers, identifiers, dates, measures, and the job they were made in.
void RemoveSystemAttrs(MapObject& object);

// Without relations that the register does not allow between the two objects, and without values of fields that the
// code lacks. What the whole code set does not know stays.
MapObject PurgeDisallowedLinks(const CGDatabase& database, MapObject object);
// With nil reasons bound to the fields of the object's code; those that the code does not admit are dropped.
MapObject RebindNilReasons(const CGDatabase& database, MapObject object);
// An area whose code changed from `oldCode`: a directional polyline needs its outline in the primary list.
MapObject MoveAreaVertexLists(MapObject area, const CODESTC& oldCode);
// With a plain vertex point in place of every vertex whose code the object's code does not admit.
MapObject ReplaceForeignVertexPoints(CGDatabase& database, MapObject object);
bool HasForeignVertexPoints(const CGDatabase& database, const MapObject& object);

// The target with the source's geometry joined to its own, if it has one; nothing when they do not fit. Ends may be
// joined over a gap of at most `maximumGap`.
std::optional<MapObject> TakeGeometryFromObject(const CGDatabase& database, MapObject target, const MapObject& source,
                                                std::optional<double> maximumGap = {});
