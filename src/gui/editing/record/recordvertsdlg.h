// The page "Geometria" of the record: the vertices of a line or area, with what can be done to them in the list and on
// the map.
#pragma once

#include "core/editing/vertexedit.h"
#include "gui/editing/record/recordpage.h"
#include "gui/map/highlight.h"

#include <optional>

class CRecordVertsAddDlg;
class QCheckBox;
class QComboBox;
class QLabel;
class QPushButton;
class VertexListCtrl;

class CRecordVertsDlg : public qv::RecordPage
{
    Q_OBJECT

public:
    explicit CRecordVertsDlg(qv::RecordFrame& record, QWidget* parent = nullptr);
    ~CRecordVertsDlg() override;

    void ShowFault(const qv::EditFinding& finding) override;

protected:
    void Refresh(qv::EditedParts parts) override;

private:
    using Rows = qv::VertexEdit::Rows;

    void LayOut();
    QPushButton* AddButton(const char* name, const QString& text, const QString& tip, void (CRecordVertsDlg::*run)());

    // --- The list
    void RowsChanged(const qv::VertexEdit::RowChange& change);
    void ShowCode();
    void SelectionChanged();
    void SelectCurrent();
    void ShowMarks();
    void UpdateButtons();
    Rows SelectedRows() const; // the one behind the last vertex, too
    Rows SelectedVertices() const;
    const MapObject* SelectedPoint() const;

    // --- Commands of the list
    void Remove();
    void Reverse();
    void UndoOrRedo();
    void ShowDetails();
    void ShowMenu(const QPoint& position);

    // --- Commands on the map
    void Show();
    void Zoom();
    qv::MapSteps LookAt(bool always, bool withOutline);
    void PickVertices();
    qv::MapSteps TakePoints();
    std::optional<QString> TakePoint(const qv::PickedPoint& point);
    void Find();
    qv::MapSteps FindVertex();
    void Join();
    qv::MapSteps JoinObjects();
    void AddCircle();
    qv::MapSteps DrawCircle();
    void Move();
    qv::MapSteps MoveVertices();
    void AddNew();
    void AddByName();
    void ShowOnMap(bool bringIntoView);
    std::vector<int> PointCodes(CodeRights rights = {}) const;

    qv::VertexEdit vertices_;
    const CODESTC* shownCode_ = nullptr; // the columns are made for it
    std::optional<qv::Highlight> shown_;

    VertexListCtrl* list_;
    QLabel *position_, *marksLabel_, *geometryLabel_;
    QComboBox *marks_, *geometry_;
    QCheckBox* gap_;
    QPushButton *show_, *zoom_, *find_, *pick_, *new_, *add_, *move_, *remove_, *join_, *reverse_, *circle_, *undo_,
        *more_;
};
