// MD5 digests of texts and files as 32 lower-case hexadecimal digits, as the control files for the centre hold them.
#pragma once

#include <cstddef>
#include <filesystem>
#include <span>
#include <string>
#include <string_view>

class CQvMD5
{
public:
    static std::string MD5String(std::string_view text);
    // Empty when any part of the file cannot be read.
    static std::string MD5File(const std::filesystem::path& file);
    static std::string PrintMD5(std::span<const std::byte, 16> digest);
};
