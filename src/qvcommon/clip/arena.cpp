#include "qvcommon/clip/arena.h"

#include <new>

#ifdef __linux__
#include <sys/mman.h>
#endif

namespace qv::clip {

namespace {

constexpr std::size_t largePage = std::size_t(1) << 21;

// Smaller blocks the heap keeps, and hands out again with their pages.
constexpr std::size_t smallestWithLargePages = std::size_t(1) << 25;

std::align_val_t AlignmentFor(std::size_t bytes)
{
    return std::align_val_t(bytes < smallestWithLargePages ? alignof(std::max_align_t) : largePage);
}

} // namespace

LargeBlock::LargeBlock(std::size_t bytes)
    : start_(static_cast<std::byte*>(::operator new(bytes, AlignmentFor(bytes)))), bytes_(bytes)
{
#ifdef MADV_HUGEPAGE
    if (bytes >= smallestWithLargePages)
        madvise(start_, bytes / largePage * largePage, MADV_HUGEPAGE); // refused or not, the memory is there
#endif
}

LargeBlock::~LargeBlock()
{
    ::operator delete(start_, AlignmentFor(bytes_));
}

} // namespace qv::clip
