/*
 * Keeps a code as the text of a line edit and looks it up in the register again on each Get, so no
 * chosen code is stored that could fall out of step with the text. The catalogue button and
 * leaving the field with a good code both write the code's name back through Set. Require is the
 * owner's last check before it uses the code.
 */
#include "gui/methods/codefield.h"

#include "core/register/typedcode.h"
#include "gui/register/gselectcode.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/leading.h"
#include "qvcontrols/kit/readable.h"

#include <QHBoxLayout>
#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

constexpr int ofPoints = 2;

} // namespace

CodeField::CodeField(CGCodeRegister& codes, int kind, QWidget* parent)
    : QWidget(parent), codes_(codes), kind_(kind), text_(new QLineEdit(this))
{
    auto* choose = new QPushButton(u"&Kod..."_s, this);
    choose->setAutoDefault(false);
    text_->setObjectName("code"_L1);
    choose->setObjectName("chooseCode"_L1);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->addWidget(text_, 1);
    row->addWidget(choose);
    setFocusProxy(text_);
    connect(choose, &QPushButton::clicked, this, &CodeField::Choose);
    qv::SetChoiceFor(choose, text_);
    // textEdited comes from the user's typing and not from setText, so the rewriting here does not
    // call itself. setText moves the cursor to the end, hence the place is put back.
    connect(text_, &QLineEdit::textEdited, this, [this](const QString& typed) {
        const int place = text_->cursorPosition();
        text_->setText(typed.toUpper());
        text_->setCursorPosition(place);
    });
    connect(text_, &QLineEdit::textChanged, this, &CodeField::ShowFault);
    connect(text_, &QLineEdit::editingFinished, this, [this] {
        if (const CODESTC* code = Get())
            Set(*code); // by its name, where a number was typed
    });
}

// Null also for a code that the user may not insert and, where points are asked for, for a code of
// another type.
const CODESTC* CodeField::Get() const
{
    const CODESTC* code = codes_.FindCode(FromQt(text_->text().trimmed()), CodeRight::Insert);
    return code && (kind_ != ofPoints || code->type == CodeType::Point) ? code : nullptr;
}

void CodeField::Set(const CODESTC& code)
{
    text_->setText(ToQt(code.name));
}

// Only a code that passes here joins the recent ones; merely typing or choosing it does not.
const CODESTC* CodeField::Require(const char* refusal)
{
    const CODESTC* code = Get();
    if (code) {
        codes_.AddRecentCode(*code);
        return code;
    }
    const std::string typed = FromQt(text_->text().trimmed());
    qv::Refuse(text_, refusal         ? CQvError(refusal)
                      : typed.empty() ? CQvError("Nie uzupełniono pola 'Kod'."_pl)
                                      : qv::CheckPointCode(codes_, typed));
    return nullptr;
}

void CodeField::Choose()
{
    CGSelectCode catalogue(codes_, {.kinds = {kind_}, .rights = CodeRight::Insert, .proposed = Get()}, window());
    if (catalogue.exec() == QDialog::Accepted && catalogue.GetSelectedCode())
        Set(*catalogue.GetSelectedCode());
}

// An empty field is not marked as wrong, since nothing has been typed yet; Require refuses it
// later.
void CodeField::ShowFault()
{
    const bool isWrong = !text_->text().isEmpty() && !Get();
    qv::MarkFault(*text_, isWrong);
    text_->setToolTip(
        isWrong ? u"Tego kodu nie ma wśród kodów punktów, które można wprowadzać. Wybierz kod przyciskiem 'Kod...'."_s
                : QString());
}
