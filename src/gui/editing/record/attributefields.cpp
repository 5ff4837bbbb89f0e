#include "gui/editing/record/attributefields.h"

#include "core/attributes/nilreasons.h"
#include "core/attributes/units.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/leading.h"
#include "qvcontrols/dialogs/taborder.h"

#include <QApplication>
#include <QGridLayout>
#include <QIcon>
#include <QLabel>
#include <QMenu>
#include <QTimer>
#include <QToolButton>
#include <QToolTip>

using namespace Qt::StringLiterals;

namespace {

enum Column
{
    Name,
    Marks,
    Value,
    Unit,
    Button
};

constexpr int markSize = 16;

QLabel* MakeMark(const QString& icon, const QString& meaning)
{
    auto* mark = new QLabel;
    mark->setPixmap(QIcon(u":/icons/%1.svg"_s.arg(icon)).pixmap(markSize, markSize));
    mark->setToolTip(meaning);
    return mark;
}

} // namespace

qv::AttributeFields::AttributeFields(AttributeForm& form, Beginning beginning, QWidget* parent)
    : QScrollArea(parent), form_(form), beginning_(std::move(beginning))
{
    setWidgetResizable(true);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setFocusPolicy(Qt::NoFocus);
    connect(qApp, &QApplication::focusChanged, this, &AttributeFields::FocusMoved);
}

qv::AttributeFields::~AttributeFields()
{
    disconnect(qApp, nullptr, this, nullptr); // the controls lose the focus as they go
}

// --- Rows

void qv::AttributeFields::ShowForm()
{
    fault_.reset();
    const bool isNew = shown_ != form_.Rows() || !widget();
    if (isNew)
        MakeLines();
    for (Line& line : lines_)
        line.isTyped = false;
    for (std::size_t row = 0; row < lines_.size(); ++row)
        ShowValue(row);
    if (isNew)
        TabAlongLayout(*window());
}

void qv::AttributeFields::MakeLines()
{
    current_.reset();
    lines_.clear();
    shown_ = form_.Rows();
    auto* content = new QWidget;
    auto* grid = new QGridLayout(content);
    grid->setVerticalSpacing(3);
    grid->setColumnStretch(Name, 2);
    grid->setColumnStretch(Value, 3);
    lines_.resize(shown_.size());
    for (std::size_t row = 0; row < shown_.size(); ++row)
        MakeLine(*grid, row);
    // The Tab key follows this order: what is typed after it must find a value, not a button that takes one away.
    for (std::size_t row = 0; row < shown_.size(); ++row)
        MakeButton(*grid, row);
    grid->setRowStretch(static_cast<int>(shown_.size()), 1);
    // Deletes the last one. Rows that come later would not have their places yet when one of them takes the keyboard
    // and must be seen.
    setWidget(content);
}

void qv::AttributeFields::MakeLine(QGridLayout& grid, std::size_t row)
{
    const FormRow& shown = shown_[row];
    const int at = static_cast<int>(row);
    auto* label = new QLabel(ToQt(form_.LabelOf(row)));
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    grid.addWidget(label, at, Name);
    if (!shown.IsValue()) {
        QFont bold = label->font();
        bold.setBold(true);
        label->setFont(bold);
        return;
    }
    if (shown.isEditable)
        grid.addWidget(MakeMarks(shown), at, Marks);

    Line& line = lines_[row];
    line.value = new FieldEditor;
    line.value->setObjectName(ToQt(shown.field->name));
    line.value->setAccessibleName(label->text());
    if (shown.isEditable)
        line.value->SetField(*shown.field, [this, row] { return form_.OfferedFor(row); });
    else
        line.value->SetReadOnly(*shown.field);
    connect(line.value, &FieldEditor::edited, this, [this, row] { Typed(row); });
    connect(line.value, &FieldEditor::chosen, this, [this, row] { CommitRow(row); });
    grid.addWidget(line.value, at, Value);
    if (shown.field->unit != 0)
        grid.addWidget(new QLabel(ToQt(UnitName(shown.field->unit))), at, Unit);
}

