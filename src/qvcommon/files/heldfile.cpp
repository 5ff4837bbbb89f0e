/*
 * Marks files as in use. On Unix the mark is an flock on an open descriptor, which the system
 * drops when the last copy of that descriptor is closed, also at the end of a program. Elsewhere
 * only the existence of the file counts, and descriptor_ is a mere flag. In both cases -1 means
 * that nothing is held.
 */
#include "qvcommon/files/heldfile.h"

#include <utility>

#ifdef __unix__
#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>
#else
#include <cstdio>
#endif

#ifdef __unix__

namespace {

// Unknown is kept apart from OfAnother because the callers differ: the constructor accepts it,
// while TakeName does so only for a file it has just made.
enum class Mark
{
    Ours,
    OfAnother,
    Unknown // the disk knows no such marks
};

// Does not wait. The lock belongs to the opening, not to the process, so a second opening in this
// same program is refused as well.
Mark SetMark(int descriptor)
{
    if (flock(descriptor, LOCK_EX | LOCK_NB) == 0)
        return Mark::Ours;
    return errno == EWOULDBLOCK || errno == EACCES ? Mark::OfAnother : Mark::Unknown;
}

// Network disks mark only files that are open for writing.
int OpenForMark(const std::filesystem::path& file)
{
    // O_CLOEXEC keeps a started program from inheriting the descriptor, which would prolong the
    // mark.
    const int descriptor = open(file.c_str(), O_RDWR | O_CLOEXEC);
    return descriptor >= 0 ? descriptor : open(file.c_str(), O_RDONLY | O_CLOEXEC);
}

// Whoever held the file may have replaced or removed it between the opening and the mark.
bool IsStillNamed(int descriptor, const std::filesystem::path& file)
{
    struct stat opened = {}, named = {};
    return fstat(descriptor, &opened) == 0 && stat(file.c_str(), &named) == 0 && opened.st_dev == named.st_dev &&
           opened.st_ino == named.st_ino;
}

} // namespace

qv::HeldFile::HeldFile(const std::filesystem::path& file) : descriptor_(OpenForMark(file))
{
    if (descriptor_ >= 0 && (SetMark(descriptor_) == Mark::OfAnother || !IsStillNamed(descriptor_, file)))
        Release();
}

qv::HeldFile qv::HeldFile::TakeName(const std::filesystem::path& file)
{
    constexpr mode_t usualRights = 0666;
    HeldFile held;
    held.descriptor_ = open(file.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, usualRights);
    const bool isNew = held.descriptor_ >= 0;
    if (!isNew)
        held.descriptor_ = open(file.c_str(), O_RDWR | O_CLOEXEC);
    if (held.descriptor_ < 0)
        return held;
    const Mark mark = SetMark(held.descriptor_);
    struct stat state = {};
    // The size is read after marking, since an earlier holder may have written until then. An
    // existing file must be empty and marked by us: where the disk knows no marks, it cannot be
    // told from one in use.
    const bool isFree = fstat(held.descriptor_, &state) == 0 && state.st_size == 0 &&
                        IsStillNamed(held.descriptor_, file) &&
                        (mark == Mark::Ours || (isNew && mark == Mark::Unknown));
    if (!isFree)
        held.Release();
    return held;
}

// The copy shares the lock with the given descriptor, where opening the file anew would collide
// with it. The caller's descriptor stays open in any case.
qv::HeldFile qv::HeldFile::OfOpenFile(int descriptor)
{
    HeldFile held;
    held.descriptor_ = fcntl(descriptor, F_DUPFD_CLOEXEC, 0);
    if (held.descriptor_ >= 0 && SetMark(held.descriptor_) == Mark::OfAnother)
        held.Release();
    return held;
}

bool qv::HeldFile::IsStillAt(const std::filesystem::path& file) const
{
    return descriptor_ >= 0 && IsStillNamed(descriptor_, file);
}

void qv::HeldFile::Release()
{
    if (const int descriptor = std::exchange(descriptor_, -1); descriptor >= 0)
        close(descriptor);
}

// Finds out by trying: a mark gained here ends with the close. A file that cannot be opened counts
// as not held.
bool qv::IsHeld(const std::filesystem::path& file)
{
    const int descriptor = OpenForMark(file);
    if (descriptor < 0)
        return false;
    const bool isHeld = SetMark(descriptor) == Mark::OfAnother;
    close(descriptor);
    return isHeld;
}

#else

// Names are still taken by one program alone; a file of an ended program cannot be told from one in use.
qv::HeldFile::HeldFile(const std::filesystem::path& file)
{
    std::error_code unreadable;
    if (std::filesystem::exists(file, unreadable))
        descriptor_ = 0;
}

qv::HeldFile qv::HeldFile::TakeName(const std::filesystem::path& file)
{
    HeldFile held;
    // "x" makes fopen fail for a name that exists, so one program gets it. Unlike on Unix, an
    // empty file left behind is not taken.
    if (std::FILE* made = std::fopen(file.string().c_str(), "wx")) {
        std::fclose(made);
        held.descriptor_ = 0;
    }
    return held;
}

qv::HeldFile qv::HeldFile::OfOpenFile(int)
{
    HeldFile held;
    held.descriptor_ = 0;
    return held;
}

bool qv::HeldFile::IsStillAt(const std::filesystem::path& file) const
{
    std::error_code unreadable;
    return descriptor_ >= 0 && std::filesystem::exists(file, unreadable);
}

void qv::HeldFile::Release()
{
    descriptor_ = -1;
}

bool qv::IsHeld(const std::filesystem::path&)
{
    return false;
}

#endif

qv::HeldFile::HeldFile(HeldFile&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}

qv::HeldFile& qv::HeldFile::operator=(HeldFile&& other) noexcept
{
    // Without this test, assigning an object to itself would close its own descriptor and lose the
    // mark.
    if (this != &other) {
        Release();
        descriptor_ = std::exchange(other.descriptor_, -1);
    }
    return *this;
}
