// Reads little-endian records from a block of bytes that came from outside. Nothing is ever read past the
// end: the reader turns invalid instead, and everything read from then on is zero.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string_view>
#include <type_traits>

namespace qv {

class ByteReader
{
public:
    explicit ByteReader(std::span<const std::byte> bytes) : bytes_(bytes) {}
    explicit ByteReader(std::string_view bytes) : bytes_(std::as_bytes(std::span(bytes))) {}

    bool IsValid() const { return valid_; }
    std::size_t Position() const { return position_; }
    std::size_t Left() const { return bytes_.size() - position_; }

    void Seek(std::uint64_t position)
    {
        if (position > bytes_.size())
            valid_ = false;
        else
            position_ = static_cast<std::size_t>(position);
    }
    void Skip(std::uint64_t count)
    {
        if (count > Left())
            valid_ = false;
        else
            position_ += static_cast<std::size_t>(count);
    }

    // True when `count` records of at least `recordSize` bytes can still follow; ask before taking memory for them.
    bool CanHold(std::uint64_t count, std::size_t recordSize)
    {
        if (recordSize != 0 && count > Left() / recordSize)
            valid_ = false;
        return valid_;
    }

    template <typename Number>
    requires std::is_arithmetic_v<Number> Number Read()
    {
        static_assert(std::endian::native == std::endian::little, "records are little-endian");
        Number value{};
        const std::span<const std::byte> source = Take(sizeof(Number));
        if (!source.empty())
            std::memcpy(&value, source.data(), sizeof(Number));
        return value;
    }

    std::span<const std::byte> ReadBytes(std::uint64_t count) { return Take(count); }
    std::string_view ReadText(std::uint64_t length)
    {
        const std::span<const std::byte> part = Take(length);
        return {reinterpret_cast<const char*>(part.data()), part.size()};
    }
    // A text in a field of fixed width; it ends at the first zero byte or with the field.
    std::string_view ReadFixedText(std::size_t width)
    {
        const std::span<const std::byte> field = Take(width);
        const std::string_view text(reinterpret_cast<const char*>(field.data()), field.size());
        return text.substr(0, text.find('\0'));
    }
    // A part of the block with borders of its own.
    ByteReader ReadBlock(std::uint64_t count) { return ByteReader(Take(count)); }

private:
    std::span<const std::byte> Take(std::uint64_t count)
    {
        if (!valid_ || count > Left()) {
            valid_ = false;
            return {};
        }
        const auto part = bytes_.subspan(position_, static_cast<std::size_t>(count));
        position_ += part.size();
        return part;
    }

    std::span<const std::byte> bytes_;
    std::size_t position_ = 0;
    bool valid_ = true;
};

} // namespace qv
