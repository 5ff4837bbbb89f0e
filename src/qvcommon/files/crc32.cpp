/*
 * Writes and checks the checksum lines of text files. The sum leaves line ends out, so a file
 * gives the same result with LF or CR LF. There are two ways to write: one rereads a file that the
 * caller holds open and appends the line, the other sums the text while it goes out. Checking runs
 * through one reader, which takes pieces of any size, joins cut lines and compares at each line
 * that starts with the marker. Writer and reader must sum the same bytes in the same order: the
 * text above, the marker, then the optional tail.
 */
#include "qvcommon/files/crc32.h"

#include "qvcommon/files/fileblocks.h"
#include "qvcommon/files/linereader.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/text/trim.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <limits>
#include <zlib.h>

namespace {

constexpr std::string_view tailBytes = "\x4F\x56\x37";

// The tail counts in the sum but is not written to the file, so writer and reader must agree on it
// beforehand.
void AddMarker(CCRC32& sum, std::string_view marker, qv::ChecksumTail tail)
{
    sum.CalculateCRC32(marker);
    if (tail == qv::ChecksumTail::Extra)
        sum.CalculateCRC32(tailBytes);
}

std::string SumText(const CCRC32& sum, int radix)
{
    // 32 characters, enough for a 32-bit sum even in radix 2. The digits get no leading zeros:
    // 0x0000AB12 becomes "ab12".
    char digits[std::numeric_limits<std::uint32_t>::digits];
    return {digits, std::to_chars(digits, std::end(digits), sum.StopCRC32(), radix).ptr};
}

std::string ReadRest(std::FILE* file)
{
    std::string rest;
    char block[1 << 16];
    while (const std::size_t count = std::fread(block, 1, sizeof block, file))
        rest.append(block, count);
    return rest;
}

} // namespace

void CCRC32::CalculateCRC32(std::string_view bytes)
{
    // An empty view must still point somewhere: zlib answers a null pointer with the starting
    // value 0, which would drop the sum so far.
    sum_ = static_cast<std::uint32_t>(crc32_z(sum_, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size()));
}

bool CCRC32::IntAddFileCRC32(std::FILE* file, const qv::ChecksumOptions& options, long offset)
{
    // C streams need a flush or a change of position between writing and reading. The same holds
    // for the way back, so the seek to the end below must come before the line is written.
    if (std::fflush(file) != 0 || std::fseek(file, offset, SEEK_SET) != 0)
        return false;
    StartCRC32();
    const std::string covered = ReadRest(file);
    qv::LineReader lines(covered);
    for (std::string_view line; lines.Next(line);)
        CalculateCRC32(line);
    AddMarker(*this, options.marker, options.tail);
    const std::string line = std::string(options.marker) + SumText(*this, options.radix);
    return std::ferror(file) == 0 && std::fseek(file, 0, SEEK_END) == 0 && std::fputs(line.c_str(), file) >= 0;
}

bool CCRC32::AddFileCRC32(std::FILE* file, const qv::ChecksumOptions& options, long offset)
{
    // The line feed in front puts the marker at the start of a line, the one place where the
    // reader looks for it.
    return std::fputs("\n", file) >= 0 && IntAddFileCRC32(file, options, offset) && std::fputs("\n\n", file) >= 0 &&
           std::fflush(file) == 0;
}

bool CCRC32::AddHtmlFileCRC32(std::FILE* file, const qv::ChecksumOptions& options, long offset)
{
    const bool isAdded = std::fputs("\n<!--\n", file) >= 0 && IntAddFileCRC32(file, options, offset);
    // The comment is closed even when the sum failed; otherwise browsers would hide whatever
    // follows.
    return std::fputs("\n-->\n", file) >= 0 && std::fflush(file) == 0 && isAdded;
}

bool CCRC32::CheckFileCRC32(std::FILE* file, const qv::ChecksumOptions& options, int* lineCount)
{
    const long start = std::ftell(file);
    qv::ChecksumReader reader(options);
    reader.Add(ReadRest(file));
    // A file without a checksum line counts as no match, too.
    const bool isMatch = reader.Finish() == qv::ChecksumState::Match;
    if (lineCount)
        *lineCount += reader.LineCount();
    return std::fseek(file, start, SEEK_SET) == 0 && isMatch;
}

