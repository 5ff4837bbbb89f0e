#include "gui/editing/selection/filterdlg.h"

#include "core/attributes/dictionaries.h"
#include "core/attributes/listvalues.h"
#include "core/attributes/nilreasons.h"
#include "core/attributes/units.h"
#include "core/register/coderegister.h"
#include "gui/editing/selection/filtersortdlg.h"
#include "gui/shell/services/fieldeditor.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/controls/menubutton.h"
#include "qvcontrols/dialogs/errordlg.h"

#include <QButtonGroup>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// Whether a condition means the same in two tables.
bool SameField(const FIELDDEFSTC& a, const FIELDDEFSTC& b)
{
    const auto sameFlag = [&](FieldFlag flag) { return a.flags.Has(flag) == b.flags.Has(flag); };
    return sameFlag(FieldFlag::NotOffered) && sameFlag(FieldFlag::YesNo) && a.type == b.type && a.label == b.label &&
           std::ranges::equal(a.values, b.values, [](const FIELDVALUESTC& x, const FIELDVALUESTC& y) {
               return x.value == y.value && x.description == y.description;
           });
}

bool IsKnownTo(const TABLESTC& table, const FIELDDEFSTC& field)
{
    return std::ranges::any_of(table.fields, [&](const FIELDDEFSTC& other) { return SameField(field, other); });
}

QString TitleOf(const QUERYSTC& query, bool isOneOfMany)
{
    const QString name = query.category ? u'<' + ToQt(query.category->name) + u'>' : ToQt(query.table->name);
    return u"Filtr - "_s + name + (isOneOfMany ? u", ..."_s : QString());
}

void EndConditions(std::vector<QUERYCONDSTC>& conditions)
{
    if (!conditions.empty())
        conditions.back().connector = QueryConnector::None;
}

// As in "1 ORAZ (2 LUB 3)": conditions are joined from the last one up. Nothing when no order changes the result.
QString JoiningOrder(const std::vector<QUERYCONDSTC>& conditions)
{
    QString order;
    bool isMixed = false;
    for (std::size_t i = conditions.size(); i-- > 0;) {
        const QueryConnector connector = conditions[i].connector;
        if (connector != QueryConnector::None) {
            const QueryConnector next = conditions[i + 1].connector;
            if (next != QueryConnector::None && next != connector) {
                order = u'(' + order + u')';
                isMixed = true;
            }
            order.prepend(connector == QueryConnector::And ? u" ORAZ "_s : u" LUB "_s);
        }
        order.prepend(QString::number(i + 1));
    }
    return isMixed ? order : QString();
}

bool CanFind(const QUERYSTC& query, const CODESTC& code)
{
    if (query.category)
        return BelongsTo(code, *query.category);
    return query.table->identifier.empty() || code.table == query.table;
}

} // namespace

CFilterDlg::CFilterDlg(const CGDatabase& database, std::vector<int> allowedCodes, std::vector<QUERYSTC*> queries,
                       QWidget* parent)
    : CGDialog(WindowNumber::Filter, "filter", TitleOf(*queries.front(), queries.size() > 1), parent),
      database_(database), allowedCodes_(std::move(allowedCodes)), queries_(std::move(queries))
{
    PrepareQuery();
    MakeControls();
    LayOut();

    for (const FIELDDEFSTC* field : offered_)
        fields_->addItem(ToQt(field->group.empty() ? field->label : field->group + "." + field->label));
    fields_->setCurrentRow(0);
    add_->setEnabled(!offered_.empty());
    ShowValueControl();
    ShowConditions(query_.conditions.size());

    connect(fields_, &QListWidget::currentRowChanged, this, &CFilterDlg::ShowValueControl);
    connect(nilReasons_, &CQvMenuButton::commandChosen, this, [this](int reason) {
        nilReason_ = static_cast<NILREASON>(reason);
        ShowValueControl();
        isValueNew_ = nilReason_ != NILREASON::None;
    });
    connect(value_, &qv::FieldEditor::edited, this, [this] { isValueNew_ = true; });
    connect(add_, &QPushButton::clicked, this, &CFilterDlg::AddCondition);
    connect(remove_, &QPushButton::clicked, this, &CFilterDlg::RemoveCondition);
    connect(sort_, &QPushButton::clicked, this, &CFilterDlg::Sort);
}

void CFilterDlg::PrepareQuery()
{
    query_ = *queries_.front();
    for (const FIELDDEFSTC& field : query_.table->fields)
        if (!field.flags.Has(FieldFlag::NotOffered) &&
            std::ranges::all_of(queries_, [&](const QUERYSTC* query) { return IsKnownTo(*query->table, field); }))
            offered_.push_back(&field);

    const auto isNotOffered = [&](const FIELDDEFSTC* field) {
        return std::ranges::none_of(offered_, [&](const FIELDDEFSTC* other) { return SameField(*field, *other); });
    };
    std::erase_if(query_.conditions, [&](const QUERYCONDSTC& condition) { return isNotOffered(condition.field); });
    EndConditions(query_.conditions);
    std::erase_if(query_.sortFields, isNotOffered);
}

