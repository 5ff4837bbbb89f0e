#include "gui/map/selection.h"

#include "core/database/geometry.h"
#include "qvcommon/geometry/arclines.h"

#include <algorithm>

bool PICKFILTERSTC::Accepts(const CGDatabase& database, OBJHANDLE handle) const
{
    const MapObject* object = database.GetLiveObject(handle);
    return object && !object->flags.Has(ObjectFlag::Original) &&
           (static_cast<unsigned>(object->code->type) & codeTypes) != 0 &&
           (codes.empty() || std::find(codes.begin(), codes.end(), object->code) != codes.end()) &&
           database.GetObjectRights(*object).Has(rights);
}

namespace qv {

namespace {

class Selector
{
public:
    Selector(const MapSource& map, const CGDatabase& database, const TextMeasure& measure, const SelectRequest& request)
        : database_(database), request_(request), test_(request.rectangle, measure, request.detail)
    {
        for (DrawnObject& object : map.Query(request.rectangle))
            if (object.key.kind >= DrawKind::Area && request.filter.Accepts(database, object.key.object))
                candidates_.push_back(std::move(object));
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
        if (request_.isClick && found_.size() == 1)
            return std::move(found_);
        Try(ObjectKind::Point, [this](const DrawnObject& object) { return Body(object, false); });
        for (const ObjectKind kind : {ObjectKind::Line, ObjectKind::Area})
            Try(kind, [this](const DrawnObject& object) {
                Hit hit = Body(object, true);
                Extend(hit, [&] { return Body(object, false); });
                return hit;
            });
        if (request_.isClick && !found_.empty())
            return std::move(found_);
        Try(ObjectKind::Area, [this](const DrawnObject& object) { return Inside(object); });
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
        if (!hit.found || request_.detail == HitDetail::Parts)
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
    Hit Inside(const DrawnObject& object) const
    {
        const MapObject& area = *database_.GetLiveObject(object.key.object);
        return {test_.MeetsArea(VerticesToPolyline(database_, area.Parts().visible, ObjectKind::Area, UsualArcStep)),
                {}};
    }

    const CGDatabase& database_;
    const SelectRequest& request_;
    const HitTest test_;
    std::vector<DrawnObject> candidates_;
    std::vector<CObjSelectData> found_;
};

} // namespace

std::vector<CObjSelectData> SelectInRect(const MapSource& map, const CGDatabase& database, const TextMeasure& measure,
                                         const SelectRequest& request)
{
    return Selector(map, database, measure, request).Run();
}

} // namespace qv
