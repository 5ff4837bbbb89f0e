/*
 * Computes, shows, draws and reports how far along a base line, and how far off it, the new points
 * lie; the line runs from the station to the reference point. Compute fills the points and keeps
 * the closing check in check_, from which ReportText later prints, while Sketch works from the
 * measures stored in the points. ClearResults removes what was computed but leaves the tape
 * readings of station and reference, which are input.
 */
#include "core/reports/filehead.h"
#include "gui/methods/oppositemethods.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/kit/readable.h"

#include <QComboBox>
#include <QLineEdit>

#include <algorithm>
#include <cmath>

using namespace Qt::StringLiterals;
using Kind = CQvOppositePoint::Kind;

COppositeMeasureRectMethod::COppositeMeasureRectMethod(qv::Workplace& place)
    : StakeOutDlg(place, WindowNumber::OppositeMeasureRectMethod, "stakeOutRectangular",
                  u"Elementy wyniesienia - metoda domiarów prostokątnych"_s)
{
    // Must exist before Finish, whose layout function places it. The column lambdas reach it
    // through this when a cell is made, so they use the precision chosen at that moment.
    decimals_ = MakeDecimals("decimals", Document().GetSettings().coordinateDecimals);
    const auto value = [this](double CQvOppositePoint::*member) {
        return [this, member](const CQvOppositePoint& point) { return ListCell{Text(point.*member, decimals_)}; };
    };
    const auto column = [](const QString& title) {
        return ListColumn{.title = title, .width = 90, .sortAs = SortAs::Value, .right = true};
    };
    Finish({{column(u"Miara [m]"_s), value(&CQvOppositePoint::distance)},
            {column(u"Domiar [m]"_s), value(&CQvOppositePoint::across)}},
           [this](qv::Form& left, qv::Form& right) {
               left.Row(u"Pre&cyzja miar:"_s, decimals_);
               const auto shown = [this](qv::Form& form, const char* name, const QString& label) {
                   auto* field = Make<QLineEdit>(name);
                   field->setReadOnly(true);
                   form.Row(label, field);
                   return field;
               };
               // These four fields are created inside the layout function, so Compute and
               // ClearResults may run only after Finish has called it.
               permissible_ = shown(left, "permissible", u"Odchyłka dop. [m]:"_s);
               obtained_ = shown(left, "obtained", u"Odchyłka otrz. [m]:"_s);
               computedEnd_ = shown(right, "computedEnd", u"Obliczona miara na celu [m]:"_s);
               measuredEnd_ = shown(right, "measuredEnd", u"Pomierzona miara na celu [m]:"_s);
           });
}

CQvError COppositeMeasureRectMethod::Compute(Points& points)
{
    const qv::Result<QvMeasuringLineCheck> check = QvOppositeMeansureRectangularMethod(points);
    // On an error check_ and the four fields keep their former contents, and the points are not
    // sorted.
    if (check.IsError())
        return check.error;
    check_ = check.value;
    const auto show = [](QLineEdit* field, double value) {
        field->setText(qv::IsSet(value) ? ToQt(qv::FormatFixed(value, 4)) : QString());
    };
    show(permissible_, check_.permissible);
    show(obtained_, check_.difference);
    show(computedEnd_, check_.computedEnd);
    show(measuredEnd_, check_.measuredEnd);
    // The difference may have either sign, hence the absolute value: with 0.05 permissible, -0.07
    // is marked and exactly 0.05 is not. Without a difference nothing is marked.
    const bool isExceeded = qv::IsSet(check_.difference) && std::abs(check_.difference) > check_.permissible;
    qv::MarkFault(*obtained_, isExceeded);
    // Sorts the caller's own list, station and reference included, so indexes taken before Compute
    // may mean other points afterwards. Points with equal measures keep their order.
    std::ranges::stable_sort(points, {},
                             [](const CQvOppositePoint& one) { return std::pair(one.distance, one.across); });
    return {};
}

void COppositeMeasureRectMethod::ClearResults(Points& points)
{
    for (CQvOppositePoint& point : points) {
        // For station and reference the distance is a reading of the tape, not a result, and has
        // to survive.
        if (point.kind == Kind::New)
            point.distance = qv::NotSet;
        point.across = qv::NotSet;
    }
    for (QLineEdit* field : {permissible_, obtained_, computedEnd_, measuredEnd_})
        field->clear();
}

