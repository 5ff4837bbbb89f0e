/*
 * Reads a DXF file into the drawing of a job. The base class parses the file and calls an Import
 * method for each entity; texts, lines and inserts become elements there and all go through Add,
 * which checks the place, finds colour and layer and counts, while fills are only counted.
 * `definitions_` supplies the symbols and line patterns for them. The report gathers counts and
 * extents during LoadDxf, so it is fetched after that, and once, because GetReport moves it out.
 */
#include "core/exchange/dxf/dxfimport.h"

#include "core/coretext.h"
#include "core/database/place.h"
#include "core/exchange/dxf/dxfjobdefinitions.h"
#include "core/exchange/dxf/dxfjobtexts.h"
#include "core/operationhost.h"
#include "qvcommon/dxf/dxfimportmngr.h"
#include "qvcommon/dxf/dxfinserts.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/texttable.h"

#include <algorithm>
#include <cmath>

namespace qv {

namespace {

// The job file keeps so many vertices of a line: contour lines of a whole map go on in the next.
std::vector<QvPoints3> LinesOfJob(std::span<const CQvPoint3> points)
{
    // Neighbouring pieces share a vertex, so that the line has no gap. Of 40000 vertices without
    // arcs the first piece takes 0 to 32766, and the second starts again at 32766 and has 7234.
    constexpr std::size_t mostVertices = 32767;
    std::vector<QvPoints3> lines;
    while (points.size() > mostVertices) {
        // An arc takes three vertices. One that starts at 32765 would be cut at its middle, so the
        // piece ends at 32765 and the next piece gets the whole arc.
        const bool cutsArc = points[mostVertices - 2].flags.Has(VertexFlag::ArcStart);
        const std::size_t last = mostVertices - (cutsArc ? 2 : 1);
        QvPoints3& line = lines.emplace_back(points.begin(), points.begin() + static_cast<std::ptrdiff_t>(last) + 1);
        // No arc can start at the last vertex of a piece. Only the copy loses the mark; the next
        // piece begins with the same vertex and still has it.
        line.back().flags = line.back().flags.Without(VertexFlag::ArcStart);
        points = points.subspan(last);
    }
    lines.emplace_back(points.begin(), points.end());
    return lines;
}

CQvRect ExtentOf(const CPrimPolyline& line)
{
    CQvRect extent;
    for (const CQvPoint3& point : line.points)
        extent.Include(point);
    return extent;
}
// For elements that are not lines only the position counts, not their size. A CPrimPolyline goes
// to the overload above, which is preferred to a template.
template <typename Placed>
CQvRect ExtentOf(const Placed& element)
{
    return {element.position.x, element.position.y, element.position.x, element.position.y};
}

CQvPoint2 MiddleOf(const CQvRect& extent)
{
    return {(extent.minX + extent.maxX) / 2, (extent.minY + extent.maxY) / 2};
}

// Half of the elements lie in a box; no drawing of one job reaches a hundred times as far. With a point that somebody
// left at the origin the drawing would be a dot in the window.
CQvRect ExtentOfMost(const std::vector<CQvRect>& elements)
{
    constexpr std::size_t fewest = 4;
    CQvRect near;
    // With fewer elements `near` stays empty and the loop at the end takes them all.
    if (elements.size() >= fewest) {
        const std::size_t quarter = elements.size() / 4;
        // The value that would stand at `place` if the middles were sorted along one axis. It
        // works on a copy, as nth_element reorders.
        const auto nth = [&elements](double CQvPoint2::*axis, std::size_t place) {
            std::vector<double> values(elements.size());
            std::ranges::transform(elements, values.begin(),
                                   [axis](const CQvRect& one) { return MiddleOf(one).*axis; });
            std::ranges::nth_element(values, values.begin() + static_cast<std::ptrdiff_t>(place));
            return values[place];
        };
        constexpr double smallest = 1000, times = 100;
        // The same number is left off at both ends: of 100 elements the box reaches from place 25
        // to place 74.
        const std::size_t last = elements.size() - 1 - quarter;
        const CQvRect box{nth(&CQvPoint2::x, quarter), nth(&CQvPoint2::y, quarter), nth(&CQvPoint2::x, last),
                          nth(&CQvPoint2::y, last)};
        // The lower bound matters when the middle elements lie close together or on one spot: a
        // box of 200 by 300 is enlarged by 100000, one of 5000 by 3000 by 500000.
        near = box.Enlarged(times * std::max({smallest, box.maxX - box.minX, box.maxY - box.minY}));
    }
    CQvRect extent;
    for (const CQvRect& element : elements)
        if (near.IsEmpty() || near.Contains(MiddleOf(element)))
            extent.Include(element);
    return extent;
}

class CQvVedraDxfImportMngr : public CQvDxfImportMngr
{
public:
    CQvVedraDxfImportMngr(const std::filesystem::path& path, CGDatabase& database, OperationHost& host)
        : CQvDxfImportMngr(path), database_(database), host_(host), definitions_(database)
    {
    }

