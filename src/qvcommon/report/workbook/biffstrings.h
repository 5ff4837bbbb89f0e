// The texts of a workbook in the older format. Every text is stored once, and cells name it by its number.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace qv {

class BiffStrings
{
public:
    std::uint32_t Add(std::string_view text);
    std::string Records() const;

private:
    std::unordered_map<std::string, std::uint32_t> numbers_;
    std::vector<const std::string*> texts_;
    std::size_t uses_ = 0;
};

} // namespace qv
