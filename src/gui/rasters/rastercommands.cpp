/*
 * Opens the raster window when the Rasters command runs, or brings forward the one that already
 * lives under the main frame, so that the command does not make a second one.
 */
#include "gui/rasters/rastercommands.h"

#include "gui/rasters/rastermanagerdlg.h"
#include "qvcontrols/dialogs/modeless.h"

void qv::RegisterRasters(Workplace& place)
{
    place.Commands().SetHandler(Command::Rasters, {.run = [&place](RunningToken running) {
                                    // Hidden while one of its own windows is open.
                                    if (auto* open = place.Frame().findChild<CRasterManagerDlg*>())
                                        return open->activateWindow();
                                    OpenModeless<CRasterManagerDlg>(std::move(running), place);
                                }});
}
