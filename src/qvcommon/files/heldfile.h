// Tells other programs that a file is in use, for as long as this object lives. The mark ends with the program, however
// that ends, so what nobody holds was left behind.
#pragma once

#include <filesystem>

namespace qv {

class HeldFile
{
public:
    HeldFile() = default;
    // Takes a file that is there. Of all programs that try, one gets it.
    explicit HeldFile(const std::filesystem::path& file);
    // The same for a name that is free: the file is made, and empty. Whoever was ended before he wrote anything left
    // such a file, too.
    static HeldFile TakeName(const std::filesystem::path& file);
    // Of a file that this program has open, for as long as either of them lives.
    static HeldFile OfOpenFile(int descriptor);
    ~HeldFile() { Release(); }
    HeldFile(HeldFile&& other) noexcept;
    HeldFile& operator=(HeldFile&& other) noexcept;

    explicit operator bool() const { return descriptor_ >= 0; }
    // False when somebody removed or replaced it in spite of the mark.
    bool IsStillAt(const std::filesystem::path& file) const;
    void Release();

private:
    int descriptor_ = -1;
};

// By this program or by another one.
bool IsHeld(const std::filesystem::path& file);

} // namespace qv
