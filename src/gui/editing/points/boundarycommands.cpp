// What "Dodaj punkty" and "Odejmij punkt" ask on the map before their windows open.
#include "core/editing/boundarypoints.h"
#include "gui/editing/points/addpointsdlg.h"
#include "gui/editing/points/removepointdlg.h"
#include "qvcommon/text/codepage.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/modeless.h"

using namespace Qt::StringLiterals;

namespace {

qv::MapSteps RemovePoint(qv::Workplace& place, RunningToken running)
{
    const qv::MapAsker map(place);
    const qv::PointAsk ask{.prompt = u"Wskaż punkt do odjęcia:"_s, .takesPlaces = false};
    const auto point = co_await map.PickPoint(ask);
    if (!point)
        co_return;
    const CGDatabase& database = place.Database();
    std::vector<OBJHANDLE> objects = qv::FindObjectsInPlace(database, point->Handle());
    std::erase_if(objects, [&](OBJHANDLE object) { return !database.GetLiveObject(object)->active; });
    const std::size_t left = std::erase_if(objects, [&](OBJHANDLE handle) {
        const MapObject& object = *database.GetLiveObject(handle);
        return database.CheckObjectRights(object, CodeRight::Edit).IsError() ||
               qv::TakePointOut(database, object, point->Handle()).IsError();
    });
    if (!objects.empty())
        qv::OpenModeless<CRemovePointDlg>(std::move(running), place, point->Handle(), std::move(objects), left);
}

qv::MapSteps AddPoints(qv::Workplace& place, RunningToken running)
{
    const qv::MapAsker map(place);
    qv::PointAsk ask{.prompt = u"Wskaż poprzedni punkt względem dodawanych:"_s, .takesPlaces = false};
    const auto from = co_await map.PickPoint(ask);
    if (!from)
        co_return;
    const CGDatabase& database = place.Database();
    ask.prompt = u"Wskaż następny punkt względem dodawanych:"_s;
    ask.from = from->Place(database);
    const auto to = co_await map.PickPoint(ask);
    if (!to)
        co_return;
    std::vector<OBJHANDLE> objects = qv::FindObjectsOnSide(database, from->Handle(), to->Handle());
    std::erase_if(objects, [&](OBJHANDLE object) {
        return database.CheckObjectRights(*database.GetLiveObject(object), CodeRight::Edit).IsError();
    });
    if (objects.empty())
        DisplayError(CQvError("Wskazane punkty nie tworzą żadnej granicy obiektu powierzchniowego."_pl));
    else
        qv::OpenModeless<CAddPointsDlg>(std::move(running), place, from->Handle(), to->Handle(), std::move(objects));
}

} // namespace

void qv::RegisterBoundaryPoints(Workplace& place)
{
    const auto serve = [&place](Command command, qv::MapSteps (*steps)(qv::Workplace&, RunningToken)) {
        place.Commands().SetHandler(command,
                                    {.run = [&place, steps](RunningToken running) { steps(place, std::move(running)); },
                                     .needs = CommandNeed::CoordinateSystem});
    };
    serve(Command::AddPoints, AddPoints);
    serve(Command::RemovePoint, RemovePoint);
}
