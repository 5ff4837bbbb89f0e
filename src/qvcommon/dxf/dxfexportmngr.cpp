/*
 * Writes a drawing in two stages. First CreateEntities fetches the elements one by one; Prepare
 * shifts each to the origin and defines the layer, line type, style, block or pattern that it
 * names, and its text goes into entities_. Only then are definitions and extent complete, so
 * WriteFile puts out header, definitions and at last the stored elements. The texts carry marks
 * instead of handles, which NumberedText replaces while writing, with separate ranges for
 * definitions and elements.
 */
#include "qvcommon/dxf/dxfexportmngr.h"

#include "qvcommon/base/parallel.h"
#include "qvcommon/dxf/dxfframe.h"
#include "qvcommon/dxf/dxfshapes.h"
#include "qvcommon/dxf/dxftables.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/texttable.h"

#include <algorithm>
#include <cmath>
#include <type_traits>

using qv::CommonText;

namespace {

constexpr std::string_view plainLine = "CONTINUOUS";

// Puts handles where the text has marks for them.
class NumberedText
{
public:
    // `lastHandle` is the last number already taken; the first mark gets the one after it.
    NumberedText(qv::SafeFile& file, std::uint64_t lastHandle) : file_(file), last_(lastHandle) {}

    void Write(std::string_view text)
    {
        // A mark is a single character and gives way to the next number in hexadecimal: after 530
        // comes 531, written as 213. The count lives on between calls, so a long text may come in
        // pieces.
        while (!text.empty()) {
            const std::size_t mark = std::min(text.find(qv::DxfHandleMark), text.size());
            file_.Write(text.substr(0, mark));
            if (mark == text.size())
                return;
            file_.Write(qv::Format("%X", ++last_));
            text.remove_prefix(mark + 1);
        }
    }

private:
    qv::SafeFile& file_;
    std::uint64_t last_;
};

// Of its points; letters and symbols reach a little further.
CQvRect ExtentOf(const CQvDxfEntity& entity)
{
    // Texts and inserts count with their place alone, hatches with their outline, lines and areas
    // with their points. An empty element leaves the extent empty.
    return std::visit(
        [](const auto& one) {
            using Entity = std::decay_t<decltype(one)>;
            CQvRect extent;
            if constexpr (requires { one.position; })
                extent.Include(one.position);
            else if constexpr (std::is_same_v<Entity, CQvDxfHatchEntity>)
                extent = GMPolyBoundaryRect(one.outline);
            else if constexpr (requires { one.points; })
                extent = GMPolyBoundaryRect(one.points);
            return extent;
        },
        entity);
}

void WriteExtent(qv::DxfOutput& out, const CQvRect& extent)
{
    // An empty extent is written inside out, the lower corner at 1E+20 and the upper at -1E+20, so
    // that it encloses nothing.
    if (extent.IsEmpty()) {
        out.Pairs("9 $EXTMIN|10 1E+20|20 1E+20|30 1E+20|9 $EXTMAX|10 -1E+20|20 -1E+20|30 -1E+20");
        return;
    }
    out.Text(9, "$EXTMIN");
    out.Point(10, extent.minX, extent.minY);
    out.Real(30, 0);
    out.Text(9, "$EXTMAX");
    out.Point(10, extent.maxX, extent.maxY);
    out.Real(30, 0);
}

} // namespace

CQvDxfExportMngr::CQvDxfExportMngr(std::filesystem::path file, const Options& options)
    : path_(std::move(file)), options_(options)
{
}

CQvDxfExportMngr::~CQvDxfExportMngr() = default;

CQvError CQvDxfExportMngr::WriteDxf()
{
    CQvError error = WriteFile();
    // Happens after an error or a break too: the stored elements are dropped either way, and
    // `error` keeps the result of the writing.
    qv::RunAside([this] { entities_.Drop(); },
                 [this] {
                     Progress(100);
                     return true;
                 });
    return error;
}

