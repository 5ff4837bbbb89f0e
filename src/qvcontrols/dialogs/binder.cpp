#include "qvcontrols/dialogs/binder.h"

#include "qvcommon/text/numbers.h"
#include "qvcontrols/controls/coordinateedit.h"
#include "qvcontrols/controls/datetimectrl.h"
#include "qvcontrols/dialogs/colorbutton.h"

#include <QLineEdit>
#include <QSpinBox>
#include <QValidator>

#include <limits>
#include <memory>

using namespace Qt::StringLiterals;

namespace {

// Keeps out letters that the program's texts cannot hold.
class CodePageValidator : public QValidator
{
public:
    using QValidator::QValidator;
    State validate(QString& text, int&) const override { return IsInCodePage(text) ? Acceptable : Invalid; }
};

// Users type the decimal comma as well as the point.
std::string NumberText(const QLineEdit& edit)
{
    const auto* coordinate = qobject_cast<const qv::CoordinateEdit*>(&edit);
    return qv::WithPoint(FromQt((coordinate ? coordinate->Value() : edit.text()).trimmed()));
}

std::optional<int> ParseInt(std::string_view text)
{
    const std::optional<long long> number = qv::ParseInteger(text);
    return number && std::in_range<int>(*number) ? std::optional(static_cast<int>(*number)) : std::nullopt;
}

template <typename Value>
QString RangeProblem(const QString& kind, Value min, Value max, const std::function<QString(Value)>& shown)
{
    // A limit may be finer than what the field shows.
    const auto format = [&](Value limit) {
        const QString text = shown(limit);
        return qv::ParseReal(FromQt(text)) == limit ? text : ToQt(qv::FormatGeneral(limit));
    };
    const bool hasMin = min > std::numeric_limits<Value>::lowest();
    const bool hasMax = max < std::numeric_limits<Value>::max();
    if (hasMin && hasMax)
        return u"Podaj %1 od %2 do %3."_s.arg(kind, format(min), format(max));
    if (hasMin)
        return u"Podaj %1 nie mniejszą niż %2."_s.arg(kind, format(min));
    if (hasMax)
        return u"Podaj %1 nie większą niż %2."_s.arg(kind, format(max));
    return u"Wprowadź %1."_s.arg(kind);
}

// A field as wide as the window would promise more than a number.
void KeepShort(QWidget* edit)
{
    edit->setFixedWidth(edit->fontMetrics().averageCharWidth() * 18);
    edit->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

// The message names the field by its label.
QString FullMessage(const QWidget* control, const QString& problem)
{
    const QString name = control->accessibleName();
    return name.isEmpty() ? problem : name + u":\n"_s + problem;
}

} // namespace

std::optional<double> qv::TypedReal(const QLineEdit& field)
{
    return ParseReal(NumberText(field));
}

void qv::Binder::Add(QWidget* control, std::function<void()> show, std::function<Reading()> read)
{
    show();
    bindings_.push_back({control, std::move(show), std::move(read)});
}

QLineEdit* qv::Binder::Text(QLineEdit* edit, std::string& value, const TextRules& rules)
{
    edit->setMaxLength(rules.maxLength);
    edit->setValidator(new CodePageValidator(edit));
    Add(
        edit, [=, &value] { edit->setText(ToQt(value)); },
        [=, &value]() -> Reading {
            const QString text = edit->text();
            if (rules.required && text.trimmed().isEmpty())
                return {u"Wypełnij to pole."_s};
            if (text == ToQt(value))
                return {};
            return {{}, [text, &value] { value = FromQt(text.trimmed()); }};
        });
    return edit;
}

template <typename Value, typename Rules>
void qv::Binder::Number(QLineEdit* edit, Value& value, const Rules& rules, std::function<QString(Value)> format,
                        std::optional<Value> (*parse)(std::string_view), const QString& kind)
{
    KeepShort(edit);
    const auto shown = [=, &value] { return rules.empty == value ? QString() : format(value); };
    Add(
        edit, [=] { edit->setText(shown()); },
        [=, &value]() -> Reading {
            // A field that nobody changed keeps the decimals that it does not show.
            const std::string text = NumberText(*edit);
            const std::optional<Value> number = edit->text() == shown() ? value
                                                : text.empty()          ? rules.empty
                                                                        : parse(text);
            const bool inRange = number && *number >= rules.min && *number <= rules.max;
            if (!number || (!inRange && number != rules.empty))
                return {RangeProblem(kind, rules.min, rules.max, format)};
            return {{}, [number, &value] { value = *number; }};
        });
}

QLineEdit* qv::Binder::Real(QLineEdit* edit, double& value, const RealRules& rules)
{
    Number<double>(
        edit, value, rules,
        [=](double number) {
            const std::string text = FormatFixed(number, rules.decimals);
            return ToQt(rules.dropsZeros ? WithoutLastZeros(text) : text);
        },
        ParseReal, u"liczbę"_s);
    return edit;
}

QLineEdit* qv::Binder::Integer(QLineEdit* edit, int& value, const IntegerRules& rules)
{
    Number<int>(
        edit, value, rules, [](int number) { return QString::number(number); }, ParseInt, u"liczbę całkowitą"_s);
    return edit;
}

QSpinBox* qv::Binder::Integer(QSpinBox* edit, int& value)
{
    KeepShort(edit);
    Add(
        edit, [=, &value] { edit->setValue(value); },
        [=, &value]() -> Reading {
            return {{}, [number = edit->value(), &value] { value = number; }};
        });
    return edit;
}

QAbstractButton* qv::Binder::Check(QAbstractButton* box, bool& value)
{
    Add(
        box, [=, &value] { box->setChecked(value); },
        [=, &value]() -> Reading {
            return {{}, [checked = box->isChecked(), &value] { value = checked; }};
        });
    return box;
}

CQvDateTimeCtrl* qv::Binder::Date(CQvDateTimeCtrl* edit, CQvDateTime& value)
{
    // What the field cannot show, like seconds or a date without its day, stays as long as nobody changes the field.
    const auto shown = std::make_shared<std::string>();
    Add(
        edit,
        [=, &value] {
            edit->SetDateTime(value);
            *shown = edit->GetDateTime().ToText();
        },
        [=, &value]() -> Reading {
            const CQvDateTime date = edit->GetDateTime();
            const bool wasShown = date.IsNull() || (!value.IsNull() && value.IsValid());
            if (wasShown && date.ToText() == *shown)
                return {};
            return {{}, [date, &value] { value = date; }};
        });
    return edit;
}

CQvColorButton* qv::Binder::Colour(CQvColorButton* button, qv::Colour& value)
{
    Add(
        button, [=, &value] { button->SetButtonColor(value); },
        [=, &value]() -> Reading {
            return {{}, [colour = button->GetButtonColor(), &value] { value = colour; }};
        });
    return button;
}

void qv::Binder::Load()
{
    for (const Binding& binding : bindings_)
        binding.show();
}

bool qv::Binder::Store()
{
    std::vector<std::function<void()>> steps;
    for (const Binding& binding : bindings_) {
        if (!binding.control->isEnabled())
            continue;
        Reading reading = binding.read();
        if (!reading.problem.isEmpty()) {
            Refuse(binding.control, FullMessage(binding.control, reading.problem));
            return false;
        }
        if (reading.take)
            steps.push_back(std::move(reading.take));
    }
    for (const auto& take : steps)
        take();
    return true;
}
