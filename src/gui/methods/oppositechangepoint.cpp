/*
 * Asks for the role of one point in staking out and for the value that some roles carry. The
 * constructor fills the fields from the point, Follow keeps the value field in step with the
 * chosen role, and Apply writes the answer back. The point is held by reference and must outlive
 * the dialog.
 */
#include "gui/methods/oppositechangepoint.h"

#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"

#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;
using PointKind = CQvOppositePoint::Kind;

COppositeChangePoint::COppositeChangePoint(CQvOppositePoint& point, const Rules& rules, QWidget* parent)
    : CGDialog(WindowNumber::OppositeChangePoint, "stakeOutPoint", u"Dane punktu"_s, parent), point_(point),
      rules_(rules)
{
    qv::Form form(this);
    const auto shown = [&](const char* name, const QString& label, const QString& text) {
        auto* field = Make<QLineEdit>(name, text);
        field->setReadOnly(true);
        form.Row(label, field);
    };
    shown("code", u"Kod:"_s, rules.code);
    shown("name", u"Nazwa:"_s, rules.name);
    shown("x", u"X:"_s, ToQt(qv::FormatFixed(point.point.x, rules.decimals)));
    shown("y", u"Y:"_s, ToQt(qv::FormatFixed(point.point.y, rules.decimals)));
    qv::Form kinds = form.Group(u"Typ"_s);
    station_ = Make<QRadioButton>("station", u"&Stanowisko"_s);
    reference_ = Make<QRadioButton>("reference", u"Punkt &nawiązania"_s);
    new_ = Make<QRadioButton>("new", u"&Punkt"_s);
    station_->setEnabled(rules.canBeStation);
    reference_->setEnabled(rules.canBeReference);
    for (QRadioButton* kind : {station_, reference_, new_})
        kinds.Row(kind);
    value_ = Make<QLineEdit>("value");
    form.Row(rules.valueLabel, value_);
    form.Buttons({MakeOk(), MakeCancel()});
    (point.kind == PointKind::Start       ? station_
     : point.kind == PointKind::Reference ? reference_
                                          : new_)
        ->setChecked(true);
    // A stored value goes in before Follow runs. Follow then finds text that differs from the
    // still empty proposed_ and leaves it alone.
    if (const double value = point.*rules.value; point.kind != PointKind::New && qv::IsSet(value))
        value_->setText(ToQt(qv::FormatGeneral(value)));
    for (QRadioButton* kind : {station_, reference_, new_})
        connect(kind, &QRadioButton::toggled, this, &COppositeChangePoint::Follow);
    qv::SetChoiceFor(station_, value_);
    qv::SetChoiceFor(reference_, value_);
    Follow();
}

PointKind COppositeChangePoint::Kind() const
{
    return station_->isChecked() ? PointKind::Start : reference_->isChecked() ? PointKind::Reference : PointKind::New;
}

void COppositeChangePoint::Follow()
{
    const PointKind kind = Kind();
    value_->setEnabled(kind == PointKind::Reference || (kind == PointKind::Start && rules_.stationHasValue));
    // Text equal to the last proposal counts as untouched and may be replaced; anything else stays
    // through a change of role. A proposal of 25.3 shows as 25.3000 and gives way to 0.0000 for a
    // station that takes a value, but a typed 12 survives the switch.
    if (!value_->isEnabled() || value_->text() != proposed_)
        return;
    const double proposal = kind == PointKind::Start ? 0 : rules_.proposal();
    proposed_ = qv::IsSet(proposal) ? ToQt(qv::FormatFixed(proposal, 4)) : QString();
    value_->setText(proposed_);
}

CQvError COppositeChangePoint::Apply()
{
    double value = qv::NotSet;
    if (value_->isEnabled()) {
        const auto typed = qv::TypedReal(*value_);
        // Nothing has been written yet, so a refused value leaves the point as it was.
        if (!typed) {
            qv::LeadTo(value_);
            return CQvError(value_->text().isEmpty() ? "Nie uzupełniono danych!"_pl
                                                     : "Podana wartość nie jest liczbą."_pl);
        }
        value = *typed;
    }
    point_.kind = Kind();
    // Both measures are emptied before the chosen member is written, since that member may be one
    // of the two and would otherwise be lost.
    point_.distance = point_.across = qv::NotSet;
    point_.*rules_.value = value;
    return {};
}
