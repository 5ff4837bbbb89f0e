// "Powiązania": the lines and areas that share points with the object.
#pragma once

#include "gui/editing/record/recordpage.h"

class ObjectList;
class QLabel;
class QPushButton;

class CRecordLinksDlg : public qv::RecordPage
{
    Q_OBJECT

public:
    explicit CRecordLinksDlg(qv::RecordFrame& record, QWidget* parent = nullptr);

protected:
    void Refresh(qv::EditedParts parts) override;

private:
    void SelectionChanged();
    void ShowMenu(const QPoint& position);
    void ShowMore();
    qv::MapSteps ShowOnMap(bool zooms);

    ObjectList* list_;
    QLabel* count_;
    QPushButton *show_, *zoom_, *more_;
};
