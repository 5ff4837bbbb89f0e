/*
 * Takes the user through the records of the parts of a divided object, one after another, and
 * stores the parts together when the last record is accepted. EnterParts is a coroutine: it waits
 * in Complete until the record of a part closes, keeps the result in a list and goes on with the
 * next set of vertices. Complete turns the callbacks of the record into one awaited answer, empty
 * when the user gave up. The checks and the final storing run inside the record's store callback,
 * so a refusal leaves that record open for correction.
 */
#include "gui/editing/division/divisiondlg.h"

#include "core/attributes/precincts.h"
#include "core/coretext.h"
#include "core/editing/dividedrelations.h"
#include "gui/editing/record/record.h"
#include "gui/map/highlight.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"

#include <algorithm>

using namespace Qt::StringLiterals;

DivisionDlg::DivisionDlg(qv::Workplace& place, WindowNumber number, const char* name, const QString& title)
    : MapDialog(place, number, name, title), points_(place.Database())
{
}

void DivisionDlg::done(int result)
{
    // Comes first, so that EnterParts gives up without asking when the record of a part closes
    // together with this window.
    isLeaving_ = true;
    points_.End(); // the job may go before this window does
    MapDialog::done(result);
}

qv::MapQuestion<std::optional<MapObject>> DivisionDlg::Complete(MapObject object, Store store, OBJHANDLE replaced)
{
    using Question = qv::MapQuestion<std::optional<MapObject>>;
    return Question([this, object = std::move(object), store = std::move(store), replaced](const Question::Wait& wait) {
        qv::RecordRequest request{.mode = qv::RecordMode::Complete, .prepared = object, .opener = this};
        request.store = [wait, store](const MapObject& completed, bool) {
            CQvError error = store(completed);
            // Only a successful store fills the answer, so closing the record after a refusal
            // counts as giving up.
            if (!error.IsError())
                *wait->Given() = completed;
            return error;
        };
        request.replaced = replaced;
        request.closed = [wait](bool) { wait->End(); };
        OpenRecord(Place(), std::move(request));
    });
}

// The record compares its object with those of the job, where the parts are not yet.
bool DivisionDlg::AcceptsNumber(const MapObject& part, const std::vector<MapObject>& others) const
{
    const std::string_view number = part.ValueOf(SystemField::Number);
    const auto hasSame = [&](const MapObject& other) {
        return other.ValueOf(SystemField::Number) == number && qv::MayShareNumbers(Database(), part, other);
    };
    // Parts without a number pass unasked. A repeated number is only a warning: Ok accepts it,
    // Cancel refuses the part.
    return number.empty() || std::ranges::none_of(others, hasSame) ||
           DisplayError(CQvError(qv::CoreText(1181)), {.title = u"Ostrzeżenie:"_s,
                                                       .icon = QvIcon::Warning,
                                                       .buttons = {QvButton::Ok, QvButton::Cancel},
                                                       .defaultButton = QvButton::Ok}) == QvButton::Ok;
}

qv::MapSteps DivisionDlg::EnterParts(MapObject whole, bool removes, std::vector<std::vector<VERTSTC>> lists,
                                     Offered offered)
{
    std::vector<MapObject> parts;
    const OBJHANDLE divided = whole.handle;
    MapObject source = whole;
    // Better now than when all parts are filled in.
    if (const CQvError refusal = Database().CheckRemoveObject(whole); removes && whole.active && refusal.IsError()) {
        if (!QvAskYesNo(ToQt(refusal.GetMessage()) +
                        u"\nDzielony obiekt zostanie w robocie obok swoich części.\nKontynuować?"_s)) {
            GivenUp();
            co_return;
        }
        // From here on the object counts as kept, for the relations, the record and StoreDivision
        // alike.
        removes = false;
    }
    for (const std::vector<VERTSTC>& vertices : lists) {
        // With three lists, parts holds 0, 1 and 2 entries in turn, and only at 2 is this the
        // last.
        const bool isLast = parts.size() + 1 == lists.size();
        // The last record stays open when the parts cannot be stored.
        const Store store = [this, &parts, &whole, divided, removes, isLast](const MapObject& part) {
            // The parts would lie across a boundary that has got another corner since, and lack a new value.
            if (const MapObject* now = Database().GetLiveObject(divided); now && !qv::SayTheSame(*now, whole))
                return CQvError("Dzielony obiekt zmieniono w innym oknie, a jego części mają dawne granice i dane. "
                                "Anuluj podział i zacznij go od nowa."_pl);
            if (!AcceptsNumber(part, parts))
                return CQvError::Cancelled();
            if (!isLast)
                return CQvError();
            // A copy, because a failed StoreDivision keeps the last record open and this callback
            // may run again on the same parts.
            std::vector<MapObject> all = parts;
            all.push_back(part);
            return qv::StoreDivision(Database(), divided, removes, std::move(all));
        };
        MapObject prepared = qv::MakeDividedPart(Database(), source, vertices);
        qv::ShareRelations(Database(), whole, !removes, lists, parts.size(), prepared);
        const qv::Highlight shown(Place().View(), Database(), prepared, Document().GetSettings().markColour);
        std::optional<MapObject> part;
        while (!part) {
            part = co_await Complete(prepared, store, removes ? divided : OBJHANDLE());
            // Unless the user agrees to drop the work, the same prepared part is offered again.
            if (!part && (isLeaving_ || MayDropWork())) {
                GivenUp();
                co_return;
            }
        }
        parts.push_back(*part);
        hasParts_ = true;
        // With DividedObject, source stays the whole object for every part.
        if (offered == Offered::PartBefore)
            source = *part;
    }
    PartsStored();
    done(Accepted);
}
