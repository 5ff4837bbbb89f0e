// "Widoczność obiektów": which objects and labels the map shows, in which colours and under which names, code by code
// or group by group. The choice can be kept under a name.
#pragma once

#include "gui/picks/mapasker.h"
#include "gui/register/codechoices.h"
#include "gui/shell/gcfgdialog.h"
#include "qvcontrols/lists/tablelist.h"

class CQvColorButton;
class QCheckBox;
class QLabel;
class QLineEdit;
class QPushButton;
class QTreeWidget;
class QTreeWidgetItem;

class CGVisibilityObjects : public CGCfgDialog
{
    Q_OBJECT

public:
    explicit CGVisibilityObjects(qv::Workplace& place);

public slots:
    void accept() override;

protected:
    CQvError Apply() override;
    CQvError LoadCfg(const std::string& name, const std::filesystem::path& file) override;
    CQvError SaveCfg(const std::string& name, const std::filesystem::path& file) override;

private:
    // A group, or a single code.
    struct Row
    {
        std::string name;
        std::string description;
        qv::CodeRange codes;
        const TABLESTC* table;
        const CODESTC* code; // null for a group
    };

    void LayOut();
    void LayOutDetails(qv::Form& form);
    void Connect();
    // From what the register has now.
    void Restart();
    void FillTree(int chosenCategory = 0, int chosenTable = -1);
    void FillList();
    std::string StateText(const Row& row, bool CodeSettings::*shown) const;

    std::vector<qv::CodeRange> Selected() const; // nothing selected: all rows
    void ShowSelected();
    void Change(const std::function<void(CodeSettings&)>& change);
    void Toggle(bool CodeSettings::*shown);
    void ChooseColour();
    void ChangeName();
    void RestoreStandard();
    void FindNext();
    void SelectCode(std::size_t place);
    qv::MapSteps PickObject();
    // Hands the choice over to the map.
    void ApplyChoices();
    void NotifyChanges(const qv::CodeChoices& before);

    qv::Workplace& place_;
    CTesseraDoc& document_;
    const CGCodeRegister* register_; // may be replaced by another one
    qv::CodeChoices choices_;
    bool isUnsaved_ = false;

    QTreeWidget* tree_;
    qv::TableList<Row>* list_;
    QLabel* status_;
    QCheckBox *objects_, *labels_;
    CQvColorButton* swatch_;
    QPushButton *colour_, *changeName_;
    QLineEdit *nameFormat_, *words_;
};

namespace qv {

void RegisterObjectVisibility(qv::Workplace& place);

} // namespace qv
