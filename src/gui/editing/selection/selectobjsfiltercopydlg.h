// Asks which groups of codes shall get a copy of a filter.
#pragma once

#include "gui/shell/gdialog.h"

#include <vector>

class CQvCheckListBox;

class CSelectObjsFilterCopyDlg : public CGDialog
{
    Q_OBJECT

public:
    explicit CSelectObjsFilterCopyDlg(const QStringList& groups, QWidget* parent = nullptr);

    // The positions of the ticked groups.
    std::vector<int> GetTicked() const;

public slots:
    // Stays open until a group is ticked.
    void accept() override;

private:
    CQvCheckListBox* groups_;
};
