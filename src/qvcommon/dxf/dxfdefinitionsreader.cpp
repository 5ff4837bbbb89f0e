/*
 * Reads the header, tables and blocks that stand ahead of the elements and gathers them in one
 * DxfFrame. FrameReader walks the pairs, picks a part by its name under code 2 and stops at
 * ENTITIES. The parts share one reader, so the main loop goes on where a part stopped. They also
 * build on each other: layers take the default width of the header, and shape fonts among the
 * styles are entered into line types already read.
 */
#include "qvcommon/dxf/dxfdefinitionsreader.h"

#include "qvcommon/dxf/dxfshapes.h"
#include "qvcommon/dxf/dxfunits.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/texttable.h"

#include <optional>
#include <utility>

namespace qv {

namespace {

class FrameReader
{
public:
    explicit FrameReader(DxfPairReader& file) : file_(file) {}

    // Names that are not in the list are passed over. `goesOn` is asked once ahead of each part,
    // so a break takes effect between parts. A file that ends without ENTITIES is an error, even
    // if all parts were read.
    Result<DxfFrame> Read(const std::function<bool()>& goesOn)
    {
        using Part = CQvError (FrameReader::*)();
        // The file sets the order of reading, not this list.
        constexpr std::pair<std::string_view, Part> parts[] = {{"HEADER", &FrameReader::ReadHeader},
                                                               {"LTYPE", &FrameReader::ReadLineTypes},
                                                               {"LAYER", &FrameReader::ReadLayers},
                                                               {"STYLE", &FrameReader::ReadFontStyles},
                                                               {"BLOCKS", &FrameReader::ReadBlocks}};
        while (file_.Next()) {
            if (file_.Pair().code != 2)
                continue;
            if (file_.Pair().Is(2, "ENTITIES"))
                return std::move(frame_);
            for (const auto& [name, read] : parts)
                if (file_.Pair().Is(2, name)) {
                    if (!goesOn())
                        return CQvError::Cancelled();
                    if (CQvError error = (this->*read)(); error.IsError())
                        return error.SetErrFileAndLine();
                    break;
                }
        }
        return CQvError(CommonText(6010)).SetErrFileAndLine();
    }

private:
    CQvError ReadHeader()
    {
        while (file_.Next()) {
            const DxfPair& pair = file_.Pair();
            if (pair.Is(0, "ENDSEC"))
                return {};
            // Kept as flags, because the Next() below moves `pair` on from the name of the
            // variable to its value.
            const bool isWidth = pair.Is(9, "$CELWEIGHT"), isVersion = pair.Is(9, "$ACADVER"),
                       isScale = pair.Is(9, "$LTSCALE"), isCodePage = pair.Is(9, "$DWGCODEPAGE");
            if (!isWidth && !isVersion && !isScale && !isCodePage)
                continue;
            if (!file_.Next() || pair.code != (isWidth ? 370 : isVersion ? 1 : isScale ? 40 : 3))
                return CQvError(CommonText(6008)).SetErrFileAndLine();
            // Widths come in hundredths of a millimetre: 25 gives 0.25, and a negative one counts
            // as 0. Of a version the two leading letters are cut: "AC1021" gives 1021, which is
            // above 1020 and switches to UTF-8, while "AC1015" changes nothing.
            if (isWidth)
                frame_.defaultLineWidth = std::max(pair.Integer(), 0) / 100.0;
            else if (isScale)
                frame_.lineScale = IsSet(pair.Real()) ? pair.Real() : 1;
            else if (isCodePage)
                file_.Letters().SetCodePage(pair.value);
            else if (pair.value.size() > 2 && DxfPair{1, pair.value.substr(2)}.Integer() > lastWithCodePage)
                file_.Letters().SetUtf8();
        }
        return DxfLacksEnd("HEADER");
    }

