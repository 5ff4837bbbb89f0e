/*
 * Works out directions and distances for staking out points from one station and shows them in a
 * list, a map sketch and a text report. Compute orients the station, marks the references whose
 * deviation exceeds the tolerance and sorts the points; the list columns, Sketch and ReportText
 * then read these points and the stored orientation. The tolerance acts in two stages: typing
 * renews the marks at once, while the warning box waits until the field is left.
 */
#include "core/reports/filehead.h"
#include "gui/methods/oppositemethods.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/messagebox.h"

#include <QComboBox>
#include <QLineEdit>

#include <algorithm>
#include <cmath>

using namespace Qt::StringLiterals;
using Kind = CQvOppositePoint::Kind;

COppositePoleMethod::COppositePoleMethod(qv::Workplace& place)
    : StakeOutDlg(place, WindowNumber::OppositePoleMethod, "stakeOutPolar",
                  u"Elementy wyniesienia - metoda biegunowa"_s)
{
    // Both boxes must exist before Finish, because its layout callback puts them into the form.
    lengths_ = MakeDecimals("lengthDecimals", Document().GetSettings().coordinateDecimals);
    angles_ = MakeDecimals("angleDecimals", Document().GetSettings().angleDecimals);
    const auto column = [](const QString& title, int width) {
        return ListColumn{.title = title, .width = width, .sortAs = SortAs::Value, .right = true};
    };
    Finish(
        {{column(u"Kierunek [g]"_s, 95), [this](const CQvOppositePoint& point) { return ListCell{Direction(point)}; }},
         {column(u"Odległość [m]"_s, 105),
          [this](const CQvOppositePoint& point) { return ListCell{Text(point.distance, lengths_)}; }},
         {column(u"v [g]"_s, 75), [this](const CQvOppositePoint& point) { return ListCell{Deviation(point)}; }}},
        [this](qv::Form& left, qv::Form& right) {
            // An empty field stores NotSet, not 0: NotSet switches the check off, whereas 0 would
            // mark each reference with a deviation other than zero.
            tolerance_ = Fields().Real(Make<QLineEdit>("tolerance"), allowed_,
                                       {.decimals = 4, .min = 0, .empty = qv::NotSet, .dropsZeros = true});
            tolerance_->setPlaceholderText(u"bez kontroli"_s);
            left.Row(u"Odchyłka &kątowa [g]:"_s, tolerance_);
            left.Row(u"Precyzja miar &liniowych:"_s, lengths_);
            left.Row(u"Precyzja miar k&ątowych:"_s, angles_);
            spread_ = Make<QLineEdit>("spread");
            meanError_ = Make<QLineEdit>("meanError");
            right.Row(u"Błąd nawiązania [g]:"_s, spread_);
            right.Row(u"Błąd stanowiska [g]:"_s, meanError_);
            for (QLineEdit* field : {spread_, meanError_})
                field->setReadOnly(true);
        });
    connect(tolerance_, &QLineEdit::textChanged, this, [this](const QString& text) {
        // Text that is not yet a number is passed over and the last tolerance stays in force; an
        // emptied field means no tolerance. Before the first calculation there are no marks to
        // renew, so nothing runs.
        const auto typed = qv::TypedReal(*tolerance_);
        if (!IsComputed() || (!typed && !text.isEmpty()))
            return;
        allowed_ = typed.value_or(qv::NotSet);
        Run();
    });
    // Once the tolerance is typed: a box in the middle of a number would keep the user from typing the rest. The field
    // is also left while windows change places, and none may open then.
    const auto take = [this] {
        // Qt sends editingFinished on Enter and again when the focus leaves. The modified flag,
        // cleared before the box opens, lets one edit warn only once.
        if (!tolerance_->isModified() || !Fields().Store())
            return;
        tolerance_->setModified(false);
        WarnOfExceeded();
    };
    connect(tolerance_, &QLineEdit::editingFinished, this, take, Qt::QueuedConnection);
}

std::string COppositePoleMethod::Direction(const CQvOppositePoint& point) const
{
    return Text(GMShownGrads(point.across, angles_->currentData().toInt()), angles_);
}

std::string COppositePoleMethod::Deviation(const CQvOppositePoint& point) const
{
    return (point.isExceeded ? "*" : "") + Text(point.deviation, angles_);
}

