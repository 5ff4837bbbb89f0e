/*
 * Writes one stream as a compound file. LayoutFor first works out how many sectors each part
 * takes, and the header, the allocation table and the directory are then built from these numbers.
 * WriteCompoundFile puts the parts down in the order that Layout assumes, so a change to one needs
 * the same change to the other. Sectors are numbered from 0 behind the header.
 */
#include "qvcommon/report/workbook/compoundfile.h"

#include "qvcommon/files/safefile.h"

#include <algorithm>
#include <cstdint>
#include <numeric>
#include <vector>

namespace qv {

namespace {

constexpr std::size_t sectorSize = 512;
constexpr std::size_t numbersInSector = sectorSize / 4;
constexpr std::size_t tableSectorsInHeader = 109;
// Smaller streams would belong into sectors of another size.
constexpr std::size_t smallestStream = 4096;

constexpr std::uint32_t freeSector = 0xFFFFFFFF;
constexpr std::uint32_t endOfChain = 0xFFFFFFFE;
constexpr std::uint32_t sectorOfTable = 0xFFFFFFFD;
constexpr std::uint32_t sectorOfTableList = 0xFFFFFFFC;

template <typename Number>
void Put(std::string& bytes, Number number)
{
    bytes.append(reinterpret_cast<const char*>(&number), sizeof number);
}

// The parts lie one behind another, so the first sector of each is the sum of the counts before
// it. The directory takes a single sector.
struct Layout
{
    std::uint32_t stream = 0; // numbers of sectors
    std::uint32_t table = 0;
    std::uint32_t tableList = 0;

