// Draws display items one after the other. Lines of the same pen that follow each other go to the painter together,
// which is what makes a map of a million lines quick.
#pragma once

#include "core/presentation/displaylist.h"
#include "gui/map/edgeset.h"
#include "gui/map/mapstyle.h"

#include <QBrush>
#include <QPainterPath>
#include <QRectF>

#include <span>
#include <vector>

class QPainter;

namespace qv {

// The colour in which something can be told from the background.
Colour AdjustColorToBackground(Colour colour, Colour background);

// What makes a mark stand out on every map: dark around a light colour, white around a dark one.
Colour HaloOf(Colour colour);

class ItemPainter
{
public:
    // Widths of the pen that a sharp corner may stand out from its line.
    static constexpr double CornerReach = 5;
    // Logical pixels; smaller texts are one dot.
    static constexpr double SmallestText = 3;

    ItemPainter(QPainter& painter, const MapToDevice& toDevice, const QRectF& area, const MapStyle& style);
    ~ItemPainter();
    ItemPainter(const ItemPainter&) = delete;
    ItemPainter& operator=(const ItemPainter&) = delete;

    // The object that the next items belong to.
    void Begin(OBJHANDLE object);
    bool IsSelected() const { return isSelected_; }
    void Draw(const DisplayItem& item);
    // A line without arcs and gaps, in device pixels.
    void DrawRun(const ItemPen& pen, std::uint32_t lineStyle, std::span<const QPointF> run);
    bool IsReadable(const TextItem& text) const;
    void Fill(const FillItem& item);
    // Hides what was drawn so far.
    void Mask(const FillItem& item);
    // One pixel in place of something too small to see.
    void Dot(const CQvPoint2& position, Colour colour);

private:
    // Of texts with a size on paper, and what belongs to them.
    double GrowthOf(const auto& item) const { return item.growsFrom.IsNull() ? 1 : style_.textGrowth; }
    void DrawOne(const StrokeItem& item);
    void DrawOne(const FillItem& item) { Fill(item); }
    void DrawOne(const SymbolItem& item);
    void DrawOne(const FigureItem& item);
    void DrawOne(const TextItem& item);

    struct LineLook
    {
        bool isPlain;     // not dashed
        bool sharesEdges; // with neighbouring areas, each drawn once
    };
    LineLook UsePenFor(const ItemPen& pen, std::uint32_t lineStyle);
    void UsePen(Colour colour, double width);
    QRgb Visible(Colour colour) const;
    double PenWidth(double width) const;
    const std::vector<double>& DashPixels(const std::vector<double>& dashes);
    void ClearBelow(std::span<const QPolygonF> runs, double width);
    void AddThinLine(std::span<const CQvPoint3> points, bool sharesEdges);
    void AddThinLine(std::span<const QPointF> run, bool sharesEdges);
    void AddSharedEdges(std::span<const QPointF> run, const std::vector<double>& dashes);
    bool IsOutOfSight(QPointF from, QPointF to) const;
    void AddRun(const QPolygonF& run, const std::vector<double>& dashes);
    void AddPiece(const QPolygonF& piece);
    void AddLine(QPointF from, QPointF to);
    QBrush BrushOf(Colour colour) const;
    void FillPolygons(std::span<const QPolygonF> contours, Colour colour, bool smooth);
    double HalfSizeOf(Figure figure) const;
    void DrawFigure(Figure figure, QPointF position);
    void Flush();
    void StrokeLines();
    void LimitPath();

    QPainter& painter_;
    const MapToDevice& toDevice_;
    const MapStyle& style_;
    const QRectF area_;       // what lies outside cannot be seen
    const double thinWidth_;  // device pixels of the thinnest line
    const double paperScale_; // device pixels in a millimetre of paper
    bool isSelected_ = false;
    bool isArea_ = false;

    // Lines that wait for others of the same pen.
    QRgb colour_ = 0;
    double width_ = -1;
    QRectF lineArea_; // they end here, out of sight
    QPainterPath lines_;
    EdgeSet edges_;
    std::vector<double> edgeDashes_; // of the edges in the set
    // The pattern that was used last: metres of ground, and pixels for a pen of this width.
    std::vector<double> dashes_, dashPixels_;
    double dashedWidth_ = -1;
    bool isDotted_ = false; // as lines of selected objects are
};

} // namespace qv
