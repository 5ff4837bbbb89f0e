/*
 * Asks the user a question in a window and returns the chosen answer. ShowBox first lets the
 * program's answerBoxes function, if set, answer without a window; otherwise it runs BoxDlg, whose
 * constructor stacks sign and text, check box, buttons and the folded explanation. An answer
 * button passes its QvButton number to done, exec returns that number, and ShowBox turns it back
 * into a QvButton. The clock typedOn_ links the two key handlers: keyPressEvent starts it at a
 * typed character, and eventFilter consults it before a key reaches an answer button.
 */
#include "qvcontrols/dialogs/boxdlg.h"

#include "qvcontrols/dialogs/placement.h"
#include "qvcontrols/dialogs/signs.h"
#include "qvcontrols/kit/cursors.h"
#include "qvcontrols/kit/program.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QStyle>
#include <QTextEdit>
#include <QVBoxLayout>

#include <algorithm>
#include <cmath>
#include <iterator>

using namespace Qt::StringLiterals;

namespace {

bool Has(const QvBoxOptions& options, QvButton answer)
{
    return std::ranges::find(options.buttons, answer, &QvBoxButton::answer) != options.buttons.end();
}

QvIcon Sign(const QvBoxOptions& options)
{
    if (options.icon != QvIcon::Automatic)
        return options.icon;
    return Has(options, QvButton::Yes) ? QvIcon::Question : QvIcon::Information;
}

// Takes the first of default button, Cancel and No that the box really has, or else its first
// button. With the buttons Yes and No and a default of Cancel, Enter gives No. The list of buttons
// must not be empty, since front() is read without a check.
QvButton AnswerOfEnter(const QvBoxOptions& options)
{
    for (const QvButton answer : {options.defaultButton, QvButton::Cancel, QvButton::No})
        if (Has(options, answer))
            return answer;
    return options.buttons.front().answer;
}

} // namespace

qv::BoxDlg::BoxDlg(const QString& text, const QvBoxOptions& options, const QString& explanation,
                   const std::function<void()>& report)
    : QDialog(ParentFor(options.parent)), options_(options)
{
    setObjectName("messageBox"_L1);
    setWindowTitle(options.title.isEmpty() ? Program().name : options.title);

    auto* sign = new QLabel(this);
    const int size = fontMetrics().height() * 5 / 2;
    sign->setPixmap(SignPicture(Sign(options), size, devicePixelRatioF()));
    auto* top = new QHBoxLayout;
    top->addWidget(sign, 0, Qt::AlignTop);
    top->addSpacing(size / 4);
    top->addWidget(MakeText(text), 1);

    auto* rows = new QVBoxLayout(this);
    // The window follows its content, also when the explanation unfolds.
    rows->setSizeConstraint(QLayout::SetFixedSize);
    rows->addLayout(top);
    rows->addItem(new QSpacerItem(qv::TitleWidth(*this), size / 4));
    if (options.checked) {
        auto* box = new QCheckBox(
            options.checkText.isEmpty() ? u"Nie wyświetlaj tego okna w przyszłości"_s : options.checkText, this);
        box->setObjectName("check"_L1);
        // The state is set before the signal is connected, so that only later changes are written
        // back, each at once and not when the box closes.
        box->setChecked(*options.checked);
        connect(box, &QCheckBox::toggled, this, [this](bool checked) { *options_.checked = checked; });
        rows->addWidget(box);
    }
    rows->addLayout(MakeButtons(!explanation.isEmpty(), report));

    if (!explanation.isEmpty()) {
        explanation_ = new QGroupBox(u"Objaśnienie:"_s, this);
        auto* details = new QPlainTextEdit(explanation, explanation_);
        details->setObjectName("explanation"_L1);
        details->setReadOnly(true);
        details->setTabChangesFocus(true);
        (new QVBoxLayout(explanation_))->addWidget(details);
        rows->addWidget(explanation_);
        explanation_->hide();
        // Needs MakeButtons to have run, as more_ is null before. This focus replaces the one
        // given to the usual answer.
        more_->setFocus();
    }
}

// Wraps the text at a width that reads well, and lets very long lists scroll.
QWidget* qv::BoxDlg::MakeText(const QString& text)
{
    auto* label = new QLabel(this);
    label->setObjectName("text"_L1);
    // Keeps a message that contains tags from being read as markup.
    label->setTextFormat(Qt::PlainText);
    label->setText(text);
    label->setTextInteractionFlags(Qt::TextSelectableByMouse);
    label->setAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    label->setWordWrap(true);

    const QSize screenSize = screen()->availableSize();
    const int widest = std::min(fontMetrics().averageCharWidth() * 80, screenSize.width() * 2 / 3);
    const QRect space(0, 0, widest, QWIDGETSIZE_MAX);
    const QSize needed = fontMetrics().boundingRect(space, Qt::TextWordWrap, text).size() + QSize(4, 2);
    // Word wrap leaves a word whole, so a result wider than the limit reveals a word that doesn't
    // fit. With a limit of 560, a word of 700 pixels gives 704, more than 564; the 4 on both sides
    // cancel out.
    if (needed.width() > widest + 4) {
        // The label is already a child of the window and would stay there beside its replacement,
        // under the same object name.
        delete label;
        return MakeBrokenText(text, QSize(widest, screenSize.height() * 2 / 3));
    }
    label->setMinimumSize(needed);
    if (needed.height() <= screenSize.height() * 2 / 3)
        return label;

    auto* area = new QScrollArea(this);
    area->setWidget(label);
    area->setWidgetResizable(true);
    area->setFrameShape(QFrame::NoFrame);
    area->setFixedHeight(screenSize.height() * 2 / 3);
    area->setMinimumWidth(needed.width() + style()->pixelMetric(QStyle::PM_ScrollBarExtent, nullptr, this) + 4);
    return area;
}

