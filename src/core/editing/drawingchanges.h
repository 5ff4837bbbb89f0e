// Places of labels and symbols in two or three versions of an object. Each stands for itself: a label that the surveyor
// moved stays there, whatever became of the others.
//
// What was drawn for an object alone goes with every edit of it, so that is no change of its own here.
#pragma once

#include "core/database/mapobject.h"

namespace qv {

bool HasSameDrawing(const MapObject& a, const MapObject& b);
// `object` has a place from the later version, or lacks one as that does.
bool HoldsDrawingOf(const MapObject& object, const MapObject& later, const MapObject& earlier);
// Until somebody moves it, a label stands where its code sets it. Where both have moved it since the original version,
// that gets a place between the two that lie nearest to each other: all others are copies.
MapObject WithFirstPlaces(MapObject original, const MapObject& received, const MapObject& current);

enum class MovedByBoth
{
    StaysOwn,
    IsReceived
};
// `merged` with the places of the received version, but for those that differ between the original and the current one.
MapObject WithOwnDrawing(MapObject merged, const MapObject& received, const MapObject& original,
                         const MapObject& current, MovedByBoth movedByBoth = MovedByBoth::StaysOwn);
// What the user set beside a place goes along with it.
void MovePlaces(ObjectParts& parts, const CQvPoint2& from, const CQvPoint2& to);
// A point that goes back to where the original has it takes along what only went with it. Places that were set since
// stay.
MapObject WithPlacesBack(MapObject moved, const MapObject& original);
// With the places of `stored` for which the object has none.
MapObject WithMissingPlaces(MapObject object, const MapObject& stored);

} // namespace qv
