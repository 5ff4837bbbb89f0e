// A typed set of bits. Files carry the numbers, so every flag keeps its given value.
#pragma once

#include <type_traits>

namespace qv {

template <typename Flag>
class Flags
{
public:
    using Bits = std::make_unsigned_t<std::underlying_type_t<Flag>>;

    constexpr Flags() = default;
    constexpr Flags(Flag flag) : bits_(static_cast<Bits>(flag)) {}
    static constexpr Flags FromBits(Bits bits)
    {
        Flags flags;
        flags.bits_ = bits;
        return flags;
    }

    constexpr Bits ToBits() const { return bits_; }
    // True when every bit of `flags` is set.
    constexpr bool Has(Flags flags) const { return (bits_ & flags.bits_) == flags.bits_; }
    constexpr bool HasAny(Flags flags) const { return (bits_ & flags.bits_) != 0; }
    constexpr bool IsEmpty() const { return bits_ == 0; }

    constexpr Flags With(Flags flags) const { return FromBits(bits_ | flags.bits_); }
    constexpr Flags Without(Flags flags) const { return FromBits(bits_ & static_cast<Bits>(~flags.bits_)); }
    constexpr void Set(Flags flags, bool on = true) { *this = on ? With(flags) : Without(flags); }

    friend constexpr Flags operator|(Flags a, Flags b) { return a.With(b); }
    friend constexpr Flags operator&(Flags a, Flags b) { return FromBits(a.bits_ & b.bits_); }
    constexpr Flags& operator|=(Flags flags) { return *this = With(flags); }
    friend constexpr bool operator==(Flags, Flags) = default;

private:
    Bits bits_ = 0;
};

} // namespace qv

// Lets `EnumType::a | EnumType::b` make a set; stands behind the enumeration, in its own namespace.
#define QV_FLAG_OPERATORS(EnumType)                                                                                    \
    constexpr qv::Flags<EnumType> operator|(EnumType a, EnumType b) { return qv::Flags<EnumType>(a) | b; }
