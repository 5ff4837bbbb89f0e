// Fills and surfaces.
#include "qvcommon/dxf/dxfreaders.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/closedcontours.h"
#include "qvcommon/geometry/curves.h"
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/text/polish.h"

bool CQvDxfHatchEntity::IsSolid() const
{
    return qv::EqualNoCase(pattern.name, "SOLID");
}

namespace qv {

namespace {

// The end of a contour takes the place of its beginning, or the beginning is added once more.
void CloseContour(QvPoints3& points, std::size_t start)
{
    // The first point is copied because emplace_back may move the vector's storage. The contour
    // must have at least one point.
    const CQvPoint3 first = points[start];
    if (first.EqualsXY(points.back(), SamePlace))
        points.back().x = first.x, points.back().y = first.y;
    else
        points.emplace_back(first.x, first.y, first.z);
}

double InRadians(const DxfPair& pair)
{
    return IsSet(pair.Real()) ? pair.Real() * Degree : 0;
}

// Goes through the pairs once with the cursor next_. The same code means different things in
// different places: 10 is a vertex in one path and the centre of an arc in another, 72 a flag or
// the beginning of an edge. So ReadPart handles the codes of the hatch itself, and on 78 or 92
// hands the cursor to a method that takes the pairs belonging there and leaves it at the first one
// it does not know. An object reads one hatch, since Read moves its results out.
class HatchReader
{
public:
    explicit HatchReader(const DxfPairs& pairs) : pairs_(pairs) {}

    std::optional<CQvDxfEntity> Read()
    {
        ReadCommonParts(entity_, pairs_);
        while (next_ < pairs_.Size())
            ReadPart();
        // A closed triangle has four points, its first one being repeated at the end. Fewer
        // enclose no area.
        if (entity_.outline.size() <= 3)
            return std::nullopt;
        normal_.Transformation().Transf(entity_.outline);
        entity_.outline = GMArea2ClosedContours(entity_.outline);
        entity_.pattern.lines = std::move(lines_);
        // The lines have to be in the pattern before this call, which works on them with the
        // scale, angle and origin of the hatch.
        entity_.pattern.RecalculateHatchDef(entity_.patternScale, angle_, origin_);
        // The drawing counts angles counter-clockwise, the entity clockwise, hence the sign.
        entity_.angle = GMNormalizeAngle(-angle_);
        // The origin was kept with x to the right, as in the drawing; points of the entity have x
        // upwards, so the coordinates change places.
        entity_.basePoint = {origin_.y, origin_.x};
        return std::move(entity_);
    }

private:
    void ReadPart()
    {
        // The cursor moves on before the switch, so that ReadPatternLines and ReadPath begin with
        // the pair after this one.
        const DxfPair pair = pairs_[next_++];
        if (pair.value.empty() || normal_.Read(pair))
            return;
        switch (pair.code) {
        case 2:
            entity_.pattern.name = DxfName(pair.value);
            break;
        case 30:
            // Once a path has been met, a group 30 no longer counts as the level of the hatch.
            if (!hasPaths_ && IsSet(pair.Real()))
                entity_.level = pair.Real();
            break;
        case 41:
            entity_.patternScale = IsSet(pair.Real()) ? pair.Real() : 1;
            break;
        case 52:
            angle_ = InRadians(pair);
            break;
        case 78:
            lines_ = ReadPatternLines(pair.Integer());
            break;
        case 92:
            ReadPath(pair.Integer());
            break;
        case 1010:
            origin_.x = IsSet(pair.Real()) ? pair.Real() : 0;
            break;
        case 1020:
            origin_.y = IsSet(pair.Real()) ? pair.Real() : 0;
            break;
        default:
            break;
        }
    }

    // The next pair, when it has one of these codes.
    bool Take(std::initializer_list<int> codes, DxfPair& pair)
    {
        if (next_ >= pairs_.Size())
            return false;
        pair = pairs_[next_];
        // A pair with another code stays where it is for the next method, which ends the loops
        // built on Take. The caller's pair is overwritten even then, so it may be used only after
        // true.
        const bool isWanted = std::ranges::find(codes, pair.code) != codes.end();
        next_ += isWanted;
        return isWanted;
    }

