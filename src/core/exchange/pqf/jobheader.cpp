/*
 * Reads and writes the fixed head of a PQF job file. Reading checks the first 9 bytes by
 * themselves, picks one of two layouts by the version and then parses a copy of the rest that is
 * padded to the full size of that layout. The Transfer templates hold the field order once, so
 * that reading and writing the long layout run through the same sequence. Writing knows only the
 * current version and works the length out from the note.
 */
#include "core/exchange/pqf/jobheader.h"

#include "core/exchange/fileerrors.h"
#include "qvcommon/files/recordstream.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>

namespace {

constexpr std::string_view magic = "PQF";
constexpr int oldestVersion = 3;
constexpr int firstLongVersion = 7;
constexpr int registerFormat = 2004;
constexpr std::size_t startSize = 9; // magic, version, length, register format
// The sum of the older layout: 9 for the start, 40 for two texts, 48 for the sheet, 24 for the
// view, 80 unused and 42 for the tables.
constexpr std::size_t shortSize = 243;

template <typename Count, typename Stream, typename Table>
void TransferTable(Stream& stream, Table& table)
{
    stream.template Number<Count>(table.count);
    stream.template Number<std::int32_t>(table.offset);
}

template <typename Stream, typename Header>
void TransferView(Stream& stream, Header& header)
{
    stream.template Number<double>(header.viewEast);
    stream.template Number<double>(header.viewNorth);
    stream.template Number<double>(header.zoom);
}

template <typename Stream, typename Header>
void TransferSheet(Stream& stream, Header& header)
{
    stream.Text(header.cadastralUnit, qv::JobHeader::LongestPlace + 1);
    stream.Text(header.cadastralPrecinct, qv::JobHeader::LongestPlace + 1);
    stream.Text(header.cadastralSheet, qv::JobHeader::LongestPlace + 1);
}

// The order of these calls is the file format. Together with the 9 bytes of the start their widths
// must add up to JobHeader::Size, and a field moved or resized here shifts all that follow.
template <typename Stream, typename Header>
void TransferLongHeader(Stream& stream, Header& header)
{
    stream.Text(header.ucs, 32);
    stream.Text(header.scale, 8);
    TransferView(stream, header);
    TransferSheet(stream, header);
    stream.Text(header.jobIdentifier, 64);
    stream.template Number<std::int32_t>(header.stage);
    stream.template Number<std::int32_t>(header.state);
    stream.Text(header.lastExport, 20);
    stream.Text(header.lastUpdate, 20);
    stream.Text(header.lastSubmission, 20);
    stream.Text(header.printStamp, qv::JobHeader::LongestStamp + 1);
    stream.Text(header.serviceAddress, 128);
    stream.template Number<std::int32_t>(header.materialCode);
    TransferTable<std::uint16_t>(stream, header.names);
    TransferTable<std::int16_t>(stream, header.rasters);
    TransferTable<std::int32_t>(stream, header.objects);
    TransferTable<std::int32_t>(stream, header.primitives);
    TransferTable<std::uint16_t>(stream, header.blocks);
    TransferTable<std::uint16_t>(stream, header.patterns);
    TransferTable<std::uint16_t>(stream, header.layers);
    TransferTable<std::int32_t>(stream, header.jobTexts);
}

void ReadShortHeader(qv::RecordReader& stream, qv::JobHeader& header)
{
    constexpr std::size_t unused = 80;
    stream.Text(header.ucs, 32);
    stream.Text(header.scale, 8);
    TransferSheet(stream, header);
    TransferView(stream, header);
    stream.Skip(unused);
    TransferTable<std::uint16_t>(stream, header.names);
    TransferTable<std::int16_t>(stream, header.rasters);
    TransferTable<std::int32_t>(stream, header.objects);
    // The older layout has a count of primitives but no offset, which therefore keeps its 0.
    stream.Number<std::int32_t>(header.primitives.count);
    TransferTable<std::uint16_t>(stream, header.blocks);
    TransferTable<std::uint16_t>(stream, header.patterns);
    TransferTable<std::uint16_t>(stream, header.layers);
}

} // namespace

qv::Result<qv::JobHeader> qv::ReadJobHeader(std::string_view file)
{
    RecordReader start(file.substr(0, startSize));
    JobHeader header;
    int length = 0;
    int format = 0;
    start.Skip(magic.size());
    start.Number<std::uint16_t>(header.version);
    start.Number<std::int16_t>(length);
    start.Number<std::int16_t>(format);
    if (!start.IsValid() || !file.starts_with(magic) || header.version < oldestVersion ||
        header.version > JobHeader::CurrentVersion)
        return DamagedFile("Błędny plik lub nieprawidłowa wersja!"_pl);
    const bool isLong = header.version >= firstLongVersion;
    const std::size_t wanted = isLong ? JobHeader::Size : shortSize;
    if (!isLong && length > static_cast<int>(shortSize)) // a wrong bit in the version would empty the job
        return DamagedFile();
    // A long header must have all of its 567 bytes. A short one may be cut: a length of 200 gives
    // 200 here, and a negative one gives 0, which then fails the test against startSize.
    const std::size_t there = std::min(wanted, static_cast<std::size_t>(std::max(length, 0)));
    if (there < (isLong ? wanted : startSize) || file.size() < there)
        return DamagedFile();
    if (format != registerFormat)
        return CQvError("Nieprawidłowa wersja rejestru kodów!"_pl, {}, 124).SetErrFileAndLine();

    header.length = std::max(there, static_cast<std::size_t>(length));
    std::string rest(file.substr(startSize, there - startSize));
    // Zero bytes fill up what a cut header lacks. One with a length of 200 gets 43 of them, and as
    // its tables would start at byte 201, all their counts come out as 0.
    rest.resize(wanted - startSize);
    RecordReader stream(rest);
    if (isLong)
        TransferLongHeader(stream, header);
    else
        ReadShortHeader(stream, header);
    // The length covers the fields and the note, so what exceeds 567 is the note. If the file ends
    // before that length, the note is shorter.
    if (isLong)
        header.note = file.substr(wanted, header.length - wanted);
    return header;
}

qv::Result<std::string> qv::WriteJobHeader(const JobHeader& header)
{
    RecordWriter stream;
    stream.Raw(magic);
    stream.Number<std::uint16_t>(JobHeader::CurrentVersion);
    // The field is a signed 16-bit number: 567 plus the note can be 32767 at most, which leaves
    // 32200 bytes for the note.
    stream.Number<std::int16_t>(JobHeader::Size + header.note.size());
    stream.Number<std::int16_t>(registerFormat);
    TransferLongHeader(stream, header);
    stream.Raw(header.note);
    if (!stream.IsValid())
        return CQvError("Numer pracy lub adres usługi ODGiK jest za długi dla formatu PQF!"_pl, {}, ErrorDamaged)
            .SetErrFileAndLine();
    return stream.Take();
}
