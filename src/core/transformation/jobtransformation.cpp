#include "core/transformation/jobtransformation.h"

#include "core/attributes/attributes.h"
#include "core/attributes/defaultvalues.h"
#include "core/database/jobbinding.h"
#include "core/database/positioncheck.h"
#include "core/editing/reconciliation.h"
#include "core/register/coderegister.h"
#include "core/register/offices.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"

#include <cmath>
#include <functional>

namespace {

// Every place that an object keeps, but for the position of the record itself.
template <typename Visit>
void ForEachPlace(CPrimObjContainer& drawing, Visit visit)
{
    const auto vertices = [&](auto& list) {
        for (auto& vertex : list)
            visit(vertex.x, vertex.y);
    };
    // Nothing here draws these, but whoever reads the file next does. Zeros stand for none.
    const auto carried = [&](double& x, double& y) {
        if (x != 0 || y != 0)
            visit(x, y);
    };
    for (CPrimObjPoint& point : drawing.points)
        visit(point.position.x, point.position.y);
    for (CPrimObjBlock& block : drawing.blocks) {
        visit(block.x, block.y);
        for (CPrimObjBlkAttr& attribute : block.attributes)
            carried(attribute.kept[2], attribute.kept[3]); // its position
    }
    for (CPrimObjPolyline& polyline : drawing.polylines)
        vertices(polyline.vertices);
    for (CPrimObjArc& arc : drawing.arcs)
        visit(arc.centre.x, arc.centre.y);
    for (CPrimObjText& text : drawing.texts) {
        visit(text.x, text.y);
        carried(text.kept[1], text.kept[2]); // the point that it is aligned to
    }
    for (CPrimObjHatch& hatch : drawing.hatches)
        vertices(hatch.outline);
    for (CPrimObjSpline& spline : drawing.splines)
        vertices(spline.controls);
}

bool CountsJobs(const CGDatabase& database)
{
    return database.GetRegister().GetOffice() == qv::PortalOffice;
}

// Of a line too: a contour has one for all its vertices.
bool ShiftHeights(const CGDatabase& database, MapObject& object, double shift,
                  std::span<const std::string_view> fields = SystemField::Heights)
{
    bool isShifted = false;
    for (const std::string_view field : fields)
        if (const auto height = shift == 0 ? std::nullopt : qv::ParseReal(object.ValueOf(field))) {
            SetAttrNumber(database, object, field, *height + shift);
            isShifted = true;
        }
    return isShifted;
}

class ObjectMover
{
public:
    ObjectMover(const CGDatabase& database, const qv::JobTransformation& transformation, const qv::SystemChange& change,
                std::string oldSystem)
        : database_(database), transformation_(transformation), change_(change), oldSystem_(std::move(oldSystem))
    {
        database.WithRemoved().ForEachObject(OBJSEL::Points, [this](const MapObject& point) {
            if (anywhere_.IsNull())
                anywhere_ = point.position;
            if (const auto place = AuxiliaryPlace(point))
                known_.try_emplace({point.position.x, point.position.y}, *place);
        });
    }

    // False: some place of it lies outside of what can be transformed.
    bool operator()(MapObject& object) const
    {
        if (object.Kind() == ObjectKind::Info)
            return true;
        if (object.Kind() == ObjectKind::Point && !MovePoint(object))
            return false;
        if (object.Kind() >= ObjectKind::Line)
            ShiftHeights(database_, object, transformation_.heightShift);
        if (object.Kind() >= ObjectKind::Line && object.IsLive() && CountsJobs(database_))
            StampJobNumber(database_, object);
        return MoveGraphics(object);
    }

private:
    // Points of one place stay in one place: the corner of a building on a boundary goes along with its point.
    std::optional<CQvPoint2> Place(const CQvPoint2& place) const
    {
        if (const auto tie = transformation_.ties.find({place.x, place.y}); tie != transformation_.ties.end())
            return tie->second.target;
        const auto known = known_.find({place.x, place.y});
        return known != known_.end() ? known->second : Move(place);
    }

    std::optional<CQvPoint2> Move(const CQvPoint2& place) const
    {
        const qv::Result<CQvPoint2> moved = transformation_.places(place);
        if (moved.IsError() || !std::isfinite(moved.value.x) || !std::isfinite(moved.value.y) || moved.value.IsNull())
            return {};
        return moved.value;
    }

