// "Kontrola struktur": marks on the map where areas that should fit together leave gaps or overlap.
#pragma once

#include "core/database/gdatabase.h"
#include "gui/picks/mapdialog.h"

#include <vector>

class QLabel;
class QListWidget;
class QRadioButton;

class CGCheckStructure : public MapDialog
{
    Q_OBJECT

public:
    explicit CGCheckStructure(qv::Workplace& place);

protected:
    CQvError Apply() override;

private:
    void Choose();
    std::vector<OBJHANDLE> AreasToCheck() const;

    std::vector<OBJHANDLE> chosen_;
    std::vector<const TABLESTC*> groups_;
    QRadioButton *chosenOnly_, *byGroup_;
    QLabel* count_;
    QListWidget* groupList_;
};
