// Lets the user decide, for one group of codes, which attributes the record shows and which keep their value from one
// new object to the next.
#pragma once

#include "core/attributes/attributeconfig.h"
#include "gui/shell/gdialog.h"

class CObjectAttributesUserConfigDlg : public CGDialog
{
    Q_OBJECT

public:
    // `rows` has what was stored when OK closed the dialog.
    CObjectAttributesUserConfigDlg(const std::string& group, IQvAttributeConfig& config,
                                   std::vector<AttributeDisplay>& rows, QWidget* parent = nullptr);

protected:
    CQvError Apply() override;

private:
    class AttributeList;

    void TakeDefaults();

    const std::string group_;
    IQvAttributeConfig& config_;
    std::vector<AttributeDisplay>& rows_;
    AttributeList* list_;
    bool hasDefaults_ = false; // and no change since
};
