// Where an object of a colleague's file, or of anybody else's data, meets the one that the job has: what he changed is
// put together with what the surveyor changed. See commonversion.h for what both began with, and reconciliation.h for
// what "together" means.
#include "core/attributes/attributes.h"
#include "core/database/decisions.h"
#include "core/database/exportmarks.h"
#include "core/database/unknownvalues.h"
#include "core/editing/drawingchanges.h"
#include "core/editing/reconciliation.h"
#include "core/exchange/commonversion.h"
#include "core/exchange/importsession.h"
#include "core/exchange/missingfields.h"
#include "core/operationhost.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/codepage.h"

#include <cmath>

namespace {

// Points come before the outlines that stand on them, and the file may have moved them.
CQvRect ExtentOfVertices(const qv::ImportRun& run, const MapObject& object, bool beforeImport)
{
    if (object.Kind() == ObjectKind::Point)
        return run.database.GetExtent(object);
    CQvRect extent;
    for (const VERTSTC& vertex : object.TopologyVertices())
        if (const MapObject* point = run.database.GetVertexPoint(vertex)) {
            const auto moved = beforeImport ? run.movedPoints.find(point->handle) : run.movedPoints.end();
            extent.Include(moved == run.movedPoints.end() ? point->position : moved->second);
        }
    return extent;
}

// What stands beside an outline goes along when all of it moved. Where only a corner did, it is still in its place.
MapObject WithPlacesMovedTo(const qv::ImportRun& run, const MapObject& next, MapObject stored)
{
    const CQvRect from = ExtentOfVertices(run, stored, true), to = ExtentOfVertices(run, next, false);
    const auto isSame = [](double one, double other) {
        constexpr double rounding = 0.02; // metres
        return std::abs(one - other) <= rounding;
    };
    const double north = to.minX - from.minX, east = to.minY - from.minY;
    const bool isMoved = !isSame(north, 0) || !isSame(east, 0);
    if (isMoved && isSame(to.maxX - from.maxX, north) && isSame(to.maxY - from.maxY, east))
        qv::MovePlaces(stored.EditParts(), {from.minX, from.minY}, {to.minX, to.minY});
    return stored;
}

MapObject WithWhatFormatLacks(const qv::ImportRun& run, MapObject next, const MapObject& stored)
{
    // A batch file may hold the values of lines and areas alone.
    if (!run.policy.format.holdsRepetitions && next.Kind() == stored.Kind() && next.TopologyVertices().empty()) {
        next.EditParts().visible = stored.Parts().visible;
        next.EditParts().primary = stored.Parts().primary;
    }
    if (!run.policy.format.holdsAllPlaces) {
        const MapObject moved = WithPlacesMovedTo(run, next, stored);
        next = qv::WithMissingPlaces(std::move(next), moved);
    }
    if (run.policy.format.holdsRepetitions)
        return next;
    next = qv::WithUnknownValuesOf(std::move(next), stored);
    const auto findField = [&](const FIELDDEFSTC* field) {
        return field ? run.database.GetRegister().GetCodeFieldDef(field->name, next.code) : nullptr;
    };
    for (const ATTRVALSTC& value : stored.Parts().attributes)
        if (const FIELDDEFSTC* field = value.occurrence > 0 ? findField(value.field) : nullptr)
            SetEntry(next.EditParts().attributes, *field, value.value, value.occurrence, value.description);
    for (NILREASONSTC reason : stored.Parts().nilReasons) // goes again where the file has a value
        if ((reason.field = findField(reason.field)))
            next.EditParts().nilReasons.push_back(reason);
    return next;
}

// What the file says that the object was made from.
std::optional<qv::ImportedObject> FormerVersion(const qv::ImportRun& run, qv::ImportVertices& vertices,
                                                const MapObject& received, const MapObject& current)
{
    const qv::ImportedObject* before = run.former.Find(received.ValueOf(SystemField::Identifier));
    if (!before)
        return {};
    qv::ImportedObject former = *before;
    if (vertices.Resolve(former).IsError())
        return {};
    KeepMissingFields(former, run.BeforeChanges(current));
    return former;
}

} // namespace

