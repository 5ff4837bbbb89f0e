// Fits a raster to the map by tie points: where a point lies on the raster now, and where it belongs.
#pragma once

#include "gui/picks/mapdialog.h"
#include "gui/rasters/calibnetparamdlg.h"
#include "gui/transformation/tiepointpanel.h"

class QPushButton;

class CAdjustRasterDlg : public MapDialog
{
    Q_OBJECT

public:
    CAdjustRasterDlg(qv::Workplace& place, std::size_t raster);

protected:
    bool MayDropWork() override { return points_->MayDropPoints(); }
    CQvError Apply() override;

private:
    using Method = QvCommonPointsTransformation::TransformationType;
    void LayOut();
    QPushButton* AddButton(const char* name, const QString& text, std::function<void()> action);

    void UpdateButtons();

    qv::MapSteps PickPairs();
    qv::MapSteps PickAgain(std::vector<int> rows);
    qv::MapSteps PickByGrid();
    CQvError WriteReport() const;

    // Where the raster shows the point, as far as that is known.
    CQvPoint2 OnRaster(const qv::TiePoint& point) const;
    void ZoomTo(const CQvPoint2& point);

    std::size_t raster_;
    Method method_ = Method::Conformal;
    CALIBNETSTC grid_;
    // A scan is clicked where its drawing shows a point, the map has the points themselves.
    const qv::PickWay onRaster_ = qv::BeginningWith(qv::ViewMode::FreePoint);
    const qv::PickWay onMap_ = qv::BeginningWith(qv::ViewMode::PickObject);

    TiePointPanel* points_ = nullptr;
    QPushButton* pickAgain_ = nullptr;
};
