#include "core/presentation/drawingcontent.h"

#include "core/presentation/itemextent.h"
#include "core/presentation/primitiveitems.h"
#include "core/register/presentation.h"
#include "qvcommon/base/parallel.h"

#include <algorithm>
#include <utility>

namespace qv {

namespace {

constexpr std::size_t elementsPerBlock = 256;
// Points lie on top of blocks.
constexpr std::array lowestFirst{PRIMHANDLE::Kind::Polyline, PRIMHANDLE::Kind::Text, PRIMHANDLE::Kind::Block,
                                 PRIMHANDLE::Kind::Point};

std::size_t TableOf(PRIMHANDLE::Kind kind)
{
    return static_cast<std::size_t>(kind) - 1;
}

} // namespace

void DrawingContent::Put(PRIMHANDLE element, List list)
{
    Table& table = tables_[TableOf(element.GetKind())];
    const std::uint32_t index = element.Index();
    if (index >= table.lists.size())
        table.lists.resize(index + 1);
    if (table.lists[index])
        table.grid.Erase(index);
    if (list) {
        table.grid.Insert(index, list->extent);
        widestPen_ = std::max(widestPen_, WidestPenOf(list->body));
    }
    table.lists[index] = std::move(list);
}

void DrawingContent::Draw(const CGDatabase& database, const TextMeasure& measure, std::span<const PRIMHANDLE> elements)
{
    const double groundPerMillimetre = GroundPerMillimetre(database.GetJob().mapScale);
    std::vector<List> lists(elements.size());
    ForBlocks(elements.size(), elementsPerBlock, [&](std::size_t first, std::size_t last) {
        const auto symbols = std::make_shared<SymbolCopies>();
        const PrimitiveItems items(*symbols, groundPerMillimetre);
        for (std::size_t i = first; i < last; ++i) {
            const JobDrawing::Element* element = database.Drawing().Find(elements[i]);
            if (!element)
                continue;
            DisplayList list;
            const bool isText = elements[i].GetKind() == PRIMHANDLE::Kind::Text;
            std::visit([&](const auto& one) { items.Add(one, isText ? list.labels : list.body); }, *element);
            if (list.body.empty() && list.labels.empty())
                continue;
            list.extent = ExtentOfList(list, measure);
            if (elements[i].GetKind() == PRIMHANDLE::Kind::Block)
                list.symbols = symbols;
            lists[i] = std::make_shared<const DisplayList>(std::move(list));
        }
    });
    for (std::size_t i = 0; i < elements.size(); ++i)
        Put(elements[i], std::move(lists[i]));
}

bool DrawingContent::Update(const CGDatabase& database, const TextMeasure& measure, const ProgressFunction& goesOn)
{
    const JobDrawing& drawing = database.Drawing();
    if (revision_ != drawing.Revision()) {
        if (const auto changes = drawing.ChangesSince(revision_)) {
            pending_.insert(pending_.end(), changes->begin(), changes->end());
        } else {
            FreeAside(std::exchange(tables_, {}));
            widestPen_ = 0;
            pending_ = drawing.Elements();
        }
        revision_ = drawing.Revision();
    }
    constexpr std::size_t drawnAtOnce = 5'000;
    while (!pending_.empty()) {
        const std::size_t left = pending_.size() - std::min(pending_.size(), drawnAtOnce);
        Draw(database, measure, std::span(pending_).subspan(left));
        pending_.resize(left);
        if (goesOn && !goesOn(0))
            return pending_.empty();
    }
    return true;
}

std::vector<std::shared_ptr<const DisplayList>> DrawingContent::Query(const CQvRect& window) const
{
    std::vector<List> found;
    for (const PRIMHANDLE::Kind kind : lowestFirst) {
        const Table& table = tables_[TableOf(kind)];
        std::vector<std::uint32_t> indexes;
        const auto visit = [&](std::uint32_t index) {
            if (table.lists[index] && table.lists[index]->extent.Overlaps(window))
                indexes.push_back(index);
        };
        if (!table.grid.ForEachNear(window, visit))
            for (std::uint32_t index = 0; index < table.lists.size(); ++index)
                visit(index);
        std::ranges::sort(indexes);
        indexes.erase(std::ranges::unique(indexes).begin(), indexes.end());
        for (const std::uint32_t index : indexes)
            found.push_back(table.lists[index]);
    }
    return found;
}

CQvRect DrawingContent::GetExtent() const
{
    CQvRect extent;
    for (const Table& table : tables_)
        for (const List& list : table.lists)
            if (list)
                extent.Include(list->extent);
    return extent;
}

} // namespace qv
