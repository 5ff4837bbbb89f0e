#include "core/exchange/dxf/dxfimport.h"

#include "core/coretext.h"
#include "core/database/place.h"
#include "core/exchange/dxf/dxfjobdefinitions.h"
#include "core/exchange/dxf/dxfjobtexts.h"
#include "core/exchange/fileerrors.h"
#include "core/operationhost.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/dxf/dxfimportmngr.h"
#include "qvcommon/dxf/dxfinserts.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/texttable.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <optional>
#include <tuple>

namespace qv {

namespace {

// The job file keeps so many vertices of a line: contour lines of a whole map go on in the next.
std::vector<QvPoints3> LinesOfJob(std::span<const CQvPoint3> points)
{
    constexpr std::size_t mostVertices = 32767;
    std::vector<QvPoints3> lines;
    while (points.size() > mostVertices) {
        const bool cutsArc = points[mostVertices - 2].flags.Has(VertexFlag::ArcStart);
        const std::size_t last = mostVertices - (cutsArc ? 2 : 1);
        QvPoints3& line = lines.emplace_back(points.begin(), points.begin() + static_cast<std::ptrdiff_t>(last) + 1);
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
template <typename Placed>
CQvRect ExtentOf(const Placed& element)
{
    return {element.position.x, element.position.y, element.position.x, element.position.y};
}

// An element waits until all others are known.
struct ReadElement
{
    JobDrawing::Element element;
    std::string layer;
    CQvRect extent;
};

// Half of the elements lie in a box; no drawing of one job reaches a hundred times as far. A point that somebody left
// at the origin would make the whole map a dot in a white window.
class FarOff
{
public:
    explicit FarOff(const std::deque<ReadElement>& elements)
    {
        constexpr std::size_t fewest = 4;
        if (elements.size() < fewest)
            return;
        std::vector<double> x, y;
        for (const ReadElement& one : elements) {
            x.push_back(Middle(one.extent).x);
            y.push_back(Middle(one.extent).y);
        }
        const std::size_t quarter = elements.size() / 4;
        const auto nth = [](std::vector<double>& values, std::size_t place) {
            std::ranges::nth_element(values, values.begin() + static_cast<std::ptrdiff_t>(place));
            return values[place];
        };
        constexpr double smallest = 1000, times = 100;
        CQvRect box{nth(x, quarter), nth(y, quarter), nth(x, x.size() - 1 - quarter), nth(y, y.size() - 1 - quarter)};
        near_ = box.Enlarged(times * std::max({smallest, box.maxX - box.minX, box.maxY - box.minY}));
    }

    bool operator()(const ReadElement& element) const
    {
        return !near_.IsEmpty() && !near_.Contains(Middle(element.extent));
    }

private:
    static CQvPoint2 Middle(const CQvRect& extent)
    {
        return {(extent.minX + extent.maxX) / 2, (extent.minY + extent.maxY) / 2};
    }

    CQvRect near_;
};

// What lies on the layers of the job before an import.
class FormerElements
{
public:
    explicit FormerElements(const JobDrawing& drawing)
    {
        for (const PRIMHANDLE handle : drawing.Elements())
            std::visit([this](const auto& element) { keys_.push_back(KeyOf(element.layer, ExtentOf(element))); },
                       *drawing.Find(handle));
        std::ranges::sort(keys_);
    }

    bool Have(const PrimitiveLayer* layer, const CQvRect& extent) const
    {
        return std::ranges::binary_search(keys_, KeyOf(layer, extent));
    }

private:
    using Key = std::tuple<std::uintptr_t, double, double, double, double>;
    static Key KeyOf(const PrimitiveLayer* layer, const CQvRect& extent)
    {
        return {reinterpret_cast<std::uintptr_t>(layer), extent.minX, extent.minY, extent.maxX, extent.maxY};
    }

    std::vector<Key> keys_;
};

class CQvVedraDxfImportMngr : public CQvDxfImportMngr
{
public:
    CQvVedraDxfImportMngr(const std::filesystem::path& path, CGDatabase& database, OperationHost& host)
        : CQvDxfImportMngr(path), database_(database), host_(host), definitions_(database)
    {
    }

    ~CQvVedraDxfImportMngr() override { FreeAside(std::move(elements_)); }

    // False: the user has stopped it, and the drawing is to be taken back.
    bool PlaceElements()
    {
        const auto goesOn = [this] { return host_.Progress(100); };
        std::optional<FarOff> isFarOff;
        std::optional<FormerElements> former;
        const auto compare = [&] {
            isFarOff.emplace(elements_);
            former.emplace(database_.Drawing());
        };
        if (!RunAside(compare, goesOn))
            return false;
        for (ReadElement& one : elements_) {
            if (!goesOn())
                return false;
            if ((*isFarOff)(one)) {
                if (report.farOff++ == 0)
                    report.firstFarOff = {one.extent.minX, one.extent.minY};
                continue;
            }
            report.extent.Include(one.extent);
            const PrimitiveLayer* layer = database_.Drawing().FindOrAddLayer(one.layer);
            report.repeated += former->Have(layer, one.extent);
            std::visit([layer](CPrimElement& element) { element.layer = layer; }, one.element);
            database_.Drawing().Add(std::move(one.element));
            ++report.added;
        }
        return true;
    }

    DxfImportReport report;

protected:
    void LeftOut(std::string_view kind) override
    {
        // These are no part of what a drawing shows.
        constexpr std::string_view invisible[] = {"VIEWPORT", "ATTDEF", "SEQEND"};
        constexpr std::size_t mostKinds = 20; // a damaged file may have any number
        const std::string name = ToUpper(kind.substr(0, LongestDxfName));
        if (std::ranges::find(invisible, name) == std::end(invisible))
            ++report.leftOut[report.leftOut.size() < mostKinds || report.leftOut.contains(name) ? name : "..."];
    }
    void Progress(int percent) override { isStopped_ = !host_.Progress(percent); }
    bool UserBreak() override { return isStopped_; }

    // Asked for the first faulty element only: the others are like it.
    bool BreakDxf(const CQvError& error) override
    {
        host_.Log(error.GetMessage());
        if (report.faulty++ == 0)
            report.isCutShort =
                host_.Ask(error.GetMessage() + CoreText(6057), Choices::YesNo, Answer::No) == Answer::Yes;
        return report.isCutShort;
    }

    CQvError ImportAreaEntity(const CQvDxfAreaEntity&) override
    {
        ++report.fills;
        return {};
    }
    CQvError ImportHatchEntity(const CQvDxfHatchEntity&) override
    {
        ++report.fills;
        return {};
    }

    CQvError ImportTextEntity(const CQvDxfTextEntity& text) override
    {
        report.shortened += text.isShortened;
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
        for (QvPoints3& points : LinesOfJob(line.points)) {
            made.points = std::move(points);
            Add(made, line);
        }
        return {};
    }

    CQvError ImportBlockInsertEntity(const CQvDxfBlockInsertEntity& insert) override
    {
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
        return CQvError(Format(drawn ? "Blok '%s' jest zbyt duży, aby zapisać go w robocie."_pl : CommonText(6017),
                               insert.name))
            .SetErrFileAndLine();
    }

private:
    // The map draws no texts of symbols.
    void AddTexts(const CQvDxfBlock& block, const CQvDxfBlockInsertEntity& insert)
    {
        constexpr std::size_t mostTexts = 1000000; // a damaged drawing could fill all memory
        if ((textsInBlocks_ += block.texts.size()) > mostTexts)
            return;
        for (const CQvDxfBlock::Text& text : block.texts)
            static_cast<void>(ImportTextEntity(PlaceDxfText(text, insert)));
    }

    template <typename Element>
    void Add(Element element, const CQvDxfGraphEntity& entity)
    {
        if (!HasPlace(element)) {
            ++report.misplaced;
            return;
        }
        const CQvRect extent = ExtentOf(element);
        element.colour = ColourOf(entity);
        elements_.push_back({std::move(element), std::string(DxfLayerStart) + entity.layer, extent});
    }

    Colour ColourOf(const CQvDxfGraphEntity& entity) const
    {
        if (entity.colour == Colour{0xFFFFFF})
            return MaskingColour;
        if (entity.colour != InheritedColour)
            return entity.colour;
        const CQvDxfLayerTable* layer = Definitions().layers.Find(entity.layer);
        return layer ? layer->colour : Colour{0};
    }

    double WidthOf(const CQvDxfGraphEntity& entity, double own) const
    {
        constexpr double widest = 300; // millimetres of paper; more is a mistake
        double width = std::max(entity.lineWidth, own);
        if (width <= 0) {
            const CQvDxfLayerTable* layer = Definitions().layers.Find(entity.layer);
            width = layer ? layer->lineWidth : DefaultLineWidth();
        }
        return std::clamp(width, 0.0, widest);
    }

    const LINEPATTERNDEFSTC* PatternOf(const CQvDxfGraphEntity& entity)
    {
        std::string name = entity.lineName;
        if (EqualNoCase(name, "BYLAYER")) {
            const CQvDxfLayerTable* layer = Definitions().layers.Find(entity.layer);
            name = layer ? layer->lineName : std::string();
        }
        const CQvDxfLineType* type = name.empty() ? nullptr : Definitions().lineTypes.Find(name);
        if (!type)
            return nullptr;
        constexpr double largestScale = 1e6;
        return definitions_.PatternOf(*type, std::clamp(std::abs(entity.lineScale), 0.0, largestScale));
    }

    CGDatabase& database_;
    OperationHost& host_;
    DxfJobDefinitions definitions_;
    std::deque<ReadElement> elements_; // a vector of millions would hold up the window each time it grows
    std::size_t textsInBlocks_ = 0;
    bool isStopped_ = false;
};

} // namespace

Result<DxfImportReport> ImportDxf(CGDatabase& database, const std::filesystem::path& path, OperationHost& host)
{
    host.BeginStep("Import pliku DXF");
    JobDrawing& drawing = database.Drawing();
    const std::size_t layersBefore = drawing.Layers().size();
    CQvVedraDxfImportMngr reader(path, database, host);
    CQvError error;
    {
        CGDatabase::Transaction transaction(database);
        error = reader.LoadDxf();
        if (!error.IsError() && !reader.PlaceElements())
            error = CQvError::Cancelled();
        if (!error.IsError())
            transaction.Commit();
    }
    if (!error.IsError())
        return {reader.report, std::move(error)};
    // Elements that are taken back leave their layers.
    while (drawing.Layers().size() > layersBefore && drawing.RemoveLayer(std::string(drawing.Layers().back()->name))) {
    }
    return error.SetErrFileAndLine();
}

} // namespace qv
