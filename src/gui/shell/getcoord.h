// Lets the user type the coordinates of the point that is being picked.
#pragma once

#include "gui/map/tesseraview.h"
#include "gui/shell/gdialog.h"
#include "gui/shell/tesseradoc.h"

namespace qv {
class CoordinateEdit;
}

class CGetCoord : public CGDialog
{
    Q_OBJECT

public:
    CGetCoord(CTesseraDoc& document, CTesseraView& view);

    // From now on such a window is open whenever points are to be typed.
    static void Serve(CTesseraDoc& document, CTesseraView& view);

    bool eventFilter(QObject* receiver, QEvent* event) override;

protected:
    CQvError Apply() override;

private:
    static void Update(CTesseraDoc& document, CTesseraView& view);
    bool IsMeantForUs(const QKeyEvent& key) const;

    CTesseraDoc& document_;
    CTesseraView& view_;
    CQvPoint2 point_;
    bool mayLackY_ = false;
    qv::CoordinateEdit *x_, *y_;
};
