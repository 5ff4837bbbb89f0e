/*
 * Ties the map sheet commands to the windows that carry them out. Commands registered through set
 * also require a coordinate system; the current sheet and the map information go to SetHandler
 * directly, without that need. The two frame commands ask HasFrames before they open their window.
 */
#include "gui/sheets/sheetcommands.h"

#include "gui/picks/singlewindow.h"
#include "gui/sheets/currentsheetdlg.h"
#include "gui/sheets/cutframedlg.h"
#include "gui/sheets/framecontourdlg.h"
#include "gui/sheets/mapemblemdlg.h"
#include "gui/sheets/mapinfodlg.h"
#include "qvcontrols/dialogs/messagebox.h"

using namespace Qt::StringLiterals;

namespace {

// The sheets of the international map follow the parallels: they have no frame of ten-centimetre squares.
bool HasFrames(qv::Workplace& place)
{
    // Asked on each run rather than at registration, so the answer fits the coordinate system the
    // job has at that moment.
    const bool hasFrames = !place.Database().GetJob().ucs.IsTopography();
    if (!hasFrames)
        QvMessageBox(u"Polecenie niedostępne w bieżącym układzie współrzędnych."_s);
    return hasFrames;
}

} // namespace

void qv::RegisterSheetCommands(Workplace& place)
{
    // The handlers keep a reference to place, so it must outlive them.
    const auto set = [&place](Command command, CommandAction run) {
        place.Commands().SetHandler(command, {.run = std::move(run), .needs = CommandNeed::CoordinateSystem});
    };
    // Runs modally through exec, so it takes no running token, unlike the commands below.
    place.Commands().SetHandler(Command::CurrentSheet, {.run = [&place] { CCurrentSheetDlg(place).exec(); }});
    place.Commands().SetHandler(Command::MapInfo, {.run = [&place](RunningToken running) {
                                    OpenSingle<CMapInfoDlg>(place, std::move(running));
                                }});
    set(Command::SheetEmblem, [&place](RunningToken running) {
        // The same window class serves this command and SegregationUnit; the kind makes the
        // difference.
        OpenModeless<CMapEmblemDlg>(std::move(running), place, CMapEmblemDlg::Kind::MapSheet);
    });
    set(Command::SegregationUnit, [&place](RunningToken running) {
        OpenModeless<CMapEmblemDlg>(std::move(running), place, CMapEmblemDlg::Kind::SegregationUnit);
    });
    set(Command::SheetFrame, [&place](RunningToken running) {
        if (HasFrames(place))
            OpenSingle<CFrameContourDlg>(place, std::move(running));
    });
    set(Command::FrameIntersections, [&place](RunningToken running) {
        if (HasFrames(place))
            OpenSingle<CCutFrameDlg>(place, std::move(running));
    });
}
