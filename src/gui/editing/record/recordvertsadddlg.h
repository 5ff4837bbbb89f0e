// Finds points by their names and hands them over, one after another, as vertices of a line or area.
#pragma once

#include "gui/picks/mapdialog.h"

#include <QTimer>

#include <functional>
#include <vector>

class QCheckBox;
class QLabel;
class QLineEdit;
class QPushButton;
class QSpinBox;

class CRecordVertsAddDlg : public MapDialog
{
    Q_OBJECT

public:
    using Previous = std::function<const MapObject*()>; // the vertex that the next side begins at, or none
    using Chosen = std::function<void(OBJHANDLE point)>;

    CRecordVertsAddDlg(qv::Workplace& place, std::vector<int> codes, Previous previous, Chosen chosen);

    void accept() override;

private:
    void Search();
    void ShowPoint();
    bool IsEntered(OBJHANDLE point) const; // in this program
    const MapObject* Point() const;
    QString WhyNoneIsFound() const; // empty when nothing is looked for

    const std::vector<int> codes_;
    const Previous previous_;
    const Chosen chosen_;
    std::vector<OBJHANDLE> found_;
    QTimer delay_; // until the user stops typing

    QLineEdit* name_;
    QSpinBox* step_;
    QLabel* count_;
    QLineEdit *code_, *x_, *y_, *side_;
    QCheckBox* newOnly_;
    QPushButton* ok_;
};