double COppositeMeasureRectMethod::ProposeValue(const CQvOppositePoint& reference,
                                                const CQvOppositePoint& station) const
{
    // The reading expected at the reference: a station at 10 and a reference 40 m away give 50. A
    // station without a reading counts as 0.
    return GMVectLen(station.point, reference.point) + (qv::IsSet(station.distance) ? station.distance : 0);
}

std::vector<qv::DisplayItem> COppositeMeasureRectMethod::Sketch(const Points& points, double height) const
{
    const auto start = std::ranges::find(points, Kind::Start, &CQvOppositePoint::kind);
    const auto end = std::ranges::find(points, Kind::Reference, &CQvOppositePoint::kind);
    if (start == points.end() || end == points.end())
        return {};
    const qv::Colour base = Document().GetSettings().markColour, other = Document().GetSettings().auxiliaryMarkColour;
    const double along = GMVectAngle(start->point, end->point);
    const double readings = end->distance - start->distance;
    // Length by coordinates for one metre of tape, so that feet fit between the drawn ends.
    // Readings of 10 and 50.02 over 40 m give 40 / 40.02, and a point at 30 is drawn 19.99 m from
    // the start. Equal readings would divide by zero, so they leave the scale at 1.
    const double stretch = readings == 0 ? 1 : GMVectLen(start->point, end->point) / readings;
    double first = 0, last = readings;
    std::vector<qv::DisplayItem> items;
    for (const CQvOppositePoint& point : points) {
        if (point.kind != Kind::New || !qv::IsSet(point.distance) || !qv::IsSet(point.across))
            continue;
        const double reading = point.distance - start->distance;
        // Widens the stretch of base line to be drawn, counted from the start reading. With the
        // reference at 40, feet at -5 and 52 make it run from -5 to 52.
        first = std::min(first, reading);
        last = std::max(last, reading);
        const CQvPoint2 foot = GMPolar(start->point, along, reading * stretch);
        items.push_back(qv::MapMarks::Line({CQvPoint3(foot), point.point}, other));
        // The label is turned at a right angle to the base line, and the sign of the offset picks
        // the direction.
        items.push_back(Label(Text(point.distance, decimals_) + '/' + Text(point.across, decimals_), point.point,
                              along + (point.across < 0 ? -qv::Pi / 2 : qv::Pi / 2), height, other));
    }
    // Feet beyond the ends lie on the line, too.
    items.push_back(qv::MapMarks::Line({CQvPoint3(GMPolar(start->point, along, first * stretch)),
                                        CQvPoint3(GMPolar(start->point, along, last * stretch))},
                                       base));
    // The start reading is added only when it is not zero: 50.02/10.00 at two decimals, but plain
    // 50.02 for a tape that starts at 0.
    const std::string begins = start->distance == 0 ? "" : '/' + Text(start->distance, decimals_);
    items.push_back(Label(Text(end->distance, decimals_) + begins, end->point, along, height, base));
    return items;
}

std::string COppositeMeasureRectMethod::ReportText() const
{
    const int measures = decimals_->currentData().toInt();
    // An unset value becomes empty text, which the width of 12 below still pads, so the table
    // columns stay aligned.
    const auto number = [](double value, int shown) { return qv::IsSet(value) ? qv::FormatFixed(value, shown) : ""; };
    std::string text = qv::FormatReportHeader(Database(), Document().GetPath(),
                                              "Raport - elementy wyniesienia metodą domiarów prostokątnych"_pl);
    text += qv::Format("Odchyłka dopuszczalna   : %s\nOdchyłka otrzymana      : %s\n"
                       "Obliczona miara na celu : %s\nPomierzona miara na celu: %s\n"_pl,
                       number(check_.permissible, 4), number(check_.difference, 4), number(check_.computedEnd, 4),
                       number(check_.measuredEnd, 4));
    // Each title is 12 characters and a bar, matching the row format; change both together.
    return text + PointTable("  Miara[m]  |  Domiar[m] |", [&](const CQvOppositePoint& point) {
               return qv::Format("%12s|%12s|", number(point.distance, measures), number(point.across, measures));
           });
}
