/*
 * Edits a copy of the caller's grid and writes it back on OK or when the first node is to be
 * picked, so that giving up leaves the grid alone. For the pick it closes with a result of its
 * own; the caller asks the map and opens the dialog again with the same grid.
 */
#include "gui/rasters/calibnetparamdlg.h"

#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

CCalibNetParamDlg::CCalibNetParamDlg(CALIBNETSTC& grid, QWidget* parent)
    : CGDialog(WindowNumber::CalibNetParam, "calibrationGrid", u"Siatka kalibracyjna"_s, parent), grid_(grid),
      edited_(grid)
{
    constexpr int mostNodes = 1000;
    constexpr double leastCell = 0.001;
    qv::Form form(this);
    form.Row(u"Liczba wierzchołków w poziomie:"_s,
             Fields().Integer(Make<QLineEdit>("columns"), edited_.columns, {.min = 1, .max = mostNodes}));
    form.Row(u"Liczba wierzchołków w pionie:"_s,
             Fields().Integer(Make<QLineEdit>("rows"), edited_.rows, {.min = 1, .max = mostNodes}));
    form.Row(u"Szerokość oczka siatki [m]:"_s,
             Fields().Real(Make<QLineEdit>("cellWidth"), edited_.cellWidth, {.decimals = 3, .min = leastCell}));
    form.Row(u"Wysokość oczka siatki [m]:"_s,
             Fields().Real(Make<QLineEdit>("cellHeight"), edited_.cellHeight, {.decimals = 3, .min = leastCell}));
    qv::Form place = form.Group(u"Punkt wstawienia siatki [m]:"_s);
    place.Row(u"X:"_s, Fields().Real(Make<QLineEdit>("x"), edited_.x));
    place.Row(u"Y:"_s, Fields().Real(Make<QLineEdit>("y"), edited_.y));
    auto* pick = Make<QPushButton>("pick", u"Wskaż>"_s);
    pick->setAutoDefault(false);
    place.Row(pick);
    form.Buttons({MakeOk(), MakeCancel()});
    connect(pick, &QPushButton::clicked, this, [this] {
        // Input that cannot be stored keeps the dialog open. What was typed must reach grid_
        // before done(), or the dialog opened after the pick would begin with the old values.
        if (!Fields().Store())
            return;
        grid_ = edited_;
        done(PickFirstNode);
    });
}

CQvError CCalibNetParamDlg::Apply()
{
    grid_ = edited_;
    return {};
}