void CFilterDlg::MakeControls()
{
    conditions_ = Make<QListWidget>("conditions");
    order_ = Make<QLabel>("order");
    order_->setWordWrap(true);
    remove_ = Make<QPushButton>("remove", u"&Usuń wiersz"_s);
    sort_ = Make<QPushButton>("sort", u"&Sortuj..."_s);
    fields_ = Make<QListWidget>("fields");

    operators_ = new QButtonGroup(this);
    for (const QString& sign : {u"="_s, u"<"_s, u"<="_s, u">"_s, u">="_s, u"<>"_s, u"JAK"_s})
        operators_->addButton(Make<QRadioButton>("operator", sign), static_cast<int>(operators_->buttons().size()));
    operators_->button(static_cast<int>(QueryOperator::Equal))->setChecked(true);
    operators_->button(static_cast<int>(QueryOperator::Like))
        ->setToolTip(u"We wzorcu % zastępuje dowolny ciąg znaków, a _ jeden znak"_s);

    valueLabel_ = Make<QLabel>("valueLabel", u"&Wartość:"_s);
    value_ = Make<qv::FieldEditor>("value");
    value_->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed); // codes come with their names
    unit_ = Make<QLabel>("unit");
    nilReasons_ = Make<CQvMenuButton>("nilReasons", CQvMenuButton::DropDown);
    nilReasons_->setText(u"V"_s);
    nilReasons_->AddCommand(static_cast<int>(NILREASON::None), u"<brak>"_s);
    for (const NILREASON reason : ChoosableNilReasons)
        nilReasons_->AddCommand(static_cast<int>(reason), ToQt(NilReasonLabel(reason, true)));

    connectors_ = new QButtonGroup(this);
    connectors_->addButton(Make<QRadioButton>("and", u"&ORAZ"_s), static_cast<int>(QueryConnector::And));
    connectors_->addButton(Make<QRadioButton>("or", u"&LUB"_s), static_cast<int>(QueryConnector::Or));
    connectors_->button(static_cast<int>(QueryConnector::And))->setChecked(true);
    add_ = Make<QPushButton>("add", u"&Dodaj"_s);

    conditions_->setAccessibleName(u"Warunki"_s);
    fields_->setAccessibleName(u"Atrybut"_s);
    value_->setAccessibleName(u"Wartość"_s);
    nilReasons_->setAccessibleName(u"Powód braku wartości"_s);
}

void CFilterDlg::LayOut()
{
    qv::Form form(this);
    form.Text(u"Wa&runki:"_s)->setBuddy(conditions_);
    form.Row(conditions_);
    form.Row(order_);
    form.Row(remove_, sort_);
    QList<qv::Form> parts = form.Columns(2);
    parts[0].Text(u"&Atrybut:"_s)->setBuddy(fields_);
    parts[0].Row(fields_);
    const auto sign = [this](QueryOperator comparison) { return operators_->button(static_cast<int>(comparison)); };
    qv::Form comparison = parts[1].Group(u"Porównanie"_s);
    comparison.Row(sign(QueryOperator::Equal), sign(QueryOperator::Less), sign(QueryOperator::LessOrEqual),
                   sign(QueryOperator::Greater));
    comparison.Row(sign(QueryOperator::GreaterOrEqual), sign(QueryOperator::NotEqual), sign(QueryOperator::Like));
    parts[1].Row(valueLabel_);
    parts[1].Row(value_, unit_, nilReasons_);
    parts[1].Row(connectors_->button(static_cast<int>(QueryConnector::And)),
                 connectors_->button(static_cast<int>(QueryConnector::Or)), add_);
    form.Buttons({MakeOk(), MakeCancel()});
}

const FIELDDEFSTC* CFilterDlg::CurrentField() const
{
    const int row = fields_->currentRow();
    return row < 0 ? nullptr : offered_[static_cast<std::size_t>(row)];
}

NILREASON CFilterDlg::CurrentNilReason() const
{
    const FIELDDEFSTC* field = CurrentField();
    return field && field->flags.Has(FieldFlag::NilReasons) ? nilReason_ : NILREASON::None;
}

std::vector<std::string> CFilterDlg::OfferedValues(const FIELDDEFSTC& field) const
{
    std::vector<std::string> texts;
    if (field.type == FieldType::Dictionary) {
        const auto tables = query_.category ? query_.category->tables : std::vector{query_.table};
        texts = CollectFieldValues(database_, field, tables);
    } else if (field.name == SystemField::Code && !allowedCodes_.empty()) {
        for (const int number : allowedCodes_)
            if (const CODESTC* code = database_.GetRegister().GetCodeByNumber(number); code && CanFind(query_, *code))
                texts.push_back(code->name + " - " + code->description);
    } else {
        for (const FIELDVALUESTC& allowed : field.values)
            texts.push_back(ListValueText(allowed.value, allowed.description));
    }
    return texts;
}

