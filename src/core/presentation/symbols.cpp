/*
 * Works out which symbols an object shows and where, from the primitives of its code. For one
 * object a builder finds the picture of each primitive, reads the shape once and adds a symbol for
 * each placement that applies; the user's placements for the current scale then hide, move or turn
 * the results. Rows along lines get just one entry here, without a position, and their inserts are
 * computed from it elsewhere. The same search for pictures also serves the report of undefined
 * symbols, which runs it over the objects of the job in parallel blocks.
 */
#include "core/presentation/symbols.h"

#include "core/attributes/objectdescformat.h"
#include "core/database/geometry.h"
#include "core/presentation/fillgrid.h"
#include "core/presentation/maptexts.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/geometry/contours.h"
#include "qvcommon/geometry/edgeruns.h"
#include "qvcommon/geometry/labelpoints.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>
#include <mutex>
#include <optional>
#include <set>
#include <span>

namespace qv {

namespace {

struct FoundSymbol
{
    const def_symbol* symbol = nullptr;
    std::string missing; // the name that no set defines
};

// There are three outcomes: an empty name gives neither symbol nor missing name, a defined one
// gives its picture, and any other gives the replacement together with the name to report. The
// symbol can still be null when the common set has no replacement, so callers have to test it.
FoundSymbol FindSymbol(const CGDatabase& database, const MapObject& object, const CODEPRIMITIVESTC& primitive)
{
    const CGCodeRegister& codes = database.GetRegister();
    std::string name = FormatObject(database, object, primitive.symbol).value;
    if (name.empty())
        return {};
    if (const def_symbol* symbol = codes.GetScaleSymbolDef(name))
        return {symbol, {}};
    // A fill needs no picture, whatever name it has.
    if (primitive.placement == SymbolPlacements(SymbolPlacement::Fill))
        name.clear();
    return {codes.GetCommonSymbolDef(ReplacementSymbol), std::move(name)};
}

double WidthOf(const def_symbol& symbol)
{
    return symbol.highest.x - symbol.lowest.x;
}

// Symbols at vertices skip the points marked as lying on an arc; otherwise a curve drawn as many
// short chords would get a symbol at each of them.
bool IsCorner(const CQvPoint3& point)
{
    return !point.flags.Has(VertexFlag::OnArc);
}

// Serves one object and one call of Build, which moves the symbols out. The object needs a code,
// as Build reads its primitives without a test; BuildCodePresentation sees to that.
class SymbolBuilder
{
public:
    SymbolBuilder(const CGDatabase& database, const MapObject& object) : database_(database), object_(object) {}

    std::vector<OBJSYMBSTC> Build()
    {
        const std::vector<CODEPRIMITIVESTC>& primitives = object_.code->presentation.primitives;
        for (const CODEPRIMITIVESTC& primitive : primitives) {
            const def_symbol* symbol = FindSymbol(database_, object_, primitive).symbol;
            if (!symbol)
                continue;
            // lastSymbol_ is still null until the first picture is found, so the shape is read
            // once, and not at all for an object without pictures.
            if (!lastSymbol_)
                ReadShape();
            // Both have to be set before Place, because Add copies them into every symbol and the
            // length checks measure the width of lastSymbol_.
            lastPrimitive_ = &primitive;
            lastSymbol_ = symbol;
            Place(primitive);
        }
        // The single symbol takes the last primitive that had a picture. lastSymbol_ also proves
        // that the list of primitives is not empty, which IsSmallForGrid relies on when it reads
        // the first one.
        if (symbols_.empty() && lastSymbol_ && IsSmallForGrid(primitives))
            Add(GetLabelPoint(database_, object_).position, 0, true);
        return std::move(symbols_);
    }

private:
    // A point becomes an outline of one vertex, or an empty one if it has no position. Other kinds
    // get their visible vertices with arcs cut into chords. The axis is filled just for lines with
    // edges and the direction just for areas; for the rest they stay empty and 0.
    void ReadShape()
    {
        if (object_.Kind() == ObjectKind::Point) {
            if (!object_.position.IsNull())
                outline_ = {CQvPoint3(object_.position)};
            return;
        }
        const PartList<VERTSTC> vertices = object_.Parts().visible;
        outline_ = VerticesToPolyline(database_, vertices, object_.Kind(), UsualArcStep);
        const bool hasEdges = !vertices.empty() && vertices.front().flags.HasAny(AnyEdge);
        if (object_.Kind() == ObjectKind::Line && hasEdges)
            axis_ = VerticesToPolyline(database_, vertices, ObjectKind::Line, UsualArcStep, EdgeMode::Axis);
        if (object_.Kind() == ObjectKind::Area)
            direction_ = GMPolyDirection(outline_);
    }