void qv::AttributeFields::MakeButton(QGridLayout& grid, std::size_t row)
{
    const FormRow& shown = shown_[row];
    const bool givesReason = shown.IsValue();
    if (!shown.isEditable || (givesReason && !shown.flags.Has(FieldFlag::NilReasons)))
        return;
    auto* button = new QToolButton;
    if (givesReason) {
        button->setObjectName(u"nilReason"_s);
        button->setText(u"V"_s);
        button->setToolTip(u"Powód braku wartości"_s);
        connect(button, &QToolButton::clicked, this, [this, row] { ChooseReason(row); });
        lines_[row].reasons = button;
    } else {
        const bool adds = shown.kind == FormRow::Kind::GroupTail;
        button->setObjectName(adds ? u"addOccurrence"_s : u"removeOccurrence"_s);
        button->setIcon(QIcon(adds ? u":/icons/group-add.svg"_s : u":/icons/group-remove.svg"_s));
        button->setToolTip(adds ? u"Dodaj następny wpis"_s : u"Usuń ten wpis"_s);
        // The button goes with the rows that it changes.
        connect(
            button, &QToolButton::clicked, this, [this, row] { ChangeGroup(row); }, Qt::QueuedConnection);
    }
    grid.addWidget(button, static_cast<int>(row), Button);
}

QWidget* qv::AttributeFields::MakeMarks(const FormRow& row)
{
    auto* marks = new QWidget;
    auto* layout = new QHBoxLayout(marks);
    layout->setContentsMargins({});
    layout->setSpacing(1);
    constexpr int closesGroup = 4;
    const bool standsAlone = row.field->group.empty() || row.field->groupPosition == closesGroup;
    if (standsAlone && row.flags.Has(FieldFlag::Required))
        layout->addWidget(MakeMark(u"field-required"_s, u"Pole wymagane"_s));
    else if (standsAlone && row.flags.Has(FieldFlag::RequiredWithWarning))
        layout->addWidget(MakeMark(u"field-advised"_s, u"Pole zalecane"_s));
    if (row.flags.Has(FieldFlag::KeptOnClearing))
        layout->addWidget(MakeMark(u"field-kept"_s, u"Następny nowy obiekt przejmuje tę wartość"_s));
    return marks;
}

std::optional<std::size_t> qv::AttributeFields::RowOf(const QWidget* focused) const
{
    for (const QWidget* one = focused; one && one != this; one = one->parentWidget())
        for (std::size_t row = 0; row < lines_.size(); ++row)
            if (lines_[row].value && lines_[row].value == one)
                return row;
    return std::nullopt;
}

// --- Values

void qv::AttributeFields::ShowValue(std::size_t row)
{
    const Line& line = lines_[row];
    if (!line.value || line.isTyped)
        return;
    const NILREASON reason = form_.ReasonOf(row);
    const std::string text = form_.TextOf(row);
    if (reason != NILREASON::None)
        line.value->SetNilReason(reason);
    else
        line.value->SetText(text);
    if (text.empty() && shown_[row].isEditable)
        line.value->SetBeginning(beginning_(*shown_[row].field));
    if (line.reasons)
        line.reasons->setEnabled(text.empty() || reason != NILREASON::None);
}

void qv::AttributeFields::ShowValues()
{
    for (std::size_t row = 0; row < lines_.size(); ++row)
        if (row != current_)
            ShowValue(row);
}

void qv::AttributeFields::Typed(std::size_t row)
{
    Line& line = lines_[row];
    line.isTyped = true;
    if (line.reasons)
        line.reasons->setEnabled(line.value->GetText().empty());
}

bool qv::AttributeFields::CommitRow(std::size_t row)
{
    Line& line = lines_[row];
    if (const CQvError error = form_.Set(row, line.value->GetText()); error.IsError()) {
        line.isTyped = true;
        fault_ = Fault{row, error};
        return false;
    }
    line.isTyped = false;
    if (row != current_) // there the user may go on typing
        ShowValue(row);
    return true;
}

// Without a word: what is refused stays as typed.
void qv::AttributeFields::CommitTyped()
{
    for (std::size_t row = 0; row < lines_.size(); ++row)
        if (lines_[row].isTyped)
            CommitRow(row);
    fault_.reset();
}

bool qv::AttributeFields::TakeTyped()
{
    for (std::size_t row = 0; row < lines_.size(); ++row)
        if (lines_[row].isTyped && !CommitRow(row))
            return false;
    return true;
}

bool qv::AttributeFields::Commit()
{
    if (!TakeTyped())
        return false;
    const std::optional<std::size_t> missing = form_.FindMissingRequired();
    if (missing)
        fault_ = Fault{*missing, {}};
    return !missing;
}

void qv::AttributeFields::FocusFault()
{
    const std::optional<Fault> fault = std::exchange(fault_, std::nullopt);
    if (!fault)
        return;
    QWidget* value = lines_[fault->row].value;
    if (fault->error.IsError())
        return Refuse(value, fault->error);
    FocusRow(fault->row);
    QApplication::beep();
    QToolTip::showText(value->mapToGlobal(QPoint(0, value->height())), u"To pole jest wymagane."_s, value);
}