    // An azimuth at the place goes along with the map. Gives how much longer its direction becomes.
    double Turn(const CQvPoint2& place, double& azimuth) const
    {
        constexpr double length = 100; // metres
        const CQvPoint2 from = qv::IsSet(place.x) && qv::IsSet(place.y) ? place : anywhere_;
        const auto here = Move(from), ahead = Move(GMPolar(from, azimuth, length));
        if (!here || !ahead)
            return 1;
        azimuth = GMVectAngle(*here, *ahead);
        return GMVectLen(*here, *ahead) / length;
    }

    // What lies level is read so on every map.
    void TurnText(const CQvPoint2& place, double& azimuth) const
    {
        constexpr double noAngle = 1e-6; // files keep few digits
        if (qv::IsSet(azimuth) && std::abs(azimuth - qv::Pi / 2) > noAngle)
            Turn(place, azimuth);
    }
    void TurnSymbol(const CQvPoint2& place, double& azimuth) const
    {
        if (qv::IsSet(azimuth) && azimuth != 0)
            Turn(place, azimuth);
    }

    void TurnDrawing(CPrimObjContainer& drawing) const
    {
        for (CPrimObjBlock& block : drawing.blocks)
            TurnSymbol({block.x, block.y}, block.angle);
        for (CPrimObjText& text : drawing.texts)
            TurnText({text.x, text.y}, text.angle);
        for (CPrimObjArc& arc : drawing.arcs) { // its ends stay at those of other lines
            const CQvPoint2 centre{arc.centre.x, arc.centre.y};
            Turn(centre, arc.endAngle);
            arc.radius *= Turn(centre, arc.startAngle);
        }
    }

    bool MovePoint(MapObject& point) const
    {
        if (point.position.IsNull())
            return true; // some objects are known before they are surveyed
        const CQvPoint2 oldPlace = point.position;
        const auto place = Place(oldPlace);
        if (!place)
            return false;
        point.position = *place;
        if (point.IsVertexPoint())
            return true;
        const std::string oldHeight(point.ValueOf(SystemField::Height));
        ShiftHeights(database_, point, transformation_.heightShift);
        // Original versions only follow, else a comparison would find changes that nobody made.
        if (point.IsLive())
            ExchangeAuxiliary(point, oldPlace, oldHeight);
        return true;
    }

    // Where the point is known to be in the target system, when that is to hold.
    std::optional<CQvPoint2> AuxiliaryPlace(const MapObject& point) const
    {
        const auto x = qv::ParseReal(point.ValueOf(SystemField::OtherX)),
                   y = qv::ParseReal(point.ValueOf(SystemField::OtherY));
        if (!change_.takesAuxiliary || !x || !y ||
            !qv::EqualNoCase(point.ValueOf(SystemField::OtherSystem), change_.target.GetName()))
            return {};
        return CQvPoint2{*x, *y};
    }

    void ExchangeAuxiliary(MapObject& point, const CQvPoint2& oldPlace, const std::string& oldHeight) const
    {
        const bool isKnown =
            qv::ParseReal(point.ValueOf(SystemField::OtherX)) && qv::ParseReal(point.ValueOf(SystemField::OtherY));
        if (const auto place = AuxiliaryPlace(point)) {
            point.position = *place;
            // Who knows only the place there knows nothing against the height.
            if (const std::string height(point.ValueOf(SystemField::OtherHeight)); !height.empty()) {
                SetAttrValue(database_, point, SystemField::Height, height);
                TakeCoverAlong(point, oldHeight);
            }
        }
        if (isKnown && !change_.replacesAuxiliary)
            return;
        SetAttrValue(database_, point, SystemField::OtherSystem, oldSystem_);
        SetAttrNumber(database_, point, SystemField::OtherX, oldPlace.x);
        SetAttrNumber(database_, point, SystemField::OtherY, oldPlace.y);
        SetAttrValue(database_, point, SystemField::OtherHeight, oldHeight);
    }

    // The height that holds there tells how far it is between the systems when nobody typed it.
    void TakeCoverAlong(MapObject& point, const std::string& oldHeight) const
    {
        const auto before = qv::ParseReal(oldHeight), now = qv::ParseReal(point.ValueOf(SystemField::Height));
        if (transformation_.heightShift == 0 && before && now)
            ShiftHeights(database_, point, *now - *before, std::span(SystemField::Heights).subspan<1>());
    }

