/*
 * Turns the drawing of a job into records and back. Most layouts stand once, in a Transfer
 * template that takes a reader or a writer, so both directions keep the same order and width of
 * fields. Definitions that were read are written again on trial before the drawing takes them.
 * Free elements carry their size in a head: ElementReader gives each body a stream of its own, and
 * WriteElement builds the body first to learn its size. Line patterns and the drawing's own blocks
 * have to be read before the elements that name them.
 */
#include "core/exchange/pqf/drawingrecord.h"

#include "core/database/blocksymbols.h"
#include "core/database/place.h"
#include "core/presentation/maptexts.h"
#include "core/register/alignments.h"
#include "core/register/symbolrecord.h"

#include <algorithm>
#include <climits>

namespace {

constexpr std::size_t patternNameWidth = 32;
constexpr std::size_t layerNameWidth = 64;
// Two doubles and 16 bits of flags, as TransferPoints moves them: 8 + 8 + 2.
constexpr std::size_t drawingVertexSize = 18;
// Has to equal what TransferElementHead moves: 4 + 1 + 4 bytes, the layer name and 1 skipped byte,
// which leaves 2 for the name.
constexpr std::size_t headSize = 12;

// These numbers stand in the files, so a new type needs a new number and the old ones must stay.
enum class ElementType : std::uint8_t
{
    Point = 1,
    Text = 2,
    Polyline = 3,
    Block = 4
};

// --- Block definitions. Unlike in symbol files, the counts of all parts stand in front of them.

template <typename Stream, typename Symbol>
void TransferBlockHead(Stream& stream, Symbol& block)
{
    // The bounds go in the order highest x, lowest x, lowest y, highest y. Another order would
    // read back what it wrote itself, but garble the files that exist.
    stream.Text(block.name, 32);
    stream.template Hundredths<std::int32_t>(block.size);
    stream.template Hundredths<std::int32_t>(block.highest.x);
    stream.template Hundredths<std::int32_t>(block.lowest.x);
    stream.template Hundredths<std::int32_t>(block.lowest.y);
    stream.template Hundredths<std::int32_t>(block.highest.y);
}

template <typename Element, typename Transfer>
void ReadParts(qv::JobReader& stream, std::vector<Element>& parts, std::size_t count, std::size_t smallest,
               Transfer transfer)
{
    // The count comes from the file. It is held against the bytes that are left before memory is
    // taken for it, or a damaged count could ask for far more than the file has.
    if (!stream.Bytes().CanHold(count, smallest))
        return;
    parts.resize(count);
    for (Element& part : parts)
        transfer(stream, part);
}

// A function template cannot be passed to ReadParts by its name alone. These wrap the shared
// transfers, for readers and writers alike.
constexpr auto transferLine = [](auto& stream, auto& line) { qv::TransferLine(stream, line); };
constexpr auto transferSolid = [](auto& stream, auto& solid) { qv::TransferSolid(stream, solid); };
constexpr auto transferText = [](auto& stream, auto& text) { qv::TransferText(stream, text); };

// Serves both the file and the trial in IsWritable, which has a plain RecordWriter.
void WriteBlock(qv::RecordWriter& stream, const def_symbol& block)
{
    TransferBlockHead(stream, block);
    // All three counts come before the first part, and in this order, since ReadBlockDefs reads
    // them so.
    stream.Number<std::uint16_t>(block.lines.size());
    stream.Number<std::uint16_t>(block.solids.size());
    stream.Number<std::uint16_t>(block.texts.size());
    std::ranges::for_each(block.lines, [&](const auto& line) { transferLine(stream, line); });
    std::ranges::for_each(block.solids, [&](const auto& solid) { transferSolid(stream, solid); });
    std::ranges::for_each(block.texts, [&](const auto& text) { transferText(stream, text); });
}

template <typename Stream, typename Layer>
void TransferLayer(Stream& stream, Layer& layer)
{
    stream.Text(layer.name, layerNameWidth);
    stream.template Number<std::uint8_t>(layer.visible);
}

template <typename Stream, typename Pattern>
void TransferPattern(Stream& stream, Pattern& pattern)
{
    stream.Text(pattern.name, patternNameWidth);
    // The number of dashes takes one byte and each dash two, in hundredths: 1.25 is kept as 125.
    stream.template List<std::uint8_t>(pattern.dashes, 2,
                                       [](auto& s, auto& dash) { s.template Hundredths<std::int16_t>(dash); });
}

// What no writer can have written is no definition. Taken for one, it would keep the job from ever being saved.
bool IsWritable(const auto& definition, auto transfer)
{
    // The bytes are thrown away; only whether the writer stayed valid counts.
    qv::RecordWriter again;
    transfer(again, definition);
    return again.IsValid();
}

// --- Free elements. Names of layers, patterns and blocks stand for definitions that the reader looks up.

struct ElementHead
{
    std::uint32_t size = 0; // with this head
    ElementType type{};
    qv::Colour colour;
    std::string_view layer;
};

// A field added here changes headSize too. Otherwise the bodies are cut at the wrong byte.
template <typename Stream, typename Head>
void TransferElementHead(Stream& stream, Head& head)
{
    stream.template Number<std::uint32_t>(head.size);
    stream.template Number<std::uint8_t>(head.type);
    stream.template Number<std::uint32_t>(head.colour.value);
    stream.Name(head.layer);
    stream.Skip(1);
}

template <typename Stream, typename Point>
void TransferPointBody(Stream& stream, Point& point)
{
    stream.template Number<std::uint8_t>(point.style);
    stream.template Number<double>(point.position.x);
    stream.template Number<double>(point.position.y);
}

template <typename Stream, typename Text>
void TransferTextPlace(Stream& stream, Text& text)
{
    stream.template Number<double>(text.position.x);
    stream.template Number<double>(text.position.y);
    stream.template Number<float>(text.height);
    stream.template Number<float>(text.angle);
}

// Leaves out the characters, since the directions differ there: reading cuts a long text, writing
// puts its length in front.
template <typename Stream, typename Text>
void TransferTextBody(Stream& stream, Text& text)
{
    TransferTextPlace(stream, text);
    stream.template Number<std::uint8_t>(text.verticalAlignment);
    stream.template Number<std::uint8_t>(text.horizontalAlignment);
}

// Line widths are whole pixels when negative, else hundredths of a millimetre.
double WidthFromFile(double stored)
{
    // So -3 stays 3 pixels, and 25 becomes 0.25 mm. Zero counts as millimetres.
    return stored < 0 ? stored : stored / 100.0;
}
double WidthToFile(double width)
{
    // The way back: 0.25 becomes 25. A broken pixel width goes to the lower whole number, -1.5 to
    // -2.
    return width < 0 ? std::floor(width) : std::round(width * 100);
}

// The order east, north, east, north of the least and greatest whole metres; readers compute it anew.
std::array<std::int32_t, 4> Rectangle(const QvPoints3& points)
{
    // minmax needs at least one point. Without any, the four sides are zeros.
    if (points.empty())
        return {};
    const auto [south, north] = std::ranges::minmax(points, {}, &CQvPoint3::x);
    const auto [west, east] = std::ranges::minmax(points, {}, &CQvPoint3::y);
    // A double beyond the range of the integer has no defined conversion, so it is clamped first.
    const auto whole = [](double value) { return static_cast<std::int32_t>(std::clamp(value, -2e9, 2e9)); };
    // Here x runs north and y east. Points with x from 10.2 to 12.7 and y from 5.5 to 8.1 give 5,
    // 13, 9, 10.
    return {whole(std::floor(west.y)), whole(std::ceil(north.x)), whole(std::ceil(east.y)), whole(std::floor(south.x))};
}

template <typename Stream, typename Points>
void TransferPoints(Stream& stream, Points& points)
{
    // When reading, the line has no points yet: the loop runs over four zeros, and the sides from
    // the file land in a local that is forgotten. The stream only has to get past them.
    for (std::int32_t side : Rectangle(points))
        stream.template Number<std::int32_t>(side);
    stream.template List<std::int16_t>(points, drawingVertexSize, [](auto& s, auto& point) {
        // The bits pass through a local. A writer finds it filled; a reader fills it first and
        // hands it to the point afterwards.
        std::uint16_t flags = point.flags.ToBits();
        s.template Number<double>(point.x);
        s.template Number<double>(point.y);
        s.template Number<std::uint16_t>(flags);
        if constexpr (Stream::Reads)
            point.flags = VertexFlags::FromBits(flags);
    });
}

template <typename Stream, typename Line>
void TransferPolylineBody(Stream& stream, Line& line, std::string_view& pattern)
{
    // Counts only when writing. A reader overwrites it with the stored number, which is converted
    // back at the end.
    double width = WidthToFile(line.width);
    stream.template Number<std::uint8_t>(line.kind);
    stream.template Number<std::int16_t>(width);
    stream.Name(pattern);
    TransferPoints(stream, line.points);
    if constexpr (Stream::Reads)
        line.width = WidthFromFile(width);
}

template <typename Stream, typename Block>
void TransferBlockBody(Stream& stream, Block& block, std::string_view& symbol)
{
    stream.Name(symbol);
    stream.template Number<double>(block.position.x);
    stream.template Number<double>(block.position.y);
    stream.template Number<std::int16_t>(block.style2);
    stream.template Number<double>(block.angle);
    stream.template Number<float>(block.scaleX);
    stream.template Number<float>(block.scaleY);
}

void ReadShortText(qv::JobReader& stream, std::string& text)
{
    const auto length = stream.Bytes().Read<std::uint8_t>();
    // All the bytes are taken from the stream, however long the text, so that the next field
    // begins in the right place. Only what is kept gets cut.
    text = stream.Bytes().ReadText(length).substr(0, qv::LongestMapText);
}

bool IsEmpty(const CPrimPolyline& line)
{
    return line.points.empty();
}
bool IsEmpty(const CPrimText& text)
{
    return text.text.empty();
}
// Takes points and blocks through their base class; lines and texts match their own overloads
// better.
bool IsEmpty(const CPrimElement&)
{
    return false;
}

template <typename Element>
Element MakeElement(const CPrimElement& head)
{
    Element element;
    // Assigns the base part alone: the colour and layer of the head come over, and the other
    // fields keep the values of a new element.
    static_cast<CPrimElement&>(element) = head;
    return element;
}

// Reads one element at a time into the drawing. A body cannot reach into the next element, and
// damage in it is passed on to the outer stream, which ends the loop in ReadElements.
class ElementReader
{
public:
    ElementReader(JobDrawing& drawing, const CGCodeRegister& codeRegister) : drawing_(drawing), register_(codeRegister)
    {
    }

