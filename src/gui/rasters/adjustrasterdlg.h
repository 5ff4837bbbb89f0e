// Fits a raster to the map by tie points: where a point lies on the raster now, and where it belongs.
#pragma once

#include "core/rasters/tiepoints.h"
#include "gui/picks/mapdialog.h"
#include "gui/rasters/calibnetparamdlg.h"
#include "gui/rasters/maplines.h"
#include "qvcommon/ucs/qvcommonpointstransformation.h"
#include "qvcontrols/lists/tablelist.h"

class QPushButton;

class CAdjustRasterDlg : public MapDialog
{
    Q_OBJECT

public:
    CAdjustRasterDlg(qv::Workplace& place, std::size_t raster);

protected:
    CQvError Apply() override;

private:
    using Method = QvCommonPointsTransformation::TransformationType;
    struct Row
    {
        qv::TiePoint point = {{}, {}};
        CQvPoint2 residual = {};
        double error = qv::NotSet;
    };

    void LayOut();
    void MakeTable();
    QPushButton* AddButton(const char* name, const QString& text, std::function<void()> action);

    std::vector<qv::TiePoint> Points() const;
    // After any change of the points or of the method.
    void Reset();
    void UpdateButtons();

    qv::MapSteps PickPairs();
    qv::MapSteps PickAgain(std::vector<int> rows);
    qv::MapSteps PickByGrid();
    void Add();
    void Edit();
    void Remove();
    void Read();
    void Save();
    void Compute();
    CQvError WriteReport() const;

    CQvPoint3 PlaceWithHeight(const qv::PickedPoint& picked) const;
    void ZoomTo(const CQvPoint2& point);

    std::size_t raster_;
    Method method_ = Method::Conformal;
    CALIBNETSTC grid_;
    std::optional<QvCommonPointsTransformation> transformation_; // none: not computed, or no longer right
    QvCommonPointsTransformation::Accuracy accuracy_;
    qv::MapLines lines_;

    qv::TableList<Row>* table_ = nullptr;
    QPushButton* edit_ = nullptr;
    QPushButton* pickAgain_ = nullptr;
    QPushButton* remove_ = nullptr;
    QPushButton* compute_ = nullptr;
    QLineEdit* pointsError_ = nullptr;
    QLineEdit* transformationError_ = nullptr;
};
