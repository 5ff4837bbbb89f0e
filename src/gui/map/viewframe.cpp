/*
 * Converts between map and screen with three numbers: the map's Y at the left edge, its X at the
 * bottom edge and the scale. Map X runs up and Y to the right, so screen rows count down from the
 * top X. Zooming and setting a view keep the scale within limits.
 */
#include "gui/map/viewframe.h"

#include "qvcommon/text/numbers.h"

#include <algorithm>
#include <cmath>

namespace qv {

namespace {

// A window of ordinary width then shows more than the whole earth.
constexpr double lowestScale = 1e-5;

// Enough for the smallest scale to come back as it was.
constexpr int scaleDecimals = 10;
constexpr int placeDecimals = 4;

} // namespace

std::string FormatView(const VIEW_RECORD& view)
{
    return FormatFixed(view.leftY, placeDecimals) + '|' + FormatFixed(view.bottomX, placeDecimals) + '|' +
           FormatFixed(view.scale, scaleDecimals);
}

// Needs two bars and something before the first: "5|7" and "|1|2" give nothing. A minus sign of
// the scale is dropped; its range is left to SetView.
std::optional<VIEW_RECORD> ParseView(std::string_view text)
{
    const std::size_t first = text.find('|');
    const std::size_t second = first == text.npos ? text.npos : text.find('|', first + 1);
    if (first == 0 || second == text.npos)
        return {};
    return VIEW_RECORD{LeadingReal(text.substr(0, first)), LeadingReal(text.substr(first + 1, second - first - 1)),
                       std::abs(LeadingReal(text.substr(second + 1)))};
}

CQvRect ViewFrame::Window() const
{
    return {view_.bottomX, view_.leftY, TopX(), view_.leftY + size_.width() / view_.scale};
}

// NaN fails the comparisons. With a width of 800, scales above 800 are refused and the old view
// stays, while tiny positive ones are raised to lowestScale.
bool ViewFrame::SetView(const VIEW_RECORD& view)
{
    const bool isValid = std::isfinite(view.leftY) && std::isfinite(view.bottomX) && view.scale > 0 &&
                         view.scale <= std::max(1.0, size_.width());
    if (isValid)
        view_ = {view.leftY, view.bottomX, Limited(view.scale)};
    return isValid;
}

QPointF ViewFrame::ToScreen(const CQvPoint2& point) const
{
    return {(point.y - view_.leftY) * view_.scale, (TopX() - point.x) * view_.scale};
}

QPoint ViewFrame::ToPixel(const CQvPoint2& point) const
{
    // Places far outside stay far outside instead of wrapping round.
    constexpr double farAway = 1e9;
    const QPointF exact = ToScreen(point);
    return {static_cast<int>(std::round(std::clamp(exact.x(), -farAway, farAway))),
            static_cast<int>(std::round(std::clamp(exact.y(), -farAway, farAway)))};
}

CQvPoint2 ViewFrame::ToMap(QPointF point) const
{
    return {TopX() - point.y() / view_.scale, view_.leftY + point.x() / view_.scale};
}

// The smaller ratio lets the whole rectangle fit, centred: 100 by 100 metres in 800 by 600 pixels
// give scale 6.
void ViewFrame::ZoomTo(const CQvRect& window)
{
    const double width = window.maxY - window.minY;
    const double height = window.maxX - window.minX;
    // Divisions by zero give infinity, which the limit then brings down.
    view_.scale = Limited(std::min(size_.width() / width, size_.height() / height));
    view_.leftY = (window.minY + window.maxY - size_.width() / view_.scale) / 2;
    view_.bottomX = (window.minX + window.maxX - size_.height() / view_.scale) / 2;
}

void ViewFrame::ZoomBy(double factor, QPointF fixed)
{
    // Taken before the scale changes. Below, the limited scale counts, so the place holds even
    // where the limit cut the factor.
    const CQvPoint2 place = ToMap(fixed);
    view_.scale = Limited(view_.scale * factor);
    view_.leftY = place.y - fixed.x() / view_.scale;
    view_.bottomX = place.x - (size_.height() - fixed.y()) / view_.scale;
}

void ViewFrame::MoveBy(QPointF pixels)
{
    view_.leftY -= pixels.x() / view_.scale;
    view_.bottomX += pixels.y() / view_.scale;
}

double ViewFrame::Limited(double scale) const
{
    // The upper limit is at least 1, so it stays above the lower one even for a window without
    // width.
    return std::clamp(scale, lowestScale, std::max(1.0, size_.width()));
}

} // namespace qv
