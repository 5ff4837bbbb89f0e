/*
 * Writes the view, the tables of line types, layers, styles and block records, and then the blocks
 * themselves. Fixed text from dxfframe alternates with records made from the definitions, and
 * DxfOutput gets the pairs strictly in the order of the file. Line types have to come before
 * styles, because writing a shape sets the flag by which the style of the shapes is added.
 */
#include "qvcommon/dxf/dxftables.h"

#include "qvcommon/dxf/dxfframe.h"
#include "qvcommon/dxf/dxfshapes.h"
#include "qvcommon/dxf/dxftexts.h"
#include "qvcommon/dxf/dxfunits.h"
#include "qvcommon/geometry/angles.h"

#include <algorithm>
#include <cmath>

namespace qv {

namespace {

// Handle by which the shapes of line types refer to their style.
constexpr std::string_view shapeStyle = "AD";

// What can be written of a pattern: unknown shapes are left out.
std::vector<CQvDxfLineType::Element> KnownElements(const CQvDxfLineType& lineType)
{
    std::vector<CQvDxfLineType::Element> elements = lineType.pattern;
    // WriteShape takes the number of a shape without asking whether there is one, so unknown ones
    // have to go here.
    std::erase_if(elements, [](const auto& one) { return one.IsShape() && !GetShxShapeNumber(one.shape); });
    return elements;
}

class TableWriter
{
public:
    TableWriter(DxfOutput& out, const DxfDefinitions& definitions) : out_(out), definitions_(definitions) {}

    void Write(const CQvRect& extent)
    {
        WriteView(extent);
        out_.Pairs(dxfframe::TablesStart);
        // CONTINUOUS is left out whatever its letter case.
        for (const CQvDxfLineType& lineType : definitions_.lineTypes)
            if (!EqualNoCase(lineType.name, "CONTINUOUS"))
                WriteLineType(lineType);
        out_.Text(0, "ENDTAB");
        out_.Pairs(dxfframe::LayerTable);
        // Layer 0 has to be there, as everything in the blocks lies on it. The ready record is
        // used only when the definitions have none, so that it does not come twice.
        if (!definitions_.layers.Find("0"))
            out_.Pairs(dxfframe::LayerZero);
        for (const CQvDxfLayerTable& layer : definitions_.layers)
            WriteLayer(layer);
        out_.Text(0, "ENDTAB");
        WriteStyles();
        out_.Pairs(dxfframe::TablesBetween);
        // Each block appears twice, as a record here and with its contents below. Both lists come
        // from the same definitions, so the names agree.
        for (const CQvDxfBlock& block : definitions_.blocks) {
            Begin("BLOCK_RECORD", "1", "AcDbBlockTableRecord", block.name);
            out_.Text(340, "0");
        }
        out_.Pairs(dxfframe::TablesEnd);
        out_.Pairs(dxfframe::BlocksStart);
        for (const CQvDxfBlock& block : definitions_.blocks)
            WriteBlock(block);
        out_.Text(0, "ENDSEC");
    }

private:
    void WriteView(const CQvRect& extent)
    {
        constexpr double widthPerHeight = 1.935010482180293, margin = 1.05;
        const CQvRect shown = extent.IsEmpty() ? CQvRect{0, 0, 1, 1} : extent;
        // x runs upwards, so the extent in y is the width and is turned into the height that it
        // needs. With 50 in x and 193.5 in y that is about 100, and with the margin 105.
        const double height = std::max(shown.maxX - shown.minX, (shown.maxY - shown.minY) / widthPerHeight);
        out_.Pairs(dxfframe::ViewStart);
        out_.Point(12, (shown.minX + shown.maxX) / 2, (shown.minY + shown.maxY) / 2);
        out_.Pairs(dxfframe::ViewMiddle);
        // A drawing of a single point has no height, and a view of 0 would show nothing.
        out_.Real(40, height > 0 ? height * margin : 1);
    }

    // Common start of a record. `table` is the handle of the table that owns it, and the two
    // markers of group 100 must stand before the name.
    void Begin(std::string_view type, std::string_view table, std::string_view subclass, std::string_view name)
    {
        out_.Text(0, type);
        out_.NewHandle();
        out_.Text(330, table);
        out_.Text(100, "AcDbSymbolTableRecord");
        out_.Text(100, subclass);
        out_.Text(2, name);
    }

