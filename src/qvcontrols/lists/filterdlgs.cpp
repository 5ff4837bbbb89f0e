/*
 * Builds the dialogs that ask for a column's filter and picks one by the type of the column. The
 * numeric and string dialogs tie their fields to edited_, a copy of the caller's filter, while the
 * list dialog keeps its ticks in the list itself. Apply checks what was entered, puts together a
 * fresh ColumnFilter and writes it through filter_ as its last step. A refused entry therefore
 * returns an error and leaves the caller's filter as it was, and so does cancelling.
 */
#include "qvcontrols/lists/filterdlgs.h"

#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/controls/datetimectrl.h"
#include "qvcontrols/lists/qvlistctrlex.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

#include <algorithm>
#include <unordered_set>

using namespace Qt::StringLiterals;

namespace {

QString Title(const QString& columnName)
{
    return u"Filtr wg '%1'"_s.arg(columnName);
}

constexpr const char* reversedLimits = "Wartość minimalna nie może być większa od wartości maksymalnej."_pl;
constexpr const char* noLimits = "Nie ustawiono wartości minimalnej lub maksymalnej."_pl;

} // namespace

bool AskForColumnFilter(ColumnType type, const QString& columnName, const std::vector<std::string>& dictionary,
                        ColumnFilter& filter, QWidget* parent)
{
    switch (type) {
    case ColumnType::YesNo:
    case ColumnType::Number:
    case ColumnType::Date:
        return CQvListCtrlExNumericFilter(type, columnName, filter, parent).exec() == QDialog::Accepted;
    case ColumnType::Text:
        return CQvListCtrlExStringFilter(columnName, filter, parent).exec() == QDialog::Accepted;
    case ColumnType::Values:
        return CQvListCtrlExListFilter(columnName, dictionary, filter, parent).exec() == QDialog::Accepted;
    // A type without a dialog gives the same answer as a cancelled one, with the filter untouched.
    default:
        return false;
    }
}

// One layout serves all three types: each branch puts exactly two widgets into `values`, so
// enabling and focus need no cases of their own. The fields keep references into edited_, which as
// a member lives as long as they do.
CQvListCtrlExNumericFilter::CQvListCtrlExNumericFilter(ColumnType type, const QString& columnName, ColumnFilter& filter,
                                                       QWidget* parent)
    : CQvDialog("numericFilter", Title(columnName), parent), type_(type), filter_(filter), edited_(filter)
{
    qv::Form form(this);
    auto* onlyEmpty = Make<QCheckBox>("onlyEmpty", u"&Pokaż tylko puste"_s);
    form.Row(Fields().Check(onlyEmpty, edited_.onlyEmpty));
    form.Text(u"Wartości:"_s);
    QList<QWidget*> values;
    if (type == ColumnType::YesNo) {
        values = {Make<QRadioButton>("yes", u"&Tak"_s), Make<QRadioButton>("no", u"&Nie"_s)};
        // The ids are what stands for the choice in edited_.yes: 1 for the first button, 0 for the
        // second.
        auto* group = new QButtonGroup(this);
        group->addButton(static_cast<QAbstractButton*>(values[0]), 1);
        group->addButton(static_cast<QAbstractButton*>(values[1]), 0);
        Fields().Option(group, edited_.yes);
        form.Row(values[0], values[1]);
    } else {
        if (type == ColumnType::Number) {
            // A default filter supplies the numbers that mean "no limit". Apply compares with the
            // same defaults, so an empty field and an unset limit stay one and the same.
            const ColumnFilter unset;
            values = {Limit("minimum", edited_.minimum, unset.minimum),
                      Limit("maximum", edited_.maximum, unset.maximum)};
        } else {
            const auto date = [this](const char* name, CQvDateTime& value) {
                return Fields().Date(Make<CQvDateTimeCtrl>(name, CQvDateTimeCtrl::Date, true), value);
            };
            values = {date("earliest", edited_.earliest), date("latest", edited_.latest)};
        }
        form.Row(u"&od"_s, values[0]);
        form.Row(u"&do"_s, values[1]);
    }
    form.Buttons({MakeOk(), MakeCancel()});

    // Captures by value, because the function is still called after the constructor's locals are
    // gone. The signal comes only when the box changes, so the direct call below sets the state in
    // which the dialog opens.
    const auto update = [=] {
        for (QWidget* value : values)
            value->setEnabled(!onlyEmpty->isChecked());
    };
    connect(onlyEmpty, &QCheckBox::toggled, this, update);
    update();
    values[0]->setFocus();
}

