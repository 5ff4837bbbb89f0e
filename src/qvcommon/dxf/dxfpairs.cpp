/*
 * Cuts a drawing into pairs of code and value without loading it whole. Next takes two lines from
 * NextLine, which calls Fill whenever the buffer holds no complete line. Open must come first, as
 * it also sets the size that Percent needs and skips a byte order mark. Fill moves and resizes the
 * buffer, so a line from NextLine holds only until the next call; DxfPairs copies values to keep
 * them longer.
 */
#include "qvcommon/dxf/dxfpairs.h"

#include "qvcommon/base/qvpoint.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/texttable.h"
#include "qvcommon/text/trim.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>

namespace qv {

namespace {

// What users mistake for a text drawing; nothing when it may be one.
CQvError FindForeignFormat(std::string_view start)
{
    if (start.starts_with("AutoCAD Binary DXF"))
        return CQvError(CommonText(6019));
    if (start.starts_with("AC10"))
        return CQvError(CommonText(6020));
    return {};
}

} // namespace

double DxfPair::Real() const
{
    const double number = LeadingReal(value);
    // The comparison also fails for something that is not a number, which thus becomes NotSet too.
    return std::abs(number) < NotSet ? number : NotSet;
}

int DxfPair::Integer() const
{
    return static_cast<int>(
        std::clamp<long long>(LeadingInteger(value), std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
}

bool DxfPair::Is(int wantedCode, std::string_view text) const
{
    return code == wantedCode && EqualNoCase(value, text);
}

void DxfPairs::Clear()
{
    text_.clear();
    places_.clear();
}

void DxfPairs::Add(const DxfPair& pair)
{
    // Offsets are kept and not addresses, since text_ may move as it grows. Its size must be taken
    // before the value is added.
    places_.push_back({pair.code, text_.size(), pair.value.size()});
    text_ += pair.value;
}

CQvError DxfPairReader::Open(const std::filesystem::path& path)
{
    file_.open(path, std::ios::binary);
    std::error_code unknown;
    const auto size = std::filesystem::file_size(path, unknown);
    if (!file_ || unknown)
        return CQvError(CommonText(6009) + std::string(":\n") + TextFromPath(path)).SetErrFileAndLine();
    size_ = size;
    Fill();
    const std::string_view start(buffer_.data(), filled_);
    constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";
    if (start.starts_with(byteOrderMark))
        position_ = byteOrderMark.size();
    return FindForeignFormat(start).SetErrFileAndLine();
}

int DxfPairReader::Percent() const
{
    // Bytes still waiting in the buffer are not done: with all 1000 bytes read and 750 waiting,
    // the result is 25.
    const std::uint64_t done = read_ - (filled_ - position_);
    return size_ == 0 ? 100 : static_cast<int>(std::min<std::uint64_t>(100, done * 100 / size_));
}

// What is left of the buffer moves to its beginning; it grows only for a line longer than itself.
bool DxfPairReader::Fill()
{
    constexpr std::size_t smallest = 1 << 18;
    std::copy(buffer_.begin() + static_cast<std::ptrdiff_t>(position_),
              buffer_.begin() + static_cast<std::ptrdiff_t>(filled_), buffer_.begin());
    filled_ -= position_;
    position_ = 0;
    // Growing at half full leaves room for each read, so a count of 0 means that the file gives no
    // more.
    if (filled_ * 2 >= buffer_.size())
        buffer_.resize(std::max(smallest, buffer_.size() * 2));
    file_.read(buffer_.data() + filled_, static_cast<std::streamsize>(buffer_.size() - filled_));
    const auto count = static_cast<std::size_t>(file_.gcount());
    filled_ += count;
    read_ += count;
    return count > 0;
}

bool DxfPairReader::NextLine(std::string_view& line)
{
    for (std::size_t searched = 0;;) {
        const char* start = buffer_.data() + position_;
        const std::size_t left = filled_ - position_;
        const void* end = left > searched ? std::memchr(start + searched, '\n', left - searched) : nullptr;
        if (end) {
            line = {start, static_cast<std::size_t>(static_cast<const char*>(end) - start)};
            position_ += line.size() + 1;
            return true;
        }
        // The count is relative to position_, so it still fits after Fill has moved the rest, and
        // a long line is not searched twice.
        searched = left;
        if (!Fill()) {
            // The last line needs no line end; an empty rest is the end of the file.
            line = std::string_view(buffer_).substr(position_, filled_ - position_);
            position_ = filled_;
            return !line.empty();
        }
    }
}

bool DxfPairReader::Next()
{
    std::string_view line;
    if (!NextLine(line))
        return false;
    line = Trim(line);
    // The code is read before the second NextLine, which may move the buffer under this line. A
    // code that is no number ends the reading just as the end of the file does.
    const auto [end, error] = std::from_chars(line.data(), line.data() + line.size(), pair_.code);
    if (error != std::errc() || !NextLine(line))
        return false;
    if (line.ends_with('\r'))
        line.remove_suffix(1);
    pair_.value = StrTrim(line);
    const auto isSpecial = [](char letter) { return static_cast<unsigned char>(letter) >= 0x80 || letter == '\\'; };
    if (std::ranges::any_of(pair_.value, isSpecial)) {
        // A member holds the decoded text, so it lives on after the call.
        converted_ = letters_.Decode(pair_.value);
        pair_.value = converted_;
    }
    return true;
}

} // namespace qv