void CFilterDlg::ShowValueControl()
{
    const FIELDDEFSTC* field = CurrentField();
    if (!field)
        return;
    value_->SetField(*field, [this, field] { return OfferedValues(*field); });
    value_->Complete();
    value_->SetNilReason(CurrentNilReason());
    unit_->setText(ToQt(UnitName(field->unit)));
    unit_->setVisible(field->unit != 0 && CurrentNilReason() == NILREASON::None);
    nilReasons_->setVisible(field->flags.Has(FieldFlag::NilReasons));
    valueLabel_->setBuddy(value_);
    isValueNew_ = false;
}

std::optional<std::string> CFilterDlg::ReadValue(const FIELDDEFSTC& field) const
{
    std::string text = value_->GetText();
    if (field.type != FieldType::Real || text.empty())
        return text;
    const std::string withPoint = qv::WithPoint(text);
    const std::optional<double> number = qv::ParseReal(withPoint);
    if (field.unit == 0)
        return number ? withPoint : text;
    return number ? std::optional(qv::FormatGeneral(ValueToBaseUnit(field.unit, *number))) : std::nullopt;
}

void CFilterDlg::ShowConditions(std::size_t currentLine)
{
    conditions_->clear();
    for (const QUERYCONDSTC& condition : query_.conditions) {
        QUERYSTC line;
        line.conditions = {condition};
        conditions_->addItem(ToQt(QueryGetFilterText(line, true)).trimmed());
    }
    const QString order = JoiningOrder(query_.conditions);
    order_->setText(u"Warunki łączą się tak: "_s + order);
    order_->setVisible(!order.isEmpty());
    auto* emptyLine = new QListWidgetItem(u""_s, conditions_);
    emptyLine->setData(Qt::AccessibleTextRole, u"Nowy warunek"_s);
    conditions_->setCurrentRow(static_cast<int>(currentLine));
}

bool CFilterDlg::AddCondition()
{
    const FIELDDEFSTC* field = CurrentField();
    if (!field)
        return true;
    QUERYCONDSTC condition{.field = field,
                           .comparison = static_cast<QueryOperator>(operators_->checkedId()),
                           .nilReason = CurrentNilReason(),
                           .connector = static_cast<QueryConnector>(connectors_->checkedId())};
    if (condition.nilReason == NILREASON::None) {
        std::optional<std::string> value = ReadValue(*field);
        if (!value) {
            qv::Refuse(value_, CQvError("Wartość pola "_pl + field->label + " musi być liczbą."_pl));
            return false;
        }
        condition.value = std::move(*value);
    }

    std::vector<QUERYCONDSTC>& conditions = query_.conditions;
    const auto line = static_cast<std::size_t>(std::max(conditions_->currentRow(), 0));
    if (line == conditions.size() && line > 0)
        conditions.back().connector = condition.connector;
    conditions.insert(conditions.begin() + static_cast<std::ptrdiff_t>(line), std::move(condition));
    EndConditions(conditions);
    ShowConditions(line + 1);
    isValueNew_ = false;
    return true;
}

void CFilterDlg::RemoveCondition()
{
    std::vector<QUERYCONDSTC>& conditions = query_.conditions;
    const int line = conditions_->currentRow();
    if (line < 0 || static_cast<std::size_t>(line) >= conditions.size())
        return;
    conditions.erase(conditions.begin() + line);
    EndConditions(conditions);
    ShowConditions(std::min(static_cast<std::size_t>(line), std::max<std::size_t>(conditions.size(), 1) - 1));
}

void CFilterDlg::Sort()
{
    CFilterSortDlg(query_, offered_, this).exec();
}

CQvError CFilterDlg::Apply()
{
    // Who types a condition and presses Enter means it.
    const FIELDDEFSTC* field = CurrentField();
    const bool isTyped = isValueNew_ && field && (CurrentNilReason() != NILREASON::None || ReadValue(*field) != "");
    if (isTyped && !AddCondition())
        return CQvError::Cancelled();
    for (QUERYSTC* query : queries_) {
        const auto ownField = [&](const FIELDDEFSTC* field) {
            return database_.GetRegister().GetTableFieldDef(field->name, query->table);
        };
        // Tables may know a field under different names: what a table cannot answer is not asked of it.
        query->conditions.clear();
        for (QUERYCONDSTC condition : query_.conditions)
            if ((condition.field = ownField(condition.field)))
                query->conditions.push_back(std::move(condition));
        EndConditions(query->conditions);
        query->sortFields.clear();
        for (const FIELDDEFSTC* field : query_.sortFields)
            if (const FIELDDEFSTC* own = ownField(field))
                query->sortFields.push_back(own);
        query->descending = query_.descending;
    }
    return {};
}
