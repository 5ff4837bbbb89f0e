// Blocks are drawings of their own; of each becomes a symbol made of plain lines, fills and texts.
#include "qvcommon/dxf/dxfdefinitionsreader.h"
#include "qvcommon/dxf/dxfinserts.h"
#include "qvcommon/dxf/dxfreading.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/curves.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <cmath>

namespace qv {

namespace {

// A full circle becomes about 18 chords.
constexpr double arcStep = 20 * Degree;

QvPoints2 SymbolLine(std::span<const CQvPoint3> points)
{
    QvPoints2 placed;
    for (const CQvPoint3& point : GMArcPoly2Poly(points, arcStep))
        placed.push_back(ToSymbol(point));
    return placed;
}

// A block while it is being read. The parts in block are already in symbol coordinates, whereas
// basePoint and inserts keep the axes of the entities until BlockResolver places them.
struct RawBlock
{
    CQvDxfBlock block;
    CQvPoint2 basePoint{0, 0};
    std::vector<CQvDxfBlockInsertEntity> inserts; // of other blocks
    int elements = 0;                             // as the file has them
    bool isLastFaulty = false;

    // Several elements, and nothing to show: whoever inserts the block is told that it is missing.
    bool IsUnreadable() const { return elements > 1 && isLastFaulty && block.IsEmpty() && inserts.empty(); }
};

// Turns one visited entity into parts of the raw block. Colours that hang on a layer are settled
// here, as the layers are not looked up again later.
class ElementMaker
{
public:
    ElementMaker(RawBlock& raw, const DxfDefinitions& definitions) : raw_(raw), definitions_(definitions) {}

    void operator()(const std::monostate&) const {}

    void operator()(const CQvDxfPolylineEntity& line) const
    {
        if (IsFilledCircle(line)) {
            AddFilledCircle(line);
            return;
        }
        // Two points make a straight line in any case, so a curve needs at least three.
        const bool isCurve = line.form == CQvDxfPolylineEntity::Form::Curve && line.points.size() > 2;
        constexpr double curveTolerance = 0.01;
        raw_.block.lines.push_back(
            {ColourOf(line), line.width, line.lineName,
             SymbolLine(isCurve ? GMBSpline2Polyline(line.points, curveTolerance) : line.points)});
    }

    void operator()(const CQvDxfBlockInsertEntity& insert) const
    {
        const Colour colour = ColourOf(insert);
        // An insert without a name refers to no block and is kept as a line of a single point.
        if (insert.name.empty()) {
            raw_.block.lines.push_back({colour, insert.lineWidth, "CONTINUOUS", {ToSymbol(insert.position)}});
            return;
        }
        // The named block may come later in the file, so the insert waits for BlockResolver,
        // already with its colour settled.
        raw_.inserts.emplace_back(insert).colour = colour;
    }

    void operator()(const CQvDxfHatchEntity& hatch) const
    {
        CQvDxfBlock::Solid solid{ColourOf(hatch), {}};
        for (const Vertices& contour : ContoursOf(hatch.outline))
            solid.contours.push_back(SymbolLine(contour));
        raw_.block.solids.push_back(std::move(solid));
    }

    void operator()(const CQvDxfAreaEntity& area) const
    {
        CQvDxfBlock::Solid solid{ColourOf(area), {}};
        for (const CQvDxfAreaEntity::Face& face : area.faces) {
            QvPoints2& contour = solid.contours.emplace_back();
            // Unused corners are skipped and the first is repeated to close the contour: 0, 1, 2,
            // NoCorner gives 0, 1, 2, 0.
            for (const int corner : face)
                if (corner != CQvDxfAreaEntity::NoCorner)
                    contour.push_back(ToSymbol(area.points[static_cast<std::size_t>(corner)]));
            contour.push_back(contour.front());
        }
        raw_.block.solids.push_back(std::move(solid));
    }

