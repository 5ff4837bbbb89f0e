/*
 * Computes a point from a reading along the picked line and an offset square to it, with the
 * tape's readings at both ends of the line as the reference. Picking a line proposes those end
 * readings, and each change of them shows again how far the tape departs from the line's computed
 * length. That comparison only informs: Compute works from the stored readings and does not look
 * at the permissible difference.
 */
#include "gui/methods/measurerectangularmethod.h"

#include "qvcommon/survey/fieldmethods.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/kit/readable.h"

#include <QLineEdit>

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

// What a tape may be wrong by: 7 cm and 0.05 mm for each metre.
double PermissibleDifference(double length)
{
    // For 100 m this gives 0.07 + 0.005 = 0.075 m.
    return 0.07 + length * 0.05 * 0.001;
}

double Typed(const QLineEdit* field)
{
    return qv::TypedReal(*field).value_or(qv::NotSet);
}

} // namespace

CGMeasureRectangularMethod::CGMeasureRectangularMethod(qv::Workplace& place)
    : MethodDlg(place, WindowNumber::MeasureRectangularMethod, "rectangularMethod", u"Metoda domiarów prostokątnych"_s)
{
    qv::Form form(this);
    form.Row(&Line());
    auto* fields = Make<QWidget>("fields");
    qv::Form inner(fields);
    const qv::RealRules metres{.decimals = 4};
    start_ = Fields().Real(Make<QLineEdit>("startReading"), startReading_, metres);
    end_ = Fields().Real(Make<QLineEdit>("endReading"), endReading_, metres);
    inner.Row(u"Miara w punkcie po&czątkowym [m]:"_s, start_);
    inner.Row(u"Miara w &punkcie końcowym [m]:"_s, end_);
    const auto shown = [&](const char* name, const QString& label) {
        auto* field = Make<QLineEdit>(name);
        field->setReadOnly(true);
        inner.Row(label, field);
        return field;
    };
    computed_ = shown("computed", u"Miara obliczona [m]:"_s);
    permissible_ = shown("permissible", u"Poprawka dopuszczalna [m]:"_s);
    obtained_ = shown("obtained", u"Poprawka otrzymana [m]:"_s);
    measure_ = Fields().Real(Make<QLineEdit>("measure"), reading_, metres);
    side_ = Fields().Real(Make<QLineEdit>("offset"), offset_, metres);
    side_->setToolTip(u"W prawo od linii dodatni, w lewo ujemny"_s);
    inner.Row(u"&Miara po linii [m]:"_s, measure_);
    inner.Row(u"&Domiar [m]:"_s, side_);
    form.Row(fields);
    // The comparison has to follow the typing, before anything is stored in the bound variables.
    for (QLineEdit* reading : {start_, end_})
        connect(reading, &QLineEdit::textChanged, this, &CGMeasureRectangularMethod::ShowLine);
    Finish(form, fields, measure_,
           {{start_, "Miara początkowa"_pl},
            {end_, "Odległość zmierzona"_pl},
            {measure_, "Miara po linii"},
            {side_, "Domiar"}});
}

// The proposal stands for a tape laid from zero with no error. Setting the texts also runs
// ShowLine through textChanged.
void CGMeasureRectangularMethod::LinePicked()
{
    start_->setText(u"0.00"_s);
    end_->setText(ToQt(qv::FormatFixed(Line().Length(), 4)));
    qv::LeadTo(end_);
}

// Reads the texts and not startReading_ and endReading_, which are filled only when the fields are
// stored. An empty reading or an incomplete line leaves nothing to compare.
void CGMeasureRectangularMethod::ShowLine()
{
    const double start = Typed(start_), end = Typed(end_);
    if (!Line().IsComplete() || !qv::IsSet(start) || !qv::IsSet(end))
        return;
    // The computed value is what the tape should read at the end. With a line of 50 m, a start of
    // 2 and an end of 52.10, it is 52; the difference is -0.10 against a permissible 0.0726, so it
    // is marked.
    const double computed = Line().Length() + start;
    const double permissible = PermissibleDifference(computed), obtained = computed - end;
    computed_->setText(ToQt(qv::FormatFixed(computed, 4)));
    permissible_->setText(ToQt(qv::FormatFixed(permissible, 4)));
    obtained_->setText(ToQt(qv::FormatFixed(obtained, 4)));
    // The sign is shown, but the limit applies to the size of the difference in both directions.
    qv::MarkFault(*obtained_, std::abs(obtained) > permissible);
}

qv::Result<CQvPoint3> CGMeasureRectangularMethod::Compute()
{
    const auto point = QvMeansureRectangularMethod(
        {Line().GetFirstPoint(), Line().GetSecondPoint(), startReading_, endReading_}, reading_, offset_);
    if (point)
        return CQvPoint3(*point);
    qv::LeadTo(start_);
    // Equal readings at both ends span no length of tape, so a reading between them cannot be
    // placed on the line.
    return CQvError("Miary w punkcie początkowym i końcowym są równe."_pl);
}

MethodDlg::LineHead CGMeasureRectangularMethod::HeadOfLine() const
{
    return {"Raport z metody domiarów prostokątnych"_pl,
            {"Punkt początkowy:"_pl, "Punkt końcowy:"_pl},
            {{"Miara w punkcie początkowym:"_pl, start_},
             {"Miara w punkcie końcowym:"_pl, end_},
             {"Miara obliczona:", computed_},
             {"Różnica dopuszczalna:"_pl, permissible_},
             {"Różnica otrzymana:"_pl, obtained_}},
            {"Kod", "Nazwa", "Miara po linii", "Domiar", "X", "Y"}};
}

// Written as typed, in the order of the two columns between name and X.
void CGMeasureRectangularMethod::ReportMeasures(CQvReport& report)
{
    for (const QLineEdit* field : {measure_, side_})
        report.Cell(FromQt(field->text()), {.across = CQvReport::Right});
}
