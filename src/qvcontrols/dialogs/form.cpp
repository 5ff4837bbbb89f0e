/*
 * Builds the content of a window as rows of one QFormLayout. The Row templates gather their
 * controls into a list for AddRow, which passes several controls to SideBySide and, in a labelled
 * row, keeps a lone choice narrow. Group and Columns create widgets with a Form of their own,
 * filled in the same manner. A Form holds only pointers to the window and its layout, so it can be
 * copied or dropped while the widgets live on.
 */
#include "qvcontrols/dialogs/form.h"

#include "qvcontrols/dialogs/leading.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>

#include <algorithm>

namespace {

// The text of a label as a name: without the mark of the letter and the colon.
QString PlainName(QString label)
{
    // The second trimming takes a blank before the colon: "&Skala :" becomes "Skala :", then
    // "Skala ", then "Skala".
    label = label.remove(u'&').trimmed();
    if (label.endsWith(u':'))
        label.chop(1);
    return label.trimmed();
}

// A combo box that can be edited counts as a field and keeps its full width.
bool IsChoice(const QWidget* control)
{
    const auto* combo = qobject_cast<const QComboBox*>(control);
    return combo && !combo->isEditable();
}

// A few short values look lost in a box as wide as the window.
QHBoxLayout* Bounded(QWidget* choice)
{
    constexpr int letters = 60;
    // The limit gives way to the size hint, or long entries would be cut off.
    choice->setMaximumWidth(std::max(choice->fontMetrics().averageCharWidth() * letters, choice->sizeHint().width()));
    auto* row = new QHBoxLayout;
    row->setSpacing(0);
    // The factor 1 lets the choice grow up to its maximum before the stretch behind it, with
    // factor 0, takes the rest.
    row->addWidget(choice, 1);
    row->addStretch();
    return row;
}

// The first control that can be typed into becomes the field for all buttons of the row, on either
// side of it. Without one, nothing is connected.
void SetChoices(const QList<QWidget*>& controls)
{
    const auto field = std::ranges::find_if(controls, qv::IsTypedInto);
    if (field == controls.end())
        return;
    for (auto control = controls.begin(); control != controls.end(); ++control)
        if (auto* choice = qobject_cast<QAbstractButton*>(*control)) {
            // Must come before the focus policy is set below: it takes the Tab key from a button
            // with a letter, and a check box in front of the field gets it back.
            qv::SetChoiceFor(choice, *field);
            // Decides whether there is anything to type at all.
            if (control < field && qobject_cast<QCheckBox*>(choice))
                choice->setFocusPolicy(Qt::StrongFocus);
        }
}

QHBoxLayout* SideBySide(const QList<QWidget*>& controls)
{
    SetChoices(controls);
    auto* row = new QHBoxLayout;
    bool oneGrows = false;
    for (QWidget* control : controls) {
        row->addWidget(control);
        // Fields one below the other end alike, whatever their units.
        if (const auto* unit = qobject_cast<QLabel*>(control); unit && unit->text().startsWith(u'['))
            control->setMinimumWidth(unit->fontMetrics().horizontalAdvance(QStringLiteral("[m2]")));
        oneGrows = oneGrows || control->sizePolicy().expandingDirections().testFlag(Qt::Horizontal);
        if (auto* button = qobject_cast<QPushButton*>(control)) {
            // Enter in the field beside such a button means OK, not the button.
            button->setAutoDefault(false);
            if (const QString text = button->text(); text == u"..." || text == u">")
                button->setMaximumWidth(
                    std::max(button->sizeHint().height() * 3 / 2, button->minimumSizeHint().width()));
        }
    }
    // Without a control that grows, the stretch keeps them together at the left instead of
    // spreading them.
    if (!oneGrows)
        row->addStretch();
    return row;
}

} // namespace

// The layout installs itself in the window, which must not have one yet.
qv::Form::Form(QWidget* window) : window_(window), rows_(new QFormLayout(window))
{
    rows_->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
    rows_->setLabelAlignment(Qt::AlignLeft | Qt::AlignVCenter);
}

void qv::Form::AddRow(const QString& label, const QList<QWidget*>& controls)
{
    auto* text = new QLabel(label, window_);
    // The list must not be empty, as its first control is taken unchecked.
    text->setBuddy(controls.front());
    // A name that a control already has is kept; the others in the row share that of the label.
    for (QWidget* control : controls)
        if (control->accessibleName().isEmpty())
            control->setAccessibleName(PlainName(label));
    if (controls.size() == 1 && IsChoice(controls.front()))
        rows_->addRow(text, Bounded(controls.front()));
    else if (controls.size() == 1)
        rows_->addRow(text, controls.front());
    else
        rows_->addRow(text, SideBySide(controls));
}

void qv::Form::AddRow(const QList<QWidget*>& controls)
{
    if (controls.size() == 1)
        rows_->addRow(controls.front());
    else
        rows_->addRow(SideBySide(controls));
}

QLabel* qv::Form::Text(const QString& text)
{
    auto* label = new QLabel(text, window_);
    label->setWordWrap(true);
    rows_->addRow(label);
    return label;
}

qv::Form qv::Form::Group(const QString& title)
{
    auto* group = new QGroupBox(title, window_);
    rows_->addRow(group);
    return Form(group);
}

QList<qv::Form> qv::Form::Columns(int count)
{
    auto* row = new QHBoxLayout;
    QList<Form> columns;
    for (int i = 0; i < count; ++i) {
        auto* column = new QWidget(window_);
        row->addWidget(column, 1);
        columns.append(Form(column));
        // Otherwise the margins of each column would add to those of the window and its rows would
        // stand further in.
        columns.back().rows_->setContentsMargins({});
    }
    rows_->addRow(row);
    return columns;
}

void qv::Form::Buttons(const QList<QAbstractButton*>& buttons)
{
    auto* row = new QHBoxLayout;
    row->setObjectName(QStringLiteral("buttons"));
    row->addStretch();
    for (QAbstractButton* button : buttons)
        row->addWidget(button, 0, Qt::AlignBottom);
    rows_->addRow(row);
}