CQvError CQvDxfExportMngr::WriteFile()
{
    // Fixed records have lower numbers than definitions, and those lower ones than elements.
    constexpr std::uint64_t lastFixedHandle = 530, lastHandleBefore = 200000;
    if (path_.empty())
        return CQvError(CommonText(6011)).SetErrFileAndLine();
    // A path that cannot be opened ends the export here, before any element is fetched.
    qv::SafeFile file(path_);
    if (const CQvError error = file.Open(); error.IsError())
        return CQvError(CommonText(6009) + std::string(":\n") + qv::TextFromPath(path_), error.GetMessageExt())
            .SetErrFileAndLine();
    if (CQvError error = CreateEntities(); error.IsError())
        return error.SetErrFileAndLine();

    // Elements had their axes exchanged one by one as they came. A block is shared by its inserts,
    // so it is turned here, once, when no more blocks can be added.
    if (options_.axes == qv::DxfAxes::Drawing)
        for (CQvDxfBlock& block : definitions_.blocks)
            qv::ExchangeAxes(block);
    qv::DxfOutput definitions;
    qv::WriteDxfTables(definitions, definitions_, extent_);
    // Each mark takes one number, so this is the last handle of the definitions. With 1000 marks
    // it is 1530 and elements start after 200000; only with more than 199470 marks do they start
    // later.
    const auto handles =
        static_cast<std::uint64_t>(std::ranges::count(definitions.GetText(), qv::DxfHandleMark)) + lastFixedHandle;
    const std::uint64_t firstOfEntities = std::max(lastHandleBefore, handles);

    qv::DxfOutput frame;
    frame.Pairs(qv::dxfframe::HeaderStart);
    WriteExtent(frame, extent_);
    frame.Pairs(qv::dxfframe::HeaderMiddle);
    frame.Text(9, "$HANDSEED");
    // The seed is the first free handle and must lie above all given ones: three handles among the
    // elements take 200001 to 200003 and leave 200004.
    frame.Text(5, qv::Format("%X", firstOfEntities + entities_.CountHandles() + 1));
    frame.Pairs(qv::dxfframe::HeaderEnd);
    file.Write(frame.GetText());
    NumberedText(file, lastFixedHandle).Write(definitions.GetText());
    if (const CQvError error = WriteEntities(file, firstOfEntities); error.IsError())
        return error;
    // The returns above leave without a commit, so only a drawing written to its end gets this
    // far.
    if (const CQvError error = file.Commit(); error.IsError())
        return CQvError(CommonText(6014), error.GetMessage() + "\n" + error.GetExplanation()).SetErrFileAndLine();
    return {};
}

CQvError CQvDxfExportMngr::WriteEntities(qv::SafeFile& file, std::uint64_t lastHandle)
{
    qv::DxfOutput frame;
    frame.Pairs(qv::dxfframe::EntitiesStart);
    file.Write(frame.GetText());
    NumberedText entities(file, lastHandle);
    CQvError error;
    // Runs aside while the other function shows progress and asks for a break. `error` is shared
    // with it and is therefore looked at only after RunAside has returned.
    const auto finish = [&] {
        error = entities_.Read([&](std::string_view text) { entities.Write(text); });
        if (error.IsError())
            return;
        frame.Clear();
        frame.Pairs(qv::dxfframe::EntitiesEnd);
        frame.Pairs(qv::dxfframe::Objects);
        file.Write(frame.GetText());
        (void)file.Prepare(); // Commit tells of it
    };
    const bool isWanted = qv::RunAside(finish, [this] {
        Progress(100);
        return !UserBreak();
    });
    // A failure is told ahead of a break, if both happened.
    if (error.IsError())
        return error.SetErrFileAndLine();
    return isWanted ? CQvError() : CQvError::Cancelled();
}

CQvError CQvDxfExportMngr::CreateEntities()
{
    if (CQvError error = entities_.Open(); error.IsError())
        return error.SetErrFileAndLine();
    qv::DxfOutput text;
    for (;;) {
        if (UserBreak())
            return CQvError::Cancelled();
        qv::Result<std::optional<CQvDxfEntity>> next = GetNextEntity();
        if (next.IsError())
            return next.error.SetErrFileAndLine();
        // No value, unlike an error, is the regular end of the elements.
        if (!next.value)
            return {};
        CQvDxfEntity& entity = *next.value;
        // The order matters: the origin is given in the axes of the system, so shifting comes
        // before the exchange, and the extent is taken after both, in the axes that the file
        // shows.
        std::visit([this](auto& one) { Prepare(one); }, entity);
        if (options_.axes == qv::DxfAxes::Drawing)
            qv::ExchangeAxes(entity);
        extent_.Include(ExtentOf(entity));
        text.Clear();
        qv::WriteDxfEntity(text, entity);
        // Without sorting, every element gets the same default order, so levels have no effect.
        entities_.Add(options_.sortsByLevel ? qv::DrawingOrderOf(entity) : qv::DxfDrawingOrder(), text.GetText());
    }
}

