#include "gui/shell/selectcodesetdlg.h"

#include "core/register/offices.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/controls/qvcombobox.h"

#include <QLineEdit>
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
                                                                       : qv::PathToQt(registerFile.lexically_normal());
}

// A choice that is already made can be read and copied, but not changed.
QLineEdit* ShowFixed(QLineEdit* field, const QString& text)
{
    constexpr int widest = 600, frame = 20;
    field->setReadOnly(true);
    field->setText(text);
    field->setCursorPosition(0); // of a long path the beginning tells more
    field->setMinimumWidth(std::min(field->fontMetrics().horizontalAdvance(text) + frame, widest));
    return field;
}

} // namespace

std::vector<std::string> qv::GetCodeSetNames()
{
    std::vector<std::string> names;
    std::error_code unreadable; // an unreadable folder holds no code sets
    const auto isThere = [](const std::filesystem::path& file) {
        std::error_code hidden;
        return std::filesystem::exists(FindWithoutCase(file), hidden);
    };
    for (std::filesystem::directory_iterator entry(CodeSetFolder(), unreadable), end; !unreadable && entry != end;
         entry.increment(unreadable))
        if (isThere(entry->path() / registerName) && isThere(entry->path() / "Symbols.def"))
            names.push_back(TextFromPath(entry->path().filename()));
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
    const std::filesystem::path name = registerFile.parent_path().filename();
    return TextFromPath(name.empty() ? registerFile : name); // a root folder has none
}

void qv::FillCodeSetCombo(QComboBox& combo)
{
    for (const std::string& name : GetCodeSetNames())
        combo.addItem(ToQt(name));
}

void qv::FillOfficeCombo(QComboBox& combo)
{
    const auto offices = GetOffices();
    combo.addItem(offices.size() > 1 ? u"<< wybierz miasto lub powiat >>"_s : u"Brak ośrodków w pliku Biura.ini"_s, 0);
    for (std::size_t i = 1; i < offices.size(); ++i)
        if (!offices[i].name.empty())
            combo.addItem(ToQt(offices[i].name), static_cast<int>(i));
}

CSelectCodeSetDlg::CSelectCodeSetDlg(qv::CodeSetWish wish, QWidget* parent)
    : CGDialog(WindowNumber::SelectCodeSet, "selectCodeSet", u"Konfiguracja"_s, parent), wish_(std::move(wish))
{
    const bool hasTwoSets = !wish_.otherRegister.empty();
    const bool isSetKnown = !wish_.registerFile.empty() && !hasTwoSets, isOfficeKnown = !wish_.officeName.empty();
    const bool asksForOffice = !isOfficeKnown && qv::GetOffices().size() > 1;
    qv::Form form(this);
    // Job files know codes by their numbers, which mean something else in each set.
    const QString danger = u"\nZ niewłaściwym zestawem obiekty zmieniają znaczenie albo znikają."_s;
    // With nothing to choose, the question is whether to trust the file.
    if (hasTwoSets)
        form.Text(u"Robotę zapisano z innym zestawem kodów niż ten, który leży w jej katalogu."_s + danger);
    else if (wish_.missingSet)
        form.Text((wish_.missingSet->empty()
                       ? u"Brak zestawu kodów, który leżał w katalogu roboty."_s
                       : u"Brak zestawu kodów '%1', z którym zapisano robotę."_s.arg(ToQt(*wish_.missingSet))) +
                  danger);
    else if (isSetKnown && !asksForOffice)
        form.Text(u"Plik wskazuje zestaw kodów spoza folderu programu. Czy go użyć?"_s);
    codeSet_ =
        AddRow(form, u"&Zestaw kodów:"_s, "codeSet", isSetKnown ? DescribeRegister(wish_.registerFile) : QString());
    if (isOfficeKnown || asksForOffice)
        office_ = AddRow(form, u"&Praca dla ODGiK:"_s, "office", ToQt(wish_.officeName));
    if (hasTwoSets)
        for (const std::filesystem::path& set : {wish_.registerFile, wish_.otherRegister})
            codeSet_->addItem(ToQt(qv::GetCodeSetName(set, wish_.registerFile)), qv::PathToQt(set));
    else if (codeSet_)
        qv::FillCodeSetCombo(*codeSet_);
    if (wish_.missingSet && codeSet_)
        codeSet_->setCurrentIndex(-1); // Enter must not decide this
    if (office_)
        qv::FillOfficeCombo(*office_);
    form.Buttons({MakeOk(), MakeCancel()});
}

QComboBox* CSelectCodeSetDlg::AddRow(qv::Form& form, const QString& label, const char* name, const QString& known)
{
    if (!known.isEmpty()) {
        form.Row(label, ShowFixed(Make<QLineEdit>(name), known));
        return nullptr;
    }
    auto* choice = Make<CQvComboBox>(name);
    form.Row(label, choice);
    return choice;
}

CQvError CSelectCodeSetDlg::Apply()
{
    if (wish_.registerFile.empty() && codeSet_->currentText().isEmpty())
        return qv::MissingField(codeSet_, "Zestaw kodów"_pl);
    if (office_ && office_->currentData().toInt() == 0)
        return qv::MissingField(office_, "Praca dla ODGiK");
    if (!wish_.otherRegister.empty())
        wish_.registerFile = qv::PathFromQt(codeSet_->currentData().toString());
    else if (wish_.registerFile.empty())
        wish_.registerFile = qv::GetCodeSetIniPath(FromQt(codeSet_->currentText()));
    if (office_)
        wish_.officeIndex = office_->currentData().toInt();
    return {};
}

std::optional<qv::CodeSetWish> CSelectCodeSetDlg::Ask(const qv::CodeSetWish& wish)
{
    CSelectCodeSetDlg dialog(wish);
    return dialog.exec() == QDialog::Accepted ? std::optional(dialog.wish_) : std::nullopt;
}
