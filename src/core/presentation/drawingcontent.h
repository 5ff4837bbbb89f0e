// The job's own drawing, ready to draw: a display list for each element, and an index over their extents. An imported
// drawing has as many elements as a town has objects, and a view asks only for those that it shows.
#pragma once

#include "core/database/spatialgrid.h"
#include "core/presentation/displaylist.h"
#include "core/presentation/objectpresentation.h"
#include "qvcommon/base/progress.h"

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace qv {

class DrawingContent
{
public:
    // Follows the changes since the last call. False when `goesOn` stopped it: the next call goes on.
    bool Update(const CGDatabase& database, const TextMeasure& measure, const ProgressFunction& goesOn = {});

    // What lies in the window, the lowest first: polylines, blocks, points. Texts are labels.
    std::vector<std::shared_ptr<const DisplayList>> Query(const CQvRect& window) const;
    CQvRect GetExtent() const;
    double GetWidestPen() const { return widestPen_; } // millimetres of paper

private:
    using List = std::shared_ptr<const DisplayList>;

    struct Table
    {
        std::vector<List> lists; // by the index of the element; null: nothing to see
        SpatialGrid grid{FinestLevel, false};
    };

    // Cells of 16 metres.
    static constexpr int FinestLevel = 4;

    void Put(PRIMHANDLE element, List list);
    void Draw(const CGDatabase& database, const TextMeasure& measure, std::span<const PRIMHANDLE> elements);

    std::array<Table, 4> tables_; // by the kind of the element
    std::uint64_t revision_ = 0;
    std::vector<PRIMHANDLE> pending_; // not drawn as they are since then
    double widestPen_ = 0;
};

} // namespace qv
