/*
 * Writes map objects and sheet frames to a DXF file through a writer that pulls its data from
 * here. GetNextEntity hands out one entity at a time from the queue `waiting_`; when that is
 * empty, the next portion of objects, and after them of the job's drawing, is turned into display
 * items, which the converter makes into entities. Layers, symbols, line types and fonts are
 * described by name in the Fill methods. The database, the list of objects, the text measure and
 * the host are held by reference and must outlive the export.
 */
#include "core/exchange/dxf/dxfexport.h"

#include "core/exchange/dxf/dxfitems.h"
#include "core/exchange/dxf/dxfsymbols.h"
#include "core/exchange/fileerrors.h"
#include "core/operationhost.h"
#include "core/presentation/objectdrawing.h"
#include "core/presentation/primitiveitems.h"
#include "core/presentation/symbols.h"
#include "core/register/presentation.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/dxf/dxfexportmngr.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <deque>

namespace qv {

namespace {

constexpr std::string_view sheetFrameLayer = "Ramka sekcyjna";
// Take appends this ending, CodeOfLayer strips it to find the code, and GetLayerName puts it back
// after a change of name, so all three rely on the same text.
constexpr std::string_view labelEnding = "_O";

// Drawing orders of the map, in hundredths: labels lie above all objects, frames above all labels.
constexpr double labelMaskLevel = 10.79, LabelLevel = 10.8, FrameLevel = 100;
// Keeps a mask just under its own object: with a drawing order of 250 the object lies at 2.50 and
// its mask at 2.49, so the mask covers what is lower but not the object's own lines.
constexpr double belowObject = 0.01;
constexpr double labelLine = 0.13, FrameLine = 0.18; // millimetres

constexpr std::size_t portionSize = 4096; // between two looks at the progress

class CQvVedraDxfExportMngr : public CQvDxfExportMngr
{
public:
    CQvVedraDxfExportMngr(const CGDatabase& database, std::span<const OBJHANDLE> objects,
                          const std::filesystem::path& path, const DxfExportOptions& options,
                          const TextMeasure& measure, OperationHost& host)
        // Where everything shines through, the order does not matter.
        : CQvDxfExportMngr(path,
                           {DxfAxes::Geodetic, {0, 0}, !(options.transparentObjects && options.transparentLabels)}),
          database_(database), objects_(objects), drawing_(database.Drawing().Elements()), options_(options),
          measure_(measure), host_(host), converter_(waiting_, lineTypes_, options_.font)
    {
        // This changes the copy in `options_`, not the caller's options. Take then marks the
        // labels as hidden where the code has its descriptions switched off.
        options_.map.hiddenLabels = true;
    }

protected:
    bool UserBreak() override { return isStopped_; }
    // Also once it is stopped: what still runs may take long, and the window lives by this.
    void Progress(int percent) override { isStopped_ = !host_.Progress(percent) || isStopped_; }

    Result<std::optional<CQvDxfEntity>> GetNextEntity() override
    {
        const std::size_t all = objects_.size() + drawing_.size();
        // One portion may yield nothing, for instance if its objects are all removed or its
        // elements lie on other layers, so this goes on until something waits or both lists are
        // used up. The test of `next_` also keeps `all` above zero for the division.
        while (waiting_.empty() && next_ < all) {
            if (!host_.Progress(100.0 * static_cast<double>(next_) / static_cast<double>(all))) {
                isStopped_ = true;
                return CQvError::Cancelled();
            }
            // `next_` runs through both lists as if they were one. With 5000 objects the steps are
            // 4096 and 904, and then TakeFrames starts at 0; no portion spans both lists.
            next_ += next_ < objects_.size() ? TakeObjects() : TakeFrames(next_ - objects_.size());
        }
        // An empty optional without an error is the regular end of the entities.
        if (waiting_.empty())
            return std::optional<CQvDxfEntity>();
        std::optional<CQvDxfEntity> entity = std::move(waiting_.front());
        waiting_.pop_front();
        return entity;
    }

