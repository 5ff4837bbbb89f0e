/*
 * Shows read-only facts about the object of the record. The constructor builds the fields once,
 * and Refresh fills them from the edited object, with one row that appears for parcels alone.
 * DescribeState supplies the last field: it turns the flags of the object into a sentence and adds
 * the database's refusal if the right that the record was opened for is missing.
 */
#include "gui/editing/record/recordinfodlg.h"

#include "core/attributes/attributes.h"
#include "core/database/geometry.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"

#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>

using namespace Qt::StringLiterals;

namespace {

// One kind of change in two wordings; the Entered flag of the object decides between them.
struct StateText
{
    ObjectFlag change;
    std::string_view ofEntered; // in this program
    std::string_view ofOthers;
};

// For an object with the Entered flag and none of the flags in the table below.
constexpr std::string_view enteredOnly = "Obiekt wprowadzony w PLANORIS Orvex.";

// The first change that the object has counts.
constexpr StateText stateTexts[] = {
    {ObjectFlag::Changed, "Obiekt wprowadzony i zmodyfikowany w PLANORIS Orvex.",
     "Obiekt zmodyfikowany w PLANORIS Orvex."},
    {ObjectFlag::RelationChanged,
     "Obiekt wprowadzony i zmodyfikowany w PLANORIS Orvex poprzez modyfikację relacji w innym obiekcie."_pl,
     "Obiekt zmodyfikowany w PLANORIS Orvex poprzez modyfikację relacji w innym obiekcie."_pl},
    {ObjectFlag::Graphic, "Obiekt wprowadzony i zmodyfikowany w PLANORIS Orvex poprzez modyfikację redakcji mapy."_pl,
     "Obiekt zmodyfikowany w PLANORIS Orvex poprzez modyfikację redakcji mapy."_pl},
};

// Both must fit: the same name on a code of another type does not count.
bool IsParcel(const CODESTC& code)
{
    return code.type == CodeType::Area && code.name == "GESDZI";
}

} // namespace

CRecordInfoDlg::CRecordInfoDlg(qv::RecordFrame& record, CodeRights right, QWidget* parent)
    : RecordPage(record, parent), right_(right)
{
    const auto text = [this](const char* name) {
        auto* label = new QLabel(this);
        label->setObjectName(QLatin1StringView(name));
        // Keeps a description that contains < or & as it is written; a QLabel would otherwise
        // guess whether it is rich text.
        label->setTextFormat(Qt::PlainText);
        label->setWordWrap(true);
        label->setTextInteractionFlags(Qt::TextSelectableByMouse);
        return label;
    };
    const auto line = [this](const char* name) {
        auto* edit = new QLineEdit(this);
        edit->setObjectName(QLatin1StringView(name));
        edit->setReadOnly(true);
        return edit;
    };
    auto* rows = new QFormLayout(this);
    rows->addRow(u"Grupa:"_s, group_ = text("group"));
    rows->addRow(u"Kod:"_s, code_ = text("code"));
    rows->addRow(u"Opis:"_s, description_ = text("description"));
    rows->addRow(u"Status:"_s, status_ = line("status"));
    rows->addRow(u"Identyfikator:"_s, identifier_ = line("identifier"));
    rows->addRow(u"Data utworzenia:"_s, created_ = line("created"));
    rows->addRow(u"Data modyfikacji:"_s, changed_ = line("changed"));
    // Kept in a member, unlike the labels that addRow makes from a string, because Refresh hides
    // it together with its field.
    largestLabel_ = new QLabel(u"dPmax:"_s, this);
    rows->addRow(largestLabel_, largest_ = line("largestDifference"));
    state_ = new QPlainTextEdit(this);
    state_->setObjectName(u"state"_s);
    state_->setReadOnly(true);
    // Tab moves the focus on instead of going to the text.
    state_->setTabChangesFocus(true);
    rows->addRow(state_);
}

std::string CRecordInfoDlg::DescribeState() const
{
    const MapObject& object = Object();
    std::string text;
    // An object without a handle gets no sentence about its past. Otherwise the order of
    // stateTexts decides: Entered, Changed and Graphic together give the Changed text for entered
    // objects, Graphic alone gives its text for others, Entered alone gives enteredOnly, and no
    // flag leaves the text empty.
    if (object.handle) {
        const bool isEntered = object.flags.Has(ObjectFlag::Entered);
        const auto* change = std::ranges::find_if(
            stateTexts, [&](const StateText& candidate) { return object.flags.Has(candidate.change); });
        if (change != std::end(stateTexts))
            text = isEntered ? change->ofEntered : change->ofOthers;
        else if (isEntered)
            text = enteredOnly;
    }
    // With no right to test, the sentence about changes is the whole text. Otherwise a refusal
    // follows it on a new line, or stands alone if there is no sentence.
    if (right_.IsEmpty())
        return text;
    if (const CQvError refusal = Database().CheckObjectRights(object, right_); refusal.IsError())
        text += (text.empty() ? "" : "\n") + refusal.GetMessage();
    return text;
}

void CRecordInfoDlg::Refresh(qv::EditedParts)
{
    // Everything is read anew, whichever parts changed. The object must have a code, which is
    // dereferenced at once; the table of the code may be missing and then leaves the group empty.
    const MapObject& object = Object();
    const CODESTC& code = *object.code;
    group_->setText(code.table ? ToQt(code.table->name) : QString());
    code_->setText(ToQt(std::to_string(code.number) + " " + code.name));
    description_->setText(ToQt(code.description));
    status_->setText(ToQt(FormatAttrValue(Database(), object, SystemField::Status)));
    // The first pair spells out its type, which the braces after it then share.
    for (const auto& [line, field] : {std::pair(identifier_, SystemField::Identifier),
                                      {created_, SystemField::CreationDate},
                                      {changed_, SystemField::ModificationDate}}) {
        line->setText(ToQt(object.ValueOf(field)));
        // setText leaves the cursor at the end; from the start, a value too long for the field
        // shows its beginning.
        line->setCursorPosition(0);
    }
    largestLabel_->setVisible(IsParcel(code));
    largest_->setVisible(IsParcel(code));
    if (IsParcel(code)) {
        // Worked out for parcels only. An error and a result that is not set end in the same
        // phrase, so no number appears that was not determined.
        const qv::Result<double> difference = GetDpMaxAreaObj(Database(), object);
        largest_->setText(difference.IsError() || !qv::IsSet(difference.value)
                              ? u"brak możliwości wyznaczenia"_s
                              : ToQt(qv::FormatFixed(difference.value, 0)) + u" m2"_s);
    }
    state_->setPlainText(ToQt(DescribeState()));
}
