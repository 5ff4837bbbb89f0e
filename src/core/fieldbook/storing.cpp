#include "core/fieldbook/storing.h"

#include "core/attributes/attributes.h"
#include "core/attributes/defaultvalues.h"
#include "core/attributes/precincts.h"
#include "core/checks/attributerules.h"
#include "core/coretext.h"
#include "core/database/positioncheck.h"
#include "core/editing/objectedit.h"
#include "core/fieldbook/contradictions.h"
#include "core/fieldbook/places.h"
#include "core/register/coderegister.h"
#include "core/selection/numberedpoints.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <set>
#include <span>
#include <unordered_map>

namespace {

bool IsToStore(const REGISTERDATA_STC& record)
{
    return record.kind == RegisterKind::Measured && !record.stored && qv::HasCoordinates(record);
}

CQvPoint2 MeasuredPlace(const REGISTERDATA_STC& record)
{
    return {*qv::NumberIn(record.x), *qv::NumberIn(record.y)};
}

bool IsElsewhere(const MapObject& point, const REGISTERDATA_STC& record)
{
    constexpr double same = 0.0005; // files round
    return GMVectLen(point.position, MeasuredPlace(record)) > same;
}

// Whether the code has the field, and it holds numbers.
bool HasNumberField(const CGDatabase& database, const CODESTC& code, std::string_view name)
{
    const FIELDDEFSTC* field = database.GetRegister().GetCodeFieldDef(name, &code);
    return field && field->type == FieldType::Real;
}

CQvError NumberTaken(double distance)
{
    return CQvError(qv::Format("Punkt o tym kodzie i numerze zapisano już w miejscu odległym o %.2lf m."_pl, distance))
        .SetErrFileAndLine();
}

// H and the upper height are one height, that of the cover. What lies under it has its own.
constexpr std::string_view coverHeights[] = {SystemField::Height, SystemField::UpperHeight};
constexpr std::string_view bottomHeights[] = {SystemField::LowerHeight};
constexpr std::span<const std::string_view> separateHeights[] = {coverHeights, bottomHeights};

std::optional<double> FirstNumber(const MapObject& object, std::span<const std::string_view> fields)
{
    for (const std::string_view field : fields)
        if (const auto number = qv::NumberIn(object.ValueOf(field)))
            return number;
    return {};
}

class PointMaker
{
public:
    PointMaker(const CGDatabase& database, std::string_view jobNumber) : database_(database), jobNumber_(jobNumber) {}

    // `isWhole` turns false when the code has no field for a value of the record.
    MapObject Make(const REGISTERDATA_STC& record, bool& isWhole) const
    {
        const CODESTC& code = *database_.GetRegister().GetCodeByName(record.code);
        MapObject object(code, MeasuredPlace(record));
        isWhole = SetHeight(object, record);
        isWhole &= Set(object, NumberFieldOf(code), record.number);
        return qv::WithJobData(database_, std::move(object), jobNumber_);
    }

    // Whether the point differs from what it has on the map.
    bool Renew(MapObject& object, const REGISTERDATA_STC& record) const
    {
        const bool isMoved = !record.onlyHeight && IsElsewhere(object, record);
        if (isMoved)
            object.position = MeasuredPlace(record);
        const auto before = HeightsOf(object);
        SetHeight(object, record);
        return isMoved || HeightsOf(object) != before;
    }

    // The point of the map that has the code and number of a measured one, in its place.
    const MapObject* FindSighted(const MapObject& measured) const
    {
        const std::string_view field = NumberFieldOf(*measured.code);
        const MapObject* nearest = nullptr;
        double least = qv::SecondSighting;
        for (const OBJHANDLE handle :
             qv::FindPointsByNumber(database_, *measured.code, measured.ValueOf(field), KindOf(field))) {
            const MapObject& point = *database_.GetLiveObject(handle);
            if (const double distance = GMVectLen(point.position, measured.position); distance <= least) {
                nearest = &point;
                least = distance;
            }
        }
        return nearest;
    }

