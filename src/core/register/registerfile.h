// A register file as text: the lines "key=value" of its section "TABLICE", and the values of one line.
#pragma once

#include "qvcommon/base/result.h"

#include <cstdint>
#include <filesystem>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace qv {

struct RegisterLine
{
    std::string_view key; // exact: case and blanks count
    std::string_view value;
};

class RegisterFile
{
public:
    RegisterFile() = default;
    explicit RegisterFile(std::string text);

    // Fails when the file cannot be read or lacks the section.
    static Result<RegisterFile> Read(const std::filesystem::path& path);

    bool HasSection() const { return hasSection_; }
    std::span<const RegisterLine> GetLines() const { return lines_; }

private:
    std::unique_ptr<const std::string> text_; // the lines point into it
    std::vector<RegisterLine> lines_;
    bool hasSection_ = false;
};

// The comma-separated values of a line, numbered from 1. A missing or empty value gives the stated default.
class LineValues
{
public:
    explicit LineValues(std::string_view line);

    std::size_t Count() const { return values_.size(); }
    bool Has(std::size_t number) const { return !Text(number).empty(); }
    const std::string& Text(std::size_t number) const;
    // Names are keys in data files, which hold no more than so many characters.
    std::string Name(std::size_t number, std::size_t longest = 31) const { return Text(number).substr(0, longest); }
    int Integer(std::size_t number, int missing = 0) const;
    std::uint32_t Bits(std::size_t number, std::uint32_t missing = 0) const;
    double Real(std::size_t number, double missing = 0) const;
    // Everything from a value to the end of the line, commas included.
    std::string Rest(std::size_t number) const;

private:
    std::string_view line_;
    std::vector<std::string> values_;
    std::vector<std::size_t> starts_;
};

} // namespace qv
