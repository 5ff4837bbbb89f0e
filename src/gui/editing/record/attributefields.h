// The attributes of an edited object on the screen: a row for each, with a control of its type. A typed value goes into
// the object when the user leaves its field; one that is refused stays as typed, and nothing is stored until it is
// right.
#pragma once

#include "core/editing/attributeform.h"
#include "gui/shell/services/fieldeditor.h"

#include <QPointer>
#include <QScrollArea>

#include <functional>
#include <optional>

class QGridLayout;
class QToolButton;

namespace qv {

class AttributeFields : public QScrollArea
{
    Q_OBJECT

public:
    using Beginning = std::function<std::string(const FIELDDEFSTC& field)>;

    // `beginning` stands in an empty field for the user to go on with; it is no value yet.
    AttributeFields(AttributeForm& form, Beginning beginning, QWidget* parent = nullptr);
    ~AttributeFields() override;

    // The form has other rows, or belongs to another object: what was typed for the last one is forgotten. Controls
    // stay when the rows are the same.
    void ShowForm();
    // Values may have changed; what the user is typing stays.
    void ShowValues();
    // Every typed value goes into the object. Else FocusFault leads to the one that is refused.
    bool TakeTyped();
    // The same, and nothing that is required is missing.
    bool Commit();
    void FocusFault();
    void FocusRow(std::size_t row);
    // Where the user begins. When every value is there no field has the keyboard, so that no key replaces one.
    void FocusFirstEmpty();
    void FocusField(std::string_view name);
    // The one that a message about the object names first, by its label in quotes.
    void FocusNamed(std::string_view message);

protected:
    void hideEvent(QHideEvent* event) override;

private:
    struct Line
    {
        FieldEditor* value = nullptr;
        QToolButton* reasons = nullptr;
        bool isTyped = false; // and not in the object yet
    };
    struct Fault
    {
        std::size_t row;
        CQvError error; // none: a required value is missing
    };

    void MakeLines();
    void MakeLine(QGridLayout& grid, std::size_t row);
    void MakeButton(QGridLayout& grid, std::size_t row);
    QWidget* MakeMarks(const FormRow& row);
    std::optional<std::size_t> RowOf(const QWidget* widget) const;

    template <typename Wanted>
    bool FocusFirst(Wanted isWanted);
    void FocusMoved(QWidget*, QWidget* to);
    void Enter(std::size_t row);
    void Leave(std::size_t row);
    void ShowValue(std::size_t row);
    void Typed(std::size_t row);
    bool CommitRow(std::size_t row);
    void CommitTyped();
    void TellLater();

    void ChooseReason(std::size_t row);
    void ChangeGroup(std::size_t row);

    AttributeForm& form_;
    Beginning beginning_;
    std::vector<FormRow> shown_;
    std::vector<Line> lines_;
    std::optional<std::size_t> current_; // where the user is
    std::optional<Fault> fault_;         // not told yet
};

} // namespace qv