    // See qv::FindMisplaced; what a second sighting tells of the point is no other place.
    const MapObject* FindMisplaced(const MapObject& measured, const REGISTERDATA_STC& record) const
    {
        const MapObject* point = FindSighted(measured);
        const bool isFurther = point && !FindCorrection(*point, record) && IsFurtherSighting(*point, measured);
        return isFurther ? nullptr : qv::FindMisplaced(database_, measured);
    }

    struct HeightPair
    {
        double there, sighted;
    };
    // A height that the point has and the measured one contradicts. Bottoms come as "H" again when a file is read
    // again.
    static std::optional<HeightPair> FindOtherHeight(const MapObject& point, const MapObject& measured)
    {
        for (const auto fields : separateHeights) {
            const auto there = FirstNumber(point, fields), sighted = FirstNumber(measured, fields);
            if (there && sighted && !HasHeight(point, *sighted))
                return HeightPair{*there, *sighted};
        }
        return {};
    }

    CQvError OtherHeight(const MapObject& point, const MapObject& measured, const HeightPair& heights) const
    {
        const bool mayBeBottom =
            HasNumberField(database_, *point.code, SystemField::LowerHeight) && !FirstNumber(measured, bottomHeights);
        const char* wayOut =
            !mayBeBottom ? "Popraw numer albo usuń ten wiersz."_pl
            : heights.sighted < heights.there
                ? "Dno zapisz do 'Rzędnej dolnej', poprawioną pokrywę do 'Rzędnej górnej' (przycisk 'Zmień')."_pl
                : "Poprawioną pokrywę zapisz do 'Rzędnej górnej' (przycisk 'Zmień'). Jeżeli na mapie jest wysokość "
                  "dna, przenieś ją tam do 'Rzędnej dolnej'."_pl;
        return CQvError(qv::Format("Ten punkt ma już wysokość %.2lf m, a zmierzono %.2lf m. %s"_pl, heights.there,
                                   heights.sighted, wayOut))
            .SetErrFileAndLine();
    }

    // False when the point has all heights that the measured one gives.
    bool AddHeights(MapObject& point, const MapObject& measured) const
    {
        bool isAdded = false;
        for (const auto fields : separateHeights)
            if (!FirstNumber(point, fields))
                for (const std::string_view field : fields)
                    if (const std::string_view height = measured.ValueOf(field); !height.empty())
                        isAdded |= Set(point, field, height);
        return isAdded;
    }

    // Not a point of its own, but something new about this one.
    bool IsFurtherSighting(MapObject point, const MapObject& measured) const
    {
        return FindOtherHeight(point, measured) || AddHeights(point, measured);
    }

    std::optional<HeightPair> FindCorrection(const MapObject& point, const REGISTERDATA_STC& record) const
    {
        constexpr double same = 0.005; // heights are typed to the centimetre
        const auto there = FirstNumber(point, CorrectedHeights(point, record)), sighted = qv::NumberIn(record.h);
        return there && sighted && std::abs(*there - *sighted) > same ? std::optional(HeightPair{*there, *sighted})
                                                                      : std::nullopt;
    }

    // Whatever the point has of this height follows, so that H and the cover never contradict each other. A bottom that
    // came without a name has one from now on: the list would give its height to the cover when it is stored again.
    void Correct(MapObject& point, const MapObject& measured, REGISTERDATA_STC& record) const
    {
        const std::span<const std::string_view> fields = CorrectedHeights(point, record);
        for (const std::string_view field : fields)
            if (!point.ValueOf(field).empty() || !measured.ValueOf(field).empty())
                Set(point, field, record.h);
        if (fields.data() == bottomHeights)
            record.heightSource = RegisterHeight::Lower;
    }

private:
    // Where something may lie under a cover, a height without a name is the one that it comes near, if any: a bottom
    // that is sighted later comes without one, too.
    std::span<const std::string_view> CorrectedHeights(const MapObject& point, const REGISTERDATA_STC& record) const
    {
        if (record.heightSource == RegisterHeight::Upper ||
            !HasNumberField(database_, *point.code, SystemField::LowerHeight))
            return coverHeights;
        if (record.heightSource == RegisterHeight::Lower)
            return bottomHeights;
        const auto sighted = qv::NumberIn(record.h);
        for (const auto fields : separateHeights)
            if (const auto there = FirstNumber(point, fields); sighted && there && IsNear(*there, *sighted))
                return fields;
        return {};
    }

