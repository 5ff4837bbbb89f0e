/*
 * Walks over the object records once and notes where each block ends, so that other threads can
 * read finished blocks meanwhile. An end is stored before ready_ counts its block, and WaitFor
 * looks at an end only after that.
 */
#include "core/exchange/pqf/recordfinder.h"

#include "core/exchange/pqf/objectrecord.h"

#include <algorithm>

namespace qv {

RecordFinder::RecordFinder(ByteReader table, std::size_t count, int version)
    : bytes_(table), count_(std::min(count, table.Left() / SmallestObjectRecord)), version_(version),
      ends_(count_ / BlockSize + 1, table.Position())
{
}

void RecordFinder::Run()
{
    ByteReader bytes = bytes_;
    for (std::size_t size = 1; found_ < count_ && size > 0;) {
        size = MeasureObjectRecord(bytes, version_);
        bytes.Skip(size);
        found_ += size > 0;
        if (found_ % BlockSize == 0 && size > 0) {
            ends_[found_ / BlockSize - 1] = bytes.Position();
            ready_ = found_ / BlockSize;
            ready_.notify_all();
        }
    }
    // Of 20000 sound records, block 2 ends here. After damage its block is cut short and later
    // ones are empty, so no thread waits forever.
    std::fill(ends_.begin() + static_cast<std::ptrdiff_t>(found_ / BlockSize), ends_.end(), bytes.Position());
    ready_ = ends_.size();
    ready_.notify_all();
}

ByteReader RecordFinder::WaitFor(std::size_t block) const
{
    for (std::size_t ready = ready_; ready <= block; ready = ready_)
        ready_.wait(ready);
    ByteReader bytes = bytes_;
    bytes.Seek(block == 0 ? bytes_.Position() : ends_[block - 1]);
    return bytes.ReadBlock(ends_[block] - bytes.Position());
}

} // namespace qv
