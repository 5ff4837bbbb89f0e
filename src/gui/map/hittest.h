// Whether a drawn item meets a rectangle of the map. It looks at the same items as the painter, so whatever can be
// seen can be hit.
#pragma once

#include "core/presentation/displaylist.h"
#include "core/presentation/objectpresentation.h"
#include "qvcommon/geometry/qvrect.h"

#include <vector>

namespace qv {

// Segments of two points, or one position. Points keep their marks.
using HitParts = std::vector<QvPoints3>;

// Parts are collected on request only; without them a test ends at its first hit.
enum class HitDetail
{
    YesOrNo,
    Parts
};

struct Hit
{
    bool found = false;
    HitParts parts;

    void Add(Hit other);
};

class HitTest
{
public:
    // `penScale`: metres of ground that a millimetre of a pen covers; without one lines have no width.
    HitTest(const CQvRect& rectangle, const TextMeasure& measure, HitDetail detail = HitDetail::YesOrNo,
            double penScale = 0);

    Hit Test(const DisplayItem& item) const;
    Hit Test(const CQvPoint2& position) const;
    // The inside of an area counts too.
    bool MeetsArea(const QvPoints3& outline) const;

private:
    Hit TestOne(const StrokeItem& item) const;
    Hit TestOne(const FillItem& item) const;
    Hit TestOne(const SymbolItem& item) const;
    Hit TestOne(const FigureItem& item) const { return Test(item.position); }
    Hit TestOne(const TextItem& item) const;
    QvPoints3 WithoutArcs(const QvPoints3& line) const;
    // A wide line is hit wherever its pen was.
    Hit TestLine(const QvPoints3& line, double penWidth = 0) const;
    bool MeetsSegment(const CQvPoint2& from, const CQvPoint2& to, double width) const;

    CQvRect rectangle_;
    const TextMeasure& measure_;
    HitDetail detail_;
    double penScale_;
};

// A place in a symbol on the map.
CQvPoint2 PlaceOfSymbolPoint(const SymbolItem& item, const CQvPoint2& point);

} // namespace qv
