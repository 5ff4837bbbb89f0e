// "Warstwy DXF": shows, hides, recolours and removes what came with drawings, layer by layer. Nothing changes before
// OK.
#pragma once

#include "core/exchange/dxf/dxflayers.h"
#include "gui/shell/gdialog.h"
#include "gui/shell/tesseradoc.h"

class QCheckBox;
class QPushButton;
class CQvListCtrlEx;

class CDxfLayersDlg : public CGDialog
{
    Q_OBJECT

public:
    CDxfLayersDlg(CTesseraDoc& document, QWidget* parent = nullptr);

protected:
    CQvError Apply() override;

private:
    std::vector<std::size_t> Selected() const;
    Qt::CheckState AreVisible() const;
    void Click(const QModelIndex& cell);
    void SetVisible(bool isVisible);
    void ChooseColour();
    void ToggleRemoval();
    void UpdateControls();

    CTesseraDoc& document_;
    qv::DxfLayers layers_;
    CQvListCtrlEx* list_;
    QCheckBox* visible_;
    QPushButton *colour_, *remove_, *ok_;
};
