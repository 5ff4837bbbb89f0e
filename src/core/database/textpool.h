// Texts that many objects repeat are kept once. A pooled text stays valid as long as its pool and costs one pointer.
#pragma once

#include "core/database/arena.h"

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
        const auto size = static_cast<std::uint32_t>(text.size());
        std::byte* place = room.Take(sizeof(size) + size, alignof(std::uint32_t));
        auto* written = new (place) std::uint32_t(size);
        std::memcpy(written + 1, text.data(), size);
        return PooledText(written);
    }

    std::string_view View() const
    {
        return text_ ? std::string_view(reinterpret_cast<const char*>(text_ + 1), *text_) : std::string_view();
    }
    operator std::string_view() const { return View(); }
    bool IsEmpty() const { return text_ == nullptr; }
    friend bool operator==(PooledText a, PooledText b) { return a.text_ == b.text_ || a.View() == b.View(); }

private:
    friend class TextPool;
    explicit constexpr PooledText(const std::uint32_t* text) : text_(text) {}

    const std::uint32_t* text_ = nullptr; // the length, then the characters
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
