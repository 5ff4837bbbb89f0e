#include "qvcommon/files/unfinishedline.h"

#include "qvcommon/files/linereader.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/trim.h"

#include <algorithm>
#include <cctype>
#include <string>

namespace {

bool IsPartOfWord(char c)
{
    return std::isalnum(static_cast<unsigned char>(c)) || static_cast<unsigned char>(c) > 0x7F;
}

// Signs of a number, and marks of known points, say nothing about what follows.
constexpr std::string_view signs = "+-$#";

// Only decimals keep their number: names and whole parts differ from line to line.
std::string Shape(std::string_view line)
{
    std::string shape;
    bool isDecimal = false;
    for (const char c : line) {
        if (signs.find(c) != signs.npos)
            continue;
        isDecimal = c == '.' || (isDecimal && IsPartOfWord(c));
        const char kind = IsPartOfWord(c) ? 'a' : c;
        const bool isRepeated = shape.ends_with(kind) && (kind == 'a' || kind == ' ');
        if (isDecimal || !isRepeated)
            shape += kind;
    }
    return shape;
}

// A label or a keyword.
std::string_view Start(std::string_view line)
{
    return line.substr(0, line.find_first_of("= \t,"));
}

} // namespace

std::string_view qv::UnfinishedLine(std::string_view text)
{
    const std::size_t end = text.rfind('\n');
    if (end == text.npos || end + 1 == text.size())
        return {};
    const std::string_view last = text.substr(end + 1);
    const std::string shape = Shape(last);
    struct Others
    {
        bool areThere = false;
        bool areLonger = false;
        bool areAlike = false;
    };
    Others labelled;
    Others all;
    LineReader lines(text.substr(0, end));
    for (std::string_view line; lines.Next(line);) {
        const std::string other = Shape(line);
        for (Others* others : {&all, Start(line) == Start(last) ? &labelled : &all}) {
            others->areThere = true;
            others->areLonger |= other.size() > shape.size() && other.starts_with(shape);
            others->areAlike |= TrimRight(other) == TrimRight(shape);
        }
    }
    // Without a number, the line may be a remark that ends the file.
    const bool isLabelled = labelled.areThere;
    const Others& others = isLabelled ? labelled : all;
    return others.areLonger && !others.areAlike && (isLabelled || last.find('.') != last.npos) ? last
                                                                                               : std::string_view();
}

std::string_view qv::UnfinishedPoint(std::string_view text)
{
    return text.substr(text.size() - UnfinishedLine(WithPoint(text)).size());
}
