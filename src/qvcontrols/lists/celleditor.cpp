/*
 * Lets a value be typed or chosen over a cell of a list and hands it to that list. Open shows the
 * field of a derived editor and begins to watch keys and focus; whatever finishes the editing runs
 * through End. Unless it is cancelled, End has the value checked by Problem, read into edit_ by
 * ReadValue and offered to the list by TakeCell. Then the editor hides, has itself deleted later
 * and emits ended. Messages and lookups may change the list or end the editor meanwhile, so End
 * and OnButton ask through StayOpen and stop when its answer is empty.
 */
#include "qvcontrols/lists/celleditor.h"

#include "qvcommon/base/checkvalue.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/controls/qvcombobox.h"
#include "qvcontrols/dialogs/leading.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/kit/program.h"
#include "qvcontrols/lists/qvlistctrlex.h"

#include <QApplication>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLineEdit>
#include <QSignalBlocker>
#include <QTimer>
#include <QToolButton>
#include <QValidator>

#include <algorithm>
#include <memory>

using namespace Qt::StringLiterals;

namespace qv {

// Being a child of the viewport, the editor shares the coordinates of visualRect and is clipped
// with the rows.
CellEditor::CellEditor(CQvListCtrlEx& list, const CellEdit& edit) : QWidget(list.viewport()), list_(list), edit_(edit)
{
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->setSpacing(0);
    setAutoFillBackground(true);
}

// Losing the focus at the very end must reach nobody any more.
CellEditor::~CellEditor()
{
    // QObject would drop the connection only in its own destructor, after that of QWidget has
    // given up the focus.
    qApp->disconnect(this);
}

void CellEditor::Open()
{
    // Not done in the constructor: the fields are made by the derived classes, and Begin is
    // virtual. The focus is watched last, so that taking it here does not count as a change.
    for (QWidget* part : findChildren<QWidget*>())
        part->installEventFilter(this);
    FollowCell();
    show();
    focusProxy()->setFocus();
    Begin();
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) { OnFocusChanged(now); });
}

void CellEditor::FollowCell()
{
    // A cell may be lower or narrower than its field needs.
    const QRect cell = list_.visualRect(list_.model()->index(edit_.row, edit_.column));
    // The field is centred on its cell and then pushed back into the viewport. A cell 80 wide at
    // 270 in a viewport of 300 gets its field at 300 - 80 = 220. The limit of 0 comes last, so a
    // field larger than the viewport still shows its beginning.
    const QSize size = cell.size().expandedTo({minimumSizeHint().width(), sizeHint().height()});
    const int left = std::min(cell.left(), parentWidget()->width() - size.width());
    const int top = std::min(cell.center().y() - size.height() / 2, parentWidget()->height() - size.height());
    setGeometry({QPoint(std::max(left, 0), std::max(top, 0)), size});
}

void CellEditor::MoveTo(int row)
{
    edit_.row = row;
    FollowCell();
}

bool CellEditor::FinishBefore(const QWidget& button)
{
    // Taking the value may show messages or close the window, so the window is held weakly and the
    // editor is looked up again afterwards.
    const QPointer<QWidget> window(button.window());
    const auto findOpen = [&]() -> CellEditor* {
        for (CellEditor* editor : window->findChildren<CellEditor*>()) // also those of windows that it opened
            if (editor->edit_.end == CellEdit::Editing && editor->window() == window)
                return editor;
        return nullptr;
    };
    CellEditor* const editor = findOpen();
    // A button inside the editor, such as "...", works on the open value and must not end it.
    if (!editor || editor->isAncestorOf(&button))
        return true;
    const int openedBefore = Program().openedWindows;
    // While this is false, a LeaveOnceClicked that still waits does nothing either.
    editor->isLeft_ = false; // the click took the keyboard, and a refused value gets it back
    editor->End(CellEdit::AcceptedForButton);
    // A changed count means that a window came up meanwhile, and an editor still open that the
    // value was refused; in both cases the button must not act.
    return openedBefore == Program().openedWindows && (!window || !findOpen());
}

