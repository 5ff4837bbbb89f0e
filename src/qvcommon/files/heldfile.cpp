#include "qvcommon/files/heldfile.h"

#include <utility>

#ifdef __unix__
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>
#endif

#ifdef __unix__

qv::HeldFile::HeldFile(const std::filesystem::path& file) : descriptor_(open(file.c_str(), O_RDONLY | O_CLOEXEC))
{
    if (descriptor_ >= 0 && flock(descriptor_, LOCK_SH | LOCK_NB) != 0)
        Release();
}

void qv::HeldFile::Release()
{
    if (const int descriptor = std::exchange(descriptor_, -1); descriptor >= 0)
        close(descriptor);
}

bool qv::IsHeld(const std::filesystem::path& file)
{
    const int descriptor = open(file.c_str(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0)
        return false;
    const bool isFree = flock(descriptor, LOCK_EX | LOCK_NB) == 0;
    close(descriptor);
    return !isFree;
}

#else

qv::HeldFile::HeldFile(const std::filesystem::path&) {}
void qv::HeldFile::Release() {}
bool qv::IsHeld(const std::filesystem::path&)
{
    return false;
}

#endif

qv::HeldFile::HeldFile(HeldFile&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}

qv::HeldFile& qv::HeldFile::operator=(HeldFile&& other) noexcept
{
    Release();
    descriptor_ = std::exchange(other.descriptor_, -1);
    return *this;
}