static CQvError CheckReplacement(const qv::ImportRun& run, const MapObject& stored, const MapObject& next)
{
    CQvError refused = run.CheckRight(stored, next.active ? CodeRight::Edit : CodeRight::Remove);
    return refused.IsError() || next.Kind() == stored.Kind() ? refused : run.CheckRight(next, CodeRight::Insert);
}

CQvError qv::ImportSession::MeetColleague(const MapObject& stored, ImportedObject& imported, Arrival& arrival)
{
    const MapObject current = stored;
    if (run_.policy.endsAtFaults)
        if (const CQvError refused = CheckReplacement(run_, current, imported.object); refused.IsError()) {
            LeaveOut(imported, refused);
            return {};
        }
    imported.object = WithWhatFormatLacks(run_, std::move(imported.object), current);

    // The version that he began with is only looked at. The points that it needs go again below.
    const std::vector<OBJHANDLE> pointsOfObject = vertices_.newPoints;
    const std::optional<ImportedObject> former = FormerVersion(run_, vertices_, imported.object, current);
    const std::vector<OBJHANDLE> pointsOfFormer = std::exchange(vertices_.newPoints, pointsOfObject);
    imported.isOnOtherPoints |= former && former->isOnOtherPoints;

    const CommonVersion common = FindCommonVersion(run_.database, current, imported.object,
                                                   former ? &former->object : nullptr, run_.policy.format);
    if (common.holdsGivenUp)
        run_.Tell("Nie przyjęto od innego wykonawcy tego, co wycofano lub odrzucono w tej robocie"_pl, current);

    const bool isOlder = CompareDates(imported.object, current) < 0;
    // Some formats have no marks: then it may be anything.
    arrival.mayHaveTiedLast =
        !run_.policy.format.hasMarks ||
        (!isOlder && imported.object.flags.HasAny(ObjectFlag::RelationChanged | ObjectFlag::RelationChangedExported));
    const bool isFirstVersion = !common.object && IsUntouched(imported.object); // the surveyor went on from there
    if (isOlder && !isFirstVersion)
        arrival.older = std::make_unique<const ImportedObject>(imported); // Finish tells what the job lacks of it

    // Where the shape of the file is one that the surveyor gave up, or stands on other points now, he must hear of it:
    // that is told where works are joined.
    const bool isOnlyChangedThere = common.isUnchangedHere && !isOlder && !imported.isOnOtherPoints &&
                                    !HasGivenUpShape(run_.database.GetJob(), current);
    CQvError error;
    // Nothing tells his work from what the surveyor has changed since. All of the job's version stays, ties of a file
    // with marks, too.
    if (isOlder && !common.object)
        KeepOurs(current, std::move(imported), arrival);
    else if (isOnlyChangedThere)
        error = StoreOver(current, imported, arrival);
    else
        error = JoinWithColleague(current,
                                  {.object = imported.object,
                                   .before = common.object ? &*common.object : nullptr,
                                   .isOlder = isOlder,
                                   .isOfOlderMap = IsOfOlderMap(imported.object, current, run_.policy.format)},
                                  imported, arrival);
    if (!run_.policy.format.hasRelations && arrival.taken == Taken::Theirs) // he may have changed what no file holds
        withoutRelations_.push_back(current.handle);
    // The surveyor may have kept his own shape, too.
    for (const std::vector<OBJHANDLE>& points : {pointsOfObject, pointsOfFormer})
        for (const OBJHANDLE point : points)
            run_.database.EraseUnusedVertexPoint(point);
    return error;
}

// --- Both have changed it

