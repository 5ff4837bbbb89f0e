/*
 * Gives eight commands their handlers. A handler takes the running token and opens one dialog
 * class on the workplace; the class is the template argument, so a further method takes its
 * include and one line in RegisterMethods. Six commands go through OpenSingle and two through
 * OpenModeless, and all eight are registered as needing a coordinate system.
 */
#include "gui/methods/methods.h"

#include "gui/methods/azimuthdistanceangledlg.h"
#include "gui/methods/incisionlinearmethod.h"
#include "gui/methods/measurerectangularmethod.h"
#include "gui/methods/methodintersectiondlg.h"
#include "gui/methods/oppositemethods.h"
#include "gui/methods/outlinemethoddlg.h"
#include "gui/methods/polemethod.h"
#include "gui/picks/singlewindow.h"

namespace {

template <typename Window>
void Register(qv::Workplace& place, Command command)
{
    // The lambda keeps a reference to the workplace and runs after this function has returned, so
    // the workplace must outlive the handler.
    const auto open = [&place](RunningToken running) { qv::OpenSingle<Window>(place, std::move(running)); };
    place.Commands().SetHandler(command, {.run = open, .needs = CommandNeed::CoordinateSystem});
}

// Elements of several stations may stand side by side.
template <typename Window>
void RegisterMany(qv::Workplace& place, Command command)
{
    const auto open = [&place](RunningToken running) { qv::OpenModeless<Window>(std::move(running), place); };
    place.Commands().SetHandler(command, {.run = open, .needs = CommandNeed::CoordinateSystem});
}

} // namespace

void qv::RegisterMethods(Workplace& place)
{
    Register<GPoleMethod>(place, Command::PolarMethod);
    Register<CGMeasureRectangularMethod>(place, Command::RectangularMethod);
    Register<CGIncisionLinearMethod>(place, Command::LinearIntersection);
    Register<CMethodIntersectionDlg>(place, Command::LineIntersection);
    Register<COutlineMethodDlg>(place, Command::OutlineMethod);
    RegisterMany<COppositeMeasureRectMethod>(place, Command::StakeOutRectangular);
    RegisterMany<COppositePoleMethod>(place, Command::StakeOutPolar);
    Register<CAzimuthDistanceAngleDlg>(place, Command::AzimuthDistanceAngle);
}
