// How one coordinate system names its map sheets, as data: where the block of largest sheets lies, what these are
// called and what each scale adds. A sheet has a name exactly when that name leads back to it.
#pragma once

#include "qvcommon/base/qvscale.h"
#include "qvcommon/ucs/sheets/blocknames.h"

class CQvUcs;

namespace qv::sheets {

struct Form
{
    CQvBaseScale::QvScales scale = CQvBaseScale::ScaleNone;
    std::string_view subSheet; // a pattern
};

// Most sizes are counted in sections, the height and width of a sheet of 1:1000.
struct Block
{
    double top = 0; // its upper left corner, from the origin of the sheets
    double left = 0;
    double cell = 0; // side of its cells
    BlockSize size;
    double firstNorth = 0; // further distance of that corner from the origin, metres
};

// What is done to a coordinate before its sheet is sought. Changing it would rename the sheets of points near lines.
enum class Precision
{
    CutToMetre, // towards 0
    RoundToMetre,
    RoundToTenthMillimetre,
    Full
};

struct Scheme
{
    Block block;
    BlockNames names;
    std::span<const Form> forms;
    // Stands in front of all names of the system; those with another one belong to other systems.
    std::string (*prefix)(const CQvUcs&) = [](const CQvUcs&) { return std::string(); };
    Precision precision = Precision::CutToMetre;
    // To which side of a line a point on it belongs.
    int northOfLine = 1;
    int eastOfLine = 1;
    // The name of the cell stands behind that of the sheet in it.
    bool sheetFirst = false;
    // A name whose numbers no sheet has is not even well formed.
    bool checksNumbers = false;
    // So many sections from the origin places have a sheet, however far it reaches.
    std::optional<BlockSize> used = {};
};

// The sheets of a system begin here and are so large at 1:1000; in metres or arc-seconds.
struct Grid
{
    CQvPoint2 origin;
    double section = 0;
    double sectionWidth = 0;
    std::string prefix;
};

struct NamedSheet
{
    Cell cell;
    CQvBaseScale::QvScales scale = CQvBaseScale::ScaleNone;
    bool exists = true;
};

// All sheets of a scale lie in rows from the first one.
struct SheetRows
{
    Cell first;
    BlockSize size;
};
SheetRows RowsOfSheets(const Scheme& scheme, const Grid& grid, const Form& form);

// Nothing where no sheet lies.
std::optional<std::string> SheetName(const Scheme& scheme, const Grid& grid, const Form& form, const CQvPoint2& point);
// Nothing when the name has no form of this scheme.
std::optional<NamedSheet> ReadSheetName(const Scheme& scheme, const Grid& grid, std::string_view name);

} // namespace qv::sheets
