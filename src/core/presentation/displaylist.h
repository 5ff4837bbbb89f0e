// What the map draws, as plain geometry in map coordinates. One producer makes these items from objects; the
// screen, the printer, hit tests, snapping and drawing exports all read the same ones.
#pragma once

#include "core/database/gdatabase.h"
#include "core/register/symbol.h"
#include "qvcommon/base/colour.h"
#include "qvcommon/base/qvpoint.h"

#include <cstdint>
#include <memory>
#include <string>
#include <variant>
#include <vector>

namespace qv {

// The paper or screen behind the map, for masks.
inline constexpr Colour BackgroundColour{0xFFFFFFFE};

struct ItemPen
{
    Colour colour;
    double width = 0;           // millimetres of paper; negative: pixels; 0: as thin as can be
    std::vector<double> dashes; // metres of ground: dash, gap ...; empty: solid
};

// Points carry their marks: gaps are left out and arcs are drawn as arcs.
struct StrokeItem
{
    QvPoints3 points;
    ItemPen pen;
    std::uint32_t lineStyle = 0; // of the code's line definition, for exports
    bool onPaper = true;         // false: a help for the screen
    CQvPoint2 growsFrom;         // as the text that it belongs to
};

// Every contour of the points, filled by the odd-even rule, without an outline.
struct FillItem
{
    QvPoints3 points;
    Colour colour;
    CQvPoint2 growsFrom; // as the text that it lies under
};

struct SymbolItem
{
    const def_symbol* symbol = nullptr;
    CQvPoint2 position;
    double angle = 0;
    double scaleX = 1;
    double scaleY = 1;
    Colour colour;            // of the parts that have none of their own
    double lineWidth = 0;     // likewise, millimetres of paper
    bool inOneColour = false; // even the parts that have one, except masks
    int order = 0;            // above that of its object, in hundredths of a level
    bool isSign = false;      // stands for its object, as a label does, and is no part of its lines
};

// Small signs with a size on paper, where nothing better stands for a point.
enum class Figure : std::uint8_t
{
    Cross = 1,
    LargeCircle,
    Circle,
    LargeTriangleUp,
    LargeTriangleDown,
    LargeSquare,
    TinyCross, // never on paper
    TriangleUp,
    TriangleDown,
    Square,
    DiagonalCross,
    Mark // a square that stands out, of the same size at any scale
};

struct FigureItem
{
    Figure figure = Figure::TinyCross;
    CQvPoint2 position;
    Colour colour;
    bool onPaper = true;
};

// One line of text.
struct TextItem
{
    enum class Vertical : std::uint8_t
    {
        Top,
        Middle,
        Baseline,
        Bottom
    };
    enum class Horizontal : std::uint8_t
    {
        Left,
        Centre,
        Right
    };

    std::string text;
    CQvPoint2 position;
    double height = 0; // metres
    double angle = 0;  // radians from east towards south, as texts are read
    Vertical vertical = Vertical::Baseline;
    Horizontal horizontal = Horizontal::Left;
    Colour colour;
    int label = -1; // the object's label that it belongs to
    // Names and lengths of edges are as large on paper as the user says, in every scale that he prints: they grow away
    // from this place. Unset: the text has its size on the ground.
    CQvPoint2 growsFrom;
};

using DisplayItem = std::variant<StrokeItem, FillItem, SymbolItem, FigureItem, TextItem>;

// Where the items of a long body lie. A forest has a hundred thousand signs, and a view shows few of them.
struct BodyIndex
{
    static constexpr std::size_t ItemsPerPart = 128;

    std::vector<CQvRect> parts; // that so many items cover, one after the other
    double widestPen = 0;       // millimetres of paper
};

// The items of one object. Masks and texts of labels are drawn after the bodies of all objects. A list keeps alive
// what its items point to, so it may be drawn after the register has changed to another scale, or is gone.
struct DisplayList
{
    std::vector<DisplayItem> body;
    std::vector<FillItem> blanking; // hides what lies below the object; left out while the map is transparent
    std::vector<FillItem> labelMasks;
    std::vector<DisplayItem> labels;        // texts, their bars and leaders
    CQvRect extent;                         // of everything above, and of the object itself
    std::shared_ptr<const void> symbols;    // owns the pictures of all SymbolItems
    std::shared_ptr<const BodyIndex> index; // null: the body is short
};

// At equal order the low ones are drawn first. An area that hides what lies below it stands in the picture twice.
enum class DrawKind : std::uint8_t
{
    OriginalArea,
    OriginalLine,
    OriginalPoint,
    RemovedArea,
    RemovedLine,
    RemovedPoint,
    Blanking, // only the `blanking` of the list; its order is one below that of the area
    Area,
    Line,
    Point
};

// Only its colour tells it from what is there.
constexpr bool IsFormer(DrawKind kind)
{
    return kind <= DrawKind::RemovedPoint;
}

// Low keys are drawn first.
struct DrawKey
{
    std::int32_t order = 0;
    DrawKind kind = DrawKind::OriginalArea;
    OBJHANDLE object;

    friend constexpr auto operator<=>(const DrawKey&, const DrawKey&) = default;
};

struct DrawnObject
{
    DrawKey key;
    std::shared_ptr<const DisplayList> list;
};

// Elements of the job's own drawing, the lowest first. There may be a million of them, so that many lists share an
// owner.
struct DrawnElements
{
    std::vector<const DisplayList*> lists;
    std::vector<std::shared_ptr<const void>> owners;

    auto begin() const { return lists.begin(); }
    auto end() const { return lists.end(); }
    std::size_t size() const { return lists.size(); }
};

} // namespace qv