    void operator()(const CQvDxfTextEntity& text) const
    {
        // A style that is not defined is replaced by a default one, so the text is still shown.
        const CQvDxfFontStyle* known = definitions_.fontStyles.Find(text.styleName);
        const CQvDxfFontStyle style = known ? *known : CQvDxfFontStyle();
        CQvDxfBlock::Text made;
        made.text = text.text;
        made.isMirrored = text.isMirrored;
        made.fontFile = style.fontFile;
        made.styleName = style.name;
        made.colour = ColourOf(text);
        made.position = ToSymbol(text.position);
        made.height = text.height;
        // Symbol texts hold their rotation less Pi; InnerBlock::AddTo must do the same when it
        // places them anew.
        made.angle = text.rotation - Pi;
        made.horizontal = text.horizontal;
        made.vertical = text.vertical;
        made.isBold = (style.trueTypeFlags & CQvDxfFontStyle::Bold) != 0;
        made.isItalic = (style.trueTypeFlags & CQvDxfFontStyle::Italic) != 0;
        raw_.block.texts.push_back(std::move(made));
    }

private:
    // What has the colour of its layer takes that of the insert only on the layer "0".
    Colour ColourOf(const CQvDxfGraphEntity& entity) const
    {
        // InheritedColour may be the result here, also when the layer is unknown. It stays open
        // until an insert gives its own colour in InnerBlock::Take.
        if (entity.colour != InheritedColour || entity.hasColourOfInsert || entity.layer == "0")
            return entity.colour;
        const CQvDxfLayerTable* layer = definitions_.layers.Find(entity.layer);
        return layer ? layer->colour : entity.colour;
    }

    // Drawn as a circle whose line is as wide as the circle itself.
    static bool IsFilledCircle(const CQvDxfPolylineEntity& line)
    {
        // The five points are two half circles: start, middle, opposite point, middle, end. Points
        // 0 and 2 as well as 1 and 3 are then a diameter apart, and both distances must equal the
        // line width.
        constexpr double sameLength = 1e-9;
        const QvPoints3& points = line.points;
        return points.size() == 5 && points[0].flags.Has(VertexFlag::ArcStart) &&
               points[2].flags.Has(VertexFlag::ArcStart) &&
               std::abs(GMVectLen(points[0], points[2]) - line.width) < sameLength &&
               std::abs(GMVectLen(points[1], points[3]) - line.width) < sameLength;
    }

    void AddFilledCircle(const CQvDxfPolylineEntity& line) const
    {
        const CQvPoint2 centre = Middle(line.points[0], line.points[2]);
        QvPoints2 circle;
        // The line reaches half its width beyond the circle: with a diameter and a width of 2 the
        // filling goes out to 1 + 1 = 2 from the centre, which is the line width.
        for (const CQvPoint3& point : GMCircle2Poly(centre, line.width, arcStep))
            circle.push_back(ToSymbol(point));
        if (circle.empty())
            return;
        circle.push_back(circle.front());
        raw_.block.solids.push_back({ColourOf(line), {std::move(circle)}});
    }

    RawBlock& raw_;
    const DxfDefinitions& definitions_;
};

// --- Blocks in blocks

// Takes the place of an insert: the parts of the inner block as parts of the outer one.
class InnerBlock
{
public:
    InnerBlock(const CQvDxfBlockInsertEntity& insert) : insert_(insert) {}

    // Takes the inner block as a copy, because its parts are changed and moved away while the
    // original is needed for further inserts.
    void AddTo(CQvDxfBlock& outer, CQvDxfBlock inner) const
    {
        for (CQvDxfBlock::Line& line : inner.lines) {
            Take(line.points, line.colour);
            outer.lines.push_back(std::move(line));
        }
        for (CQvDxfBlock::Solid& solid : inner.solids) {
            for (QvPoints2& contour : solid.contours)
                Take(contour, solid.colour);
            outer.solids.push_back(std::move(solid));
        }
        for (CQvDxfBlock::Text& text : inner.texts) {
            // The placed text comes back in the axes of the entities, so position and angle are
            // converted as in ElementMaker.
            const CQvDxfTextEntity placed = PlaceDxfText(text, insert_);
            text.position = ToSymbol(placed.position);
            text.height = placed.height;
            text.angle = placed.rotation - Pi;
            text.isMirrored = placed.isMirrored;
            text.colour = placed.colour;
            outer.texts.push_back(std::move(text));
        }
    }

private:
    CQvPoint2 Place(const CQvPoint2& point) const
    {
        // The points must be measured from the inner block's base point, as MoveToBase leaves
        // them, since the base comes to lie on the insert's position.
        const CQvPoint2 vector = PlaceDxfVector(point, insert_);
        return ToSymbol({insert_.position.x + vector.x, insert_.position.y + vector.y});
    }

