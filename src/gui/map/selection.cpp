#include "gui/map/selection.h"

#include "core/presentation/primitiveitems.h"

#include <algorithm>

namespace qv {

namespace {

class Selector
{
public:
    Selector(const MapSource& map, const CGDatabase& database, const TextMeasure& measure,
             const AreaSelection& selection, HitDetail detail)
        : database_(database), selection_(selection), detail_(detail), test_(selection.window, measure, detail)
    {
        for (DrawnObject& object : map.Query(selection.window)) {
            const MapObject* found = database.GetLiveObject(object.key.object);
            if (object.key.kind != DrawKind::Blanking && found && AreaQueryMatchesObject(database, selection, *found))
                candidates_.push_back(std::move(object));
        }
    }

    std::vector<CObjSelectData> Run()
    {
        // What stands for an object most clearly comes first.
        Try(ObjectKind::Point, [this](const DrawnObject& object) {
            Hit hit = Labels(object);
            Extend(hit, [&] { return test_.Test(database_.GetLiveObject(object.key.object)->position); });
            Extend(hit, [&] { return Body(object, true); });
            return hit;
        });
        for (const ObjectKind kind : {ObjectKind::Line, ObjectKind::Area})
            Try(kind, [this](const DrawnObject& object) { return Labels(object); });
        if (selection_.single && found_.size() == 1)
            return std::move(found_);
        Try(ObjectKind::Point, [this](const DrawnObject& object) { return Body(object, false); });
        for (const ObjectKind kind : {ObjectKind::Line, ObjectKind::Area})
            Try(kind, [this](const DrawnObject& object) {
                Hit hit = Body(object, true);
                Extend(hit, [&] { return Body(object, false); });
                return hit;
            });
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
            if (Hit hit = test(object); hit.found) {
                found_.push_back({object.key.object, std::move(hit.parts)});
                object.list = nullptr; // found once is enough
            }
        }
    }
    // Further tests are made only while nothing was hit, or when every part counts.
    template <typename Test>
    void Extend(Hit& hit, Test test) const
    {
        if (!hit.found || detail_ == HitDetail::Parts)
            hit.Add(test());
    }
    Hit Labels(const DrawnObject& object) const
    {
        Hit hit;
        for (const DisplayItem& item : object.list->labels)
            Extend(hit, [&] { return test_.Test(item); });
        return hit;
    }
    // Its symbols, or all the rest. The many symbols that fill an area only tell what it is.
    Hit Body(const DrawnObject& object, bool symbols) const
    {
        const auto& body = object.list->body;
        const auto isSymbol = [](const DisplayItem& item) { return std::holds_alternative<SymbolItem>(item); };
        Hit hit;
        if (symbols && object.key.object.Kind() == ObjectKind::Area &&
            std::count_if(body.begin(), body.end(), isSymbol) > 1)
            return hit;
        for (const DisplayItem& item : body)
            if (isSymbol(item) == symbols)
                Extend(hit, [&] { return test_.Test(item); });
        return hit;
    }
    // Areas without a line of their own, and those in which the place lies.
    void AddSurroundings()
    {
        AreaSelection others = selection_;
        for (const CodeType unseen : {CodeType::Line, CodeType::Vertex})
            others.codeTypes &= ~static_cast<std::uint32_t>(unseen);
        std::vector<OBJHANDLE> known;
        for (const CObjSelectData& one : found_)
            known.push_back(one.object);
        const std::vector<OBJHANDLE> all = SelectObjectsInArea(database_, others, known);
        for (std::size_t i = known.size(); i < all.size(); ++i)
            found_.push_back({all[i], {}});
    }

    const CGDatabase& database_;
    const AreaSelection& selection_;
    const HitDetail detail_;
    const HitTest test_;
    std::vector<DrawnObject> candidates_;
    std::vector<CObjSelectData> found_;
};

} // namespace

std::vector<CObjSelectData> SelectInRect(const MapSource& map, const CGDatabase& database, const TextMeasure& measure,
                                         const AreaSelection& selection, HitDetail detail)
{
    return Selector(map, database, measure, selection, detail).Run();
}

std::vector<PRIMHANDLE> GetPrimsInRect(const JobDrawing& drawing, const Extent& window, const TextMeasure& measure,
                                       std::string_view layer)
{
    const HitTest test(window, measure);
    std::vector<PRIMHANDLE> found;
    for (const PRIMHANDLE handle : drawing.Elements()) {
        SymbolCopies symbols;
        std::vector<DisplayItem> items;
        const auto isHit = [&](const auto& element) {
            if (!layer.empty() && (!element.layer || element.layer->name != layer))
                return false;
            PrimitiveItems(symbols, 1).Add(element, items);
            return !items.empty() && test.Test(items.front()).found; // behind it only arrows follow
        };
        if (std::visit(isHit, *drawing.Find(handle)))
            found.push_back(handle);
    }
    return found;
}

} // namespace qv
