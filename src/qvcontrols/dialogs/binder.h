// Exchanges data between the controls of a window and values of the program, checking what the user typed.
// A bound control shows its value at once. Store reads all controls first and changes the values only when every
// one is right; otherwise it tells the first fault and leads the user to that control.
#pragma once

#include "qvcommon/base/qverror.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/leading.h"

#include <QAbstractButton>
#include <QButtonGroup>
#include <QComboBox>
#include <QString>

#include <functional>
#include <limits>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

class CQvColorButton;
class CQvDateTimeCtrl;
class CQvDateTime;
class QLineEdit;
class QSpinBox;

namespace qv {

struct Colour;

struct TextRules
{
    // In letters, as many as a data field of the text may hold.
    int maxLength = 32767;
    bool required = false;
};

struct RealRules
{
    int decimals = 2;
    double min = std::numeric_limits<double>::lowest();
    double max = std::numeric_limits<double>::max();
    // What an empty field stands for; without it the field must be filled.
    std::optional<double> empty = {};
    bool dropsZeros = false; // "500" in place of "500.00"
};

struct IntegerRules
{
    int min = std::numeric_limits<int>::min();
    int max = std::numeric_limits<int>::max();
    std::optional<int> empty = {};
};

class Binder
{
public:
    // What a control holds: either what is wrong with it, or the step that takes its value over.
    struct Reading
    {
        QString problem = {};
        std::function<void()> take = {};
    };

    // The values must live as long as the controls. Each function returns its control, ready to be laid out.
    QLineEdit* Text(QLineEdit* edit, std::string& value, const TextRules& rules = {});
    QLineEdit* Real(QLineEdit* edit, double& value, const RealRules& rules = {});
    QLineEdit* Integer(QLineEdit* edit, int& value, const IntegerRules& rules = {});
    QSpinBox* Integer(QSpinBox* edit, int& value);
    QAbstractButton* Check(QAbstractButton* box, bool& value);
    CQvDateTimeCtrl* Date(CQvDateTimeCtrl* edit, CQvDateTime& value);
    CQvColorButton* Colour(CQvColorButton* button, qv::Colour& value);
    // The value goes with the chosen item, not with its position. Items given here are added to the list.
    template <typename Value>
    QComboBox* Choice(QComboBox* list, Value& value, const std::vector<std::pair<QString, Value>>& items = {});
    // The value is the number that the chosen button has in the group.
    template <typename Value>
    void Option(QButtonGroup* group, Value& value);
    // For any other control.
    void Add(QWidget* control, std::function<void()> show, std::function<Reading()> read);

    // Shows the values again after the program changed them.
    void Load();
    // False when a fault was shown. Disabled controls are not read and keep their values.
    [[nodiscard]] bool Store();

private:
    template <typename Value, typename Rules>
    void Number(QLineEdit* edit, Value& value, const Rules& rules, std::function<QString(Value)> format,
                std::optional<Value> (*parse)(std::string_view), const QString& kind);

    struct Binding
    {
        QWidget* control;
        std::function<void()> show;
        std::function<Reading()> read;
    };
    std::vector<Binding> bindings_;
};

// The number in a field that is not bound. Users type the decimal comma as well as the point.
std::optional<double> TypedReal(const QLineEdit& field);

// Lists hold enumerations as plain numbers, which QComboBox can look up.
template <typename Value>
QVariant ItemData(const Value& value)
{
    if constexpr (std::is_enum_v<Value>)
        return static_cast<int>(value);
    else
        return QVariant::fromValue(value);
}

template <typename Value>
QComboBox* Binder::Choice(QComboBox* list, Value& value, const std::vector<std::pair<QString, Value>>& items)
{
    for (const auto& [text, data] : items)
        list->addItem(text, ItemData(data));
    Add(
        list, [=, &value] { list->setCurrentIndex(list->findData(ItemData(value))); },
        [=, &value]() -> Reading {
            if (list->currentIndex() < 0)
                return {QStringLiteral("Wybierz pozycję z listy.")};
            using Data = std::conditional_t<std::is_enum_v<Value>, int, Value>;
            return {{}, [chosen = list->currentData().template value<Data>(), &value] {
                        value = static_cast<Value>(chosen);
                    }};
        });
    return list;
}

template <typename Value>
void Binder::Option(QButtonGroup* group, Value& value)
{
    Add(
        group->buttons().front(),
        [=, &value] {
            if (QAbstractButton* button = group->button(static_cast<int>(value)))
                button->setChecked(true);
        },
        [=, &value]() -> Reading {
            if (group->checkedId() == -1)
                return {QStringLiteral("Wybierz jedną z możliwości.")};
            return {{}, [chosen = static_cast<Value>(group->checkedId()), &value] { value = chosen; }};
        });
}

} // namespace qv
