// Texts that many objects repeat are kept once. A pooled text stays valid as long as its pool and costs one pointer.
#pragma once

#include "core/database/arena.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <memory>
#include <string_view>

namespace qv {

class PooledText
{
public:
    constexpr PooledText() = default;
    // Of a text that is not empty, in room that lives as long as the pool.
    static PooledText Write(std::string_view text, Arena::Room& room)
    {
        return Write(text, reinterpret_cast<char*>(room.Take(SizeOf(text), 1)));
    }
    static PooledText Write(std::string_view text, char* place)
    {
        PooledText written;
        written.text_ = place;
        const auto size = static_cast<std::uint32_t>(text.size());
        *place++ = static_cast<char>(std::min(size, Long));
        if (size >= Long) {
            std::memcpy(place, &size, sizeof(size));
            place += sizeof(size);
        }
        std::memcpy(place, text.data(), size);
        return written;
    }
    // The bytes that writing takes.
    static std::size_t SizeOf(std::string_view text)
    {
        return 1 + (text.size() >= Long ? sizeof(std::uint32_t) : 0) + text.size();
    }

    std::string_view View() const
    {
        if (!text_)
            return {};
        std::uint32_t size = static_cast<unsigned char>(*text_);
        if (size < Long)
            return {text_ + 1, size};
        std::memcpy(&size, text_ + 1, sizeof(size));
        return {text_ + 1 + sizeof(size), size};
    }
    operator std::string_view() const { return View(); }
    bool IsEmpty() const { return text_ == nullptr; }
    friend bool operator==(PooledText a, PooledText b) { return a.text_ == b.text_ || a.View() == b.View(); }

private:
    static constexpr std::uint32_t Long = 0xFF;

    // The length, then the characters. The length takes one byte; from Long on, four more hold it.
    const char* text_ = nullptr;
};

class TextPool
{
public:
    TextPool();
    ~TextPool();
    TextPool(const TextPool&) = delete;
    TextPool& operator=(const TextPool&) = delete;

    // May be called from several threads at once, so that files can be read in parallel.
    PooledText Add(std::string_view text);

    // For what nobody will ask the pool for again.
    Arena& Memory() { return memory_; }

private:
    struct Content;
    std::unique_ptr<Content> content_;
    Arena memory_;
};

} // namespace qv
