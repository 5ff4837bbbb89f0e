// One reader for each kind of element; shared by the files that read them. A reader gives nothing when the element
// lacks what it needs.
#pragma once

#include "qvcommon/dxf/dxfreading.h"

#include <optional>
#include <vector>

struct CQvDxfPolylineVertex
{
    CQvPoint3 point;
    double bulge = 0; // of the way to the next vertex
    double startWidth = -1;
    double endWidth = -1;
};

namespace qv {

void ReadCommonParts(CQvDxfGraphEntity& entity, const DxfPairs& pairs);

// Takes a coordinate of the point whose codes are `first` (x in the drawing), first + 10 and first + 20. False for any
// other code.
bool ReadPoint(CQvPoint3& point, const DxfPair& pair, int first);

// Gathers the normal of the element's plane.
class DxfNormal
{
public:
    bool Read(const DxfPair& pair);
    CDxfTransf Transformation() const;

private:
    std::optional<double> parts_[3];
};

// Three-point arcs in place of bulges. A closed line ends where it begins.
QvPoints3 GetVertArr2PointArr(std::span<const CQvDxfPolylineVertex> vertices, bool isClosed);
// The arc that runs counter-clockwise in the drawing; equal angles give a full circle.
QvPoints3 DxfArcPoints(const CQvPoint3& centre, double radius, double startDegrees, double endDegrees);

std::optional<CQvDxfEntity> ReadLineEntity(const DxfPairs& pairs);
std::optional<CQvDxfEntity> ReadLwPolylineEntity(const DxfPairs& pairs);
std::optional<CQvDxfEntity> ReadPolylineEntity(const DxfPairs& pairs); // also a mesh
std::optional<CQvDxfEntity> ReadArcOrCircleEntity(const DxfPairs& pairs, bool isCircle);
std::optional<CQvDxfEntity> ReadEllipseEntity(const DxfPairs& pairs);
std::optional<CQvDxfEntity> ReadSplineEntity(const DxfPairs& pairs);
std::optional<CQvDxfEntity> ReadMlineEntity(const DxfPairs& pairs);
std::optional<CQvDxfEntity> ReadTextEntity(const DxfPairs& pairs, bool isAttribute);
std::optional<CQvDxfEntity> ReadMTextEntity(const DxfPairs& pairs);
std::optional<CQvDxfEntity> ReadInsertOrPoint(const DxfPairs& pairs);
std::optional<CQvDxfEntity> ReadSolidEntity(const DxfPairs& pairs);
std::optional<CQvDxfEntity> ReadHatchEntity(const DxfPairs& pairs);
std::optional<CQvDxfEntity> ReadMesh(const DxfPairs& pairs);

} // namespace qv