    // --- Contours

    void ReadPath(int type)
    {
        constexpr int polyline = 2;
        hasPaths_ = true;
        // The type is a sum of bits: 7 = 4 + 2 + 1 is a polyline, 5 = 4 + 1 consists of edges.
        if ((type & polyline) != 0)
            ReadPolylinePath();
        else
            ReadEdgePath();
    }

    void ReadPolylinePath()
    {
        std::vector<CQvDxfPolylineVertex> vertices;
        bool isClosed = true;
        int count = 0;
        for (DxfPair pair; Take({72, 73, 93}, pair);)
            if (pair.code == 73)
                isClosed = pair.Integer() != 0;
            else if (pair.code == 93)
                count = pair.Integer();
        for (DxfPair pair; Take({10, 20, 42}, pair);)
            if (pair.code == 10) {
                // The signed count is compared by value. With a plain comparison a count of -1
                // would become a huge unsigned number and let every vertex in; here it lets in
                // none, and neither does a missing group 93.
                if (std::cmp_greater_equal(vertices.size(), count))
                    break;
                vertices.emplace_back().point.y = pair.Real();
            } else if (vertices.empty()) {
                // A second coordinate or a bulge without a vertex before it has nothing to belong
                // to, and back must not be called on an empty vector.
                break;
            } else if (pair.code == 20) {
                vertices.back().point.x = pair.Real();
            } else {
                vertices.back().bulge = IsSet(pair.Real()) ? pair.Real() : 0;
            }
        std::erase_if(vertices, [](const CQvDxfPolylineVertex& vertex) { return vertex.point.IsNull(); });
        // The way back to the beginning needs a vertex of its own to end at. The former last
        // vertex keeps its bulge, which bends this way; the copy gets 0, as nothing leads on from
        // it.
        if (isClosed && vertices.size() > 1 && !vertices.front().point.EqualsXY(vertices.back().point, SamePlace)) {
            vertices.push_back(vertices.front());
            vertices.back().bulge = 0;
        }
        const QvPoints3 points = GetVertArr2PointArr(vertices, isClosed);
        entity_.outline.insert(entity_.outline.end(), points.begin(), points.end());
    }

    void ReadEdgePath()
    {
        QvPoints3 path;
        DxfPair pair;
        // The number of edges is passed over. The loop runs as long as a group 72 begins another
        // edge.
        Take({93}, pair);
        while (Take({72}, pair)) {
            constexpr int line = 1, arc = 2, spline = 4;
            const int type = pair.Integer();
            if (type == line)
                AppendPointArr(path, ReadLineEdge());
            else if (type == arc)
                AppendPointArr(path, ReadArcEdge());
            else if (type == spline)
                AppendPointArr(path, ReadSplineEdge());
            else
                SkipEdge();
        }
        // CloseContour needs a first point, and a path may have none when its edges gave nothing.
        if (path.empty())
            return;
        CloseContour(path, 0);
        entity_.outline.insert(entity_.outline.end(), path.begin(), path.end());
    }

    void SkipEdge()
    {
        // Stops in front of the code without taking it: 72 is then found by the loop in
        // ReadEdgePath, 92 by ReadPart as the next path.
        while (next_ < pairs_.Size() && pairs_[next_].code != 72 && pairs_[next_].code != 97 &&
               pairs_[next_].code != 92 && pairs_[next_].code != 75)
            ++next_;
    }

    QvPoints3 ReadLineEdge()
    {
        CQvPoint3 from, to;
        for (DxfPair pair; Take({10, 20, 11, 21}, pair);)
            static_cast<void>(ReadPoint(from, pair, 10) || ReadPoint(to, pair, 11));
        return from.IsNull() || to.IsNull() ? QvPoints3() : QvPoints3{from, to};
    }