    void Take(QvPoints2& points, Colour& colour) const
    {
        for (CQvPoint2& point : points)
            point = Place(point);
        // If the insert's colour is inherited too, the part stays open and takes that of the next
        // insert further out.
        if (colour == InheritedColour)
            colour = insert_.colour;
    }

    // Only a reference, so the insert must outlive this object.
    const CQvDxfBlockInsertEntity& insert_;
};

class BlockResolver
{
public:
    explicit BlockResolver(std::vector<RawBlock>& blocks) : blocks_(blocks)
    {
        // The first block of a name wins. The map points into the vector, which must not grow or
        // be moved from until all is resolved.
        for (RawBlock& raw : blocks)
            byName_.try_emplace(raw.block.name, &raw);
    }

    void Resolve()
    {
        for (RawBlock& raw : blocks_)
            Resolve(raw, 0);
    }

private:
    // Inserts leave their block before they are followed, so that one which holds itself comes to an end.
    void Resolve(RawBlock& raw, int depth)
    {
        constexpr int deepest = 16;
        // Ten blocks that each hold the one before ten times would fill all memory.
        constexpr std::size_t mostParts = 1000000;
        // With A holding line a and an insert of B, and B holding line b and an insert of A,
        // resolving A first gives B the lines b, a and then A the lines a, b, a. A block already
        // resolved has no inserts left and is not expanded twice.
        const std::vector<CQvDxfBlockInsertEntity> inserts = std::exchange(raw.inserts, {});
        for (const CQvDxfBlockInsertEntity& insert : inserts) {
            const auto inner = byName_.find(insert.name);
            // Inserts of unknown blocks, of the block itself, or beyond the limits are dropped, as
            // they have already left raw.inserts.
            if (inner == byName_.end() || inner->second == &raw || depth == deepest || added_ > mostParts)
                continue;
            // The inner block must be complete before its parts are copied. It is never raw
            // itself, so parts does not change while raw.block grows.
            Resolve(*inner->second, depth + 1);
            const CQvDxfBlock& parts = inner->second->block;
            for (const CQvDxfBlockInsertEntity& copy : insert.Copies()) {
                // The 1 makes copies of an empty block count too, so a huge grid of them also
                // comes to an end. A block of three lines and a text counts 5 a copy, which allows
                // 200000 copies if nothing else was added.
                added_ += 1 + parts.lines.size() + parts.solids.size() + parts.texts.size();
                if (added_ > mostParts)
                    return;
                InnerBlock(copy).AddTo(raw.block, parts);
            }
        }
    }

    std::vector<RawBlock>& blocks_;
    std::unordered_map<std::string, RawBlock*, HashNoCase, SameNoCase> byName_;
    // Counts over all blocks together and is not reset between them.
    std::size_t added_ = 0;
};

// --- The section

class BlocksReader
{
public:
    BlocksReader(DxfPairReader& file, DxfDefinitions& definitions) : file_(file), definitions_(definitions) {}

