// The display lists of a generated county: 200,000 parcels in rows, each with its number, a house, a pipe, a tree and
// a lamp.
#pragma once

#include "gui/map/mapsource.h"

#include <algorithm>

// Keeps everything in memory, in one cell for each parcel, where the index is row * Columns +
// column. The constructor fills the cells and queries only read them. Five objects for each of the
// 200,000 parcels make a Count of 1,000,000.
class CountyMap : public qv::MapSource
{
public:
    // Rows go along x in steps of Depth, columns along y in steps of Width.
    static constexpr int Rows = 400, Columns = 500;
    static constexpr double Depth = 60, Width = 30;
    static constexpr CQvPoint2 Corner{5'650'000, 7'500'000};

    CountyMap()
    {
        // All cells must exist first, since Add writes to them by index.
        cells_.resize(Rows * Columns);
        for (int row = 0; row < Rows; ++row)
            for (int column = 0; column < Columns; ++column)
                AddParcel(row, column);
    }

    // Picks the cells that the window may touch, with one more on each side, then tests each
    // object by its own extent. A window at 130 from the corner along x lies in row 2 and looks
    // through rows 1 to 3: (130 - 60) / 60 is cut to 1 and (130 + 60) / 60 to 3.
    std::vector<qv::DrawnObject> Query(const CQvRect& window) const override
    {
        // Nothing reaches further than into the neighbouring parcel.
        const auto place = [](double distance, double size, int count) {
            // The clamp keeps the index inside the grid. A window wholly outside ends up at the
            // cells of the edge, whose objects then fail the test of overlap.
            return std::clamp(static_cast<int>(std::floor(distance / size)), 0, count - 1);
        };
        const int lastRow = place(window.maxX - Corner.x + Depth, Depth, Rows);
        const int lastColumn = place(window.maxY - Corner.y + Width, Width, Columns);
        std::vector<qv::DrawnObject> found;
        for (int row = place(window.minX - Corner.x - Depth, Depth, Rows); row <= lastRow; ++row)
            for (int column = place(window.minY - Corner.y - Width, Width, Columns); column <= lastColumn; ++column)
                for (const qv::DrawnObject& object : cells_[row * Columns + column])
                    if (object.list->extent.Overlaps(window))
                        found.push_back(object);
        // The cells give their objects parcel by parcel. Sorting by key puts them into one order
        // over all the parcels, so neighbours are not drawn one whole parcel after another.
        std::sort(found.begin(), found.end(), [](const auto& a, const auto& b) { return a.key < b.key; });
        return found;
    }
    std::shared_ptr<const qv::DisplayList> GetList(OBJHANDLE) const override { return nullptr; }
    qv::DrawnElements QueryDrawing(const CQvRect&) const override { return {}; }
    // The pen of the house, the widest of those used in AddParcel. A wider one there has to be
    // entered here too.
    double GetWidestPen() const override { return 0.35; }
    CQvRect GetWholeExtent() const override
    {
        return {Corner.x, Corner.y, Corner.x + Rows * Depth, Corner.y + Columns * Width};
    }
    void SetOptions(const qv::MapOptions&) override {}
    void SetTextMeasure(std::shared_ptr<const qv::TextMeasure>) override {}

    std::size_t Count() const { return count_; }

private:
    // Finishes a list and stores it in its cell. The extent comes from the body alone, without the
    // labels, and reach widens it on all sides, because a symbol gives just its position and not
    // its size. The body may hold only strokes and symbols: std::get throws for another kind.
    void Add(int cell, ObjectKind kind, qv::DrawKind drawKind, int order, qv::DisplayList list, double reach = 0)
    {
        for (const qv::DisplayItem& item : list.body)
            if (const auto* stroke = std::get_if<qv::StrokeItem>(&item))
                for (const CQvPoint3& point : stroke->points)
                    list.extent.Include(point);
            else
                list.extent.Include(std::get<qv::SymbolItem>(item).position);
        list.extent = {list.extent.minX - reach, list.extent.minY - reach, list.extent.maxX + reach,
                       list.extent.maxY + reach};
        // The running count gives each object a number of its own within the map.
        const OBJHANDLE object(kind, count_++);
        const auto shared = std::make_shared<const qv::DisplayList>(std::move(list));
        // An object with a blanking gets a second entry, one step lower in order, with the same
        // handle and the same list. For the house that is 19, between the pipe at 15 and its own
        // walls at 20.
        if (!shared->blanking.empty())
            cells_[cell].push_back({{order - 1, qv::DrawKind::Blanking, object}, shared});
        cells_[cell].push_back({{order, drawKind, object}, shared});
    }

