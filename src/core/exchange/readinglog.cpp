/*
 * Gathers the lines noted during a reading in memory and puts them, as UTF-8, into a log beside
 * the data file. Both Add methods fill the same list of blocks. Write joins these behind the head
 * line, lets LogPath pick a name that is free or may be replaced, and returns an empty path when
 * no log was written.
 */
#include "core/exchange/readinglog.h"

#include "qvcommon/files/textfile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/utf8.h"

#include <fstream>

namespace {

constexpr std::string_view mark = " 64bit wyd. ";

// Other programs keep files of this ending too.
bool MayReplace(const std::filesystem::path& path)
{
    // A failing query gives false here instead of throwing, so such a path counts as free.
    std::error_code ignored;
    if (!std::filesystem::exists(path, ignored))
        return true;
    std::string firstLine;
    std::ifstream file(path, std::ios::binary);
    // An empty or unreadable file yields no first line and is therefore left alone.
    return std::getline(file, firstLine) && firstLine.find(mark) != std::string::npos;
}

std::filesystem::path LogPath(const std::filesystem::path& dataFile)
{
    constexpr int mostTries = 100;
    std::filesystem::path path = dataFile;
    path.replace_extension(".log");
    for (int i = 2; !MayReplace(path); ++i) {
        if (i > mostTries)
            return {};
        // Built from the data file's stem each time, so the numbers do not pile up: a.log, a_2.log
        // and so on up to a_100.log, then an empty path.
        path.replace_filename(dataFile.stem().concat("_" + std::to_string(i) + ".log"));
    }
    return path;
}

} // namespace

void qv::ReadingLog::Add(std::string_view line)
{
    constexpr std::size_t blockSize = 1'000'000;
    // The size is checked before the line goes in: no line is split, and a block may end above the
    // limit.
    if (blocks_.empty() || blocks_.back().size() > blockSize)
        blocks_.emplace_back();
    blocks_.back().append(line) += '\n';
}

void qv::ReadingLog::Add(const CQvError& error, std::size_t objectLine)
{
    Add(objectLine > 0 ? Format("Błąd (%i) obiektu w linii %li: %s"_pl, error.GetCode(), objectLine, error.GetMessage())
                       : Format("Błąd (%i): %s"_pl, error.GetCode(), error.GetMessage()));
}

std::string qv::ReadingLog::Text() const
{
    std::string text;
    for (const std::string& block : blocks_)
        text += block;
    return text;
}

std::filesystem::path qv::ReadingLog::Write(const std::filesystem::path& dataFile, std::string_view head) const
{
    if (IsEmpty())
        return {};
    const std::filesystem::path path = LogPath(dataFile);
    // People open it with whatever shows texts, and that seldom knows the code page of data files.
    const std::string text = EncodeToUTF8(std::string(head) + '\n' + Text());
    const bool isWritten = !path.empty() && !WriteTextFile(path, text).IsError();
    return isWritten ? path : std::filesystem::path();
}