    DxfImportReport GetReport()
    {
        report_.extent = ExtentOfMost(extents_);
        return std::move(report_);
    }

protected:
    void LeftOut(std::string_view kind) override
    {
        // These are no part of what a drawing shows.
        constexpr std::string_view invisible[] = {"VIEWPORT", "ATTDEF", "SEQEND"};
        constexpr std::size_t mostKinds = 20; // a damaged file may have any number
        const std::string name = ToUpper(kind.substr(0, LongestDxfName));
        // Once 20 names are listed, a new one is counted under "...", while those already listed
        // still get their own count.
        if (std::ranges::find(invisible, name) == std::end(invisible))
            ++report_.leftOut[report_.leftOut.size() < mostKinds || report_.leftOut.contains(name) ? name : "..."];
    }
    void Progress(int percent) override { isStopped_ = !host_.Progress(percent); }
    bool UserBreak() override { return isStopped_; }

    bool BreakDxf(const CQvError& error) override
    {
        ++report_.faulty;
        const CQvError question(error.GetMessage() + CoreText(6057), error.GetExplanation());
        // Once `isQuiet_` is set nobody is asked and the answer is false, but the error has been
        // counted above.
        return !isQuiet_ && host_.AskAbout(question, Choices::YesNo, Answer::No, isQuiet_) == Answer::Yes;
    }

    CQvError ImportAreaEntity(const CQvDxfAreaEntity&) override
    {
        ++report_.fills;
        return {};
    }
    CQvError ImportHatchEntity(const CQvDxfHatchEntity&) override
    {
        ++report_.fills;
        return {};
    }

    CQvError ImportTextEntity(const CQvDxfTextEntity& text) override
    {
        report_.shortened += text.isShortened;
        // One text may become several elements, each with its own place and count.
        for (CPrimText& line : TextsOfJob(text))
            Add(std::move(line), text);
        return {};
    }

    CQvError ImportPolylineEntity(const CQvDxfPolylineEntity& line) override
    {
        CPrimPolyline made;
        if (line.form == CQvDxfPolylineEntity::Form::Curve)
            made.kind = CPrimPolyline::Kind::Smooth;
        made.width = WidthOf(line, line.width);
        made.pattern = PatternOf(line);
        // Colour, width and pattern are the same for all pieces. Add takes its element by value,
        // so `made` can be used again with the next points.
        for (QvPoints3& points : LinesOfJob(line.points)) {
            made.points = std::move(points);
            Add(made, line);
        }
        return {};
    }

    CQvError ImportBlockInsertEntity(const CQvDxfBlockInsertEntity& insert) override
    {
        // An insert without a block name becomes a plain point.
        if (insert.name.empty()) {
            CPrimPoint point;
            point.style = 1;
            point.position = insert.position;
            Add(std::move(point), insert);
            return {};
        }
        const CQvDxfBlock* drawn = Definitions().blocks.Find(insert.name);
        const def_symbol* symbol = definitions_.SymbolOf(insert.name, drawn);
        const bool isKnown = symbol != nullptr;
        // A substitute marks the place of a block that cannot be had as a symbol. The error is
        // returned only at the end, so that the element and the texts are in the drawing by then.
        if (!isKnown)
            symbol = definitions_.UnknownSymbol();
        if (symbol) {
            CPrimBlock block;
            block.style = 2;
            block.style2 = -1;
            block.position = insert.position;
            block.block = symbol;
            block.angle = insert.rotation;
            block.scaleX = insert.xFactor;
            block.scaleY = insert.yFactor;
            Add(std::move(block), insert);
        }
        if (drawn)
            AddTexts(*drawn, insert);
        if (isKnown)
            return {};
        // With a definition at hand, the block was too big for a symbol; without one, the other
        // message is used.
        return CQvError(Format(drawn ? "Blok '%s' jest zbyt duży, aby zapisać go w robocie."_pl : CommonText(6017),
                               insert.name))
            .SetErrFileAndLine();
    }

private:
    // The map draws no texts of symbols.
    void AddTexts(const CQvDxfBlock& block, const CQvDxfBlockInsertEntity& insert)
    {
        constexpr std::size_t mostTexts = 1000000; // a damaged drawing could fill all memory
        // The sum runs over all inserts and is raised before the test. At 999990, a block with 20
        // texts gets none of them, and neither does any later one, as the sum never falls.
        if ((textsInBlocks_ += block.texts.size()) > mostTexts)
            return;
        // The texts take the same way as others, so they count in the report; ImportTextEntity
        // returns no error that could be lost here.
        for (const CQvDxfBlock::Text& text : block.texts)
            static_cast<void>(ImportTextEntity(PlaceDxfText(text, insert)));
    }

