#include "core/fieldbook/fieldbook.h"

#include "core/coretext.h"
#include "core/fieldbook/readers.h"
#include "core/fieldbook/recognition.h"
#include "core/fieldbook/zenithangles.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>

namespace {

using qv::FieldBookFormat;

constexpr FieldBookFormat Formats[] = {
    {qv::CoordinateList, 1210, "txt", false, true, false, qv::ReadNumberedPoints},
    {qv::PlainCoordinateList, 1211, "txt", false, true, false, qv::ReadPlainPoints},
    {12, 1308, "txt", false, true, false, qv::ReadCodedPoints},
    {11, 1307, "txt", false, true, false, qv::ReadCodedNumberedPoints},
    {5, 1125, "txt", true, false, false, qv::ReadMGeoFile},
    {16, 1222, "dat", false, false, false, qv::ReadGeodimeterFile},
    {8, 1224, "txt *.gsi", true, false, true, qv::ReadGsiFile},
    {14, 1128, "300", false, false, false, qv::ReadNikon300File},
    {15, 1221, "400", false, false, false, qv::ReadNikon400File},
    {17, 1223, "txt", false, false, false, qv::ReadPentaxFile},
    {9, 1226, "txt", true, false, false, qv::ReadGts210File},
    {10, 1126, "gts7", true, false, false, qv::ReadGts700File},
    {4, 1110, "txt", true, false, false, qv::ReadZeissR4File},
    {3, 1111, "txt", true, false, false, qv::ReadZeissR5File},
    {1, 1113, "txt", true, false, false, qv::ReadRecEM5File},
    {2, 1112, "txt", true, false, false, qv::ReadRec500File},
    {13, 1124, "db", false, true, false, qv::ReadCGeoTable},
};

// Instruments write a length of 0 where they measured none. The place beside a direction is what they computed from
// it.
void TellMeasuredFromComputed(qv::Observations& records)
{
    for (REGISTERDATA_STC& record : records) {
        if (qv::NumberIn(record.dist) == 0)
            record.dist.clear();
        if (record.kind == RegisterKind::Measured && !record.direction.empty())
            record.recorded = qv::HasCoordinates(record);
    }
}

// Points outside the system of the job that lie in it when both coordinates change places are written easting first.
void OrderAxes(qv::Observations& records, const CQvUcs& ucs)
{
    if (!ucs.IsSet() || ucs.IsLocal())
        return;
    std::ptrdiff_t balance = 0;
    for (const REGISTERDATA_STC& record : records) {
        const auto x = qv::NumberIn(record.x);
        const auto y = qv::NumberIn(record.y);
        if (!x || !y)
            continue;
        const bool isInside = !ucs.CheckCoordinates({*x, *y}).IsError();
        const bool isInsideExchanged = !ucs.CheckCoordinates({*y, *x}).IsError();
        balance += static_cast<int>(isInsideExchanged) - static_cast<int>(isInside);
    }
    if (balance > 0)
        for (REGISTERDATA_STC& record : records)
            std::swap(record.x, record.y);
}

// Some transfers end lines with CR alone, and editors put a sign of their own before the first line.
std::string WithUsualLineEnds(std::string_view bytes)
{
    constexpr std::string_view unicodeMark = "\xEF\xBB\xBF";
    std::string text(bytes.substr(bytes.starts_with(unicodeMark) ? unicodeMark.size() : 0));
    for (std::size_t i = text.find('\r'); i != text.npos; i = text.find('\r', i + 1))
        if (i + 1 == text.size() || text[i + 1] != '\n')
            text[i] = '\n';
    return text;
}

} // namespace

const char* qv::FieldBookFormat::Name() const
{
    return CoreText(text);
}

std::span<const FieldBookFormat> qv::FieldBookFormats()
{
    return Formats;
}

const FieldBookFormat* qv::FindFieldBookFormat(int number)
{
    const auto found = std::ranges::find(Formats, number, &FieldBookFormat::number);
    return found == std::end(Formats) ? nullptr : found;
}

qv::Result<qv::FieldBook> qv::ReadFieldBook(const FieldBookFormat& format, std::string_view bytes, const CQvUcs& ucs)
{
    const std::string text = format.IsText() ? WithUsualLineEnds(bytes) : std::string(bytes);
    if (CQvError error = RefuseOtherFile(format, text); error.IsError())
        return error.SetErrFileAndLine();
    Result<FieldBook> book = format.read(text);
    if (book.IsError())
        return book;
    TellMeasuredFromComputed(book.value.records);
    RecogniseZenithAngles(book.value.records);
    if (format.mayExchangeAxes)
        OrderAxes(book.value.records, ucs);
    return book;
}

qv::Result<qv::FieldBook> qv::LoadFieldBook(const FieldBookFormat& format, const std::filesystem::path& file,
                                            const CQvUcs& ucs)
{
    constexpr std::uint64_t largestFile = std::uint64_t{64} << 20; // no recorder holds as much
    std::string bytes;
    if (const CQvError error = ReadWholeFile(file, bytes, largestFile); error.IsError())
        return CQvError(error).SetErrFileAndLine();
    return ReadFieldBook(format, bytes, ucs);
}
