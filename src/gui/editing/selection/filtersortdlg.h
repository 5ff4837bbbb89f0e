// Asks by which fields, and in which direction, the objects that a query finds are sorted.
#pragma once

#include "core/selection/query.h"
#include "gui/shell/gdialog.h"

class QListWidget;
class QPushButton;
class QRadioButton;

class CFilterSortDlg : public CGDialog
{
    Q_OBJECT

public:
    // The query changes only at OK.
    CFilterSortDlg(QUERYSTC& query, std::vector<const FIELDDEFSTC*> offered, QWidget* parent = nullptr);

protected:
    CQvError Apply() override;

private:
    std::vector<const FIELDDEFSTC*> NotChosen() const;
    void FillLists();
    void AddField();
    void RemoveField();

    QUERYSTC& query_;
    std::vector<const FIELDDEFSTC*> offered_;
    std::vector<const FIELDDEFSTC*> chosen_;
    QListWidget* offeredList_;
    QPushButton* add_;
    QPushButton* remove_;
    QListWidget* chosenList_;
    QRadioButton* ascending_;
    QRadioButton* descending_;
};