    QvPoints3 ReadArcEdge()
    {
        CQvPoint3 centre;
        double radius = 0, start = 0, end = 0;
        bool isCounterClockwise = true;
        for (DxfPair pair; Take({10, 20, 40, 50, 51, 73}, pair);)
            if (pair.code == 40)
                radius = pair.Real();
            else if (pair.code == 50)
                start = pair.Real();
            else if (pair.code == 51)
                end = pair.Real();
            else if (pair.code == 73)
                isCounterClockwise = pair.Integer() != 0;
            else
                ReadPoint(centre, pair, 10);
        // A missing radius stays 0 and is turned down, while missing angles stay 0 and give a full
        // circle.
        if (centre.IsNull() || !(radius > 0) || !IsSet(radius) || !IsSet(start) || !IsSet(end))
            return {};
        // Angles of the other direction are counted clockwise.
        return isCounterClockwise ? DxfArcPoints(centre, radius, start, end)
                                  : DxfArcPoints(centre, radius, -end, -start);
    }

    QvPoints3 ReadSplineEdge()
    {
        constexpr double curveTolerance = 0.01;
        QvPoints3 fits;
        // The body is empty because Take itself moves the cursor. Degree, knots, control points
        // and weights are passed over; the edge is built from its fit points.
        for (DxfPair pair; Take({94, 73, 74, 95, 96, 40, 10, 20, 42}, pair);) {
        }
        DxfPair count;
        if (!Take({97}, count) || count.Integer() <= 0)
            return {};
        for (DxfPair pair; Take({11, 21}, pair);) {
            if (pair.code == 11)
                fits.emplace_back();
            // A group 21 that comes before the first 11 finds no point to complete.
            if (!fits.empty())
                ReadPoint(fits.back(), pair, 11);
        }
        // The tangents at both ends are not used, but must be passed so that the cursor reaches
        // the next edge.
        for (DxfPair tangent; Take({12, 22, 13, 23}, tangent);) {
        }
        std::erase_if(fits, [](const CQvPoint3& point) { return point.IsNull(); });
        // A single point is handed on as it is, since a curve needs two.
        return fits.size() < 2 ? fits : GMBSpline2Polyline(fits, curveTolerance);
    }

    // --- Pattern

    std::vector<CQvDxfHatchType::Line> ReadPatternLines(int count)
    {
        std::vector<CQvDxfHatchType::Line> lines;
        DxfPair pair;
        while (std::cmp_less(lines.size(), count) && Take({53}, pair)) {
            CQvDxfHatchType::Line line;
            line.angle = InRadians(pair);
            while (Take({43, 44, 45, 46}, pair)) {
                // The code selects the target: 45 - 43 = 2 is offset.x. The array must keep the
                // order of the codes that Take accepts. Unlike in ReadPoint, x stays x here, as in
                // the drawing.
                double* const parts[] = {&line.basePoint.x, &line.basePoint.y, &line.offset.x, &line.offset.y};
                *parts[pair.code - 43] = IsSet(pair.Real()) ? pair.Real() : 0;
            }
            // A line without group 79 is incomplete; it is dropped and ends the list. The number
            // in it is not needed, because the dashes are taken as long as group 49 follows.
            if (!Take({79}, pair))
                break;
            while (Take({49}, pair))
                line.dashes.push_back(IsSet(pair.Real()) ? pair.Real() : 0);
            lines.push_back(std::move(line));
        }
        return lines;
    }

