// The drawing elements that DXF files carry, as plain values. Points are in the axes of the system (x north, y east),
// directions are azimuths, and arcs are three points like everywhere else.
#pragma once

#include "qvcommon/base/colour.h"
#include "qvcommon/base/qvpoint.h"
#include "qvcommon/dxf/dxfhatchtype.h"

#include <array>
#include <numbers>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace qv {

// What older drawings and job files hold of a name or text; the rest is cut.
inline constexpr std::size_t LongestDxfName = 31;
inline constexpr std::size_t LongestDxfText = 255;

inline std::string DxfName(std::string_view name, std::string_view instead = {})
{
    return std::string((name.empty() ? instead : name).substr(0, LongestDxfName));
}

// Blocks of one drawing often begin with the same long words: a cut name ends in a number of its own.
std::string DxfBlockName(std::string_view name);

// White that shows as white also on white paper.
inline constexpr Colour DxfWhite{0xFFFFFFFE};
inline constexpr double DxfWidthByLayer = -1;

} // namespace qv

// What all elements have in common.
struct CQvDxfGraphEntity
{
    std::string layer = "0";
    qv::Colour colour = qv::InheritedColour; // of the layer
    double lineWidth = qv::DxfWidthByLayer;  // millimetres of paper
    std::string lineName = "BYLAYER";
    double lineScale = 1;
    bool hasColourOfInsert = false; // in a block: not that of its own layer
    bool isModelSpace = true;
    bool isInvisible = false; // written: appears with its layer, which is off while nothing else lies there
};

struct CQvDxfPolylineEntity : CQvDxfGraphEntity
{
    enum class Form
    {
        Plain,
        Spatial, // every point has a height of its own
        Curve    // runs smoothly through its points
    };

    QvPoints3 points;
    Form form = Form::Plain;
    double level = 0; // low ones are drawn first
    double width = 0; // as drawn, of the line itself or of its pen
    bool isPatternContinuous = false;

    bool IsClosed() const;
};

enum class DxfHorJust
{
    Left = 0,
    Centre = 1,
    Right = 2,
    Aligned = 3,
    Middle = 4,
    Fit = 5
};
enum class DxfVertJust
{
    Baseline = 0,
    Bottom = 1,
    Middle = 2,
    Top = 3
};

struct CQvDxfTextEntity : CQvDxfGraphEntity
{
    CQvPoint3 position;
    CQvPoint3 secondPoint; // where an aligned or fitted text ends
    std::string text;
    std::string styleName = "STANDARD";
    double height = 0;
    double rotation = std::numbers::pi / 2;
    DxfHorJust horizontal = DxfHorJust::Left;
    DxfVertJust vertical = DxfVertJust::Baseline;
    double lineSpacing = 0;   // of a text with several lines, which "|" divides; 0: a single line
    bool isMirrored = false;  // drawn in mirror writing
    bool isShortened = false; // the drawing has more of it
};

// A placed block; without a name a single point.
struct CQvDxfBlockInsertEntity : CQvDxfGraphEntity
{
    std::string name;
    CQvPoint3 position; // the height orders drawing
    double xFactor = 1; // along the symbol's own x axis
    double yFactor = 1;
    double heightFactor = 1;
    double rotation = std::numbers::pi / 2;
    // Stands there in rows of columns, each a step from the one before.
    int columns = 1;
    int rows = 1;
    CQvPoint2 columnStep{0, 0};
    CQvPoint2 rowStep{0, 0};

    std::vector<CQvDxfBlockInsertEntity> Copies() const;
};

struct CQvDxfHatchEntity : CQvDxfGraphEntity
{
    QvPoints3 outline; // every outer contour is followed by its holes
    CQvDxfHatchType pattern{"SOLID", {}};
    double patternScale = 1;
    double angle = 0;
    double level = 0;
    CQvPoint2 basePoint{0, 0};

    bool IsSolid() const;
};

// A surface of faces with three or four corners.
struct CQvDxfAreaEntity : CQvDxfGraphEntity
{
    static constexpr int NoCorner = -1;
    using Face = std::array<int, 4>; // indexes of points; the fourth may be missing

    QvPoints3 points;
    std::vector<Face> faces;
    bool hasVisibleEdges = true;
    double level = 0;
};

// Nothing: an element that has no use here.
using CQvDxfEntity = std::variant<std::monostate, CQvDxfPolylineEntity, CQvDxfTextEntity, CQvDxfBlockInsertEntity,
                                  CQvDxfHatchEntity, CQvDxfAreaEntity>;
