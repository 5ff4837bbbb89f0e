// Reports where chosen lines and areas cross the frames of map sheets.
#pragma once

#include "core/methods/frameintersections.h"
#include "gui/sheets/sheetchoicedlg.h"
#include "qvcommon/report/qvreport.h"

class CCutFrameDlg : public SheetChoiceDlg
{
    Q_OBJECT

public:
    explicit CCutFrameDlg(qv::Workplace& place);

protected:
    CQvError Apply() override;

private:
    void Choose();
    qv::Result<std::vector<qv::SheetOutline>> Sheets();
    std::vector<const MapObject*> InOrder() const;
    // False: the user stopped it; the report holds what was found until then.
    bool WriteCrossings(CQvReport& report, const std::vector<qv::SheetOutline>& sheets);
    void WriteCrossing(CQvReport& report, const qv::FrameCrossing& crossing) const;

    std::vector<OBJHANDLE> objects_;
    QLineEdit* count_;
    QRadioButton* toFile_;
};
