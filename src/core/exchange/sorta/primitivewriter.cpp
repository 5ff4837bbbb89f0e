/*
 * Writes each primitive as a line M with its head and a line Y with its scale name, followed by
 * the detail lines of its type. Write chooses the details by overload, so a new type of primitive
 * needs its own WriteDetails and a call in AppendOwnPrimitives. The order and form of the fields
 * come from the Transfer functions, which the reading side can share.
 */
#include "core/exchange/sorta/objectwriter.h"

namespace {

class PrimitiveWriter
{
public:
    PrimitiveWriter(std::string& text, qv::FieldWriter& writer) : text_(text), writer_(writer) {}

    void Write(const auto& list)
    {
        for (const auto& element : list) {
            Line('M', [&] { qv::TransferPrimitiveHead(writer_, element); });
            Line('Y', [&] { writer_.Name(element.scaleName); });
            WriteDetails(element);
        }
    }

private:
    // The letter and the line end go straight into the text, the fields through the writer. Both
    // must therefore append to the same string, or the records fall apart.
    void Line(char letter, auto write)
    {
        text_ += letter;
        write();
        text_ += '\n';
    }
    void WriteVertices(const auto& vertices)
    {
        for (const auto& vertex : vertices)
            Line('O', [&] { qv::TransferPrimitiveVertex(writer_, vertex); });
    }

    void WriteDetails(const CPrimObjPoint& point)
    {
        // A point has no record of its own: its position is a single vertex line.
        Line('O', [&] { qv::TransferPrimitiveVertex(writer_, point.position); });
    }
    void WriteDetails(const CPrimObjText& text)
    {
        Line('P', [&] { qv::TransferPrimitiveText(writer_, text); });
    }
    void WriteDetails(const CPrimObjArc& arc)
    {
        Line('R', [&] { qv::TransferArc(writer_, arc); });
    }
    void WriteDetails(const CPrimObjBlock& block)
    {
        Line('S', [&] { qv::TransferBlock(writer_, block); });
        // The attributes follow their block directly, as nothing in their lines names it.
        for (const CPrimObjBlkAttr& attribute : block.attributes)
            Line('N', [&] { qv::TransferBlockAttribute(writer_, attribute); });
    }
    void WriteDetails(const CPrimObjHatch& hatch)
    {
        Line('T', [&] { qv::TransferHatch(writer_, hatch); });
        WriteVertices(hatch.outline);
    }
    void WriteDetails(const CPrimObjPolyline& polyline) { WriteVertices(polyline.vertices); }
    void WriteDetails(const CPrimObjSpline& spline)
    {
        Line('U', [&] { qv::TransferSpline(writer_, spline); });
        WriteVertices(spline.controls);
    }

    std::string& text_;
    qv::FieldWriter& writer_;
};

} // namespace

void qv::AppendOwnPrimitives(std::string& text, FieldWriter& fields, const CPrimObjContainer& primitives)
{
    PrimitiveWriter writer(text, fields);
    // The lists are written type by type, and an empty one adds nothing.
    writer.Write(primitives.points);
    writer.Write(primitives.texts);
    writer.Write(primitives.arcs);
    writer.Write(primitives.blocks);
    writer.Write(primitives.hatches);
    writer.Write(primitives.polylines);
    writer.Write(primitives.splines);
}
