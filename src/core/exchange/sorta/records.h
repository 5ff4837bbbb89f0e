// The records of SORTA files, field by field. "Stq" is the plain exchange file, "pqv" the centre's richer form.
#pragma once

#include "core/database/mapobject.h"
#include "core/exchange/sorta/fields.h"
#include "qvcommon/geometry/angles.h"

#include <cmath>

namespace qv {

enum class SortaKind
{
    Stq,
    Pqv
};

// The largest value of a signed 16-bit number.
inline constexpr std::size_t MostRecords = 32767; // of one kind, in one object
inline constexpr std::size_t LongestName = 31;
inline constexpr std::size_t LongestIdentifier = 32;
inline constexpr std::size_t LongestRelationName = 39;
inline constexpr std::size_t LongestPrimitiveText = 255;

enum class SortaType
{
    Point = 1,
    Line = 2,
    Area = 3,
    Text = 4,
    Info = 5
};

// Types without a case of their own count as points.
constexpr SortaType TypeOf(CodeType type)
{
    switch (type) {
    case CodeType::Line:
        return SortaType::Line;
    case CodeType::Area:
        return SortaType::Area;
    case CodeType::Text:
        return SortaType::Text;
    case CodeType::Info:
        return SortaType::Info;
    default:
        return SortaType::Point;
    }
}

// The strings are views: whatever they look at must live until the head has been used.
struct SortaHead
{
    std::string_view code;
    SortaType type = SortaType::Point;
    std::string_view identifier;
    double angle = NotSet; // of the point symbol, in grads
    std::uint32_t flags = 0;
};

// One template serves both directions, as do the other Transfer functions: a reading stream fills
// the arguments, a writing one puts them out. The order of the calls is the order of the fields in
// the record, so moving a line changes the file format.
template <typename Stream, typename Head>
void TransferHead(Stream& stream, Head& head, SortaKind kind)
{
    auto type = static_cast<int>(head.type);
    stream.Text(head.code, LongestName);
    stream.Integer(type);
    stream.Text(head.identifier, LongestIdentifier);
    stream.Fixed(head.angle);
    // This field carries nothing here, but it must be passed over to keep the flags in their
    // column.
    stream.Skip();
    // The plain form has no state, so after reading it the flags are what the caller had set.
    if (kind == SortaKind::Pqv)
        stream.OptionalInteger(head.flags);
    // Compiled for reading only, so a writer may pass a constant head.
    if constexpr (Stream::Reads)
        head.type = static_cast<SortaType>(type);
}

namespace VertexBits {
inline constexpr std::uint32_t Drawn = 0x1; // the line goes on from here
inline constexpr std::uint32_t FirstEdgeStart = 0x2, FirstEdgeEnd = 0x4, SecondEdgeStart = 0x8, SecondEdgeEnd = 0x10;
// Together 0x1E: a mask to test or clear the marks of both edges at once.
inline constexpr std::uint32_t Edges = FirstEdgeStart | FirstEdgeEnd | SecondEdgeStart | SecondEdgeEnd;
inline constexpr std::uint32_t ArcStart = 0x20, OuterContour = 0x100000, Hole = 0x200000;
inline constexpr std::uint32_t PrimaryList = 0x10000, VisibleList = 0x20000;
inline constexpr std::uint32_t ForNextVertex = 0x400000;
} // namespace VertexBits

struct SortaVertex
{
    std::string_view point;
    double x = NotSet, y = NotSet, height = NotSet;
    std::uint32_t bits = 0;
    std::string_view auxiliarySystem; // set: no vertex, but the position in a second coordinate system
};

template <typename Stream, typename Vertex>
void TransferVertex(Stream& stream, Vertex&& vertex)
{
    stream.Text(vertex.point, LongestIdentifier);
    stream.Measure(vertex.x);
    stream.Measure(vertex.y);
    stream.Measure(vertex.height);
    // The bits are flags to be combined: 0x20001 is a vertex of the visible list from which the
    // line goes on.
    stream.OptionalInteger(vertex.bits);
    // An ordinary vertex ends after its bits when written. The reader cannot know that beforehand,
    // so it always asks for the system, and an empty one means a vertex.
    if (!Stream::Reads && vertex.auxiliarySystem.empty())
        return;
    stream.Skip();
    stream.Text(vertex.auxiliarySystem, LongestName);
}

// The label that shows the name of its object.
inline constexpr std::string_view NameLabelKey = "0.0";

struct PlacementKey
{
    std::string_view key;
    std::int16_t number = 0;
};
PlacementKey SplitPlacementKey(std::string_view text);
std::string JoinPlacementKey(std::string_view key, int number);

template <typename Stream, typename Placement>
void TransferDescription(Stream& stream, Placement& placement, SortaKind kind)
{
    std::string_view key;
    // Must live as long as the key, which is only a view: without it the key would look into a
    // temporary that is already destroyed.
    std::string joined;
    if constexpr (!Stream::Reads)
        key = joined = JoinPlacementKey(placement.key, placement.number);
    // Up to 31 characters pass here. On reading, SplitPlacementKey then takes the number off and
    // cuts the key to 15.
    stream.Text(key, LongestName);
    if constexpr (Stream::Reads) {
        const PlacementKey split = SplitPlacementKey(key);
        // The split key still looks into the text of the field, so it goes through the pool before
        // the placement keeps it.
        placement.key = stream.Pool().Add(split.key);
        placement.number = split.number;
        stream.NextQuoted();
    } else {
        stream.Quoted({});
    }
    stream.Position(placement.position);
    stream.Grads(placement.angle);
    // Read from both forms but written to the richer one only; the plain one gets an empty column,
    // so that the fields behind it stay in place.
    if (kind == SortaKind::Pqv || Stream::Reads)
        stream.OptionalInteger(placement.alignment);
    else
        stream.Skip();
    if (kind == SortaKind::Pqv)
        stream.Measure(placement.heightFactor);
    else
        stream.Skip();
    stream.Position(placement.leader);
    constexpr int shown = 1;
    // The stream works on plain integers, so the flags pass through a copy, which only a reader
    // stores back.
    std::uint16_t flags = placement.flags.ToBits();
    stream.Integer(flags, shown);
    if constexpr (Stream::Reads) {
        placement.flags = Flags<DESCPLACESTC::Flag>::FromBits(flags);
        // The plain form has no height factor. The factor 1 leaves the height unchanged, whatever
        // the placement held before.
        if (kind == SortaKind::Stq)
            placement.heightFactor = 1;
    }
}

template <typename Stream, typename Placement>
void TransferSymbol(Stream& stream, Placement& placement)
{
    auto kind = static_cast<int>(placement.kind);
    // A char may be signed. By way of the unsigned byte a key of -56 is written as 200, and the
    // same key comes back on reading.
    auto key = static_cast<std::uint8_t>(placement.key);
    stream.Integer(kind);
    stream.Integer(key);
    stream.Position(placement.position);
    stream.Measure(placement.parameters[0]);
    // The second parameter is an angle and needs the conversion of angles; the four others are
    // measures. That is why the loop starts at 2.
    stream.Grads(placement.parameters[1]);
    for (int i = 2; i < 5; ++i)
        stream.Measure(placement.parameters[i]);
    stream.Integer(placement.flags);
    stream.Integer(placement.spare);
    if constexpr (Stream::Reads) {
        // Only the low byte counts: 257 from a file becomes 1.
        placement.kind = static_cast<SYMBPLACESTC::Kind>(kind & 0xFF);
        // An angle that is not set must keep its mark, so only real angles are normalized.
        if (double& angle = placement.parameters[1]; IsSet(angle))
            angle = GMNormalizeAngle(angle);
        placement.key = static_cast<char>(key);
    }
}

// The symbol that a code draws on its points.
inline constexpr char PointSymbolKey = 1;

// The state of an object in its head.
ObjectFlags FlagsFromSorta(std::uint32_t bits);
std::uint32_t FlagsToSorta(ObjectFlags flags);

// --- Own primitives

// The value that stands for a colour which other programs do not know.
inline constexpr Colour UnnamedColour{0xFFFFFFFE};
inline constexpr std::int32_t UnnamedColourInFile = 16777215;

template <typename Stream, typename Header>
void TransferPrimitiveHead(Stream& stream, Header& header)
{
    auto kind = static_cast<int>(header.kind);
    // As a signed number the unnamed colour would be -2. It is written as 16777215 instead, and
    // the reader turns that number back. A colour whose own value is 16777215 therefore becomes
    // the unnamed one after writing and reading.
    auto colour = header.colour == UnnamedColour ? UnnamedColourInFile : static_cast<std::int32_t>(header.colour.value);
    stream.Integer(kind);
    stream.Name(header.layer, LongestName);
    stream.Integer(colour);
    stream.Name(header.lineType, LongestName);
    stream.Real(header.width);
    stream.Real(header.style);
    stream.Integer(header.style2);
    if constexpr (Stream::Reads) {
        // Kinds outside 1 to 12 become 0, so that later code meets no number it has no name for.
        header.kind = static_cast<PrimitiveKind>(kind >= 1 && kind <= 12 ? kind : 0);
        header.colour = colour == UnnamedColourInFile ? UnnamedColour : Colour{static_cast<std::uint32_t>(colour)};
    }
}

// The two kept values are passed on as they are; they need their place in the order like the
// others.
template <typename Stream, typename Block>
void TransferBlock(Stream& stream, Block& block)
{
    stream.Name(block.block, LongestName);
    stream.Real(block.x);
    stream.Real(block.y);
    stream.Real(block.kept1);
    stream.GradsOrZero(block.angle);
    stream.Real(block.scaleX);
    stream.Real(block.scaleY);
    stream.Real(block.kept2);
}

template <typename Stream, typename Attribute>
void TransferBlockAttribute(Stream& stream, Attribute& attribute)
{
    stream.Name(attribute.tag, LongestName);
    stream.Quoted(attribute.value, LongestPrimitiveText);
    // The order in the file is not that of the array: 2, 3 and 4 come first, then 0 and 1.
    stream.Real(attribute.kept[2]);
    stream.Real(attribute.kept[3]);
    stream.Real(attribute.kept[4]);
    // Older programs left out the angle and the value behind it.
    bool hasAngle = true;
    // Two fields always close the record, the name and the last kept value. With 4 fields left the
    // angle and its companion are there, with 2 they are not, and reading them would swallow the
    // closing fields. The writer always puts them out.
    if constexpr (Stream::Reads)
        hasAngle = stream.CountLeft() > 2;
    if (hasAngle) {
        stream.GradsOrZero(attribute.kept[0]);
        stream.Real(attribute.kept[1]);
    }
    stream.Name(attribute.name, LongestName);
    stream.Integer(attribute.kept6);
}

template <typename Stream, typename Arc>
void TransferArc(Stream& stream, Arc& arc)
{
    stream.Real(arc.centre.x);
    stream.Real(arc.centre.y);
    stream.Real(arc.centre.z);
    stream.Real(arc.radius);
    // A circle has no start or end. Two empty fields stand for its angles, so the record has as
    // many fields as that of an arc. The reader takes both angles in either case.
    if (!Stream::Reads && arc.kind == PrimitiveKind::Circle) {
        stream.Skip();
        stream.Skip();
        return;
    }
    stream.GradsOrZero(arc.startAngle);
    stream.GradsOrZero(arc.endAngle);
}

template <typename Stream, typename Text>
void TransferPrimitiveText(Stream& stream, Text& text)
{
    stream.Quoted(text.text, LongestPrimitiveText);
    stream.Real(text.x);
    stream.Real(text.y);
    stream.Real(text.kept[0]);
    stream.GradsOrZero(text.angle);
    stream.Integer(text.justification, 1);
    stream.Real(text.height);
    stream.Name(text.textStyle, LongestName);
    stream.Measure(text.kept[1]);
    stream.Measure(text.kept[2]);
    // A justification outside 1 to 12 is replaced by 1, so the rest of the text is still usable.
    if constexpr (Stream::Reads)
        if (text.justification < 1 || text.justification > 12)
            text.justification = 1;
}

// The outline is not in this record: the writer puts it behind as vertex lines. The third kept
// value is an angle and is converted as one.
template <typename Stream, typename Hatch>
void TransferHatch(Stream& stream, Hatch& hatch)
{
    stream.Real(hatch.kept[0]);
    stream.Real(hatch.kept[1]);
    stream.GradsOrZero(hatch.kept[2]);
    stream.Real(hatch.kept[3]);
    stream.Name(hatch.pattern, LongestName);
}

// The control points follow in vertex lines, as with a hatch.
template <typename Stream, typename Spline>
void TransferSpline(Stream& stream, Spline& spline)
{
    stream.Integer(spline.kept1);
    stream.Real(spline.kept2);
}

template <typename Stream, typename Vertex>
void TransferPrimitiveVertex(Stream& stream, Vertex& vertex)
{
    stream.Real(vertex.x);
    stream.Real(vertex.y);
    stream.Real(vertex.z);
    // Decided at compile time by the type: plain positions have three fields, and only vertices
    // with a bulge can have six.
    if constexpr (requires { vertex.bulge; }) {
        // With none of the three set, the line ends after the coordinates. If just one is set, all
        // three are written, so that a bulge alone still stands in the sixth field.
        if (!Stream::Reads && !IsSet(vertex.kept1) && !IsSet(vertex.kept2) && !IsSet(vertex.bulge))
            return;
        stream.Measure(vertex.kept1);
        stream.Measure(vertex.kept2);
        stream.Measure(vertex.bulge);
    }
}

} // namespace qv