    static bool IsNear(double a, double b) { return std::abs(a - b) <= qv::DoubtfulHeight; }

    static bool HasHeight(const MapObject& point, double height)
    {
        return std::ranges::any_of(separateHeights, [&](std::span<const std::string_view> fields) {
            const auto there = FirstNumber(point, fields);
            return there && IsNear(*there, height);
        });
    }

    static std::array<std::string, 3> HeightsOf(const MapObject& object)
    {
        std::array<std::string, 3> heights;
        std::ranges::transform(SystemField::Heights, heights.begin(),
                               [&](std::string_view field) { return std::string(object.ValueOf(field)); });
        return heights;
    }

    std::string_view NumberFieldOf(const CODESTC& code) const
    {
        return database_.GetRegister().GetCodeFieldDef(SystemField::PreviousNumber, &code) ? SystemField::PreviousNumber
                                                                                           : SystemField::Number;
    }

    static qv::NumberField KindOf(std::string_view field)
    {
        return field == SystemField::Number ? qv::NumberField::Own : qv::NumberField::Previous;
    }

    bool Set(MapObject& object, std::string_view field, std::string_view value) const
    {
        return SetAttrValue(database_, object, field, value) != SetResult::Refused || value.empty();
    }

    bool SetHeight(MapObject& object, const REGISTERDATA_STC& record) const
    {
        if (!qv::NumberIn(record.h))
            return true;
        // Recorders say H, or nothing, of every point.
        const bool isPlain = record.heightSource == RegisterHeight::None || record.heightSource == RegisterHeight::H;
        const bool isBoth =
            record.heightSource == RegisterHeight::HAndUpper || (isPlain && qv::NeedsElevation(*object.code));
        const bool isUpper = (isBoth || record.heightSource == RegisterHeight::Upper) &&
                             HasNumberField(database_, *object.code, SystemField::UpperHeight);
        const bool isLower = record.heightSource == RegisterHeight::Lower &&
                             HasNumberField(database_, *object.code, SystemField::LowerHeight);
        bool isSet = isUpper && Set(object, SystemField::UpperHeight, record.h);
        isSet |= isLower && Set(object, SystemField::LowerHeight, record.h);
        if (isBoth || (!isUpper && !isLower))
            isSet |= Set(object, SystemField::Height, record.h);
        return isSet;
    }

    const CGDatabase& database_;
    std::string_view jobNumber_;
};

const MapObject* PointOf(const CGDatabase& database, const REGISTERDATA_STC& record)
{
    const MapObject* point = record.object.empty() ? nullptr : database.FindByIdentifier(record.object);
    return point && point->active ? point : nullptr;
}

// What the map has from this list, by code and number. Each village has its own 115.
class ListedPoints
{
public:
    struct Point
    {
        CQvPoint2 place; // as it is measured now
        OBJHANDLE object;
    };

    ListedPoints(const CGDatabase& database, const qv::Observations& records) : database_(database)
    {
        for (const REGISTERDATA_STC& record : records)
            if (const MapObject* point = PointOf(database, record);
                point && !record.onlyHeight && qv::HasCoordinates(record))
                Add(record, point->handle);
    }

    void Add(const REGISTERDATA_STC& record, OBJHANDLE object)
    {
        if (!record.number.empty())
            points_.emplace(qv::PointKey(record.code, record.number), Point{MeasuredPlace(record), object});
    }

