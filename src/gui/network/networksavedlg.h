// Asks which points of the network go to the map.
#pragma once

#include "gui/shell/gdialog.h"

class QCheckBox;
class QButtonGroup;

struct NetworkSaveOffer
{
    bool hasComputed = false;
    bool hasFixed = false;
    bool hasSelectedComputed = false; // rows, so that only they may be saved
    bool hasSelectedFixed = false;
    bool prefersComputed = false;
    bool prefersSelected = false;
};

class CHNetworkSave2BaseDlg : public CGDialog
{
    Q_OBJECT

public:
    enum Choice
    {
        Computed = 1578,
        Fixed = 1579
    };

    CHNetworkSave2BaseDlg(const NetworkSaveOffer& offer, QWidget* parent);

    Choice GetChoice() const { return choice_; }
    bool IsOnlySelected() const { return onlySelected_; }

private:
    void FollowChoice();

    NetworkSaveOffer offer_;
    Choice choice_;
    bool onlySelected_;
    QButtonGroup* points_;
    QCheckBox* selectedRows_;
};
