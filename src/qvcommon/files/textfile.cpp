/*
 * Converts line ends between memory and file: reading drops the CR of each CR LF in place, writing
 * puts one before each LF. Texts to be written must have LF alone, since "a\r\n" would become
 * "a\r\r\n".
 */
#include "qvcommon/files/textfile.h"

#include <algorithm>
#include <cstring>

CQvError qv::ReadTextFile(const std::filesystem::path& path, std::string& text)
{
    CQvError error = ReadWholeFile(path, text);
    DropCarriageReturns(text);
    return error.SetErrFileAndLine();
}

CQvError qv::WriteTextFile(const std::filesystem::path& path, std::string_view text, Backup backup)
{
    return WriteWholeFile(path, WithCarriageReturns(text), backup).SetErrFileAndLine();
}

void qv::DropCarriageReturns(std::string& text)
{
    // `kept` is where the next piece goes, `from` where it is read. "a\r\nb\rc" moves "\nb" and
    // then "\rc", giving "a\nb\rc"; source and target can overlap, hence memmove.
    std::size_t kept = std::min(text.find('\r'), text.size());
    for (std::size_t from = kept; from < text.size();) {
        const std::size_t next = std::min(text.find('\r', from + 1), text.size());
        if (text[from] == '\r' && from + 1 < text.size() && text[from + 1] == '\n')
            ++from;
        std::memmove(text.data() + kept, text.data() + from, next - from);
        kept += next - from;
        from = next;
    }
    text.resize(kept);
}

std::string qv::WithCarriageReturns(std::string_view text)
{
    std::string result;
    result.reserve(text.size() + static_cast<std::size_t>(std::ranges::count(text, '\n')));
    for (std::size_t from = 0; from < text.size();) {
        const std::size_t end = std::min(text.find('\n', from), text.size());
        result.append(text.substr(from, end - from));
        if (end < text.size())
            result.append("\r\n");
        from = end + 1;
    }
    return result;
}
