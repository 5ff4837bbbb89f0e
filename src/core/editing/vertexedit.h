// The vertices of the line or area that an ObjectEdit holds: one list of rows, with undo. Its working copy always holds
// what the rows hold, and what others change there becomes a step like any other.
#pragma once

#include "core/editing/objectedit.h"
#include "core/editing/vertexlists.h"
#include "qvcommon/geometry/edgeruns.h"

#include <functional>
#include <optional>
#include <span>
#include <vector>

namespace qv {

// What the code of an object allows its vertices.
struct VertexRules
{
    VertexRules() = default;
    VertexRules(const CGCodeRegister& codes, const CODESTC& code);

    bool takesVertexPoints = false;  // plain points made at a position
    bool takesPointObjects = false;  // points with a record of their own
    bool hasVertexPointCode = false; // a plain point stays one; else it takes the code that the object wants
    bool allowsEdges = false;
    bool allowsAxis = false;
    bool allowsArcs = false;
    bool allowsGaps = false;
    bool hasTwoLists = false;
    bool isDirectional = false;
    bool isArea = false;
    // Every combination of edges and arc start that a vertex may have, in the order in which lists offer them.
    std::vector<VertexFlags> marks;
    std::vector<VertexGeometry> geometries; // likewise; empty with one list only
};

struct EditedVertex
{
    std::uint32_t point = 0;
    VertexFlags flags;
    VertexGeometry geometry = VertexGeometry::Plain;

    friend bool operator==(const EditedVertex&, const EditedVertex&) = default;
};

class VertexEdit
{
public:
    // Rows from `from` on were replaced.
    struct RowChange
    {
        std::size_t from = 0, removed = 0, inserted = 0;
    };
    using Listener = std::function<void(const RowChange& change)>;
    using Rows = std::vector<std::size_t>; // ascending; one beyond the last vertex means "what is inserted next"

    static constexpr VertexFlags Marks = VertexFlag::ArcStart | AnyEdge;

    // The edit must outlive this.
    explicit VertexEdit(ObjectEdit& edit);
    VertexEdit(const VertexEdit&) = delete;
    VertexEdit& operator=(const VertexEdit&) = delete;
    void SetListener(Listener listener) { listener_ = std::move(listener); }

    const VertexRules& GetRules() const { return rules_; }
    const std::vector<EditedVertex>& GetVertices() const { return vertices_; }
    const MapObject* GetPoint(std::size_t row) const; // null when it is gone
    // On the ground, from the vertex before; nothing at the start of a contour.
    std::optional<double> GetSideLength(std::size_t row) const;

    // Where the next vertex goes, before that row; without one at the end.
    std::optional<std::size_t> GetCurrent() const { return current_; }
    void SetCurrent(std::optional<std::size_t> row);
    // The vertex after which the next one goes.
    const MapObject* GetPreviousPoint() const;

    // What the rows have in common, or nothing.
    std::optional<VertexFlags> GetCommonMarks(const Rows& rows) const;
    std::optional<bool> GetCommonGap(const Rows& rows) const;
    std::optional<VertexGeometry> GetCommonGeometry(const Rows& rows) const;

    // --- Changes. Each is one step for Undo; false: nothing changed.
    bool Insert(OBJHANDLE point);
    bool InsertAt(const CQvPoint2& position); // false: there can be no point
    bool InsertCircle(const CQvPoint2& centre, double radius);
    bool SetMarks(const Rows& rows, VertexFlags marks);
    bool SetGap(const Rows& rows, bool isGap);
    bool SetGeometry(const Rows& rows, VertexGeometry geometry);
    bool Remove(const Rows& rows);
    // Two and more rows exchange their points and keep their marks; else the whole geometry runs the other way.
    bool Reverse(const Rows& rows);
    // Only plain vertex points move; the vertices then stand on new ones.
    bool Move(const Rows& rows, const CQvPoint2& from, const CQvPoint2& to);
    // Adds the geometry of another line or area. False: they do not fit.
    bool Join(const MapObject& other);
    // To what came from the centre. False without an original version.
    bool RevertGeometry();

    bool CanUndo() const { return !undo_.empty(); }
    bool CanRedo() const { return !redo_.empty(); }
    bool Undo();
    bool Redo();

    std::optional<std::size_t> FindRow(OBJHANDLE point) const;
    // The later row of the side between two points.
    std::optional<std::size_t> FindSide(OBJHANDLE from, OBJHANDLE to) const;

private:
    struct Step
    {
        std::size_t from = 0;
        std::vector<EditedVertex> before, after;
        std::optional<std::size_t> current; // of the state that the step leads back to
    };

    std::vector<EditedVertex> ReadRows() const;
    void WriteObject();
    void EditTold(EditedParts parts);
    void StartAnew();
    template <typename Change>
    void ChangeObject(Change change);
    OBJHANDLE MakePoint(const CQvPoint2& position) { return edit_.AddPoint(position, {.checkPosition = true}); }
    MapObject WithAdmittedPoints(MapObject object);
    void MarkRingStarts(std::vector<EditedVertex>& vertices) const;
    struct Ring
    {
        std::size_t first = 0, last = 0; // two rows on one point
    };
    std::vector<Ring> FindRings() const;
    void CloseRings(std::vector<EditedVertex>& vertices) const;
    void StraightenArcsAt(std::vector<EditedVertex>& vertices, std::size_t row) const;
    EditedVertex NewVertex(OBJHANDLE point) const;
    bool InsertRows(std::vector<EditedVertex> added);
    bool Apply(std::vector<EditedVertex> next, std::optional<std::size_t> current);
    template <typename Edit>
    bool EditRows(const Rows& rows, Edit edit);
    void Replace(std::size_t from, std::size_t count, const std::vector<EditedVertex>& rows);
    bool StepBack(std::vector<Step>& source, std::vector<Step>& target);

    ObjectEdit& edit_;
    const CGDatabase& database_;
    ObjectEdit::Subscription subscription_;
    bool isChanging_ = false; // the edit tells of what was done here
    Listener listener_;
    VertexRules rules_;
    std::vector<EditedVertex> vertices_;
    std::optional<std::size_t> current_;
    EditedVertex pattern_; // marks of what is inserted at the end
    std::vector<Step> undo_, redo_;
};

} // namespace qv