    const DxfPairs& pairs_;
    std::size_t next_ = 0;
    CQvDxfHatchEntity entity_;
    DxfNormal normal_;
    std::vector<CQvDxfHatchType::Line> lines_;
    CQvPoint2 origin_{0, 0}; // as in the drawing
    double angle_ = 0;
    bool hasPaths_ = false;
};

// Vertices of the surface, then its faces, which name their corners.
class MeshReader
{
public:
    // The pairs up to the first code 0 describe the surface as a whole. After that each code 0
    // ends one record and begins another, so EndRecord stores what ReadPart has gathered. The last
    // record has no code 0 behind it and is ended after the loop.
    std::optional<CQvDxfEntity> Read(const DxfPairs& pairs)
    {
        ReadCommonParts(entity_, pairs);
        entity_.hasVisibleEdges = false;
        std::size_t i = 0;
        for (; i < pairs.Size() && pairs[i].code != 0; ++i)
            if (pairs[i].code == 30 && IsSet(pairs[i].Real()))
                entity_.level = pairs[i].Real();
        for (; i < pairs.Size(); ++i)
            if (pairs[i].code == 0)
                EndRecord();
            else
                ReadPart(pairs[i]);
        EndRecord();
        if (entity_.points.size() < 3 || entity_.faces.empty())
            return std::nullopt;
        return std::move(entity_);
    }

private:
    void ReadPart(const DxfPair& pair)
    {
        if (pair.value.empty() || ReadPoint(point_, pair, 10))
            return;
        if (pair.code == 70)
            flags_ = pair.Integer();
        if (pair.code < 71 || pair.code > 74)
            return;
        // The edge behind a negative corner is invisible.
        const long long corner = pair.Integer();
        face_[static_cast<std::size_t>(pair.code - 71)] = static_cast<int>(std::abs(corner) - 1);
        entity_.hasVisibleEdges = entity_.hasVisibleEdges || corner > 0;
    }

    void EndRecord()
    {
        constexpr int ofMesh = 64, ofPolyface = 128;
        // A corner of -1 passes as smaller than the number of points, which lets a triangle leave
        // its fourth corner open; the first three are checked against 0 separately. A face may
        // name only vertices that were read before it.
        const auto exists = [this](int corner) { return std::cmp_less(corner, entity_.points.size()); };
        // Vertices carry the 64, as in 192 = 128 + 64; a face has the 128 without it.
        if ((flags_ & ofMesh) != 0 && !point_.IsNull())
            entity_.points.push_back(point_);
        else if ((flags_ & (ofMesh | ofPolyface)) == ofPolyface && std::ranges::all_of(face_, exists) &&
                 std::min({face_[0], face_[1], face_[2]}) >= 0)
            entity_.faces.push_back(face_);
        // Without this a triangle would inherit the fourth corner of the quadrilateral before it.
        face_.fill(CQvDxfAreaEntity::NoCorner);
        point_ = {};
        flags_ = 0;
    }

    CQvDxfAreaEntity entity_;
    CQvPoint3 point_;
    CQvDxfAreaEntity::Face face_{-1, -1, -1, -1};
    int flags_ = 0;
};

} // namespace

std::optional<CQvDxfEntity> ReadHatchEntity(const DxfPairs& pairs)
{
    return HatchReader(pairs).Read();
}

std::optional<CQvDxfEntity> ReadMesh(const DxfPairs& pairs)
{
    return MeshReader().Read(pairs);
}

std::optional<CQvDxfEntity> ReadSolidEntity(const DxfPairs& pairs)
{
    CQvDxfHatchEntity entity;
    ReadCommonParts(entity, pairs);
    DxfNormal normal;
    CQvPoint3 corners[4];
    for (std::size_t i = 0; i < pairs.Size(); ++i) {
        normal.Read(pairs[i]);
        // Corner 2 takes the codes 12, 22 and 32, so no pair fits two corners.
        for (int corner = 0; corner < 4; ++corner)
            ReadPoint(corners[corner], pairs[i], 10 + corner);
    }
    const auto& [first, second, third, fourth] = corners;
    if (first.IsNull() || second.IsNull() || third.IsNull())
        return std::nullopt;
    // The corners of a quadrilateral are written crosswise.
    entity.outline = fourth.IsNull() || fourth == third ? QvPoints3{first, second, third, first}
                                                        : QvPoints3{first, second, fourth, third, first};
    normal.Transformation().Transf(entity.outline);
    entity.outline.front().flags = VertexFlag::OuterContour;
    return entity;
}

} // namespace qv