// A label breaks lines between words only, and a file name may be wider than the screen.
QWidget* qv::BoxDlg::MakeBrokenText(const QString& text, QSize largest)
{
    auto* broken = new QTextEdit(this);
    broken->setObjectName("text"_L1);
    broken->setReadOnly(true);
    broken->setTextInteractionFlags(Qt::TextSelectableByMouse);
    broken->setFocusPolicy(Qt::NoFocus); // the keys belong to the buttons
    broken->setFrameShape(QFrame::NoFrame);
    broken->viewport()->setAutoFillBackground(false);
    broken->setWordWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    broken->setPlainText(text);
    const int bar = style()->pixelMetric(QStyle::PM_ScrollBarExtent, nullptr, this);
    broken->setLineWrapMode(QTextEdit::FixedPixelWidth); // the width of a window that isn't shown yet says nothing
    broken->setLineWrapColumnOrWidth(largest.width());
    // The height of the document follows from the text and the wrap width, so both are set before.
    // Text higher than the limit scrolls.
    const int height = static_cast<int>(std::ceil(broken->document()->size().height()));
    broken->setFixedSize(largest.width() + bar, std::min(height + 4, largest.height()));
    return broken;
}

QLayout* qv::BoxDlg::MakeButtons(bool explained, const std::function<void()>& report)
{
    auto* row = new QHBoxLayout;
    row->addStretch();
    const auto add = [&](const QString& text, const QString& name) {
        auto* button = new QPushButton(text, this);
        button->setObjectName(name);
        row->addWidget(button);
        return button;
    };
    const QvButton usual = AnswerOfEnter(options_);
    for (const QvBoxButton& choice : options_.buttons) {
        QPushButton* button = add(choice.text, u"answer%1"_s.arg(int(choice.answer)));
        connect(button, &QPushButton::clicked, this, [this, answer = choice.answer] { done(int(answer)); });
        if (choice.answer == usual) {
            button->setDefault(true);
            button->setFocus();
        }
    }
    // A focused button handles Space itself, before the dialog's keyPressEvent, so the filter has
    // to sit on the buttons. Only the answers exist at this point.
    for (auto* answer : findChildren<QPushButton*>())
        answer->installEventFilter(this);
    if (explained) {
        more_ = add(u"&Więcej >>"_s, u"more"_s);
        more_->setAutoDefault(false); // Enter answers: what is typed next belongs to the field behind the message
        connect(more_, &QPushButton::clicked, this, &BoxDlg::Unfold);
    }
    if (report)
        connect(add(u"&Raportuj..."_s, u"report"_s), &QPushButton::clicked, this, report);
    return row;
}

void qv::BoxDlg::Unfold()
{
    explanation_->show();
    // The focus moves before the button is disabled; otherwise Qt would pass it on to another
    // widget by itself.
    explanation_->findChild<QPlainTextEdit*>()->setFocus();
    more_->setEnabled(false);
}

// The underlined letter alone is enough, since nothing can be typed here.
void qv::BoxDlg::keyPressEvent(QKeyEvent* event)
{
    // The mnemonic of "&Więcej >>" is Alt+W, so the plain key W is compared as Alt+W. A match
    // returns before the clock starts, so a letter that presses a button doesn't count as typing.
    if (event->modifiers() == Qt::NoModifier)
        for (auto* button : findChildren<QPushButton*>())
            if (QKeySequence::mnemonic(button->text()) == QKeySequence(Qt::ALT | Qt::Key(event->key())))
                return button->click();
    if (!event->text().isEmpty() && event->text().front().isPrint())
        typedOn_.start();
    QDialog::keyPressEvent(event);
}

// Who types from a notebook has not seen the message yet: the key that ends his value is no answer to it.
bool qv::BoxDlg::eventFilter(QObject* receiver, QEvent* event)
{
    constexpr int ends[] = {Qt::Key_Return, Qt::Key_Enter, Qt::Key_Tab, Qt::Key_Space};
    constexpr int pause = 1000; // milliseconds; whoever stops typing has seen it
    // The type is tested before the cast, which is valid for key events alone. After a typed
    // digit, Enter 400 ms later is swallowed and the clock made invalid, so a second Enter passes;
    // after more than 1000 ms the first one passes too.
    if (!typedOn_.isValid() || typedOn_.hasExpired(pause) || event->type() != QEvent::KeyPress ||
        std::ranges::find(ends, static_cast<const QKeyEvent&>(*event).key()) == std::end(ends))
        return QDialog::eventFilter(receiver, event);
    typedOn_.invalidate();
    return true;
}

// Escape and the closing of the window end up here. They give Cancel if the box has it, or the
// answer of a single button; with several buttons and no Cancel nothing happens, and the window
// stays open until the user picks an answer.
void qv::BoxDlg::reject()
{
    if (Has(options_, QvButton::Cancel))
        done(int(QvButton::Cancel));
    else if (options_.buttons.size() == 1)
        done(int(options_.buttons.front().answer));
}

QvButton qv::ShowBox(const QString& text, const QvBoxOptions& options, const QString& explanation,
                     const std::function<void()>& report)
{
    if (const auto& answer = Program().answerBoxes) {
        ++Program().openedWindows;
        QvBoxOptions asked = options;
        // The function is told the button that Enter would press, even where the given default is
        // not in the box.
        asked.defaultButton = AnswerOfEnter(options);
        return answer(text, asked);
    }
    const NormalCursor normalCursor;
    return QvButton(BoxDlg(text, options, explanation, report).exec());
}