    std::optional<CQvDxfLayerTable> FillLayerDef(std::string_view layer) override
    {
        // The frame layer has no code in the register to take its settings from. Its colour is
        // that of the first frame line, if TakeFrames has met one by now.
        if (layer == sheetFrameLayer)
            return CQvDxfLayerTable{std::string(layer), frameColour_.value_or(Colour(0)), "CONTINUOUS", false,
                                    FrameLine};
        // The layer of an object and the one of its labels lead to the same code, so they share
        // its colour and width.
        const CODESTC* code = CodeOfLayer(layer);
        if (!code)
            return std::nullopt;
        constexpr bool isOff = true; // until something that the map shows lies there
        return CQvDxfLayerTable{std::string(layer), code->settings.colour, "CONTINUOUS", isOff,
                                std::max(code->width, 0.0)};
    }

    std::optional<CQvDxfBlock> FillSymbolDef(std::string_view name) override
    {
        const def_symbol* symbol = GetSymbolDef(database_, name);
        return symbol ? std::optional(BlockFromSymbol(*symbol, !options_.transparentObjects)) : std::nullopt;
    }

    std::optional<CQvDxfHatchType> FillHatchDef(std::string_view) override { return std::nullopt; } // all are solid

    std::optional<CQvDxfLineType> FillLineDef(std::string_view name) override
    {
        const CQvDxfLineType* type = lineTypes_.Find(name);
        return type ? std::optional(*type) : std::nullopt;
    }

    std::optional<CQvDxfFontStyle> FillFontStyleDef(std::string_view name) override
    {
        CQvDxfFontStyle style;
        style.name = DxfName(name);
        // The file name is derived from the font's name alone: "Arial" gives "Arial.ttf".
        style.fontFile = DxfName(std::string(name) + ".ttf");
        style.trueTypeFlags |= options_.isItalic ? CQvDxfFontStyle::Italic : 0;
        return style;
    }

    std::string GetLayerName(std::string_view layer) override
    {
        const CODESTC* code = options_.usesRegulationNames ? CodeOfLayer(layer) : nullptr;
        constexpr int ofDrawings = 1;
        // The first additional code of this kind that is not empty names the layer; without one
        // the name stays as it is. For labels the ending has to be added again, or they would fall
        // on the layer of their objects.
        if (code)
            for (const ADDCODESTC& additional : code->additionalCodes)
                if (additional.kind == ofDrawings && !additional.code.empty())
                    return additional.code + std::string(layer.ends_with(labelEnding) ? labelEnding : "");
        return std::string(layer);
    }

private:
    const CODESTC* CodeOfLayer(std::string_view layer) const
    {
        if (layer.ends_with(labelEnding))
            layer.remove_suffix(labelEnding.size());
        return database_.GetRegister().GetCodeByName(layer);
    }

    // Nothing in a drawing would tell removed objects from the others.
    const MapObject* Present(OBJHANDLE handle) const
    {
        const MapObject* object = database_.GetLiveObject(handle);
        return object && object->active ? object : nullptr;
    }

    ObjectPresentation PresentationOf(const MapObject& object) const
    {
        ObjectPresentation presentation = BuildPresentation(database_, object);
        // Arranged labels replace the object's own as a whole, so an empty list here means an
        // object without labels.
        if (const auto labels = options_.arrangedLabels.find(object.handle); labels != options_.arrangedLabels.end())
            presentation.labels = labels->second;
        return presentation;
    }

    // What the map shows of the next objects, made on all cores. Gives their number.
    std::size_t TakeObjects()
    {
        constexpr std::size_t blockSize = 64;
        const auto objects = objects_.subspan(next_, std::min(portionSize, objects_.size() - next_));
        // Sized beforehand, so that each thread writes only to the places of its own objects and
        // needs no lock, and the order of the objects is kept.
        std::vector<DisplayList> lists(objects.size());
        ForBlocks(objects.size(), blockSize, [&](std::size_t first, std::size_t last) {
            // One set of copies for each block: threads working at the same time do not share it.
            const auto symbols = std::make_shared<SymbolCopies>();
            for (std::size_t i = first; i < last; ++i)
                if (const MapObject* object = Present(objects[i]))
                    lists[i] = DrawObject(database_, *object, PresentationOf(*object), options_.map, measure_, symbols);
        });
        // The conversion runs on one thread, after the drawing is done, because it adds to the
        // common queue.
        for (std::size_t i = 0; i < objects.size(); ++i)
            if (const MapObject* object = Present(objects[i]))
                Take(*object, lists[i]);
        // Removed objects count as well, since `next_` is a place in the list; otherwise the next
        // portion would begin too early.
        return objects.size();
    }

