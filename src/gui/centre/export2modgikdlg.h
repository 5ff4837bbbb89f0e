// What of the changed objects goes to the documentation centre, and where the package is put.
#pragma once

#include "core/centre/centrepackage.h"
#include "gui/shell/gdialog.h"

class QCheckBox;
class QLineEdit;
class QPushButton;

namespace qv {

struct CentreExportChoice
{
    std::filesystem::path folder;
    bool skipsRedrawn = true; // objects of which only labels or symbols were moved
};

} // namespace qv

class CExport2MODGiKDlg : public CGDialog
{
    Q_OBJECT

public:
    // The result of the button that shows the objects; the dialog is opened again afterwards.
    static constexpr int Explore = 1632;

    CExport2MODGiKDlg(const qv::ChangesForCentre& changes, qv::CentreExportChoice& choice, bool isPortal,
                      QWidget* parent);

protected:
    CQvError Apply() override;

private:
    void ChooseFolder();
    void ShowChoice();

    const qv::ChangesForCentre& changes_;
    qv::CentreExportChoice& choice_;
    const bool isPortal_;
    std::filesystem::path folder_;
    QLineEdit *count_, *path_;
    QCheckBox* skips_;
    QPushButton *explore_, *ok_;
};
