// The small field that lies over a cell while it is edited. The list starts it; see CQvListCtrlEx::StartEditCtrl.
#pragma once

#include "qvcontrols/controls/datetimectrl.h"
#include "qvcontrols/lists/celledit.h"

#include <QPointer>
#include <QWidget>

#include <optional>
#include <utility>
#include <vector>

class CQvListCtrlEx;
class QLineEdit;
class QToolButton;

namespace qv {

class CellEditor : public QWidget
{
    Q_OBJECT

public:
    CellEditor(CQvListCtrlEx& list, const CellEdit& edit);
    ~CellEditor() override;

    // Shows the editor and gives it the focus.
    void Open();
    // Lies over its cell again, after columns changed.
    void FollowCell();
    // The user is elsewhere. A refused value is told once and given up, so that he can stay there.
    void Leave();
    bool IsLeft() const { return isLeft_; }
    // Another cell is about to be edited.
    void GiveWay();
    // The rows are others now.
    void GiveUp() { End(CellEdit::Cancelled); }
    // Its row stands elsewhere now.
    void MoveTo(int row);

    // Has the cell that is open beside the button take its value, before the button acts. False when there is something
    // to correct or to answer first.
    static bool FinishBefore(const QWidget& button);

signals:
    void ended(const CellEdit& edit);

protected:
    virtual void Begin() {}
    virtual void ReadValue() = 0;
    // What is wrong with the value; empty when nothing is.
    virtual QString Problem() const { return {}; }
    // The arrows lead to the rows above and below, unless they change the value.
    virtual bool IsLeftByArrows() const { return false; }

    // A refused value stays open with what was typed, for whoever is still there.
    void End(CellEdit::End end);
    // Leaving the editor does not end it while a window that it opened itself is shown. Nothing when the editor is gone
    // afterwards: such a window may change the list.
    template <typename Ask>
    auto StayOpen(Ask ask) -> std::optional<decltype(ask())>
    {
        const QPointer<CellEditor> self(this);
        const bool before = std::exchange(stayOpen_, true);
        auto answer = ask();
        if (!self || edit_.end != CellEdit::Editing)
            return std::nullopt;
        stayOpen_ = before;
        return answer;
    }

    bool eventFilter(QObject* receiver, QEvent* event) override;

    CQvListCtrlEx& list_;
    CellEdit edit_;

private:
    bool IsOurs(const QObject* receiver, const QKeyEvent& key) const;
    bool HandleKey(int key);
    void OnFocusChanged(const QWidget* now);
    void LeaveOnceClicked();
    bool IsTaken(CellEdit::End end);

    bool stayOpen_ = false;
    bool isLeft_ = false;
};

// A text or a number, with a "..." button on request.
class TextCellEditor : public CellEditor
{
    Q_OBJECT

public:
    enum Kind
    {
        Plain,
        WithButton,
        OnlyButton // the text cannot be typed
    };
    TextCellEditor(CQvListCtrlEx& list, const CellEdit& edit, CellType type, Kind kind);

protected:
    bool IsLeftByArrows() const override { return true; }
    void Begin() override;
    void ReadValue() override;
    QString Problem() const override;

private:
    std::string Typed() const;
    void OnTyped();
    void OnButton();

    CellType type_;
    QLineEdit* field_;
    QToolButton* button_ = nullptr;
    bool caretAtEnd_;
};

// One of several texts; unless the list is closed, others may be typed.
class ComboCellEditor : public CellEditor
{
    Q_OBJECT

public:
    ComboCellEditor(CQvListCtrlEx& list, const CellEdit& edit, std::vector<std::string> values, bool closedList);

protected:
    void Begin() override;
    void ReadValue() override;

private:
    class Combo;

    void Fill(std::string_view text);
    void OnDropDown();

    std::vector<std::string> values_;
    Combo* combo_;
    bool typed_ = false;
};

class DateCellEditor : public CellEditor
{
    Q_OBJECT

public:
    DateCellEditor(CQvListCtrlEx& list, const CellEdit& edit, CQvDateTimeCtrl::FormatType format, bool allowEmpty);

protected:
    void ReadValue() override;

private:
    CQvDateTimeCtrl* field_;
};

} // namespace qv