    // A shape belongs to the dash or gap before it.
    void WriteLineType(const CQvDxfLineType& lineType)
    {
        std::vector<CQvDxfLineType::Element> elements = KnownElements(lineType);
        // A pattern that begins with a shape gets an empty element in front, for the shape to
        // belong to.
        if (!elements.empty() && elements.front().IsShape())
            elements.insert(elements.begin(), CQvDxfLineType::Element());
        // Gaps are negative, so absolute values are added: a dash of 4 and a gap of -2 make a
        // length of 6.
        double length = 0;
        for (const auto& element : elements)
            length += std::abs(element.dash);
        Begin("LTYPE", "5", "AcDbLinetypeTableRecord", lineType.name);
        out_.Integer(70, 0);
        out_.Text(3, lineType.description);
        out_.Integer(72, 65);
        // Shapes are not counted, as they are written as additions to a dash or gap.
        out_.Integer(73, std::ranges::count_if(elements, [](const auto& one) { return !one.IsShape(); }));
        out_.Real(40, length);
        for (std::size_t i = 0; i < elements.size(); ++i)
            if (elements[i].IsShape()) {
                WriteShape(elements[i]);
            } else {
                constexpr int shape = 4;
                out_.Real(49, elements[i].dash);
                // Announces the shape that WriteShape adds in the next round, so the two have to
                // stay next to each other.
                out_.Integer(74, i + 1 < elements.size() && elements[i + 1].IsShape() ? shape : 0);
            }
    }

    void WriteShape(const CQvDxfLineType::Element& element)
    {
        // Remembered for WriteStyles, which runs later.
        usesShapes_ = true;
        out_.Integer(75, *GetShxShapeNumber(element.shape));
        out_.Text(340, shapeStyle);
        out_.Real(46, element.scale);
        out_.Real(50, element.rotation);
        out_.Real(44, element.offsetX);
        out_.Real(45, element.offsetY);
    }

    void WriteLayer(const CQvDxfLayerTable& layer)
    {
        // The bits 1, 2 and 4 together: frozen, frozen in new viewports and locked.
        constexpr int frozenAndLocked = 7;
        Begin("LAYER", "2", "AcDbLayerTableRecord", layer.name);
        out_.Integer(70, layer.isOff ? frozenAndLocked : 0);
        // A layer has nothing to inherit a colour from, so that value is replaced.
        out_.Colour(layer.colour == InheritedColour ? Colour{0} : layer.colour);
        out_.Text(6, layer.lineName);
        out_.Integer(370, GetLineWidth2Dxf(layer.lineWidth));
        out_.Text(390, "8C");
    }

    void WriteStyles()
    {
        out_.Pairs(dxfframe::StyleTable);
        if (!definitions_.fontStyles.Find("STANDARD"))
            out_.Pairs(dxfframe::StyleStandard);
        out_.Pairs(dxfframe::StyleOfLineShapes);
        if (usesShapes_)
            out_.Pairs(dxfframe::StyleOfMapShapes);
        for (const CQvDxfFontStyle& style : definitions_.fontStyles) {
            // Group 1000 gets the name of the font without its ending: "arial.ttf" gives "arial".
            // The name is cut at its first point; one that begins with a point, or has none, stays
            // whole.
            const std::size_t point = style.fontFile.find('.');
            Begin("STYLE", "3", "AcDbTextStyleTableRecord", style.name);
            out_.Pairs("70 0|40 0.0|41 1.0|50 0.0|71 0|42 0.2");
            out_.Text(3, style.fontFile);
            out_.Text(4, "");
            out_.Text(1001, "ACAD");
            out_.Text(1000, std::string_view(style.fontFile).substr(0, point == 0 ? std::string::npos : point));
            out_.Integer(1071, style.trueTypeFlags);
        }
        out_.Text(0, "ENDTAB");
    }

    // --- Blocks

    void BeginElement(std::string_view type, Colour colour)
    {
        // With colour 0 an element takes the colour of the insert that places the block.
        constexpr int byBlock = 0;
        out_.Text(0, type);
        out_.NewHandle();
        out_.Text(100, "AcDbEntity");
        out_.Text(8, "0");
        if (colour == InheritedColour)
            out_.Integer(62, byBlock);
        else
            out_.Colour(colour);
    }

    // The upright of a symbol runs to the right in the drawing; an insert turns it back.
    void Place(int first, const CQvPoint2& point)
    {
        // The second coordinate has a code that is 10 higher. The point 2 up and 3 to the right is
        // written as 2 and -3, a quarter turn clockwise.
        out_.Real(first, point.x);
        out_.Real(first + 10, -point.y);
    }