    void Read(qv::JobReader& stream)
    {
        ElementHead head;
        TransferElementHead(stream, head);
        // An element has at least one byte behind its head. The test also keeps the subtraction
        // below from wrapping around: 10 - 12 would give a huge unsigned size.
        if (head.size <= headSize)
            return stream.Refuse();
        qv::JobReader body = stream.Inner(head.size - headSize);
        // A layer that the table of layers did not name is added here, so the element keeps its
        // layer.
        ReadBody(body, head.type, {head.colour, drawing_.FindOrAddLayer(head.layer)});
        if (!body.IsValid())
            stream.Refuse();
    }

    // Versions 3 to 5 knew two layers and no blocks.
    void ReadOld(qv::JobReader& stream)
    {
        const auto size = stream.Bytes().Read<std::uint32_t>();
        ElementType type{};
        CPrimElement head;
        stream.Number<std::uint8_t>(type);
        stream.Number<std::uint32_t>(head.colour.value);
        // One byte stands for the layer here: 1 is the sheet frame, any other value the layer of
        // marks.
        const bool isFrame = stream.Bytes().Read<std::uint8_t>() == 1;
        stream.Skip(1);
        // The old head has no layer name: 4 + 1 + 4 + 1 + 1 bytes.
        constexpr std::size_t oldHeadSize = 11;
        if (size <= oldHeadSize)
            return stream.Refuse();
        qv::JobReader body = stream.Inner(size - oldHeadSize);
        head.layer = drawing_.FindOrAddLayer(isFrame ? qv::SheetFrameLayer : qv::MarkLayer);
        ReadOldBody(body, type, head);
        if (!body.IsValid())
            stream.Refuse();
    }