    bool MoveGraphics(MapObject& object) const
    {
        const PartsView parts = object.Parts();
        if (parts.descriptionPlacements.empty() && parts.symbolPlacements.empty() && !parts.ownPrimitives)
            return true;
        bool isMoved = true;
        const auto move = [&](double& x, double& y) {
            if (!qv::IsSet(x) || !qv::IsSet(y))
                return;
            if (const auto place = Move({x, y})) {
                x = place->x;
                y = place->y;
            } else if (x != 0 || y != 0) { // what has no place, a hidden symbol say, may carry zeros
                isMoved = false;
            }
        };
        ObjectParts& edited = object.EditParts();
        for (DESCPLACESTC& label : edited.descriptionPlacements) {
            TurnText(label.position, label.angle);
            move(label.position.x, label.position.y);
            move(label.leader.x, label.leader.y);
        }
        for (SYMBPLACESTC& symbol : edited.symbolPlacements) {
            TurnSymbol(symbol.position, symbol.parameters[1]);
            move(symbol.position.x, symbol.position.y);
        }
        if (edited.ownPrimitives) {
            auto drawing = std::make_shared<CPrimObjContainer>(*edited.ownPrimitives);
            TurnDrawing(*drawing);
            ForEachPlace(*drawing, move);
            edited.ownPrimitives = std::move(drawing);
        }
        return isMoved;
    }

    const CGDatabase& database_;
    const qv::JobTransformation& transformation_;
    const qv::SystemChange& change_;
    std::string oldSystem_;
    std::map<std::pair<double, double>, CQvPoint2> known_; // places in the target system, by those before
    CQvPoint2 anywhere_;                                   // a place of the job
};

CQvError ShiftOnlyHeights(CGDatabase& database, JobData job, double shift)
{
    CGDatabase::Transaction transaction(database);
    std::vector<MapObject> shifted;
    const auto hasHeight = [](const MapObject& object) {
        return std::ranges::any_of(SystemField::Heights,
                                   [&](std::string_view field) { return !object.ValueOf(field).empty(); });
    };
    database.WithRemoved().ForEachObject(OBJSEL::All, [&](const MapObject& object) {
        if (object.IsVertexPoint() || !hasHeight(object))
            return;
        MapObject edited = object;
        if (ShiftHeights(database, edited, shift))
            shifted.push_back(std::move(edited));
    });
    for (MapObject& object : shifted)
        if (CQvError error = database.CommitObjectChange(std::move(object)); error.IsError())
            return error;
    database.SetJob(std::move(job));
    transaction.Commit();
    return {};
}

CQvError CheckRights(const CGDatabase& database)
{
    CQvError refusal;
    // Removed objects are only kept for the centre; they go along like the rest.
    database.ForEachObject(OBJSEL::All, [&](const MapObject& object) {
        if (object.Kind() != ObjectKind::Info && !object.IsVertexPoint())
            refusal = database.CheckObjectRights(object, CodeRight::Edit);
        return !refusal.IsError();
    });
    return refusal;
}

// Every object counts as changed after a way to another system. Back in the centre's, only what differs from its
// version is; what the way itself has left behind does not count.
void SettleAtHome(CGDatabase& database, std::string_view leftSystem, const qv::ProgressFunction& progress)
{
    std::vector<OBJHANDLE> changed;
    database.WithRemoved().ForEachObject(OBJSEL::All, [&](const MapObject& object) {
        if (object.original)
            changed.push_back(object.handle);
    });
    CGDatabase::Transaction together(database);
    const CGDatabase::Untracked noChange(database);
    for (std::size_t i = 0; i < changed.size(); ++i) {
        MapObject object = *database.GetLiveObject(changed[i]);
        const MapObject& original = *database.GetObjectByHandle(object.original);
        std::vector<std::string_view> fields;
        if (qv::EqualNoCase(object.ValueOf(SystemField::OtherSystem), leftSystem))
            fields = {SystemField::OtherSystem, SystemField::OtherX, SystemField::OtherY, SystemField::OtherHeight};
        if (CountsJobs(database) && object.Kind() >= ObjectKind::Line)
            fields.insert(fields.end(), {"KRG.n", "KRG.d"});
        bool isLeftBehind = false;
        for (const std::string_view field : fields)
            if (const std::string before(original.ValueOf(field)); before != object.ValueOf(field))
                isLeftBehind |= SetAttrValue(database, object, field, before) != SetResult::Refused;
        if (isLeftBehind)
            static_cast<void>(database.CommitObjectChange(std::move(object), ChangeDate::AsGiven)); // it is there
        qv::MarkWhatDiffers(database, changed[i]);
        if (constexpr std::size_t betweenReports = 1000; progress && i % betweenReports == 0)
            static_cast<void>(progress(100.0 * static_cast<double>(i) / static_cast<double>(changed.size())));
    }
    together.Commit();
}

CQvError CannotMove(const CGDatabase& database, std::span<const OBJHANDLE> refused)
{
    constexpr std::size_t most = 20;
    std::string names;
    for (const OBJHANDLE handle : refused.first(std::min(most, refused.size()))) {
        const MapObject* object = database.GetObjectByHandle(handle);
        names += '\n';
        names += object ? object->code->name + ' ' + database.GetObjectName(*object) : std::string("?");
    }
    if (refused.size() > most)
        names += "\n...";
    return CQvError("Współrzędnych tych obiektów nie można przeliczyć. Nic nie zmieniono."_pl, names);
}

} // namespace