// Ties a text field to one limit by two functions. The first shows the value, with an unset limit
// as an empty field; the second reads the field and returns either an error text or a function
// that stores the number. `value` is held by reference and must outlive the field, while `unset`
// is copied.
QLineEdit* CQvListCtrlExNumericFilter::Limit(const char* name, double& value, double unset)
{
    auto* edit = Make<QLineEdit>(name);
    Fields().Add(
        edit, [=, &value] { edit->setText(value == unset ? QString() : ToQt(qv::FormatGeneral(value))); },
        [=, &value]() -> qv::Binder::Reading {
            // A field that is empty or holds only blanks means the unset limit and is no error. An
            // optional without a number is a text that could not be read.
            const std::optional<double> number = edit->text().trimmed().isEmpty() ? unset : qv::TypedReal(*edit);
            if (!number)
                return {u"Nieprawidłowa wartość"_s};
            return {{}, [=, &value] { value = *number; }};
        });
    return edit;
}

CQvError CQvListCtrlExNumericFilter::Apply()
{
    // Starting from defaults drops whatever an earlier filter held, and only what belongs to type_
    // is copied in. With onlyEmpty the limits are neither checked nor kept.
    ColumnFilter result{.active = true, .onlyEmpty = edited_.onlyEmpty};
    if (!edited_.onlyEmpty && type_ == ColumnType::YesNo)
        result.yes = edited_.yes;
    if (!edited_.onlyEmpty && type_ == ColumnType::Number) {
        // `result` still has its default limits here, so this is true only when both fields are
        // unset; a minimum of 5 alone gets past it.
        if (edited_.minimum == result.minimum && edited_.maximum == result.maximum)
            return CQvError(noLimits);
        // Equal limits pass, so 5 to 5 asks for exactly one number, while 5 to 3 is refused. An
        // unset limit takes part with its default.
        if (edited_.minimum > edited_.maximum)
            return CQvError(reversedLimits);
        result.minimum = edited_.minimum;
        result.maximum = edited_.maximum;
    }
    if (!edited_.onlyEmpty && type_ == ColumnType::Date) {
        if (edited_.earliest.IsNull() && edited_.latest.IsNull())
            return CQvError(noLimits);
        if (edited_.earliest > edited_.latest)
            return CQvError(reversedLimits);
        result.earliest = edited_.earliest;
        result.latest = edited_.latest;
    }
    filter_ = result;
    return {};
}

CQvListCtrlExStringFilter::CQvListCtrlExStringFilter(const QString& columnName, ColumnFilter& filter, QWidget* parent)
    : CQvDialog("stringFilter", Title(columnName), parent), filter_(filter), edited_(filter)
{
    qv::Form form(this);
    auto* onlyEmpty = Make<QCheckBox>("onlyEmpty", u"&Pokaż tylko puste"_s);
    form.Row(Fields().Check(onlyEmpty, edited_.onlyEmpty));
    auto* wildcards = Make<QCheckBox>("wildcards", u"&Użyj symboli wieloznacznych"_s);
    wildcards->setToolTip(u"_ zastępuje jeden znak, % dowolny ciąg znaków"_s);
    form.Row(Fields().Check(wildcards, edited_.wildcards));
    auto* pattern = Make<QLineEdit>("pattern");
    pattern->setAccessibleName(u"Wzorzec"_s);
    form.Row(Fields().Text(pattern, edited_.pattern));
    form.Buttons({MakeOk(), MakeCancel()});

    // Looking for empty cells needs no pattern, so both fields are disabled then; Apply ignores
    // their contents in that case.
    const auto update = [=] {
        wildcards->setEnabled(!onlyEmpty->isChecked());
        pattern->setEnabled(!onlyEmpty->isChecked());
    };
    connect(onlyEmpty, &QCheckBox::toggled, this, update);
    update();
    pattern->setFocus();
}