    std::size_t CountWithoutPlace() const { return withoutPlace_; }

private:
    template <typename Element>
    void Add(const qv::JobReader& body, Element element)
    {
        // Half-read elements are dropped without a count, since Read and ReadOld refuse the stream
        // for them. A whole element that lies nowhere is only counted, and the file does not pass
        // for damaged.
        if (!body.IsValid())
            return;
        if (qv::HasPlace(element))
            drawing_.Add(std::move(element));
        else
            ++withoutPlace_;
    }

    void ReadBody(qv::JobReader& body, ElementType type, const CPrimElement& head)
    {
        // A type that is none of these matches no case. Nothing is added and the body stays valid,
        // so reading goes on behind it.
        switch (type) {
        case ElementType::Point: {
            auto point = MakeElement<CPrimPoint>(head);
            TransferPointBody(body, point);
            Add(body, point);
            break;
        }
        case ElementType::Text: {
            auto text = MakeElement<CPrimText>(head);
            TransferTextBody(body, text);
            ReadShortText(body, text.text);
            // WriteElement leaves out empty texts, and lines without points, so one that turns up
            // here is damage.
            if (text.text.empty())
                body.Refuse();
            Add(body, std::move(text));
            break;
        }
        case ElementType::Polyline: {
            auto line = MakeElement<CPrimPolyline>(head);
            std::string_view pattern;
            TransferPolylineBody(body, line, pattern);
            line.pattern = drawing_.FindLinePattern(pattern);
            if (line.points.empty())
                body.Refuse();
            Add(body, std::move(line));
            break;
        }
        case ElementType::Block:
            ReadBlock(body, head);
            break;
        }
    }

