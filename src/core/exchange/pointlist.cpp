/*
 * Writes a tab-separated table of points: a report header, a line of column titles, then a row for
 * each point that passes the filter. ColumnTitles and Row test the same two column options in the
 * same order, so titles and cells line up only while both change together. Rows go to a
 * ChecksummedFile, which is opened, filled, prepared and committed in that order; an error on the
 * way returns before Commit.
 */
#include "core/exchange/pointlist.h"

#include "core/attributes/objectdescformat.h"
#include "core/database/exportrounding.h"
#include "core/database/objectset.h"
#include "core/exchange/fileerrors.h"
#include "core/reports/filehead.h"
#include "qvcommon/files/crc32.h"
#include "qvcommon/text/numbers.h"

#include <algorithm>

namespace {

std::string ColumnTitles(const qv::PointColumns& columns)
{
    return std::string(columns.code ? "Kod\t" : "") + (columns.name ? "Nazwa\t" : "") + "X\tY\tH\n";
}

// A text with a line end or a tab of its own would shift the table.
std::string Cell(std::string text)
{
    std::ranges::replace_if(
        text, [](char c) { return c == '\r' || c == '\n' || c == '\t'; }, ' ');
    return text;
}

std::string Row(const CGDatabase& database, const MapObject& point, const qv::SaveOptions& options)
{
    std::string row;
    if (options.pointColumns.code)
        row += point.code->name + '\t';
    if (options.pointColumns.name)
        row += Cell(FormatObjectName(database, point)) + '\t';
    for (const double coordinate : {point.position.x, point.position.y})
        row += qv::FormatGeneral(qv::RoundCoordForExport(database, coordinate, options.fullPrecision)) + '\t';
    return row + Cell(std::string(point.ValueOf(SystemField::Height))) + '\n';
}

} // namespace

CQvError qv::WritePointList(const CGDatabase& database, const std::filesystem::path& path, const SaveOptions& options,
                            OperationHost& host)
{
    ChecksummedFile file(path, options.keepBackup ? Backup::KeepOldAsBak : Backup::None);
    if (CQvError error = file.Open(); error.IsError())
        return error.SetErrFileAndLine();
    file.Write(FormatReportHeader(database, options.currentFile) + ColumnTitles(options.pointColumns));
    // Stays empty without a selection; the filter below then does not ask it, and no point is held
    // back.
    qv::ObjectSet chosen;
    if (options.selection)
        chosen.Insert(*options.selection);
    const auto write = [&] {
        database.ForEachObject(OBJSEL::Points, [&](const MapObject& point) {
            // Vertex points and points without a position get no row, even when they are selected.
            if (!point.IsVertexPoint() && !point.position.IsNull() &&
                (!options.selection || chosen.Contains(point.handle)))
                file.Write(Row(database, point, options));
        });
        return file.Prepare();
    };
    if (CQvError error = WaitForDisk(host, 0, write); error.IsError())
        return error.SetErrFileAndLine();
    return file.Commit().SetErrFileAndLine();
}
