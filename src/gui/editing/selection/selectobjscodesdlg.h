// Edits the codes whose objects may be picked on the map.
#pragma once

#include "core/register/coderegister.h"
#include "gui/shell/gdialog.h"

#include <functional>
#include <string>
#include <vector>

class QListWidget;

class CSelectObjsCodesDlg : public CGDialog
{
    Q_OBJECT

public:
    // Chooses a code among the allowed ones when the typed name is none of them; nothing when the user gives up.
    using ChooseCode = std::function<const CODESTC*(const std::vector<int>& allowed, QWidget* parent)>;

    CSelectObjsCodesDlg(const CGCodeRegister& codes, std::vector<int> allowed, std::vector<int> chosen,
                        ChooseCode choose, QWidget* parent = nullptr);

    // As the user left them; of use only after OK.
    const std::vector<int>& GetCodes() const { return chosen_; }

protected:
    // What was typed is taken along.
    CQvError Apply() override;

private:
    void AddCode();
    bool TakeTyped();
    void RemoveCode();
    void FillList();

    const CGCodeRegister& codes_;
    std::vector<int> allowed_;
    std::vector<int> chosen_;
    ChooseCode choose_;
    std::string typedName_;
    QListWidget* list_;
};
