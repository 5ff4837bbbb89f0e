// Reads and writes packed little-endian records. Reader and writer have the same operations, so one list of fields,
// a template over the stream, serves both and cannot disagree with itself:
//
//     template <typename Stream, typename Line>
//     void TransferLine(Stream& stream, Line& line)
//     {
//         stream.template Number<std::uint32_t>(line.colour);
//         stream.Text(line.name, 32);
//     }
//
// Either turns invalid when something does not fit: bytes that are missing, a number or text beyond its field.
#pragma once

#include "qvcommon/files/bytereader.h"

#include <cmath>
#include <concepts>
#include <cstdint>
#include <limits>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

namespace qv {

class RecordReader
{
public:
    static constexpr bool Reads = true;

    explicit RecordReader(std::string_view bytes) : in_(bytes) {}
    explicit RecordReader(ByteReader bytes) : in_(bytes) {}

    bool IsValid() const { return in_.IsValid(); }
    bool AtEnd() const { return in_.Left() == 0; }
    ByteReader& Bytes() { return in_; }
    // For content that is complete but makes no sense.
    void Refuse() { in_.Skip(std::numeric_limits<std::uint64_t>::max()); }

    template <typename Stored, typename Value>
    void Number(Value& value)
    {
        value = static_cast<Value>(in_.Read<Stored>());
    }
    template <typename Stored>
    void Hundredths(double& value)
    {
        value = in_.Read<Stored>() / 100.0;
    }
    // Negative widths are marks, not measures.
    void Width(double& value)
    {
        const int stored = in_.Read<std::int16_t>();
        value = stored < 0 ? stored : stored / 100.0;
    }
    void Text(std::string& text, std::size_t width) { text = in_.ReadFixedText(width); }
    void Skip(std::size_t width) { in_.Skip(width); }

    // The number of elements, then the elements by `transfer`; `smallest` is the least size of one.
    template <typename Count, typename Element, typename Transfer>
    void List(std::vector<Element>& list, std::size_t smallest, Transfer transfer)
    {
        const auto count = in_.Read<Count>();
        if (std::cmp_less(count, 0) || !in_.CanHold(static_cast<std::uint64_t>(count), smallest)) {
            Refuse();
            return;
        }
        list.resize(static_cast<std::size_t>(count));
        for (Element& element : list)
            transfer(*this, element);
    }

private:
    ByteReader in_;
};

class RecordWriter
{
public:
    static constexpr bool Reads = false;

    bool IsValid() const { return valid_; }
    std::size_t Size() const { return out_.size(); }
    std::string Take() { return std::move(out_); }
    void RefuseUnless(bool fits) { valid_ = valid_ && fits; }

    template <typename Stored, typename Value>
    void Number(const Value& value)
    {
        if constexpr (std::is_enum_v<Value>)
            Put<Stored>(static_cast<std::underlying_type_t<Value>>(value));
        else
            Put<Stored>(value);
    }
    template <typename Stored>
    void Hundredths(double value)
    {
        Put<Stored>(std::round(value * 100));
    }
    void Width(double value) { Put<std::int16_t>(value < 0 ? value : std::round(value * 100)); }
    // A text needs room for the zero byte behind it.
    void Text(std::string_view text, std::size_t width)
    {
        valid_ = valid_ && text.size() < width;
        const std::size_t length = std::min(text.size(), width - 1);
        out_.append(text.substr(0, length)).append(width - length, '\0');
    }
    void Skip(std::size_t width) { out_.append(width, '\0'); }
    void Raw(std::string_view bytes) { out_ += bytes; }

    template <typename Count, typename Element, typename Transfer>
    void List(const std::vector<Element>& list, std::size_t, Transfer transfer)
    {
        Put<Count>(list.size());
        for (const Element& element : list)
            transfer(*this, element);
    }

private:
    template <typename Stored, typename Value>
    static bool Fits(Value value)
    {
        if constexpr (std::is_floating_point_v<Stored>)
            return true;
        else if constexpr (std::is_floating_point_v<Value>)
            return value >= static_cast<Value>(std::numeric_limits<Stored>::min()) &&
                   value <= static_cast<Value>(std::numeric_limits<Stored>::max());
        else if constexpr (std::same_as<Value, bool> || std::same_as<Value, char>)
            return true;
        else
            return std::in_range<Stored>(value);
    }

    template <typename Stored, typename Value>
    void Put(Value value)
    {
        valid_ = valid_ && Fits<Stored>(value);
        const Stored stored = valid_ ? static_cast<Stored>(value) : Stored{};
        out_.append(reinterpret_cast<const char*>(&stored), sizeof stored);
    }

    std::string out_;
    bool valid_ = true;
};

} // namespace qv
