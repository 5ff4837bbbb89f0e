// Lines and polylines.
#include "qvcommon/dxf/dxfreaders.h"
#include "qvcommon/geometry/bulges.h"
#include "qvcommon/geometry/tolerances.h"

// The comparison is exact and can be, because GetVertArr2PointArr copies x and y of the first
// point into a last one that lies close to it. Two equal points do not count as closed, so at
// least three are needed.
bool CQvDxfPolylineEntity::IsClosed() const
{
    return points.size() > 2 && points.front().x == points.back().x && points.front().y == points.back().y &&
           points.front().z == points.back().z;
}

namespace qv {

namespace {

// Bits of group 70, which may be set together: 9 is a closed spatial line. They have to be tested
// one by one and not compared as a whole.
constexpr int closed = 1;
constexpr int curveFitted = 2;
constexpr int splineFitted = 4;
constexpr int spatial = 8;
constexpr int polygonMesh = 16;
constexpr int polyfaceMesh = 64;
constexpr int continuousPattern = 128;

bool SamePoint(const CQvPoint3& a, const CQvPoint3& b)
{
    return a.x == b.x && a.y == b.y && a.z == b.z;
}

// What LWPOLYLINE and POLYLINE have in common once their vertices are read.
class PolylineMaker
{
public:
    std::vector<CQvDxfPolylineVertex> vertices;
    bool isClosed = false;
    double constantWidth = 0;

    // A vertex without a point is dropped, so the readers may hand over the empty one that they
    // hold before the first real vertex has begun.
    void Add(const CQvDxfPolylineVertex& vertex)
    {
        if (!vertex.point.IsNull())
            vertices.push_back(vertex);
    }

    // Gives nothing for fewer than two vertices. It may add a vertex to the list, so it is meant
    // to be called once, after the last Add.
    std::optional<CQvDxfEntity> Make(CQvDxfPolylineEntity entity, const CDxfTransf& plane)
    {
        if (vertices.size() < 2)
            return std::nullopt;
        // The closing stretch needs a vertex at its end: GetVertArr2PointArr ignores the bulge of
        // the final vertex, so a bent closing stretch would turn out straight. The four corners of
        // a closed square become five vertices here.
        if (isClosed && !SamePoint(vertices.front().point, vertices.back().point)) {
            CQvDxfPolylineVertex end = vertices.front();
            end.bulge = 0;
            vertices.push_back(end);
        }
        entity.width = Width(entity.lineWidth);
        // Arcs first: in a mirrored plane they bend the other way.
        entity.points = GetVertArr2PointArr(vertices, isClosed);
        plane.Transf(entity.points);
        return entity;
    }

private:
    // The constant width goes first, then the start width of the first vertex, then that of the
    // pen: with 0, 0.5 and 0.25 the result is 0.5. Needs at least one vertex, which Make has
    // checked.
    double Width(double ofPen) const
    {
        if (constantWidth != 0)
            return constantWidth;
        const double first = vertices.front().startWidth;
        return first > 0 ? first : ofPen;
    }
};

double Measure(const DxfPair& pair, double instead = 0)
{
    return IsSet(pair.Real()) ? pair.Real() : instead;
}

// True when the pair was one of these, so that a caller can stop asking.
bool ReadVertexPart(CQvDxfPolylineVertex& vertex, const DxfPair& pair)
{
    switch (pair.code) {
    case 40:
        // An unset width becomes -1, which Width passes over since it takes positive ones only.
        vertex.startWidth = Measure(pair, -1);
        return true;
    case 41:
        vertex.endWidth = Measure(pair, -1);
        return true;
    case 42:
        vertex.bulge = Measure(pair);
        return true;
    default:
        return false;
    }
}

// A POLYLINE is its own pairs, then each VERTEX with its pairs, then SEQEND.
class PolylineReader
{
public:
    // The header has to be read to its end first: its flags decide which vertices are kept, where
    // their height comes from and in which plane they lie. The parts are moved out at the end, so
    // one reader serves one element.
    std::optional<CQvDxfEntity> Read(const DxfPairs& pairs)
    {
        ReadCommonParts(entity_, pairs);
        std::size_t i = 0;
        for (; i < pairs.Size() && pairs[i].code != 0; ++i)
            ReadHeaderPart(pairs[i]);
        // Meshes start again from the first pair, not from where the header ended.
        if ((flags_ & (polygonMesh | polyfaceMesh)) != 0)
            return ReadMesh(pairs);
        // A pair of code 0 ends whatever came before it. The first one ends the header, when no
        // vertex has a point yet and Add drops the empty one.
        for (; i < pairs.Size(); ++i)
            if (pairs[i].code == 0)
                EndVertex();
            else
                ReadVertex(pairs[i]);
        // Catches the last vertex when the pairs stop without a SEQEND.
        EndVertex();
        maker_.isClosed = (flags_ & closed) != 0;
        entity_.isPatternContinuous = (flags_ & continuousPattern) != 0;
        // Fitted goes before spatial: flags of 12, which are 8 and 4, give Curve. The choice of
        // the plane below still goes by the spatial bit alone.
        entity_.form = IsFitted()                ? CQvDxfPolylineEntity::Form::Curve
                       : (flags_ & spatial) != 0 ? CQvDxfPolylineEntity::Form::Spatial
                                                 : CQvDxfPolylineEntity::Form::Plain;
        // The points of spatial ones are in the axes of the world already.
        return maker_.Make(std::move(entity_), (flags_ & spatial) != 0 ? CDxfTransf() : normal_.Transformation());
    }

private:
    bool IsFitted() const { return (flags_ & (curveFitted | splineFitted)) != 0; }

