/*
 * Turns one object and its presentation into a display list. Points get their symbols or a cross,
 * while lines and areas get their shape, the lines and symbols of their code, and their own form.
 * Draw then adds the labels and finishes with the extent and the index, which need the items in
 * place; DrawOutlines stops after the shape. A change colour, where there is one, takes precedence
 * over the colours of lines and labels. ExtentOfElements makes items from elements of a drawing in
 * a similar way, but keeps only their extent.
 */
#include "core/presentation/objectdrawing.h"

#include "core/database/geometry.h"
#include "core/presentation/edgelengths.h"
#include "core/presentation/itemextent.h"
#include "core/presentation/labellayout.h"
#include "core/presentation/linestyles.h"
#include "core/presentation/primitiveitems.h"
#include "core/presentation/symbolrows.h"
#include "core/register/presentation.h"
#include "qvcommon/geometry/inpoly.h"

#include <algorithm>

namespace qv {

namespace {

constexpr std::string_view nameLabel = "0.0";
constexpr double edgeLengthHeight = 1.8; // millimetres

// Serves one call only: the finished list is moved out, and most members are references to the
// arguments, which must outlive the drawer.
class ObjectDrawer
{
public:
    ObjectDrawer(const CGDatabase& database, const MapObject& object, const ObjectPresentation& presentation,
                 const MapOptions& options, const TextMeasure& measure, const std::shared_ptr<SymbolCopies>& symbols)
        : database_(database), object_(object), presentation_(presentation), options_(options), measure_(measure),
          symbols_(symbols), only_(GetChangeColor(object, options)), colour_(only_.value_or(presentation.colour)),
          groundPerMillimetre_(GroundPerMillimetre(database.GetJob().mapScale))
    {
    }

    DisplayList Draw()
    {
        if (object_.Kind() == ObjectKind::Point)
            DrawPoint();
        else
            DrawShape();
        DrawLabels();
        // For a shape the extent already holds its points; this adds what reaches beyond them,
        // such as labels. It has to come after DrawLabels.
        list_.extent.Include(ExtentOfList(list_, measure_));
        const auto isSymbol = [](const DisplayItem& item) { return std::holds_alternative<SymbolItem>(item); };
        if (std::ranges::any_of(list_.body, isSymbol))
            list_.symbols = symbols_;
        // A county has a million of these lists.
        list_.index = MakeBodyIndex(list_.body, measure_);
        list_.body.shrink_to_fit();
        list_.labels.shrink_to_fit();
        return std::move(list_);
    }

    // The extent covers the points of the shape only, and neither labels nor an index are made.
    DisplayList DrawOutlines()
    {
        DrawShape();
        return std::move(list_);
    }

private:
    void DrawPoint()
    {
        AddOwnForm();
        if (presentation_.onlyOwnForm)
            return;
        // A symbol that is not drawn still gets its cross from AddSymbol. The cross below is for
        // points whose presentation has no symbols at all.
        for (const OBJSYMBSTC& symbol : presentation_.symbols)
            AddSymbol(symbol);
        if (presentation_.symbols.empty() && !object_.position.IsNull())
            list_.body.emplace_back(FigureItem{Figure::TinyCross, object_.position, colour_, false});
    }

    void DrawShape()
    {
        const ObjectShape shape = DrawnShape(database_, object_);
        const bool isArea = object_.Kind() == ObjectKind::Area;
        list_.extent = ExtentOfPoints(shape.points);
        // Such an area is nothing but a fill in the background colour: lines, symbols and its own
        // form are left out. Draw still adds its labels.
        if (isArea && object_.code->flags.Has(CodeFlag::Blanking)) {
            list_.body.emplace_back(FillItem{shape.points, BackgroundColour});
            return;
        }
        // Kept apart from the body, unlike the fill above, and the rest of the area is still
        // drawn. Originals add no such mask.
        if (isArea && presentation_.blanksInterior && !object_.flags.Has(ObjectFlag::Original))
            list_.blanking.push_back({shape.points, BackgroundColour});
        if (!presentation_.onlyOwnForm)
            DrawByCode(shape);
        AddOwnForm();
    }

