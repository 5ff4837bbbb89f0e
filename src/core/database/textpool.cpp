#include "core/database/textpool.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <functional>
#include <mutex>
#include <vector>

namespace qv {

namespace {

// A part of the texts with a lock of its own. The table is open: a text stands in the first free place behind
// that of its hash.
class Shard
{
public:
    PooledText Add(std::string_view text, std::size_t hash)
    {
        const std::lock_guard lock(guard_);
        if ((count_ + 1) * 4 > places_.size() * 3)
            Grow();
        const auto shortHash = static_cast<std::uint32_t>(hash);
        Place& place = places_[FindPlace(shortHash, [text](const Place& other) { return other.text.View() == text; })];
        if (place.text.IsEmpty()) {
            place = {Store(text), shortHash};
            ++count_;
        }
        return place.text;
    }

private:
    // The texts lie all over the memory, and most of those in the way differ by their hash already.
    struct Place
    {
        PooledText text;
        std::uint32_t hash = 0;
    };

    template <typename IsSame>
    std::size_t FindPlace(std::uint32_t hash, IsSame isSame) const
    {
        const std::size_t mask = places_.size() - 1;
        std::size_t place = hash & mask;
        while (!places_[place].text.IsEmpty() && (places_[place].hash != hash || !isSame(places_[place])))
            place = (place + 1) & mask;
        return place;
    }

    void Grow()
    {
        std::vector<Place> old(std::max<std::size_t>(16, places_.size() * 2));
        old.swap(places_);
        for (const Place& one : old)
            if (!one.text.IsEmpty())
                places_[FindPlace(one.hash, [](const Place&) { return false; })] = one;
    }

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
    std::vector<Place> places_;
    std::vector<std::unique_ptr<char[]>> blocks_;
    char* next_ = nullptr;
    std::size_t left_ = 0;
    std::size_t count_ = 0;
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