    // An area in which not one symbol of its grid has room still shows one.
    bool IsSmallForGrid(const std::vector<CODEPRIMITIVESTC>& primitives) const
    {
        const CODEPRIMITIVESTC& first = primitives.front();
        // The ring repeats its first point at the end, so more than 3 points means at least a
        // triangle.
        return object_.Kind() == ObjectKind::Area && outline_.size() > 3 && first.grid &&
               first.placement.Has(SymbolPlacement::LabelPoint) &&
               std::ranges::all_of(primitives, [&](const CODEPRIMITIVESTC& other) {
                   return other.symbol.GetText() == first.symbol.GetText();
               });
    }

    // The entry borrows the primitive from the code and the picture from the register, so it must
    // not be used after either of them is replaced.
    void Add(const CQvPoint2& position, double angle, bool upright = false)
    {
        OBJSYMBSTC symbol;
        symbol.primitive = lastPrimitive_;
        symbol.symbol = lastSymbol_;
        symbol.position = position;
        symbol.angle = GMNormalizeAngle(angle);
        symbol.upright = upright;
        symbols_.push_back(symbol);
    }

    // Placements are flags and several may be set, so one primitive can add symbols by more than
    // one of these rules.
    void Place(const CODEPRIMITIVESTC& primitive)
    {
        const SymbolPlacements placement = primitive.placement;
        const bool isArea = object_.Kind() == ObjectKind::Area;
        // The last test compares the whole set: Fill alone anchors a symbol in an area, but Fill
        // combined with another placement does not.
        const bool isAnchor =
            placement.Has(SymbolPlacement::LabelPoint) ||
            (isArea && (placement.Has(SymbolPlacement::TurnedArea) || placement == SymbolPlacement::Fill));
        if (isAnchor && !primitive.grid)
            PlaceAtLabelPoint(primitive);
        if (placement.Has(SymbolPlacement::LabelPoint) && primitive.grid && isArea && outline_.size() > 3)
            for (const CQvPoint2& point :
                 SymbolsInGrid(outline_, GetLabelPoint(database_, object_).position, *primitive.grid, *lastSymbol_))
                Add(point, 0, true);
        const bool bothSides = placement.Has(SymbolPlacement::BothSides);
        if (placement.Has(SymbolPlacement::Start))
            PlaceAtEnd(false, bothSides);
        if (placement.Has(SymbolPlacement::End))
            PlaceAtEnd(true, bothSides);
        if (outline_.size() >= 3) {
            if (placement.Has(SymbolPlacement::EveryVertex))
                PlaceOnBisectors();
            if (placement.Has(SymbolPlacement::InnerVertices))
                for (std::size_t i = 1; i + 1 < outline_.size(); ++i)
                    if (IsCorner(outline_[i]))
                        Add(outline_[i], GMVectAngle(outline_[i], outline_[i + 1]));
            if (bothSides)
                PlaceOnBothSides();
            if (placement.Has(SymbolPlacement::LongestSegment))
                PlaceOnLongestSegment();
        }
        // Stands for the whole row. PlaceSymbolRow takes the primitive and the picture from this
        // entry and computes the real positions, so the empty position is not a place to draw at.
        if (placement.HasAny(SymbolPlacement::AlongLine | SymbolPlacement::Band))
            Add({}, 0);
    }

