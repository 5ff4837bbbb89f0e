// "Definicja nazwy obiektu": edits the format from which objects of a code, or of all codes of a table, get their
// names.
#pragma once

#include "core/register/coderegister.h"
#include "gui/shell/gdialog.h"

#include <string>
#include <vector>

class QLineEdit;
class QListWidget;

class CGTableProperty : public CGDialog
{
    Q_OBJECT

public:
    CGTableProperty(const CGCodeRegister& codes, const CODESTC& code, std::string format, QWidget* parent);
    CGTableProperty(const CGCodeRegister& codes, const TABLESTC& table, std::string format, QWidget* parent);

    const std::string& GetFormat() const { return format_; }

protected:
    CQvError Apply() override;

private:
    void LayOut();
    void Append(const QString& piece);
    void AddText();

    const CGCodeRegister& codes_;
    const CODESTC* code_ = nullptr; // exactly one of the two is there
    const TABLESTC* table_ = nullptr;
    std::string format_;
    std::vector<const FIELDDEFSTC*> fields_;
    QLineEdit* edit_ = nullptr;
    QListWidget* list_ = nullptr;
};
