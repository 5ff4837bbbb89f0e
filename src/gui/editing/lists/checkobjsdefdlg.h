// Looks for objects that are not as their codes and the map standard want them, and lists them.
#pragma once

#include "core/database/gdatabase.h"
#include "gui/picks/mapdialog.h"

#include <vector>

class QLabel;
class QRadioButton;

class CCheckObjsDefDlg : public MapDialog
{
    Q_OBJECT

public:
    explicit CCheckObjsDefDlg(qv::Workplace& place);

protected:
    CQvError Apply() override;

private:
    enum class Scope : std::uint8_t
    {
        Chosen,
        AllActive
    };

    void Choose();
    std::vector<OBJHANDLE> ObjectsToCheck() const;

    Scope scope_ = Scope::AllActive;
    bool showsWarnings_ = true;
    std::vector<OBJHANDLE> chosen_;
    QRadioButton* chosenOnly_;
    QLabel* count_;
};

namespace qv {

void RegisterObjectAnalysis(qv::Workplace& place);

} // namespace qv
