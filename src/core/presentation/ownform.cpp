/*
 * Turns the drawn elements that came with an object into a presentation whose elements carry
 * resolved colours, layers, line patterns and symbols. BuildPrimitivePresentation makes a builder
 * for one object; its Build walks the lists of points, texts, arcs, blocks, polylines and splines,
 * and lets through only the elements of the current scale. Arcs, polylines and splines all end as
 * polylines in AddLine. The result gathers in form_, which Build moves out at the end, so a
 * builder serves one call.
 */
#include "core/presentation/ownform.h"

#include "core/database/place.h"
#include "core/presentation/maptexts.h"
#include "core/presentation/symbols.h"
#include "core/register/alignments.h"
#include "qvcommon/geometry/arcs.h"
#include "qvcommon/text/polish.h"

#include <algorithm>

namespace qv {

namespace {

// Vertical and horizontal alignment by the justification of a drawing: rows from bottom to top, then left to right.
struct Alignment
{
    int vertical = alignments::Bottom;
    int horizontal = alignments::Left;
};

// Justifications 1 to 3 are the top row and 4 to 6 the middle one. Within a row the remainder
// counts from left to right, so 5 gives Middle and (5 - 1) % 3 + 1 = 2; this needs the horizontal
// constants to run 1, 2, 3. Numbers that no case takes, such as 0, 7 or 10, fall to bottom left.
Alignment AlignmentOf(int justification)
{
    if (justification >= 1 && justification <= 6)
        return {justification <= 3 ? alignments::Top : alignments::Middle, (justification - 1) % 3 + 1};
    if (justification == 8 || justification == 11)
        return {alignments::Bottom, alignments::Centre};
    if (justification == 9 || justification == 12)
        return {alignments::Bottom, alignments::Right};
    return {};
}

// Gives an arc as points on it, the first flagged as its start. A circle runs from its top through
// its bottom and back: centre (10, 20) and radius 5 give (10, 25), (10, 15), (10, 25). Empty when
// the angles yield no arc, and AddLine then drops it.
QvPoints3 ArcPoints(const CPrimObjArc& arc)
{
    const CQvPoint2 centre{arc.centre.x, arc.centre.y};
    if (arc.kind == PrimitiveKind::Circle) {
        const CQvPoint3 start(centre.x, centre.y + arc.radius, VertexFlag::ArcStart);
        return {start, {centre.x, centre.y - arc.radius}, {start.x, start.y}};
    }
    const auto points = GMCenRadAng2Arc3Point(centre, arc.radius, arc.startAngle, arc.endAngle);
    if (!points)
        return {};
    QvPoints3 line;
    for (const CQvPoint2& point : *points)
        line.emplace_back(point);
    line.front().flags = VertexFlag::ArcStart;
    return line;
}

class OwnFormBuilder
{
public:
    OwnFormBuilder(const CGDatabase& database, const MapObject& object, Colour objectColour)
        : database_(database), object_(object), colour_(objectColour), scale_(database.GetScaleName())
    {
    }

    std::shared_ptr<const CPrimContainer> Build(const CPrimObjContainer& own)
    {
        ForEach(own.points, [this](const CPrimObjPoint& point) {
            auto& made = Add(form_.points, point);
            made.position = {point.position.x, point.position.y};
            made.style = 1;
        });
        ForEach(own.texts, [this](const CPrimObjText& text) { AddText(text); });
        ForEach(own.arcs, [this](const CPrimObjArc& arc) { AddLine(arc, ArcPoints(arc)); });
        ForEach(own.blocks, [this](const CPrimObjBlock& block) { AddBlock(block); });
        ForEach(own.polylines, [this](const CPrimObjPolyline& line) {
            if (line.kind != PrimitiveKind::Polyline11)
                AddLine(line, PolylinePrimToPoints(line));
        });
        ForEach(own.splines, [this](const CPrimObjSpline& spline) {
            if (spline.kind == PrimitiveKind::Spline)
                AddLine(spline, SplinePrimToPoints(spline));
        });
        // Runs after all lists are filled and before the test for emptiness, so that a form whose
        // elements all lack a place counts as none.
        const auto lacksPlace = [](const auto& element) { return !HasPlace(element); };
        std::erase_if(form_.points, lacksPlace);
        std::erase_if(form_.texts, lacksPlace);
        std::erase_if(form_.polylines, lacksPlace);
        std::erase_if(form_.blocks, lacksPlace);
        if (form_.points.empty() && form_.texts.empty() && form_.polylines.empty() && form_.blocks.empty())
            return nullptr;
        return std::make_shared<const CPrimContainer>(std::move(form_));
    }

private:
    template <typename Primitive, typename Visit>
    void ForEach(const std::vector<Primitive>& primitives, Visit visit) const
    {
        for (const Primitive& primitive : primitives)
            if (primitive.scaleName == scale_)
                visit(primitive);
    }

    // The layer is found by name without regard to case; an empty or unknown name leaves it null.
    // The reference holds only until the next element joins the same list.
    template <typename Element>
    Element& Add(std::vector<Element>& list, const CPrimObjHeader& header) const
    {
        Element& element = list.emplace_back();
        element.colour = header.colour == InheritedColour ? colour_ : header.colour;
        const auto layers = database_.Drawing().Layers();
        const auto layer = std::ranges::find_if(
            layers, [&](const auto& one) { return !header.layer.IsEmpty() && EqualNoCase(one->name, header.layer); });
        element.layer = layer == layers.end() ? nullptr : layer->get();
        return element;
    }

    void AddLine(const CPrimObjHeader& header, QvPoints3 points)
    {
        // Must come before Add, which puts an element in the list at once.
        if (points.empty())
            return;
        CPrimPolyline& line = Add(form_.polylines, header);
        line.points = std::move(points);
        // A negative width stands for that of the object's code.
        line.width = header.width < 0 ? object_.code->width : header.width;
        line.pattern = database_.GetRegister().GetLinePatternDef(header.lineType);
    }

    void AddText(const CPrimObjText& text)
    {
        CPrimText& made = Add(form_.texts, text);
        made.text = text.text.View().substr(0, LongestMapText);
        made.position = {text.x, text.y};
        made.height = text.height;
        made.angle = text.angle;
        const auto [vertical, horizontal] = AlignmentOf(text.justification);
        made.verticalAlignment = vertical;
        made.horizontalAlignment = horizontal;
    }

    void AddBlock(const CPrimObjBlock& block)
    {
        // An unknown symbol gets the common replacement, so that the block still shows; with
        // neither, nothing is added.
        const def_symbol* symbol = GetSymbolDef(database_, block.block);
        if (!symbol)
            symbol = database_.GetRegister().GetCommonSymbolDef(ReplacementSymbol);
        if (!symbol)
            return;
        CPrimBlock& made = Add(form_.blocks, block);
        made.style = 2;
        made.style2 = -1;
        made.position = {block.x, block.y};
        made.block = symbol;
        made.angle = block.angle;
        made.scaleX = block.scaleX;
        made.scaleY = block.scaleY;
    }

    const CGDatabase& database_;
    const MapObject& object_;
    Colour colour_;
    std::string_view scale_;
    CPrimContainer form_;
};

} // namespace

std::shared_ptr<const CPrimContainer> BuildPrimitivePresentation(const CGDatabase& database, const MapObject& object,
                                                                 Colour objectColour)
{
    const std::shared_ptr<const CPrimObjContainer>& own = object.Parts().ownPrimitives;
    return own ? OwnFormBuilder(database, object, objectColour).Build(*own) : nullptr;
}

} // namespace qv
