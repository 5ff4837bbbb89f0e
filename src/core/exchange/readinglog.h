// What went wrong while a data file was read, one line for each object, in a text file beside it.
#pragma once

#include "qvcommon/base/qverror.h"

#include <cstddef>
#include <filesystem>
#include <string>
#include <string_view>

namespace qv {

class OperationHost;

class ReadingLog
{
public:
    // `head` is the first line, by which a later reading knows that the file may be replaced.
    ReadingLog(const std::filesystem::path& dataFile, std::string head, OperationHost& host);

    void Add(std::string_view line);
    // `line` 0: no line of the file is to blame.
    void Add(const CQvError& error, std::size_t line);
    bool IsEmpty() const { return text_.empty(); }

    // Gives the path of the log; empty when there was nothing to log, or no place for it.
    std::filesystem::path Write() const;

private:
    std::filesystem::path dataFile_;
    std::string head_;
    std::string text_;
    OperationHost& host_;
};

} // namespace qv