// --- Elements

void CQvDxfExportMngr::Shift(CQvPoint2& point) const
{
    // A point that is not set must stay so; subtracting the origin would make it look like a real
    // place.
    if (point.IsNull())
        return;
    point.x -= options_.origin.x;
    point.y -= options_.origin.y;
}

void CQvDxfExportMngr::Shift(QvPoints3& points) const
{
    for (CQvPoint3& point : points)
        Shift(point);
}

void CQvDxfExportMngr::Prepare(CQvDxfPolylineEntity& line)
{
    Shift(line.points);
    // The file must not name a line type that it does not define, so an unknown one falls back to
    // a plain line.
    if (!InsertLineDef(line.lineName))
        line.lineName = plainLine;
    UseLayer(line);
}

void CQvDxfExportMngr::Prepare(CQvDxfTextEntity& text)
{
    Shift(text.position);
    Shift(text.secondPoint);
    if (!InsertFontStyleDef(text.styleName))
        text.styleName = "STANDARD";
    UseLayer(text);
}

void CQvDxfExportMngr::Prepare(CQvDxfBlockInsertEntity& insert)
{
    Shift(insert.position);
    UseLayer(insert);
    // Without a definition the insert loses its name and remains as a single point.
    if (!insert.name.empty() && !InsertSymbolDef(insert.name))
        insert.name.clear();
}

void CQvDxfExportMngr::Prepare(CQvDxfAreaEntity& area)
{
    Shift(area.points);
    UseLayer(area);
}

void CQvDxfExportMngr::Prepare(CQvDxfHatchEntity& hatch)
{
    // {0, 0} is the default and means that the hatch has no base of its own. Such a point is not
    // shifted but gets the common anchor below.
    const bool hasBase = !hatch.basePoint.IsNull() && hatch.basePoint != CQvPoint2{0, 0};
    Shift(hatch.outline);
    if (hasBase)
        Shift(hatch.basePoint);
    UseLayer(hatch);
    if (hatch.IsSolid())
        return;
    // Each pattern is filled at its first use and found in the table from then on.
    const CQvDxfHatchType* pattern = definitions_.hatches.Find(hatch.pattern.name);
    if (!pattern)
        if (std::optional<CQvDxfHatchType> filled = FillHatchDef(hatch.pattern.name))
            pattern = &definitions_.hatches.Add(*std::move(filled));
    if (!pattern) {
        hatch.outline.clear(); // a solid fill would hide what a pattern lets through
        return;
    }
    hatch.pattern = *pattern;
    // Patterns of neighbours meet when they begin at the same place, which must not be far away.
    constexpr double grid = 10000;
    // The first hatch with a pattern and an outline sets the anchor for the whole drawing. An
    // outline that starts at 5431234.5, 7512345 after the shift gives 5430000, 7510000.
    if (hatchAnchor_.IsNull() && !hatch.outline.empty())
        hatchAnchor_ = {std::trunc(hatch.outline[0].x / grid) * grid, std::trunc(hatch.outline[0].y / grid) * grid};
    if (!hasBase)
        hatch.basePoint = hatchAnchor_;
}

// --- Definitions

void CQvDxfExportMngr::UseLayer(CQvDxfGraphEntity& entity)
{
    // Cut before the search, because the table holds cut names; a long one would never be found
    // again. `entity.layer` is still the code here, which FillLayerDef needs, and becomes the name
    // only at the end.
    const std::string name = qv::DxfName(GetLayerName(entity.layer));
    CQvDxfLayerTable* layer = definitions_.layers.Find(name);
    if (!layer) {
        std::optional<CQvDxfLayerTable> filled = FillLayerDef(entity.layer);
        // A layer that cannot be filled, or whose line type cannot be defined, is not added, and
        // the element moves to layer "0".
        if (!filled || !InsertLineDef(filled->lineName)) {
            entity.layer = "0";
            return;
        }
        filled->name = name;
        layer = &definitions_.layers.Add(*std::move(filled));
    }
    // Several codes may share a layer, and lengths of edges lie on that of hidden labels.
    layer->isOff = layer->isOff && entity.isInvisible;
    // isOff passes only through `&&` above, so a single visible element turns the layer on for
    // good.
    entity.layer = name;
}

