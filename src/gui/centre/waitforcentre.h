// Shown while an export waits for the centre. He may go on working, open another job, or give the question up.
#pragma once

#include "gui/shell/gdialog.h"

class QLabel;

namespace qv {

class WaitForCentre : public CQvDialog
{
    Q_OBJECT

public:
    explicit WaitForCentre(const QString& title, QWidget* parent = nullptr);

    void ShowStep(const std::string& step);

private:
    QLabel* step_;
};

} // namespace qv
