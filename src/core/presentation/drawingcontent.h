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
    // All is drawn anew with the next update.
    void Drop();

    // What lies in the window, the lowest first: polylines, blocks, points. Texts are labels.
    DrawnElements Query(const CQvRect& window) const;
    CQvRect GetExtent() const;
    double GetWidestPen() const { return widestPen_; } // millimetres of paper

private:
    // Of elements that follow each other in their table. Never changes, since workers may draw it.
    using Lists = std::vector<DisplayList>;

    struct Table
    {
        std::vector<std::shared_ptr<const Lists>> blocks;
        std::vector<CQvRect> extents; // by the index of the element; empty: nothing to see
        SpatialGrid grid{FinestLevel, false};
    };

    // The changed elements of one block.
    struct Run
    {
        std::span<const PRIMHANDLE> elements;
        std::shared_ptr<const Lists> lists;
        double widestPen = 0;
    };

    // Cells of 16 metres.
    static constexpr int FinestLevel = 4;

    Table& TableOf(PRIMHANDLE element) { return tables_[static_cast<std::size_t>(element.GetKind()) - 1]; }
    void Reserve();
    void Draw(const CGDatabase& database, const TextMeasure& measure, std::vector<PRIMHANDLE> elements);
    void Put(const Run& run);

    std::array<Table, 4> tables_; // by the kind of the element
    std::uint64_t revision_ = 0;
    std::vector<PRIMHANDLE> pending_; // not drawn as they are since then
    double widestPen_ = 0;
};

} // namespace qv
