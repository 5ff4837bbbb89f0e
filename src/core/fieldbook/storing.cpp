#include "core/fieldbook/storing.h"

#include "core/attributes/attributes.h"
#include "core/attributes/defaultvalues.h"
#include "core/attributes/precincts.h"
#include "core/checks/duplicates.h"
#include "core/coretext.h"
#include "core/database/positioncheck.h"
#include "core/editing/objectedit.h"
#include "core/fieldbook/contradictions.h"
#include "core/fieldbook/places.h"
#include "core/fieldbook/pointheights.h"
#include "core/register/coderegister.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>
#include <deque>
#include <optional>
#include <unordered_map>

namespace {

CQvPoint2 MeasuredPlace(const REGISTERDATA_STC& record)
{
    return {*qv::NumberIn(record.x), *qv::NumberIn(record.y)};
}

bool IsToStore(const REGISTERDATA_STC& record)
{
    return record.kind == RegisterKind::Measured && qv::HasCoordinates(record) &&
           record.leftOut != MeasuredPlace(record);
}

// A point as the list wants to have it on the map.
struct ListedPoint
{
    struct Row
    {
        std::size_t index;
        bool onlyHeight = false;
    };

    MapObject object;       // without a handle as long as the map lacks it
    std::vector<Row> rows;  // those that tell something new about it
    bool isWhole = true;    // its code has fields for number and height
    bool isLeftOut = false; // the map has another point there, and is to get no second one
};

// What becomes of a list. All of it is decided before the first point is stored: what this very storing puts on the map
// speaks against none of its points.
struct StoringPlan
{
    std::deque<ListedPoint> points;
    std::vector<qv::StoredFieldBook::Refusal> refused;
    bool hasSimilar = false; // the map has another point where one is to be added
};

class StoringDecisions
{
public:
    StoringDecisions(const CGDatabase& database, const qv::Observations& records, const qv::FieldBookStoring& storing)
        : database_(database), records_(records), storing_(storing)
    {
    }

    StoringPlan Run()
    {
        for (const std::size_t row : RowsInTurn())
            Decide(row);
        return std::move(plan_);
    }

private:
    // What becomes of one row: a new point, something new about one that is known already, or a refusal.
    void Decide(std::size_t row)
    {
        const REGISTERDATA_STC& record = records_[row];
        if (record.object)
            return Renew(row);
        ListedPoint measured = Make(row);
        if (CQvError error = CheckObjectCoordinates(database_, measured.object); error.IsError())
            return Refuse(row, std::move(error));
        if (ListedPoint* known = FindNamesake(record, measured.object))
            return SeeAgain(*known, row, measured.object);
        const bool isSimilar = CheckPointExists(database_, measured.object.position).IsError();
        plan_.hasSimilar |= isSimilar;
        measured.isLeftOut = isSimilar && storing_.skipSimilar;
        Keep(std::move(measured), record);
    }

    // The map has the point from this list. Its place and height may have been computed anew since.
    void Renew(std::size_t row)
    {
        constexpr double same = 0.0005; // files round
        const REGISTERDATA_STC& record = records_[row];
        ListedPoint& point = PointOfMap(record);
        const MapObject before = point.object;
        qv::SetMeasuredHeight(database_, point.object, record);
        if (!record.onlyHeight && GMVectLen(before.position, MeasuredPlace(record)) > same)
            point.object.position = MeasuredPlace(record);
        if (CQvError error = CheckObjectCoordinates(database_, point.object); error.IsError()) {
            point.object = before;
            Refuse(row, std::move(error));
        } else if (point.object.position != before.position || HasOtherHeights(before, point.object)) {
            point.rows.push_back({row, record.onlyHeight});
        }
    }

    static bool HasOtherHeights(const MapObject& a, const MapObject& b)
    {
        return std::ranges::any_of(SystemField::Heights,
                                   [&](std::string_view field) { return a.ValueOf(field) != b.ValueOf(field); });
    }

    // The list has this code and number already.
    void SeeAgain(ListedPoint& known, std::size_t row, const MapObject& sighted)
    {
        const double distance = GMVectLen(known.object.position, sighted.position);
        if (known.isLeftOut) // with all its sightings: else the bottom of a manhole would become a second one
            return known.rows.push_back({row, true});
        if (distance > qv::SecondSighting)
            return Refuse(row, NumberTaken(distance));
        if (CQvError error = qv::CompareHeights(database_, known.object, sighted); error.IsError())
            return Refuse(row, std::move(error));
        if (qv::AddMissingHeights(database_, known.object, sighted))
            known.rows.push_back({row, true});
    }

    void Refuse(std::size_t row, CQvError error) { plan_.refused.push_back({row, std::move(error)}); }

    static CQvError NumberTaken(double distance)
    {
        return CQvError(
                   qv::Format("Punkt o tym kodzie i numerze zapisano już w miejscu odległym o %.2lf m."_pl, distance))
            .SetErrFileAndLine();
    }