    void AddParcel(int row, int column)
    {
        constexpr qv::Colour green = qv::Colour::FromRgb(0, 130, 0), blue = qv::Colour::FromRgb(0, 90, 220),
                             red = qv::Colour::FromRgb(220, 0, 0);
        const int cell = row * Columns + column;
        const double x = Corner.x + row * Depth, y = Corner.y + column * Width;
        // A closed ring of five points, given by distances from the corner of the parcel.
        const auto box = [&](double x1, double y1, double x2, double y2) {
            return QvPoints3{{x + x1, y + y1}, {x + x2, y + y1}, {x + x2, y + y2}, {x + x1, y + y2}, {x + x1, y + y1}};
        };
        qv::DisplayList parcel;
        parcel.body = {qv::StrokeItem{box(0, 0, Depth, Width), {green, 0.18, {}}, 0x17}};
        qv::TextItem number;
        // The cell in row 2 and column 203 is 2 * 500 + 203 = 1203, so its parcel reads 1203/2.
        number.text = std::to_string(cell) + "/2";
        number.position = {x + 40, y + 8};
        number.height = 2;
        parcel.labels = {number};
        Add(cell, ObjectKind::Area, qv::DrawKind::Area, 10, std::move(parcel));

        qv::DisplayList house;
        const QvPoints3 walls = box(10, 6, 24, 18);
        house.body = {qv::StrokeItem{walls, {{}, 0.35, {}}, 0x17}};
        house.blanking = {{walls, qv::BackgroundColour}};
        Add(cell, ObjectKind::Area, qv::DrawKind::Area, 20, std::move(house));

        qv::DisplayList pipe;
        // The pipe ends at (12, 12), inside the house that begins at (10, 6), so the blanking of
        // the house has something to cover.
        pipe.body = {qv::StrokeItem{{{x + 4, y}, {x + 4, y + 12}, {x + 12, y + 12}}, {blue, 0.25, {3, 1}}, 0}};
        Add(cell, ObjectKind::Line, qv::DrawKind::Line, 15, std::move(pipe));
        // The signs point to the symbols held by this map, so display lists handed out by Query
        // must not be used after the map is gone.
        for (const auto& [symbol, dx, colour] : {std::tuple(&tree_, 45.0, green), std::tuple(&lamp_, 2.0, red)}) {
            qv::DisplayList sign;
            sign.body = {qv::SymbolItem{symbol, {x + dx, y + 20}, 0, 1, 1, colour, 0.18}};
            Add(cell, ObjectKind::Point, qv::DrawKind::Point, 30, std::move(sign), 2);
        }
    }

    const def_symbol tree_{"TREE",
                           2,
                           {-1, -1},
                           {1, 1},
                           {{qv::InheritedColour, -1, {{-1, 0}, {1, 0}}}, {qv::InheritedColour, -1, {{0, -1}, {0, 1}}}},
                           {},
                           {}};
    const def_symbol lamp_{
        "LAMP", 1.5, {-0.75, -0.75}, {0.75, 0.75}, {}, {{qv::InheritedColour, {{{-0.5, -0.5}, {-0.5, 0.5}, {0.7, 0}}}}},
        {}};
    std::vector<std::vector<qv::DrawnObject>> cells_;
    std::uint32_t count_ = 0;
};
