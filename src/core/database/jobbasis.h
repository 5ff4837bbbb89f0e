// What the values that the program keeps itself follow from: lengths and areas, the sheet of a point. A database turns
// into it by itself; records that are still on their way into a job need none.
#pragma once

#include "core/database/recordtable.h"

class CGCodeRegister;
class CQvUcs;

namespace qv {

class TextPool;

struct JobBasis
{
    const CQvUcs& ucs;
    const CGCodeRegister& codes;
    const RecordTable& points;
    TextPool& texts;

    // Null for a point that is gone.
    const MapObject* PointOf(const VERTSTC& vertex) const
    {
        const MapObject* point = vertex.point < points.Size() ? &points[vertex.point] : nullptr;
        return point && !point->flags.Has(ObjectFlag::Erased) ? point : nullptr;
    }
};

} // namespace qv