    CQvError Read()
    {
        while (file_.Next()) {
            if (file_.Pair().Is(0, "ENDSEC")) {
                // Waits for the end of the section, because an insert may name a block that is
                // defined after it. The blocks are moved out only afterwards, as the resolver
                // points into them.
                BlockResolver(blocks_).Resolve();
                for (RawBlock& raw : blocks_)
                    definitions_.blocks.Add(std::move(raw.block));
                return {};
            }
            if (file_.Pair().Is(0, "BLOCK") && !ReadBlock())
                return DxfLacksEnd("BLOCK");
        }
        return DxfLacksEnd("BLOCKS");
    }

private:
    // False means that the file ended within the block. On success the current pair is ENDBLK, and
    // what follows it is passed over by Read.
    bool ReadBlock()
    {
        RawBlock raw;
        if (!ReadHead(raw))
            return false;
        const std::string& name = raw.block.name;
        // The elements of these blocks are read past but not added, so the blocks remain empty.
        // ReadHead has put the name in capitals, which the search relies on.
        const bool isSpace = name.find("MODEL_SPACE") != std::string::npos || //
                             name.find("PAPER_SPACE") != std::string::npos;
        // The pair that ended the head names the first element.
        for (std::string element = ToUpper(file_.Pair().value); element != "ENDBLK";
             element = ToUpper(file_.Pair().value)) {
            if (!ReadDxfElementPairs(file_, element, pairs_))
                return false;
            if (!isSpace)
                AddElement(raw, element);
        }
        // Still true, since the file can be read on; the block is just not stored, so no insert
        // will find it.
        if (raw.IsUnreadable())
            return true;
        MoveToBase(raw);
        blocks_.push_back(std::move(raw));
        return true;
    }

    bool ReadHead(RawBlock& raw)
    {
        while (file_.Next()) {
            const DxfPair& pair = file_.Pair();
            if (pair.code == 0)
                return true;
            // Codes 10 and 20 go to y and x, as in the axes of the entities: 10 with 5 and 20 with
            // 7 give x = 7, y = 5. A value that is not set leaves the zero.
            if (pair.code == 2)
                raw.block.name = ToUpper(DxfBlockName(pair.value));
            else if (pair.code == 10 && IsSet(pair.Real()))
                raw.basePoint.y = pair.Real();
            else if (pair.code == 20 && IsSet(pair.Real()))
                raw.basePoint.x = pair.Real();
        }
        return false;
    }

    void AddElement(RawBlock& raw, std::string_view name)
    {
        // Counts kinds that are not read as well, because IsUnreadable asks how many elements the
        // file has.
        ++raw.elements;
        if (!IsReadDxfEntity(name))
            return;
        const Result<CQvDxfEntity> entity = ReadDxfEntity(name, pairs_);
        // Each element that is read overwrites this, so a good one after a faulty one clears it;
        // kinds that are not read leave it as it was.
        raw.isLastFaulty = entity.IsError();
        if (raw.isLastFaulty)
            return; // the others still show what the symbol is
        // An empty entity has no isInvisible, hence the check at compile time; invisible elements
        // add nothing to the symbol.
        std::visit(
            [&](const auto& one) {
                if constexpr (!std::is_same_v<std::decay_t<decltype(one)>, std::monostate>)
                    if (!one.isInvisible)
                        ElementMaker(raw, definitions_)(one);
            },
            entity.value);
    }

    // The base point is what comes to lie on the place of an insert.
    static void MoveToBase(RawBlock& raw)
    {
        // The parts are already in symbol coordinates and need the converted base point, while the
        // inserts below are moved by the unconverted one.
        const CQvPoint2 base = ToSymbol(raw.basePoint);
        const auto move = [&base](CQvPoint2& point) {
            point.x -= base.x;
            point.y -= base.y;
        };
        for (CQvDxfBlock::Line& line : raw.block.lines)
            std::ranges::for_each(line.points, move);
        for (CQvDxfBlock::Solid& solid : raw.block.solids)
            for (QvPoints2& contour : solid.contours)
                std::ranges::for_each(contour, move);
        for (CQvDxfBlock::Text& text : raw.block.texts)
            move(text.position);
        for (CQvDxfBlockInsertEntity& insert : raw.inserts) {
            insert.position.x -= raw.basePoint.x;
            insert.position.y -= raw.basePoint.y;
        }
    }

    DxfPairReader& file_;
    DxfDefinitions& definitions_;
    std::vector<RawBlock> blocks_;
    // The pairs of the current element, on their way from ReadDxfElementPairs to ReadDxfEntity.
    DxfPairs pairs_;
};

} // namespace

// Layers and font styles must be in definitions before the call, as they are looked up while
// reading. Blocks are added only once ENDSEC is reached, so an error leaves definitions.blocks as
// it was.
CQvError ReadDxfBlocks(DxfPairReader& file, DxfDefinitions& definitions)
{
    return BlocksReader(file, definitions).Read();
}

} // namespace qv