    // Gives every record of a table to `end` once its pairs went to `take`.
    template <typename Take, typename End>
    CQvError ReadTable(std::string_view record, Take take, End end)
    {
        // Pairs ahead of the first record, such as the 70 in the heading of the table itself, must
        // not reach `take`, which would mistake them for values of a record.
        bool isInRecord = false;
        while (file_.Next()) {
            const DxfPair& pair = file_.Pair();
            if (pair.code != 0) {
                if (isInRecord)
                    take(pair);
                continue;
            }
            // A code 0 closes the record in hand before it is looked at itself, so the last record
            // is also delivered ahead of ENDTAB. `end` has to reset what `take` filled, as the
            // same variables serve the next record.
            if (isInRecord)
                end();
            if (pair.Is(0, "ENDTAB"))
                return {};
            isInRecord = pair.Is(0, record);
        }
        return DxfLacksEnd(record);
    }

    CQvError ReadLayers()
    {
        CQvDxfLayerTable layer;
        bool hasTrueColour = false;
        const auto take = [&](const DxfPair& pair) {
            // Any one of these bits turns the layer off. Flags and a negative colour both add to
            // isOff and never clear it, so their order in the record does not matter.
            constexpr int hidden = 1 | 2 | 4;
            // An empty value leaves the field at its default, such as CONTINUOUS for the line.
            if (pair.value.empty())
                return;
            if (pair.code == 2)
                layer.name = DxfName(pair.value);
            else if (pair.code == 6)
                layer.lineName = DxfName(pair.value);
            else if (pair.code == 370)
                layer.lineWidth = pair.Integer() < 0 ? frame_.defaultLineWidth : pair.Integer() / 100.0;
            else if (pair.code == 70)
                layer.isOff = layer.isOff || (pair.Integer() & hidden) != 0;
            else if (pair.code == 420)
                layer.colour = ChangeColorRGB(pair.Integer()), hasTrueColour = true;
            else if (pair.code == 62) {
                // A negative index is a layer that is off, its amount the colour: -7 gives colour
                // 7 and isOff. The lower limit comes before std::abs, which has no result for the
                // lowest int.
                const int index = std::max(pair.Integer(), -CodeOfNoColour);
                layer.isOff = layer.isOff || index < 0;
                // A true colour under 420 wins, whether it comes before or after the index.
                if (!hasTrueColour)
                    layer.colour = QVAcadColor2RGB(std::abs(index));
            }
        };
        return ReadTable("LAYER", take, [&] {
            if (!layer.name.empty())
                frame_.definitions.layers.Add(std::exchange(layer, {}));
            // A record without a name was not added and still holds its values, which would
            // otherwise pass to the next layer.
            layer = {};
            hasTrueColour = false;
        });
    }

    CQvError ReadLineTypes()
    {
        CQvDxfLineType lineType;
        std::optional<CQvDxfLineType::Element> shape;
        // A record without code 70 counts as plain; one with a value other than "0" is dropped at
        // its end.
        bool isPlain = true;
        // The parts of a shape arrive one by one, so it waits in `shape` until the next dash or
        // the end of the record shows that it is complete. One that got no name is dropped.
        const auto endShape = [&] {
            if (shape && shape->IsShape())
                lineType.pattern.push_back(*shape);
            shape.reset();
        };
        const auto take = [&](const DxfPair& pair) {
            constexpr std::size_t longestDescription = 47;
            if (pair.code == 2) {
                lineType.name = DxfName(pair.value);
            } else if (pair.code == 3) {
                lineType.description = pair.value.substr(0, longestDescription);
            } else if (pair.code == 70) {
                isPlain = pair.value == "0";
            } else if (pair.code == 49) {
                // The shape belongs behind the dash that it came with: 49 with 0.5, a shape, then
                // 49 with -0.25 give dash, shape, gap. Adding the new dash first would swap the
                // last two.
                endShape();
                lineType.pattern.emplace_back().dash = IsSet(pair.Real()) ? pair.Real() : 0;
            } else if (pair.code == 74 && pair.value == "4") {
                shape.emplace();
            } else if (shape) {
                TakeShapePart(*shape, pair);
            }
        };
        return ReadTable("LTYPE", take, [&] {
            // Has to come before the size is checked, since a waiting shape may be the second
            // element that the pattern needs.
            endShape();
            if (isPlain && !lineType.name.empty() && lineType.pattern.size() > 1)
                frame_.definitions.lineTypes.Add(std::move(lineType));
            lineType = {};
            isPlain = true;
        });
    }

