/*
 * Turns the file of a recorder or a list of coordinates into the records of a field book. A table
 * names the reader and the properties of each format. LoadFieldBook fetches the bytes and passes
 * them to ReadFieldBook, which evens out the line ends of text, refuses a file of another kind and
 * calls the format's reader. The records are then corrected in place: lengths of zero, places that
 * the instrument computed or repeated, zenith angles and, for formats that allow it, the order of
 * the axes. A failure at any step is returned as an error, and no correction is made.
 */
#include "core/fieldbook/fieldbook.h"

#include "core/coretext.h"
#include "core/fieldbook/readers.h"
#include "core/fieldbook/recognition.h"
#include "core/fieldbook/zenithangles.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/utf8.h"

#include <algorithm>
#include <unordered_set>

namespace {

using qv::FieldBookFormat;

// Formats are looked up by number, so each number must occur once, while the order of the rows is
// free for the lookup. One extension may hold several patterns, as in "txt *.gsi".
constexpr FieldBookFormat formats[] = {
    {.number = qv::CoordinateList,
     .text = 1210,
     .extension = "txt",
     .isCoordinates = true,
     .read = qv::ReadNumberedPoints},
    {.number = qv::PlainCoordinateList,
     .text = 1211,
     .extension = "txt",
     .isCoordinates = true,
     .read = qv::ReadPlainPoints},
    {.number = 12, .text = 1308, .extension = "txt", .isCoordinates = true, .read = qv::ReadCodedPoints},
    {.number = 11, .text = 1307, .extension = "txt", .isCoordinates = true, .read = qv::ReadCodedNumberedPoints},
    {.number = 5, .text = 1125, .extension = "txt", .isInPieces = true, .read = qv::ReadMGeoFile},
    {.number = 16, .text = 1222, .extension = "dat", .read = qv::ReadGeodimeterFile},
    {.number = 8,
     .text = 1224,
     .extension = "txt *.gsi",
     .isInPieces = true,
     .mayExchangeAxes = true,
     .read = qv::ReadGsiFile},
    {.number = 14, .text = 1128, .extension = "300", .read = qv::ReadNikon300File},
    {.number = 15, .text = 1221, .extension = "400", .read = qv::ReadNikon400File},
    {.number = 17, .text = 1223, .extension = "txt", .read = qv::ReadPentaxFile},
    {.number = 9, .text = 1226, .extension = "txt", .isInPieces = true, .read = qv::ReadGts210File},
    {.number = 10, .text = 1126, .extension = "gts7", .isInPieces = true, .read = qv::ReadGts700File},
    {.number = 4, .text = 1110, .extension = "txt", .isInPieces = true, .read = qv::ReadZeissR4File},
    {.number = 3, .text = 1111, .extension = "txt", .isInPieces = true, .read = qv::ReadZeissR5File},
    {.number = 1, .text = 1113, .extension = "txt", .isInPieces = true, .read = qv::ReadRecEM5File},
    {.number = 2, .text = 1112, .extension = "txt", .isInPieces = true, .read = qv::ReadRec500File},
    {.number = 13, .text = 1124, .extension = "db", .isCoordinates = true, .read = qv::ReadCGeoTable},
};

// Instruments write a length of 0 where they measured none. The place beside a direction is what they computed from
// it.
void TellMeasuredFromComputed(qv::Observations& records)
{
    for (REGISTERDATA_STC& record : records) {
        // The value is compared, not the text, so "0.000" is emptied just like "0". Text that is
        // no number stays as it is.
        if (qv::NumberIn(record.dist) == 0)
            record.dist.clear();
        // Points without a direction, as in lists of coordinates, keep the flag that their reader
        // gave them.
        if (record.kind == RegisterKind::Measured && !record.direction.empty())
            record.recorded = qv::HasCoordinates(record);
    }
}

// Some instruments repeat the first station's coordinates at all others. A station that was sighted from an earlier one
// has a place of its own: the other one only holds as long as nobody looks for it.
void DoubtRepeatedPlaces(qv::Observations& records)
{
    std::vector<const REGISTERDATA_STC*> stations;
    std::unordered_set<std::string> sighted;
    for (REGISTERDATA_STC& record : records) {
        // Upper case makes the set treat numbers alike regardless of case, as EqualNoCase does
        // below.
        const std::string number = qv::ToUpper(record.number);
        if (record.kind != RegisterKind::Station) {
            // The set grows along with the loop, so a station finds only the sightings that stand
            // before it in the book.
            if (!record.direction.empty())
                sighted.insert(number);
            continue;
        }
        const auto isRepeated = [&](const REGISTERDATA_STC* other) {
            return other->x == record.x && other->y == record.y && !qv::EqualNoCase(other->number, record.number);
        };
        // Station 1 at 100, 100 sights 2, and station 2 then has 100, 100 as well: its place is
        // marked as recorded, and CompleteCoordinates looks for a better one. A station that
        // nobody sighted keeps its place unmarked. Without the test for coordinates, two stations
        // with empty fields would count as repeated. A flag set earlier is kept.
        record.recorded |=
            qv::HasCoordinates(record) && sighted.contains(number) && std::ranges::any_of(stations, isRepeated);
        stations.push_back(&record);
    }
}

// Points outside the system of the job that lie in it when both coordinates change places are written easting first.
void OrderAxes(qv::Observations& records, const CQvUcs& ucs)
{
    // Without a system, or in a local one, nothing tells which order of the axes is right.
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
        // Each point has one vote: +1 if it fits only when exchanged, -1 if it fits only as
        // written, 0 if both or neither fit. With 8 votes for and 1 against, the balance is 7 and
        // the axes are exchanged.
        balance += static_cast<int>(isInsideExchanged) - static_cast<int>(isInside);
    }
    // A tie leaves the file as it is. Otherwise all records are exchanged, also those that had no
    // vote, since one file has one order of axes.
    if (balance > 0)
        for (REGISTERDATA_STC& record : records)
            std::swap(record.x, record.y);
}

