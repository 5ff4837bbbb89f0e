// The values of an object to read: a list that somebody edits, or a packed one.
#pragma once

#include "core/database/objecttypes.h"

#include <cstddef>
#include <iterator>
#include <ranges>
#include <span>
#include <vector>

namespace qv {

// What a packed value shares with the same one of other objects.
struct PackedField
{
    const FIELDDEFSTC* field = nullptr;
    std::uint32_t occurrence = 0;
    std::uint32_t isDescribed = 0;
};

struct DescribedText
{
    PooledText value, description;
};

// The field tells which of both it is.
union PackedValue {
    explicit PackedValue(PooledText text) : value(text) {}
    explicit PackedValue(const DescribedText* text) : described(text) {}

    PooledText value;
    const DescribedText* described;
};

} // namespace qv

// Gives its entries as copies, since packed ones are put together when somebody looks at them.
class ValueList : public std::ranges::view_interface<ValueList>
{
public:
    class Iterator;

    ValueList() = default;
    ValueList(std::span<const ATTRVALSTC> edited) : edited_(edited.data()), size_(edited.size()) {}
    ValueList(const std::vector<ATTRVALSTC>& edited) : edited_(edited.data()), size_(edited.size()) {}
    ValueList(std::span<const qv::PackedField> fields, const qv::PackedValue* values)
        : fields_(fields.data()), values_(values), size_(fields.size())
    {
    }

    std::size_t size() const { return size_; }
    Iterator begin() const;
    Iterator end() const;
    ATTRVALSTC operator[](std::size_t place) const
    {
        if (!values_)
            return edited_[place];
        const qv::PackedField& field = fields_[place];
        const qv::PackedValue& value = values_[place];
        if (field.isDescribed)
            return {field.field, value.described->value, value.described->description, field.occurrence};
        return {field.field, value.value, {}, field.occurrence};
    }
    operator std::vector<ATTRVALSTC>() const;

private:
    union {
        const ATTRVALSTC* edited_ = nullptr;
        const qv::PackedField* fields_; // of a packed list
    };
    const qv::PackedValue* values_ = nullptr; // none: an edited list
    std::size_t size_ = 0;
};

template <>
inline constexpr bool std::ranges::enable_borrowed_range<ValueList> = true;

class ValueList::Iterator
{
public:
    using iterator_concept = std::forward_iterator_tag;
    using iterator_category = std::input_iterator_tag; // no references
    using value_type = ATTRVALSTC;
    using difference_type = std::ptrdiff_t;

    Iterator() = default;
    Iterator(const ValueList& list, std::size_t place) : list_(list), place_(place) {}

    ATTRVALSTC operator*() const { return list_[place_]; }
    Iterator& operator++()
    {
        ++place_;
        return *this;
    }
    Iterator operator++(int) { return {list_, place_++}; }
    friend bool operator==(const Iterator& a, const Iterator& b) { return a.place_ == b.place_; }

private:
    ValueList list_;
    std::size_t place_ = 0;
};

inline ValueList::Iterator ValueList::begin() const
{
    return {*this, 0};
}

inline ValueList::Iterator ValueList::end() const
{
    return {*this, size_};
}

inline ValueList::operator std::vector<ATTRVALSTC>() const
{
    std::vector<ATTRVALSTC> values;
    values.reserve(size_);
    std::ranges::copy(*this, std::back_inserter(values));
    return values;
}