    // Appends to the body in a fixed order: crosses at vertices, dots for invisible edges, lines,
    // rows of symbols, then single symbols and fills. The own form follows from DrawShape.
    void DrawByCode(const ObjectShape& shape)
    {
        const CODESTC& code = *object_.code;
        const Colour codeColour = only_.value_or(code.settings.colour);
        if (options_.pointCoordinates)
            for (const VERTSTC& vertex : object_.DrawnVertices())
                if (const MapObject* point = database_.GetVertexPoint(vertex); point && point->IsVertexPoint())
                    list_.body.emplace_back(FigureItem{Figure::TinyCross, point->position, codeColour, false});
        // Only for codes without lines of their own. The stroke has width 0 and equal dashes and
        // gaps of 0.01.
        if (options_.invisibleEdges && code.presentation.lines.empty()) {
            constexpr double dot = 0.01;
            list_.body.emplace_back(
                StrokeItem{VertexPoints(database_, object_.Parts().visible), {codeColour, 0, {dot, dot}}, 0, false});
        }
        // The points are moved out of the temporary geometry. A line without a pattern gets an
        // empty list of dashes.
        for (ObjectLine& line : GetObjectGeometry(database_, object_, shape, colour_))
            list_.body.emplace_back(StrokeItem{
                std::move(line.points),
                {only_.value_or(line.colour), line.width, line.pattern ? line.pattern->dashes : std::vector<double>()},
                line.style});
        // Rows come first, one item for each place along the shape. The second loop passes over
        // the same symbols, and there AddSymbol turns rows away, so they do not appear again as
        // single signs.
        for (const OBJSYMBSTC& symbol : presentation_.symbols)
            for (const SymbolInsert& insert : PlaceSymbolRow(database_, object_, shape, symbol))
                AddSymbol(symbol, insert, false);
        for (const OBJSYMBSTC& symbol : presentation_.symbols) {
            // Compares the whole set: a placement that combines Fill with something else goes to
            // AddSymbol.
            if (symbol.primitive->placement == SymbolPlacements(SymbolPlacement::Fill))
                list_.body.emplace_back(
                    FillItem{VertexPoints(database_, object_.Parts().visible), presentation_.colour});
            else
                AddSymbol(symbol);
        }
    }

    void AddSymbol(const OBJSYMBSTC& symbol, const SymbolInsert& insert, bool isSign)
    {
        list_.body.emplace_back(SymbolItem{symbols_->Keep(symbol.symbol), insert.position, insert.angle, insert.scaleX,
                                           insert.scaleY, colour_, object_.code->width, only_.has_value(),
                                           symbol.primitive->parameter, isSign});
    }

    // A hidden one leaves a small cross on the screen, by which it can be found again.
    void AddSymbol(const OBJSYMBSTC& symbol)
    {
        // Rows are placed by DrawByCode. A symbol without a position or without a drawing leaves
        // nothing, not even the cross.
        const bool isRow = symbol.primitive->placement.HasAny(SymbolPlacement::AlongLine | SymbolPlacement::Band);
        if (symbol.position.IsNull() || !symbol.symbol || isRow)
            return;
        if (symbol.drawn)
            AddSymbol(symbol, {symbol.position, symbol.angle, symbol.scaleX, symbol.scaleY}, true);
        else
            list_.body.emplace_back(FigureItem{Figure::TinyCross, symbol.position, colour_, false});
    }

    void AddOwnForm()
    {
        if (!presentation_.ownForm)
            return;
        const PrimitiveItems items(*symbols_, groundPerMillimetre_, only_);
        const auto add = [&](const auto& elements) {
            for (const auto& element : elements)
                items.Add(element, list_.body);
        };
        add(presentation_.ownForm->polylines);
        add(presentation_.ownForm->blocks);
        add(presentation_.ownForm->points);
        add(presentation_.ownForm->texts);
    }

    // --- Labels

    void DrawLabels()
    {
        // Point names come in two ways. If the register has no name descriptions, AddName writes
        // the name in place of all labels of a point; otherwise AddLabel picks the name labels
        // among the existing ones.
        const bool isPoint = object_.Kind() == ObjectKind::Point;
        const bool hasNameLabels = database_.GetRegister().HasNameDescriptions();
        const bool isVisible = object_.code->settings.descriptionsVisible || options_.hiddenLabels;
        if (isVisible && isPoint && options_.pointNames && !hasNameLabels)
            AddName();
        else if (isVisible)
            for (std::size_t i = 0; i < presentation_.labels.size(); ++i)
                AddLabel(i, options_.pointNames && hasNameLabels);
        // Neither the cross nor the edge lengths depend on `isVisible`, so they appear even where
        // the descriptions of the code are switched off. The cross must come after the labels,
        // because it looks at their masks.
        if (object_.Kind() == ObjectKind::Area)
            AddLabelCross();
        // The height is given on paper and turned into ground units: at 1:1000, where a millimetre
        // stands for 1 m, the texts are 1.8 m high.
        if (object_.Kind() == ObjectKind::Area && object_.flags.Has(ObjectFlag::EdgeLengths))
            for (TextItem& text : EdgeLengthTexts(VertexPoints(database_, object_.Parts().visible),
                                                  edgeLengthHeight * groundPerMillimetre_)) {
                text.colour = colour_;
                list_.labels.emplace_back(std::move(text));
            }
    }

