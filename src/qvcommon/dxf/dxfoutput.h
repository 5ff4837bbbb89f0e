// Grows the text of a drawing pair by pair.
#pragma once

#include "qvcommon/base/colour.h"

#include <string>
#include <string_view>

namespace qv {

// Stands for the number by which other records may name this one; it is given when the text goes into the file.
inline constexpr char DxfHandleMark = '\x01';

class DxfOutput
{
public:
    void Text(int code, std::string_view value);
    void Integer(int code, long long value);
    void Real(int code, double value);
    void NewHandle(int code = 5);
    // A point in the axes of the system; its codes are `first` and first + 10.
    void Point(int first, double x, double y);
    void Colour(qv::Colour colour);
    // Pairs as the frame of a drawing has them.
    void Pairs(std::string_view pairs);

    const std::string& GetText() const { return text_; }
    void Clear() { text_.clear(); }

private:
    void Code(int code);
    void Padded(std::string_view value, std::size_t width);

    std::string text_;
    // Neighbours mostly have one colour, and finding its index takes long.
    qv::Colour lastColour_{0};
    int lastIndex_ = 7;
};

} // namespace qv
