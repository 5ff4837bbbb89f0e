// Writes the entered data of a network into a file that can be loaded again, or reports its results.
#pragma once

#include "gui/network/networkpage.h"
#include "gui/shell/gdialog.h"

class QCheckBox;
class QComboBox;

class CHNetworkReportDlg : public CGDialog
{
    Q_OBJECT

public:
    CHNetworkReportDlg(NetworkDesk& desk, QWidget* parent);

protected:
    CQvError Apply() override;

private:
    enum class Content
    {
        Input,
        Results
    };

    CQvError WriteData();
    CQvError WriteResults();

    NetworkDesk& desk_;
    Content content_ = Content::Input;
    bool toFile_ = true;
};
