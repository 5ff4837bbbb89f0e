// The checksum line that ends exchange files and reports: "; Crc32Sum=" and the CRC-32 of all text above it,
// line ends left out, and of the marker itself. Readers check it before they trust the file.
#pragma once

#include "qvcommon/files/safefile.h"

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <string>
#include <string_view>

namespace qv {

inline constexpr std::string_view ChecksumMarker = "; Crc32Sum=";

// Some files count three further bytes behind the marker.
enum class ChecksumTail
{
    None,
    Extra
};

struct ChecksumOptions
{
    std::string_view marker = ChecksumMarker;
    ChecksumTail tail = ChecksumTail::None;
    int radix = 16;
};

} // namespace qv

// The running sum of ISO-HDLC and zlib.
class CCRC32
{
public:
    void StartCRC32() { sum_ = 0; }
    void CalculateCRC32(std::string_view bytes);
    std::uint32_t StopCRC32() const { return sum_; }

    // For files that a caller holds open for reading and writing: the last thing that he writes. The line covers what
    // stands from `offset` on. False when it did not reach the file.
    bool AddFileCRC32(std::FILE* file, const qv::ChecksumOptions& options = {}, long offset = 0);
    // The same inside a comment of a page.
    bool AddHtmlFileCRC32(std::FILE* file, const qv::ChecksumOptions& options = {}, long offset = 0);
    // Reads from the present place, to which the file returns, and adds the lines that it read to `lineCount`.
    static bool CheckFileCRC32(std::FILE* file, const qv::ChecksumOptions& options = {}, int* lineCount = nullptr);

private:
    bool IntAddFileCRC32(std::FILE* file, const qv::ChecksumOptions& options, long offset);

    std::uint32_t sum_ = 0;
};

namespace qv {

// What stands around the checksum line: empty lines, or a comment that browsers pass over.
enum class ChecksumPlace
{
    Text,
    Html,
    Nowhere // the file gets no such line
};

// Writes a text file and sums it on the way.
class ChecksummedFile
{
public:
    explicit ChecksummedFile(std::filesystem::path target, Backup backup = Backup::None);

    CQvError Open() { return file_.Open(); }
    // Lines end with LF; in the file they end with CR LF.
    void Write(std::string_view text);
    // Brings to the disk what was written so far, so that Commit takes no time.
    CQvError Prepare();
    // Adds the checksum line and puts the file in its place.
    CQvError Commit(ChecksumPlace place = ChecksumPlace::Text, ChecksumTail tail = ChecksumTail::None);

private:
    void WritePending();

    SafeFile file_;
    CCRC32 sum_;
    std::string pending_;
};

enum class ChecksumState
{
    Mismatch,
    Match,
    Missing,
    Unreadable
};

// A file may carry several checksum lines; each covers everything above it, and all must match.
class ChecksumReader
{
public:
    explicit ChecksumReader(const ChecksumOptions& options = {}) : options_(options) {}

    // Takes the file in pieces, cut anywhere.
    void Add(std::string_view piece);
    ChecksumState Finish();
    // Up to the first line that does not match.
    int LineCount() const { return lineCount_; }

private:
    void AddLines(std::string_view wholeLines);
    void TestLine(std::string_view line);

    ChecksumOptions options_;
    CCRC32 sum_;
    ChecksumState state_ = ChecksumState::Missing;
    int lineCount_ = 0;
    std::string unfinishedLine_;
    std::string withoutLineEnds_;
};

ChecksumState CheckTextChecksum(std::string_view text, const ChecksumOptions& options = {});
ChecksumState CheckFileChecksum(const std::filesystem::path& file, const ChecksumOptions& options = {});

} // namespace qv
