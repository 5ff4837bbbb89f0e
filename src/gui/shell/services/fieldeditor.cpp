#include "gui/shell/services/fieldeditor.h"

#include "core/attributes/nilreasons.h"
#include "core/register/systemfields.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/controls/coordinateedit.h"
#include "qvcontrols/controls/datetimectrl.h"
#include "qvcontrols/controls/qvcombobox.h"
#include "qvcontrols/dialogs/leading.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QCompleter>
#include <QEvent>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QSignalBlocker>

using namespace Qt::StringLiterals;

namespace {

constexpr int longestValue = 4000;

bool IsDate(const FIELDDEFSTC& field)
{
    return field.type == FieldType::Date || field.type == FieldType::DateTime;
}

bool IsList(const FIELDDEFSTC& field)
{
    return field.type == FieldType::List || field.type == FieldType::Dictionary;
}

} // namespace

class qv::FieldEditor::List : public CQvComboBox
{
public:
    explicit List(QWidget* parent) : CQvComboBox(parent)
    {
        setEditable(true);
        setInsertPolicy(NoInsert);
        setCompleter(nullptr);
        lineEdit()->setMaxLength(longestValue);
        setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    }

    void Fill()
    {
        const QString typed = currentText();
        const QSignalBlocker quiet(this);
        clear();
        if (offer)
            for (const std::string& value : offer())
                addItem(ToQt(value));
        setCurrentIndex(findText(typed, Qt::MatchExactly | Qt::MatchCaseSensitive));
        setEditText(typed);
    }

    Offer offer;

protected:
    void OnDropdown() override { Fill(); }
};

qv::FieldEditor::FieldEditor(QWidget* parent) : QWidget(parent), row_(new QHBoxLayout(this))
{
    row_->setContentsMargins({});
}

template <typename Control, typename... Arguments>
Control* qv::FieldEditor::Make(const char* name, Arguments&&... arguments)
{
    auto* control = new Control(std::forward<Arguments>(arguments)..., this);
    control->setObjectName(QLatin1StringView(name));
    control->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    control->hide();
    row_->addWidget(control);
    // The wheel turns the form, not the values that pass below the pointer.
    control->installEventFilter(this);
    for (QWidget* part : control->template findChildren<QWidget*>())
        part->installEventFilter(this);
    return control;
}

qv::CoordinateEdit* qv::FieldEditor::Edit()
{
    if (!edit_) {
        edit_ = Make<CoordinateEdit>("valueEdit");
        edit_->setMaxLength(longestValue);
        connect(edit_, &QLineEdit::textEdited, this, &FieldEditor::edited);
    }
    return edit_;
}

void qv::FieldEditor::SetField(const FIELDDEFSTC& field, Offer offer)
{
    field_ = &field;
    isReadOnly_ = false;
    reason_ = NILREASON::None;
    ShowControl();
    if (shown_ == list_ && list_) {
        const QSignalBlocker quiet(list_);
        list_->clear();
        list_->offer = std::move(offer);
    }
    if (edit_)
        edit_->SetAppending(EqualNoCase(field.name, SystemField::X) || EqualNoCase(field.name, SystemField::Y));
    SetText({});
}

void qv::FieldEditor::SetReadOnly(const FIELDDEFSTC& field)
{
    field_ = &field;
    isReadOnly_ = true;
    reason_ = NILREASON::None;
    ShowControl();
    SetText({});
}

void qv::FieldEditor::Complete()
{
    if (!list_ || shown_ != list_)
        return;
    list_->Fill();
    // Completed in place, the beginning of a value could not be entered.
    auto* completer = new QCompleter(list_->model(), list_);
    completer->setCaseSensitivity(Qt::CaseInsensitive);
    completer->setCompletionMode(QCompleter::PopupCompletion);
    list_->setCompleter(completer);
}

void qv::FieldEditor::ShowControl()
{
    const bool isText = isReadOnly_ || reason_ != NILREASON::None;
    if (!isText && IsDate(*field_)) {
        if (!date_) {
            date_ = Make<CQvDateTimeCtrl>("valueDate", CQvDateTimeCtrl::Date, true);
            connect(date_, &CQvDateTimeCtrl::dateTimeChanged, this, &FieldEditor::Chosen);
        }
        date_->SetFormat(field_->type == FieldType::DateTime ? CQvDateTimeCtrl::DateAndTime : CQvDateTimeCtrl::Date);
        Show(date_);
    } else if (!isText && IsList(*field_)) {
        if (!list_) {
            list_ = Make<List>("valueList");
            connect(list_->lineEdit(), &QLineEdit::textEdited, this, &FieldEditor::edited);
            connect(list_, &QComboBox::activated, this, &FieldEditor::Chosen);
        }
        Show(list_);
    } else {
        Edit()->setReadOnly(isText);
        if (!isReadOnly_)
            edit_->setFocusPolicy(Qt::StrongFocus); // a reason makes room for a value
        Show(edit_);
    }
}

void qv::FieldEditor::Show(QWidget* control)
{
    if (shown_ == control)
        return;
    const bool hadFocus = isAncestorOf(QApplication::focusWidget());
    if (shown_)
        setTabOrder(shown_, control); // made only now, it would come after all others
    setFocusProxy(control);
    control->setAccessibleName(accessibleName());
    control->show();
    if (hadFocus)
        control->setFocus();
    if (shown_)
        shown_->hide();
    shown_ = control;
}

void qv::FieldEditor::SetBeginning(std::string_view digits)
{
    if (edit_ && shown_ == edit_)
        edit_->SetBeginning(ToQt(digits));
}

void qv::FieldEditor::SetText(std::string_view text)
{
    if (reason_ != NILREASON::None) {
        reason_ = NILREASON::None;
        ShowControl();
    }
    if (shown_ == date_ && date_) {
        date_->SetDateTime(CQvDateTime(text));
    } else if (shown_ == list_ && list_) {
        const QSignalBlocker quiet(list_);
        list_->setCurrentIndex(-1);
        list_->setEditText(ToQt(text));
        list_->lineEdit()->setCursorPosition(0);
    } else {
        edit_->setText(ToQt(text));
        edit_->setCursorPosition(0); // the beginning of a long text says more than its end
    }
}

std::string qv::FieldEditor::GetText() const
{
    if (shown_ == date_ && date_)
        return date_->GetDateTime().ToText();
    return FromQt(shown_ == list_ && list_ ? list_->currentText() : edit_->Value());
}

void qv::FieldEditor::SetNilReason(NILREASON reason)
{
    if (reason == NILREASON::None)
        return SetText({});
    reason_ = reason;
    ShowControl();
    edit_->setText(ToQt(NilReasonLabel(reason)));
}

void qv::FieldEditor::Chosen()
{
    emit edited();
    emit chosen();
}

void qv::FieldEditor::Enter()
{
    if (isReadOnly_)
        return;
    if (reason_ != NILREASON::None)
        SetText({});
    LeadTo(shown_);
}

bool qv::FieldEditor::eventFilter(QObject* receiver, QEvent* event)
{
    if (event->type() != QEvent::Wheel)
        return QWidget::eventFilter(receiver, event);
    event->ignore();
    return true;
}