    void ReadBlock(qv::JobReader& body, const CPrimElement& head)
    {
        auto block = MakeElement<CPrimBlock>(head);
        std::string_view name;
        TransferBlockBody(body, block, name);
        block.block = qv::FindBlockSymbol(register_, drawing_, name);
        Add(body, block);
    }

    void ReadOldBody(qv::JobReader& body, ElementType type, const CPrimElement& head)
    {
        // Only these three types occur here; another one adds nothing and is no error.
        if (type == ElementType::Point) {
            auto point = MakeElement<CPrimPoint>(head);
            // The old record has no style of its own.
            point.style = 2;
            body.Number<double>(point.position.x);
            body.Number<double>(point.position.y);
            Add(body, point);
        } else if (type == ElementType::Text) {
            auto text = MakeElement<CPrimText>(head);
            TransferTextPlace(body, text);
            const auto alignment = body.Bytes().Read<std::int32_t>();
            // The bits are tested one by one, and 0x02 goes before 0x04: 0x0A gives bottom right,
            // 0x06 baseline right.
            text.verticalAlignment = alignment & 0x08 ? qv::alignments::Bottom : qv::alignments::Baseline;
            text.horizontalAlignment = alignment & 0x02   ? qv::alignments::Right
                                       : alignment & 0x04 ? qv::alignments::Centre
                                                          : qv::alignments::Left;
            ReadShortText(body, text.text);
            Add(body, std::move(text));
        } else if (type == ElementType::Polyline) {
            auto line = MakeElement<CPrimPolyline>(head);
            const auto kind = static_cast<CPrimPolyline::Kind>(body.Bytes().Read<std::uint8_t>());
            // Of the old kinds only this one is taken over. Any other number leaves the kind that
            // a new line has.
            if (kind == CPrimPolyline::Kind::Directional)
                line.kind = kind;
            // The sign was the other way round: a stored 3 becomes -3, thus 3 pixels, and a stored
            // -25 becomes 25, thus 0.25 mm.
            line.width = WidthFromFile(-body.Bytes().Read<std::int16_t>());
            TransferPoints(body, line.points);
            Add(body, std::move(line));
        }
    }

    JobDrawing& drawing_;
    const CGCodeRegister& register_;
    std::size_t withoutPlace_ = 0;
};

template <typename Definition>
std::string_view NameOf(const Definition* definition)
{
    // An element without a definition gets the empty name. The view points into the definition and
    // must not outlive it.
    return definition ? std::string_view(definition->name) : std::string_view();
}

void WriteBody(qv::JobWriter& body, const CPrimPoint& point)
{
    TransferPointBody(body, point);
}

void WriteBody(qv::JobWriter& body, const CPrimText& text)
{
    TransferTextBody(body, text);
    // The length is one byte, as ReadShortText expects it, and goes before the characters.
    body.Number<std::uint8_t>(text.text.size());
    body.Raw(text.text);
}

void WriteBody(qv::JobWriter& body, const CPrimPolyline& line)
{
    // A local, because the shared transfer takes the name by reference in order to fill it when
    // reading.
    std::string_view pattern = NameOf(line.pattern);
    TransferPolylineBody(body, line, pattern);
}

void WriteBody(qv::JobWriter& body, const CPrimBlock& block)
{
    std::string_view symbol = NameOf(block.block);
    TransferBlockBody(body, block, symbol);
}

// An overload for each type, so that a new element type does not compile until it has a number.
ElementType TypeOf(const CPrimPoint&)
{
    return ElementType::Point;
}
ElementType TypeOf(const CPrimText&)
{
    return ElementType::Text;
}
ElementType TypeOf(const CPrimPolyline&)
{
    return ElementType::Polyline;
}
ElementType TypeOf(const CPrimBlock&)
{
    return ElementType::Block;
}

} // namespace

