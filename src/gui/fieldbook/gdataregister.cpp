/*
 * Lets the user edit a copy of one field book record. Each input is bound by reference to a member
 * of record_: it shows the member's text and later hands back a value to store, while inputs that
 * were not offered stay disabled. A point code is checked twice, when its field is left and again
 * in Apply, and checkedCode_ links the two so that one wrong code is not reported over and over.
 * Apply works on record_, so the inputs must have been stored there before it runs; it compares
 * them with given_, the untouched copy, to see what the user really changed.
 */
#include "gui/fieldbook/gdataregister.h"

#include "core/database/positioncheck.h"
#include "core/register/typedcode.h"
#include "gui/register/gselectcode.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"
#include "qvcommon/text/trim.h"
#include "qvcommon/text/valuetests.h"
#include "qvcontrols/controls/coordinateedit.h"

#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

// In characters. It holds for coordinates as well, since they also pass through AddNumber.
constexpr std::size_t numberLength = 16;

// The comma of the numeric keypad is as good as a point.
std::string NumberText(const QLineEdit& edit)
{
    // A coordinate field is read through Value() and a plain one through text(), so both kinds can
    // share one reader.
    const auto* coordinate = qobject_cast<const qv::CoordinateEdit*>(&edit);
    const std::string text(StrTrim(FromQt(coordinate ? coordinate->Value() : edit.text())));
    // Text that already reads as a number comes back exactly as typed, trailing zeros included;
    // only other text goes through WithPoint.
    return qv::NumberIn(text) ? text : qv::WithPoint(text);
}

} // namespace

// record_ and given_ begin as equal copies. checkedCode_ begins with the record's own code, so
// leaving the code field untouched checks nothing, even if the register does not know that code.
CGDataRegister::CGDataRegister(CTesseraDoc& document, const REGISTERDATA_STC& record, REGISTERFIELDMASK_STC offered,
                               QWidget* parent)
    : CGDialog(WindowNumber::DataRegister, "fieldBookRecord", u"Dane pomiarowe"_s, parent), document_(document),
      record_(record), offered_(offered), given_(record), checkedCode_(record.code)
{
    LayOut();
}

QLineEdit* CGDataRegister::MakeText(const char* name, std::string& value, RegisterField field, std::size_t length)
{
    // The binding keeps a reference to value, so value has to live as long as the dialog. The
    // callers pass members of record_.
    auto* edit = Make<QLineEdit>(name);
    edit->setEnabled(offered_.Has(field));
    return Fields().Text(edit, value, {.maxLength = static_cast<int>(length)});
}

QLineEdit* CGDataRegister::MakeNumber(const char* name, std::string& value, RegisterField field)
{
    return AddNumber(Make<QLineEdit>(name), value, field);
}

qv::CoordinateEdit* CGDataRegister::MakeCoordinate(const char* name, std::string& value, RegisterField field)
{
    // AddNumber returns a plain QLineEdit, so the pointer of the exact type is kept here for the
    // caller, who needs SetBeginning.
    auto* edit = Make<qv::CoordinateEdit>(name);
    AddNumber(edit, value, field);
    return edit;
}

// Kept as it was typed. An empty one is a missing value.
QLineEdit* CGDataRegister::AddNumber(QLineEdit* edit, std::string& value, RegisterField field)
{
    edit->setEnabled(offered_.Has(field));
    edit->setMaxLength(numberLength);
    // The first function fills the field, the second reads it. Reading changes nothing by itself:
    // it returns either a message or an action, and value changes only when that action runs.
    Fields().Add(
        edit, [edit, &value] { edit->setText(ToQt(StrTrim(value))); },
        [edit, &value]() -> qv::Binder::Reading {
            std::string text = NumberText(*edit);
            // Text equal to the stored value passes even if it is no number, so an odd value from
            // a file does not block the dialog while nobody touches it. Empty text passes too;
            // anything else must read as a number.
            if (!text.empty() && text != value && !qv::NumberIn(text))
                return {u"To nie jest liczba."_s};
            // The text is captured by copy because it is local and the action runs after this
            // function has returned; value is a reference to the record.
            return {{}, [text, &value] { value = text; }};
        });
    return edit;
}

