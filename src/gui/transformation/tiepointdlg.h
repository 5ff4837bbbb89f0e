// Both places of one tie point, typed, and on request what reports tell of it.
#pragma once

#include "core/transformation/tiepoints.h"
#include "gui/shell/gdialog.h"

class CTesseraDoc;

class CSecondCoordinateDlg : public CGDialog
{
    Q_OBJECT

public:
    // The point changes only with OK.
    CSecondCoordinateDlg(qv::TiePoint& point, const CTesseraDoc& document, bool hasData, QWidget* parent);

protected:
    CQvError Apply() override;

private:
    void AddData(qv::Form& form);
    CQvError ReadCode();

    const CTesseraDoc& document_;
    qv::TiePoint& point_;
    qv::TiePoint edited_;
};
