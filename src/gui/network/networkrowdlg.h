// Enters or changes the rows of a network. New rows are entered one after the other, without opening the window again;
// of several rows at once only the mean errors can be changed.
#pragma once

#include "gui/network/networkpage.h"
#include "gui/register/gselectcode.h"
#include "gui/shell/gdialog.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/polish.h"
#include "qvcontrols/controls/coordinateedit.h"

#include <QCheckBox>
#include <QKeySequence>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include <algorithm>
#include <vector>

// The fields of the window come from qv::FieldsOf<Row>(), so one template serves every kind of
// row. The window works on its own copy, row_: accept() fills it from the controls, checks it and
// hands it to store_, the only way by which the caller's rows change. AddText and MakeValue list
// each control in edits_, and the later checks and the clearing walk that list.
template <typename Row>
class NetworkRowDlg : public CGDialog
{
public:
    // Enter keeps the window open after each stored row; the other two close it. ChangeSeveral
    // locks numbers and measured values, and leaves mean errors, codes and the first mark open.
    enum class Task
    {
        Enter,
        ChangeOne,
        ChangeSeveral
    };

    // `store` takes the row over; false keeps the window as it is.
    using Store = std::function<bool(const Row& row)>;

    // Coordinates of a computed point are only approximate, and may be missing.
    NetworkRowDlg(NetworkDesk& desk, Task task, Row row, Store store, QWidget* parent, bool isApproximate = false)
        : CGDialog(NumberOfWindow(), "networkRow", QStringLiteral("Dane"), parent), desk_(desk), task_(task),
          row_(std::move(row)), store_(std::move(store)), isApproximate_(isApproximate)
    {
        qv::Form form(this);
        AddFields(form);
        if constexpr (isSight)
            AddFirstMark(form);
        form.Buttons({MakeOk(QStringLiteral("Za&pisz")), MakeCancel(QStringLiteral("&Zamknij"))});
    }

    // After a change of several rows: how their mark is to be, when it is to be one.
    std::optional<bool> FirstMark() const { return firstMark_; }

    void accept() override
    {
        // Blanks have to go before Store() reads the controls, and Check() needs row_ as Store()
        // has filled it. If Store() fails, Check() does not run.
        RemoveBlanks();
        if (!Fields().Store() || !Check()) {
            // He was led to the faulty field. Also in a coordinate he types anew, not on.
            if (auto* faulty = qobject_cast<QLineEdit*>(focusWidget()))
                faulty->selectAll();
            return;
        }
        if constexpr (isSight)
            TakeFirstMark();
        // When store_ returns false, row_ and the controls stay as typed, so the row can be
        // corrected and sent again.
        if (!store_(row_))
            return;
        if (task_ != Task::Enter)
            return QDialog::accept();
        ClearForNext();
    }

private:
    using Field = qv::NetworkField<Row>;
    // Asks for the base class, so each row type derived from NetworkSight gets the mark, while
    // isPoint asks for one exact type.
    static constexpr bool isSight = std::is_base_of_v<qv::NetworkSight, Row>;
    static constexpr bool isPoint = std::is_same_v<Row, CONSTPNT_STC>;

    static WindowNumber NumberOfWindow()
    {
        using enum WindowNumber;
        // The edge is what remains: a new row type takes its window number unless it gets a branch
        // here.
        return isPoint                              ? NetworkPoint
               : isSight                            ? NetworkSight
               : std::is_same_v<Row, ANGLEDATA_STC> ? NetworkAngle
                                                    : NetworkEdge;
    }

    // Numbers first; each mean error stands beside its value.
    void AddFields(qv::Form& form)
    {
        const std::span<const Field> fields = qv::FieldsOf<Row>();
        for (const Field& field : fields)
            if (field.IsText())
                AddText(form, field);
        // A mean error is passed over because it was placed with the value just before it. Fields
        // in the order value, error, value give two rows: 0 with 1, then 2 alone. A mean error
        // without a value directly before it in the table would get no control.
        for (std::size_t i = 0; i < fields.size(); ++i) {
            if (fields[i].IsText() || fields[i].isError)
                continue;
            QLineEdit* value = MakeValue(fields[i]);
            value->setEnabled(task_ != Task::ChangeSeveral);
            QString label = Label(fields[i]);
            if (isApproximate_)
                label.replace(u':', QStringLiteral(" przybl.:"));
            // The test for the last field comes first, so that fields[i + 1] is never read past
            // the end.
            if (i + 1 == fields.size() || !fields[i + 1].isError) {
                form.Row(label, value);
                continue;
            }
            QLineEdit* error = MakeValue(fields[i + 1]);
            auto* errorLabel = new QLabel(Label(fields[i + 1]), this);
            // This label is made by hand, and without a buddy the letter in it would not lead to
            // the field.
            errorLabel->setBuddy(error);
            form.Row(label, value, errorLabel, error);
        }
    }

