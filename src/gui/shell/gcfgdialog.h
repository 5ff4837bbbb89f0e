// The base of dialogs whose settings can be kept under names: a list of names with one button that saves what is new
// and deletes what is stored. Each name is a section of an INI file.
//
//     AddConfigurations(form, u"&Szybkie ustawienia:"_s);   // in the constructor of the derived dialog
//     SetModified();                                        // whenever the user changed a setting
#pragma once

#include "gui/shell/gdialog.h"

#include <filesystem>
#include <string>

class QComboBox;
class QPushButton;

class CGCfgDialog : public CGDialog
{
    Q_OBJECT

public:
    // A file name without a folder lies in the user's settings folder.
    CGCfgDialog(WindowNumber number, const char* name, const QString& title, const std::filesystem::path& settingsFile,
                QWidget* parent = nullptr);

protected:
    // The name of a section, and the file that it is in.
    virtual CQvError LoadCfg(const std::string& name, const std::filesystem::path& file) = 0;
    virtual CQvError SaveCfg(const std::string& name, const std::filesystem::path& file) = 0;
    virtual CQvError DeleteCfg(const std::string& name, const std::filesystem::path& file);

    // `permanent` names settings that are always there: they can be saved, but never deleted.
    void AddConfigurations(qv::Form& form, const QString& label, const std::string& permanent = {});
    void SetModified(bool modified = true);
    void SetCfgName(const std::string& name);
    std::string GetCfgName() const;

private:
    void FillCfgCombo();
    void UpdateButton();
    void Choose();
    void SaveOrDelete();
    void Save(const std::string& name);
    void Delete(const std::string& name);

    std::filesystem::path file_;
    std::string permanent_;
    QComboBox* names_ = nullptr;
    QPushButton* button_ = nullptr;
    bool isNameEdited_ = false;
    bool isModified_ = false;
};
