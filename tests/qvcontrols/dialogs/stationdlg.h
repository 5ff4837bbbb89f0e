// The example to copy when a dialog is needed: everything that most dialogs consist of, in their usual order.
#pragma once

#include "qvcontrols/dialogs/qvdialog.h"

#include <string>

enum class StationKind
{
    Ground = 1,
    Tower = 2
};

struct Station
{
    std::string name = "1001";
    double north = 5788123.456789;
    double east = 6501234.5;
    // 1e30 is a height that nobody has measured.
    double height = 1e30;
    StationKind kind = StationKind::Ground;
    bool fixed = false;
};

class StationDlg : public CQvDialog
{
    Q_OBJECT

public:
    // Changes the station only when the user presses OK and everything is right.
    explicit StationDlg(Station& station, QWidget* parent = nullptr);

protected:
    CQvError Apply() override;

private:
    void UpdateState();

    Station& station_;
    Station edited_;
    QComboBox* kind_;
    QLineEdit* height_;
};
