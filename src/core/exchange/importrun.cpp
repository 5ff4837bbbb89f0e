#include "core/exchange/importrun.h"

#include "core/editing/versioncomparison.h"
#include "core/operationhost.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

const MapObject& qv::ImportRun::BeforeChanges(const MapObject& stored) const
{
    const MapObject* original = database.GetLiveObject(stored.original);
    return original ? *original : stored;
}

void qv::ImportRun::Note(Arrival&& arrival)
{
    if (arrival.taken != Taken::Nothing)
        names.Set(arrival.name, {arrival.object, arrival.taken});
    if (arrival.IsAwaited())
        arrivals.push_back(std::move(arrival));
}

void qv::ImportRun::ForgetTies()
{
    for (Arrival& arrival : arrivals) {
        arrival.tiedBy = TiedBy::Nobody;
        arrival.ties = std::vector<ImportedRelation>();
    }
    std::erase_if(arrivals, [](const Arrival& arrival) { return !arrival.IsAwaited(); });
    arrivals.shrink_to_fit();
    if (former.IsEmpty())
        names = {};
}

CQvError qv::ImportRun::CheckRight(const MapObject& object, CodeRight right) const
{
    if (!policy.checksRights || database.GetObjectRights(object).Has(right))
        return {};
    // A removed object may well be brought in; only the rights of its code count here.
    MapObject active = object;
    active.active = true;
    return database.CheckObjectRights(active, right);
}

bool qv::ImportRun::GoesOn(std::size_t done, std::size_t all)
{
    constexpr std::size_t objectsBetweenReports = 1000;
    return done % objectsBetweenReports != 0 ||
           host.Progress(100.0 * static_cast<double>(done) / static_cast<double>(all));
}

// As a surveyor knows it.
std::string qv::ImportRun::NameOf(const MapObject& object) const
{
    const std::string name = Format("%s %s", object.code->name, database.GetObjectName(object));
    const std::string_view identifier = object.ValueOf(SystemField::Identifier); // other programs give none
    return identifier.empty() ? name : Format("%s (%s)", name, identifier);
}

void qv::ImportRun::Tell(std::string_view what, const MapObject& object)
{
    log.Add(Format("%s: %s.", what, NameOf(object)));
    toCheck.insert(object.handle);
}

void qv::ImportRun::TellOfReplacedValues(const MapObject& before, const MapObject& now, const MapObject* common)
{
    const auto own = common ? CompareAttributes(database, *common, before) : std::vector<AttributeDifference>();
    const auto isHis = [&](const AttributeDifference& replaced) {
        return !common || std::ranges::any_of(own, [&](const AttributeDifference& one) {
            return one.field == replaced.field && one.occurrence == replaced.occurrence;
        });
    };
    std::string values;
    for (const AttributeDifference& difference : CompareAttributes(database, before, now))
        if (difference.current.hasValue && isHis(difference))
            values += (values.empty() ? "" : ", ") + difference.label + " „"_pl + difference.current.text + "”"_pl;
    if (!values.empty())
        Tell(Format("Zastąpiono wartości z tej roboty (%s)"_pl, values), before);
}
