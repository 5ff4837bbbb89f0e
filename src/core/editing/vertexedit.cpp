#include "core/editing/vertexedit.h"

#include "core/database/geometry.h"
#include "core/editing/objectparts.h"
#include "core/register/coderegister.h"
#include "qvcommon/geometry/edgeruns.h"

#include <algorithm>

namespace qv {

namespace {

std::vector<VertexFlags> OfferedMarks(const VertexRules& rules, bool hasSecondEdge)
{
    std::vector<VertexFlags> edges;
    if (rules.allowsEdges)
        edges.push_back(VertexFlag::FirstEdge);
    if (rules.allowsEdges && hasSecondEdge)
        edges.insert(edges.end(), {VertexFlag::SecondEdge, AnyEdge});
    std::vector<VertexFlags> marks;
    if (rules.allowsAxis)
        marks.emplace_back();
    if (rules.allowsAxis && rules.allowsArcs)
        marks.push_back(VertexFlag::ArcStart);
    marks.insert(marks.end(), edges.begin(), edges.end());
    if (rules.allowsArcs)
        for (const VertexFlags edge : edges)
            marks.push_back(edge | VertexFlag::ArcStart);
    return marks;
}

template <typename Value, typename Get>
std::optional<Value> CommonValue(const VertexEdit::Rows& rows, Get get)
{
    if (rows.empty())
        return {};
    const Value first = get(rows.front());
    return std::ranges::all_of(rows, [&](std::size_t row) { return get(row) == first; }) ? std::optional(first)
                                                                                         : std::nullopt;
}

} // namespace

VertexRules::VertexRules(const CGCodeRegister& codes, const CODESTC& code)
{
    const auto takes = [&](CodeType type) {
        return std::ranges::any_of(code.vertexCodes, [&](int number) {
            const CODESTC* member = codes.GetCodeByNumber(number);
            return member && member->type == type;
        });
    };
    hasVertexPointCode = takes(CodeType::Vertex);
    takesVertexPoints = hasVertexPointCode || code.flags.Has(CodeFlag::SingleVertex);
    takesPointObjects = takes(CodeType::Point);
    allowsEdges = code.flags.HasAny(CodeFlag::EdgesPrimary | CodeFlag::EdgesVisible);
    allowsAxis = code.flags.HasAny(CodeFlag::PlainPrimary | CodeFlag::PlainVisible);
    allowsArcs = code.flags.Has(CodeFlag::Arcs);
    allowsGaps = code.flags.Has(CodeFlag::Gaps);
    hasTwoLists = code.flags.Has(CodeFlag::PrimaryList);
    isDirectional = code.flags.Has(CodeFlag::Directional);
    isArea = code.type == CodeType::Area;
    marks = OfferedMarks(*this, !isArea || !allowsAxis || code.flags.Has(CodeFlag::EdgeRules));
    if (hasTwoLists && !isDirectional)
        geometries.push_back(VertexGeometry::Plain);
    if (hasTwoLists)
        geometries.insert(geometries.end(), {VertexGeometry::Primary, VertexGeometry::Visible});
}

VertexEdit::VertexEdit(ObjectEdit& edit)
    : edit_(edit), database_(edit.Database()),
      subscription_(edit.Listen([this](EditedParts parts) { EditTold(parts); }))
{
    StartAnew();
}

void VertexEdit::EditTold(EditedParts parts)
{
    if (isChanging_)
        return;
    if (parts.Has(EditedPart::Object))
        StartAnew();
    else if (parts.Has(EditedPart::Vertices))
        Apply(ReadRows(), current_);
}

// Another object, or the same one after it was stored: there is nothing to go back to.
void VertexEdit::StartAnew()
{
    const RowChange change{0, vertices_.size(), 0};
    undo_.clear();
    redo_.clear();
    rules_ = edit_.IsOpen() ? VertexRules(database_.GetRegister(), *edit_.Object().code) : VertexRules();
    pattern_ = {};
    if (rules_.isDirectional && rules_.hasTwoLists)
        pattern_.geometry = VertexGeometry::Primary;
    else if (rules_.allowsEdges && !rules_.allowsAxis)
        pattern_.flags = VertexFlag::FirstEdge;
    vertices_ = ReadRows();
    MarkRingStarts(vertices_);
    current_ = vertices_.empty() ? std::optional<std::size_t>(0) : std::nullopt;
    if (listener_)
        listener_({0, change.removed, vertices_.size()});
}

template <typename Change>
void VertexEdit::ChangeObject(Change change)
{
    isChanging_ = true;
    edit_.Change(EditedPart::Vertices, change);
    isChanging_ = false;
}

// --- Rows and the object's two lists

std::vector<EditedVertex> VertexEdit::ReadRows() const
{
    std::vector<EditedVertex> rows;
    const PartsView parts = edit_.Object().Parts();
    const auto add = [&](PartList<VERTSTC> list, VertexGeometry geometry) {
        for (const VERTSTC& vertex : list)
            rows.push_back({vertex.point, vertex.flags, geometry});
    };
    if (!rules_.hasTwoLists) {
        add(parts.visible, VertexGeometry::Plain);
    } else if (!parts.primary.empty()) {
        add(parts.primary, VertexGeometry::Primary);
        add(parts.visible, VertexGeometry::Visible);
    } else {
        // The outline of such an area belongs into the other list.
        add(parts.visible, rules_.isDirectional ? VertexGeometry::Primary : VertexGeometry::Plain);
    }
    return rows;
}

void VertexEdit::WriteObject()
{
    StoredVertices primary, visible;
    for (const EditedVertex& vertex : vertices_)
        (vertex.geometry == VertexGeometry::Primary ? primary : visible).push_back({vertex.point, vertex.flags});
    ChangeObject([&](MapObject& object) {
        ObjectParts& parts = object.EditParts();
        parts.visible = std::move(visible);
        if (rules_.hasTwoLists)
            parts.primary = std::move(primary);
    });
}

// What is a hole shows only when the object is complete; until then a start keeps its mark.
void VertexEdit::MarkRingStarts(std::vector<EditedVertex>& vertices) const
{
    if (!rules_.isArea)
        return;
    auto start = vertices.begin();
    while (start != vertices.end()) {
        const auto end = std::find_if(start + 1, vertices.end(),
                                      [&](const EditedVertex& vertex) { return vertex.point == start->point; });
        const bool isRing = end != vertices.end();
        if (!isRing)
            start->flags = start->flags.Without(ContourStart);
        else if (!start->flags.HasAny(ContourStart))
            start->flags |= VertexFlag::OuterContour;
        const auto next = isRing ? end + 1 : end;
        for (auto inner = start + 1; inner != next; ++inner)
            inner->flags = inner->flags.Without(ContourStart);
        start = next;
    }
}

std::vector<VertexEdit::Ring> VertexEdit::FindRings() const
{
    std::vector<Ring> rings;
    for (std::size_t first = 0; rules_.isArea && first < vertices_.size(); ++first) {
        if (!vertices_[first].flags.HasAny(ContourStart))
            continue;
        std::size_t last = first + 1;
        while (last < vertices_.size() && vertices_[last].point != vertices_[first].point)
            ++last;
        if (last < vertices_.size())
            rings.push_back({first, last});
        first = last;
    }
    return rings;
}

// After other points came into the rows: else a ring would keep its old corner beside the new one.
void VertexEdit::CloseRings(std::vector<EditedVertex>& vertices) const
{
    for (const Ring& ring : FindRings()) {
        std::uint32_t &start = vertices[ring.first].point, &end = vertices[ring.last].point;
        if (start != vertices_[ring.first].point)
            end = start;
        else
            start = end;
    }
}

const MapObject* VertexEdit::GetPoint(std::size_t row) const
{
    return row < vertices_.size() ? database_.GetLiveObject(OBJHANDLE(ObjectKind::Point, vertices_[row].point))
                                  : nullptr;
}

std::optional<double> VertexEdit::GetSideLength(std::size_t row) const
{
    if (row == 0 || row >= vertices_.size() || vertices_[row].flags.HasAny(ContourStart))
        return {};
    const MapObject* from = GetPoint(row - 1);
    const MapObject* to = GetPoint(row);
    return from && to ? std::optional(GetGroundDistance(database_, from->position, to->position)) : std::nullopt;
}

// --- The current row and what is inserted there

void VertexEdit::SetCurrent(std::optional<std::size_t> row)
{
    current_ = row ? std::optional(std::min(*row, vertices_.size())) : std::nullopt;
}

const MapObject* VertexEdit::GetPreviousPoint() const
{
    const std::size_t next = current_.value_or(vertices_.size());
    return next > 0 ? GetPoint(next - 1) : nullptr;
}

EditedVertex VertexEdit::NewVertex(OBJHANDLE point) const
{
    EditedVertex vertex = pattern_;
    if (current_ && *current_ < vertices_.size()) {
        vertex = vertices_[*current_];
        vertex.flags = vertex.flags & AnyEdge;
    }
    vertex.point = point.Index();
    return vertex;
}

std::optional<VertexFlags> VertexEdit::GetCommonMarks(const Rows& rows) const
{
    return CommonValue<VertexFlags>(
        rows, [this](std::size_t row) { return (row < vertices_.size() ? vertices_[row] : pattern_).flags & Marks; });
}

std::optional<bool> VertexEdit::GetCommonGap(const Rows& rows) const
{
    return CommonValue<bool>(rows, [this](std::size_t row) {
        return (row < vertices_.size() ? vertices_[row] : pattern_).flags.Has(VertexFlag::Gap);
    });
}

std::optional<VertexGeometry> VertexEdit::GetCommonGeometry(const Rows& rows) const
{
    return CommonValue<VertexGeometry>(
        rows, [this](std::size_t row) { return (row < vertices_.size() ? vertices_[row] : pattern_).geometry; });
}

// --- Steps

void VertexEdit::Replace(std::size_t from, std::size_t count, const std::vector<EditedVertex>& rows)
{
    const auto place = vertices_.begin() + static_cast<std::ptrdiff_t>(from);
    const std::size_t common = std::min(count, rows.size());
    const auto rest = std::copy_n(rows.begin(), common, place);
    if (count > common)
        vertices_.erase(rest, place + static_cast<std::ptrdiff_t>(count));
    else
        vertices_.insert(rest, rows.begin() + static_cast<std::ptrdiff_t>(common), rows.end());
    WriteObject();
}

// Only the rows between the first and the last difference are kept for Undo: lists may be long.
bool VertexEdit::Apply(std::vector<EditedVertex> next, std::optional<std::size_t> current)
{
    MarkRingStarts(next);
    const auto [before, after] = std::ranges::mismatch(vertices_, next);
    const std::size_t from = static_cast<std::size_t>(before - vertices_.begin());
    std::size_t same = 0;
    const std::size_t atMost = std::min(vertices_.size(), next.size()) - from;
    while (same < atMost && vertices_[vertices_.size() - 1 - same] == next[next.size() - 1 - same])
        ++same;
    Step step{from,
              {before, vertices_.end() - static_cast<std::ptrdiff_t>(same)},
              {after, next.end() - static_cast<std::ptrdiff_t>(same)},
              current_};
    if (step.before.empty() && step.after.empty())
        return false;
    Replace(step.from, step.before.size(), step.after);
    const RowChange change{step.from, step.before.size(), step.after.size()};
    undo_.push_back(std::move(step));
    redo_.clear();
    SetCurrent(current);
    if (listener_)
        listener_(change);
    return true;
}

bool VertexEdit::StepBack(std::vector<Step>& source, std::vector<Step>& target)
{
    if (source.empty())
        return false;
    Step step = std::move(source.back());
    source.pop_back();
    Replace(step.from, step.after.size(), step.before);
    const RowChange change{step.from, step.after.size(), step.before.size()};
    std::swap(step.before, step.after);
    std::swap(step.current, current_);
    target.push_back(std::move(step));
    if (listener_)
        listener_(change);
    return true;
}

bool VertexEdit::Undo()
{
    return StepBack(undo_, redo_);
}

bool VertexEdit::Redo()
{
    return StepBack(redo_, undo_);
}

// --- Edits

bool VertexEdit::InsertRows(std::vector<EditedVertex> added)
{
    const std::size_t place = current_.value_or(vertices_.size());
    std::vector<EditedVertex> next = vertices_;
    next.insert(next.begin() + static_cast<std::ptrdiff_t>(place), added.begin(), added.end());
    for (const Ring& ring : FindRings()) {
        if (added.size() != 1 || place < ring.first || place >= ring.last)
            continue;
        // A ring goes on ending where it begins. When its start is drawn once more, that closes a contour of its own,
        // and what is left behind it is again one.
        constexpr std::size_t fewestCorners = 3;
        if (place == ring.first)
            next[ring.last + 1].point = added.front().point;
        else if (place >= ring.first + fewestCorners && added.front().point == vertices_[ring.first].point)
            next[ring.last + 1].point = vertices_[place].point;
    }
    return Apply(std::move(next), place + added.size());
}

bool VertexEdit::Insert(OBJHANDLE point)
{
    return point.Kind() == ObjectKind::Point && InsertRows({NewVertex(point)});
}

bool VertexEdit::InsertAt(const CQvPoint2& position)
{
    return Insert(MakePoint(position));
}

bool VertexEdit::InsertCircle(const CQvPoint2& centre, double radius)
{
    // Two arcs of three points, the second one from the far point back to the start.
    std::vector<EditedVertex> circle;
    for (const CQvPoint2 offset : {CQvPoint2{-radius, 0}, {radius, 0}, {0, radius}, {-radius, 0}}) {
        const OBJHANDLE point = MakePoint({centre.x + offset.x, centre.y + offset.y});
        if (!point)
            return false;
        circle.push_back(NewVertex(point));
        circle.back().flags.Set(VertexFlag::ArcStart, circle.size() <= 2);
    }
    // It is a contour of its own, wherever the user stood in another one.
    for (const Ring& ring : FindRings())
        if (current_ && *current_ > ring.first && *current_ <= ring.last)
            current_ = ring.last + 1;
    return InsertRows(std::move(circle));
}

template <typename Edit>
bool VertexEdit::EditRows(const Rows& rows, Edit edit)
{
    std::vector<EditedVertex> next = vertices_;
    for (const std::size_t row : rows)
        edit(row < next.size() ? next[row] : pattern_);
    return Apply(std::move(next), current_);
}

bool VertexEdit::SetMarks(const Rows& rows, VertexFlags marks)
{
    return EditRows(rows,
                    [marks](EditedVertex& vertex) { vertex.flags = vertex.flags.Without(Marks) | (marks & Marks); });
}

bool VertexEdit::SetGap(const Rows& rows, bool isGap)
{
    return EditRows(rows, [isGap](EditedVertex& vertex) { vertex.flags.Set(VertexFlag::Gap, isGap); });
}

bool VertexEdit::SetGeometry(const Rows& rows, VertexGeometry geometry)
{
    return rules_.hasTwoLists && EditRows(rows, [geometry](EditedVertex& vertex) { vertex.geometry = geometry; });
}

// Without the arcs that the vertex takes part in: they would bend over the next vertices.
void VertexEdit::StraightenArcsAt(std::vector<EditedVertex>& vertices, std::size_t row) const
{
    for (int before = 0; before < 2; ++before) {
        // A ring ends where it begins.
        if (vertices[row].flags.HasAny(ContourStart))
            row = static_cast<std::size_t>(
                std::find_if(vertices_.begin() + static_cast<std::ptrdiff_t>(row) + 1, vertices_.end(),
                             [&](const EditedVertex& vertex) { return vertex.point == vertices_[row].point; }) -
                vertices_.begin());
        if (row == 0 || row >= vertices.size() || vertices[row - 1].geometry != vertices[row].geometry)
            return;
        --row;
        vertices[row].flags = vertices[row].flags.Without(VertexFlag::ArcStart);
    }
}

bool VertexEdit::Remove(const Rows& rows)
{
    const auto isRemoved = [&rows](std::size_t row) { return std::ranges::binary_search(rows, row); };
    std::vector<EditedVertex> next = vertices_;
    // The corner where a ring begins is also its end, and goes there, too.
    for (const Ring& ring : FindRings()) {
        std::size_t start = ring.first;
        while (start < ring.last && isRemoved(start))
            ++start;
        next[ring.last].point = vertices_[start].point;
    }
    for (const std::size_t row : rows)
        if (row < next.size())
            StraightenArcsAt(next, row);
    std::size_t row = 0;
    std::erase_if(next, [&](const EditedVertex&) { return isRemoved(row++); });
    return Apply(std::move(next), current_);
}

bool VertexEdit::Reverse(const Rows& rows)
{
    Rows inner = rows;
    std::erase_if(inner, [this](std::size_t row) { return row >= vertices_.size(); });
    if (inner.size() >= 2) {
        std::vector<EditedVertex> next = vertices_;
        for (std::size_t i = 0; i < inner.size(); ++i)
            next[inner[i]].point = vertices_[inner[inner.size() - 1 - i]].point;
        CloseRings(next);
        return Apply(std::move(next), current_);
    }
    ChangeObject([](MapObject& object) {
        for (StoredVertices* list : {&object.EditParts().visible, &object.EditParts().primary})
            if (!list->empty())
                *list = Reversed(*list);
    });
    return Apply(ReadRows(), current_);
}

bool VertexEdit::Move(const Rows& rows, const CQvPoint2& from, const CQvPoint2& to)
{
    std::vector<EditedVertex> next = vertices_;
    for (const std::size_t row : rows) {
        const MapObject* point = GetPoint(row);
        if (!point || !point->IsVertexPoint())
            continue;
        const CQvPoint2 place{point->position.x + to.x - from.x, point->position.y + to.y - from.y};
        if (const OBJHANDLE moved = MakePoint(place))
            next[row].point = moved.Index();
    }
    CloseRings(next);
    return Apply(std::move(next), current_);
}

// The code that joins or reverts may bring points along that the object's code does not admit.
MapObject VertexEdit::WithAdmittedPoints(MapObject object)
{
    if (!HasForeignVertexPoints(database_, object))
        return object;
    const std::vector<int>& admitted = object.code->vertexCodes;
    for (StoredVertices* list : {&object.EditParts().visible, &object.EditParts().primary})
        for (VERTSTC& vertex : *list) {
            const MapObject* point = database_.GetVertexPoint(vertex);
            if (!point || std::ranges::find(admitted, point->code->number) != admitted.end())
                continue;
            if (const OBJHANDLE plain = MakePoint(point->position))
                vertex.point = plain.Index();
        }
    return object;
}

bool VertexEdit::Join(const MapObject& other)
{
    constexpr double widestGap = 10; // metres
    std::optional<MapObject> joined = TakeGeometryFromObject(database_, edit_.Object(), other, widestGap);
    if (!joined)
        return false;
    const bool goesOnAtEnd = current_ == vertices_.size();
    MapObject admitted = WithAdmittedPoints(std::move(*joined));
    ChangeObject([&](MapObject& object) { object = std::move(admitted); });
    std::vector<EditedVertex> next = ReadRows();
    const auto current = goesOnAtEnd ? std::optional(next.size()) : current_;
    return Apply(std::move(next), current);
}

bool VertexEdit::RevertGeometry()
{
    const MapObject* original = database_.GetObjectByHandle(edit_.Object().original);
    if (!original)
        return false;
    StoredVertices visible = original->Parts().visible, primary = original->Parts().primary;
    // The points of that version may be hidden copies themselves, or gone.
    for (StoredVertices* list : {&visible, &primary}) {
        for (VERTSTC& vertex : *list) {
            const MapObject* point = database_.GetObjectByHandle(OBJHANDLE(ObjectKind::Point, vertex.point));
            if (!point || point->IsLive())
                continue;
            const MapObject* live = database_.GetLiveVersion(*point);
            const bool isThere = live && live->IsLive() && live->active && live->position == point->position;
            const OBJHANDLE place = isThere ? live->handle : MakePoint(point->position);
            if (place)
                vertex.point = place.Index();
        }
    }
    ChangeObject([&](MapObject& object) {
        object.EditParts().visible = std::move(visible);
        object.EditParts().primary = std::move(primary);
    });
    Apply(ReadRows(), current_);
    return true;
}

// --- Finding

std::optional<std::size_t> VertexEdit::FindRow(OBJHANDLE point) const
{
    const auto found = std::ranges::find(vertices_, point.Index(), &EditedVertex::point);
    return found != vertices_.end() ? std::optional(static_cast<std::size_t>(found - vertices_.begin())) : std::nullopt;
}

std::optional<std::size_t> VertexEdit::FindSide(OBJHANDLE from, OBJHANDLE to) const
{
    for (std::size_t row = 1; row < vertices_.size(); ++row)
        if (vertices_[row - 1].point == from.Index() && vertices_[row].point == to.Index())
            return row;
    return {};
}

} // namespace qv