bool CQvDxfExportMngr::InsertLineDef(std::string_view name)
{
    // True means that the name may stand in the file. These names need no definition of their own;
    // after false the caller has to put another in place.
    if (name.empty() || qv::EqualNoCase(name, plainLine) || qv::EqualNoCase(name, "BYLAYER") ||
        definitions_.lineTypes.Find(name))
        return true;
    std::optional<CQvDxfLineType> lineType = FillLineDef(name);
    if (!lineType)
        return false;
    definitions_.lineTypes.Add(*std::move(lineType));
    return true;
}

bool CQvDxfExportMngr::InsertFontStyleDef(std::string_view name)
{
    if (definitions_.fontStyles.Find(name))
        return true;
    std::optional<CQvDxfFontStyle> style = FillFontStyleDef(name);
    if (!style)
        return false;
    definitions_.fontStyles.Add(*std::move(style));
    return true;
}

bool CQvDxfExportMngr::InsertSymbolDef(std::string_view name)
{
    if (definitions_.blocks.Find(name))
        return true;
    std::optional<CQvDxfBlock> block = FillSymbolDef(name);
    if (!block)
        return false;
    // Has to come before the block is moved into the table, since its texts need their style names
    // by then.
    GiveStyles(*block);
    definitions_.blocks.Add(*std::move(block));
    return true;
}

// Texts of blocks name a font; drawings want a style for it.
void CQvDxfExportMngr::GiveStyles(CQvDxfBlock& block)
{
    for (CQvDxfBlock::Text& text : block.texts) {
        CQvDxfFontStyle wanted;
        wanted.trueTypeFlags |=
            (text.isBold ? CQvDxfFontStyle::Bold : 0) | (text.isItalic ? CQvDxfFontStyle::Italic : 0);
        if (!text.fontFile.empty())
            wanted.fontFile = text.fontFile;
        // Compared by font and flags, not by name, so texts that look alike share one style, even
        // across blocks.
        const auto found = std::ranges::find_if(definitions_.fontStyles, [&](const CQvDxfFontStyle& style) {
            return style.trueTypeFlags == wanted.trueTypeFlags && qv::EqualNoCase(style.fontFile, wanted.fontFile);
        });
        if (found != definitions_.fontStyles.end()) {
            text.styleName = found->name;
            continue;
        }
        // Of 31 characters 21 are left for the start; the other 10 hold "Block" and a number of up
        // to five digits.
        constexpr std::size_t longestStart = qv::LongestDxfName - 10;
        const std::string start = block.name.substr(0, longestStart);
        wanted.name = start + "Block";
        // "Tree" gives "TreeBlock", then "Tree1Block", "Tree2Block" and so on. The name must be
        // free, because Add would pass over a second one and return the other style, with another
        // font.
        for (int i = 1; definitions_.fontStyles.Find(wanted.name); ++i)
            wanted.name = qv::Format("%s%iBlock", start, i);
        text.styleName = definitions_.fontStyles.Add(std::move(wanted)).name;
    }
}

bool CQvDxfExportMngr::CopyQvShx(const std::filesystem::path& sourceFolder) const
{
    // Line types are collected while the elements are created, so this gives an answer only after
    // WriteDxf.
    const bool isUsed = std::ranges::any_of(definitions_.lineTypes, [](const CQvDxfLineType& lineType) {
        return std::ranges::any_of(lineType.pattern, &CQvDxfLineType::Element::IsShape);
    });
    if (!isUsed)
        return false;
    std::error_code failed;
    const std::filesystem::path target = path_.parent_path() / qv::QvShapeFont;
    // A font file that already lies beside the drawing is left as it is and counts as success.
    // Failures end up in `failed` instead of an exception and give false, the same as when no
    // shape is used.
    return std::filesystem::exists(target, failed) ||
           std::filesystem::copy_file(sourceFolder / qv::QvShapeFont, target, failed);
}
