// Walks the lines of a text that came from outside. Lines are whole, whatever their length, and end with LF,
// CR LF or the text.
#pragma once

#include <cstddef>
#include <string_view>

namespace qv {

class LineReader
{
public:
    explicit LineReader(std::string_view text) : text_(text) {}

    // False behind the last line; `line` has no line end.
    bool Next(std::string_view& line)
    {
        if (position_ >= text_.size())
            return false;
        const std::size_t end = text_.find('\n', position_);
        line = text_.substr(position_, end == std::string_view::npos ? end : end - position_);
        position_ = end == std::string_view::npos ? text_.size() : end + 1;
        if (line.ends_with('\r'))
            line.remove_suffix(1);
        ++number_;
        return true;
    }

    // Counted from 1, for messages.
    std::size_t LineNumber() const { return number_; }
    std::size_t Position() const { return position_; }

private:
    std::string_view text_;
    std::size_t position_ = 0;
    std::size_t number_ = 0;
};

} // namespace qv