    void AddText(qv::Form& form, const Field& field)
    {
        // The control is bound to a member of row_: Store() writes there and Load() reads from it.
        QLineEdit* edit = Fields().Text(MakeEdit(field), row_.*field.Text(), {.maxLength = qv::NetworkTextLength});
        if (field.IsNumber())
            edit->setEnabled(task_ != Task::ChangeSeveral);
        edits_.push_back({field, edit});
        if (field.kind != qv::NetworkValue::Code) {
            form.Row(Label(field), edit);
            return;
        }
        // textEdited comes only from the user's typing, so the setText() inside does not call this
        // again. setText() also moves the caret to the end; without putting it back, a letter
        // typed in the middle of a code would throw the user out of place.
        connect(edit, &QLineEdit::textEdited, this, [edit](const QString& typed) {
            const int caret = edit->cursorPosition();
            edit->setText(ToQt(qv::ToUpper(FromQt(typed))));
            edit->setCursorPosition(caret);
        });
        auto* choose = Make<QPushButton>("chooseCode", QStringLiteral("&Kod..."));
        // When no code is chosen the field keeps its text. setText() does not raise textEdited, so
        // a chosen code goes in just as the register gives it.
        connect(choose, &QPushButton::clicked, this, [this, edit] {
            if (const auto code = qv::ChoosePointCode(desk_.Document().Register(), FromQt(edit->text()), this))
                edit->setText(ToQt(*code));
        });
        form.Row(Label(field), edit, choose);
    }

    // A letter leads to one field only, the first that has it.
    QString Label(const Field& field)
    {
        QString label = ToQt(field.label);
        const QKeySequence letter = QKeySequence::mnemonic(label);
        // Only the sign "&" goes, so a later field with the same letter keeps its wording and is
        // reached without a letter.
        if (letters_.contains(letter))
            label.remove(u'&');
        letters_.append(letter);
        return label;
    }

    template <typename Control = QLineEdit>
    Control* MakeEdit(const Field& field)
    {
        auto* edit = new Control(this);
        edit->setObjectName(ToQt(field.inFile));
        return edit;
    }

    QLineEdit* MakeValue(const Field& field)
    {
        using Control = std::conditional_t<isPoint, qv::CoordinateEdit, QLineEdit>;
        // Points get the coordinate control. edits_ knows it only as a QLineEdit, so
        // ClearForNext() has to cast it back.
        auto* edit = MakeEdit<Control>(field);
        // NotSet is the value that goes with an empty field; CheckPlace() and the change of
        // several rows ask for it with IsSet().
        Fields().Real(edit, row_.*field.Value(),
                      {.decimals = desk_.model.GetDecimals().Of(field.kind, field.isError), .empty = qv::NotSet});
        edit->setPlaceholderText(ToQt(field.hint));
        edits_.push_back({field, edit});
        if constexpr (isPoint) {
            edit->SetAppending(true);
            BeginCoordinate(*edit, field);
        }
        return edit;
    }

    // Neighbouring points differ in their last digits only.
    void BeginCoordinate(qv::CoordinateEdit& edit, const Field& field)
    {
        // No beginning where the coordinates are locked, or where they may be left out.
        if (task_ == Task::ChangeSeveral || isApproximate_)
            return;
        // Every value other than x takes the prefix of y, so a further value of a point would need
        // a case of its own. A missing prefix gives an empty beginning.
        const auto beginning =
            field.Value() == &CONSTPNT_STC::x ? desk_.Document().GetXEntryPrefix() : desk_.Document().GetYEntryPrefix();
        edit.SetBeginning(ToQt(beginning.value_or("")));
    }

    void AddFirstMark(qv::Form& form)
    {
        const bool isDirection = std::is_same_v<Row, DIRECTIONDATA_STC>;
        mark_ =
            Make<QCheckBox>("first", isDirection ? QStringLiteral("&Stanowisko") : QStringLiteral("Począ&tek ciągu"));
        // With several rows the box starts in the third state, which means that each row keeps its
        // own mark. A single row has only yes and no.
        mark_->setTristate(task_ == Task::ChangeSeveral);
        mark_->setCheckState(task_ == Task::ChangeSeveral ? Qt::PartiallyChecked
                             : row_.isFirst               ? Qt::Checked
                                                          : Qt::Unchecked);
        form.Row(mark_);
    }

    void TakeFirstMark()
    {
        // The third state is no answer: firstMark_ stays empty, and row_.isFirst stays as it was.
        if (mark_->checkState() == Qt::PartiallyChecked)
            return;
        firstMark_ = mark_->isChecked();
        row_.isFirst = *firstMark_;
    }

    // Documents have them between thousands, and mostly unbroken ones.
    void RemoveBlanks()
    {
        for (const auto& [field, edit] : edits_) {
            // In a number or a code a blank may be part of the text, so only values are cleaned
            // here. Check() deals with the blanks of point numbers.
            if (field.IsText())
                continue;
            QString number = edit->text();
            // isSpace() also knows the no-break space: "1 234 567.89" becomes "1234567.89" with
            // either kind of blank.
            number.removeIf([](QChar sign) { return sign.isSpace(); });
            // setText() resets the caret, the undo history and the modified flag, so it is called
            // only when a blank was really taken out.
            if (number != edit->text())
                edit->setText(number);
        }
    }

