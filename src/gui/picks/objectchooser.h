// Several objects lie under one click of a pick: asks which one is meant, while the pick goes on.
#pragma once

#include "gui/picks/selectsingleobjdlg.h"
#include "gui/shell/workplace.h"
#include "qvcontrols/dialogs/modeless.h"

namespace qv {

class ObjectChooser
{
public:
    ObjectChooser() = default;
    ~ObjectChooser() { Close(); }
    ObjectChooser(const ObjectChooser&) = delete;
    ObjectChooser& operator=(const ObjectChooser&) = delete;

    bool IsOpen() const { return window_; }
    CGSelectSingleObjDlg* Window() const { return window_; }
    // The opener gets the keyboard back.
    void Open(Workplace& place, QWidget& opener, const std::vector<OBJHANDLE>& found, CodeRights rights,
              CGSelectSingleObjDlg::Chosen chosen)
    {
        window_ = OpenModeless<CGSelectSingleObjDlg>(nullptr, place.Document(), place.View(), found, rights,
                                                     std::move(chosen), &opener);
    }
    void Close()
    {
        if (window_)
            window_->reject();
        window_.clear();
    }

private:
    QPointer<CGSelectSingleObjDlg> window_;
};

} // namespace qv
