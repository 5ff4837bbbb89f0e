// Edits the conditions and the sort order of one selection query, or of several at once.
#pragma once

#include "core/database/gdatabase.h"
#include "core/selection/query.h"
#include "gui/shell/gdialog.h"

#include <optional>

class CQvMenuButton;
class QButtonGroup;
class QLabel;
class QListWidget;
class QPushButton;

namespace qv {
class FieldEditor;
}

class CFilterDlg : public CGDialog
{
    Q_OBJECT

public:
    // At OK all queries get the same conditions and sort order. There is at least one query, and each has its table;
    // only fields that all the tables know are offered. Without allowed codes every code may be asked for.
    CFilterDlg(const CGDatabase& database, std::vector<int> allowedCodes, std::vector<QUERYSTC*> queries,
               QWidget* parent = nullptr);

protected:
    CQvError Apply() override;

private:
    void PrepareQuery();
    void MakeControls();
    void LayOut();

    const FIELDDEFSTC* CurrentField() const;
    // Asked for in place of a value; only some fields know reasons.
    NILREASON CurrentNilReason() const;
    std::vector<std::string> OfferedValues(const FIELDDEFSTC& field) const;
    void ShowValueControl();
    // Nothing when the user typed no number where one is needed.
    std::optional<std::string> ReadValue(const FIELDDEFSTC& field) const;

    // Behind the conditions stands an empty line, where new ones are appended.
    void ShowConditions(std::size_t currentLine);
    // False: the value must be mended first.
    bool AddCondition();
    void RemoveCondition();
    void Sort();

    const CGDatabase& database_;
    std::vector<int> allowedCodes_;
    std::vector<QUERYSTC*> queries_;
    QUERYSTC query_;
    std::vector<const FIELDDEFSTC*> offered_;
    NILREASON nilReason_ = NILREASON::None;
    bool isValueNew_ = false; // typed or chosen, but not added yet

    QListWidget* conditions_;
    QLabel* order_; // in which they are joined, where that may surprise
    QPushButton* remove_;
    QPushButton* sort_;
    QListWidget* fields_;
    QButtonGroup* operators_;
    QLabel* valueLabel_;
    qv::FieldEditor* value_;
    QLabel* unit_;
    CQvMenuButton* nilReasons_;
    QButtonGroup* connectors_;
    QPushButton* add_;
};
