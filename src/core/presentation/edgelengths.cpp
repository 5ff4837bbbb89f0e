#include "core/presentation/edgelengths.h"

#include "core/presentation/labellayout.h"
#include "qvcommon/geometry/arcs.h"
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/numbers.h"

namespace qv {

std::vector<TextItem> EdgeLengthTexts(std::span<const CQvPoint3> area, double height)
{
    constexpr double aboveEdge = 0.46; // in heights of the text
    std::vector<TextItem> texts;
    for (std::size_t i = 0; i + 1 < area.size(); ++i) {
        const bool isArc = area[i].flags.Has(VertexFlag::ArcStart) && i + 2 < area.size();
        const bool hasMiddle = isArc && !area[i + 1].flags.Has(VertexFlag::ArcStart);
        const CQvPoint2& from = area[i];
        const CQvPoint2& middle = area[i + 1];
        i += hasMiddle;
        const CQvPoint2& to = area[i + 1];
        if (from == to || StartsContour(area[i + 1]))
            continue;
        const double length = hasMiddle ? GMArcLen(from, middle, to) : GMVectLen(from, to);
        const CQvPoint2 place = hasMiddle ? middle : Middle(from, to);
        double azimuth = GMVectAngle(from, to);
        if (azimuth >= Pi)
            azimuth -= Pi;
        TextItem text;
        text.text = "(" + FormatFixed(length, 2) + ")";
        text.position = GMPolar(place, azimuth - Pi / 2, aboveEdge * height);
        text.height = height;
        text.angle = ItemAngle(azimuth);
        text.horizontal = TextItem::Horizontal::Centre;
        texts.push_back(std::move(text));
    }
    return texts;
}

} // namespace qv
