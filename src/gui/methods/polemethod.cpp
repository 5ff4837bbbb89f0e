/*
 * Computes a new point from a station, a reference direction, a measured distance and a direction,
 * with height measures where they apply. The constructor binds the fields to measured_. LinePicked
 * prepares the fields for the picked station, and ShowLine refreshes the computed length and what
 * is enabled. Compute copies measured_, blanks the values that the current choices leave out, lets
 * CheckSight refuse impossible sights and hands the rest to QvPoleMethod. ReportMeasures writes
 * the fields as typed, under the titles from HeadOfLine.
 */
#include "gui/methods/polemethod.h"

#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"

#include <QButtonGroup>
#include <QGroupBox>
#include <QLineEdit>
#include <QRadioButton>

#include <cmath>

using namespace Qt::StringLiterals;

GPoleMethod::GPoleMethod(qv::Workplace& place)
    : MethodDlg(place, WindowNumber::PoleMethod, "polarMethod", u"Metoda biegunowa"_s)
{
    qv::Form form(this);
    form.Row(&Line());
    auto* fields = Make<QWidget>("fields");
    qv::Form inner(fields);
    const qv::RealRules grads{.decimals = 4};
    reference_ = Fields().Real(Make<QLineEdit>("referenceDirection"), measured_.referenceDirection, grads);
    computedLength_ = Make<QLineEdit>("computedLength");
    computedLength_->setReadOnly(true);
    inner.Row(u"Kierunek po&czątkowy [g]:"_s, reference_);
    inner.Row(u"Odległość obliczona [m]:"_s, computedLength_);
    distance_ = Fields().Real(Make<QLineEdit>("distance"), measured_.distance, {.decimals = 4});
    direction_ = Fields().Real(Make<QLineEdit>("direction"), measured_.direction, grads);
    horizontal_ = Make<QRadioButton>("horizontal", u"Zre&dukowana"_s);
    slope_ = Make<QRadioButton>("slope", u"&Niezredukowana"_s);
    auto* kinds = new QButtonGroup(this);
    kinds->addButton(slope_, static_cast<int>(QvPolarMeasurement::Distance::Slope));
    kinds->addButton(horizontal_, static_cast<int>(QvPolarMeasurement::Distance::Horizontal));
    measured_.distanceKind = QvPolarMeasurement::Distance::Horizontal;
    Fields().Option(kinds, measured_.distanceKind);
    inner.Row(u"Odle&głość [m]:"_s, distance_, horizontal_, slope_);
    inner.Row(u"Kier&unek [g]:"_s, direction_);
    inner.Row(MakeHeights());
    form.Row(fields);
    // Must follow MakeHeights, which creates byAngle_ and byDifference_. One change toggles two
    // buttons of a group and so calls FollowChoices twice; it only sets states anew, so repeating
    // it changes nothing.
    for (QRadioButton* choice : {horizontal_, slope_, byAngle_, byDifference_})
        connect(choice, &QRadioButton::toggled, this, &GPoleMethod::FollowChoices);
    Finish(form, fields, distance_,
           {{reference_, "Kierunek początkowy"_pl},
            {distance_, "Odległość"_pl, true, true},
            {direction_, "Kierunek"},
            {instrument_, "Wys. instr.", false},
            {target_, "Wys. lustra", false},
            {angle_, "Kąt"_pl, false},
            {difference_, "Przewyższenie"_pl, false}});
}

