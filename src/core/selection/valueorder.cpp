/*
 * Gives attribute values a form in which they can be sorted. The constructor of ValueKey does the
 * work once per value, with NormalizeDateText for dates and WithLengths for parcel numbers; a
 * comparison then looks at the number first and at the text only between equal numbers.
 */
#include "core/selection/valueorder.h"

#include "qvcommon/text/numbers.h"
#include "qvcommon/text/numbershape.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"

#include <algorithm>
#include <array>

namespace {

bool IsNumeric(FieldType type)
{
    return type == FieldType::Real || type == FieldType::Integer || type == FieldType::Digits;
}

// With its length before every number, so that 10/2 comes before 10/10.
std::string WithLengths(std::string_view text)
{
    // 10/2 becomes 210/12 and 10/10 becomes 210/210; after the slash 1 now stands against 2, so
    // the shorter number comes first.
    std::string result;
    while (!text.empty()) {
        const std::size_t digits = std::min(text.find_first_not_of("0123456789"), text.size());
        // The length must stay one character, so numbers of more than nine digits are all marked
        // with 9.
        if (digits > 0)
            result += static_cast<char>('0' + std::min<std::size_t>(digits, 9));
        const std::size_t length = std::max<std::size_t>(digits, 1);
        result += text.substr(0, length);
        text.remove_prefix(length);
    }
    return result;
}

} // namespace

std::optional<std::string> NormalizeDateText(std::string_view text)
{
    constexpr std::string_view separators = "-.";
    const std::size_t first = text.find_first_of(separators);
    const std::size_t second = first == text.npos ? text.npos : text.find_first_of(separators, first + 1);
    // A date has exactly two separators and otherwise only digits and spaces.
    if (second == text.npos || text.find_first_not_of(" 0123456789-.") != text.npos ||
        text.find_first_of(separators, second + 1) != text.npos)
        return std::nullopt;
    const std::array numbers = {qv::LeadingInteger(text.substr(0, first)),
                                qv::LeadingInteger(text.substr(first + 1, second - first - 1)),
                                qv::LeadingInteger(text.substr(second + 1))};
    // The limit of 32 tells a day from a year: in 12.05.2023 the 12 is a day and 2023 a year,
    // which gives 2023-05-12. In 1.2.3 nothing can be a year, so it is no date.
    const auto isDay = [](long long number) { return number > 0 && number < 32; };
    const auto isYear = [](long long number) { return number >= 32; };
    const bool isDayFirst = isDay(numbers[0]) && isYear(numbers[2]);
    const bool isYearFirst = isYear(numbers[0]) && isDay(numbers[2]);
    if (numbers[1] < 1 || numbers[1] > 12 || (!isDayFirst && !isYearFirst))
        return std::nullopt;
    // Year first and padded with zeros, so that the order of the texts is the order in time.
    return qv::FormatPadded(numbers[isDayFirst ? 2 : 0], 4) + "-" + qv::FormatPadded(numbers[1], 2) + "-" +
           qv::FormatPadded(numbers[isDayFirst ? 0 : 2], 2);
}

ValueKey::ValueKey(std::string_view text, FieldType type)
{
    text = StrTrimLeftChar(text, ' ');
    if (IsNumeric(type))
        number_ = qv::ParseReal(text);
    // The text stays empty here, so numbers of equal value are equal however they are written.
    if (number_)
        return;
    std::optional<std::string> date = NormalizeDateText(text);
    text_ = date ? std::move(*date) : std::string(text);
    // 9a gets the number 9 and keeps its text, so it follows 9 and precedes 10. Dates get their
    // year as the number, and the text decides within the year.
    const std::size_t digits = std::min(text_.find_first_not_of("0123456789"), text_.size());
    if (digits > 0)
        number_ = qv::LeadingReal(std::string_view(text_).substr(0, digits));
    // This has to come after the leading number was read, or 10/2 would count as 210.
    if (type == FieldType::ParcelNumber)
        text_ = WithLengths(text_);
}

std::strong_ordering operator<=>(const ValueKey& a, const ValueKey& b)
{
    // An optional without a value is less than any number, which puts texts without leading digits
    // first.
    if (a.number_ != b.number_)
        return a.number_ < b.number_ ? std::strong_ordering::less : std::strong_ordering::greater;
    return qv::ComparePolish(a.text_, b.text_);
}
