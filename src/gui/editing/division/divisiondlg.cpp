#include "gui/editing/division/divisiondlg.h"

#include "core/attributes/parcelidentifier.h"
#include "core/attributes/streets.h"
#include "core/database/faults.h"
#include "core/editing/dividedrelations.h"
#include "core/register/coderegister.h"
#include "gui/editing/record/record.h"
#include "gui/editing/record/streetaddresses.h"
#include "gui/map/highlight.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/messagebox.h"

#include <algorithm>
#include <map>
#include <set>
#include <span>

using namespace Qt::StringLiterals;

namespace {

constexpr std::size_t mostNamed = 10;

QString AndMore(std::size_t count)
{
    return count > mostNamed ? u"\ni %1 dalszych"_s.arg(count - mostNamed) : QString();
}

// The land of one parcel may have several uses and classes; where they meet is no boundary.
bool LiesInParcels(const CGDatabase& database, const MapObject& area)
{
    const auto isParcel = [&](OBJHANDLE object) {
        return FindParcelIdentifierField(*database.GetLiveObject(object)->code) != nullptr;
    };
    return !FindParcelIdentifierField(*area.code) &&
           std::ranges::any_of(area.TopologyVertices(), [&](const VERTSTC& corner) {
               return std::ranges::any_of(database.FindObjectsOnPoint(OBJHANDLE(ObjectKind::Point, corner.point)),
                                          isParcel);
           });
}

// Corners of the new boundaries on which a boundary point should stand, but none does.
QvPoints2 FindBareCorners(const CGDatabase& database, const MapObject& divided, const std::vector<MapObject>& parts)
{
    // A building's walls seldom stand on points of their own.
    const bool hasPoints = std::ranges::any_of(divided.TopologyVertices(), [&](const VERTSTC& corner) {
        const MapObject* point = database.GetVertexPoint(corner);
        return point && !point->IsVertexPoint();
    });
    if (LiesInParcels(database, divided) || (!hasPoints && !FindParcelIdentifierField(*divided.code)))
        return {};
    const bool standsOnPoints = std::ranges::any_of(divided.code->vertexCodes, [&](int number) {
        const CODESTC* code = database.GetRegister().GetCodeByNumber(number);
        return code && code->type == CodeType::Point;
    });
    // Where parts meet, also in a corner that stood on the boundary before the division.
    std::map<std::uint32_t, std::set<const MapObject*>> partsAt;
    QvPoints2 bare;
    for (const MapObject& part : parts)
        for (const VERTSTC& vertex : part.TopologyVertices()) {
            std::set<const MapObject*>& meeting = partsAt[vertex.point];
            const bool isMet = meeting.insert(&part).second && meeting.size() == 2;
            const MapObject* point = database.GetVertexPoint(vertex);
            if (standsOnPoints && isMet && point && point->IsVertexPoint())
                bare.push_back(point->position);
        }
    return bare;
}

} // namespace

DivisionDlg::DivisionDlg(qv::Workplace& place, WindowNumber number, const char* name, const QString& title)
    : MapDialog(place, number, name, title), points_(place.Database())
{
}

// Closes the record of a part first; what goes with it was asked already.
void DivisionDlg::reject()
{
    isLeaving_ = true;
    MapDialog::reject();
    isLeaving_ = !isVisible();
}

