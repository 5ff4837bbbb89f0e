/*
 * Copies a structure contour by contour without repeated vertices and spikes. WithoutFragments
 * drops repetitions first, the closing vertex among them, because the steps for spikes take the
 * last vertex as followed by the first. RemoveSpikes works along the contour,
 * RemoveSpikesAcrossStart where it wraps round. The marks in ContourStart have to stay on the
 * first vertex whichever vertices go.
 */
#include "qvcommon/clip/repeatedpoints.h"

#include "qvcommon/geometry/contours.h"

namespace {

bool IsSamePlace(const CQvPoint3& a, const CQvPoint3& b)
{
    return a.EqualsXY(b, 0);
}

// Removes the first vertex; the next one takes over what kind of contour begins here.
void RemoveFirst(QvPoints3& contour)
{
    const VertexFlags kind = contour.front().flags & ContourStart;
    contour.erase(contour.begin());
    contour.front().flags |= kind;
}

void RemoveRepeated(QvPoints3& contour)
{
    contour.erase(std::unique(contour.begin(), contour.end(), IsSamePlace), contour.end());
    while (contour.size() > 1 && IsSamePlace(contour.back(), contour.front()))
        contour.pop_back();
}

void RemoveSpikes(QvPoints3& contour)
{
    QvPoints3 kept;
    kept.reserve(contour.size());
    for (const CQvPoint3& point : contour) {
        // In A B C B D the tip C goes at the second B, which leaves A B D. Longer spikes unwind: A
        // B C D C B E loses D, then C.
        if (kept.size() > 1 && IsSamePlace(kept[kept.size() - 2], point)) {
            kept.pop_back();
            const VertexFlags kind = kept.back().flags & ContourStart;
            kept.back() = point; // the edge that goes on from here has its marks
            kept.back().flags |= kind;
        } else if (kept.empty() || !IsSamePlace(kept.back(), point)) {
            kept.push_back(point);
        }
    }
    contour = std::move(kept);
}

// The contour has no closing vertex: its last one is followed by the first.
void RemoveSpikesAcrossStart(QvPoints3& contour)
{
    while (contour.size() > 2) {
        // The last vertex is the tip: A B C D A E becomes A B C D.
        if (IsSamePlace(contour.front(), contour[contour.size() - 2])) {
            contour.resize(contour.size() - 2);
        } else if (IsSamePlace(contour[1], contour.back())) {
            // The first vertex is the tip: A B C D B becomes B C D.
            contour.pop_back();
            RemoveFirst(contour);
        } else {
            return;
        }
    }
}

QvPoints3 WithoutFragments(std::span<const CQvPoint3> vertices, bool isClosed)
{
    QvPoints3 contour(vertices.begin(), vertices.end());
    RemoveRepeated(contour);
    RemoveSpikes(contour);
    RemoveSpikesAcrossStart(contour);
    RemoveRepeated(contour);
    if (isClosed) {
        contour.push_back(contour.front());
        contour.back().flags.Set(ContourStart | VertexFlag::Gap | VertexFlag::ArcStart, false);
    }
    return contour;
}

} // namespace

QvPoints3 GMDeleteDoubleStcFrtrs(std::span<const CQvPoint3> structure, GMContourEnds ends)
{
    QvPoints3 result;
    result.reserve(structure.size());
    for (const qv::Vertices vertices : qv::ContoursOf(structure)) {
        if (structure.size() < 3 || vertices.size() <= 3) {
            result.insert(result.end(), vertices.begin(), vertices.end());
            continue;
        }
        const bool isClosed = ends == GMContourEnds::StayClosed && IsSamePlace(vertices.front(), vertices.back());
        const QvPoints3 contour = WithoutFragments(vertices, isClosed);
        // Three vertices must be left, not counting the closing one. A B C B A shrinks to A B,
        // closed A B A, and is dropped.
        if (contour.size() > (isClosed ? 3u : 2u))
            result.insert(result.end(), contour.begin(), contour.end());
    }
    return result;
}
