// Names that many records of a job file repeat; a record holds a 16-bit index into this table.
#pragma once

#include "core/database/textpool.h"
#include "qvcommon/files/bytereader.h"

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace qv {

class NameTable
{
public:
    static constexpr std::uint16_t None = 0xFFFF;
    static constexpr std::size_t EntrySize = 48;

    // An empty name is None. Names too long for an entry are cut, as they are wherever such a name is looked up.
    std::uint16_t Add(std::string_view name);
    std::uint16_t Find(std::string_view name) const;
    std::size_t Count() const { return names_.size(); }
    bool FitsFormat() const { return names_.size() < None; }
    const std::vector<std::string>& Names() const { return names_; }
    std::string Write() const;

private:
    struct Hash
    {
        using is_transparent = void;
        std::size_t operator()(std::string_view name) const { return std::hash<std::string_view>()(name); }
    };

    std::unordered_map<std::string, std::uint16_t, Hash, std::equal_to<>> indexes_;
    std::vector<std::string> names_;
};

// The names as read, pooled once for all records. An index beyond the table is an empty name; so is one beyond the end
// of a file that was cut short.
class ReadNames
{
public:
    ReadNames() = default;
    ReadNames(ByteReader table, std::size_t count, TextPool& pool);
    PooledText operator[](std::uint16_t index) const { return index < names_.size() ? names_[index] : PooledText(); }
    std::size_t Count() const { return names_.size(); }

private:
    std::vector<PooledText> names_;
};

} // namespace qv