bool CellEditor::IsOurs(const QObject* receiver, const QKeyEvent& key) const
{
    const bool isOnButton = qobject_cast<const QToolButton*>(receiver);
    switch (key.key()) {
    case Qt::Key_Escape:
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
        return true;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        return !isOnButton && !key.modifiers().testFlag(Qt::ControlModifier); // with it, the window acts
    case Qt::Key_Up:
    case Qt::Key_Down:
        // Alt+Down stays free for the shortcut of the "..." button.
        return IsLeftByArrows() && !key.modifiers().testFlag(Qt::AltModifier);
    default:
        return false;
    }
}

bool CellEditor::eventFilter(QObject* receiver, QEvent* event)
{
    // Qt asks with ShortcutOverride first whether the widget wants the key. Once that is accepted,
    // the same key comes again as KeyPress, and that is where it takes effect.
    if (event->type() == QEvent::ShortcutOverride || event->type() == QEvent::KeyPress) {
        const auto& key = static_cast<const QKeyEvent&>(*event);
        if (IsOurs(receiver, key) && event->type() == QEvent::ShortcutOverride) {
            event->accept(); // else the dialog would close
            return true;
        }
        if (IsOurs(receiver, key))
            return HandleKey(key.key());
    }
    return QWidget::eventFilter(receiver, event);
}

bool CellEditor::HandleKey(int key)
{
    switch (key) {
    case Qt::Key_Escape:
        End(CellEdit::Cancelled);
        return true;
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
        End(key == Qt::Key_Tab ? CellEdit::AcceptedByTab : CellEdit::AcceptedByBackTab);
        return true;
    case Qt::Key_Up:
    case Qt::Key_Down:
        End(key == Qt::Key_Up ? CellEdit::AcceptedByUp : CellEdit::AcceptedByDown);
        return true;
    // Of the keys that IsOurs lets through, Return and Enter are left.
    default:
        End(CellEdit::Accepted);
        return true;
    }
}

// Lists that drop down and menus belong to the editor although they are windows. Whoever answers a question or looks
// something up in another program comes back.
void CellEditor::OnFocusChanged(const QWidget* now)
{
    if (stayOpen_ || !now || QApplication::activePopupWidget())
        return;
    const bool isInOtherWindow = now->window() != window();
    if (isInOtherWindow && now->window()->isModal())
        return;
    // Only the step from inside to outside starts a timer; moving on between other widgets starts
    // no second one. When the focus comes back, the flag falls and the waiting call finds nothing
    // to do.
    const bool wasLeft = std::exchange(isLeft_, now != this && !isAncestorOf(now));
    // A desktop may give another window the keyboard some time before the click that asked for it.
    constexpr int untilClick = 100; // milliseconds
    if (isLeft_ && !wasLeft)
        QTimer::singleShot(isInOtherWindow ? untilClick : 0, this, &CellEditor::LeaveOnceClicked);
}

// A message in the middle of a click would swallow it, and one above the question that it brought would confuse.
void CellEditor::LeaveOnceClicked()
{
    constexpr int pauseBetweenLooks = 10; // milliseconds
    const QWidget* question = QApplication::activeModalWidget();
    // The editor's own window may be modal itself and is then no question.
    const bool isAsked = (question && question != window()) || QApplication::activePopupWidget();
    if (!isLeft_)
        return;
    // Looks again every 10 milliseconds until the question is answered and the mouse button is up.
    if (isAsked || QGuiApplication::mouseButtons() != Qt::NoButton)
        QTimer::singleShot(pauseBetweenLooks, this, &CellEditor::LeaveOnceClicked);
    else
        Leave();
}

void CellEditor::Leave()
{
    // In a window that is hidden already, the value is dropped without a check or a message.
    End(window()->isVisible() ? CellEdit::AcceptedByLeaving : CellEdit::Cancelled);
}

void CellEditor::GiveWay()
{
    // If the user has left, the value is offered to the list now instead of after the timer. If he
    // is still inside, what he typed is dropped.
    if (isLeft_)
        Leave();
    else
        GiveUp();
}

bool CellEditor::IsTaken(CellEdit::End end)
{
    if (const QString problem = Problem(); !problem.isEmpty()) {
        QvMessageBox(problem, {.parent = &list_});
        return false;
    }
    ReadValue();
    // The list gets a copy that carries the way out. edit_ itself stays at Editing until the
    // answer is there, because StayOpen takes anything else for an editor that has ended.
    CellEdit typed = edit_;
    typed.end = end;
    return list_.TakeCell(typed);
}

