/*
 * Finds the objects, or the elements of the job's drawing, that a click or window means.
 * SelectInRect gathers what is drawn around the window and gives it to a Selector, which drops
 * what the query excludes and tries the rest in passes, from the clearest sign of an object to the
 * vaguest. A candidate that is hit loses its list, and by this the later passes know to skip it.
 * GetPrimsInRect needs no such ranking: it tests the elements in blocks and returns the hits in
 * the order of the drawing.
 */
#include "gui/map/selection.h"

#include "core/presentation/primitiveitems.h"
#include "gui/map/hittest.h"
#include "gui/map/patientquery.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcontrols/kit/busy.h"

#include <algorithm>
#include <utility>

namespace qv {

namespace {

// Good for one Find, which uses up the candidates and moves the result out. It keeps references to
// the database and the selection, so both must outlive it.
class Selector
{
public:
    Selector(const CGDatabase& database, const MapStyle& style, const AreaSelection& selection,
             std::vector<DrawnObject> drawn)
        : database_(database), selection_(selection),
          test_(selection.window, *style.font, HitDetail::YesOrNo, style.PenScale()), candidates_(std::move(drawn))
    {
        // Objects that are no longer live go here, so the passes can use the result of
        // GetLiveObject without testing it.
        std::erase_if(candidates_, [&](const DrawnObject& object) {
            const MapObject* found = database.GetLiveObject(object.key.object);
            return object.key.kind == DrawKind::Blanking || !found ||
                   !AreaQueryMatchesObject(database, selection, *found);
        });
    }

    std::vector<OBJHANDLE> Find()
    {
        // What stands for an object most clearly comes first.
        Try(ObjectKind::Point, [this](const DrawnObject& object) {
            return Labels(object) || test_.Test(database_.GetLiveObject(object.key.object)->position).found ||
                   Body(object, true);
        });
        AddVertexPoints();
        for (const ObjectKind kind : {ObjectKind::Line, ObjectKind::Area})
            Try(kind, [this](const DrawnObject& object) { return Labels(object) || Body(object, true); });
        // One clear hit settles a single pick. With two or more the choice is open, so whatever
        // else is hit joins them; with none, the bodies decide.
        if (selection_.single && found_.size() == 1)
            return std::move(found_);
        for (const ObjectKind kind : {ObjectKind::Point, ObjectKind::Line, ObjectKind::Area})
            Try(kind, [this](const DrawnObject& object) { return Body(object, false); });
        // The surroundings are a last resort for a single pick: an area around the place counts
        // only when nothing drawn was hit.
        if (selection_.single && !found_.empty())
            return std::move(found_);
        AddSurroundings();
        return std::move(found_);
    }

private:
    template <typename Test>
    void Try(ObjectKind kind, Test test)
    {
        for (DrawnObject& object : candidates_) {
            if (object.key.object.Kind() != kind || !object.list)
                continue;
            if (test(object)) {
                found_.push_back(object.key.object);
                object.list = nullptr; // found once is enough
            }
        }
    }
    bool Labels(const DrawnObject& object) const
    {
        const auto& labels = object.list->labels;
        return std::any_of(labels.begin(), labels.end(), [this](const auto& item) { return test_.Test(item).found; });
    }
    // Its signs, or all the rest.
    bool Body(const DrawnObject& object, bool signs) const
    {
        // With `signs` false this takes strokes and the like, but also symbols that are no signs.
        return std::ranges::any_of(object.list->body, [&](const DisplayItem& item) {
            const auto* symbol = std::get_if<SymbolItem>(&item);
            return (symbol && symbol->isSign) == signs && test_.Test(item).found;
        });
    }
    // Its label or sign may lie far away from it.
    bool IsPointInWindow() const
    {
        return std::ranges::any_of(found_, [this](OBJHANDLE object) {
            return object.Kind() == ObjectKind::Point &&
                   selection_.window.Contains(database_.GetObjectByHandle(object)->position);
        });
    }
    // They show only in the lines on them, but a pick may ask for them. Under a click the nearest is meant.
    void AddVertexPoints()
    {
        // Who names no types means what can be seen.
        if (selection_.codeTypes == AreaSelection().codeTypes || !selection_.codeTypes.Has(CodeType::Vertex) ||
            (selection_.single && IsPointInWindow()))
            return;
        // Asked of the database, since the candidates hold only what is drawn.
        std::vector<OBJHANDLE> points = database_.FindInExtent(selection_.window, OBJSEL::Points);
        std::erase_if(points, [this](OBJHANDLE handle) {
            const MapObject& point = *database_.GetObjectByHandle(handle);
            return !point.IsVertexPoint() || !AreaQueryMatchesObject(database_, selection_, point);
        });
        if (selection_.single && !points.empty()) {
            const CQvRect& window = selection_.window;
            // A click comes as a window around it, so its middle is the place that was clicked.
            const CQvPoint2 click{(window.minX + window.maxX) / 2, (window.minY + window.maxY) / 2};
            // Needs at least one point, hence the test above. Of points equally near, the first
            // stays.
            points = {std::ranges::min(points, {}, [&](OBJHANDLE point) {
                return GMVectLen(click, database_.GetObjectByHandle(point)->position);
            })};
        }
        found_.insert(found_.end(), points.begin(), points.end());
    }
    // Areas without a line of their own, and those in which the place lies.
    void AddSurroundings()
    {
        AreaSelection others = selection_;
        others.codeTypes.Set(CodeType::Line | CodeType::Vertex, false);
        others.withRemoved = false; // where the map shows them, their lines and labels were hit above
        // Takes what was found so far and gives it back with the additions, so the earlier hits
        // aren't lost.
        found_ = SelectObjectsInArea(database_, others, std::move(found_));
    }

