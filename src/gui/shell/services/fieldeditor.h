// The control for one attribute value, by the type of its field: a line, a list that is filled when it opens, or a
// date.
//
//     auto* value = Make<qv::FieldEditor>("value");
//     value->SetField(field, [&] { return GetFieldValueList(database, object, field); });
//     value->SetText(FormatAttrValue(database, object, field.name));
//     ... value->GetText() ...
#pragma once

#include "core/database/objecttypes.h"

#include <QWidget>

#include <functional>
#include <string>
#include <vector>

class CQvDateTimeCtrl;
class QHBoxLayout;

namespace qv {

class CoordinateEdit;

class FieldEditor : public QWidget
{
    Q_OBJECT

public:
    using Offer = std::function<std::vector<std::string>()>;

    explicit FieldEditor(QWidget* parent = nullptr);

    // An empty control. `offer` is asked each time that the list opens.
    void SetField(const FIELDDEFSTC& field, Offer offer = {});
    // Only shows: every value is a text then.
    void SetReadOnly(const FIELDDEFSTC& field);
    // Fills the list now and proposes what begins like the typed text.
    void Complete();

    // Offered in an empty field for the user to go on with; no value yet.
    void SetBeginning(std::string_view digits);
    // As lists show values; dates begin with the year.
    void SetText(std::string_view text);
    std::string GetText() const;
    // Stands in place of a value until one is entered. None: an empty value.
    void SetNilReason(NILREASON reason);
    NILREASON GetNilReason() const { return reason_; }

    // The user comes to the value: a nil reason makes room for one, and typing replaces the old text.
    void Enter();

signals:
    void edited(); // by the user
    void chosen(); // a whole value at once, from a list or a calendar; after edited

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    class List;

    template <typename Control, typename... Arguments>
    Control* Make(const char* name, Arguments&&... arguments);
    CoordinateEdit* Edit();
    void ShowControl();
    void Show(QWidget* control);
    void Chosen();

    QHBoxLayout* row_;
    const FIELDDEFSTC* field_ = nullptr;
    bool isReadOnly_ = false;
    NILREASON reason_ = NILREASON::None;
    // Made when first needed: a form has hundreds of them.
    CoordinateEdit* edit_ = nullptr;
    List* list_ = nullptr;
    CQvDateTimeCtrl* date_ = nullptr;
    QWidget* shown_ = nullptr;
};

} // namespace qv
