// The vertices as rows. Behind the last one stands, while they are edited, the place of the next one.
#pragma once

#include "core/editing/vertexedit.h"
#include "qvcontrols/lists/qvlistctrlex.h"

class VertexListCtrl : public CQvListCtrlEx
{
    Q_OBJECT

public:
    VertexListCtrl(const CGDatabase& database, const qv::VertexEdit& vertices, QWidget* parent = nullptr);

    // Columns follow what the code of the object allows.
    void MakeColumns(const CODESTC& code);
    void ShowRows(bool isEditable);

    ListCell GetDisplayInfo(int dataRow, int column) override;

private:
    enum class Column
    {
        Number,
        Code,
        Name,
        X,
        Y,
        Side,
        Geometry,
        Gap,
        Marks
    };

    std::string PointText(const MapObject* point, Column column) const;
    std::string Metres(double value) const;

    const CGDatabase& database_;
    const qv::VertexEdit& vertices_;
    const CODESTC* code_ = nullptr;
    std::vector<Column> columns_;
};