    // Marks the label point of an area, unless a label stands there.
    void AddLabelCross()
    {
        const CQvPoint2 place = GetLabelPoint(database_, object_).position;
        // A place on the border of a mask counts as covered. Labels whose layout has no box leave
        // no mask and so do not suppress the cross.
        const auto isHidden = [&](const FillItem& mask) { return GMInPoly(mask.points, place) != GMPosition::Outside; };
        if (!place.IsNull() && std::ranges::none_of(list_.labelMasks, isHidden))
            list_.labels.emplace_back(FigureItem{Figure::DiagonalCross, place, colour_, false});
    }

    void AddLabel(std::size_t index, bool showsNames)
    {
        // A copy, since the height may be changed below for this drawing only.
        OBJDESCSTC label = presentation_.labels[index];
        const bool isName = label.definition->attribute == nameLabel;
        // For points the two kinds of label exclude each other: with `showsNames` only name labels
        // pass, without it only the others. Lines and areas show both.
        if (!label.shown || (object_.Kind() == ObjectKind::Point && isName != showsNames))
            return;
        // Stays unset for ordinary labels. Name labels take their height from the options instead
        // and grow from their own position.
        CQvPoint2 growsFrom;
        if (isName && showsNames) {
            label.height = options_.pointNameHeight * groundPerMillimetre_;
            growsFrom = label.position;
        }
        const Colour own = label.definition->colour;
        // A change colour wins, then the colour of the definition; InheritedColour falls back to
        // the colour of the object.
        const Colour colour = only_.value_or(own == InheritedColour ? colour_ : own);
        LabelLayout layout = LayOutLabel(label, measure_);
        for (TextItem& text : layout.texts) {
            text.colour = colour;
            // The index in `presentation_.labels`, which leads from a text back to its label. It
            // must therefore count labels that were skipped, too.
            text.label = static_cast<int>(index);
            text.growsFrom = growsFrom;
            list_.labels.emplace_back(std::move(text));
        }
        for (QvPoints3& bar : layout.bars)
            list_.labels.emplace_back(StrokeItem{std::move(bar), {colour, 0, {}}, 0, true, growsFrom});
        // The mask takes the same `growsFrom` as the texts and bars, so that all parts of a label
        // share one fixed point.
        if (!layout.box.empty())
            list_.labelMasks.push_back({std::move(layout.box), BackgroundColour, growsFrom});
    }

    void AddName()
    {
        if (presentation_.name.empty() || object_.position.IsNull())
            return;
        const double height = options_.pointNameHeight * groundPerMillimetre_;
        TextItem text;
        text.text = presentation_.name;
        // Half a text height away from the point in x and y: with a height of 1.8 m the name
        // starts 0.9 m off in both. `growsFrom` is the point itself, not this shifted place.
        text.position = {object_.position.x + height / 2, object_.position.y + height / 2};
        text.height = height;
        text.colour = colour_;
        text.growsFrom = object_.position;
        list_.labels.emplace_back(std::move(text));
    }

    const CGDatabase& database_;
    const MapObject& object_;
    const ObjectPresentation& presentation_;
    const MapOptions& options_;
    const TextMeasure& measure_;
    const std::shared_ptr<SymbolCopies>& symbols_;
    // Must stay declared before `colour_`, whose initial value is read from it; members are
    // initialised in the order of declaration.
    std::optional<Colour> only_;
    Colour colour_;
    double groundPerMillimetre_;
    DisplayList list_;
};

} // namespace

DisplayList DrawObject(const CGDatabase& database, const MapObject& object, const ObjectPresentation& presentation,
                       const MapOptions& options, const TextMeasure& measure,
                       const std::shared_ptr<SymbolCopies>& symbols)
{
    return ObjectDrawer(database, object, presentation, options, measure, symbols).Draw();
}

DisplayList DrawOutlines(const CGDatabase& database, const MapObject& object, const ObjectPresentation& presentation,
                         const MapOptions& options, const TextMeasure& measure,
                         const std::shared_ptr<SymbolCopies>& symbols)
{
    return ObjectDrawer(database, object, presentation, options, measure, symbols).DrawOutlines();
}

CQvRect ExtentOfElements(const CGDatabase& database, std::span<const JobDrawing::Element> elements,
                         const TextMeasure& measure)
{
    // The items are only measured here and never handed out, so local copies of the symbols are
    // enough. Declared first, they are destroyed after the drawer and the items. Without elements
    // the extent stays as it was constructed.
    SymbolCopies symbols;
    const PrimitiveItems drawer(symbols, GroundPerMillimetre(database.GetJob().mapScale));
    std::vector<DisplayItem> items;
    for (const JobDrawing::Element& element : elements)
        std::visit([&](const auto& one) { drawer.Add(one, items); }, element);
    CQvRect extent;
    for (const DisplayItem& item : items)
        extent.Include(ExtentOfItem(item, measure));
    return extent;
}

} // namespace qv
