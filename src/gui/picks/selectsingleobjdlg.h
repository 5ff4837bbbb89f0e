// Several objects lie under one click: lets the user say which one is meant. The pick goes on meanwhile.
#pragma once

#include "gui/map/highlight.h"
#include "gui/shell/gdialog.h"
#include "gui/shell/tesseradoc.h"

#include <functional>
#include <optional>

class ObjectList;
class QPushButton;

class CGSelectSingleObjDlg : public CGDialog
{
    Q_OBJECT

public:
    using Chosen = std::function<void(OBJHANDLE)>;

    // Objects that lack one of the rights are shown in italics and refused.
    CGSelectSingleObjDlg(CTesseraDoc& document, CTesseraView& view, const std::vector<OBJHANDLE>& found,
                         CodeRights rights, Chosen chosen, QWidget* parent);

    // Enter takes it.
    void ProposeFirst();

protected:
    CQvError Apply() override;

private:
    // Null without a selected row, or when the object is gone meanwhile.
    const MapObject* Selected() const;
    void SelectionChanged();
    void ShowOnMap();

    CTesseraDoc& document_;
    QPointer<CTesseraView> view_;
    const CodeRights rights_;
    Chosen chosen_;
    std::optional<qv::Highlight> shown_;
    ObjectList* list_;
    QPushButton *more_, *show_;
};