    // The one in this place, else one that has taken the number.
    const Point* Find(const REGISTERDATA_STC& record, const MapObject& measured) const
    {
        const Point* taken = nullptr;
        const auto [first, last] = points_.equal_range(qv::PointKey(record.code, record.number));
        for (auto known = first; known != last; ++known) {
            const Point& point = known->second;
            if (GMVectLen(point.place, measured.position) <= qv::SecondSighting)
                return &point;
            if (const MapObject* object = database_.GetLiveObject(point.object);
                !taken && object && qv::MayShareNumbers(database_, *object, measured))
                taken = &point;
        }
        return taken;
    }

private:
    const CGDatabase& database_;
    std::unordered_multimap<std::string, Point> points_;
};

// One storing of a list.
class FieldBookPoints
{
public:
    FieldBookPoints(CGDatabase& database, qv::Observations& records, const qv::FieldBookStoring& storing)
        : database_(database), records_(records), storing_(storing), maker_(database, storing.jobNumber),
          listed_(database, records)
    {
    }

    qv::StoredFieldBook Run()
    {
        CGDatabase::Transaction transaction(database_);
        const std::vector<std::size_t> order = FindOrder();
        for (const std::size_t i : order)
            FindMove(i);
        corrected_.Move(database_);
        for (const std::size_t i : order)
            Store(i);
        transaction.Commit();
        std::ranges::sort(result_.stored);
        std::ranges::sort(result_.completed);
        return std::move(result_);
    }

private:
    // Where a record moves a point of the map; several may mean the same one, and the first of them tells its place.
    struct Move
    {
        OBJHANDLE point;
        bool isFirst = false;
    };

    std::vector<std::size_t> FindOrder() const
    {
        std::vector<std::size_t> order;
        for (std::size_t i = 0; i < records_.size(); ++i) {
            const bool isCoverNext = IsBottomBeforeCover(i);
            if (isCoverNext)
                order.push_back(i + 1);
            if (IsToStore(records_[i]))
                order.push_back(i);
            i += isCoverNext; // it had its turn
        }
        return order;
    }

    void FindMove(std::size_t i)
    {
        const REGISTERDATA_STC& record = records_[i];
        const MapObject* point = PointOf(database_, record);
        if (!point && storing_.movePoints) {
            bool isWhole = true;
            const MapObject measured = maker_.Make(record, isWhole);
            point = listed_.Find(record, measured) ? nullptr : maker_.FindMisplaced(measured, record);
            if (point && !database_.IsOfThisJob(*point))
                point = nullptr;
        } else if (record.onlyHeight) {
            point = nullptr;
        }
        if (point && IsElsewhere(*point, record))
            moves_[i] = {point->handle, corrected_.Add(*point, MeasuredPlace(record))};
    }

    // Some open a manhole and sight its bottom first. The point has the height of its cover.
    bool IsBottomBeforeCover(std::size_t i) const
    {
        if (i + 1 == records_.size() || !IsToStore(records_[i]) || !IsToStore(records_[i + 1]))
            return false;
        const REGISTERDATA_STC &bottom = records_[i], &cover = records_[i + 1];
        const auto below = qv::NumberIn(bottom.h), above = qv::NumberIn(cover.h);
        return !bottom.number.empty() && qv::IsSamePoint(bottom, cover) && below && above &&
               *above > *below + qv::DoubtfulHeight &&
               GMVectLen(MeasuredPlace(bottom), MeasuredPlace(cover)) <= qv::SecondSighting &&
               HasNumberField(database_, *database_.GetRegister().GetCodeByName(bottom.code), SystemField::LowerHeight);
    }

