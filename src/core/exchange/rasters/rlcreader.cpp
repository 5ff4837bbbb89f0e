/*
 * Reads a scanned map in two colours from big-endian words: the rows, the columns, and then for
 * each row the number of its runs of ink with the start and end of each.
 */
#include "core/exchange/rasters/oldformats.h"
#include "qvcommon/files/bytereader.h"
#include "qvcommon/text/codepage.h"
#include "qvimage/data/copypixels.h"
#include "qvimage/data/palettes.h"

namespace qv {

namespace {

int ReadBigEndian(ByteReader& bytes)
{
    const int high = bytes.Read<std::uint8_t>();
    return high << 8 | bytes.Read<std::uint8_t>();
}

CQvError Damaged()
{
    return CQvError("Uszkodzony plik RLC."_pl).SetErrFileAndLine();
}

} // namespace

Result<RasterImage> ReadRlcFile(std::string_view content)
{
    ByteReader bytes(content);
    const int rows = ReadBigEndian(bytes);
    const int columns = ReadBigEndian(bytes);
    // Each row has at least the word with its number of runs, so more rows than that are refused
    // before the image is made.
    if (rows == 0 || columns == 0 || !bytes.CanHold(static_cast<std::uint64_t>(rows), sizeof(std::uint16_t)))
        return Damaged();
    RasterImage image(columns, rows, 1);
    image.SetPalette({White, Colour()});
    for (int y = 0; y < rows; ++y)
        for (int runs = ReadBigEndian(bytes); runs > 0 && bytes.IsValid(); --runs) {
            // Counted from the right edge.
            const int start = ReadBigEndian(bytes);
            const int end = ReadBigEndian(bytes);
            // Of 100 columns, a run from 10 to 30 inks those from 70 up to 90. One that does not
            // fit is passed over.
            if (start <= end && end <= columns)
                FillPixels(image.EditRow(y), columns - end, columns - start, 1, 1);
        }
    return bytes.IsValid() ? Result(std::move(image)) : Damaged();
}

} // namespace qv