// Besides the given items the list has a blank one that carries Kind(), the enumeration's zero, so
// a choice can also be taken back. The template is defined in this source file, so it can be used
// only here.
template <typename Kind>
QComboBox* CGDataRegister::MakeChoice(const char* name, Kind& value, RegisterField field,
                                      const std::vector<std::pair<QString, Kind>>& items)
{
    auto* list = Make<QComboBox>(name);
    list->setEnabled(offered_.Has(field));
    list->setFocusPolicy(Qt::ClickFocus);    // says how numbers are meant; its letter leads there, Tab to the numbers
    list->addItem({}, qv::ItemData(Kind())); // none
    return Fields().Choice(list, value, items);
}

void CGDataRegister::LayOut()
{
    qv::Form form(this);
    const QList<qv::Form> halves = form.Columns(2);
    qv::Form left = halves[0];
    qv::Form right = halves[1];
    using enum RegisterField;
    // The letters marked with & differ across all these labels and the button for codes. A new row
    // needs a letter that is still free, or the shortcut becomes ambiguous.
    left.Row(u"&Obiekt:"_s, MakeChoice<RegisterKind>("kind", record_.kind, Kind,
                                                     {{u"Punkt pomiarowy"_s, RegisterKind::Measured},
                                                      {u"Stanowisko tachimetryczne"_s, RegisterKind::Station},
                                                      {u"Punkt nawiązania"_s, RegisterKind::Reference}}));
    code_ = MakeText("code", record_.code, Code, REGISTERDATA_STC::CodeLength);
    auto* choose = Make<QPushButton>("chooseCode", u"&Kod..."_s);
    // The button follows the code field: if the code is not offered, the catalogue must not change
    // it either.
    choose->setEnabled(offered_.Has(Code));
    left.Row(u"Ko&d:"_s, code_, choose);
    left.Row(u"&Numer:"_s, MakeText("number", record_.number, Number, REGISTERDATA_STC::NumberLength));
    left.Row(u"&Rodzaj odległości:"_s,
             MakeChoice<RegisterDistance>("distKind", record_.distKind, DistKind,
                                          {{u"Odległość zredukowana"_s, RegisterDistance::Horizontal},
                                           {u"Odległość niezredukowana"_s, RegisterDistance::Slope}}));
    left.Row(u"Od&ległość [m]:"_s, MakeNumber("dist", record_.dist, Dist));
    left.Row(u"K&ierunek [g]:"_s, MakeNumber("direction", record_.direction, Direction));
    left.Row(u"&Typ danych:"_s, MakeChoice<RegisterVertical>("vertKind", record_.vertKind, VertKind,
                                                             {{u"Przewyższenie"_s, RegisterVertical::HeightDifference},
                                                              {u"Kąt zenitalny"_s, RegisterVertical::Zenith},
                                                              {u"Kąt pionowy"_s, RegisterVertical::Elevation}}));
    left.Row(u"W&artość [m, g]:"_s, MakeNumber("vert", record_.vert, Vert));

    right.Row(u"Wys. l&ustra [m]:"_s, MakeNumber("targetHeight", record_.targetHeight, TargetHeight));
    right.Row(u"Wys. in&strum. [m]:"_s, MakeNumber("instrHeight", record_.instrHeight, InstrHeight));
    // Kept as members, because BeginCoordinates gives them their beginnings and Apply leads the
    // user back to x_.
    x_ = MakeCoordinate("x", record_.x, X);
    y_ = MakeCoordinate("y", record_.y, Y);
    right.Row(u"&X:"_s, x_);
    right.Row(u"&Y:"_s, y_);
    right.Row(u"&Wysokość:"_s, MakeNumber("h", record_.h, H));
    right.Row(u"&Zapisz Wysokość do:"_s,
              MakeChoice<RegisterHeight>("heightSource", record_.heightSource, HeightSource,
                                         {{u"współrzędnej H i Rzędnej górnej"_s, RegisterHeight::HAndUpper},
                                          {u"współrzędnej H"_s, RegisterHeight::H},
                                          {u"Rzędnej górnej"_s, RegisterHeight::Upper},
                                          {u"Rzędnej dolnej"_s, RegisterHeight::Lower}}));
    form.Buttons({MakeOk(), MakeCancel()});

    // Only now, since it uses x_ and y_, which are null until the rows above have made them.
    BeginCoordinates();
    // Later, since it may ask: the field is also left while windows change places, and none may open then.
    connect(code_, &QLineEdit::editingFinished, this, &CGDataRegister::CheckCode, Qt::QueuedConnection);
    connect(choose, &QPushButton::clicked, this, &CGDataRegister::ChooseCode);
}

