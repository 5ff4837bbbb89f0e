// Tells other programs that a file is in use, for as long as this object lives. The mark ends with the program, however
// that ends, so what nobody holds was left behind.
#pragma once

#include <filesystem>

namespace qv {

class HeldFile
{
public:
    HeldFile() = default;
    // A file that cannot be opened is not held.
    explicit HeldFile(const std::filesystem::path& file);
    ~HeldFile() { Release(); }
    HeldFile(HeldFile&& other) noexcept;
    HeldFile& operator=(HeldFile&& other) noexcept;

    void Release();

private:
    int descriptor_ = -1;
};

// By this program or by another one.
bool IsHeld(const std::filesystem::path& file);

} // namespace qv