namespace {

void TellOfJoinedWork(qv::ImportRun& run, const MapObject& current, const MapObject* common, const MapObject& joined,
                      bool isAsked, bool isOnOtherPoints)
{
    const bool hasOwnWork = current.original || (current.flags.Has(ObjectFlag::Entered) && !qv::IsUntouched(current));
    if (current.active && !joined.active && current.original)
        run.Tell("Inny wykonawca usunął obiekt zmieniony w tej robocie"_pl, current);
    else if (!isAsked && hasOwnWork)
        run.Tell("Połączono zmiany z tej roboty ze zmianami innego wykonawcy"_pl, current);
    if (!qv::HasSameDrawing(qv::WithOwnDrawing(joined, joined, common ? *common : MapObject(), current), joined))
        run.Tell("Przyjęto nowsze położenie opisów lub symboli od innego wykonawcy"_pl, current);
    if (isAsked)
        run.TellOfReplacedValues(current, joined, common);
    if (qv::HaveEqualGeometry(joined, current))
        return;
    if (qv::HasGivenUpShape(run.database.GetJob(), current))
        run.Tell("Przyjęto od innego wykonawcy nowszą geometrię obiektu, którego geometrię wycofano w tej robocie"_pl,
                 current);
    if (isOnOtherPoints)
        run.Tell("Przyjęto od innego wykonawcy geometrię sprzed zmiany jej punktów, oparto ją na obecnych"_pl, current);
}

// The other one has changed the object and lacks what the surveyor changed: he may have gone back on that.
void TellOfWorkTakenBack(qv::ImportRun& run, const MapObject& current, const MapObject& received)
{
    const MapObject* original = run.database.GetLiveObject(current.original);
    if (!original || qv::HasSameData(run.database, current, received))
        return;
    // An older version has much that the surveyor has changed since, and so has the one that he went on from.
    if (qv::CompareDates(received, current) <= 0 && !qv::HasSameData(run.database, *original, received))
        return;
    run.Tell("Inny wykonawca nie ma zmian danych, które ma ta robota, pozostawiono je"_pl, current);
}

// The same file must neither ask again nor bring what he has declined, and the next one brings only what is new in it.
void NoteDecision(CGDatabase& database, const MapObject& received, const MapObject* common, const MapObject& now)
{
    const qv::ObjectTexts theirs = qv::DescribeParts(database, received), own = qv::DescribeParts(database, now),
                          before = common ? qv::DescribeParts(database, *common) : qv::ObjectTexts();
    database.EditJob([&](JobData& job) {
        qv::DecideOn(job, received);
        qv::GiveUp(job, now.ValueOf(SystemField::Identifier), theirs, before, own);
    });
}

// His own version is the newer one from now on, and whatever he decides on while he corrects a rejected stage belongs
// to that.
void KeepAsDecided(CGDatabase& database, const MapObject& object)
{
    if (!qv::HasOwnWork(object))
        return;
    // As it is already: that marks and dates it.
    static_cast<void>(object.active ? database.RestoreObject(object.handle) : database.RemoveObject(object.handle));
}

} // namespace

CQvError qv::ImportSession::JoinWithColleague(const MapObject& current, const ColleaguesVersion& theirs,
                                              ImportedObject& imported, Arrival& arrival)
{
    const bool isChangedThere = !run_.policy.format.hasMarks || imported.object.flags.Has(ObjectFlag::Changed);
    bool isStored = false, isAsked = false;
    const CQvError error = JoinWork(
        run_.database, current.handle, theirs,
        [&](VersionMerge& merge) {
            isAsked = true;
            return run_.host.ChooseVersions(merge);
        },
        [&](MapObject joined) {
            isStored = true;
            TellOfJoinedWork(run_, current, theirs.before, joined, isAsked, imported.isOnOtherPoints);
            if (isAsked)
                NoteDecision(run_.database, theirs.object, theirs.before, joined);
            imported.object = std::move(joined);
            return StoreOver(*run_.database.GetLiveObject(current.handle), imported, arrival);
        });
    if (error.IsError() || isStored)
        return error;
    // Nothing of it has come: the job has it already or has gone on from there, or the surveyor has chosen his own.
    if (isAsked) {
        NoteDecision(run_.database, theirs.object, theirs.before, current);
        KeepAsDecided(run_.database, current);
    } else if (isChangedThere) {
        TellOfWorkTakenBack(run_, current, theirs.object);
    }
    NoteOurs(current, imported, arrival);
    if (run_.policy.format.hasRelations) {
        arrival.tiedBy = TiedBy::Colleague;
        arrival.ties = std::move(imported.relations);
    }
    return {};
}