std::string qv::OtherSystemOfCentre(const JobData& job, std::string_view target)
{
    const std::string centre = job.centreSystem.empty() ? std::string(job.ucs.GetName()) : job.centreSystem;
    return !IsBoundToJob(job) || EqualNoCase(centre, target) ? std::string() : centre;
}

CQvError qv::ChangeJobSystem(CGDatabase& database, const JobTransformation& transformation, const SystemChange& change,
                             const ProgressFunction& progress)
{
    if (const CQvError refusal = CheckRights(database); refusal.IsError())
        return refusal;
    JobData job = database.GetJob();
    const std::string oldSystem(job.ucs.GetName());
    const bool wasElsewhere = !job.centreSystem.empty();
    job.ucs = change.target;
    job.centreSystem = OtherSystemOfCentre(database.GetJob(), change.target.GetName());
    const bool isHome = wasElsewhere && job.centreSystem.empty();
    if (!transformation.places) {
        CQvError error = ShiftOnlyHeights(database, std::move(job), transformation.heightShift);
        if (!error.IsError() && isHome)
            SettleAtHome(database, oldSystem, progress);
        return error;
    }
    const ObjectMover mover(database, transformation, change, oldSystem);
    const auto refused = database.Rewrite(std::move(job), std::cref(mover), progress);
    if (refused.IsError())
        return refused.error;
    if (!refused.value.empty())
        return CannotMove(database, refused.value).SetErrFileAndLine();
    if (isHome)
        SettleAtHome(database, oldSystem, progress);
    return {};
}

qv::PointsOutside qv::FindPointsOutside(const CGDatabase& database, std::span<const OBJHANDLE> points,
                                        const JobTransformation& transformation, const CQvUcs& target)
{
    PointsOutside outside;
    for (const OBJHANDLE handle : points) {
        const MapObject* point = database.GetLiveObject(handle);
        if (!point || point->position.IsNull())
            continue;
        ++outside.of;
        const Result<CQvPoint2> moved =
            transformation.places ? transformation.places(point->position) : Result<CQvPoint2>(point->position);
        const CQvError refusal = moved.IsError() ? moved.error : CheckPointInUcs(database, target, moved.value);
        if (refusal.IsError() && outside.count++ == 0)
            outside.reason = refusal.GetMessage();
    }
    return outside;
}

qv::Distortion qv::FindDistortion(const PointTransformation& places, const CQvPoint2& place)
{
    constexpr double side = 1000; // metres
    const Result<CQvPoint2> corner = places(place), north = places({place.x + side, place.y}),
                            east = places({place.x, place.y + side});
    if (corner.IsError() || north.IsError() || east.IsError())
        return {};
    const CQvPoint2 a{(north.value.x - corner.value.x) / side, (north.value.y - corner.value.y) / side};
    const CQvPoint2 b{(east.value.x - corner.value.x) / side, (east.value.y - corner.value.y) / side};
    const double alongNorth = std::hypot(a.x, a.y), alongEast = std::hypot(b.x, b.y);
    return {std::abs(alongNorth - 1) > std::abs(alongEast - 1) ? alongNorth : alongEast, a.x * b.y - a.y * b.x < 0};
}

