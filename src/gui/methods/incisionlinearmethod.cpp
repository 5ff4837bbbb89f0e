/*
 * Computes a point from its distances to both ends of the picked line and from the side on which
 * it lies. The base class picks the line, checks the fields and stores their values; only then
 * does it call Compute, and after the point is stored it asks for the measures to report. The
 * line's length is shown for comparison and takes no part in the computation.
 */
#include "gui/methods/incisionlinearmethod.h"

#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"

#include <QButtonGroup>
#include <QLineEdit>
#include <QRadioButton>

using namespace Qt::StringLiterals;

CGIncisionLinearMethod::CGIncisionLinearMethod(qv::Workplace& place)
    : MethodDlg(place, WindowNumber::IncisionLinearMethod, "linearIntersection", u"Metoda wcięć liniowych"_s)
{
    qv::Form form(this);
    form.Row(&Line());
    auto* fields = Make<QWidget>("fields");
    qv::Form inner(fields);
    length_ = Make<QLineEdit>("length");
    length_->setReadOnly(true);
    inner.Row(u"Odległość obliczona [m]:"_s, length_);
    const qv::RealRules metres{.decimals = 3};
    start_ = Fields().Real(Make<QLineEdit>("fromStart"), fromStart_, metres);
    end_ = Fields().Real(Make<QLineEdit>("fromEnd"), fromEnd_, metres);
    inner.Row(u"&Odległość od początku linii [m]:"_s, start_);
    inner.Row(u"Odle&głość od końca linii [m]:"_s, end_);
    auto* sides = new QButtonGroup(this);
    auto* right = Make<QRadioButton>("right", u"&Dodatni"_s);
    auto* left = Make<QRadioButton>("left", u"&Ujemny"_s);
    right->setToolTip(u"Po prawej stronie linii"_s);
    left->setToolTip(u"Po lewej stronie linii"_s);
    sides->addButton(right, static_cast<int>(QvSide::Right));
    sides->addButton(left, -2); // -1 has a meaning of its own in groups
    // The two buttons are bound as one value: the first function shows side_ in them, the second
    // hands back an action that sets side_ from them.
    Fields().Add(
        right, [=, this] { (side_ == QvSide::Right ? right : left)->setChecked(true); },
        [=, this]() -> qv::Binder::Reading {
            return {{}, [=, this] { side_ = right->isChecked() ? QvSide::Right : QvSide::Left; }};
        });
    right->setChecked(true);
    inner.Row(u"Kierunek wcięcia:"_s, right, left);
    form.Row(fields);
    // Both distances are needed and must be greater than zero, so Compute does not see an empty,
    // zero or negative one.
    Finish(form, fields, start_,
           {{start_, "Odległość od początku linii"_pl, true, true}, {end_, "Odległość od końca linii"_pl, true, true}});
}

void CGIncisionLinearMethod::LinePicked()
{
    qv::LeadTo(start_);
}

void CGIncisionLinearMethod::ShowLine()
{
    length_->setText(ToQt(qv::FormatFixed(Line().Length(), 4)));
}

// Two circles around the ends must meet. On a line of 10 m, distances of 6 and 8 give a point; 3
// and 4 fall short of each other, and 20 and 5 differ by 15, so one circle lies inside the other.
qv::Result<CQvPoint3> CGIncisionLinearMethod::Compute()
{
    const auto point = QvIncisionMethod(Line().GetFirstPoint(), Line().GetSecondPoint(), fromStart_, fromEnd_, side_);
    if (point)
        return CQvPoint3(*point);
    qv::LeadTo(start_);
    return CQvError(
        "Podano nieprawidłowe odległości."_pl,
        "Wcięcie jest niemożliwe: suma odległości jest mniejsza od długości linii albo ich różnica większa."_pl);
}

MethodDlg::LineHead CGIncisionLinearMethod::HeadOfLine() const
{
    return {"Raport z metody wcięć liniowych"_pl,
            {"Punkt początkowy:"_pl, "Punkt końcowy:"_pl},
            {{"Odległość obliczona:"_pl, length_}},
            {"Kod", "Nazwa", "Odległość od początku linii"_pl, "Odległość od końca linii"_pl, "Kierunek", "X", "Y"}};
}

// The cells follow the order of the columns in HeadOfLine, between the name and X.
void CGIncisionLinearMethod::ReportMeasures(CQvReport& report)
{
    for (const QLineEdit* field : {start_, end_})
        report.Cell(FromQt(field->text()), {.across = CQvReport::Right});
    report.Cell(side_ == QvSide::Right ? "dodatni" : "ujemny");
}