    void WriteBlock(const CQvDxfBlock& block)
    {
        out_.Text(0, "BLOCK");
        out_.NewHandle();
        out_.Pairs("100 AcDbEntity|8 0|100 AcDbBlockBegin");
        out_.Text(2, block.name);
        out_.Pairs("70 0|10 0.0|20 0.0|30 0.0");
        out_.Text(3, block.name);
        out_.Text(1, "");
        // Fills go first, so that lines and texts lie over them.
        for (const CQvDxfBlock::Solid& solid : block.solids)
            WriteSolid(solid);
        for (const CQvDxfBlock::Line& line : block.lines)
            WriteLine(line);
        for (const CQvDxfBlock::Text& text : block.texts)
            WriteText(text);
        out_.Text(0, "ENDBLK");
        out_.NewHandle();
        out_.Pairs("100 AcDbEntity|8 0|100 AcDbBlockEnd");
    }

    // Contours must repeat their first point at the end. The hatch closes them itself, so that
    // point is neither counted nor written: a triangle of 4 points gives 3.
    void WriteSolid(const CQvDxfBlock::Solid& solid)
    {
        constexpr std::size_t smallest = 4; // a closed triangle
        std::vector<const QvPoints2*> contours;
        for (const QvPoints2& contour : solid.contours)
            if (contour.size() >= smallest)
                contours.push_back(&contour);
        // Has to be known before BeginElement, which would already write the start of a hatch and
        // use up a handle.
        if (contours.empty())
            return;
        BeginElement("HATCH", solid.colour);
        out_.Pairs("100 AcDbHatch|10 0.0|20 0.0|30 0.0|210 0.0|220 0.0|230 1.0|2 SOLID|70 1|71 0");
        out_.Integer(91, static_cast<long long>(contours.size()));
        for (const QvPoints2* contour : contours) {
            out_.Pairs("92 7|72 0|73 1");
            out_.Integer(93, static_cast<long long>(contour->size() - 1));
            for (std::size_t i = 0; i + 1 < contour->size(); ++i)
                Place(10, (*contour)[i]);
            out_.Integer(97, 0);
        }
        out_.Pairs("75 0|76 1|47 1.0|98 0");
    }

    // One point makes a POINT, more make a polyline, and none makes nothing.
    void WriteLine(const CQvDxfBlock::Line& line)
    {
        if (line.points.empty())
            return;
        const bool isPoint = line.points.size() == 1;
        BeginElement(isPoint ? "POINT" : "LWPOLYLINE", line.colour);
        out_.Integer(370, GetLineWidth2Dxf(line.width));
        if (isPoint) {
            out_.Text(100, "AcDbPoint");
            Place(10, line.points[0]);
            out_.Real(30, 0);
            return;
        }
        const bool isClosed = line.points.size() > 2 && line.points.front() == line.points.back();
        // A closed line is marked by its flag instead of a repeated point: 5 points of a square
        // are written as 4 with group 70 at 1. Two equal points stay an open line.
        const std::size_t count = line.points.size() - isClosed;
        out_.Text(100, "AcDbPolyline");
        out_.Integer(90, static_cast<long long>(count));
        out_.Integer(70, isClosed);
        out_.Real(43, 0);
        for (std::size_t i = 0; i < count; ++i)
            Place(10, line.points[i]);
    }

    // Group 11 is written only for a justified text, where it decides the position and group 10
    // does not; ReadTextEntity chooses in the same way.
    void WriteText(const CQvDxfBlock::Text& text)
    {
        const bool isJustified = text.horizontal != DxfHorJust::Left || text.vertical != DxfVertJust::Baseline;
        BeginElement("TEXT", text.colour);
        out_.Text(100, "AcDbText");
        Place(10, text.position);
        out_.Real(30, 0);
        out_.Real(40, text.height);
        out_.Text(1, EncodeDxfText(text.text));
        out_.Real(50, Rad2Deg(text.angle + Pi));
        out_.Text(7, text.styleName);
        out_.Integer(72, static_cast<int>(text.horizontal));
        if (isJustified) {
            Place(11, text.position);
            out_.Real(31, 0);
        }
        // The format wants the marker twice, with the vertical placing behind the second one.
        out_.Text(100, "AcDbText");
        if (isJustified)
            out_.Integer(73, static_cast<int>(text.vertical));
    }

    DxfOutput& out_;
    const DxfDefinitions& definitions_;
    // Set by WriteShape and read by WriteStyles, so it holds only after all line types are
    // written.
    bool usesShapes_ = false;
};

} // namespace

void WriteDxfTables(DxfOutput& out, const DxfDefinitions& definitions, const CQvRect& extent)
{
    TableWriter(out, definitions).Write(extent);
}

} // namespace qv