    std::uint32_t FirstOfTable() const { return stream; }
    std::uint32_t FirstOfList() const { return stream + table; }
    std::uint32_t Directory() const { return stream + table + tableList; }
    std::uint32_t Count() const { return Directory() + 1; }
};

// The table also has entries for its own sectors.
Layout LayoutFor(std::size_t streamSize)
{
    Layout layout{.stream = std::uint32_t((streamSize + sectorSize - 1) / sectorSize)};
    // Sectors added for the table need entries themselves, so the count is repeated until it
    // stands still. A stream of 4096 bytes has 8 sectors; with the directory that makes 9, one
    // table sector makes 10, and the next round changes nothing.
    for (std::uint32_t before = 0; before != layout.Count();) {
        before = layout.Count();
        layout.table = std::uint32_t((before + numbersInSector - 1) / numbersInSector);
        // The header names the first 109 table sectors. A sector of the list names 127 more, as
        // its last number links to the next one; 110 table sectors thus need one list sector.
        const std::size_t listed = layout.table - std::min<std::size_t>(layout.table, tableSectorsInHeader);
        layout.tableList = std::uint32_t((listed + numbersInSector - 2) / (numbersInSector - 1));
    }
    return layout;
}

std::string Header(const Layout& layout)
{
    std::string header("\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1", 8);
    header.append(16, '\0');
    for (const int number : {0x3E, 3, 0xFFFE, 9, 6}) // version, byte order, sizes of sectors as powers of 2
        Put(header, std::uint16_t(number));
    header.append(10, '\0');
    Put(header, layout.table);
    Put(header, layout.Directory());
    Put(header, 0u);
    Put(header, std::uint32_t(smallestStream));
    Put(header, endOfChain); // no small streams
    Put(header, 0u);
    Put(header, layout.tableList ? layout.FirstOfList() : endOfChain);
    Put(header, layout.tableList);
    // The fields so far take 76 bytes, and 109 numbers of four bytes fill the header up to exactly
    // 512.
    for (std::uint32_t i = 0; i < tableSectorsInHeader; ++i)
        Put(header, i < layout.table ? layout.FirstOfTable() + i : freeSector);
    return header;
}

std::string AllocationTable(const Layout& layout)
{
    std::vector<std::uint32_t> next(layout.table * numbersInSector, freeSector);
    // Each entry names the sector after its own. With 8 stream sectors entries 0 to 6 hold 1 to 7,
    // entry 7 ends the chain, entry 8 marks the table and entry 9 ends the directory; the rest
    // stay free. The stream must have at least one sector, or the next line would write before the
    // start.
    std::iota(next.begin(), next.begin() + layout.stream, 1u);
    next[layout.stream - 1] = endOfChain;
    std::fill_n(next.begin() + layout.FirstOfTable(), layout.table, sectorOfTable);
    std::fill_n(next.begin() + layout.FirstOfList(), layout.tableList, sectorOfTableList);
    next[layout.Directory()] = endOfChain;
    return {reinterpret_cast<const char*>(next.data()), next.size() * 4};
}

std::string TableList(const Layout& layout)
{
    std::string list;
    // Goes on where the header stopped, and counts across the sectors of the list.
    std::uint32_t listed = tableSectorsInHeader;
    for (std::uint32_t sector = 0; sector < layout.tableList; ++sector) {
        for (std::size_t i = 0; i + 1 < numbersInSector; ++i, ++listed)
            Put(list, listed < layout.table ? layout.FirstOfTable() + listed : freeSector);
        Put(list, sector + 1 < layout.tableList ? layout.FirstOfList() + sector + 1 : endOfChain);
    }
    return list;
}

struct Entry
{
    std::u16string_view name;
    std::uint8_t kind; // 5 root, 2 stream
    std::uint32_t child;
    std::uint32_t firstSector;
    std::uint64_t size;
};

// Appends 128 bytes, so four entries fill a sector. The name has a field of 64 bytes that includes
// its closing zero, which leaves room for 31 letters.
void PutEntry(std::string& directory, const Entry& entry)
{
    std::string name(reinterpret_cast<const char*>(entry.name.data()), entry.name.size() * 2);
    name.resize(64);
    directory += name;
    // The length is in bytes and counts the closing zero: "Root Entry" gives 22. An unused entry
    // has 0.
    Put(directory, std::uint16_t(entry.name.empty() ? 0 : entry.name.size() * 2 + 2));
    Put(directory, entry.kind);
    Put(directory, std::uint8_t(1)); // black, in the tree of names
    // No neighbours on either side, as the stream is the only child of the root.
    Put(directory, freeSector);
    Put(directory, freeSector);
    Put(directory, entry.child);
    directory.append(36, '\0');
    Put(directory, entry.firstSector);
    Put(directory, entry.size);
}

std::string Directory(std::u16string_view streamName, std::size_t streamSize)
{
    std::string directory;
    // The child of the root is entry 1, the stream, whose data start at sector 0. Unused entries
    // fill the rest of the sector.
    PutEntry(directory, {u"Root Entry", 5, 1, endOfChain, 0});
    PutEntry(directory, {streamName, 2, freeSector, 0, streamSize});
    while (directory.size() < sectorSize)
        PutEntry(directory, {{}, 0, freeSector, 0, 0});
    return directory;
}

} // namespace

CQvError WriteCompoundFile(const std::filesystem::path& path, std::u16string_view streamName,
                           std::span<const std::string> streamPieces)
{
    std::size_t written = 0;
    for (const std::string& piece : streamPieces)
        written += piece.size();
    // A shorter stream is lengthened to the limit given in the header, so that it may lie in
    // ordinary sectors. The directory then records the lengthened size.
    const std::size_t size = std::max(written, smallestStream);
    const Layout layout = LayoutFor(size);

    SafeFile file(path);
    if (CQvError error = file.Open(); error.IsError())
        return error.SetErrFileAndLine();
    file.Write(Header(layout));
    for (const std::string& piece : streamPieces)
        file.Write(piece);
    // Zeros fill the last sector, since the table must start on a sector boundary: 5000 bytes take
    // 10 sectors and get 120 zeros, 100 bytes take 8 and get 3996.
    file.Write(std::string(layout.stream * sectorSize - written, '\0'));
    file.Write(AllocationTable(layout));
    file.Write(TableList(layout));
    file.Write(Directory(streamName, size));
    return file.Commit().SetErrFileAndLine();
}

} // namespace qv