void CellEditor::End(CellEdit::End end)
{
    const bool isAccepted = end != CellEdit::Cancelled;
    // A second end does nothing, and while a window of the editor is open only cancelling gets
    // through.
    if (edit_.end != CellEdit::Editing || (stayOpen_ && isAccepted))
        return;
    // Three answers: true for taken, false for refused or cancelled, and nothing when the editor
    // was ended or deleted while asking. In the last case no member may be touched.
    const std::optional<bool> isTaken = isAccepted ? StayOpen([&] { return IsTaken(end); }) : false;
    if (!isTaken)
        return;
    // A refused value keeps the editor open, except when the user has left: then it goes on below
    // and ends as Cancelled.
    if (isAccepted && !*isTaken && end != CellEdit::AcceptedByLeaving) {
        activateWindow();
        return LeadTo(focusProxy());
    }
    edit_.end = *isTaken ? end : CellEdit::Cancelled;
    // Makes OnFocusChanged ignore the focus moves that follow from here on.
    stayOpen_ = true;
    // Somebody who clicked elsewhere wants to stay there.
    if (isAncestorOf(window()->focusWidget()))
        list_.setFocus();
    hide();
    // End is often called from a key or signal handler of the editor's own fields, which must
    // return before they are deleted.
    deleteLater();
    emit ended(edit_);
}

TextCellEditor::TextCellEditor(CQvListCtrlEx& list, const CellEdit& edit, CellType type, Kind kind)
    : CellEditor(list, edit), type_(type), field_(new QLineEdit(this))
{
    // edit.row counts the rows as they are shown; GetIndex gives the number by which the list
    // finds the data.
    const CellEditText text = list.GetDisplayInfo4Edit(list.GetIndex(edit.row), edit.column);
    edit_.text = text.text;
    caretAtEnd_ = text.caretAtEnd;
    field_->setText(ToQt(text.text));
    field_->setReadOnly(kind == OnlyButton);
    layout()->addWidget(field_);
    setFocusProxy(field_);
    // textEdited reports typing and not setText, so the correction in OnTyped does not call
    // itself.
    connect(field_, &QLineEdit::textEdited, this, &TextCellEditor::OnTyped);
    if (kind == Plain)
        return;
    button_ = new QToolButton(this);
    button_->setText(u"..."_s);
    button_->setShortcut(Qt::ALT | Qt::Key_Down);
    button_->setToolTip(u"Wybierz z listy (Alt+strzałka w dół)"_s);
    // Whoever types without looking counts the cells: Tab leads from one to the next, past the button.
    button_->setFocusPolicy(kind == OnlyButton ? Qt::StrongFocus : Qt::NoFocus);
    layout()->addWidget(button_);
    connect(button_, &QToolButton::clicked, this, &TextCellEditor::OnButton);
    // The text is read-only here, so the button takes the keyboard; Open and End go by the focus
    // proxy.
    if (kind == OnlyButton)
        setFocusProxy(button_);
}

void TextCellEditor::Begin()
{
    if (caretAtEnd_)
        field_->end(false);
    else
        field_->selectAll();
}

// Numbers may be typed with the decimal comma.
std::string TextCellEditor::Typed() const
{
    const std::string text = FromQt(field_->text());
    // "3,5" becomes "3.5" in a column of real numbers; in other columns the comma stays and is
    // checked as typed.
    return type_ == CellType::Real ? qv::WithPoint(text) : text;
}

void TextCellEditor::ReadValue()
{
    edit_.text = Typed();
}

QString TextCellEditor::Problem() const
{
    if (!IsInCodePage(field_->text()))
        return u"Tekst zawiera znaki, których program nie może zapisać."_s;
    const std::string text = Typed();
    if (text.empty() || type_ == CellType::Text)
        return {};
    if (type_ == CellType::Integer)
        return CheckValueStr(text, ValueLong) ? QString() : u"Wprowadź liczbę całkowitą!"_s;
    return CheckValueStr(text, ValueDouble) ? QString() : u"Wprowadź liczbę."_s;
}

void TextCellEditor::OnTyped()
{
    const std::string typed = FromQt(field_->text());
    // setText moves the caret to the end, so the field is left alone unless the list changed the
    // text.
    if (const std::string text = list_.OnEditCtrlUpdate(edit_.row, edit_.column, typed); text != typed)
        field_->setText(ToQt(text));
}