    void PlaceAtLabelPoint(const CODEPRIMITIVESTC& primitive)
    {
        const bool isArea = object_.Kind() == ObjectKind::Area;
        // An area of two points encloses nothing and gets no symbol, while one of a single point
        // gets it on that point, facing east.
        if (outline_.empty() || (isArea && outline_.size() == 2))
            return;
        CQvPoint2 position = outline_.front();
        double angle = East;
        if (outline_.size() > 1 && isArea) {
            position = GetLabelPoint(database_, object_).position;
            if (primitive.placement.Has(SymbolPlacement::TurnedArea))
                angle = DirectionOfFirstEdge();
        } else if (outline_.size() > 1) {
            // Upright symbols stand at the label point. The others stand on the line itself and
            // follow its azimuth there; if no such place is found, they use the label point and
            // face east.
            const auto place = GMInsPntLine(outline_);
            position = primitive.upright || !place ? GetLabelPoint(database_, object_).position : place->point;
            angle = place ? place->azimuth : East;
        }
        if (!position.IsNull())
            Add(position, primitive.upright ? 0 : angle, primitive.upright);
    }

    // The direction from the first marked vertex to the next marked one, which need not be its
    // neighbour. With fewer than two marked vertices it is east.
    double DirectionOfFirstEdge() const
    {
        const auto isMarked = [](const CQvPoint3& point) { return point.flags.Has(VertexFlag::FirstEdge); };
        const auto first = std::ranges::find_if(outline_, isMarked);
        if (first == outline_.end())
            return East;
        const auto second = std::find_if(first + 1, outline_.end(), isMarked);
        return second == outline_.end() ? East : GMVectAngle(*first, *second);
    }

    bool IsLongEnough(const CQvPoint3& from, const CQvPoint3& to) const
    {
        // Twice the width leaves room for two symbols that face each other from both ends of a
        // segment: one 3 wide needs a segment of at least 6.
        return !from.flags.Has(VertexFlag::Gap) && GMVectLen(from, to) >= 2 * WidthOf(*lastSymbol_);
    }

    void PlaceAtEnd(bool atLast, bool checksLength)
    {
        // A line with two edges has its ends on the axis between them, not on a vertex of one
        // edge.
        const QvPoints3& line = axis_.size() >= 2 ? axis_ : outline_;
        if (line.size() < 2)
            return;
        const CQvPoint3& from = atLast ? line[line.size() - 2] : line[0];
        const CQvPoint3& to = atLast ? line.back() : line[1];
        if (from.flags.Has(VertexFlag::Gap) || (checksLength && !IsLongEnough(from, to)))
            return;
        // Start and end symbols both look the way the line was drawn. With BothSides the one at
        // the end looks back instead, so that both point into the line.
        Add(atLast ? to : from, atLast && checksLength ? GMVectAngle(to, from) : GMVectAngle(from, to));
    }

