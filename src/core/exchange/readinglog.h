// What was noted while a data file was read, in a text file beside it. Readers only add to it: whoever called them
// writes it, however the reading ended.
#pragma once

#include "qvcommon/base/qverror.h"

#include <cstddef>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace qv {

class ReadingLog
{
public:
    void Add(std::string_view line);
    // `objectLine`: where the object at fault begins in a text file; 0 when no line tells.
    void Add(const CQvError& error, std::size_t objectLine = 0);
    bool IsEmpty() const { return blocks_.empty(); }
    std::string Text() const;

    // `head` is the first line, by which a later reading knows that the file may be replaced. Gives the path of the
    // log; empty when nothing was noted, or when there is no place for it.
    std::filesystem::path Write(const std::filesystem::path& dataFile, std::string_view head) const;

private:
    std::vector<std::string> blocks_; // a text of a million lines would stop the reading each time that it grows
};

} // namespace qv