void qv::ReadBlockDefs(JobReader& stream, std::size_t count, JobDrawing& drawing)
{
    // Stops at the first damaged record: where the next one begins is not known then.
    for (std::size_t i = 0; i < count && stream.IsValid(); ++i) {
        def_symbol block;
        TransferBlockHead(stream, block);
        const auto lines = stream.Bytes().Read<std::uint16_t>();
        const auto solids = stream.Bytes().Read<std::uint16_t>();
        const auto texts = stream.Bytes().Read<std::uint16_t>();
        // The numbers are the fewest bytes that a line, a solid and a text are taken to need. They
        // bound the counts just read.
        ReadParts(stream, block.lines, lines, 8, transferLine);
        ReadParts(stream, block.solids, solids, 6, transferSolid);
        ReadParts(stream, block.texts, texts, 188, transferText);
        if (!IsWritable(block, WriteBlock))
            stream.Refuse();
        if (stream.IsValid())
            drawing.AddBlockDef(std::move(block));
    }
}

void qv::WriteBlockDefs(JobWriter& stream, const JobDrawing& drawing)
{
    // No count is written here. ReadBlockDefs has to be told it, so the caller keeps it elsewhere;
    // the same goes for patterns and layers.
    for (const def_symbol* block : drawing.BlockDefs())
        WriteBlock(stream, *block);
}

void qv::ReadLinePatterns(JobReader& stream, std::size_t count, JobDrawing& drawing)
{
    for (std::size_t i = 0; i < count && stream.IsValid(); ++i) {
        LINEPATTERNDEFSTC pattern;
        TransferPattern(stream, pattern);
        if (!IsWritable(pattern, [](auto& s, const auto& one) { TransferPattern(s, one); }))
            stream.Refuse();
        if (stream.IsValid())
            drawing.AddLinePattern(std::move(pattern));
    }
}

void qv::WriteLinePatterns(JobWriter& stream, const JobDrawing& drawing)
{
    for (const LINEPATTERNDEFSTC* pattern : drawing.LinePatterns())
        TransferPattern(stream, *pattern);
}

void qv::ReadLayers(JobReader& stream, std::size_t count, JobDrawing& drawing)
{
    for (std::size_t i = 0; i < count && stream.IsValid(); ++i) {
        PrimitiveLayer layer;
        TransferLayer(stream, layer);
        if (!IsWritable(layer, [](auto& s, const auto& one) { TransferLayer(s, one); }))
            return stream.Refuse();
        // The layer may be there already. Then only its visibility is taken from the file.
        drawing.SetLayerVisible(drawing.FindOrAddLayer(layer.name)->name, layer.visible);
    }
}

void qv::WriteLayers(JobWriter& stream, const JobDrawing& drawing)
{
    for (const auto& layer : drawing.Layers())
        TransferLayer(stream, std::as_const(*layer));
}

std::size_t qv::ReadElements(JobReader& stream, std::size_t count, int version, const CGCodeRegister& codeRegister,
                             JobDrawing& drawing)
{
    constexpr int lastOldVersion = 5;
    ElementReader reader(drawing, codeRegister);
    // Both forms read the same table; the version of the file alone decides which one.
    for (std::size_t i = 0; i < count && stream.IsValid(); ++i)
        version > lastOldVersion ? reader.Read(stream) : reader.ReadOld(stream);
    return reader.CountWithoutPlace();
}

bool qv::WriteElement(JobWriter& stream, const JobDrawing::Element& element)
{
    return std::visit(
        [&stream](const auto& one) {
            if (IsEmpty(one))
                return false;
            // The head tells the size of the body, so the body is built first. For a point it has
            // 1 + 8 + 8 = 17 bytes, and the head says 29.
            JobWriter body = stream.Part();
            WriteBody(body, one);
            // The part is a writer of its own, so its failure has to be handed on to the stream.
            stream.RefuseUnless(body.IsValid());
            const ElementHead head{static_cast<std::uint32_t>(body.Size() + headSize), TypeOf(one), one.colour,
                                   NameOf(one.layer)};
            TransferElementHead(stream, head);
            stream.Raw(body.Take());
            return true;
        },
        element);
}

// Collects the names that WriteElement will write for this element. The tests for `pattern` and
// `block` find the types that have one, so a new kind of name in a body needs a line here as well.
void qv::AddNames(NameTable& names, const JobDrawing::Element& element)
{
    std::visit(
        [&names](const auto& one) {
            names.Add(NameOf(one.layer));
            if constexpr (requires { one.pattern; })
                names.Add(NameOf(one.pattern));
            if constexpr (requires { one.block; })
                names.Add(NameOf(one.block));
        },
        element);
}
