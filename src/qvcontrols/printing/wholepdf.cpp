/*
 * Prints to a temporary PDF and copies it over the wanted file only once it has proved complete.
 * The order is fixed: the printer has its output name before the WholePdf is made, Open redirects
 * it, the caller prints and ends the painter, and Commit checks and copies. The destructor gives
 * the name back and removes the temporary file, whichever step was reached.
 */
#include "qvcontrols/printing/wholepdf.h"

#include "qvcommon/files/fileblocks.h"
#include "qvcommon/files/folders.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"

#include <QPrinter>

#include <algorithm>
#include <fstream>
#include <string>
#include <string_view>

namespace {

// Gives fewer than `size` bytes, or none, when the file ends sooner. Reading past the end leaves
// the stream failed, and without clear() the next seek would fail too.
std::string ReadAt(std::ifstream& file, std::uintmax_t position, std::size_t size)
{
    std::string bytes(size, '\0');
    file.clear();
    file.seekg(static_cast<std::streamoff>(position));
    file.read(bytes.data(), static_cast<std::streamsize>(size));
    bytes.resize(static_cast<std::size_t>(file.gcount()));
    return bytes;
}

} // namespace

bool qv::IsWholePdf(const std::filesystem::path& path)
{
    constexpr std::uintmax_t longestEnd = 64;
    constexpr std::string_view table = "xref", place = "startxref\n", end = "\n%%EOF\n";
    std::error_code unreadable;
    const std::uintmax_t size = std::filesystem::file_size(path, unreadable);
    std::ifstream file(path, std::ios::binary);
    if (unreadable || !file)
        return false;
    // A file of 1000 bytes is read from 936, one shorter than 64 from its start.
    const std::string last = ReadAt(file, size - std::min(size, longestEnd), longestEnd);
    const std::size_t begin = last.rfind(place);
    if (begin == std::string::npos || !last.ends_with(end))
        return false;
    // The end tells how many bytes were written before its table, so none of them can have got lost.
    const std::string_view number = std::string_view(last).substr(begin + place.size());
    // Of "1234\n%%EOF\n", 11 characters, the 7 of `end` come off and "1234" is left.
    const auto offset = ParseInteger(number.substr(0, number.size() - end.size()));
    // An offset past the end reads as empty and so fails. A cross-reference stream in place of the
    // table is refused as well.
    return offset && *offset >= 0 && ReadAt(file, std::uintmax_t(*offset), table.size()) == table;
}

qv::WholePdf::WholePdf(QPrinter& printer) : printer_(printer), target_(printer.outputFileName()) {}

qv::WholePdf::~WholePdf()
{
    printer_.setOutputFileName(target_);
    std::error_code ignored; // the folder goes with the program
    if (!aside_.empty())
        std::filesystem::remove(aside_, ignored);
}

CQvError qv::WholePdf::Open()
{
    auto [aside, error] = QvGetTmpFileName(QvGetExtDBFilesDirectory(), "druk", "pdf");
    if (error.IsError())
        return error.SetErrFileAndLine();
    aside_ = std::move(aside);
    printer_.setOutputFileName(PathToQt(aside_));
    return {};
}

CQvError qv::WholePdf::Commit()
{
    const std::filesystem::path target = PathFromQt(target_);
    if (!IsWholePdf(aside_))
        return CQvError("Nie udało się zapisać całego pliku PDF. Prawdopodobnie brakuje miejsca na dysku:\n"_pl +
                        TextFromPath(aside_.parent_path()))
            .SetErrFileAndLine();
    SafeFile file(target);
    CQvError error = file.Open();
    if (!error.IsError())
        error = ReadInBlocks(aside_, [&](std::string_view block) { file.Write(block); });
    // An error in opening or copying skips this step.
    if (!error.IsError())
        error = file.Commit();
    return error.SetErrFileAndLine();
}