    void Take(const MapObject& object, const DisplayList& list)
    {
        const CODESTC& code = *object.code;
        const std::string labels = code.name + std::string(labelEnding);
        const double level = code.presentation.drawingOrder / 100.0;
        const bool isHidden = !code.settings.visible, hidesLabels = isHidden || !code.settings.descriptionsVisible;
        // Masks are needed only where objects are to cover what lies below them.
        if (!options_.transparentObjects)
            for (const FillItem& mask : list.blanking)
                converter_.Add(mask, {code.name, level - belowObject, 0, isHidden});
        // A text in the body is lifted to the level of labels but stays on the layer of the
        // object, so it is hidden with the object and not with the labels.
        for (const DisplayItem& item : list.body)
            converter_.Add(item, {code.name, std::holds_alternative<TextItem>(item) ? LabelLevel : level, 0, isHidden},
                           &code);
        if (!options_.transparentLabels)
            for (const FillItem& mask : list.labelMasks)
                converter_.Add(mask, {labels, labelMaskLevel, 0, hidesLabels});
        for (const DisplayItem& item : list.labels) {
            const auto* text = std::get_if<TextItem>(&item);
            const bool isEdgeLength = text && text->label < 0; // is seen without labels, too
            converter_.Add(item, {labels, LabelLevel, labelLine, isEdgeLength ? isHidden : hidesLabels}, &code);
        }
    }

    // Those of map sheets, among the next elements of the job's drawing.
    std::size_t TakeFrames(std::size_t first)
    {
        const auto elements = std::span(drawing_).subspan(first, std::min(portionSize, drawing_.size() - first));
        SymbolCopies symbols;
        const PrimitiveItems drawer(symbols, GroundPerMillimetre(database_.GetJob().mapScale));
        std::vector<DisplayItem> items;
        // The handles were listed in the constructor and the result of Find is used unchecked, so
        // the drawing must keep its elements until the export ends.
        for (const PRIMHANDLE handle : elements)
            std::visit(
                [&](const auto& element) {
                    if (element.layer && EqualNoCase(element.layer->name, sheetFrameLayer))
                        drawer.Add(element, items);
                },
                *database_.Drawing().Find(handle));
        const auto line = std::ranges::find_if(
            items, [](const DisplayItem& item) { return std::holds_alternative<StrokeItem>(item); });
        // Set once, so a later portion does not change the colour.
        if (line != items.end() && !frameColour_)
            frameColour_ = std::get<StrokeItem>(*line).pen.colour;
        for (const DisplayItem& item : items)
            converter_.Add(item, {std::string(sheetFrameLayer), FrameLevel, FrameLine});
        return elements.size();
    }

    const CGDatabase& database_;
    std::span<const OBJHANDLE> objects_;
    std::vector<PRIMHANDLE> drawing_;
    DxfExportOptions options_;
    const TextMeasure& measure_;
    OperationHost& host_;
    std::size_t next_ = 0; // of the objects, then of the drawing
    bool isStopped_ = false;
    std::optional<Colour> frameColour_; // of the first line
    std::deque<CQvDxfEntity> waiting_;
    DxfLineTypes lineTypes_;
    // Built from `waiting_`, `lineTypes_` and `options_`, so it has to be declared after them.
    DxfItemConverter converter_;
};

} // namespace

CQvError ExportDxf(const CGDatabase& database, std::span<const OBJHANDLE> objects, const std::filesystem::path& path,
                   const DxfExportOptions& options, const TextMeasure& measure, OperationHost& host)
{
    host.BeginStep("Eksport obiektów"_pl);
    return CQvVedraDxfExportMngr(database, objects, path, options, measure, host).WriteDxf().SetErrFileAndLine();
}

} // namespace qv