    void PlaceOnBisectors()
    {
        const auto bisector = [](const CQvPoint2& before, const CQvPoint2& at, const CQvPoint2& after) {
            const double back = GMVectAngle(at, before);
            const double ahead = GMVectAngle(at, after);
            // The full circle keeps the bisector in the sector that runs from `back` up to
            // `ahead`. With back 270 and ahead 0 degrees the half is (270 + 0 + 360) / 2 = 315;
            // without the addition it would be 135, the opposite side.
            return (back + ahead + (back > ahead ? FullCircle : 0)) / 2 + Pi / 2;
        };
        if (object_.Kind() != ObjectKind::Area) {
            // They look to the inside of the turn, as those of an outline do, whichever way the line was drawn.
            QvPoints3 ring = outline_;
            // The line is closed for this test only, to learn which way it turns. Its two ends get
            // no symbol, as they have no second neighbour.
            ring.push_back(ring.front());
            const double turn = GMPolyDirection(ring) >= 1 ? Pi : 0;
            for (std::size_t i = 1; i + 1 < outline_.size(); ++i)
                if (IsCorner(outline_[i]))
                    Add(outline_[i], bisector(outline_[i - 1], outline_[i], outline_[i + 1]) + turn);
            return;
        }
        for (const Vertices contour : ContoursOf(outline_)) {
            const std::size_t corners = contour.size() - 1; // the last one closes the ring
            const bool isHole = contour.front().flags.Has(VertexFlag::Hole);
            const bool turnsLeft = GMPolyDirection(contour) >= 1;
            // At corner 0 of a ring with 4 corners the one before is (0 + 4 - 1) % 4 = 3, which
            // passes over the closing copy of corner 0. At corner 3 the point after is that copy,
            // so i + 1 stays in range.
            for (std::size_t i = 0; i < corners && corners >= 3; ++i)
                if (IsCorner(contour[i]))
                    Add(contour[i], bisector(contour[(i + corners - 1) % corners], contour[i], contour[i + 1]) +
                                        (turnsLeft != isHole ? Pi : 0));
        }
    }

    // A corner gets up to two symbols, one facing each neighbour. With a symbol 3 wide, a segment
    // of 10 before the corner and one of 4 after it, only the first is placed. The ends of a line
    // are left to PlaceAtEnd.
    void PlaceOnBothSides()
    {
        for (std::size_t i = 1; i + 1 < outline_.size(); ++i) {
            if (!IsCorner(outline_[i]))
                continue;
            if (IsLongEnough(outline_[i - 1], outline_[i]))
                Add(outline_[i], GMVectAngle(outline_[i], outline_[i - 1]));
            if (IsLongEnough(outline_[i], outline_[i + 1]))
                Add(outline_[i], GMVectAngle(outline_[i], outline_[i + 1]));
        }
    }

    void PlaceOnLongestSegment()
    {
        std::size_t longest = 0;
        double length = 0;
        for (std::size_t i = 1; i < outline_.size(); ++i) {
            // A segment counts if both its ends belong to the first edge. Of equally long ones the
            // first wins, and index 0 means that none was found, as segments are numbered from 1
            // by their end.
            const bool isOfEdge = (outline_[i - 1].flags & outline_[i].flags).Has(VertexFlag::FirstEdge);
            if (isOfEdge && GMVectLen(outline_[i - 1], outline_[i]) > length) {
                longest = i;
                length = GMVectLen(outline_[i - 1], outline_[i]);
            }
        }
        if (longest == 0)
            return;
        const CQvPoint2& from = outline_[longest - 1];
        const CQvPoint2& to = outline_[longest];
        // The angle of an area is reversed according to the direction of its ring, so that the
        // symbol faces the same side whichever way the outline was drawn.
        const bool isTurned = object_.Kind() == ObjectKind::Area && direction_ != -1;
        Add(Middle(from, to), isTurned ? GMVectAngle(to, from) : GMVectAngle(from, to));
    }

