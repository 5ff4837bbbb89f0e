// Finds where the object records of a job file lie. Only the one before tells where a record begins, so one thread
// walks over all of them; the others read what it has found already.
#pragma once

#include "qvcommon/files/bytereader.h"

#include <atomic>
#include <cstddef>
#include <vector>

namespace qv {

class RecordFinder
{
public:
    static constexpr std::size_t BlockSize = 8192; // records

    // `count` is what the file says; there is never room for more than `Most`.
    RecordFinder(ByteReader table, std::size_t count, int version);
    std::size_t Most() const { return count_; }

    // Walks until the end, or until the first damaged record.
    void Run();
    // The records of a block, one behind the other; waits until they are found. None behind a damaged one.
    ByteReader WaitFor(std::size_t block) const;

    // After Run.
    std::size_t Found() const { return found_; }
    std::size_t End() const { return ends_.back(); } // in the file

private:
    ByteReader bytes_;
    std::size_t count_;
    int version_;
    std::vector<std::size_t> ends_; // of every block
    std::size_t found_ = 0;
    std::atomic<std::size_t> ready_ = 0; // blocks
};

} // namespace qv
