/*
 * Shows one fault and returns the user's decision through the dialog's result. Each button ends
 * the dialog with the number of its answer, which GetAnswer casts back, so Esc and Abort come out
 * alike. Ask wraps the whole course: build, run modally, read the check box and the answer.
 */
#include "gui/shell/gquestion.h"

#include <QCheckBox>
#include <QPlainTextEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

// Esc ends a dialog with 0.
static_assert(static_cast<int>(CGQuestion::Answer::Abort) == QDialog::Rejected);

CGQuestion::CGQuestion(const CQvError& fault, bool forAll, QWidget* parent)
    : CGDialog(WindowNumber::Question, "question", u"Decyzja"_s, parent), forAll_(nullptr)
{
    qv::Form form(this);
    auto* text = Make<QPlainTextEdit>("text");
    // IsError decides twice: over the heading here, and below over whether "Ignoruj" can be
    // pressed.
    text->setPlainText((fault.IsError() ? u"Błąd: "_s : u"Ostrzeżenie: "_s) + ToQt(fault.GetMessage()));
    text->setReadOnly(true);
    text->setTabChangesFocus(true);
    text->setMinimumWidth(fontMetrics().averageCharWidth() * 60);
    form.Row(text);
    forAll_ = Make<QCheckBox>("forAll", u"&Zastosuj do wszystkich"_s);
    forAll_->setChecked(forAll);
    form.Row(forAll_);

    const auto button = [this](const char* name, const QString& label, Answer answer) {
        auto* made = Make<QPushButton>(name, label);
        // The answer is captured by value, since the connection outlives this call.
        connect(made, &QPushButton::clicked, this, [this, answer] { done(static_cast<int>(answer)); });
        return made;
    };
    QPushButton* abort = button("abort", u"&Przerwij"_s, Answer::Abort);
    QPushButton* reject = button("reject", u"&Odrzuć"_s, Answer::Reject);
    QPushButton* ignore = button("ignore", u"&Ignoruj"_s, Answer::Ignore);
    ignore->setEnabled(!fault.IsError());
    form.Buttons({abort, reject, ignore});
    reject->setDefault(true); // a hasty Enter must let no fault in
    // With the focus here, Space rejects just as Enter does.
    reject->setFocus();
}

bool CGQuestion::IsForAll() const
{
    return forAll_->isChecked();
}

CGQuestion::Answer CGQuestion::Ask(const CQvError& fault, bool& forAll, QWidget* parent)
{
    CGQuestion question(fault, forAll, parent);
    question.exec();
    // Written back even after Esc, so the caller's choice for the next question may change along
    // with an Abort.
    forAll = question.IsForAll();
    return question.GetAnswer();
}
