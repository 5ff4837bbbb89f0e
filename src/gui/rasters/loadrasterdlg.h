// Loads a picture as a raster under the map, or changes one that is there: its file, its place and scale, how it is
// turned, and its colours. The job's raster changes only when the user applies it.
#pragma once

#include "core/rasters/rasterstc.h"
#include "gui/picks/mapdialog.h"
#include "gui/rasters/orientationpicture.h"
#include "qvimage/data/rasterimage.h"

#include <optional>

class CQvColorButton;
class QCheckBox;
class QGroupBox;
class QPushButton;
class QToolButton;

class CLoadRasterDlg : public MapDialog
{
    Q_OBJECT

public:
    // Without a raster of the job: a new one.
    CLoadRasterDlg(qv::Workplace& place, std::optional<std::size_t> raster);

protected:
    CQvError Apply() override;

private:
    void LayOut();
    void LayOutColours(qv::Form& form);
    void LayOutPlace(qv::Form& form);
    void LayOutOrientation(qv::Form& form);
    void Connect();

    // From the raster into the fields.
    void Take(const RASTERSTC& raster);
    void UpdateControls();
    void UpdateOrientation();
    void UpdateExtent();
    void SetChanged(bool changed = true);

    void Choose();
    void TellIfOutside();
    void Turn(const qv::Orientation& by);
    qv::MapSteps PickInsertion();
    qv::MapSteps PickMove();
    qv::MapSteps PickScaleAndMove();
    qv::MapSteps PickColour();

    CQvError CheckFields();
    void ChangePicture(RASTERSTC& raster) const;
    void ChangePlace(RASTERSTC& raster) const;

    std::optional<std::size_t> index_;
    RASTERSTC raster_;
    qv::RasterImage image_;
    qv::Orientation orientation_;

    std::string description_;
    double x_ = 0;
    double y_ = 0;
    double scale_ = 0;
    double resolutionX_ = 0; // in the direction of X, across the rows
    double resolutionY_ = 0;
    bool isNegative_ = false;
    bool isTransparent_ = false;
    qv::Colour transparent_{0xFFFFFF}; // paper
    qv::Colour first_{0xFFFFFF};
    qv::Colour second_{0};

    QLineEdit* descriptionEdit_;
    QPushButton* choose_;
    QCheckBox* transparentBox_ = nullptr;
    CQvColorButton* transparentButton_ = nullptr;
    QPushButton* pickColour_ = nullptr;
    QWidget* twoColours_ = nullptr;
    QWidget* placeGroup_ = nullptr;
    QWidget* orientationGroup_ = nullptr;
    QToolButton* orientationView_ = nullptr;
    QLineEdit* scaleEdit_ = nullptr;
    QLineEdit* resolutionXEdit_ = nullptr;
    QLineEdit* resolutionYEdit_ = nullptr;
    QLineEdit* extent_ = nullptr;
    QPushButton* apply_ = nullptr;
    QPushButton* ok_ = nullptr;
};
