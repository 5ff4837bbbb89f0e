#include "core/exchange/dxf/dxfimport.h"

#include "core/coretext.h"
#include "core/database/place.h"
#include "core/exchange/dxf/dxfsymbols.h"
#include "core/exchange/fileerrors.h"
#include "core/operationhost.h"
#include "core/presentation/symbols.h"
#include "qvcommon/dxf/dxfimportmngr.h"
#include "qvcommon/dxf/dxfinserts.h"
#include "qvcommon/dxf/dxftexts.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/texttable.h"

#include <algorithm>
#include <cmath>

namespace qv {

namespace {

constexpr std::string_view UnknownSymbol = "UNKNOWN";

int HorizontalCode(DxfHorJust justification)
{
    constexpr int codes[] = {1, 2, 3, 4, 2, 5};
    return codes[static_cast<int>(justification)];
}

int VerticalCode(const CQvDxfTextEntity& text)
{
    constexpr int middle = 2, codes[] = {4, 1, middle, 3};
    const bool isMiddle = text.horizontal == DxfHorJust::Middle && text.vertical == DxfVertJust::Baseline;
    return isMiddle ? middle : codes[static_cast<int>(text.vertical)];
}

// Dashes and gaps take turns in patterns of the job: what is missing between two dashes, or two gaps, is put in as
// short as can be, and so is a dot.
std::vector<double> DashesOf(const CQvDxfLineType& type, double scale)
{
    constexpr double shortest = 0.01;
    constexpr std::size_t mostDashes = 254;
    std::vector<double> dashes;
    for (const CQvDxfLineType::Element& element : type.pattern) {
        if (element.IsShape())
            continue;
        const bool isGap = element.dash < 0, wantsGap = dashes.size() % 2 != 0;
        if (isGap != wantsGap)
            dashes.push_back(shortest);
        dashes.push_back(std::max(std::abs(element.dash * scale), shortest));
    }
    if (dashes.size() % 2 != 0)
        dashes.push_back(shortest);
    dashes.resize(std::min(dashes.size(), mostDashes));
    return dashes;
}

// The map has no mirror writing: the text fills the same place and is read from its other end.
CQvDxfTextEntity Readable(CQvDxfTextEntity text)
{
    text.isMirrored = false;
    text.rotation = GMNormalizeAngle(text.rotation + Pi);
    if (text.horizontal == DxfHorJust::Left || text.horizontal == DxfHorJust::Right)
        text.horizontal = text.horizontal == DxfHorJust::Left ? DxfHorJust::Right : DxfHorJust::Left;
    else if (!text.secondPoint.IsNull())
        std::swap(text.position, text.secondPoint);
    return text;
}

// The job keeps short lines only: a longer one goes on in the next.
std::vector<std::string_view> LinesOf(const CQvDxfTextEntity& text)
{
    constexpr std::size_t longest = 63;
    std::vector<std::string_view> lines;
    std::string_view rest = text.text;
    while (!rest.empty()) {
        std::size_t end = std::min(rest.find(text.lineSpacing > 0 ? '|' : '\n'), rest.size());
        const bool isTooLong = end > longest;
        if (isTooLong)
            end = std::min(rest.rfind(' ', longest), longest);
        lines.push_back(rest.substr(0, end));
        const bool hasDivider = end < rest.size() && (!isTooLong || rest[end] == ' ');
        rest.remove_prefix(end + hasDivider);
    }
    return lines;
}

// How many of the lines, or halves of them, stand above the place of the text.
double LinesAbove(DxfVertJust justification, std::size_t lines)
{
    const auto others = static_cast<double>(lines) - 1;
    return justification == DxfVertJust::Bottom ? others : justification == DxfVertJust::Middle ? others / 2 : 0;
}

class CQvVedraDxfImportMngr : public CQvDxfImportMngr
{
public:
    CQvVedraDxfImportMngr(const std::filesystem::path& path, CGDatabase& database, OperationHost& host)
        : CQvDxfImportMngr(path), database_(database), host_(host)
    {
    }

    DxfImportReport report;

protected:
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

    // Fills would hide the map.
    CQvError ImportAreaEntity(const CQvDxfAreaEntity&) override { return {}; }
    CQvError ImportHatchEntity(const CQvDxfHatchEntity&) override { return {}; }