    void ReadHeaderPart(const DxfPair& pair)
    {
        if (pair.value.empty() || normal_.Read(pair))
            return;
        if (pair.code == 70)
            flags_ = pair.Integer();
        else if (pair.code == 40)
            maker_.constantWidth = Measure(pair);
        else if (pair.code == 30)
            entity_.level = Measure(pair);
    }

    void ReadVertex(const DxfPair& pair)
    {
        if (ReadPoint(vertex_.point, pair, 10) || ReadVertexPart(vertex_, pair) || pair.code != 70)
            return;
        // A fitted line keeps the points that were computed for it, any other one those that were given.
        constexpr int fitted = 1 | 8, notGiven = 31;
        // A vertex with 8 stays in a fitted line and is left out of any other; one with 16 is left
        // out of both.
        isSkipped_ = IsFitted() ? (pair.Integer() & fitted) == 0 : (pair.Integer() & notGiven) != 0;
    }

    void EndVertex()
    {
        // Only spatial lines have a height for each vertex. The others lie at the elevation of the
        // header, whatever the vertex itself says.
        if ((flags_ & spatial) == 0 || !IsSet(vertex_.point.z))
            vertex_.point.z = entity_.level;
        if (!isSkipped_)
            maker_.Add(vertex_);
        // Bulge and widths must not pass on to the next vertex, which may not name its own.
        vertex_ = {};
    }

    CQvDxfPolylineEntity entity_;
    PolylineMaker maker_;
    DxfNormal normal_;
    CQvDxfPolylineVertex vertex_;
    int flags_ = 0;
    bool isSkipped_ = false;
};

} // namespace

// A stretch with a bulge becomes an arc of three points: its start, flagged ArcStart, a middle one
// and the next vertex. Two vertices with a bulge on the first give three points. Where no middle
// can be found the stretch stays straight.
QvPoints3 GetVertArr2PointArr(std::span<const CQvDxfPolylineVertex> vertices, bool isClosed)
{
    QvPoints3 points;
    for (std::size_t i = 0; i < vertices.size(); ++i) {
        const auto& [point, bulge, start, end] = vertices[i];
        points.push_back(point);
        const auto middle = bulge != 0 && i + 1 < vertices.size()
                                ? GMBulge2ArcMidPoint(bulge, point, vertices[i + 1].point)
                                : std::nullopt;
        if (!middle)
            continue;
        points.back().flags = VertexFlag::ArcStart;
        points.emplace_back(middle->x, middle->y, point.z);
    }
    if (points.empty())
        return points;
    // Ends that lie within SamePlace are made equal in x and y, since IsClosed allows no
    // tolerance. Otherwise a closed line gets its first point once more, without the flags of that
    // point.
    const CQvPoint3 first = points.front();
    if (first.EqualsXY(points.back(), SamePlace))
        points.back().x = first.x, points.back().y = first.y;
    else if (isClosed)
        points.emplace_back(first.x, first.y, first.z);
    return points;
}

// No normal is read, as the ends of a LINE are in the axes of the world. Both ends are required.
std::optional<CQvDxfEntity> ReadLineEntity(const DxfPairs& pairs)
{
    CQvDxfPolylineEntity entity;
    ReadCommonParts(entity, pairs);
    CQvPoint3 from, to;
    // A line without heights lies at 0.
    from.z = to.z = 0;
    for (std::size_t i = 0; i < pairs.Size(); ++i)
        static_cast<void>(ReadPoint(from, pairs[i], 10) || ReadPoint(to, pairs[i], 11));
    if (from.IsNull() || to.IsNull())
        return std::nullopt;
    entity.points = {from, to};
    entity.level = IsSet(from.z) ? from.z : 0;
    entity.width = entity.lineWidth;
    return entity;
}

std::optional<CQvDxfEntity> ReadPolylineEntity(const DxfPairs& pairs)
{
    return PolylineReader().Read(pairs);
}

// Vertices have no end mark here: each group 10 ends the vertex before it and begins a new one, to
// which the widths and the bulge that follow belong.
std::optional<CQvDxfEntity> ReadLwPolylineEntity(const DxfPairs& pairs)
{
    CQvDxfPolylineEntity entity;
    ReadCommonParts(entity, pairs);
    PolylineMaker maker;
    DxfNormal normal;
    CQvDxfPolylineVertex vertex;
    double elevation = 0;
    for (std::size_t i = 0; i < pairs.Size(); ++i) {
        const DxfPair pair = pairs[i];
        if (pair.value.empty() || normal.Read(pair))
            continue;
        if (pair.code == 10) {
            maker.Add(vertex);
            vertex = {};
            // Code 10 goes to y and code 20 to x, as the axes are named the other way round here.
            vertex.point.y = pair.Real();
        } else if (pair.code == 20) {
            vertex.point.x = pair.Real();
        } else if (pair.code == 70) {
            maker.isClosed = (pair.Integer() & closed) != 0;
            entity.isPatternContinuous = (pair.Integer() & continuousPattern) != 0;
        } else if (pair.code == 43) {
            // A negative width counts as none, so that Width looks at the first vertex and the
            // pen.
            maker.constantWidth = std::max(Measure(pair), 0.0);
        } else if (pair.code == 38) {
            elevation = Measure(pair);
        } else {
            ReadVertexPart(vertex, pair);
        }
    }
    // No group 10 follows the last vertex, so it is added here.
    maker.Add(vertex);
    // Done after the loop, so that it does not matter where among the pairs the elevation stands.
    for (CQvDxfPolylineVertex& one : maker.vertices)
        one.point.z = elevation;
    entity.level = elevation;
    return maker.Make(std::move(entity), normal.Transformation());
}

} // namespace qv
