// Finds points that lie closer to each other than they should.
#pragma once

#include "core/methods/closepoints.h"
#include "gui/picks/mapdialog.h"
#include "gui/shell/services/resultinput.h"
#include "qvcontrols/lists/tablelist.h"

class QComboBox;
class QLineEdit;
class QPushButton;
class QRadioButton;

class CCompareCoordinateDlg : public MapDialog
{
    Q_OBJECT

public:
    explicit CCompareCoordinateDlg(qv::Workplace& place);

private:
    // Two rows make a pair; the distance stands in the second one.
    struct Row
    {
        OBJHANDLE object;
        std::string code, name;
        CQvPoint2 place;
        double distance = qv::NotSet;
    };

    void MakeList();
    void Choose();
    void Search();
    void Renew();
    void ToleranceEntered();
    void Follow();
    std::vector<OBJHANDLE> SelectedObjects() const;
    qv::MapSteps ShowSelected();
    void Report();

    std::vector<OBJHANDLE> points_;
    double tolerance_, searched_; // what is typed, and what the pairs were found with
    int decimals_;
    qv::ResultInput input_;

    QLineEdit* count_ = nullptr;
    QComboBox* precision_ = nullptr;
    qv::TableList<Row>* pairs_ = nullptr;
    QPushButton* show_ = nullptr;
    QPushButton* more_ = nullptr;
    QRadioButton* toFile_ = nullptr;
};