QWidget* GPoleMethod::MakeHeights()
{
    heights_ = Make<QGroupBox>("heights", u"Wysokość"_s);
    qv::Form form(heights_);
    // Empty gives NotSet rather than 0, since 0 is a possible height or difference. CheckSight
    // recognises a missing measure by it.
    const qv::RealRules metres{.decimals = 3, .empty = qv::NotSet};
    byAngle_ = Make<QRadioButton>("byAngle", u"Wy&s. instr. [m]:"_s);
    byDifference_ = Make<QRadioButton>("byDifference", u"Prz&ewyższenie [m]:"_s);
    auto* ways = new QButtonGroup(this);
    ways->addButton(byAngle_, static_cast<int>(QvPolarMeasurement::HeightFrom::Angle));
    ways->addButton(byDifference_, static_cast<int>(QvPolarMeasurement::HeightFrom::Difference));
    Fields().Option(ways, measured_.heightFrom);
    instrument_ = Fields().Real(Make<QLineEdit>("instrumentHeight"), measured_.instrumentHeight, metres);
    target_ = Fields().Real(Make<QLineEdit>("targetHeight"), measured_.targetHeight, metres);
    angle_ = Fields().Real(Make<QLineEdit>("angle"), measured_.verticalAngle, {.decimals = 4, .empty = qv::NotSet});
    elevation_ = Make<QRadioButton>("elevation", u"&Pionowy"_s);
    zenith_ = Make<QRadioButton>("zenith", u"Zenit&alny"_s);
    auto* kinds = new QButtonGroup(this);
    kinds->addButton(zenith_, static_cast<int>(QvPolarMeasurement::VerticalAngle::Zenith));
    kinds->addButton(elevation_, static_cast<int>(QvPolarMeasurement::VerticalAngle::Elevation));
    Fields().Option(kinds, measured_.angleKind);
    difference_ = Fields().Real(Make<QLineEdit>("heightDifference"), measured_.heightDifference, metres);
    form.Row(byAngle_, instrument_);
    form.Row(u"Wys. &lustra [m]:"_s, target_);
    form.Row(u"Ką&t [g]:"_s, angle_, elevation_, zenith_);
    form.Row(byDifference_, difference_);
    return heights_;
}

bool GPoleMethod::IsSlope() const
{
    return slope_->isChecked();
}

// A height needs that of the station; a slope distance needs the angle in any case.
void GPoleMethod::FollowChoices()
{
    // With a horizontal distance and a station without height the box is disabled, and Compute
    // then ignores whatever was typed in it.
    heights_->setEnabled(IsSlope() || (Line().IsComplete() && qv::IsSet(Line().GetFirstPoint().z)));
    for (QWidget* field :
         {static_cast<QWidget*>(instrument_), static_cast<QWidget*>(target_), static_cast<QWidget*>(angle_),
          static_cast<QWidget*>(elevation_), static_cast<QWidget*>(zenith_)})
        field->setEnabled(byAngle_->isChecked());
    difference_->setEnabled(byDifference_->isChecked());
}

void GPoleMethod::LinePicked()
{
    // The instrument stands as high as before as long as it is not carried away.
    const qv::PickedPoint& picked = Line().GetFirst();
    // A point with a handle is the same station only if the handles agree; one without is compared
    // by place, and only with a station that has no handle either. So a bare place picked exactly
    // where the last station object stands counts as a new station, and the instrument height is
    // cleared. The comparison has to come before station_ is overwritten.
    const bool isSame = picked.Handle() ? picked.Handle() == station_.Handle()
                                        : !station_.Handle() && picked.Place(Database()) == station_.Place(Database());
    if (!isSame)
        instrument_->clear();
    station_ = picked;
    reference_->setText(u"0.0000"_s);
    qv::LeadTo(reference_);
}

void GPoleMethod::ShowLine()
{
    computedLength_->setText(ToQt(qv::FormatFixed(Line().Length(), 4)));
    // The new station may have a height where the last had none, or the reverse, so the height box
    // is judged again.
    FollowChoices();
}

