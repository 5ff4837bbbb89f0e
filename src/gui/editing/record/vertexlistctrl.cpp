/*
 * Shows the vertices as a virtual list: no cell text is stored, but GetDisplayInfo makes it from
 * vertices_ whenever a cell is asked for. MakeColumns must run first, as it sets the code and the
 * columns that the cells are made from. ShowRows then sets the number of rows, and has to be
 * called again when that changes.
 */
#include "gui/editing/record/vertexlistctrl.h"

#include "qvcommon/text/format.h"

using namespace Qt::StringLiterals;

VertexListCtrl::VertexListCtrl(const CGDatabase& database, const qv::VertexEdit& vertices, QWidget* parent)
    : CQvListCtrlEx(parent), database_(database), vertices_(vertices)
{
}

void VertexListCtrl::MakeColumns(const CODESTC& code)
{
    // Only the pointer is kept, for the names of geometries in GetDisplayInfo, so the code must
    // outlive its use here.
    code_ = &code;
    while (GetColumnCount() > 0)
        DeleteColumn(GetColumnCount() - 1);
    columns_.clear();
    const auto add = [this](Column column, const QString& title, int width, bool right = true, QString tip = {}) {
        // Maps the index of a column to its meaning, since optional columns shift the rest: Gap is
        // at 6 without Geometry and at 7 with it.
        columns_.push_back(column);
        // The order of the vertices is the shape: nothing to sort.
        InsertColumn({.title = title,
                      .width = width,
                      .sortAs = SortAs::Nothing,
                      .right = right,
                      .tooltip = tip.isEmpty() ? title : tip});
    };
    const qv::VertexRules& rules = vertices_.GetRules();
    add(Column::Number, u"Lp."_s, 34, false);
    add(Column::Code, u"Kod"_s, 68, false);
    add(Column::Name, u"Nazwa"_s, 60);
    add(Column::X, u"X"_s, 80);
    add(Column::Y, u"Y"_s, 80);
    add(Column::Side, u"Bok"_s, 44);
    if (rules.hasTwoLists)
        add(Column::Geometry, u"Rodzaj"_s, 30);
    if (rules.allowsGaps)
        add(Column::Gap, u"Niew."_s, 36, false, u"Niewidoczne połączenie"_s);
    add(Column::Marks, u"Typ"_s, 32);
}

void VertexListCtrl::ShowRows(bool isEditable)
{
    // The flag counts as 1: five vertices give six rows while editable, the last one for adding.
    UpdateVirtualSize(static_cast<int>(vertices_.GetVertices().size()) + isEditable);
}

std::string VertexListCtrl::Metres(double value) const
{
    // With two decimals set, 7.5 becomes 7.50.
    return qv::Format("%.*lf", database_.GetSettings().coordinateDecimals, value);
}

std::string VertexListCtrl::PointText(const MapObject* point, Column column) const
{
    // A vertex without a point shows a star as its code and leaves name and coordinates blank.
    if (!point)
        return column == Column::Code ? "*" : "";
    switch (column) {
    case Column::Code:
        return point->IsVertexPoint() ? std::string() : point->code->name;
    case Column::Name:
        return point->IsVertexPoint() ? std::string() : database_.GetObjectName(*point);
    default:
        return Metres(column == Column::X ? point->position.x : point->position.y);
    }
}

ListCell VertexListCtrl::GetDisplayInfo(int dataRow, int columnIndex)
{
    const auto row = static_cast<std::size_t>(dataRow);
    const Column column = columns_[static_cast<std::size_t>(columnIndex)];
    const std::vector<qv::EditedVertex>& vertices = vertices_.GetVertices();
    // The extra row behind the last vertex must be caught before vertices is indexed.
    if (row >= vertices.size())
        return {column == Column::Number ? "   >" : ""};
    const qv::EditedVertex& vertex = vertices[row];
    switch (column) {
    case Column::Number:
        return {std::to_string(row + 1)};
    case Column::Side: {
        const auto length = vertices_.GetSideLength(row);
        return {length ? Metres(*length) : std::string()};
    }
    case Column::Geometry:
        return {VertexGeometryName(vertex.geometry, *code_, true)};
    case Column::Gap:
        return {VertexStarMark(vertex.flags)};
    case Column::Marks:
        return {VertexArrowMark(vertex.flags) + VertexEdgeFlagsName(vertex.flags, true)};
    default:
        return {PointText(vertices_.GetPoint(row), column)};
    }
}
