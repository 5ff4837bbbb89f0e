// A TIFF file in memory, opened with the library that knows the format. Whatever the library complains about is kept
// with the file instead of being printed.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

struct tiff;

namespace qv {

class TiffFile
{
public:
    // The bytes must live as long as this.
    static TiffFile Read(std::string_view bytes);
    static TiffFile Create(std::string& content);
    // To change the directories of an existing file.
    static TiffFile Change(std::string& content);

    ~TiffFile();
    TiffFile(TiffFile&&) noexcept;

    bool IsOpen() const { return tiff_ != nullptr; }
    tiff* Get() const { return tiff_; }
    // Writes what is not yet written. False when something went wrong since the file was opened.
    bool Close();
    // The first complaint.
    const std::string& Problem() const;

    std::uint32_t Number(std::uint32_t tag, std::uint32_t missing = 0) const;
    std::uint16_t Word(std::uint32_t tag, std::uint16_t missing = 0) const; // of the fields of 16 bits
    // Dots per metre along the rows and across them; 0 where the file does not tell.
    std::pair<double, double> Resolution() const;

private:
    struct Stream;
    TiffFile(std::unique_ptr<Stream> stream, const char* mode);

    std::unique_ptr<Stream> stream_;
    tiff* tiff_ = nullptr;
};

} // namespace qv
