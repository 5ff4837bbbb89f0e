// What is settled against what, and how the areas are rounded.
#pragma once

#include "core/settlement/gathering.h"
#include "gui/picks/mapdialog.h"

class QComboBox;
class QLineEdit;

class CAccountParamDlg : public MapDialog
{
    Q_OBJECT

public:
    explicit CAccountParamDlg(qv::Workplace& place);

protected:
    CQvError Apply() override;

private:
    // Looked up anew on each call, so it follows both the current kind and the current register.
    qv::ClassifyingCodes Codes() const { return GetClassifyingCodes(Document().Register(), kind_); }
    void KindChosen();
    void ChooseParcels();
    void TakeParcels(std::vector<OBJHANDLE> parcels);

    // KindChosen compares the new kind with this one before replacing it.
    qv::SettlementKind kind_ = qv::SettlementKind::ContoursAndUses;
    QvRoundErrType rounding_ = QvRoundErrType::BySize;
    int decimals_ = 4;
    int unit_ = 2; // hectares
    bool isCorrected_ = true;
    // Filtered by TakeParcels when set. The handles may go stale afterwards, so Apply filters them
    // again.
    std::vector<OBJHANDLE> parcels_;
    QComboBox* kinds_;
    QLineEdit* count_;
};

namespace qv {

void RegisterSettlement(Workplace& place);

} // namespace qv
