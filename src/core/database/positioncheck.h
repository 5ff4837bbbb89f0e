// Whether a point lies where the coordinate system and the working area of the job allow.
#pragma once

#include "core/database/mapobject.h"
#include "qvcommon/base/qverror.h"

class CGDatabase;
class CQvUcs;

CQvError CheckPointInUcs(const CGDatabase& database, const CQvPoint2& point);
// Of a system that the job may get.
CQvError CheckPointInUcs(const CGDatabase& database, const CQvUcs& ucs, const CQvPoint2& point);
// Of point-like objects; others pass. A job without a coordinate system allows every place.
CQvError CheckObjectCoordinates(const CGDatabase& database, const MapObject& object);
// The position in a second system that some points carry: all three values or none, and inside that system.
CQvError CheckAuxCoordinates(const CGDatabase& database, const MapObject& object);