    void Store(std::size_t i)
    {
        const REGISTERDATA_STC& record = records_[i];
        const auto move = moves_.find(i);
        if (move != moves_.end()) {
            if (CQvError error = corrected_.GetRefusal(move->second.point); error.IsError())
                return Refuse(i, std::move(error));
            moved_.insert(move->second.point);
        }
        if (const MapObject* object = PointOf(database_, record))
            return Follow(i, *object);
        bool isWhole = true;
        const MapObject measured = maker_.Make(record, isWhole);
        if (move != moves_.end() && move->second.isFirst)
            return Moved(i, *database_.GetLiveObject(move->second.point), measured);
        const MapObject* point = maker_.FindSighted(measured);
        // The bottom of a manhole that has just moved is one of the map's, too.
        const bool isMoved = point && moved_.contains(point->handle);
        if (const ListedPoints::Point* listed = isMoved ? nullptr : listed_.Find(record, measured))
            return SeeAgain(i, *listed, measured);
        const bool isCorrection = point && maker_.FindCorrection(*point, record);
        if (isCorrection && storing_.replaceHeights)
            return Correct(i, *point, measured);
        if (point && maker_.IsFurtherSighting(*point, measured))
            return Complete(i, *point, measured);
        if (isMoved)
            return;
        if (isCorrection || (storing_.skipSimilar && qv::FindTwin(database_, measured) != qv::PointTwin::None)) {
            result_.skipped.push_back(i);
            return;
        }
        CQvError error = CheckObjectCoordinates(database_, measured);
        const OBJHANDLE added = error.IsError() ? OBJHANDLE() : database_.AddObject(measured);
        if (!error.IsError() && !added)
            error = CQvError("Nie można zapisać punktu w bazie."_pl).SetErrFileAndLine();
        if (error.IsError())
            return Refuse(i, std::move(error));
        listed_.Add(record, added);
        Stored(i, *database_.GetLiveObject(added));
        if (!isWhole)
            result_.shortened.push_back(i);
    }

    void Refuse(std::size_t i, CQvError error) { result_.refused.push_back({i, std::move(error)}); }

    void Stored(std::size_t i, const MapObject& point)
    {
        records_[i].object = point.ValueOf(SystemField::Identifier);
        records_[i].stored = true;
        (records_[i].onlyHeight ? result_.completed : result_.stored).push_back(i);
    }

    // What the point was measured from has been corrected since.
    void Follow(std::size_t i, const MapObject& object)
    {
        MapObject renewed = object;
        CQvError error =
            maker_.Renew(renewed, records_[i]) ? qv::StoreChanged(database_, std::move(renewed)) : CQvError();
        if (error.IsError())
            Refuse(i, std::move(error));
        else
            Stored(i, *PointOf(database_, records_[i]));
    }

    // The point was stored from an earlier list. Of its heights only those follow that the surveyor wants to replace.
    void Moved(std::size_t i, MapObject point, const MapObject& measured)
    {
        const bool isCorrection = maker_.FindCorrection(point, records_[i]).has_value();
        if (isCorrection && storing_.replaceHeights) {
            maker_.Correct(point, measured, records_[i]);
            if (CQvError error = qv::StoreChanged(database_, point); error.IsError())
                return Refuse(i, std::move(error));
        }
        listed_.Add(records_[i], point.handle);
        if (isCorrection && !storing_.replaceHeights)
            result_.stored.push_back(i); // not bound to the point, whose height would follow later
        else if (maker_.IsFurtherSighting(point, measured))
            Complete(i, *database_.GetLiveObject(point.handle), measured);
        else
            Stored(i, *database_.GetLiveObject(point.handle));
    }

    void SeeAgain(std::size_t i, const ListedPoints::Point& known, const MapObject& measured)
    {
        if (const double distance = GMVectLen(known.place, measured.position); distance > qv::SecondSighting)
            Refuse(i, NumberTaken(distance));
        else if (const MapObject* point = database_.GetLiveObject(known.object))
            Complete(i, *point, measured);
    }

    void Complete(std::size_t i, const MapObject& point, const MapObject& measured)
    {
        if (const auto heights = PointMaker::FindOtherHeight(point, measured))
            return Refuse(i, maker_.OtherHeight(point, measured, *heights));
        MapObject completed = point;
        if (maker_.AddHeights(completed, measured))
            StoreHeights(i, std::move(completed));
    }

    void Correct(std::size_t i, MapObject point, const MapObject& measured)
    {
        maker_.Correct(point, measured, records_[i]);
        StoreHeights(i, std::move(point));
    }

