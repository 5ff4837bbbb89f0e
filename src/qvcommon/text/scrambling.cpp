/*
 * Makes texts unreadable with a one-byte key and turns them back. Both codings first change each
 * byte by its position and the key. The password coding then packs a block of fixed size into one
 * number in base 36, while the other shifts all bytes by an offset and escapes what is still
 * forbidden. Each decoder undoes these steps in the opposite order, so it must change together
 * with its encoder.
 */
#include "qvcommon/text/scrambling.h"

#include "qvcommon/text/longint.h"

#include <array>
#include <numeric>

namespace {

// Even, since the bytes are taken in pairs; 32 of them fill the 256 bits of the number exactly.
constexpr std::size_t passwordSize = 32;
constexpr unsigned filler = 0xA7;

std::uint8_t PositionConstant(std::size_t position)
{
    // Wraps modulo 256: position 0 gives 29, position 4 gives 321 - 256 = 65.
    return static_cast<std::uint8_t>(position * 73 + 29);
}

// Takes a byte there and back: c - (key ^ b), and key ^ (c - b).
std::uint8_t Scrambled(std::uint8_t byte, std::size_t position, std::uint8_t key)
{
    return static_cast<std::uint8_t>(PositionConstant(position) - (key ^ byte));
}
std::uint8_t Unscrambled(std::uint8_t byte, std::size_t position, std::uint8_t key)
{
    // The inner cast brings the difference back to one byte before the key is applied. With key 0
    // at position 0, 65 is coded as 29 - 65, that is 220, and 29 - 220 wraps to 65 again.
    return static_cast<std::uint8_t>(key ^ static_cast<std::uint8_t>(PositionConstant(position) - byte));
}

// Bytes that the coded text must not hold, or that begin a pair, are written as 1 and their place in this list.
constexpr std::array<std::uint8_t, 3> escaped = {0, 1, '\''};

// The shift of all bytes that needs the fewest pairs.
std::uint8_t BestOffset(std::string_view bytes)
{
    std::array<std::size_t, 256> counts{};
    for (const char byte : bytes)
        ++counts[static_cast<std::uint8_t>(byte)];
    // The shift subtracts the offset, so a byte needs a pair when it equals the offset plus an
    // escaped value.
    const auto pairs = [&](unsigned offset) {
        std::size_t total = 0;
        for (const std::uint8_t byte : escaped)
            total += counts[(offset + byte) % 256];
        return total;
    };
    // The offset is stored unescaped as the first byte, so it may be neither 0 nor the apostrophe;
    // 1 will do, because the decoder reads that byte apart.
    unsigned best = 1;
    for (unsigned offset = 2; offset < 256; ++offset)
        if (offset != '\'' && pairs(offset) < pairs(best))
            best = offset;
    return static_cast<std::uint8_t>(best);
}

} // namespace

std::uint8_t CalculateMask(std::span<const std::uint8_t> data, std::uint8_t mask)
{
    return static_cast<std::uint8_t>(std::accumulate(data.begin(), data.end(), unsigned(mask)));
}

std::optional<std::string> EncryptPassword(std::string_view password, std::uint8_t key)
{
    // One byte is kept for the closing zero, and an earlier zero would cut the text on decoding.
    if (password.size() >= passwordSize || password.find('\0') != std::string_view::npos)
        return std::nullopt;
    std::string block = std::string(password) + '\0';
    block.resize(passwordSize, static_cast<char>(filler));
    CLongInt<256> number;
    // The first pair ends up in the highest 16 bits, which is why the decoder fills its block from
    // the end.
    for (std::size_t i = 0; i < passwordSize; i += 2) {
        const unsigned low = Scrambled(static_cast<std::uint8_t>(block[i]), i, key);
        const unsigned high = Scrambled(static_cast<std::uint8_t>(block[i + 1]), i + 1, key);
        number = number * 0x10000 + CLongInt<256>(high << 8 | low);
    }
    return number.ToString(36);
}

std::optional<std::string> DecryptPassword(std::string_view text, std::uint8_t key)
{
    CLongInt<256> number(text, 36);
    std::string block(passwordSize, '\0');
    for (std::size_t i = passwordSize; i > 0; i -= 2) {
        const auto [rest, pair] = number.DivMod(0x10000, false);
        const auto low = static_cast<std::uint8_t>(pair.ToInt64()),
                   high = static_cast<std::uint8_t>(pair.ToInt64() >> 8);
        block[i - 2] = static_cast<char>(Unscrambled(low, i - 2, key));
        block[i - 1] = static_cast<char>(Unscrambled(high, i - 1, key));
        number = rest;
    }
    const std::size_t end = block.find('\0');
    // A block without a zero cannot come from EncryptPassword, which puts one behind each
    // password.
    return end == std::string::npos ? std::nullopt : std::optional(block.substr(0, end));
}

std::string StrEncrypt(std::string_view text, std::uint8_t key)
{
    std::string bytes;
    for (std::size_t i = 0; i < text.size(); ++i)
        bytes += static_cast<char>(Scrambled(static_cast<std::uint8_t>(text[i]), i, key));
    // Added unscrambled, and dropped again by StrDecrypt. An empty text thus becomes the bytes 1
    // and 255: the offset, then 0 - 1.
    bytes += '\0';
    const std::uint8_t offset = BestOffset(bytes);
    std::string result(1, static_cast<char>(offset));
    for (const char byte : bytes) {
        const auto shifted = static_cast<std::uint8_t>(static_cast<std::uint8_t>(byte) - offset);
        const auto pair = std::ranges::find(escaped, shifted);
        if (pair == escaped.end())
            result += static_cast<char>(shifted);
        else
            result.append(1, '\1').append(1, static_cast<char>(pair - escaped.begin() + 1));
    }
    return result;
}

std::optional<std::string> StrDecrypt(std::string_view text, std::uint8_t key)
{
    if (text.empty())
        return std::nullopt;
    const auto offset = static_cast<std::uint8_t>(text.front());
    std::string bytes;
    for (std::size_t i = 1; i < text.size(); ++i) {
        auto byte = static_cast<std::uint8_t>(text[i]);
        if (byte == 1) {
            // A 1 at the very end has no partner and gets a place that is refused below. A partner
            // of 0 wraps to a huge number and is refused too.
            const auto pair = ++i < text.size() ? static_cast<std::size_t>(text[i]) - 1 : escaped.size();
            if (pair >= escaped.size())
                return std::nullopt;
            byte = escaped[pair];
        }
        bytes += static_cast<char>(byte + offset);
    }
    std::string result;
    for (std::size_t i = 0; i + 1 < bytes.size(); ++i) // the last one closes the text
        result += static_cast<char>(Unscrambled(static_cast<std::uint8_t>(bytes[i]), i, key));
    return result.substr(0, result.find('\0'));
}