void TextCellEditor::OnButton()
{
    CellEdit edit = edit_;
    edit.text = Typed();
    // The list works on a local copy and is captured by itself, so the call needs nothing of the
    // editor should that be deleted meanwhile. The copy's text goes into the field only when the
    // answer is true.
    const std::optional<bool> changed = StayOpen([&, &list = list_] { return list.OnButton1(edit); });
    if (!changed)
        return;
    if (*changed)
        field_->setText(ToQt(edit.text));
    activateWindow();
    focusProxy()->setFocus();
}

class ComboCellEditor::Combo : public CQvComboBox
{
public:
    explicit Combo(ComboCellEditor& editor) : CQvComboBox(&editor), editor_(editor) {}

protected:
    void OnDropdown() override { editor_.OnDropDown(); }

private:
    ComboCellEditor& editor_;
};

ComboCellEditor::ComboCellEditor(CQvListCtrlEx& list, const CellEdit& edit, std::vector<std::string> values,
                                 bool closedList)
    : CellEditor(list, edit), values_(std::move(values)), combo_(new Combo(*this))
{
    combo_->setEditable(!closedList);
    // Enter would otherwise add typed text as an item, and the items would no longer match values_
    // by index.
    combo_->setInsertPolicy(QComboBox::NoInsert);
    layout()->addWidget(combo_);
    setFocusProxy(combo_);
    edit_.text = list.GetDisplayInfo(list.GetIndex(edit.row), edit.column).text;
    Fill(edit_.text);
    // A closed list has no line edit to connect to.
    if (!closedList)
        connect(combo_->lineEdit(), &QLineEdit::textEdited, this, [this] { typed_ = true; });
    connect(combo_, &QComboBox::activated, this, [this] { typed_ = false; });
}

void ComboCellEditor::Fill(std::string_view text)
{
    combo_->clear();
    for (const std::string& value : values_)
        combo_->addItem(ToQt(value));
    const auto found = std::ranges::find(values_, text);
    // Items and values_ share their order: with "A", "B", "C", the text "B" selects 1, and "D"
    // gives -1, nothing chosen.
    combo_->setCurrentIndex(found == values_.end() ? -1 : int(found - values_.begin()));
}

void ComboCellEditor::Begin()
{
    if (combo_->isEditable())
        combo_->lineEdit()->selectAll();
    else
        combo_->showPopup();
}

void ComboCellEditor::OnDropDown()
{
    // Read before Fill clears the box. Text that is not among the new values would be lost there,
    // so it is put back afterwards.
    const std::string text = FromQt(combo_->currentText());
    if (auto values = list_.OnDropDown(edit_.column, text, typed_)) {
        values_ = std::move(*values);
        Fill(text);
        if (combo_->isEditable())
            combo_->setEditText(ToQt(text));
    }
}

void ComboCellEditor::ReadValue()
{
    const int index = combo_->currentIndex();
    // In an editable box the index may still point to an earlier choice after typing. With "Ab"
    // chosen at 1 and "Abc" typed, the texts differ, so comboIndex becomes -1 and the typed text
    // counts.
    const bool chosen = index >= 0 && (!combo_->isEditable() || combo_->currentText() == combo_->itemText(index));
    edit_.comboIndex = chosen ? index : -1;
    edit_.text = chosen ? values_[std::size_t(index)] : combo_->isEditable() ? FromQt(combo_->currentText()) : "";
}

DateCellEditor::DateCellEditor(CQvListCtrlEx& list, const CellEdit& edit, CQvDateTimeCtrl::FormatType format,
                               bool allowEmpty)
    : CellEditor(list, edit), field_(new CQvDateTimeCtrl(format, allowEmpty, this))
{
    edit_.text = list.GetDisplayInfo(list.GetIndex(edit.row), edit.column).text;
    CQvDateTime date(edit_.text);
    // A field that may not be empty starts with the present moment when the cell holds no date.
    if (date.IsNull() && !allowEmpty)
        date.SetCurrentDateTime();
    field_->SetDateTime(date);
    layout()->addWidget(field_);
    setFocusProxy(field_);
}

void DateCellEditor::ReadValue()
{
    edit_.text = field_->GetDateTime().ToText();
}

} // namespace qv