    const CGDatabase& database_;
    const MapObject& object_;
    QvPoints3 outline_;
    QvPoints3 axis_; // of a line with two edges
    int direction_ = 0;
    const CODEPRIMITIVESTC* lastPrimitive_ = nullptr;
    const def_symbol* lastSymbol_ = nullptr;
    std::vector<OBJSYMBSTC> symbols_;
};

// Values that the placement does not give leave the computed ones: a null position, or an angle
// outside 0 up to but not including the full circle, such as -1. The upright flag is taken over in
// both cases and comes last, as it overrides any angle.
void Apply(const SYMBPLACESTC& placement, OBJSYMBSTC& symbol)
{
    if (placement.kind == SYMBPLACESTC::Kind::Hidden) {
        symbol.drawn = false;
        return;
    }
    if (!placement.position.IsNull())
        symbol.position = placement.position;
    const double angle = placement.parameters[1];
    if (angle >= 0 && angle < FullCircle)
        symbol.angle = angle;
    symbol.upright = (placement.flags & 1) != 0;
    if (symbol.upright)
        symbol.angle = 0;
}

} // namespace

const def_symbol* GetSymbolDef(const CGDatabase& database, std::string_view name)
{
    const CGCodeRegister& codes = database.GetRegister();
    if (const def_symbol* symbol = codes.GetScaleSymbolDef(name))
        return symbol;
    const def_symbol* common = codes.GetCommonSymbolDef(name);
    return common ? common : database.Drawing().FindBlockDef(name);
}

std::vector<OBJSYMBSTC> BuildCodePresentation(const CGDatabase& database, const MapObject& object)
{
    using Kind = SYMBPLACESTC::Kind;
    if (!object.code || object.Kind() == ObjectKind::Info || object.code->presentation.primitives.empty())
        return {};
    std::vector<OBJSYMBSTC> symbols = SymbolBuilder(database, object).Build();
    const std::string_view scale = database.GetScaleName();
    for (const SYMBPLACESTC& placement : object.Parts().symbolPlacements) {
        const bool isForSymbol = placement.kind == Kind::Hidden || placement.kind == Kind::Moved ||
                                 placement.kind == Kind::MovedSingleVertex;
        if (!isForSymbol || placement.scaleName != scale)
            continue;
        // One placement changes all symbols of its primitive, and of any other whose key has the
        // same lowest byte, for instance 1 and 257. If several fit, they are applied in stored
        // order and the later values win.
        for (OBJSYMBSTC& symbol : symbols)
            if (PlacementKey(*symbol.primitive) == placement.key)
                Apply(placement, symbol);
    }
    return symbols;
}

std::string GetMissingSymbolsText(const CGDatabase& database, const ProgressFunction& goesOn)
{
    // Most codes have one symbol for all objects, and the first one tells for the others.
    const auto isSameForAll = [](const std::string& format) {
        // True for a single quoted text such as 'ABC', whose second quote is the last character.
        // 'A'+'B' has its second quote at index 2 of 7 characters and is worked out for each
        // object.
        return format.size() > 2 && format.front() == '\'' && format.find('\'', 1) == format.size() - 1;
    };
    constexpr std::size_t blockSize = 4096;
    std::set<std::string> names;
    std::mutex lock;
    for (const auto& code : database.GetRegister().GetCodes())
        for (const CODEPRIMITIVESTC& primitive : code->presentation.primitives) {
            std::span<const OBJHANDLE> objects = database.GetObjectsOfCode(*code);
            if (isSameForAll(primitive.symbol.GetText()))
                objects = objects.first(std::min<std::size_t>(objects.size(), 1));
            // Runs on several threads at once. Each block collects names in its own set and takes
            // the lock just for the merge, so the search itself does not wait for other blocks.
            const auto find = [&](std::size_t begin, std::size_t end) {
                std::set<std::string> found;
                for (const OBJHANDLE object : objects.subspan(begin, end - begin))
                    found.insert(FindSymbol(database, *database.GetObjectByHandle(object), primitive).missing);
                const std::scoped_lock guard(lock);
                names.merge(found);
            };
            ForBlocks(objects.size(), blockSize, find, goesOn);
        }
    names.erase(""); // of the objects whose symbol is there
    std::string text;
    for (const std::string& name : names)
        text += (text.empty() ? "" : ", ") + name;
    return text.empty() ? text
                        : "Brak definicji symboli: " + text + ". Zastąpiono symbolem '"_pl +
                              std::string(ReplacementSymbol) + "'.";
}

} // namespace qv
