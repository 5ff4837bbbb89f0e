// Asks for the code set and the documentation centre of a job that lacks them.
#pragma once

#include "core/exchange/jobfiles.h"
#include "gui/shell/gdialog.h"

#include <optional>
#include <vector>

class QComboBox;

namespace qv {

// The installed code sets: folders of System_cfg with a register and symbols.
std::vector<std::string> GetCodeSetNames();
std::filesystem::path GetCodeSetIniPath(std::string_view codeSet);
// What the user calls the code set of a register; one in the job's own folder has no name of its own.
std::string GetCodeSetName(const std::filesystem::path& registerFile, const std::filesystem::path& jobFile);

void FillCodeSetCombo(QComboBox& combo);
// Every entry carries the index of its centre; the first one asks to choose.
void FillOfficeCombo(QComboBox& combo);

} // namespace qv

class CSelectCodeSetDlg : public CGDialog
{
    Q_OBJECT

public:
    // What `wish` knows already is only shown.
    explicit CSelectCodeSetDlg(qv::CodeSetWish wish, QWidget* parent = nullptr);

    // Nothing when the user gave up.
    static std::optional<qv::CodeSetWish> Ask(const qv::CodeSetWish& wish);

protected:
    CQvError Apply() override;

private:
    // Gives the choice; none for what is known already.
    QComboBox* AddRow(qv::Form& form, const QString& label, const char* name, const QString& known);

    qv::CodeSetWish wish_;
    QComboBox* codeSet_ = nullptr;
    QComboBox* office_ = nullptr;
};
