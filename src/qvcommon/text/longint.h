// Whole numbers of a fixed width beyond 64 bits. Results that are too large wrap round, as with the built-in
// unsigned types.
#pragma once

#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"

#include <algorithm>
#include <array>
#include <compare>
#include <cstddef>
#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>

// Keeps a number as two's complement in 32-bit digits and calculates digit by digit with 64-bit
// intermediate results. Subtraction is the addition of a negated number, and signed division and
// signed decimal output work on magnitudes and put the sign back afterwards. What does not fit
// into the width is dropped. Bits has to be a multiple of 32 and at least 64, because the
// constructor fills two digits.
template <int Bits>
class CLongInt
{
public:
    CLongInt(long long value = 0)
    {
        // The sign goes into the upper digits, so that -1 has all bits set at every width.
        digits_.fill(value < 0 ? ~0U : 0U);
        digits_[0] = static_cast<std::uint32_t>(value);
        digits_[1] = static_cast<std::uint32_t>(static_cast<std::uint64_t>(value) >> 32);
    }
    // The number at the beginning of the text, 0 without one; letters of either case are the digits from 10 on.
    CLongInt(std::string_view text, unsigned radix) : CLongInt()
    {
        text = qv::TrimLeft(text);
        const bool negative = text.starts_with('-');
        if (negative || text.starts_with('+'))
            text = qv::TrimLeft(text.substr(1));
        for (const char character : text) {
            // An unknown character gives npos, which is larger than any radix, so it ends the
            // number like a digit that is too high: "12AB" with radix 10 is 12.
            const std::size_t digit = symbols.find(qv::ToUpper(character));
            if (digit >= radix)
                break;
            *this = *this * CLongInt(radix) + CLongInt(static_cast<long long>(digit));
        }
        if (negative)
            *this = -*this;
    }
    template <int OtherBits>
    explicit CLongInt(const CLongInt<OtherBits>& other)
    {
        // The fill matters when widening, where it continues the sign; when narrowing, the copy
        // replaces all digits and the high ones of the other number are lost.
        digits_.fill(other.IsNegative() ? ~0U : 0U);
        std::copy_n(other.digits_.begin(), std::min(digits_.size(), other.digits_.size()), digits_.begin());
    }

    bool IsNegative() const { return digits_.back() >> 31 != 0; }
    // The lowest 64 bits.
    long long ToInt64() const { return static_cast<long long>(std::uint64_t(digits_[1]) << 32 | digits_[0]); }
    // The lowest number has no positive counterpart and keeps its bits, which are its right
    // magnitude when read without a sign, as the unsigned division does.
    CLongInt Magnitude() const { return IsNegative() ? -*this : *this; }

    friend CLongInt operator+(CLongInt a, const CLongInt& b)
    {
        std::uint64_t carry = 0;
        for (std::size_t i = 0; i < a.digits_.size(); ++i) {
            carry += std::uint64_t(a.digits_[i]) + b.digits_[i];
            a.digits_[i] = static_cast<std::uint32_t>(carry);
            carry >>= 32;
        }
        return a;
    }
    CLongInt operator-() const
    {
        CLongInt inverted;
        // Negation inverts all bits and adds one; for 0 the carry runs out at the top and leaves
        // 0.
        std::ranges::transform(digits_, inverted.digits_.begin(), [](std::uint32_t digit) { return ~digit; });
        return inverted + CLongInt(1);
    }
    friend CLongInt operator*(const CLongInt& a, const CLongInt& b)
    {
        CLongInt product;
        for (std::size_t i = 0; i < a.digits_.size(); ++i) {
            std::uint64_t carry = 0;
            for (std::size_t j = 0; i + j < a.digits_.size(); ++j) {
                // The largest case, (2^32 - 1)^2 + 2 * (2^32 - 1), is exactly 2^64 - 1, so the sum
                // cannot overflow. Negative factors need no special care, since the low digits are
                // the same with and without a sign.
                carry += std::uint64_t(a.digits_[i]) * b.digits_[j] + product.digits_[i + j];
                product.digits_[i + j] = static_cast<std::uint32_t>(carry);
                carry >>= 32;
            }
        }
        return product;
    }
    friend bool operator==(const CLongInt&, const CLongInt&) = default;
    friend std::strong_ordering operator<=>(const CLongInt& a, const CLongInt& b)
    {
        // With equal signs two's complement sorts like unsigned numbers; with different signs the
        // negative one is smaller.
        return a.IsNegative() != b.IsNegative() ? b.IsNegative() <=> a.IsNegative() : a.CompareUnsigned(b);
    }

