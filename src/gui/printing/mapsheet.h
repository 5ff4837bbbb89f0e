// A part of the map on paper or in a picture: which part, how large, and how it looks there.
#pragma once

#include "gui/map/mappainter.h"
#include "qvcommon/base/result.h"
#include "qvcommon/geometry/qvrect.h"

#include <QImage>

#include <filesystem>
#include <string>

class CTesseraView;
class QPageLayout;
class QPrinter;

namespace qv {

class OperationHost;

struct MapSheet
{
    CQvRect area;
    double metresPerMillimetre = 0; // of paper; 0: as large as the page allows
    bool blackAndWhite = true;
    std::string stamp = {}; // across the map, so that nobody takes it for a final one
};

// Whether the page holds the whole area in its scale.
bool FitsOnPage(const QPageLayout& page, const MapSheet& sheet);

// Prints as much of the area as the page holds, from its lower left corner on. The error of a user who stopped it is
// that of a cancelled operation; the printer then gets nothing.
CQvError PrintMapSheet(QPrinter& printer, const CTesseraView& view, const MapSheet& sheet, OperationHost& host);

// 300 dots in an inch. Fails when the picture would be too large.
Result<QImage> DrawMapSheet(const CTesseraView& view, const MapSheet& sheet, OperationHost& host);
// The same picture as a PNG file. It is drawn in strips, so it may be larger than what fits into memory.
CQvError SaveMapSheet(const std::filesystem::path& file, const CTesseraView& view, const MapSheet& sheet,
                      OperationHost& host);

} // namespace qv
