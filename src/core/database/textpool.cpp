#include "core/database/textpool.h"

#include "qvcommon/base/flathash.h"

#include <array>
#include <cstring>
#include <functional>
#include <mutex>
#include <vector>

namespace qv {

namespace {

// A part of the texts with a lock of its own.
class Shard
{
public:
    PooledText Add(std::string_view text, std::size_t hash)
    {
        const std::lock_guard lock(guard_);
        const std::uint32_t place = FlatHash<PooledText>::Shorten(hash);
        if (const PooledText* known = texts_.Find(place, [text](PooledText one) { return one.View() == text; }))
            return *known;
        const PooledText added = Store(text);
        texts_.Insert(place, added);
        return added;
    }

private:
    PooledText Store(std::string_view text)
    {
        constexpr std::size_t bytesPerBlock = 16 * 1024;
        const std::size_t size = PooledText::SizeOf(text);
        if (size > left_) {
            // A long text gets a block to itself and leaves the open one to the others.
            const bool isLong = size > bytesPerBlock / 8;
            const std::size_t blockSize = isLong ? size : bytesPerBlock;
            blocks_.push_back(std::make_unique_for_overwrite<char[]>(blockSize));
            if (isLong)
                return PooledText::Write(text, blocks_.back().get());
            next_ = blocks_.back().get();
            left_ = blockSize;
        }
        char* place = next_;
        next_ += size;
        left_ -= size;
        return PooledText::Write(text, place);
    }

    std::mutex guard_;
    FlatHash<PooledText> texts_;
    std::vector<std::unique_ptr<char[]>> blocks_;
    char* next_ = nullptr;
    std::size_t left_ = 0;
};

} // namespace

struct TextPool::Content
{
    std::array<Shard, 64> shards;

    // The upper bits choose the shard, since the lower ones choose the place inside.
    Shard& Of(std::size_t hash) { return shards[hash >> (sizeof(hash) * 8 - 6)]; }
};

TextPool::TextPool() : content_(std::make_unique<Content>()) {}
TextPool::~TextPool() = default;

PooledText TextPool::Add(std::string_view text)
{
    if (text.empty())
        return {};
    const std::size_t hash = std::hash<std::string_view>()(text);
    return content_->Of(hash).Add(text, hash);
}

} // namespace qv
