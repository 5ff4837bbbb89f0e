// How the records of an open job keep their lists: one behind the other in a single piece of memory, which lives as
// long as the job and is never changed. The million objects of a county take a third of the room then, and copying an
// object costs nothing.
#pragma once

#include "core/database/partlists.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <utility>

namespace qv {

class PartsPacker;

class PackedParts
{
public:
    // Not the few objects with a drawing.
    static bool CanHold(const ObjectParts& parts) { return !parts.ownPrimitives; }
    // Null when there is nothing.
    static const PackedParts* Write(const ObjectParts& parts, PartsPacker& packer);

    PartsView View() const
    {
        PartsView view;
        ForEachList(view, Reader{*form_, form_->counts.data(), reinterpret_cast<const std::byte*>(this + 1)});
        return view;
    }

private:
    // What objects that are made alike share.
    struct Form
    {
        std::array<std::size_t, 7> counts{};
        const PackedField* fields = nullptr;
    };

    // Finds one list behind the other.
    struct Reader
    {
        template <typename Entry>
        std::span<const Entry> Next()
        {
            const std::span list(reinterpret_cast<const Entry*>(place), *count++);
            place += list.size_bytes();
            return list;
        }
        template <typename Entry>
        void operator()(PartList<Entry>& list)
        {
            const std::span<const Entry> next = Next<Entry>();
            list = {next.data(), next.size()};
        }
        void operator()(ValueList& list)
        {
            const std::span<const PackedValue> next = Next<PackedValue>();
            list = {std::span(form.fields, next.size()), next.data()};
        }

        const Form& form;
        const std::size_t* count;
        const std::byte* place;
    };

    explicit PackedParts(const Form* form) : form_(form) {}

    const Form* form_;
};

// What one object holds: no lists, lists of its own, or packed ones, which it shares with its copies.
class HeldParts
{
public:
    HeldParts() = default;
    explicit HeldParts(ObjectParts* own) : parts_(reinterpret_cast<std::uintptr_t>(own)) {} // takes it
    explicit HeldParts(const PackedParts* packed)
        : parts_(packed ? reinterpret_cast<std::uintptr_t>(packed) | PackedBit : 0)
    {
    }
    HeldParts(const HeldParts& other) : parts_(other.parts_)
    {
        if (const ObjectParts* own = other.Own())
            parts_ = reinterpret_cast<std::uintptr_t>(Copy(*own));
    }
    HeldParts(HeldParts&& other) noexcept : parts_(std::exchange(other.parts_, 0)) {}
    HeldParts& operator=(HeldParts other) noexcept
    {
        std::swap(parts_, other.parts_);
        return *this;
    }
    ~HeldParts()
    {
        if (ObjectParts* own = Own())
            Delete(own);
    }

    // Null unless the object has lists of its own.
    ObjectParts* Own() const { return parts_ & PackedBit ? nullptr : reinterpret_cast<ObjectParts*>(parts_); }
    PartsView View() const
    {
        if (parts_ & PackedBit)
            return reinterpret_cast<const PackedParts*>(parts_ - PackedBit)->View();
        if (const ObjectParts* own = Own())
            return {own->visible,          own->primary,      own->attributes,
                    own->relations,        own->nilReasons,   own->descriptionPlacements,
                    own->symbolPlacements, own->ownPrimitives};
        return {};
    }

private:
    static constexpr std::uintptr_t PackedBit = 1;

    static ObjectParts* Copy(const ObjectParts& own);
    static void Delete(ObjectParts* own);

    std::uintptr_t parts_ = 0; // a pointer, whose lowest bit tells to what
};

} // namespace qv
