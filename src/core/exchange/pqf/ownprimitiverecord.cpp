/*
 * Moves drawing primitives between the lists of an object and the bytes of a job file. The same
 * templates describe the layout for both directions: with a reader they fill the members, with a
 * writer they store them, so the order of the calls is the order in the file. Reading takes one
 * header at a time and lets its kind choose the body and the list; writing goes through the lists
 * one after the other, so elements of different types come out grouped.
 */
#include "core/exchange/pqf/ownprimitiverecord.h"

#include "core/exchange/primitivetypes.h"

namespace {

// Bytes of one element in the file, to be changed together with the transfer functions below: 24
// is three reals of 8 bytes, 48 is six.
constexpr std::size_t splineVertexSize = 24;
constexpr std::size_t polyVertexSize = 48;
constexpr std::size_t blockAttributeSize = 364;

// The fold over the comma runs from left to right, so the arguments must stand in the order of the
// file.
template <typename Stream, typename... Reals>
void TransferReals(Stream& stream, Reals&... reals)
{
    (stream.Real(reals), ...);
}

// Eight bytes of any meaning, which only pass through.
template <typename Stream, typename... Values>
void TransferKept(Stream& stream, Values&... values)
{
    (stream.template Number<double>(values), ...);
}

// The stream calls back as its plainer base, which knows no names.
template <typename Stream, typename List, typename Transfer>
void TransferList(Stream& stream, List& list, std::size_t elementSize, Transfer transfer)
{
    stream.template List<std::int32_t>(list, elementSize, [&](auto&, auto& element) { transfer(stream, element); });
}

template <typename Stream, typename Header>
void TransferHeader(Stream& stream, Header& header)
{
    stream.Name(header.scaleName);
    stream.Pooled(header.layer, 32);
    stream.template Number<std::uint32_t>(header.colour.value);
    stream.Pooled(header.lineType, 32);
    stream.template Number<std::uint8_t>(header.kind);
    TransferReals(stream, header.width);
    TransferKept(stream, header.style);
    stream.template Number<std::int32_t>(header.style2);
}

constexpr auto transferVertex = [](auto& stream, auto& vertex) { TransferReals(stream, vertex.x, vertex.y, vertex.z); };
constexpr auto transferPolyVertex = [](auto& stream, auto& vertex) {
    TransferReals(stream, vertex.x, vertex.y, vertex.z, vertex.kept1, vertex.kept2, vertex.bulge);
};
// The texts take 32 + 256 + 32 = 320 bytes and the last number 4, which leaves 40 of the 364 for
// the kept reals.
constexpr auto transferBlockAttribute = [](auto& stream, auto& attribute) {
    stream.Pooled(attribute.tag, 32);
    stream.Pooled(attribute.value, 256);
    stream.Pooled(attribute.name, 32);
    for (auto& real : attribute.kept)
        TransferReals(stream, real);
    stream.template Number<std::int32_t>(attribute.kept6);
};

// What stands behind the header, one overload for each type of element.
struct TransferBody
{
    // The last parameter only selects the overload; the element comes as auto& because it is const
    // for a writer and changeable for a reader.
    template <typename Stream>
    void operator()(Stream& stream, auto& point, const CPrimObjPoint&) const
    {
        transferVertex(stream, point.position);
    }
    template <typename Stream>
    void operator()(Stream& stream, auto& arc, const CPrimObjArc&) const
    {
        TransferReals(stream, arc.radius, arc.centre.x, arc.centre.y, arc.centre.z, arc.startAngle, arc.endAngle);
    }
    template <typename Stream>
    void operator()(Stream& stream, auto& polyline, const CPrimObjPolyline&) const
    {
        TransferList(stream, polyline.vertices, polyVertexSize, transferPolyVertex);
    }
    template <typename Stream>
    void operator()(Stream& stream, auto& spline, const CPrimObjSpline&) const
    {
        stream.template Number<std::int32_t>(spline.kept1);
        TransferKept(stream, spline.kept2);
        TransferList(stream, spline.controls, splineVertexSize, transferVertex);
    }
    template <typename Stream>
    void operator()(Stream& stream, auto& text, const CPrimObjText&) const
    {
        TransferReals(stream, text.angle, text.height, text.x, text.y, text.kept[0], text.kept[1], text.kept[2]);
        stream.Pooled(text.textStyle, 32);
        stream.template Number<std::uint8_t>(text.justification);
        TransferOpenText(stream, text.text);
    }
    template <typename Stream>
    void operator()(Stream& stream, auto& block, const CPrimObjBlock&) const
    {
        stream.Pooled(block.block, 32);
        TransferReals(stream, block.angle, block.x, block.y, block.kept1, block.scaleX, block.scaleY, block.kept2);
        TransferList(stream, block.attributes, blockAttributeSize, transferBlockAttribute);
    }
    template <typename Stream>
    void operator()(Stream& stream, auto& hatch, const CPrimObjHatch&) const
    {
        stream.Pooled(hatch.pattern, 32);
        TransferKept(stream, hatch.kept[0], hatch.kept[1], hatch.kept[2], hatch.kept[3]);
        TransferList(stream, hatch.outline, polyVertexSize, transferPolyVertex);
    }

private:
    // This text has no field of fixed width: it ends with its zero byte.
    static void TransferOpenText(qv::JobReader& stream, qv::PooledText& text)
    {
        // The search for the zero byte runs on a copy, so the stream itself moves only with the
        // Skip below: for "abc" by 4 bytes.
        qv::ByteReader ahead = stream.Bytes();
        const std::string_view read = ahead.ReadFixedText(ahead.Left());
        text = stream.Pool().Add(read);
        stream.Skip(read.size() + 1);
    }
    static void TransferOpenText(qv::JobWriter& stream, const qv::PooledText& text)
    {
        stream.Text(text, text.View().size() + 1);
    }
};

void ReadElement(qv::JobReader& stream, CPrimObjContainer& primitives)
{
    // The type is known only once the header is read, so a plain header takes it first and is then
    // copied into the element.
    CPrimObjHeader header;
    TransferHeader(stream, header);
    const bool isKnown = qv::MakePrimitive(header.kind, [&]<typename Element>(Element element) {
        static_cast<CPrimObjHeader&>(element) = header;
        TransferBody()(stream, element, element);
        qv::ListOf<Element>(primitives).push_back(std::move(element));
    });
    // Without the type the length of the body is unknown, so the next element could not be found
    // either.
    if (!isKnown)
        stream.Refuse();
}

} // namespace

CPrimObjContainer qv::ReadOwnPrimitives(JobReader& stream)
{
    CPrimObjContainer primitives;
    // No count stands ahead of the elements. What was read before a failure is returned as well,
    // so the caller has to ask the stream whether it is still valid.
    while (stream.IsValid() && !stream.AtEnd())
        ReadElement(stream, primitives);
    return primitives;
}

void qv::WriteOwnPrimitives(JobWriter& stream, const CPrimObjContainer& primitives)
{
    const auto writeList = [&stream](const auto& list) {
        for (const auto& element : list) {
            TransferHeader(stream, element);
            TransferBody()(stream, element, element);
        }
    };
    std::apply([&](const auto&... lists) { (writeList(lists), ...); }, PrimitiveLists(primitives));
}

// Has to collect each name that TransferHeader hands to Name; layers, line types and the other
// texts go through Pooled or Text and stay out.
void qv::AddNames(NameTable& names, const CPrimObjContainer& primitives)
{
    const auto addList = [&names](const auto& list) {
        for (const CPrimObjHeader& element : list)
            names.Add(element.scaleName);
    };
    std::apply([&](const auto&... lists) { (addList(lists), ...); }, PrimitiveLists(primitives));
}
