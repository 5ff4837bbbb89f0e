// What "Dodaj punkty" and "Odejmij punkt" ask on the map before their windows open.
#include "core/editing/boundarypoints.h"
#include "core/editing/reasoncounts.h"
#include "gui/editing/points/addpointsdlg.h"
#include "gui/editing/points/removepointdlg.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/modeless.h"

using namespace Qt::StringLiterals;

namespace {

struct Offer
{
    std::vector<OBJHANDLE> objects;
    std::size_t left = 0; // refuse the change, or may not be changed
    qv::ReasonCounts reasons;
};

Offer Try(const CGDatabase& database, const std::vector<OBJHANDLE>& found, const qv::BoundaryChange& change)
{
    Offer offer;
    for (const OBJHANDLE handle : found) {
        const MapObject& object = *database.GetLiveObject(handle);
        if (!object.active)
            continue;
        CQvError refusal = database.CheckObjectRights(object, CodeRight::Edit);
        if (!refusal.IsError())
            refusal = change(object).error;
        if (refusal.IsError()) {
            offer.reasons.Add(refusal.GetMessage());
            ++offer.left;
        } else {
            offer.objects.push_back(handle);
        }
    }
    return offer;
}

void TellLeft(const Offer& offer)
{
    QvMessageBox(u"Obiekty, które zostaną bez zmian:"_s + ToQt(qv::ReasonLines(offer.reasons.List())),
                 {.icon = QvIcon::Warning});
}

qv::MapSteps RemovePoint(qv::Workplace& place, RunningToken running)
{
    const qv::MapAsker map(place);
    const qv::PointAsk ask{.prompt = u"Wskaż punkt do odjęcia:"_s, .takesPlaces = false};
    const auto point = co_await map.PickPoint(ask);
    if (!point)
        co_return;
    CGDatabase& database = place.Database();
    const OBJHANDLE handle = point->Handle();
    const Offer offer = Try(database, qv::FindObjectsInPlace(database, handle),
                            [&](const MapObject& object) { return qv::TakePointOut(database, object, handle); });
    if (!offer.objects.empty())
        qv::OpenModeless<CRemovePointDlg>(std::move(running), place, handle, offer.objects, offer.left);
    else if (offer.left > 0)
        TellLeft(offer);
    else
        DisplayError(CQvError("Przez wskazany punkt nie przechodzi żaden obiekt."_pl));
}

qv::MapSteps AddPoints(qv::Workplace& place, RunningToken running)
{
    const qv::MapAsker map(place);
    qv::PointAsk ask{.prompt = u"Wskaż poprzedni punkt względem dodawanych:"_s, .takesPlaces = false};
    const auto from = co_await map.PickPoint(ask);
    if (!from)
        co_return;
    CGDatabase& database = place.Database();
    ask.prompt = u"Wskaż następny punkt względem dodawanych:"_s;
    ask.from = from->Place(database);
    const auto to = co_await map.PickPoint(ask);
    if (!to)
        co_return;
    const OBJHANDLE first = from->Handle(), last = to->Handle();
    const Offer offer = Try(database, qv::FindObjectsOnSide(database, first, last), [&](const MapObject& object) {
        return qv::PutPointsBetween(database, object, first, last, {});
    });
    if (offer.left > 0)
        TellLeft(offer); // the side belongs to an arc, say
    else if (offer.objects.empty())
        DisplayError(CQvError("Wskazane punkty nie tworzą żadnej granicy obiektu powierzchniowego."_pl));
    if (!offer.objects.empty())
        qv::OpenModeless<CAddPointsDlg>(std::move(running), place, first, last, offer.objects);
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
