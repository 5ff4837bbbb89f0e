// The types of own primitives, for readers and writers of all formats.
#pragma once

#include "core/database/ownprimitives.h"

#include <tuple>

namespace qv {

// Hands an empty element of the type that `kind` stands for to `use`; false when there is no such kind.
template <typename Use>
bool MakePrimitive(PrimitiveKind kind, Use use)
{
    switch (kind) {
    case PrimitiveKind::Point:
        use(CPrimObjPoint());
        return true;
    case PrimitiveKind::Block:
        use(CPrimObjBlock());
        return true;
    case PrimitiveKind::Polyline:
    case PrimitiveKind::Polyline4:
    case PrimitiveKind::BulgedPolyline:
    case PrimitiveKind::Polyline10:
    case PrimitiveKind::Polyline11:
        use(CPrimObjPolyline());
        return true;
    case PrimitiveKind::Arc:
    case PrimitiveKind::Circle:
        use(CPrimObjArc());
        return true;
    case PrimitiveKind::Text:
        use(CPrimObjText());
        return true;
    case PrimitiveKind::Hatch:
        use(CPrimObjHatch());
        return true;
    case PrimitiveKind::Spline:
        use(CPrimObjSpline());
        return true;
    }
    return false;
}

// In the order of job files.
template <typename Container>
auto PrimitiveLists(Container& primitives)
{
    return std::tie(primitives.points, primitives.blocks, primitives.polylines, primitives.arcs, primitives.texts,
                    primitives.hatches, primitives.splines);
}

template <typename Primitive>
std::vector<Primitive>& ListOf(CPrimObjContainer& primitives)
{
    return std::get<std::vector<Primitive>&>(PrimitiveLists(primitives));
}

} // namespace qv
