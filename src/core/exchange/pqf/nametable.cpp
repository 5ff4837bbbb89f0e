#include "core/exchange/pqf/nametable.h"

#include "qvcommon/files/recordstream.h"

#include <algorithm>

std::uint16_t qv::NameTable::Add(std::string_view name)
{
    if (name.empty())
        return None;
    std::string entry(name.substr(0, EntrySize - 1));
    const auto [found, isNew] = indexes_.try_emplace(entry, static_cast<std::uint16_t>(names_.size()));
    if (isNew)
        names_.push_back(std::move(entry));
    return found->second;
}

std::uint16_t qv::NameTable::Find(std::string_view name) const
{
    const auto found = indexes_.find(std::string(name.substr(0, EntrySize - 1)));
    return found == indexes_.end() ? None : found->second;
}

std::string qv::NameTable::Write() const
{
    RecordWriter stream;
    for (const std::string& name : names_)
        stream.Text(name, EntrySize);
    return stream.Take();
}

qv::ReadNames::ReadNames(ByteReader table, std::size_t count, TextPool& pool)
{
    const std::size_t there = table.IsValid() ? std::min(count, table.Left() / NameTable::EntrySize) : 0;
    for (std::size_t i = 0; i < there; ++i)
        names_.push_back(pool.Add(table.ReadFixedText(NameTable::EntrySize)));
}