// Some transfers end lines with CR alone.
std::string WithUsualLineEnds(std::string_view bytes)
{
    std::string text = DecodeTextFile(std::string(bytes));
    // CR followed by LF stays untouched, or each such line would be followed by an empty one.
    // "A\rB\r\n" becomes "A\nB\r\n".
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
    return formats;
}

const FieldBookFormat* qv::FindFieldBookFormat(int number)
{
    // An unknown number gives null, which the caller has to check. Other pointers lead into the
    // constant table and stay valid.
    const auto found = std::ranges::find(formats, number, &FieldBookFormat::number);
    return found == std::end(formats) ? nullptr : found;
}

qv::Result<qv::FieldBook> qv::ReadFieldBook(const FieldBookFormat& format, std::string_view bytes, const CQvUcs& ucs)
{
    // Files that are not text keep every byte, since a byte that happens to equal CR is data
    // there.
    const std::string text = format.IsText() ? WithUsualLineEnds(bytes) : std::string(bytes);
    // This comes before the reader, so a file of another kind never gets as far as being read as
    // records.
    if (CQvError error = RefuseOtherFile(format, text); error.IsError())
        return error.SetErrFileAndLine();
    Result<FieldBook> book = format.read(text);
    if (book.IsError())
        return book;
    TellMeasuredFromComputed(book.value.records);
    DoubtRepeatedPlaces(book.value.records);
    RecogniseZenithAngles(book.value.records);
    if (format.mayExchangeAxes)
        OrderAxes(book.value.records, ucs);
    return book;
}

qv::Result<qv::FieldBook> qv::LoadFieldBook(const FieldBookFormat& format, const std::filesystem::path& file,
                                            const CQvUcs& ucs)
{
    // 64 shifted by 20 bits is 67108864 bytes, or 64 MiB.
    constexpr std::uint64_t largestFile = std::uint64_t{64} << 20; // no recorder holds as much
    std::string bytes;
    if (const CQvError error = ReadWholeFile(file, bytes, largestFile); error.IsError())
        return CQvError(error).SetErrFileAndLine();
    return ReadFieldBook(format, bytes, ucs);
}
