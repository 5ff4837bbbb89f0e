// Several objects lie under one click: lets the user say which one is meant. The pick goes on meanwhile.
#pragma once

#include "gui/map/highlight.h"
#include "gui/picks/typingahead.h"
#include "gui/shell/gdialog.h"
#include "gui/shell/tesseradoc.h"

#include <functional>
#include <optional>

class ObjectList;
class QLabel;
class QPushButton;

class CGSelectSingleObjDlg : public CGDialog
{
    Q_OBJECT

public:
    using Chosen = std::function<void(OBJHANDLE)>;

    // Objects that lack one of the rights are shown in italics and refused.
    CGSelectSingleObjDlg(CTesseraDoc& document, CTesseraView& view, const std::vector<OBJHANDLE>& found,
                         CodeRights rights, Chosen chosen, QWidget* parent);

    // For a question that comes up while values are typed: `typeOn` gets those that were typed into it, once it is
    // answered.
    void HoldTyping(std::function<void(const qv::TypingAhead&)> typeOn) { typeOn_ = std::move(typeOn); }

protected:
    CQvError Apply() override;
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    // Null without a selected row, or when the object is gone meanwhile.
    const MapObject* Selected() const;
    void SelectionChanged();
    void ShowOnMap();

    CTesseraDoc& document_;
    QPointer<CTesseraView> view_;
    const CodeRights rights_;
    Chosen chosen_;
    std::function<void(const qv::TypingAhead&)> typeOn_;
    qv::TypingAhead typed_;
    QLabel* waiting_;
    std::optional<qv::Highlight> shown_;
    ObjectList* list_;
    QPushButton *more_, *show_;
};