    template <typename Element>
    void Add(Element element, const CQvDxfGraphEntity& entity)
    {
        // Tested first, so that a misplaced element leaves neither a layer nor an extent behind.
        if (!HasPlace(element)) {
            ++report_.misplaced;
            return;
        }
        // Has to come before the element is moved into the drawing.
        extents_.push_back(ExtentOf(element));
        element.colour = ColourOf(entity);
        element.layer = database_.Drawing().FindOrAddLayer(std::string(DxfLayerStart) + entity.layer);
        database_.Drawing().Add(std::move(element));
        ++report_.added;
    }

    Colour ColourOf(const CQvDxfGraphEntity& entity) const
    {
        if (entity.colour == Colour{0xFFFFFF})
            return MaskingColour;
        // An inherited colour is looked up in the layer table; a layer that is not listed there
        // gives Colour{0}.
        if (entity.colour != InheritedColour)
            return entity.colour;
        const CQvDxfLayerTable* layer = Definitions().layers.Find(entity.layer);
        return layer ? layer->colour : Colour{0};
    }

    double WidthOf(const CQvDxfGraphEntity& entity, double own) const
    {
        constexpr double widest = 300; // millimetres of paper; more is a mistake
        double width = std::max(entity.lineWidth, own);
        // Neither width is set, so the layer decides, or the default if the layer is unknown. A
        // width of 500 ends as 300, and a negative one from the layer as 0.
        if (width <= 0) {
            const CQvDxfLayerTable* layer = Definitions().layers.Find(entity.layer);
            width = layer ? layer->lineWidth : DefaultLineWidth();
        }
        return std::clamp(width, 0.0, widest);
    }

    const LINEPATTERNDEFSTC* PatternOf(const CQvDxfGraphEntity& entity)
    {
        std::string name = entity.lineName;
        // The name stands for the line type of the layer. No name, or one without a definition,
        // ends in a null pattern.
        if (EqualNoCase(name, "BYLAYER")) {
            const CQvDxfLayerTable* layer = Definitions().layers.Find(entity.layer);
            name = layer ? layer->lineName : std::string();
        }
        const CQvDxfLineType* type = name.empty() ? nullptr : Definitions().lineTypes.Find(name);
        if (!type)
            return nullptr;
        constexpr double largestScale = 1e6;
        // The sign of the scale is dropped: -2 counts as 2.
        return definitions_.PatternOf(*type, std::clamp(std::abs(entity.lineScale), 0.0, largestScale));
    }

    CGDatabase& database_;
    OperationHost& host_;
    DxfJobDefinitions definitions_;
    DxfImportReport report_;
    std::vector<CQvRect> extents_; // of the elements
    std::size_t textsInBlocks_ = 0;
    bool isStopped_ = false;
    bool isQuiet_ = false; // the user wants to see no more errors
};

} // namespace

Result<DxfImportReport> ImportDxf(CGDatabase& database, const std::filesystem::path& path, OperationHost& host)
{
    host.BeginStep("Import pliku DXF");
    CQvVedraDxfImportMngr reader(path, database, host);
    CQvError error = reader.LoadDxf().SetErrFileAndLine();
    // The report is returned along with an error, too, since elements added before it stay in the
    // drawing.
    return {reader.GetReport(), std::move(error)};
}

} // namespace qv
