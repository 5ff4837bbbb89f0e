/*
 * Ties the commands for transforming and for comparing coordinates to their windows; each run
 * hands its token on to the window it opens.
 */
#include "gui/transformation/transformationcommands.h"

#include "gui/picks/singlewindow.h"
#include "gui/transformation/comparecoordinatedlg.h"
#include "gui/transformation/coordinatetransdlg.h"
#include "qvcontrols/dialogs/messagebox.h"

using namespace Qt::StringLiterals;

void qv::RegisterTransformation(Workplace& place)
{
    // The handlers keep a reference to `place`, so it must outlive them.
    const auto set = [&place](Command command, auto run) {
        place.Commands().SetHandler(command, {.run = run, .needs = CommandNeed::CoordinateSystem});
    };
    set(Command::TransformCoordinates,
        [&place](RunningToken running) { OpenSingle<CCoordinateTrans>(place, std::move(running)); });
    set(Command::CompareCoordinates, [&place](RunningToken running) {
        // Asked at each run and not at registration, because the job's system can change in
        // between.
        if (place.Database().GetJob().ucs.IsTopography())
            QvMessageBox(u"Polecenie niedostępne w bieżącym układzie współrzędnych."_s);
        else
            OpenSingle<CCompareCoordinateDlg>(place, std::move(running));
    });
}
