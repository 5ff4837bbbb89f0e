// Texts that many objects repeat are kept once. A pooled text stays valid as long as its pool and costs one
// pointer; two equal texts of one pool are the same pointer.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

namespace qv {

class PooledText
{
public:
    constexpr PooledText() = default;

    std::string_view View() const
    {
        return text_ ? std::string_view(reinterpret_cast<const char*>(text_ + 1), *text_) : std::string_view();
    }
    operator std::string_view() const { return View(); }
    bool IsEmpty() const { return text_ == nullptr; }
    // Equal content, as long as both come from one pool.
    friend bool operator==(PooledText a, PooledText b) { return a.text_ == b.text_; }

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

private:
    struct Content;
    std::unique_ptr<Content> content_;
};

} // namespace qv
