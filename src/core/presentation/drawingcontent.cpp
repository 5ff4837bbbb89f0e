/*
 * Keeps display lists of the drawing's elements in step with the database and finds those that a
 * window needs. Update gathers changed handles in pending_ and passes them in portions to Draw,
 * which builds new blocks of 64 lists in parallel; Put then installs them one by one and keeps the
 * grid in step. A block is replaced, never altered, so a result of Query stays valid through its
 * owners while later updates go on.
 */
#include "core/presentation/drawingcontent.h"

#include "core/presentation/itemextent.h"
#include "core/presentation/primitiveitems.h"
#include "core/register/presentation.h"
#include "qvcommon/base/parallel.h"

#include <algorithm>
#include <utility>

namespace qv {

namespace {

// A change copies the others of its block.
constexpr std::size_t elementsPerBlock = 64;
// Points lie on top of blocks.
constexpr std::array lowestFirst{PRIMHANDLE::Kind::Polyline, PRIMHANDLE::Kind::Text, PRIMHANDLE::Kind::Block,
                                 PRIMHANDLE::Kind::Point};

// Texts go to the labels, which are drawn after the bodies. An element that yields no items keeps
// an empty extent, by which Put knows to leave it out of the grid.
DisplayList DrawElement(const JobDrawing::Element& element, const PrimitiveItems& items, const TextMeasure& measure)
{
    DisplayList list;
    const bool isText = std::holds_alternative<CPrimText>(element);
    std::visit([&](const auto& one) { items.Add(one, isText ? list.labels : list.body); }, element);
    if (!list.body.empty() || !list.labels.empty())
        list.extent = ExtentOfList(list, measure);
    return list;
}

} // namespace

// Must not run beside the workers of Draw, which read the tables that this resizes.
void DrawingContent::Put(const Run& run)
{
    Table& table = TableOf(run.elements.front());
    const std::size_t block = run.elements.front().Index() / elementsPerBlock;
    // Extents grow by whole blocks: index 130 lies in block 2, slot 2, so there are then 3 blocks
    // and 192 extents.
    if (block >= table.blocks.size()) {
        table.blocks.resize(block + 1);
        table.extents.resize(table.blocks.size() * elementsPerBlock);
    }
    for (const PRIMHANDLE element : run.elements) {
        const std::uint32_t index = element.Index();
        const CQvRect& extent = (*run.lists)[index % elementsPerBlock].extent;
        // An index is in the grid exactly while its stored extent is not empty. The old extent
        // therefore tells whether there is an entry to erase before the new one goes in.
        if (!std::exchange(table.extents[index], extent).IsEmpty())
            table.grid.Erase(index);
        if (!extent.IsEmpty())
            table.grid.Insert(index, extent);
    }
    table.blocks[block] = run.lists;
    widestPen_ = std::max(widestPen_, run.widestPen);
}

void DrawingContent::Draw(const CGDatabase& database, const TextMeasure& measure, std::vector<PRIMHANDLE> elements)
{
    // Sorted by kind and index, the elements of one block lie side by side, so no two runs share a
    // block and none overwrites the other's changes. A handle may be pending twice, hence the
    // removal of duplicates. The runs hold spans into this vector, which must stay as it is from
    // here on.
    std::ranges::sort(elements, {}, [](PRIMHANDLE one) { return std::pair(one.GetKind(), one.Index()); });
    elements.erase(std::ranges::unique(elements).begin(), elements.end());
    std::vector<Run> runs;
    for (auto first = elements.begin(); first != elements.end();) {
        const auto isOther = [&](PRIMHANDLE one) {
            return one.GetKind() != first->GetKind() ||
                   one.Index() / elementsPerBlock != first->Index() / elementsPerBlock;
        };
        const auto end = std::find_if(first, elements.end(), isOther);
        runs.push_back({{first, end}, {}});
        first = end;
    }
    const double groundPerMillimetre = GroundPerMillimetre(database.GetJob().mapScale);
    ForBlocks(runs.size(), 1, [&](std::size_t number, std::size_t) {
        Run& run = runs[number];
        const Table& table = TableOf(run.elements.front());
        const std::size_t block = run.elements.front().Index() / elementsPerBlock;
        const bool isKnown = block < table.blocks.size() && table.blocks[block];
        // A copy keeps the unchanged neighbours, while views may still draw the old block.
        auto lists =
            isKnown ? std::make_shared<Lists>(*table.blocks[block]) : std::make_shared<Lists>(elementsPerBlock);
        const auto symbols = std::make_shared<SymbolCopies>();
        const PrimitiveItems items(*symbols, groundPerMillimetre);
        for (const PRIMHANDLE handle : run.elements) {
            const JobDrawing::Element* element = database.Drawing().Find(handle);
            // An element that is gone gets an empty list, whose empty extent makes Put take it out
            // of the grid.
            DisplayList list = element ? DrawElement(*element, items, measure) : DisplayList();
            // The symbol items hold bare pointers, so the list has to own the pictures.
            if (element && handle.GetKind() == PRIMHANDLE::Kind::Block)
                list.symbols = symbols;
            run.widestPen = std::max(run.widestPen, WidestPenOf(list.body));
            (*lists)[handle.Index() % elementsPerBlock] = std::move(list);
        }
        run.lists = std::move(lists);
    });
    std::ranges::for_each(runs, [this](const Run& run) { Put(run); });
}

void DrawingContent::Drop()
{
    FreeAside(std::exchange(tables_, {}));
    pending_.clear();
    revision_ = 0;
    widestPen_ = 0;
}

// Growing in between would hold up one of the steps.
void DrawingContent::Reserve()
{
    std::array<std::size_t, std::tuple_size_v<decltype(tables_)>> sizes{};
    for (const PRIMHANDLE element : pending_)
        if (std::size_t& size = sizes[static_cast<std::size_t>(element.GetKind()) - 1]; element.Index() >= size)
            size = element.Index() + 1;
    for (std::size_t i = 0; i < sizes.size(); ++i) {
        // Rounded up: 130 elements need 3 blocks. The spare block of extents below covers the same
        // rounding.
        tables_[i].blocks.reserve((sizes[i] + elementsPerBlock - 1) / elementsPerBlock);
        tables_[i].extents.reserve(sizes[i] + elementsPerBlock);
        tables_[i].grid.Reserve(sizes[i]);
    }
}

bool DrawingContent::Update(const CGDatabase& database, const TextMeasure& measure, const ProgressFunction& goesOn)
{
    constexpr std::size_t drawnAtOnce = 5'000;
    const JobDrawing& drawing = database.Drawing();
    if (revision_ != drawing.Revision()) {
        if (goesOn)
            static_cast<void>(goesOn(0)); // finding a million changes is a step, too
        if (const auto changes = drawing.ChangesSince(revision_)) {
            pending_.insert(pending_.end(), changes->begin(), changes->end());
        } else {
            // Drop also clears pending_ and revision_, so it has to come before both are set.
            Drop();
            pending_ = drawing.Elements();
        }
        // Noted before anything is drawn: what a stopped update leaves undone stays in pending_,
        // and the next call goes on with it even if the revision is the same.
        revision_ = drawing.Revision();
        if (pending_.size() > drawnAtOnce) {
            Reserve();
            std::ranges::reverse(pending_); // the lowest come first, so that each step adds a little to the tables
        }
    }
    while (!pending_.empty()) {
        // Portions come off the end: 12,000 pending elements leave 7,000, then 2,000, then none.
        const std::size_t left = pending_.size() - std::min(pending_.size(), drawnAtOnce);
        Draw(database, measure, {pending_.begin() + static_cast<std::ptrdiff_t>(left), pending_.end()});
        pending_.resize(left);
        // A stop after the last portion still counts as finished.
        if (goesOn && !goesOn(0))
            return pending_.empty();
    }
    return true;
}

DrawnElements DrawingContent::Query(const CQvRect& window) const
{
    DrawnElements found;
    for (const PRIMHANDLE::Kind kind : lowestFirst) {
        const Table& table = tables_[static_cast<std::size_t>(kind) - 1];
        std::vector<std::uint32_t> indexes;
        const auto visit = [&](std::uint32_t index) {
            if (table.extents[index].Overlaps(window))
                indexes.push_back(index);
        };
        // The grid may name an index more than once and in any order; drawing needs it once,
        // lowest first. Where the grid does not serve the window, all extents are tested, already
        // in order.
        if (table.grid.ForEachNear(window, visit)) {
            std::ranges::sort(indexes);
            indexes.erase(std::ranges::unique(indexes).begin(), indexes.end());
        } else {
            for (std::uint32_t index = 0; index < table.extents.size(); ++index)
                visit(index);
        }
        const std::shared_ptr<const Lists>* last = nullptr;
        for (const std::uint32_t index : indexes) {
            const std::shared_ptr<const Lists>& lists = table.blocks[index / elementsPerBlock];
            // Sorted indexes keep a block's elements together, so comparing with the last block is
            // enough to add each owner once for its kind.
            if (std::exchange(last, &lists) != &lists)
                found.owners.push_back(lists);
            found.lists.push_back(&(*lists)[index % elementsPerBlock]);
        }
    }
    return found;
}

CQvRect DrawingContent::GetExtent() const
{
    // Goes through all extents at each call, so its cost grows with the drawing.
    CQvRect extent;
    for (const Table& table : tables_)
        for (const CQvRect& one : table.extents)
            extent.Include(one);
    return extent;
}

} // namespace qv