qv::AuxiliaryOffsets qv::FindAuxiliaryOffsets(const CGDatabase& database, const JobTransformation& transformation,
                                              const CQvUcs& target)
{
    // Exchange files round both places to centimetres.
    constexpr double rounding = 0.02;
    AuxiliaryOffsets offsets;
    database.WithRemoved().ForEachObject(OBJSEL::Points, [&](const MapObject& point) {
        const auto x = ParseReal(point.ValueOf(SystemField::OtherX)), y = ParseReal(point.ValueOf(SystemField::OtherY));
        if (!x || !y || point.position.IsNull() ||
            !EqualNoCase(point.ValueOf(SystemField::OtherSystem), target.GetName()))
            return;
        ++offsets.of;
        const auto tie = transformation.ties.find({point.position.x, point.position.y});
        const Result<CQvPoint2> computed = tie != transformation.ties.end() ? Result<CQvPoint2>(tie->second.target)
                                                                            : transformation.places(point.position);
        // Without a shift two systems of heights differ rightly.
        const auto height = ParseReal(point.ValueOf(SystemField::Height)),
                   known = ParseReal(point.ValueOf(SystemField::OtherHeight));
        const bool isShifted = transformation.heightShift != 0 && height && known;
        const double above = isShifted ? *height + transformation.heightShift - *known : 0;
        const double offset = computed.IsError() ? 0 : std::hypot(computed.value.x - *x, computed.value.y - *y, above);
        offsets.count += offset > rounding;
        if (offset > offsets.farthest) {
            offsets.farthest = offset;
            offsets.point = point.handle;
        }
    });
    return offsets;
}

qv::Result<std::size_t> qv::SetAuxiliaryCoordinates(CGDatabase& database, std::span<const OBJHANDLE> points,
                                                    const JobTransformation& transformation, std::string_view system,
                                                    bool replaces, const ProgressFunction& progress)
{
    CGDatabase::Transaction transaction(database);
    std::vector<OBJHANDLE> refused;
    std::size_t given = 0, withoutFields = 0;
    for (std::size_t i = 0; i < points.size(); ++i) {
        if (progress && !progress(100.0 * static_cast<double>(i) / static_cast<double>(points.size())))
            return CQvError::Cancelled();
        const MapObject* point = database.GetLiveObject(points[i]);
        if (!point || point->position.IsNull() ||
            (!replaces && !point->ValueOf(SystemField::OtherX).empty() && !point->ValueOf(SystemField::OtherY).empty()))
            continue;
        CQvPoint2 place = point->position;
        const auto tie = transformation.ties.find({place.x, place.y});
        if (tie != transformation.ties.end() && tie->second.point == point->handle) {
            place = tie->second.target;
        } else if (transformation.places) {
            const Result<CQvPoint2> moved = transformation.places(place);
            place = moved.IsError() ? CQvPoint2() : moved.value;
        }
        if (!std::isfinite(place.x) || !std::isfinite(place.y) || place.IsNull()) {
            refused.push_back(point->handle);
            continue;
        }
        MapObject edited = *point;
        if (SetAttrValue(database, edited, SystemField::OtherSystem, system) == SetResult::Refused) {
            ++withoutFields;
            continue;
        }
        SetAttrNumber(database, edited, SystemField::OtherX, place.x);
        SetAttrNumber(database, edited, SystemField::OtherY, place.y);
        if (const auto height = ParseReal(edited.ValueOf(SystemField::Height)))
            SetAttrNumber(database, edited, SystemField::OtherHeight, *height + transformation.heightShift);
        if (CountsJobs(database))
            StampJobNumber(database, edited);
        if (CQvError error = database.CommitObjectChange(std::move(edited)); error.IsError())
            return error;
        ++given;
    }
    if (!refused.empty())
        return CannotMove(database, refused).SetErrFileAndLine();
    transaction.Commit();
    if (withoutFields > 0)
        return {given,
                CQvError::Warning(Format("Pominięto obiekty, których kody nie mają współrzędnych dodatkowych: %i."_pl,
                                         withoutFields))};
    return given;
}
