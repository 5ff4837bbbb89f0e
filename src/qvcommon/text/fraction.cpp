/*
 * Reads a share with a small recursive reader into a numerator and denominator of 128 bits and
 * reduces it by Euclid's algorithm. ParseUlamek gives the trimmed text to a reader, in which
 * products ask for factors and a factor in brackets asks for a product again, all of them eating
 * from the front of one shared rest. A plain fraction whose numbers fit in 64 bits comes back as
 * typed; the others go through SkrocUlamek.
 */
#include "qvcommon/text/fraction.h"

#include "qvcommon/text/numbershape.h"

#include <limits>

namespace {

using Wide = CLongInt<256>; // holds any product of two 128-bit numbers

bool FitsHalf(const Wide& value)
{
    // Narrowing keeps the low 128 bits and widening repeats their sign, so the round trip changes
    // a value outside -2^127 to 2^127 - 1.
    return Wide(CLongInt<128>(value)) == value;
}

// False when a product is too large.
bool Multiply(CQvUlamek& fraction, const CLongInt<128>& numerator, const CLongInt<128>& denominator)
{
    // At 256 bits the products are exact. The fraction is overwritten even if they do not fit, so
    // the caller has to drop it on false.
    const Wide top = Wide(fraction.numerator) * Wide(numerator);
    const Wide bottom = Wide(fraction.denominator) * Wide(denominator);
    fraction = {CLongInt<128>(top), CLongInt<128>(bottom)};
    return FitsHalf(top) && FitsHalf(bottom);
}

class FractionReader
{
public:
    explicit FractionReader(std::string_view text) : rest_(text) {}

    std::optional<CQvUlamek> ReadAll()
    {
        const std::optional<CQvUlamek> fraction = ReadProduct();
        // What is left over, such as the last bracket of "1/2)", makes the whole text invalid.
        return rest_.empty() ? fraction : std::nullopt;
    }

private:
    bool Take(char character)
    {
        // Blanks go even when the character is not found; ReadProduct relies on this when it looks
        // for "(" directly afterwards. The character asked for has to be a capital.
        rest_ = qv::TrimLeft(rest_);
        const bool found = !rest_.empty() && qv::ToUpper(rest_.front()) == character;
        rest_.remove_prefix(found);
        return found;
    }

    std::optional<CQvUlamek> ReadProduct()
    {
        std::optional<CQvUlamek> product = ReadFactor();
        while (product) {
            const bool divides = Take('/');
            const bool multiplies = !divides && (Take('Z') || rest_.starts_with('('));
            if (!divides && !multiplies)
                break;
            const std::optional<CQvUlamek> factor = ReadFactor();
            if (!factor || (divides && factor->numerator == 0))
                return std::nullopt;
            // Dividing multiplies by the reciprocal: "3/8" starts as 3/1 and becomes (3 * 1)/(1 *
            // 8). "1/2 z 1/3" goes from 1/2 over 1/2 * 1 to 1/6.
            const bool fits = divides ? Multiply(*product, factor->denominator, factor->numerator)
                                      : Multiply(*product, factor->numerator, factor->denominator);
            if (!fits)
                return std::nullopt;
        }
        return product;
    }

    std::optional<CQvUlamek> ReadFactor()
    {
        constexpr int deepest = 50; // a text of nothing but brackets must not exhaust the stack
        if (!Take('('))
            return ReadNumber();
        // A failure leaves the depth raised, which does not matter, since it ends the whole
        // reading.
        if (++depth_ > deepest)
            return std::nullopt;
        const std::optional<CQvUlamek> inner = ReadProduct();
        --depth_;
        return Take(')') ? inner : std::nullopt;
    }

    std::optional<CQvUlamek> ReadNumber()
    {
        constexpr std::size_t mostDigits = 36; // what 128 bits hold, with two more for a percent sign
        std::string digits(Take('-') ? "-" : "");
        if (digits.empty())
            Take('+');
        const std::size_t sign = digits.size();
        std::string denominator = "1";
        bool point = false;
        // A second point ends the number and stays in the rest, where no caller accepts it.
        for (; !rest_.empty() && (qv::IsDigit(rest_.front()) || (rest_.front() == '.' && !point));
             rest_.remove_prefix(1)) {
            if (rest_.front() == '.') {
                point = true;
                continue;
            }
            digits += rest_.front();
            // Adds a zero only behind the point: "0.125" gives the digits "0125" over "1000".
            denominator.append(point, '0');
        }
        if (digits.size() == sign || digits.size() > sign + mostDigits)
            return std::nullopt;
        // "75%" becomes 75/100. After 36 decimals the denominator is 10^38, still below 2^127,
        // which is about 1.7 * 10^38.
        if (Take('%'))
            denominator += "00";
        return CQvUlamek{{digits, 10}, {denominator, 10}};
    }

    std::string_view rest_;
    int depth_ = 0;
};

} // namespace

std::optional<CQvUlamek> CQvUlamek::ParseUlamek(std::string_view text)
{
    constexpr long long largestDenominator = 1'000'000'000'000'000'000;
    const CLongInt<128> largestPlain = std::numeric_limits<long long>::max();
    text = qv::Trim(text);
    if (text.empty())
        return CQvUlamek();
    const std::optional<CQvUlamek> fraction = FractionReader(text).ReadAll();
    // So "6/8" stays 6/8, while "75%" becomes 3/4.
    const bool plain = text.find_first_of("%.Zz") == std::string_view::npos;
    if (!fraction || (plain && fraction->numerator <= largestPlain && fraction->denominator <= largestPlain))
        return fraction;
    return fraction->SkrocUlamek(largestDenominator);
}

CQvUlamek CQvUlamek::SkrocUlamek(long long limit) const
{
    CLongInt<128> divisor = numerator.Magnitude(), rest = denominator.Magnitude();
    while (rest != 0) {
        const CLongInt<128> next = divisor.DivMod(rest).remainder;
        divisor = rest;
        rest = next;
    }
    // The divisor is 0 only if numerator and denominator both are, and then there is nothing to
    // divide by.
    if (divisor == 0)
        return *this;
    const CQvUlamek reduced = {numerator.DivMod(divisor).quotient, denominator.DivMod(divisor).quotient};
    const Wide top(reduced.numerator.Magnitude()), bottom(reduced.denominator.Magnitude());
    if (limit <= 0 || bottom <= limit)
        return reduced;
    // Rounds the magnitudes, so that both signs give the nearest.
    const CLongInt<128> nearest((top * (2 * Wide(limit)) + bottom).DivMod(2 * bottom).quotient);
    // With a limit of 10, 2/3 gives (2 * 20 + 3) / 6 = 7 and so 7/10. Each sign returns to the
    // number it came from.
    return {reduced.numerator.IsNegative() ? -nearest : nearest, reduced.denominator.IsNegative() ? -limit : limit};
}
