// Which part of the map a window shows, and how large. Screen coordinates count logical pixels from the upper left
// corner of the window.
#pragma once

#include "qvcommon/geometry/qvrect.h"

#include <QPoint>
#include <QPointF>
#include <QSizeF>

#include <optional>
#include <string>
#include <string_view>

// One view of the map, as the history and the job keep it.
struct VIEW_RECORD
{
    double leftY = 0;
    double bottomX = 0;
    double scale = 1; // pixels per metre

    friend bool operator==(const VIEW_RECORD&, const VIEW_RECORD&) = default;
};

namespace qv {

// "left Y|bottom X|scale", as jobs and autosaves hold it. Nothing for a text that is no view.
std::string FormatView(const VIEW_RECORD& view);
std::optional<VIEW_RECORD> ParseView(std::string_view text);

class ViewFrame
{
public:
    const VIEW_RECORD& View() const { return view_; }
    QSizeF Size() const { return size_; }
    double Scale() const { return view_.scale; }
    double TopX() const { return view_.bottomX + size_.height() / view_.scale; }
    CQvRect Window() const;

    // The lower left corner of the map stays where it is.
    void SetSize(QSizeF size) { size_ = size; }
    // False when the view cannot be shown: at most one metre fills the width of the window.
    bool SetView(const VIEW_RECORD& view);

    QPointF ToScreen(const CQvPoint2& point) const;
    // The nearest pixel, halves away from zero.
    QPoint ToPixel(const CQvPoint2& point) const;
    CQvPoint2 ToMap(QPointF point) const;

    void ZoomTo(const CQvRect& window);
    // The map point under `fixed` stays there.
    void ZoomBy(double factor, QPointF fixed);
    // The map follows the pointer.
    void MoveBy(QPointF pixels);

private:
    double Limited(double scale) const;

    VIEW_RECORD view_;
    QSizeF size_{1, 1};
};

} // namespace qv
