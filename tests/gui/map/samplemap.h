// Hand-made maps: display lists from a few words.
#pragma once

#include "gui/map/mappainter.h"
#include "gui/map/mapsource.h"

#include <QDir>
#include <QImage>
#include <QPainter>

#include <algorithm>

namespace qv::test {

inline CQvRect ExtentOf(const DisplayList& list)
{
    CQvRect extent;
    const auto add = [&](const auto& item) {
        if constexpr (requires { item.points; })
            for (const CQvPoint3& point : item.points)
                extent.Include(point);
        else if constexpr (requires { item.symbol; }) {
            const double reach = item.symbol->size * std::max(item.scaleX, item.scaleY);
            extent.Include(CQvRect{item.position.x - reach, item.position.y - reach, item.position.x + reach,
                                   item.position.y + reach});
        } else if constexpr (requires { item.text; }) {
            const double reach = item.height * static_cast<double>(item.text.size() + 1);
            extent.Include(CQvRect{item.position.x - reach, item.position.y - reach, item.position.x + reach,
                                   item.position.y + reach});
        } else
            extent.Include(item.position);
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

    std::vector<DrawnObject> Query(const CQvRect& window) const override
    {
        std::vector<DrawnObject> found;
        std::copy_if(objects.begin(), objects.end(), std::back_inserter(found),
                     [&](const DrawnObject& object) { return object.list->extent.Overlaps(window); });
        return found;
    }
    std::shared_ptr<const DisplayList> GetList(OBJHANDLE object) const override
    {
        const auto found = std::find_if(objects.begin(), objects.end(),
                                        [&](const DrawnObject& one) { return one.key.object == object; });
        return found == objects.end() ? nullptr : found->list;
    }
    DrawnElements QueryDrawing(const CQvRect&) const override { return {}; }
    double GetWidestPen() const override { return widestPen; }
    CQvRect GetWholeExtent() const override
    {
        CQvRect whole;
        for (const DrawnObject& object : objects)
            whole.Include(object.list->extent);
        return whole;
    }
    void SetOptions(const MapOptions& given) override { options = given; }
    void SetTextMeasure(std::shared_ptr<const TextMeasure>) override {}

    std::vector<DrawnObject> objects;
    double widestPen = 0.35;
    MapOptions options;
};

inline DisplayList List(std::vector<DisplayItem> body, std::vector<DisplayItem> labels = {})
{
    return {std::move(body), {}, {}, std::move(labels), {}, {}};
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

// National coordinates are this large.
inline constexpr CQvPoint2 corner{5'650'000, 7'500'000};

inline CQvPoint3 At(double south, double east, VertexFlags flags = {})
{
    return {corner.x - south, corner.y + east, flags};
}

inline StrokeItem Line(QvPoints3 points, Colour colour = {}, std::vector<double> dashes = {}, double width = 0.18)
{
    return {std::move(points), {colour, width, std::move(dashes)}, 0x17};
}

inline TextItem Text(std::string text, double south, double east, double height, double angle = 0)
{
    TextItem item;
    item.text = std::move(text);
    item.position = At(south, east);
    item.height = height;
    item.angle = angle;
    return item;
}

// A block of a town, as offices draw it.
inline SampleMap Town()
{
    static const def_symbol tree{"TREE",
                                 2,
                                 {-1, -1},
                                 {1, 1},
                                 {{InheritedColour, -1, {{-1, 0}, {1, 0}}}, {InheritedColour, -1, {{0, -1}, {0, 1}}}},
                                 {},
                                 {}};
    static const def_symbol lamp{
        "LAMP", 1.5, {-0.75, -0.75}, {0.75, 0.75}, {}, {{InheritedColour, {{{-0.5, -0.5}, {-0.5, 0.5}, {0.7, 0}}}}},
        {}};
    constexpr Colour green = Colour::FromRgb(0, 130, 0), blue = Colour::FromRgb(0, 90, 220),
                     red = Colour::FromRgb(220, 0, 0), brown = Colour::FromRgb(150, 80, 20);
    SampleMap map;
    for (int i = 0; i < 6; ++i) {
        const double east = 10 + i * 22;
        const QvPoints3 parcel{At(10, east), At(10, east + 22), At(60, east + 24), At(60, east + 2), At(10, east)};
        map.Add(ObjectKind::Area, 10,
                List({Line(parcel, green)}, {Text(std::to_string(120 + i) + "/2", 55, east + 8, 2)}));
        const QvPoints3 house{At(20, east + 5), At(20, east + 15), At(32, east + 15), At(32, east + 5),
                              At(20, east + 5)};
        DisplayList building = List({Line(house, {}, {}, 0.35)}, {Text("m2", 28, east + 8, 1.8)});
        building.blanking = {{house, BackgroundColour}};
        map.Add(ObjectKind::Area, 20, building);
        map.Add(ObjectKind::Point, 30, List({SymbolItem{&tree, At(45, east + 12), 0, 1, 1, green, 0.18}}));
    }
    map.Add(ObjectKind::Line, 15, List({Line({At(25, 0), At(24, 150)}, blue, {3, 1})}, {Text("wo100", 24, 146, 1.5)}));
    map.Add(ObjectKind::Line, 15, List({Line({At(66, 0), At(66, 80), At(72, 90), At(90, 92)}, red, {2, 1, 0.3, 1})}));
    map.Add(ObjectKind::Line, 15, List({Line({At(80, 10, VertexFlag::ArcStart), At(70, 40), At(85, 70)}, brown)}));
    for (int i = 0; i < 8; ++i)
        map.Add(ObjectKind::Point, 30, List({SymbolItem{&lamp, At(69, 8.0 + i * 17), i * 0.4, 1, 1, red, 0.18}}));
    map.Add(ObjectKind::Point, 40,
            List({}, {Text("ul. \x8Ar\xF3"
                           "dmiejska",
                           78, 95, 3, 0.2)}));
    return map;
}

// For looking at them.
inline void Keep(const QImage& image, const QString& name)
{
    if (const QString folder = qEnvironmentVariable("QV_PICTURES"); !folder.isEmpty())
        image.save(QDir(folder).filePath(name));
}

} // namespace qv::test