// What no instrument shows would give a point all the same, behind the station or high above it.
CQvError GPoleMethod::CheckSight(const QvPolarMeasurement& measured) const
{
    const auto refuse = [](QLineEdit* field, const char* reason) {
        qv::LeadTo(field);
        return CQvError(reason);
    };
    const bool byAngle = measured.heightFrom == QvPolarMeasurement::HeightFrom::Angle;
    const double needed = byAngle ? measured.verticalAngle : measured.heightDifference;
    // A horizontal distance fixes the place without any height measure, so none is demanded. A
    // slope distance cannot be reduced without the angle or the difference.
    if (!qv::IsSet(needed)) {
        if (!IsSlope())
            return {};
        return byAngle ? qv::MissingField(angle_, "Kąt"_pl) : qv::MissingField(difference_, "Przewyższenie"_pl);
    }
    // The slope distance is the longest side of a right triangle and the difference one of its
    // legs. For a distance of 10, a difference of -10 is refused, as no horizontal length remains,
    // while 9.5 passes.
    if (!byAngle)
        return IsSlope() && std::abs(needed) >= measured.distance
                   ? refuse(difference_, "Przewyższenie musi być mniejsze od odległości niezredukowanej."_pl)
                   : CQvError();
    constexpr double circle = 400, straight = 200, plumb = 0.01; // grads
    const bool isElevation = measured.angleKind == QvPolarMeasurement::VerticalAngle::Elevation;
    // An elevation angle is counted from the horizontal and may go down to -100, straight down; a
    // zenith angle starts at 0, straight up. Both may reach a full circle.
    if (needed > circle || needed < (isElevation ? -circle / 4 : 0))
        return refuse(angle_, isElevation ? "Kąt pionowy leży między -100 a 400 g."_pl
                                          : "Kąt zenitalny leży między 0 a 400 g."_pl);
    // The signed gap to the nearest vertical, which is at 100 and 300 for elevation and at 0, 200
    // and 400 for zenith. Elevation 299.995 gives 199.995, whose remainder by 200 is -0.005, so it
    // is refused; 299.95 gives -0.05 and passes.
    const double fromPlumb = std::remainder(isElevation ? needed - circle / 4 : needed, straight);
    return std::abs(fromPlumb) < plumb ? refuse(angle_, "Celowa pionowa nie wyznacza położenia punktu."_pl)
                                       : CQvError();
}

qv::Result<CQvPoint3> GPoleMethod::Compute()
{
    // Fields that cannot be used keep what an earlier point had.
    QvPolarMeasurement measured = measured_;
    // With the box disabled both conditions hold and the four height values become NotSet;
    // otherwise only those of the chosen way remain. CheckSight must come after this, as it takes
    // NotSet for not measured.
    const bool hasHeights = heights_->isEnabled();
    if (!hasHeights || measured.heightFrom == QvPolarMeasurement::HeightFrom::Difference)
        measured.instrumentHeight = measured.targetHeight = measured.verticalAngle = qv::NotSet;
    if (!hasHeights || measured.heightFrom == QvPolarMeasurement::HeightFrom::Angle)
        measured.heightDifference = qv::NotSet;
    if (const CQvError error = CheckSight(measured); error.IsError())
        return error;
    const auto point = QvPoleMethod(Line().GetFirstPoint(), Line().GetSecondPoint(), measured, Database().GetJob().ucs);
    if (!point)
        return CQvError("Z podanych wartości nie można obliczyć punktu."_pl);
    return *point;
}

MethodDlg::LineHead GPoleMethod::HeadOfLine() const
{
    return {"Raport z metody biegunowej",
            {"Stanowisko:", "Nawiązanie:"_pl},
            {{"Kierunek początkowy:"_pl, reference_}, {"Odległość obliczona:"_pl, computedLength_}},
            {"Kod", "Nazwa", "Odl.", "Typ odl.", "Kierunek", "Wys. instr.", "Wys. lustra", "Kąt"_pl, "Typ kąta"_pl,
             "Przewyż."_pl, "X", "Y", "H"}};
}

void GPoleMethod::ReportMeasures(CQvReport& report)
{
    const auto cell = [&report](const QString& text) { report.Cell(FromQt(text), {.across = CQvReport::Right}); };
    const auto unused = [&report](int count) {
        for (int i = 0; i < count; ++i)
            report.Cell("", {.colour = qv::Colour{0xD0D0D0}});
    };
    cell(distance_->text());
    cell(IsSlope() ? u"niezred."_s : u"zred."_s);
    cell(direction_->text());
    // Each branch adds five cells, for the titles from instrument height to height difference.
    // With the three above that makes eight per point; a different number would shift the columns
    // that follow.
    if (!IsSlope()) {
        unused(5);
    } else if (byDifference_->isChecked()) {
        unused(4);
        cell(difference_->text());
    } else {
        cell(instrument_->text());
        cell(target_->text());
        cell(angle_->text());
        cell(elevation_->isChecked() ? u"P"_s : u"Z"_s);
        unused(1);
    }
}
