#include "gui/editing/division/divisiondlg.h"

#include "gui/editing/record/record.h"
#include "gui/map/highlight.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>

DivisionDlg::DivisionDlg(qv::Workplace& place, int number, const char* name, const QString& title)
    : MapDialog(place, number, name, title), points_(place.Database())
{
}

void DivisionDlg::done(int result)
{
    points_.End(); // the job may go before this window does
    MapDialog::done(result);
}

qv::MapQuestion<std::optional<MapObject>> DivisionDlg::Complete(MapObject object, Store store, bool offersAuto,
                                                                OBJHANDLE replaced)
{
    using Question = qv::MapQuestion<std::optional<MapObject>>;
    return Question(
        [this, object = std::move(object), store = std::move(store), offersAuto, replaced](const Question::Wait& wait) {
            qv::RecordRequest request{
                .mode = qv::RecordMode::Complete, .prepared = object, .offersAuto = offersAuto, .opener = this};
            request.store = [wait, store](const MapObject& completed, bool) {
                CQvError error = store(completed);
                if (!error.IsError())
                    *wait->Given() = completed;
                return error;
            };
            request.replaced = replaced;
            request.closed = [wait](bool) { wait->End(); };
            OpenRecord(Place(), std::move(request));
        });
}

qv::MapSteps DivisionDlg::EnterParts(OBJHANDLE divided, bool removes, std::vector<std::vector<VERTSTC>> lists)
{
    std::vector<MapObject> parts;
    MapObject source = *Database().GetLiveObject(divided);
    for (const std::vector<VERTSTC>& vertices : lists) {
        PartBegins(parts.size(), lists.size());
        const bool isLast = parts.size() + 1 == lists.size();
        // The last record stays open when the parts cannot be stored.
        const Store store = [this, &parts, divided, removes, isLast](const MapObject& part) {
            const std::string_view number = part.ValueOf("_number");
            const auto hasNumber = [number](const MapObject& other) { return other.ValueOf("_number") == number; };
            if (!number.empty() && std::ranges::any_of(parts, hasNumber))
                return CQvError("Inna część dzielonego obiektu ma już ten numer."_pl);
            if (!isLast)
                return CQvError();
            std::vector<MapObject> all = parts;
            all.push_back(part);
            return qv::StoreDivision(Database(), divided, removes, all);
        };
        const MapObject prepared = qv::MakeDividedPart(Database(), source, vertices);
        const qv::Highlight shown(Place().View(), Database(), prepared, Document().GetSettings().markColour);
        const auto part = co_await Complete(prepared, store, false, removes ? divided : OBJHANDLE());
        if (!part) {
            GivenUp();
            co_return;
        }
        source = *part; // what was typed for one part is offered for the next
        parts.push_back(source);
    }
    PartsStored();
    done(Accepted);
}