CQvError CQvListCtrlExStringFilter::Apply()
{
    ColumnFilter result{.active = true, .onlyEmpty = edited_.onlyEmpty};
    // With onlyEmpty the pattern is not demanded, and the result keeps the default pattern and
    // wildcards even if something was typed before.
    if (!edited_.onlyEmpty) {
        if (edited_.pattern.empty())
            return CQvError("Nie podano wzorca poszukiwania."_pl);
        result.pattern = edited_.pattern;
        result.wildcards = edited_.wildcards;
    }
    filter_ = result;
    return {};
}

// Shows the dictionary with a check box for each value. Both vectors are indexed by data row,
// whereas the rows on screen are sorted; GetIndex leads from a shown row to its data row.
class CQvListCtrlExListFilter::ValueList : public CQvListCtrlEx
{
public:
    ValueList(const std::vector<std::string>& values, const std::vector<std::string>& ticked, QWidget* parent)
        : CQvListCtrlEx(parent), values_(values), ticked_(values.size())
    {
        // Old choices are matched without regard to case: "ABC" in the filter ticks "abc" in the
        // dictionary. A value of the filter that the dictionary lacks gets no row, and is gone
        // from the filter after OK.
        const std::unordered_set<std::string, qv::HashNoCase, qv::SameNoCase> chosen(ticked.begin(), ticked.end());
        std::ranges::transform(values, ticked_.begin(),
                               [&](const std::string& value) { return chosen.contains(value); });
        InsertColumn({.title = u"Wartość"_s});
        horizontalHeader()->hide();
        horizontalHeader()->setStretchLastSection(true);
        setShowGrid(false);
        SetCheckBoxes(true);
        // The rows are announced only now that values_ and ticked_ are filled, since showing and
        // sorting them relies on both.
        UpdateVirtualSize(int(values.size()));
        QSort(0);
    }

    ListCell GetDisplayInfo(int dataRow, int) override
    {
        const std::string& value = values_[std::size_t(dataRow)];
        // The replacement is for the eye only: Ticked still returns the empty string for this row.
        return value.empty() ? ListCell{.text = "(puste)", .italic = true} : ListCell{value};
    }
    bool GetCheckInfo(int dataRow) override { return ticked_[std::size_t(dataRow)]; }

    // Goes through the rows as shown, so the values come out in the sorted order and not in that
    // of the dictionary.
    std::vector<std::string> Ticked() const
    {
        std::vector<std::string> result;
        for (int row = 0; row < GetRowCount(); ++row)
            if (ticked_[std::size_t(GetIndex(row))])
                result.push_back(values_[std::size_t(GetIndex(row))]);
        return result;
    }

protected:
    // One of several selected rows changes them all.
    void OnChangeCheckState(int row, int) override
    {
        // The clicked row decides the new state and the others take it over, rather than each
        // being reversed. With ticks on, off, off, a click on the first clears all three. A row
        // outside the selection changes alone.
        const bool ticked = !ticked_[std::size_t(GetIndex(row))];
        for (const int dataRow : IsRowSelected(row) ? GetSelected() : std::vector{GetIndex(row)})
            ticked_[std::size_t(dataRow)] = ticked;
    }

private:
    std::vector<std::string> values_;
    // One entry for each value, at the same index as in values_.
    std::vector<std::uint8_t> ticked_;
};

CQvListCtrlExListFilter::CQvListCtrlExListFilter(const QString& columnName, const std::vector<std::string>& dictionary,
                                                 ColumnFilter& filter, QWidget* parent)
    : CQvDialog("listFilter", Title(columnName), parent), filter_(filter)
{
    qv::Form form(this);
    values_ = Make<ValueList>("values", dictionary, filter.values);
    // The label's shortcut key moves the focus to the list, as a label cannot take it itself.
    form.Text(u"&Wartości:"_s)->setBuddy(values_);
    form.Row(values_);
    form.Buttons({MakeOk(), MakeCancel()});
}

CQvError CQvListCtrlExListFilter::Apply()
{
    const std::vector<std::string> ticked = values_->Ticked();
    if (ticked.empty())
        return CQvError("Nie wybrano żadnego elementu do filtrowania."_pl);
    // Replaces the whole filter, so limits or a pattern from before go back to their defaults.
    filter_ = {.active = true, .values = ticked};
    return {};
}
