#include "qvcontrols/controls/datetimectrl.h"

#include <QCheckBox>
#include <QDateTimeEdit>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLineEdit>
#include <QSignalBlocker>

#include <utility>

using namespace Qt::StringLiterals;

// QDateTimeEdit always shows a date; this one can show nothing.
class CQvDateTimeCtrl::Field : public QDateTimeEdit
{
public:
    Field(const QDateTime& time, QWidget* parent) : QDateTimeEdit(time, parent)
    {
        lineEdit()->installEventFilter(this);
    }
    bool empty = false;

    // A full part takes no further digit: what is clicked is there to be replaced.
    bool eventFilter(QObject* receiver, QEvent* event) override
    {
        if (event->type() == QEvent::MouseButtonRelease && !lineEdit()->hasSelectedText()) {
            setFocus(Qt::MouseFocusReason); // the form may have led to the box
            setSelectedSection(currentSection());
        }
        return QDateTimeEdit::eventFilter(receiver, event);
    }

protected:
    QString textFromDateTime(const QDateTime& time) const override
    {
        return empty ? QString() : QDateTimeEdit::textFromDateTime(time);
    }

    // A full year or month moves on by itself; the sign that is typed behind it must not do so again.
    void keyPressEvent(QKeyEvent* event) override
    {
        const bool isSign = event->text().size() == 1 && event->text().front().isPunct();
        if (isSign && std::exchange(hasMovedOn_, false))
            return;
        // With everything selected, too, a full year would take no digit.
        if (lineEdit()->selectedText() == lineEdit()->text() && !event->text().isEmpty() &&
            event->text().front().isDigit())
            setSelectedSection(sectionAt(0));
        const Section before = currentSection();
        QDateTimeEdit::keyPressEvent(event);
        hasMovedOn_ = event->text().size() == 1 && event->text().front().isDigit() && currentSection() != before;
    }

private:
    bool hasMovedOn_ = false;
};

CQvDateTimeCtrl::CQvDateTimeCtrl(FormatType format, bool optional, QWidget* parent) : QWidget(parent)
{
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins({});
    edit_ = new Field(QDateTime(QDate::currentDate(), {}), this);
    edit_->setCalendarPopup(true);
    if (optional) {
        hasValue_ = new QCheckBox(this);
        row->addWidget(hasValue_);
        setTabOrder(hasValue_, edit_);
        connect(hasValue_, &QCheckBox::toggled, this, [this](bool checked) {
            UpdateState();
            if (checked)
                edit_->setFocus();
            emit dateTimeChanged();
        });
    }
    row->addWidget(edit_, 1);
    connect(edit_, &QDateTimeEdit::dateTimeChanged, this, &CQvDateTimeCtrl::dateTimeChanged);
    setFocusProxy(optional ? static_cast<QWidget*>(hasValue_) : edit_);
    SetFormat(format);
}

void CQvDateTimeCtrl::SetFormat(FormatType format)
{
    SetFormat(format == Date ? u"yyyy-MM-dd"_s : u"yyyy-MM-dd HH:mm"_s);
}

void CQvDateTimeCtrl::SetFormat(const QString& format)
{
    format_ = format;
    UpdateState();
}

// Without a value the field keeps its width and is empty.
void CQvDateTimeCtrl::UpdateState()
{
    const bool filled = !hasValue_ || hasValue_->isChecked();
    edit_->empty = false;
    edit_->setDisplayFormat(format_);
    edit_->setMinimumWidth(edit_->sizeHint().width());
    edit_->setEnabled(filled);
    edit_->empty = !filled;
    edit_->setDisplayFormat(format_);
}

void CQvDateTimeCtrl::SetDateTime(const CQvDateTime& value)
{
    const bool filled = !value.IsNull() && value.IsValid();
    const QSignalBlocker quiet(this);
    if (filled)
        edit_->setDateTime(QDateTime(QDate(value.GetYear(), value.GetMonth(), value.GetDay()),
                                     QTime(value.GetHour(), value.GetMinute(), value.GetSecond())));
    if (hasValue_) {
        const QSignalBlocker keepFocus(hasValue_);
        hasValue_->setChecked(filled);
    }
    UpdateState();
}

CQvDateTime CQvDateTimeCtrl::GetDateTime() const
{
    if (hasValue_ && !hasValue_->isChecked())
        return {};
    const QDate date = edit_->date();
    const QTime time = edit_->time();
    const auto ifShown = [&](QDateTimeEdit::Section part, int value) {
        return edit_->displayedSections().testFlag(part) ? value : 0;
    };
    return CQvDateTime(date.year(), date.month(), date.day(), ifShown(QDateTimeEdit::HourSection, time.hour()),
                       ifShown(QDateTimeEdit::MinuteSection, time.minute()),
                       ifShown(QDateTimeEdit::SecondSection, time.second()));
}

// A click on the empty field wants to fill it.
void CQvDateTimeCtrl::mousePressEvent(QMouseEvent*)
{
    if (hasValue_ && isEnabled())
        hasValue_->setChecked(true);
}
