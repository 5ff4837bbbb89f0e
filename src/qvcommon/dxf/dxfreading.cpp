/*
 * Turns the pairs of one element into an entity. ReadDxfElementPairs gathers them from the file,
 * and ReadDxfEntity looks up the element's name in a table and runs the reader found there; a
 * reader that gives nothing becomes an error that quotes the element. The functions after that are
 * shared by the readers: they fill in layer, colour and line style, take up points and normals,
 * and join pieces of a contour. Points are stored with x and y exchanged against the drawing.
 */
#include "qvcommon/dxf/dxfreaders.h"
#include "qvcommon/dxf/dxfunits.h"
#include "qvcommon/geometry/reversal.h"
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <utility>

namespace qv {

namespace {

using Reader = std::optional<CQvDxfEntity> (*)(const DxfPairs&);

// IsReadDxfEntity and ReadDxfEntity both go by this table, so a new row makes an element known to
// both. The lambdas capture nothing, which lets them stand as plain function pointers.
constexpr std::pair<std::string_view, Reader> readers[] = {
    {"LINE", ReadLineEntity},
    {"LWPOLYLINE", ReadLwPolylineEntity},
    {"POLYLINE", ReadPolylineEntity},
    {"INSERT", ReadInsertOrPoint},
    {"POINT", ReadInsertOrPoint},
    {"TEXT", [](const DxfPairs& pairs) { return ReadTextEntity(pairs, false); }},
    {"ATTRIB", [](const DxfPairs& pairs) { return ReadTextEntity(pairs, true); }},
    {"MTEXT", ReadMTextEntity},
    {"ARC", [](const DxfPairs& pairs) { return ReadArcOrCircleEntity(pairs, false); }},
    {"CIRCLE", [](const DxfPairs& pairs) { return ReadArcOrCircleEntity(pairs, true); }},
    {"ELLIPSE", ReadEllipseEntity},
    {"SPLINE", ReadSplineEntity},
    {"MLINE", ReadMlineEntity},
    {"HATCH", ReadHatchEntity},
    {"SOLID", ReadSolidEntity},
};

CQvError Unreadable(std::string_view name, const DxfPairs& pairs)
{
    // Of a long element the beginning tells enough.
    constexpr std::size_t shownPairs = 100;
    std::string explanation = Format("0 . %s\n", name);
    std::string_view handle;
    // The loop goes on past the shown pairs, because the handle may stand behind them. The first
    // group 5 counts.
    for (std::size_t i = 0; i < pairs.Size(); ++i) {
        const auto [code, value] = pairs[i];
        if (code == 5 && handle.empty())
            handle = value.substr(0, LongestDxfName);
        if (i < shownPairs)
            explanation += Format("%i . %s\n", code, value.substr(0, LongestDxfText));
    }
    return CQvError(Format(CommonText(6013), handle), explanation).SetErrFileAndLine();
}

void ReadCommonPart(CQvDxfGraphEntity& entity, const DxfPair& pair, bool& hasTrueColour)
{
    switch (pair.code) {
    case 8:
        entity.layer = DxfName(pair.value);
        break;
    case 6:
        entity.lineName = pair.Is(6, "BYBLOCK") ? "BYLAYER" : ToUpper(DxfName(pair.value));
        break;
    case 420:
        // A true colour wins over group 62 in either order: it overwrites an earlier one, and
        // hasTrueColour holds off a later one.
        entity.colour = pair.Integer() == DxfPaperWhite ? DxfWhite : ChangeColorRGB(pair.Integer());
        hasTrueColour = true;
        break;
    case 62:
        if (!hasTrueColour)
            entity.colour = QVAcadColor2RGB(pair.Integer());
        entity.hasColourOfInsert = pair.Integer() == 0;
        break;
    case 370:
        // Widths come in hundredths, so 25 gives 0.25; negative numbers are not widths and leave
        // the choice to the layer.
        entity.lineWidth = pair.Integer() < 0 ? DxfWidthByLayer : pair.Integer() / 100.0;
        break;
    case 48:
        entity.lineScale = IsSet(pair.Real()) ? pair.Real() : 1;
        break;
    case 67:
        entity.isModelSpace = pair.Integer() != 1;
        break;
    case 60:
        entity.isInvisible = pair.Integer() == 1;
        break;
    default:
        break;
    }
}

} // namespace

// True when another element follows. Its pair with code 0 has been read by then and is still in
// file.Pair(), where the caller finds the name. At the end of the file the result is false, but
// the pairs gathered until then are kept and belong to the last element.
bool ReadDxfElementPairs(DxfPairReader& file, std::string_view name, DxfPairs& pairs)
{
    const bool hasVertices = EqualNoCase(name, "POLYLINE");
    // Newer texts carry their columns as an element in the element, whose codes mean other things.
    constexpr int embeddedElement = 101;
    bool isEmbedded = false;
    pairs.Clear();
    while (file.Next()) {
        const DxfPair& pair = file.Pair();
        if (pair.code == 0 && !(hasVertices && (pair.Is(0, "VERTEX") || pair.Is(0, "SEQEND"))))
            return true;
        // Code 101 and what follows it are left out up to the next code 0, which begins a record
        // of its own.
        isEmbedded = pair.code != 0 && (isEmbedded || pair.code == embeddedElement);
        if (!isEmbedded)
            pairs.Add(pair);
    }
    return false;
}

bool IsReadDxfEntity(std::string_view name)
{
    return std::ranges::any_of(readers, [name](const auto& reader) { return EqualNoCase(name, reader.first); });
}

Result<CQvDxfEntity> ReadDxfEntity(std::string_view name, const DxfPairs& pairs)
{
    for (const auto& [known, read] : readers)
        if (EqualNoCase(name, known)) {
            std::optional<CQvDxfEntity> entity = read(pairs);
            return entity ? Result<CQvDxfEntity>(*std::move(entity)) : Unreadable(name, pairs);
        }
    // A name that is not in the table is no error and gives an empty entity.
    return CQvDxfEntity();
}

// Vertices have layers and colours too, but those of the whole element count.
void ReadCommonParts(CQvDxfGraphEntity& entity, const DxfPairs& pairs)
{
    bool hasTrueColour = false;
    for (std::size_t i = 0; i < pairs.Size() && pairs[i].code != 0; ++i)
        if (!pairs[i].value.empty())
            ReadCommonPart(entity, pairs[i], hasTrueColour);
}

bool ReadPoint(CQvPoint3& point, const DxfPair& pair, int first)
{
    // An empty value leaves the coordinate as it was, so a point without values stays null.
    if (pair.value.empty())
        return false;
    if (pair.code == first)
        point.y = pair.Real();
    else if (pair.code == first + 10)
        point.x = pair.Real();
    else if (pair.code == first + 20)
        point.z = pair.Real();
    else
        return false;
    return true;
}

bool DxfNormal::Read(const DxfPair& pair)
{
    if ((pair.code != 210 && pair.code != 220 && pair.code != 230) || pair.value.empty())
        return false;
    parts_[(pair.code - 210) / 10] = pair.Real();
    return true;
}

CDxfTransf DxfNormal::Transformation() const
{
    // A normal that lacks one of its parts counts as not given.
    return parts_[0] && parts_[1] && parts_[2] ? CDxfTransf({*parts_[0], *parts_[1], *parts_[2]}) : CDxfTransf();
}

} // namespace qv

// Joins a piece to a line whichever way round either of them was read. With a line from A to B, a
// piece from C to B is reversed and added behind B. For a piece from A to C the line itself is
// reversed, which gives B, A, C. Where no ends meet, the points are added as they are and a
// straight line bridges the gap.
void AppendPointArr(QvPoints3& target, QvPoints3 source)
{
    const auto meet = [](const CQvPoint3& a, const CQvPoint3& b) { return a.EqualsXY(b, qv::SamePlace); };
    if (source.empty())
        return;
    if (target.empty()) {
        target = std::move(source);
        return;
    }
    const bool atEnd = meet(target.back(), source.front()) || meet(target.back(), source.back());
    const bool atStart = !atEnd && (meet(target.front(), source.front()) || meet(target.front(), source.back()));
    if (atStart)
        target = GMChngPolylineDirect(std::move(target));
    if (atEnd || atStart) {
        if (!meet(target.back(), source.front()))
            source = GMChngPolylineDirect(std::move(source));
        // The common point is kept once, in the copy of the piece, since that one carries the flag
        // of an arc beginning there.
        target.pop_back();
    }
    target.insert(target.end(), source.begin(), source.end());
}