void DivisionDlg::done(int result)
{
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
            if (!error.IsError())
                *wait->Given() = completed;
            return error;
        };
        request.replaced = replaced;
        request.closed = [wait](bool) { wait->End(); };
        OpenRecord(Place(), std::move(request));
    });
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
        removes = false;
    }
    for (const std::vector<VERTSTC>& vertices : lists) {
        PartBegins(parts.size(), lists.size());
        const bool isLast = parts.size() + 1 == lists.size();
        // The last record stays open when the parts cannot be stored.
        const Store store = [this, &parts, &whole, divided, removes, isLast](const MapObject& part) {
            // The parts would lie across a boundary that has got another corner since, and lack a new value.
            if (const MapObject* now = Database().GetLiveObject(divided); now && !qv::SayTheSame(*now, whole))
                return CQvError("Dzielony obiekt zmieniono w innym oknie, a jego części mają dawne granice i dane. "
                                "Anuluj podział i zacznij go od nowa."_pl);
            const std::string_view number = part.ValueOf(SystemField::Number);
            const auto hasNumber = [number](const MapObject& other) {
                return other.ValueOf(SystemField::Number) == number;
            };
            if (!number.empty() && std::ranges::any_of(parts, hasNumber))
                return CQvError(
                    qv::Format("Inna część dzielonego obiektu ma już tę wartość pola '%s'."_pl,
                               Database().GetRegister().GetCodeFieldDef(SystemField::Number, part.code)->label),
                    {}, qv::faults::WrongValue);
            if (!isLast)
                return CQvError();
            std::vector<MapObject> all = parts;
            all.push_back(part);
            return qv::StoreDivision(Database(), divided, removes, all);
        };
        MapObject prepared = qv::MakeDividedPart(Database(), source, vertices);
        qv::ShareRelations(Database(), whole, !removes, lists, parts.size(), prepared);
        const qv::Highlight shown(Place().View(), Database(), prepared, Document().GetSettings().markColour);
        std::optional<MapObject> part;
        while (!part) {
            part = co_await Complete(prepared, store, removes ? divided : OBJHANDLE());
            if (!part && (isLeaving_ || MayDropWork())) {
                GivenUp();
                co_return;
            }
        }
        parts.push_back(*part);
        if (offered == Offered::PartBefore)
            source = *part;
    }
    PartsStored();
    TellNeighbours(whole, parts);
    std::vector<OBJHANDLE> addresses;
    for (const MapObject& part : parts)
        std::ranges::copy(qv::FindAddressesNamingOthers(Database(), part, whole), std::back_inserter(addresses));
    qv::OfferToRename(Place(), addresses, this);
    done(Accepted);
}

void DivisionDlg::TellNeighbours(const MapObject& divided, const std::vector<MapObject>& parts)
{
    // A pipe has no boundary, and a fence that stands on one may end anywhere.
    if (divided.Kind() != ObjectKind::Area)
        return;
    const std::vector<OBJHANDLE> neighbours = qv::FindNeighboursWithoutNewPoints(Database(), divided, parts);
    const QvPoints2 bare = FindBareCorners(Database(), divided, parts);
    if (neighbours.empty() && bare.empty())
        return;
    QString names;
    for (const OBJHANDLE handle : std::span(neighbours).first(std::min(neighbours.size(), mostNamed))) {
        const MapObject& object = *Database().GetLiveObject(handle);
        names += u"\n"_s + ToQt(object.code->description + " " + Database().GetObjectName(object));
    }
    QString text = u"Podział zapisano."_s;
    if (!neighbours.empty())
        text += u" Nowych punktów na granicy nie mają jeszcze sąsiednie obiekty:"_s + names +
                AndMore(neighbours.size()) + u"\n\nDodaje je polecenie „Dodaj punkty” z menu „Edycja”."_s;
    if (!bare.empty()) {
        text += (neighbours.empty() ? u" "_s : u"\n\n"_s) + u"Załamania nowych granic bez punktu granicznego:"_s;
        const int decimals = Document().GetSettings().coordinateDecimals;
        for (const CQvPoint2& place : std::span(bare).first(std::min(bare.size(), mostNamed)))
            text += ToQt(qv::Format("\nX %.*lf  Y %.*lf", decimals, place.x, decimals, place.y));
        text += AndMore(bare.size()) +
                u"\nPunkty graniczne wprowadza się przed podziałem, a w podziale wskazuje sposobem „Punkt”."_s;
    }
    QvMessageBox(text, {.title = windowTitle(), .icon = QvIcon::Information, .parent = this});
}
