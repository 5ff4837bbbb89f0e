/*
 * Makes identifiers with Qt and converts hexadecimal texts. CreateNewGUID only strips the hyphens
 * from what GetUuid returns, while the two readers work on their argument alone and keep no state.
 */
#include "qvcommon/text/guid.h"

#include "qvcommon/text/polish.h"
#include "qvcommon/text/quoting.h"

#include <QUuid>

#include <charconv>

std::string CQvGUID::GetUuid()
{
    return qv::ToUpper(QUuid::createUuid().toByteArray(QUuid::WithoutBraces).toStdString());
}

std::string CQvGUID::CreateNewGUID()
{
    return StrRemoveChar(GetUuid(), '-');
}

std::string CQvGUID::ADGUID2QvGUID(std::string_view text)
{
    std::string digits(text);
    std::erase_if(digits,
                  [](char character) { return std::string_view("{}-").find(character) != std::string_view::npos; });
    // An unchanged length means that there were no braces or hyphens, so 32 bare digits count as
    // converted already and are not turned round twice.
    if (digits.size() == text.size() || digits.size() != 32)
        return std::string(text);
    // The first three groups are numbers, which memory holds with their last byte first.
    std::string result;
    for (const std::size_t byte : {3, 2, 1, 0, 5, 4, 7, 6})
        result.append(digits, 2 * byte, 2);
    // The last 8 bytes keep their order: "00112233-4455-6677-8899-AABBCCDDEEFF" becomes
    // "33221100554477668899AABBCCDDEEFF".
    return result.append(digits, 16);
}

std::optional<QvInt128> HexStr2Int128(std::string_view text)
{
    constexpr std::size_t halfDigits = 16;
    const auto read = [](std::string_view digits) -> std::optional<std::uint64_t> {
        std::uint64_t value = 0;
        const char* const end = digits.data() + digits.size();
        const auto [stop, error] = std::from_chars(digits.data(), end, value, 16);
        // from_chars refuses an empty text, but a half without digits is 0, as the high one is for
        // up to 16 digits.
        return digits.empty() || (error == std::errc() && stop == end) ? std::optional(value) : std::nullopt;
    };
    const std::size_t cut = text.size() > halfDigits ? text.size() - halfDigits : 0;
    const auto high = read(text.substr(0, cut)), low = read(text.substr(cut));
    return high && low ? std::optional(QvInt128{*high, *low}) : std::nullopt;
}