    // Defined behind the class, because its members need a complete CLongInt.
    struct Division;
    // A signed division rounds towards zero; its remainder has the sign of this number.
    Division DivMod(const CLongInt& divisor, bool isSigned = true) const;
    // Negative numbers get a minus sign only in the signed decimal form, otherwise they show their bits.
    std::string ToString(unsigned radix = 10, bool isSigned = true) const;

private:
    template <int OtherBits>
    friend class CLongInt;
    static constexpr std::string_view symbols = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";

    std::strong_ordering CompareUnsigned(const CLongInt& other) const
    {
        return std::lexicographical_compare_three_way(digits_.rbegin(), digits_.rend(), other.digits_.rbegin(),
                                                      other.digits_.rend());
    }
    // Replaces this number by the quotient and returns the remainder. The remainder stays below
    // the divisor, so each partial quotient fits into 32 bits.
    std::uint32_t DivideBy(std::uint32_t divisor)
    {
        std::uint64_t remainder = 0;
        for (std::size_t i = digits_.size(); i-- > 0;) {
            remainder = remainder << 32 | digits_[i];
            digits_[i] = static_cast<std::uint32_t>(remainder / divisor);
            remainder %= divisor;
        }
        return static_cast<std::uint32_t>(remainder);
    }

    std::array<std::uint32_t, Bits / 32> digits_; // two's complement, the lowest first
};

template <int Bits>
struct CLongInt<Bits>::Division
{
    CLongInt quotient;
    CLongInt remainder;
};

template <int Bits>
typename CLongInt<Bits>::Division CLongInt<Bits>::DivMod(const CLongInt& divisor, bool isSigned) const
{
    if (divisor == CLongInt())
        throw std::domain_error("division by zero");
    if (isSigned && (IsNegative() || divisor.IsNegative())) {
        // For -7 and 2 the magnitudes give 3, remainder 1, which become -3 and -1; for 7 and -2
        // the results are -3 and 1.
        Division result = Magnitude().DivMod(divisor.Magnitude(), false);
        if (IsNegative() != divisor.IsNegative())
            result.quotient = -result.quotient;
        if (IsNegative())
            result.remainder = -result.remainder;
        return result;
    }
    Division result;
    // Long division in binary, from the highest bit down: the remainder is doubled, takes in the
    // next bit and gives up the divisor once it is large enough. For 7 / 2 the remainders are 1,
    // 1, 1 and the quotient bits 0, 1, 1.
    for (int bit = Bits - 1; bit >= 0; --bit) {
        const std::size_t digit = static_cast<std::size_t>(bit / 32);
        const bool overflow = result.remainder.IsNegative(); // the bit that doubling pushes out
        result.remainder = result.remainder + result.remainder + CLongInt(digits_[digit] >> bit % 32 & 1);
        // A bit pushed out means that the true remainder exceeds any divisor; the subtraction then
        // wraps round to the right value.
        if (overflow || result.remainder.CompareUnsigned(divisor) >= 0) {
            result.remainder = result.remainder + -divisor;
            result.quotient.digits_[digit] |= 1U << bit % 32;
        }
    }
    return result;
}

template <int Bits>
std::string CLongInt<Bits>::ToString(unsigned radix, bool isSigned) const
{
    if (isSigned && radix == 10 && IsNegative())
        return '-' + Magnitude().ToString(10, false);
    std::string text;
    CLongInt rest = *this;
    // The loop runs at least once, so that 0 gives "0", and yields the last digit first. The radix
    // has to be from 2 to 36: with 1 the rest would never shrink.
    do
        text += symbols[rest.DivideBy(radix)];
    while (rest != CLongInt());
    std::ranges::reverse(text);
    return text;
}