    ListedPoint Make(std::size_t row) const
    {
        const REGISTERDATA_STC& record = records_[row];
        const CODESTC& code = *database_.GetRegister().GetCodeByName(record.code);
        const bool hasOther = database_.GetRegister().GetCodeFieldDef(SystemField::PreviousNumber, &code);
        const std::string_view numberField = hasOther ? SystemField::PreviousNumber : SystemField::Number;
        MapObject object(code, MeasuredPlace(record));
        bool isWhole = qv::SetMeasuredHeight(database_, object, record);
        isWhole &=
            SetAttrValue(database_, object, numberField, record.number) != SetResult::Refused || record.number.empty();
        return {.object = qv::WithJobData(database_, std::move(object), storing_.jobNumber),
                .rows = {{row}},
                .isWhole = isWhole};
    }

    // Points that the map has from this list come first: they have their numbers already. The cover of a manhole comes
    // before its bottom, in whatever order they were sighted: the point has the height of its cover.
    std::vector<std::size_t> RowsInTurn() const
    {
        std::vector<std::size_t> rows;
        for (std::size_t i = 0; i < records_.size(); ++i) {
            if (!IsToStore(records_[i]))
                continue;
            const bool isCover = !rows.empty() && IsBottomOf(records_[rows.back()], records_[i]);
            rows.insert(rows.end() - (isCover ? 1 : 0), i);
        }
        std::ranges::stable_partition(rows, [this](std::size_t i) { return bool(records_[i].object); });
        return rows;
    }

    bool IsBottomOf(const REGISTERDATA_STC& bottom, const REGISTERDATA_STC& cover) const
    {
        const auto below = qv::NumberIn(bottom.h), above = qv::NumberIn(cover.h);
        return !bottom.number.empty() && qv::IsSamePoint(bottom, cover) && below && above &&
               *above > *below + qv::DoubtfulHeight &&
               GMVectLen(MeasuredPlace(bottom), MeasuredPlace(cover)) <= qv::SecondSighting &&
               qv::MayHaveBottom(database_, *database_.GetRegister().GetCodeByName(bottom.code));
    }

    // --- Points of the list by their numbers

    ListedPoint& Keep(ListedPoint point, const REGISTERDATA_STC& record)
    {
        ListedPoint& kept = plan_.points.emplace_back(std::move(point));
        if (!record.number.empty())
            byNumber_.emplace(qv::PointKey(record.code, record.number), &kept);
        return kept;
    }

    ListedPoint& PointOfMap(const REGISTERDATA_STC& record)
    {
        ListedPoint*& known = ofMap_[record.object];
        if (!known)
            known = &Keep({.object = *database_.GetLiveObject(record.object)}, record);
        return *known;
    }

    // The one in this place, else one that has taken the number. Each village has its own 115.
    ListedPoint* FindNamesake(const REGISTERDATA_STC& record, const MapObject& measured) const
    {
        ListedPoint* taken = nullptr;
        const auto [first, last] = byNumber_.equal_range(qv::PointKey(record.code, record.number));
        for (auto known = first; known != last; ++known) {
            ListedPoint& point = *known->second;
            if (GMVectLen(point.object.position, measured.position) <= qv::SecondSighting)
                return &point;
            if (!taken && !point.isLeftOut && qv::MayShareNumbers(database_, point.object, measured))
                taken = &point;
        }
        return taken;
    }

    const CGDatabase& database_;
    const qv::Observations& records_;
    const qv::FieldBookStoring& storing_;
    std::unordered_multimap<std::string, ListedPoint*> byNumber_;
    std::unordered_map<OBJHANDLE, ListedPoint*> ofMap_;
    StoringPlan plan_;
};

// One change of the map, whatever the rows tell of the point.
CQvError StoreObject(CGDatabase& database, MapObject& object)
{
    if (object.handle)
        return qv::StoreChanged(database, object);
    object.handle = database.AddObject(object);
    return object.handle ? CQvError() : CQvError("Nie można zapisać punktu w bazie."_pl).SetErrFileAndLine();
}

void StorePoint(CGDatabase& database, ListedPoint& point, qv::Observations& records, qv::StoredFieldBook& result)
{
    const CQvError error = StoreObject(database, point.object);
    for (const auto& [row, onlyHeight] : point.rows) {
        if (error.IsError()) {
            result.refused.push_back({row, error});
            continue;
        }
        records[row].object = point.object.handle;
        records[row].onlyHeight = onlyHeight;
        (onlyHeight ? result.completed : result.stored).push_back(row);
        if (!point.isWhole && !onlyHeight)
            result.shortened.push_back(row);
    }
}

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

bool qv::HasSimilarPoints(const CGDatabase& database, const Observations& records)
{
    return StoringDecisions(database, records, {}).Run().hasSimilar;
}

qv::StoredFieldBook qv::StoreMeasuredPoints(CGDatabase& database, Observations& records,
                                            const FieldBookStoring& storing)
{
    StoringPlan plan = StoringDecisions(database, records, storing).Run();
    StoredFieldBook result{.refused = std::move(plan.refused)};
    CGDatabase::Transaction transaction(database);
    for (ListedPoint& point : plan.points)
        if (point.isLeftOut)
            for (const ListedPoint::Row& row : point.rows)
                records[row.index].leftOut = MeasuredPlace(records[row.index]);
        else if (!point.rows.empty())
            StorePoint(database, point, records, result);
    transaction.Commit();
    std::ranges::sort(result.stored);
    std::ranges::sort(result.completed);
    return result;
}