    // shapeFile stays empty here: 340 gives only the handle of a style, which NameShapeFile later
    // turns into a file.
    static void TakeShapePart(CQvDxfLineType::Element& shape, const DxfPair& pair)
    {
        const double number = IsSet(pair.Real()) ? pair.Real() : 0;
        if (pair.code == 75)
            shape.shape = GetShxShapeName(pair.Integer());
        else if (pair.code == 340)
            shape.styleHandle = DxfName(pair.value);
        else if (pair.code == 46)
            shape.scale = number;
        else if (pair.code == 50)
            shape.rotation = number;
        else if (pair.code == 44)
            shape.offsetX = number;
        else if (pair.code == 45)
            shape.offsetY = number;
    }

    CQvError ReadFontStyles()
    {
        enum class Use
        {
            None,
            Texts,
            Shapes
        };
        CQvDxfFontStyle style;
        std::string handle;
        // Without a 70 the style is dropped. The branches for 71 and 3 go by this value, so they
        // count on 70 standing ahead of them in the record.
        Use use = Use::None;
        bool isReplaced = false, isOblique = false;
        const auto take = [&](const DxfPair& pair) {
            if (pair.code == 5) {
                handle = DxfName(pair.value);
            } else if (pair.code == 2) {
                style.name = DxfName(pair.value, "STANDARD");
            } else if (pair.code == 70) {
                use = pair.value == "0" ? Use::Texts : pair.value == "1" ? Use::Shapes : Use::None;
            } else if (pair.code == 71 && pair.value != "0" && use == Use::Texts) {
                use = Use::None; // mirrored or upside down
            } else if (pair.code == 50) {
                isOblique = pair.Real() != 0;
            } else if (pair.code == 3) {
                style.fontFile = DxfName(pair.value, style.fontFile);
                // Texts are drawn with TrueType fonts only: "txt.shx" becomes "Arial.ttf". Shape
                // fonts keep their file, as NameShapeFile needs its name.
                isReplaced = use == Use::Texts && !style.IsTrueType();
                if (isReplaced)
                    style.fontFile = CQvDxfFontStyle().fontFile;
            } else if (pair.code == 1071) {
                // Other bits are cut off. 0x2000022 stays proportional and bold, while a value
                // with none of the known bits leaves the default Proportional.
                constexpr int known = CQvDxfFontStyle::Proportional | CQvDxfFontStyle::Italic | CQvDxfFontStyle::Bold;
                if (const int flags = pair.Integer() & known; flags != 0)
                    style.trueTypeFlags = flags;
            }
        };
        return ReadTable("STYLE", take, [&] {
            // The font that replaces a drawn one does not lean by itself.
            if (isReplaced && isOblique)
                style.trueTypeFlags |= CQvDxfFontStyle::Italic;
            // A shape font is no style for texts; it only lends its file to the line types that
            // refer to its handle.
            if (use == Use::Shapes)
                NameShapeFile(handle, style.fontFile);
            else if (use == Use::Texts)
                frame_.definitions.fontStyles.Add(std::move(style));
            style = {};
            handle.clear();
            use = Use::None;
            isReplaced = isOblique = false;
        });
    }

    // Changes line types that are stored already, so the table LTYPE has to stand ahead of STYLE.
    // One style may serve elements of several line types, hence no stop at the first match.
    void NameShapeFile(std::string_view handle, const std::string& file)
    {
        for (CQvDxfLineType& lineType : frame_.definitions.lineTypes)
            for (CQvDxfLineType::Element& element : lineType.pattern)
                if (element.IsShape() && EqualNoCase(element.styleHandle, handle))
                    element.shapeFile = file;
    }

    CQvError ReadBlocks() { return ReadDxfBlocks(file_, frame_.definitions); }

    static constexpr int lastWithCodePage = 1020; // of the versions
    static constexpr int CodeOfNoColour = 256;

    DxfPairReader& file_;
    DxfFrame frame_;
};

} // namespace

Result<DxfFrame> ReadDxfFrame(DxfPairReader& file, const std::function<bool()>& goesOn)
{
    return FrameReader(file).Read(goesOn);
}

CQvError DxfLacksEnd(std::string_view section)
{
    return CQvError(Format(CommonText(6007), section)).SetErrFileAndLine();
}

} // namespace qv
