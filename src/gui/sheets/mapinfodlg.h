// What there is to know of the open job: its file, system, objects, and what the documentation centre says of it.
#pragma once

#include "gui/picks/mapdialog.h"

class QLabel;
class QLineEdit;

class CMapInfoDlg : public MapDialog
{
    Q_OBJECT

public:
    explicit CMapInfoDlg(qv::Workplace& place);

private:
    void ShowJob(qv::Form& form);
    void ShowDisplay(qv::Form& form);
    void ShowCentre(qv::Form& form);
    void RefreshCentre();
    void ShowRemark(const QString& remark);
    std::vector<OBJHANDLE> FindWorkArea() const;
    qv::MapSteps ShowWorkArea();
    void MarkWorkArea();
    QLineEdit* Field(qv::Form& form, const char* name, const QString& label, const QString& text);

    QLineEdit *updated_ = nullptr, *submitted_ = nullptr, *state_ = nullptr, *stage_ = nullptr;
    QLabel* remark_ = nullptr; // of the centre, or why it did not answer
};