    bool Check()
    {
        // With several rows the numbers are locked, and empty where the rows differ, so the tests
        // below would refuse them. The code of a point stays open and is still checked.
        if (task_ == Task::ChangeSeveral)
            return !isPoint || CheckCode();
        for (const auto& [field, edit] : edits_) {
            if (!field.IsNumber())
                continue;
            std::string& number = row_.*field.Text();
            if (number.empty()) {
                qv::Refuse(edit, QStringLiteral("Nie uzupełniono pola 'Numer'."));
                return false;
            }
            // One that was read with blanks keeps them: without, it would be another point.
            if (task_ != Task::Enter && !edit->isModified())
                continue;
            // Changes row_ and not the control: "12 a" is stored as "12a", while the field still
            // shows what was typed.
            std::erase(number, ' ');
            if (!qv::TellRefusal(qv::CheckTypedText(number))) {
                qv::LeadTo(edit);
                return false;
            }
        }
        // Comes after the blanks are gone, since numbers are compared as they will be stored: "1
        // 2" and "12" typed into one new row are the same point.
        if (HasRepeatedPoint())
            return false;
        // The place goes first. Once it passes, the document remembers it, even if the code or
        // store_ is refused afterwards.
        if constexpr (isPoint)
            return CheckPlace() && CheckCode();
        return true;
    }

    // Compares the numbers within one row with each other, not with other rows. The views point
    // into row_, which must not change while they are in use. The user is led to the second of two
    // equal numbers.
    bool HasRepeatedPoint()
    {
        std::vector<std::string_view> numbers;
        for (const auto& [field, edit] : edits_) {
            if (!field.IsNumber())
                continue;
            const std::string& number = row_.*field.Text();
            if (std::ranges::find(numbers, number) != numbers.end()) {
                qv::Refuse(edit, QStringLiteral("Powtórzony punkt!"));
                return true;
            }
            numbers.push_back(number);
        }
        return false;
    }

    bool CheckPlace()
    {
        if constexpr (isPoint) {
            // One missing coordinate is enough to skip the test, and then nothing is remembered as
            // the last place either.
            if (isApproximate_ && (!qv::IsSet(row_.x) || !qv::IsSet(row_.y)))
                return true;
            if (!qv::CheckPlace(desk_, {row_.x, row_.y})) {
                // The check judges the pair, so the user is led to x whichever of the two is
                // wrong.
                qv::LeadTo(EditOf(&CONSTPNT_STC::x));
                return false;
            }
        }
        return true;
    }

    bool CheckCode()
    {
        if constexpr (isPoint)
            if (!qv::CheckPointCode(desk_, row_.code, row_.number)) {
                qv::LeadTo(edits_.front().edit);
                return false;
            }
        return true;
    }

    // Finds the control of a value by its member. Text fields are passed over, and the result is
    // null when no field stands for the member.
    template <typename Value>
    QLineEdit* EditOf(Value Row::*member) const
    {
        for (const auto& [field, edit] : edits_)
            if (!field.IsText() && field.Value() == member)
                return edit;
        return nullptr;
    }

    // Mean errors and codes are mostly the same in the next row.
    void ClearForNext()
    {
        // Changes row_ only; the controls follow with Load(). After a point 101 with a code, the
        // next row opens with the same code and no number.
        for (const auto& [field, edit] : edits_) {
            if (field.IsNumber())
                (row_.*field.Text()).clear();
            else if (!field.IsText() && !field.isError)
                row_.*field.Value() = qv::NotSet;
        }
        // The beginnings are put in after Load(), which fills the fields from the cleared row_.
        // They are asked for anew because CheckPlace() has just renewed the last coordinates.
        Fields().Load();
        if constexpr (isPoint)
            for (const auto& [field, edit] : edits_)
                if (!field.IsText())
                    BeginCoordinate(*qobject_cast<qv::CoordinateEdit*>(edit), field);
        // The box is not bound through Fields(), so Load() does not reset it. Rows without a mark
        // have no box.
        if (mark_)
            mark_->setChecked(false);
        for (const auto& [field, edit] : edits_)
            if (field.IsNumber())
                return qv::LeadTo(edit);
    }

    // Ties a control to a copy of its field. The control belongs to the window, its Qt parent, and
    // is not deleted through this pointer.
    struct Edit
    {
        Field field;
        QLineEdit* edit;
    };

    NetworkDesk& desk_;
    Task task_;
    Row row_;
    Store store_;
    bool isApproximate_;
    // These two letters belong to the buttons "Za&pisz" and "&Zamknij". Being listed from the
    // start, they are taken from any field that also wants them.
    QList<QKeySequence> letters_{QKeySequence::mnemonic(QStringLiteral("&p")),
                                 QKeySequence::mnemonic(QStringLiteral("&Z"))};
    std::vector<Edit> edits_;
    QCheckBox* mark_ = nullptr;
    // Empty until the box is taken in a definite state, so value_or() can tell "no" from "not
    // answered".
    std::optional<bool> firstMark_;
};