    void StoreHeights(std::size_t i, MapObject point)
    {
        const OBJHANDLE handle = point.handle;
        if (CQvError error = qv::StoreChanged(database_, std::move(point)); error.IsError())
            return Refuse(i, std::move(error));
        records_[i].onlyHeight = true;
        Stored(i, *database_.GetLiveObject(handle));
    }

    CGDatabase& database_;
    qv::Observations& records_;
    const qv::FieldBookStoring& storing_;
    PointMaker maker_;
    ListedPoints listed_;
    qv::CorrectedPoints corrected_;
    std::map<std::size_t, Move> moves_; // by the place in the list
    std::set<OBJHANDLE> moved_;         // whose turn has come
    qv::StoredFieldBook result_;
};

} // namespace

qv::CodeCheck qv::CheckMeasuredCodes(const CGDatabase& database, const Observations& records)
{
    constexpr int textNoCode = 1122;
    constexpr int textUnknownCode = 1123;
    CodeCheck check;
    const auto collect = [&](auto isFaulty) {
        for (std::size_t i = 0; i < records.size(); ++i)
            if (IsToStore(records[i]) && isFaulty(records[i].code))
                check.faulty.push_back(i);
        return !check.faulty.empty();
    };
    const auto isUnknown = [&](const std::string& name) {
        const CODESTC* code = database.GetRegister().GetCodeByName(name, CodeRight::Insert);
        return !code || CodeTypeToKind(code->type) != ObjectKind::Point;
    };
    if (collect([](const std::string& name) { return name.empty(); }))
        check.error = CQvError(CoreText(textNoCode)).SetErrFileAndLine();
    else if (collect(isUnknown))
        check.error =
            CQvError(CoreText(textUnknownCode), "'" + records[check.faulty[0]].code + "'").SetErrFileAndLine();
    return check;
}

void qv::RenewStored(const CGDatabase& database, Observations& records)
{
    const PointMaker maker(database, {});
    for (REGISTERDATA_STC& record : records) {
        if (record.object.empty())
            continue;
        const MapObject* point = PointOf(database, record);
        if (!point) {
            record.object.clear();
            record.onlyHeight = false;
        }
        MapObject renewed = point ? *point : MapObject();
        record.stored = point && HasCoordinates(record) && !maker.Renew(renewed, record);
    }
}

qv::PointsOfMap qv::FindPointsOfMap(const CGDatabase& database, const Observations& records, bool areMoved)
{
    const ListedPoints listed(database, records);
    const PointMaker maker(database, {});
    PointsOfMap found;
    for (const REGISTERDATA_STC& record : records) {
        if (!IsToStore(record) || !record.object.empty())
            continue;
        bool isWhole = true;
        const MapObject measured = maker.Make(record, isWhole);
        if (listed.Find(record, measured))
            continue;
        const MapObject* point = maker.FindSighted(measured);
        const MapObject* misplaced = maker.FindMisplaced(measured, record);
        const std::string& name = record.number.empty() ? record.code : record.number;
        const bool isOfCentre = misplaced && !database.IsOfThisJob(*misplaced);
        if (isOfCentre)
            misplaced = nullptr;
        if (misplaced && areMoved)
            point = misplaced;
        else if (misplaced &&
                 std::ranges::find(found.misplaced, misplaced->handle, &MisplacedPoint::point) == found.misplaced.end())
            found.misplaced.push_back({name, misplaced->handle, GMVectLen(misplaced->position, measured.position)});
        if (const auto heights = point ? maker.FindCorrection(*point, record) : std::nullopt)
            found.corrected.push_back({record.number, heights->there, heights->sighted});
        else if (!(misplaced && areMoved) && !(point && maker.IsFurtherSighting(*point, measured)))
            found.similar.Add(isOfCentre ? PointTwin::OfCentre : FindTwin(database, measured), name);
    }
    return found;
}

qv::StoredFieldBook qv::StoreMeasuredPoints(CGDatabase& database, Observations& records,
                                            const FieldBookStoring& storing)
{
    RenewStored(database, records);
    return FieldBookPoints(database, records, storing).Run();
}
