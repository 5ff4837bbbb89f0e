// Something drawn over the map for as long as somebody keeps this.
#pragma once

#include "gui/map/tesseraview.h"

#include <QPointer>

#include <utility>

namespace qv {

class ViewMark
{
public:
    explicit ViewMark(CTesseraView& view) : view_(&view) {}
    ~ViewMark() { Show({}); }
    ViewMark(const ViewMark&) = delete;
    ViewMark& operator=(const ViewMark&) = delete;

    // In place of what was shown before.
    void Show(std::vector<DisplayItem> items)
    {
        if (!view_)
            return;
        if (const int former = std::exchange(mark_, 0))
            view_->RemoveMark(former);
        if (!items.empty())
            mark_ = view_->AddMark(std::move(items));
    }

private:
    QPointer<CTesseraView> view_;
    int mark_ = 0;
};

} // namespace qv