// A box that opened now would swallow the click that the user has begun, on "Zapisz" perhaps; that tells the fault,
// too.
void qv::AttributeFields::TellLater()
{
    constexpr int untilReleased = 50; // milliseconds
    QTimer::singleShot(0, this, [this] {
        if (QApplication::mouseButtons() != Qt::NoButton)
            QTimer::singleShot(untilReleased, this, &AttributeFields::TellLater);
        else if (fault_ && isVisible())
            FocusFault();
    });
}

// --- The way of the user through the fields

void qv::AttributeFields::FocusMoved(QWidget*, QWidget* to)
{
    // Menus, other windows and the map take the focus only for a while.
    if (!to || to->window() != window())
        return;
    const std::optional<std::size_t> next = RowOf(to);
    if (next == current_)
        return;
    const std::optional<std::size_t> last = std::exchange(current_, next);
    if (last)
        Leave(*last);
    if (next && next == current_)
        Enter(*next);
}

void qv::AttributeFields::Enter(std::size_t row)
{
    const Line& line = lines_[row];
    ensureWidgetVisible(line.value, 0, line.value->height());
    if (!shown_[row].isEditable || line.isTyped)
        return;
    if (form_.ReasonOf(row) == NILREASON::None && !form_.TextOf(row).empty())
        line.value->SetText(form_.TextOf(row, true));
    line.value->Enter();
}

void qv::AttributeFields::Leave(std::size_t row)
{
    if (!shown_[row].isEditable)
        return;
    if (!lines_[row].isTyped)
        ShowValue(row);
    else if (!CommitRow(row))
        TellLater();
}

// Another tab, or the map: the field is left without the focus going anywhere.
void qv::AttributeFields::hideEvent(QHideEvent* event)
{
    CommitTyped();
    QScrollArea::hideEvent(event);
}

void qv::AttributeFields::FocusRow(std::size_t row)
{
    if (row >= lines_.size() || !lines_[row].value)
        return;
    const bool isThere = row == current_;
    LeadTo(lines_[row].value);
    if (isThere)
        Enter(row); // the keyboard did not move
}

template <typename Wanted>
bool qv::AttributeFields::FocusFirst(Wanted isWanted)
{
    for (std::size_t row = 0; row < shown_.size(); ++row)
        if (shown_[row].IsValue() && shown_[row].isEditable && isWanted(row)) {
            FocusRow(row);
            return true;
        }
    return false;
}

void qv::AttributeFields::FocusFirstEmpty()
{
    const auto isEmpty = [this](std::size_t row) {
        return !shown_[row].IsDate() && form_.TextOf(row).empty() && beginning_(*shown_[row].field).empty();
    };
    if (!FocusFirst(isEmpty))
        setFocus();
}

void qv::AttributeFields::FocusField(std::string_view name)
{
    if (!FocusFirst([&](std::size_t row) { return shown_[row].field->name == name; }))
        FocusFirst([](std::size_t) { return true; });
}

void qv::AttributeFields::FocusNamed(std::string_view message)
{
    std::optional<std::size_t> named;
    std::size_t place = message.npos;
    for (std::size_t row = 0; row < shown_.size(); ++row) {
        if (!shown_[row].IsValue() || !shown_[row].isEditable)
            continue;
        const std::size_t found = message.find('\'' + shown_[row].field->label + '\'');
        if (found < place) {
            named = row;
            place = found;
        }
    }
    FocusFirst([&](std::size_t row) { return !named || row == *named; });
}

// --- Commands of a row

void qv::AttributeFields::ChooseReason(std::size_t row)
{
    QMenu menu;
    menu.addAction(ToQt(NilReasonLabel(NILREASON::None)))->setData(0);
    for (const NILREASON reason : ChoosableNilReasons)
        menu.addAction(ToQt(NilReasonLabel(reason, true)))->setData(static_cast<int>(reason));
    const QWidget* button = lines_[row].reasons;
    const QAction* chosen = menu.exec(button->mapToGlobal(QPoint(0, button->height())));
    if (!chosen || row >= lines_.size())
        return;
    lines_[row].isTyped = false;
    const CQvError refused = form_.SetReason(row, static_cast<NILREASON>(chosen->data().toInt()));
    ShowValue(row);
    if (refused.IsError())
        DisplayError(refused, {.parent = window()});
}

void qv::AttributeFields::ChangeGroup(std::size_t row)
{
    if (!TakeTyped())
        return FocusFault();
    const std::size_t next =
        shown_[row].kind == FormRow::Kind::GroupTail ? form_.AddOccurrence(row) : form_.RemoveOccurrence(row);
    ShowForm();
    FocusRow(next);
}