// An empty coordinate begins like the last one that was typed.
void CGDataRegister::BeginCoordinates()
{
    // A field that was not offered gets no beginning, as nothing can be typed there. Without a
    // known prefix the beginning is empty.
    if (x_->isEnabled())
        x_->SetBeginning(ToQt(document_.GetXEntryPrefix().value_or("")));
    if (y_->isEnabled())
        y_->SetBeginning(ToQt(document_.GetYEntryPrefix().value_or("")));
}

// Runs from the event queue after the code field was left, so by then the dialog may already be
// hidden; the isVisible test stops it from showing a message in that case.
void CGDataRegister::CheckCode()
{
    const std::string typed = FromQt(code_->text().trimmed());
    if (typed.empty() || typed == checkedCode_ || !isVisible())
        return;
    // Remembered before the check, so a refused code is told once. Leaving the field again with
    // the same text passes silently, and Apply still stops it.
    checkedCode_ = typed;
    if (const CQvError refusal = qv::CheckPointCode(document_.Register(), typed); refusal.IsError())
        return qv::Refuse(code_, refusal);
    // FindCode is dereferenced untested, which relies on CheckPointCode having accepted the code
    // just before. The register's own name replaces the typed text, and checkedCode_ takes it too,
    // so the next leaving finds both equal.
    checkedCode_ = document_.Register().FindCode(typed)->name;
    code_->setText(ToQt(checkedCode_));
}

void CGDataRegister::ChooseCode()
{
    // The catalogue opens for point codes that may be inserted, and proposes the code now in the
    // field if the register finds it with that right.
    CGSelectCode catalogue(
        document_.Register(),
        {.kinds = {static_cast<int>(ObjectKind::Point)},
         .rights = CodeRight::Insert,
         .proposed = document_.Register().FindCode(FromQt(code_->text().trimmed()), CodeRight::Insert)},
        this);
    if (catalogue.exec() != Accepted || !catalogue.GetSelectedCode())
        return;
    // A code from the catalogue counts as checked, so leaving the field does not check it again.
    checkedCode_ = catalogue.GetSelectedCode()->name;
    code_->setText(ToQt(checkedCode_));
}

CQvError CGDataRegister::Apply()
{
    // Codes of the file may be unknown until they are all changed at once; what is typed here may not.
    if (record_.code != given_.code && !record_.code.empty()) {
        if (CQvError refusal = qv::CheckPointCode(document_.Register(), record_.code); refusal.IsError()) {
            // The refusal is returned from here, so CheckCode must not tell it a second time when
            // the field is left.
            checkedCode_ = record_.code;
            qv::LeadTo(code_);
            return refusal.SetErrFileAndLine();
        }
        record_.code = document_.Register().FindCode(record_.code)->name;
    }
    // What the instrument wrote beside a sighting, in a system of its own, is nothing that the user typed.
    const auto x = qv::NumberIn(record_.x);
    const auto y = qv::NumberIn(record_.y);
    // Numbers are compared, not texts: 5.0 changed to 5.00 is not a change, while a number put
    // where there was none is.
    const bool isXTyped = x != qv::NumberIn(given_.x);
    const bool isYTyped = y != qv::NumberIn(given_.y);
    // The place is checked only when both coordinates are numbers and at least one of them
    // changed. A lone x or y passes unchecked.
    if (const CQvError error =
            x && y && (isXTyped || isYTyped) ? CheckPointInUcs(document_.Database(), {*x, *y}) : CQvError();
        error.IsError()) {
        qv::LeadTo(x_);
        return CQvError(error).SetErrFileAndLine();
    }
    // Reached only after the checks have passed. Each coordinate is remembered on its own, and one
    // that was left as it came does not replace the last typed one.
    if (x && isXTyped)
        document_.SetLastX(record_.x);
    if (y && isYTyped)
        document_.SetLastY(record_.y);
    return {};
}