CQvError COppositePoleMethod::Compute(Points& points)
{
    // On failure orientation_ and the two error fields keep what they had.
    const qv::Result<QvStationOrientation> orientation = QvOppositePoleMethod(points);
    if (orientation.IsError())
        return orientation.error;
    orientation_ = orientation.value;
    // The size is compared without its sign and strictly: with 0.0100 allowed, -0.0150 is marked,
    // and a deviation equal to the limit is not. Other kinds of points get false.
    for (CQvOppositePoint& point : points)
        point.isExceeded = point.kind == Kind::Reference && qv::IsSet(allowed_) && std::abs(point.deviation) > allowed_;
    spread_->setText(ToQt(qv::FormatFixed(orientation_.spread, 4)));
    meanError_->setText(ToQt(qv::FormatFixed(orientation_.meanError, 4)));
    // By direction, then by distance: (50, 20), (50, 10), (10, 30) become (10, 30), (50, 10), (50,
    // 20).
    std::ranges::stable_sort(points, {},
                             [](const CQvOppositePoint& one) { return std::pair(one.across, one.distance); });
    return {};
}

void COppositePoleMethod::WarnOfExceeded()
{
    // Names only the first marked point of the list; if that one has no map object, no box opens.
    const auto first = std::ranges::find(GetPoints(), true, &CQvOppositePoint::isExceeded);
    const MapObject* object = first == GetPoints().end() ? nullptr : ObjectOf(*first);
    if (object)
        QvMessageBox(u"Przekroczono odchyłkę kątową dla punktu - Kod: %1, Opis: %2"_s.arg(
            ToQt(object->code->name), ToQt(Database().GetObjectName(*object))));
}

void COppositePoleMethod::ClearResults(Points& points)
{
    for (CQvOppositePoint& point : points) {
        // The direction to a reference is given by the user and must outlive the results; for the
        // other points it is computed.
        if (point.kind != Kind::Reference)
            point.across = qv::NotSet;
        point.distance = point.deviation = qv::NotSet;
        point.isExceeded = false;
    }
    spread_->clear();
    meanError_->clear();
}

double COppositePoleMethod::ProposeValue(const CQvOppositePoint& reference, const CQvOppositePoint& station) const
{
    // From the station to the reference; the opposite order would turn the proposed direction by
    // 200 g.
    return GMRad2Grad(GMVectAngle(station.point, reference.point));
}

std::vector<qv::DisplayItem> COppositePoleMethod::Sketch(const Points& points, double height) const
{
    const auto station = std::ranges::find(points, Kind::Start, &CQvOppositePoint::kind);
    if (station == points.end())
        return {};
    std::vector<qv::DisplayItem> items;
    for (const CQvOppositePoint& point : points) {
        // ClearResults leaves the distances NotSet, so cleared points draw neither line nor label.
        if (point.kind == Kind::Start || !qv::IsSet(point.distance) || !qv::IsSet(point.across))
            continue;
        const qv::Colour colour = point.kind == Kind::Reference ? Document().GetSettings().markColour
                                                                : Document().GetSettings().auxiliaryMarkColour;
        items.push_back(qv::MapMarks::Line({station->point, point.point}, colour));
        items.push_back(Label(Text(point.distance, lengths_) + '/' + Direction(point), point.point,
                              GMVectAngle(station->point, point.point), height, colour));
    }
    return items;
}

std::string COppositePoleMethod::ReportText() const
{
    std::string text =
        qv::FormatReportHeader(Database(), Document().GetPath(), "Raport - elementy wyniesienia metodą biegunową"_pl);
    text += qv::Format("Błąd nawiązania: %s\nBłąd stanowiska: %s\n\n"_pl, Text(orientation_.spread, angles_),
                       Text(orientation_.meanError, angles_));
    if (qv::IsSet(allowed_))
        text += qv::Format("Dopuszczalna odchyłka kątowa kierunku [grad]: %s\n\n"_pl, Text(allowed_, angles_));
    // The widths 14, 12 and 10 equal the lengths of the three titles; change them together or the
    // columns no longer line up.
    return text + PointTable("Kierunek[grad]|Odległość[m]|  v[grad] |"_pl, [this](const CQvOppositePoint& point) {
               return qv::Format("%14s|%12s|%10s|", Direction(point), Text(point.distance, lengths_), Deviation(point));
           });
}
