// The attributes of an edited object as a form: which rows it has, what stands in them, and what a typed value does.
#pragma once

#include "core/attributes/attributeconfig.h"
#include "core/editing/objectedit.h"

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace qv {

struct FormRow
{
    enum class Kind : std::uint8_t
    {
        Value,
        GroupHead, // one repetition of a group begins; it can be removed
        GroupTail  // behind the last one; another can be added
    };

    Kind kind = Kind::Value;
    const FIELDDEFSTC* field = nullptr; // of heads and tails the first one of the group
    FieldFlags flags;                   // as the user wants them
    std::uint32_t occurrence = 0;       // of a tail the number of repetitions
    bool isEditable = false;

    bool IsValue() const { return kind == Kind::Value; }
    bool IsList() const { return field->type == FieldType::List || field->type == FieldType::Dictionary; }
    bool IsDate() const { return field->type == FieldType::Date || field->type == FieldType::DateTime; }
    friend bool operator==(const FormRow&, const FormRow&) = default;
};

class AttributeForm
{
public:
    explicit AttributeForm(ObjectEdit& edit) : edit_(edit) {}

    // Whenever there is another object, or the user changed the configuration.
    void Build(const CAttributeConfigInterface& config, bool isEditable);
    const std::vector<FormRow>& Rows() const { return rows_; }

    std::string LabelOf(std::size_t row) const;
    // For editing with all digits; else as lists show it. A missing value gives its nil reason.
    std::string TextOf(std::size_t row, bool forEditing = false) const;
    NILREASON ReasonOf(std::size_t row) const;
    std::vector<std::string> OfferedFor(std::size_t row) const;

    // A refused text changes nothing; the error says what is wanted. Fields that depend on this one follow.
    CQvError Set(std::size_t row, std::string_view typed);
    // None takes the value away, too.
    CQvError SetReason(std::size_t row, NILREASON reason);

    // Both give the row where the user goes on.
    std::size_t AddOccurrence(std::size_t tail);
    std::size_t RemoveOccurrence(std::size_t head);

    // The first row that must have a value and has none.
    std::optional<std::size_t> FindMissingRequired() const;

private:
    struct Entry
    {
        const FIELDDEFSTC* field;
        FieldFlags flags;
        bool isEditable;
    };
    std::vector<Entry> CollectEntries(const CAttributeConfigInterface& config) const;
    bool IsFieldEditable(const FIELDDEFSTC& field) const;
    bool IsUsed(const FormRow& row) const;
    void AddGroup(const std::vector<Entry>& group);
    void MakeRows();
    std::size_t FindOccurrence(std::string_view group, std::uint32_t occurrence) const;

    ObjectEdit& edit_;
    bool isEditable_ = false;
    std::vector<Entry> entries_; // in their order
    std::vector<FormRow> rows_;
    std::map<std::string, std::uint32_t> added_; // repetitions that the user wants though they are still empty
};

} // namespace qv