    const CGDatabase& database_;
    const AreaSelection& selection_;
    const HitTest test_;
    std::vector<DrawnObject> candidates_;
    std::vector<OBJHANDLE> found_;
};

} // namespace

std::vector<OBJHANDLE> SelectInRect(const MapSource& map, const CGDatabase& database, const MapStyle& style,
                                    const AreaSelection& selection)
{
    // A wide line can reach into the window while its axis runs outside, by half its pen at most.
    // With a widest pen of 2 and a scale of 1.5 the window grows by 1.5.
    std::vector<DrawnObject> drawn =
        QueryWithPatience(map, selection.window.Enlarged(map.GetWidestPen() / 2 * style.PenScale()));
    const bool isLong = drawn.size() > 20'000; // a hundredth of a second
    // Moves `drawn` away, so it may run only once, and the size has to be read before.
    const auto select = [&] { return Selector(database, style, selection, std::move(drawn)).Find(); };
    return isLong ? Beside(select) : select();
}

std::vector<PRIMHANDLE> GetPrimsInRect(const JobDrawing& drawing, const CQvRect& window, const TextMeasure& measure,
                                       std::string_view layer)
{
    const HitTest test(window, measure);
    const std::vector<PRIMHANDLE> elements = drawing.Elements();
    // An imported drawing has as many as a town has objects.
    constexpr std::size_t blockSize = 5000;
    // Not a vector of bool: its elements share bytes, and blocks that run at the same time would
    // spoil each other's results.
    std::vector<char> hits(elements.size());
    ForBlocks(elements.size(), blockSize, [&](std::size_t first, std::size_t last) {
        for (std::size_t i = first; i < last; ++i) {
            SymbolCopies symbols;
            std::vector<DisplayItem> items;
            const auto isHit = [&](const auto& element) {
                // An empty name means all layers. Once a name is given, an element without a layer
                // is never hit.
                if (!layer.empty() && (!element.layer || element.layer->name != layer))
                    return false;
                PrimitiveItems(symbols, 1).Add(element, items);
                return !items.empty() && test.Test(items.front()).found; // behind it only arrows follow
            };
            hits[i] = std::visit(isHit, *drawing.Find(elements[i]));
        }
    });
    // Gathered after all blocks are done, so the order doesn't depend on which block ends first.
    std::vector<PRIMHANDLE> found;
    for (std::size_t i = 0; i < elements.size(); ++i)
        if (hits[i])
            found.push_back(elements[i]);
    return found;
}

} // namespace qv
