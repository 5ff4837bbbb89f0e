#include "core/fieldbook/recognition.h"

#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>

namespace {

using qv::FieldBookFormat;

// Whole lines, where there are any.
std::string_view StartOf(std::string_view text, std::size_t size)
{
    if (text.size() <= size)
        return text;
    const std::size_t end = text.rfind('\n', size);
    return text.substr(0, end == text.npos ? size : end);
}

// Records that say where something is.
std::ptrdiff_t CountPoints(const FieldBookFormat& format, std::string_view text)
{
    const qv::Result<qv::FieldBook> book = format.read(text);
    return book.IsError() ? 0 : std::ranges::count_if(book.value.records, [](const REGISTERDATA_STC& record) {
        return qv::HasCoordinates(record) || (qv::NumberIn(record.direction) && qv::NumberIn(record.vert));
    });
}

} // namespace

CQvError qv::RefuseOtherFile(const FieldBookFormat& format, std::string_view text)
{
    constexpr std::size_t sampleSize = std::size_t{1} << 16;
    if (!format.IsText())
        return {};
    const std::string_view sample = StartOf(text, sampleSize);
    const std::ptrdiff_t own = CountPoints(format, sample);
    const FieldBookFormat* best = nullptr;
    // Lists take every line with some numbers; what a recorder's reader understands is no list.
    std::ptrdiff_t most = format.isCoordinates ? own / 2 : 2 * own;
    for (const FieldBookFormat& other : FieldBookFormats())
        if (&other != &format && !other.isCoordinates)
            if (const std::ptrdiff_t points = CountPoints(other, sample); points > most) {
                best = &other;
                most = points;
            }
    if (best)
        return CQvError(
                   Format("Plik zawiera dane w formacie '%s', a wybrano format '%s'."_pl, best->Name(), format.Name()),
                   {}, ErrorOtherFormat)
            .SetErrFileAndLine();
    // Nobody shall wait until the last line of a large file is tried.
    if (text.size() > sample.size() && format.read(sample).value.records.empty())
        return CQvError(Format("Plik nie zawiera danych w formacie '%s'."_pl, format.Name()), {}, ErrorOtherFormat)
            .SetErrFileAndLine();
    return {};
}
