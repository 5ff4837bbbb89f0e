/*
 * Edits the format from which the name of an object is made, for one code or for a whole table.
 * The constructors gather the fields that may be used and LayOut lists them; a double click or the
 * button for text appends a piece to the format. Apply checks the typed format against the code or
 * table and keeps it if it passes.
 */
#include "gui/register/gtableproperty.h"

#include "core/attributes/objectdescformat.h"
#include "qvcommon/text/qttext.h"

#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

const QString title = u"Definicja nazwy obiektu"_s;

} // namespace

CGTableProperty::CGTableProperty(const CGCodeRegister& codes, const CODESTC& code, std::string format, QWidget* parent)
    : CGDialog(WindowNumber::TableProperty, "nameFormat", title, parent), codes_(codes), code_(&code),
      format_(std::move(format))
{
    // A code offers the fields of its table that are marked OfTable, followed by its own; the
    // table may be missing. The other constructor offers all fields of the table.
    if (code.table)
        for (const FIELDDEFSTC& field : code.table->fields)
            if (field.flags.Has(FieldFlag::OfTable))
                fields_.push_back(&field);
    for (const FIELDDEFSTC& field : code.fields)
        fields_.push_back(&field);
    LayOut();
}

CGTableProperty::CGTableProperty(const CGCodeRegister& codes, const TABLESTC& table, std::string format,
                                 QWidget* parent)
    : CGDialog(WindowNumber::TableProperty, "nameFormat", title, parent), codes_(codes), table_(&table),
      format_(std::move(format))
{
    for (const FIELDDEFSTC& field : table.fields)
        fields_.push_back(&field);
    LayOut();
}

void CGTableProperty::LayOut()
{
    edit_ = Make<QLineEdit>("format", ToQt(format_));
    edit_->setMaxLength(255);
    list_ = Make<QListWidget>("fields");
    auto* addText = Make<QPushButton>("addText", u"&Dodaj tekst"_s);
    // The list has the order of fields_, so the current row of the list serves as the index into
    // it on a double click.
    for (const FIELDDEFSTC* field : fields_)
        list_->addItem(ToQt(field->label + " - " + field->name));
    list_->setMinimumWidth(fontMetrics().averageCharWidth() * 55);
    qv::Form form(this);
    form.Row(u"&Format nazwy:"_s, edit_);
    form.Text(u"&Nazwy pól:"_s)->setBuddy(list_);
    form.Row(list_);
    form.Buttons({addText, MakeOk(), MakeCancel()});
    connect(list_, &QListWidget::itemDoubleClicked, this,
            [this] { Append(ToQt(fields_[std::size_t(list_->currentRow())]->name)); });
    connect(addText, &QPushButton::clicked, this, &CGTableProperty::AddText);
}

void CGTableProperty::Append(const QString& piece)
{
    const QString text = edit_->text();
    // Pieces are parted by commas: "a" and "b" give "a,b", and so do "a," and "b". An empty format
    // gets no comma.
    edit_->setText(text + (text.isEmpty() || text.endsWith(u',') ? u""_s : u","_s) + piece);
}

// What is typed next takes the place of the words between the quotes.
void CGTableProperty::AddText()
{
    const QString words = u"DOWOLNY TEKST"_s;
    Append(u'\'' + words + u'\'');
    edit_->setFocus();
    // Counted from the end, because a format may stand before it. In an empty field the text has
    // 15 characters and the words 13, so the selection starts at 15 - 13 - 1 = 1, behind the first
    // quote.
    edit_->setSelection(int(edit_->text().size() - words.size() - 1), int(words.size()));
}

CQvError CGTableProperty::Apply()
{
    const std::string typed = FromQt(edit_->text());
    const CQvDescriptionFormat format(typed);
    // The first constructor sets code_ and the second table_, so code_ decides which check
    // applies.
    if (CQvError error =
            code_ ? CheckDescFormatForCode(codes_, *code_, format) : CheckDescFormatForTable(codes_, *table_, format);
        error.IsError())
        return error;
    // Stored after the check, so a refused format leaves the earlier one in place.
    format_ = typed;
    return {};
}