    CQvError ImportTextEntity(const CQvDxfTextEntity& text) override
    {
        if (text.isMirrored)
            return ImportTextEntity(Readable(text));
        report.shortened += text.isShortened;
        CPrimText made;
        if (text.height > 0)
            made.height = text.height;
        made.angle = text.rotation;
        made.horizontalAlignment = HorizontalCode(text.horizontal);
        made.verticalAlignment = VerticalCode(text);
        const double spacing = text.lineSpacing > 0 ? text.lineSpacing : DxfLineSpacing * made.height;
        const std::vector<std::string_view> lines = LinesOf(text);
        double below = -spacing * LinesAbove(text.vertical, lines.size());
        for (const std::string_view line : lines) {
            made.text = line;
            made.position = GMPolar(text.position, text.rotation + Pi / 2, below);
            below += spacing;
            if (!line.empty())
                Add(made, text);
        }
        return {};
    }

    CQvError ImportPolylineEntity(const CQvDxfPolylineEntity& line) override
    {
        constexpr int plain = 1, smooth = 3;
        CPrimPolyline made;
        made.points = line.points;
        made.kind = line.form == CQvDxfPolylineEntity::Form::Curve ? smooth : plain;
        made.width = WidthOf(line, line.width);
        made.pattern = PatternOf(line);
        Add(std::move(made), line);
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
        const def_symbol* symbol = SymbolOf(insert.name);
        const bool isKnown = symbol != nullptr;
        if (!isKnown)
            symbol = OwnSymbol(database_.GetRegister().GetCommonSymbolDef(UnknownSymbol));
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
        AddTextsOf(insert);
        return isKnown ? CQvError() : CQvError(Format(CommonText(6017), insert.name)).SetErrFileAndLine();
    }

private:
    // The map draws no texts of symbols.
    void AddTextsOf(const CQvDxfBlockInsertEntity& insert)
    {
        constexpr std::size_t mostTexts = 1000000; // a damaged drawing could fill all memory
        const CQvDxfBlock* block = Definitions().blocks.Find(insert.name);
        if (!block || (textsInBlocks_ += block->texts.size()) > mostTexts)
            return;
        for (const CQvDxfBlock::Text& text : block->texts)
            static_cast<void>(ImportTextEntity(PlaceDxfText(text, insert)));
    }

    template <typename Element>
    void Add(Element element, const CQvDxfGraphEntity& entity)
    {
        if (!HasPlace(element)) {
            ++report.misplaced;
            return;
        }
        IncludeInExtent(element);
        element.colour = ColourOf(entity);
        element.layer = database_.Drawing().FindOrAddLayer(std::string(DxfLayerStart) + entity.layer);
        database_.Drawing().Add(std::move(element));
        ++report.added;
    }

    void IncludeInExtent(const CPrimPolyline& line)
    {
        for (const CQvPoint3& point : line.points)
            report.extent.Include(point);
    }
    template <typename Placed>
    void IncludeInExtent(const Placed& element)
    {
        report.extent.Include(element.position);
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
        const double scale = std::clamp(std::abs(entity.lineScale), 0.0, largestScale);
        if (scale != 1)
            name += Format("_%i", static_cast<int>(scale * 100));
        name = ToUpper(DxfName(name));
        JobDrawing& drawing = database_.Drawing();
        if (const LINEPATTERNDEFSTC* known = drawing.FindLinePattern(name))
            return known;
        return drawing.AddLinePattern({name, DashesOf(*type, scale)});
    }

    // Elements of the drawing stand on symbols of its own, which do not change with the map scale.
    const def_symbol* OwnSymbol(const def_symbol* symbol)
    {
        if (!symbol)
            return nullptr;
        JobDrawing& drawing = database_.Drawing();
        const def_symbol* own = drawing.FindBlockDef(symbol->name);
        return own ? own : drawing.AddBlockDef(*symbol);
    }

    const def_symbol* SymbolOf(std::string_view name)
    {
        if (const def_symbol* known = GetSymbolDef(database_, name))
            return OwnSymbol(known);
        const CQvDxfBlock* block = Definitions().blocks.Find(name);
        return block ? database_.Drawing().AddBlockDef(SymbolFromBlock(*block)) : nullptr;
    }

    CGDatabase& database_;
    OperationHost& host_;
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
