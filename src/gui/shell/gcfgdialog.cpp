/*
 * Runs the list of named settings and its single button. The derived dialog loads and saves the
 * fields; this class keeps the name, and two flags tell whether the name was typed or a setting
 * changed. UpdateButton turns these into the button's label, and SaveOrDelete decides by the same
 * flags when it is pressed, so the two must agree. AddConfigurations has to run before the other
 * methods, since it makes the controls that they use.
 */
#include "gui/shell/gcfgdialog.h"

#include "qvcommon/files/qvinifilesection.h"
#include "qvcommon/files/settings.h"
#include "qvcommon/text/polish.h"
#include "qvcontrols/dialogs/errordlg.h"

#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <QValidator>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// Shown in place of a name. UpdateButton compares the text with it and then disables the button.
const QString noName = u"Bez nazwy"_s;

// Brackets and line ends would damage the file in which the name heads a section.
class SectionNameValidator : public QValidator
{
public:
    using QValidator::QValidator;
    State validate(QString& text, int&) const override
    {
        // Line ends and tabs are control characters. Invalid, rather than Intermediate, makes the
        // field refuse the letter as it is typed.
        const auto harmful = [](QChar letter) {
            return letter == u'[' || letter == u']' || letter.category() == QChar::Other_Control;
        };
        return IsInCodePage(text) && std::ranges::none_of(text, harmful) ? Acceptable : Invalid;
    }
};

} // namespace

CGCfgDialog::CGCfgDialog(WindowNumber number, const char* name, const QString& title,
                         const std::filesystem::path& settingsFile, QWidget* parent)
    : CGDialog(number, name, title, parent),
      file_(settingsFile.has_parent_path() ? settingsFile : qv::UserSettingsFolder() / settingsFile)
{
}

void CGCfgDialog::AddConfigurations(qv::Form& form, const QString& label, const std::string& permanent)
{
    permanent_ = permanent;
    names_ = Make<QComboBox>("configurations");
    names_->setEditable(true);
    // Enter would otherwise add the typed name to the list although the file has no such section.
    // A completer could turn a new name into a stored one that begins alike.
    names_->setInsertPolicy(QComboBox::NoInsert);
    names_->setCompleter(nullptr);
    names_->setMinimumContentsLength(24);
    names_->lineEdit()->setValidator(new SectionNameValidator(names_));
    button_ = Make<QPushButton>("saveConfiguration", u"Zapisz"_s);
    form.Row(label, names_, button_);
    // Both signals come from the user only: filling the list loads nothing, and setting the name
    // from code does not count as typing.
    connect(names_, &QComboBox::activated, this, &CGCfgDialog::Choose);
    connect(names_->lineEdit(), &QLineEdit::textEdited, this, [this] {
        isNameEdited_ = true;
        UpdateButton();
    });
    connect(button_, &QPushButton::clicked, this, &CGCfgDialog::SaveOrDelete);
    // In this order, because filling changes the text of the field.
    FillCfgCombo();
    SetCfgName(permanent_);
}

std::string CGCfgDialog::GetCfgName() const
{
    return FromQt(names_->currentText().trimmed());
}

void CGCfgDialog::SetCfgName(const std::string& name)
{
    names_->setEditText(name.empty() ? noName : ToQt(name));
    isNameEdited_ = false;
    UpdateButton();
}

// With "Mapa" chosen and no permanent name, a changed setting shows "Bez nazwy" and disables the
// button until a name is typed. A name already typed stays.
void CGCfgDialog::SetModified(bool modified)
{
    isModified_ = modified;
    // The settings are no longer those of the chosen name.
    if (modified && !isNameEdited_ && permanent_.empty())
        names_->setEditText(noName);
    UpdateButton();
}

void CGCfgDialog::FillCfgCombo()
{
    names_->clear();
    // Listed first, even before the file has a section for it, and left out below so that it does
    // not appear twice.
    if (!permanent_.empty())
        names_->addItem(ToQt(permanent_));
    for (const std::string& name : CQvIniFileSection::GetPrivateProfileSectionNames(file_))
        if (name != permanent_)
            names_->addItem(ToQt(name));
}

void CGCfgDialog::UpdateButton()
{
    const std::string name = GetCfgName();
    const bool isPermanent = !permanent_.empty() && name == permanent_;
    const bool isNamed = !name.empty() && names_->currentText() != noName;
    // Only a stored name, untouched since it was chosen or saved, offers deletion.
    const bool saves = !isNamed || isPermanent || isNameEdited_ || isModified_;
    button_->setText(saves ? u"Zapisz"_s : u"Usuń"_s);
    button_->setEnabled(isNamed);
}

void CGCfgDialog::Choose()
{
    // Read before loading, which can replace the text by "Bez nazwy".
    const std::string name = GetCfgName();
    const CQvError loaded = LoadCfg(name, file_);
    if (loaded.GetCode() != 0)
        DisplayError(loaded, {.parent = this});
    SetCfgName(name); // loading changes fields, which counts as a change of settings
    SetModified(false);
}

void CGCfgDialog::SaveOrDelete()
{
    const std::string name = GetCfgName();
    // A missing name needs no case here, because the button is then disabled.
    if (isNameEdited_ || isModified_ || name == permanent_)
        Save(name);
    else
        Delete(name);
}

void CGCfgDialog::Save(const std::string& name)
{
    // Typing "mapa" while "Mapa" is stored asks first; the permanent settings are overwritten
    // without a question.
    const auto stored = CQvIniFileSection::GetPrivateProfileSectionNames(file_);
    // The file does not tell "Mapa" from "mapa".
    const auto isSame = [&](const std::string& other) { return qv::SameNoCase()(name, other); };
    if (name != permanent_ && std::ranges::any_of(stored, isSame) &&
        !QvAskYesNo(u"Szybkie ustawienie o tej nazwie już istnieje. Czy chcesz je zastąpić?"_s, QvButton::No))
        return;
    // After a failure the name and both flags stay as they were, so the user can try again.
    if (const CQvError saved = SaveCfg(name, file_); saved.IsError()) {
        DisplayError(saved, {.parent = this});
        return;
    }
    FillCfgCombo();
    SetCfgName(name);
    SetModified(false);
}

void CGCfgDialog::Delete(const std::string& name)
{
    if (!QvAskYesNo(u"Czy na pewno chcesz usunąć wybrane ustawienie?"_s, QvButton::No))
        return;
    if (const CQvError deleted = DeleteCfg(name, file_); deleted.IsError()) {
        DisplayError(deleted, {.parent = this});
        return;
    }
    FillCfgCombo();
    SetCfgName(permanent_);
    SetModified(false);
}

// Removes the one section of that name; a dialog that stores more under a name has to override
// this.
CQvError CGCfgDialog::DeleteCfg(const std::string& name, const std::filesystem::path& file)
{
    return CQvIniFileSection(name, file).Delete();
}
