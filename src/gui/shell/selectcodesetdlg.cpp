#include "gui/shell/selectcodesetdlg.h"

#include "core/register/offices.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/controls/qvcombobox.h"

#include <QPushButton>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr std::string_view registerName = "QvOrvex.ini";

std::filesystem::path CodeSetFolder()
{
    return qv::DataFolder() / "System_cfg";
}

// One that is not installed with the program could come from anywhere, so the user sees the whole path.
QString DescribeRegister(const std::filesystem::path& registerFile)
{
    return registerFile.parent_path().parent_path() == CodeSetFolder() ? ToQt(qv::GetCodeSetName(registerFile, {}))
                                                                       : qv::PathToQt(registerFile);
}

// A choice that is already made is shown, but cannot be changed.
void ShowFixed(QComboBox& combo, const QString& text)
{
    combo.clear();
    combo.addItem(text);
    combo.setEnabled(false);
}

} // namespace

std::vector<std::string> qv::GetCodeSetNames()
{
    std::vector<std::string> names;
    std::error_code unreadable; // an unreadable folder holds no code sets
    for (const auto& entry : std::filesystem::directory_iterator(CodeSetFolder(), unreadable))
        if (std::filesystem::exists(FindWithoutCase(entry.path() / registerName)) &&
            std::filesystem::exists(FindWithoutCase(entry.path() / "Symbols.def")))
            names.push_back(TextFromPath(entry.path().filename()));
    std::ranges::sort(names, LessPolish());
    return names;
}

std::filesystem::path qv::GetCodeSetIniPath(std::string_view codeSet)
{
    // A name is one plain folder, never a path that leads out of it.
    const std::filesystem::path folder = PathFromText(codeSet).filename();
    return folder == ".." ? std::filesystem::path() : FindWithoutCase(CodeSetFolder() / folder / registerName);
}

std::string qv::GetCodeSetName(const std::filesystem::path& registerFile, const std::filesystem::path& jobFile)
{
    if (registerFile.parent_path() == jobFile.parent_path())
        return "<Z katalogu pracy geodezyjnej>";
    return TextFromPath(registerFile.parent_path().filename());
}

void qv::FillCodeSetCombo(QComboBox& combo)
{
    for (const std::string& name : GetCodeSetNames())
        combo.addItem(ToQt(name));
}

void qv::FillOfficeCombo(QComboBox& combo)
{
    combo.addItem(u"<< wybierz miasto lub powiat >>"_s, 0);
    const auto offices = GetOffices();
    for (std::size_t i = 1; i < offices.size(); ++i)
        if (!offices[i].name.empty())
            combo.addItem(ToQt(offices[i].name), static_cast<int>(i));
}

CSelectCodeSetDlg::CSelectCodeSetDlg(qv::CodeSetWish wish, QWidget* parent)
    : CGDialog(275, "selectCodeSet", u"Konfiguracja"_s, parent), wish_(std::move(wish)),
      codeSet_(Make<CQvComboBox>("codeSet")), office_(Make<CQvComboBox>("office"))
{
    if (wish_.registerFile.empty())
        qv::FillCodeSetCombo(*codeSet_);
    else
        ShowFixed(*codeSet_, DescribeRegister(wish_.registerFile));
    if (wish_.officeIndex == 0)
        qv::FillOfficeCombo(*office_);
    else
        ShowFixed(*office_, ToQt(qv::GetOffice(wish_.officeIndex).name));

    qv::Form form(this);
    form.Row(u"&Zestaw kodów:"_s, codeSet_);
    form.Row(u"&Praca dla ODGiK:"_s, office_);
    form.Buttons({MakeOk(), MakeCancel()});
}

CQvError CSelectCodeSetDlg::Apply()
{
    if (wish_.registerFile.empty() && codeSet_->currentText().isEmpty())
        return qv::MissingField(codeSet_, "Zestaw kodów"_pl);
    if (wish_.officeIndex == 0 && office_->currentData().toInt() == 0)
        return qv::MissingField(office_, "Praca dla ODGiK");
    if (wish_.registerFile.empty())
        wish_.registerFile = qv::GetCodeSetIniPath(FromQt(codeSet_->currentText()));
    if (wish_.officeIndex == 0)
        wish_.officeIndex = office_->currentData().toInt();
    return {};
}

std::optional<qv::CodeSetWish> CSelectCodeSetDlg::Ask(const qv::CodeSetWish& wish)
{
    CSelectCodeSetDlg dialog(wish);
    return dialog.exec() == QDialog::Accepted ? std::optional(dialog.wish_) : std::nullopt;
}
