/*
 * Collects the names for a job file, writes them as entries of fixed size and reads them back as
 * pooled texts. An index is the position of a name in the order of first addition, which is also
 * the order in the file. Records only look names up, so a name has to be added before a record
 * with it is written.
 */
#include "core/exchange/pqf/nametable.h"

#include "qvcommon/files/recordstream.h"

#include <algorithm>

std::uint16_t qv::NameTable::Add(std::string_view name)
{
    if (name.empty())
        return None;
    const std::string_view entry = name.substr(0, EntrySize - 1);
    if (const auto found = indexes_.find(entry); found != indexes_.end())
        return found->second;
    // From 65536 names on the cast wraps, so the indexes hold only while FitsFormat is true.
    const auto index = static_cast<std::uint16_t>(names_.size());
    indexes_.emplace(entry, index);
    names_.emplace_back(entry);
    return index;
}

std::uint16_t qv::NameTable::Find(std::string_view name) const
{
    const auto found = indexes_.find(name.substr(0, EntrySize - 1));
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
    // With 100 bytes left and a count of 5 only 2 names are read, as a third would need 144 bytes.
    const std::size_t there = table.IsValid() ? std::min(count, table.Left() / NameTable::EntrySize) : 0;
    for (std::size_t i = 0; i < there; ++i)
        names_.push_back(pool.Add(table.ReadFixedText(NameTable::EntrySize)));
}