namespace qv {

ChecksummedFile::ChecksummedFile(std::filesystem::path target, Backup backup) : file_(std::move(target), backup) {}

void ChecksummedFile::Write(std::string_view text)
{
    // Small enough to stay in the processor's cache, large enough for a fast sum.
    constexpr std::size_t pieceSize = std::size_t(1) << 17;
    while (!text.empty()) {
        // At least 1, because a full buffer is emptied at once; so the loop always moves on.
        const std::size_t count = std::min(pieceSize - pending_.size(), text.size());
        pending_.append(text.substr(0, count));
        text.remove_prefix(count);
        if (pending_.size() == pieceSize)
            WritePending();
    }
}

void ChecksummedFile::WritePending()
{
    // The file gets the text with its line ends before they are erased for the sum.
    file_.Write(WithCarriageReturns(pending_));
    std::erase(pending_, '\n');
    sum_.CalculateCRC32(pending_);
    pending_.clear();
}

CQvError ChecksummedFile::Prepare()
{
    WritePending();
    return file_.Prepare();
}

CQvError ChecksummedFile::Commit(ChecksumPlace place, ChecksumTail tail)
{
    if (place == ChecksumPlace::Nowhere) {
        WritePending();
        return file_.Commit().SetErrFileAndLine();
    }
    const bool html = place == ChecksumPlace::Html;
    // Goes through the buffer because the sum covers these lines as well. What follows is written
    // directly, past the conversion of line ends, and therefore carries its own CR LF.
    Write(html ? "\n<!--\n" : "\n");
    // The sum must hold the whole text before the marker is added.
    WritePending();
    AddMarker(sum_, ChecksumMarker, tail);
    file_.Write(ChecksumMarker);
    file_.Write(SumText(sum_, ChecksumOptions().radix));
    file_.Write(html ? "\r\n-->\r\n" : "\r\n\r\n");
    return file_.Commit().SetErrFileAndLine();
}

void ChecksumReader::Add(std::string_view piece)
{
    // Passes on whole lines and keeps the rest, since a marker cut in two would be missed. After
    // "ab", the piece "c\nd\ne" gives "abc\n", then "d\n", and "e" waits.
    const std::size_t lastEnd = piece.rfind('\n');
    if (lastEnd == std::string_view::npos) {
        unfinishedLine_.append(piece);
        return;
    }
    std::string_view wholeLines = piece.substr(0, lastEnd + 1);
    if (!unfinishedLine_.empty()) {
        const std::size_t firstEnd = wholeLines.find('\n') + 1;
        AddLines(unfinishedLine_.append(wholeLines.substr(0, firstEnd)));
        wholeLines.remove_prefix(firstEnd);
    }
    AddLines(wholeLines);
    unfinishedLine_ = piece.substr(lastEnd + 1);
}

ChecksumState ChecksumReader::Finish()
{
    // The last line may lack its line feed and still be the checksum line.
    AddLines(unfinishedLine_);
    unfinishedLine_.clear();
    return state_;
}

void ChecksumReader::AddLines(std::string_view wholeLines)
{
    // The sum is much faster over one long run than over single lines.
    withoutLineEnds_.resize(std::max(withoutLineEnds_.size(), wholeLines.size()));
    // Leaving out line ends never lengthens the text, so a buffer as long as the input is enough.
    char* const start = withoutLineEnds_.data();
    char* end = start;
    LineReader lines(wholeLines);
    // A mismatch is final, while a match can still be overturned by a later checksum line.
    for (std::string_view line; state_ != ChecksumState::Mismatch && lines.Next(line);) {
        // The first character settles nearly every line without a call.
        if (line.starts_with(options_.marker.front()) && line.starts_with(options_.marker)) {
            // TestLine compares with the sum of everything above, so the lines collected so far
            // must be in it first.
            sum_.CalculateCRC32({start, end});
            end = start;
            TestLine(line);
        } else {
            std::memcpy(end, line.data(), line.size());
            end += line.size();
        }
        ++lineCount_;
    }
    sum_.CalculateCRC32({start, end});
}

void ChecksumReader::TestLine(std::string_view line)
{
    const std::string_view rest = line.substr(options_.marker.size());
    const std::string_view digits = TrimLeft(rest);
    std::uint32_t written = 0;
    // No digits, or a number beyond 32 bits, counts as a mismatch.
    const bool readable = std::from_chars(digits.begin(), digits.end(), written, options_.radix).ec == std::errc();
    AddMarker(sum_, options_.marker, options_.tail);
    state_ = readable && written == sum_.StopCRC32() ? ChecksumState::Match : ChecksumState::Mismatch;
    // The written digits join the sum after the comparison, because a later checksum line covers
    // this one, too.
    sum_.CalculateCRC32(rest);
}

ChecksumState CheckTextChecksum(std::string_view text, const ChecksumOptions& options)
{
    ChecksumReader reader(options);
    constexpr std::size_t piece = std::size_t(1) << 20; // so that little is copied at once
    for (; !text.empty(); text.remove_prefix(std::min(piece, text.size())))
        reader.Add(text.substr(0, piece));
    return reader.Finish();
}

ChecksumState CheckFileChecksum(const std::filesystem::path& file, const ChecksumOptions& options)
{
    ChecksumReader reader(options);
    const CQvError error = ReadInBlocks(file, [&](std::string_view block) { reader.Add(block); });
    // A read error outweighs whatever the blocks before it showed.
    return error.IsError() ? ChecksumState::Unreadable : reader.Finish();
}

} // namespace qv
