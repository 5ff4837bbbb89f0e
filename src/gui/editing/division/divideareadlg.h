// Cuts a part of a given size off an area, by a line parallel to a segment or through a point.
#pragma once

#include "gui/editing/division/divisiondlg.h"
#include "gui/picks/mapmarks.h"
#include "qvcommon/survey/dividearea.h"
#include "qvcontrols/lists/tablelist.h"

class QCheckBox;
class QLabel;
class QLineEdit;
class QPushButton;
class QRadioButton;

class CDivideAreaDlg : public DivisionDlg
{
    Q_OBJECT

public:
    explicit CDivideAreaDlg(qv::Workplace& place);

    void accept() override;
    void done(int result) override;

private:
    struct PointRow
    {
        std::string code, name;
        CQvPoint2 place;
        std::string height;
    };

    void MakeObject(qv::Form& form);
    void MakeGuide(qv::Form& form);
    void MakeResult(qv::Form& form);
    void ShowChoices();
    void Follow();
    PointRow Describe(OBJHANDLE point) const;

    const MapObject* Area() const { return Database().GetLiveObject(area_); }
    const MapObject* Point(OBJHANDLE point) const { return Database().GetLiveObject(point); }
    bool IsVertex(OBJHANDLE point) const;
    // Of the new points: any kind of point that the area admits, plain vertices too. None while another text stands
    // there.
    const CODESTC* PointCode() const;
    void ChooseCode();
    // The point of the new part and the one that the line turns about must differ.
    bool GuideFits() const;
    std::optional<double> RequestedArea() const;
    bool IsComplete() const;

    qv::MapSteps PickArea();
    qv::MapSteps PickVertex();
    qv::MapSteps PickGuide();

    qv::Result<QvAreaDivision> Divide() const;
    std::vector<qv::DisplayItem> Picture(const QvAreaDivision& division) const;
    qv::MapSteps Show();
    qv::MapSteps Save();
    OBJHANDLE FindPoint(const CQvPoint2& place, const CODESTC& code) const;
    MapObject NewPoint(const CQvPoint2& place, const CODESTC& code, const MapObject& previous) const;
    void GivenUp() override;
    void PartsStored() override;
    void DropNewPoints();

    OBJHANDLE area_, vertex_;
    std::vector<OBJHANDLE> guide_; // one point, or the ends of the segment
    std::vector<OBJHANDLE> newPoints_;
    qv::Colour firstColour_, secondColour_;
    QvAreaDivision division_;
    QByteArray placement_; // while the records of the parts are open

    QLabel *areaCode_, *areaName_, *areaSize_, *vertexText_;
    QRadioButton *removes_, *keeps_, *bySegment_, *byPoint_;
    qv::TableList<PointRow>* guideList_;
    QLineEdit *requested_, *code_;
    QCheckBox* marks_;
    QPushButton *pickVertex_, *show_, *save_;
};

namespace qv {

void RegisterAreaDivision(Workplace& place);

} // namespace qv
