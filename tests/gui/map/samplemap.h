// Hand-made maps: display lists from a few words.
#pragma once

#include "gui/map/mappainter.h"
#include "gui/map/mapsource.h"

#include <QImage>
#include <QPainter>

#include <algorithm>

namespace qv::test {

inline Extent ExtentOf(const DisplayList& list)
{
    Extent extent;
    const auto add = [&](const auto& item) {
        if constexpr (requires { item.points; })
            for (const CQvPoint3& point : item.points)
                extent.Add(point);
        else if constexpr (requires { item.symbol; }) {
            const double reach = item.symbol->size * std::max(item.scaleX, item.scaleY);
            extent.Add(Extent{item.position.x - reach, item.position.y - reach, item.position.x + reach,
                              item.position.y + reach});
        } else if constexpr (requires { item.text; }) {
            const double reach = item.height * static_cast<double>(item.text.size() + 1);
            extent.Add(Extent{item.position.x - reach, item.position.y - reach, item.position.x + reach,
                              item.position.y + reach});
        } else
            extent.Add(item.position);
    };
    for (const DisplayItem& item : list.body)
        std::visit(add, item);
    for (const DisplayItem& item : list.labels)
        std::visit(add, item);
    return extent;
}

class SampleMap : public MapSource
{
public:
    // An area that hides what lies below it stands in the map twice.
    OBJHANDLE Add(ObjectKind kind, int order, DisplayList list, OBJHANDLE object = {})
    {
        if (!object)
            object = OBJHANDLE(kind, static_cast<std::uint32_t>(objects.size()));
        list.extent = ExtentOf(list);
        const auto shared = std::make_shared<const DisplayList>(std::move(list));
        if (!shared->blanking.empty())
            objects.push_back({{order - 1, DrawKind::Blanking, object}, shared});
        const DrawKind drawKind = kind == ObjectKind::Area   ? DrawKind::Area
                                  : kind == ObjectKind::Line ? DrawKind::Line
                                                             : DrawKind::Point;
        objects.push_back({{order, drawKind, object}, shared});
        std::sort(objects.begin(), objects.end(), [](const auto& a, const auto& b) { return a.key < b.key; });
        return object;
    }

    std::vector<DrawnObject> Query(const Extent& window) const override
    {
        std::vector<DrawnObject> found;
        std::copy_if(objects.begin(), objects.end(), std::back_inserter(found),
                     [&](const DrawnObject& object) { return object.list->extent.Meets(window); });
        return found;
    }
    std::shared_ptr<const DisplayList> GetList(OBJHANDLE object) const override
    {
        const auto found = std::find_if(objects.begin(), objects.end(),
                                        [&](const DrawnObject& one) { return one.key.object == object; });
        return found == objects.end() ? nullptr : found->list;
    }
    std::shared_ptr<const DisplayList> GetDrawing() const override { return drawing; }
    Extent GetWholeExtent() const override
    {
        Extent whole;
        for (const DrawnObject& object : objects)
            whole.Add(object.list->extent);
        return whole;
    }
    void SetOptions(const MapOptions& given) override { options = given; }

    std::vector<DrawnObject> objects;
    std::shared_ptr<const DisplayList> drawing;
    MapOptions options;
};

inline DisplayList List(std::vector<DisplayItem> body, std::vector<DisplayItem> labels = {})
{
    return {std::move(body), {}, {}, std::move(labels), {}};
}

inline MapStyle PlainStyle()
{
    static const auto font = std::make_shared<const MapFont>(QFont(QStringLiteral("Arial")));
    MapStyle style;
    style.font = font;
    return style;
}

inline QImage Draw(const MapPicture& picture, const MapStyle& style, const MapToDevice& toDevice, QSize size,
                   QPoint corner = {})
{
    QImage image(size, QImage::Format_RGB32);
    QPainter painter(&image);
    const MapToDevice moved{
        {toDevice.origin.x - corner.y() / toDevice.scale, toDevice.origin.y + corner.x() / toDevice.scale},
        toDevice.scale};
    PaintMap(painter, moved, QRectF(image.rect()), picture, style);
    return image;
}

} // namespace qv::test
