// Lets the user choose one code of the register: from a tree, by name or number, or by words of its description.
#pragma once

#include "core/register/coderegister.h"
#include "gui/shell/gdialog.h"

#include <array>
#include <optional>
#include <string>
#include <vector>

class CQvComboBox;
class QCheckBox;
class QLabel;
class QLineEdit;
class QPushButton;
class QTreeWidget;
class QTreeWidgetItem;

class CGSelectCode : public CGDialog
{
    Q_OBJECT

public:
    // What can be chosen; a code has to pass every part of it.
    struct Choice
    {
        // Of objects: 1 without geometry, 2 points, 3 lines, 4 areas, 5 lines and areas, 6 any; empty: all.
        std::vector<int> kinds = {};
        std::vector<int> codes = {};              // by number; empty: all
        std::vector<const TABLESTC*> tables = {}; // empty: all
        CodeRights rights = {};
        bool withPlainVertices = false; // else they come only with their lines and areas
        const CODESTC* proposed = nullptr;
        QString title = {};
    };

    CGSelectCode(CGCodeRegister& codes, Choice choice, QWidget* parent = nullptr);

    // Null unless the user chose one with OK.
    const CODESTC* GetSelectedCode() const;

public slots:
    void accept() override;

protected:
    CQvError Apply() override;
    void showEvent(QShowEvent* event) override;

private:
    struct Row
    {
        const CODESTC* code;
        QTreeWidgetItem* item;
    };

    void LayOut();
    void FillTree(const Choice& choice);
    void InitTypes();
    CodeTypes ShownTypes() const;
    void ShowAllTypes();
    void Refresh();
    void FillCombo();

    bool IsShown(int row) const;
    int FindRow(const CODESTC* code) const;
    int FindTyped(std::string_view typed) const;
    bool MayGoOn(std::string_view typed, int found) const;

    void Choose(int row);
    void FollowTree(const QTreeWidgetItem* item);
    void FollowTyping(const QString& typed);
    void FindNext();

    CGCodeRegister& codes_;
    const bool isFree_;
    std::vector<Row> rows_; // the codes that may be chosen, in the order of the tree
    int chosen_ = -1;       // row
    QString typed_;         // what the user typed of the text that now stands in the list

    CQvComboBox* combo_;
    QLineEdit* words_;
    QPushButton* next_;
    QTreeWidget* tree_;
    std::array<QCheckBox*, 4> types_;
    QPushButton* allTypes_;
    QLabel* status_ = nullptr;
};

namespace qv {

// The code of a point, by its name, to be typed or chosen; nothing when the user chose none.
std::optional<std::string> ChoosePointCode(CGCodeRegister& codes, std::string_view present, QWidget* parent);

} // namespace qv
