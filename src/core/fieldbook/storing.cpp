#include "core/fieldbook/storing.h"

#include "core/attributes/attributes.h"
#include "core/attributes/defaultvalues.h"
#include "core/coretext.h"
#include "core/database/positioncheck.h"
#include "core/fieldbook/places.h"
#include "core/register/coderegister.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>
#include <array>
#include <unordered_map>
#include <unordered_set>

namespace {

bool IsToStore(const REGISTERDATA_STC& record)
{
    return record.kind == RegisterKind::Measured && !record.stored && qv::HasCoordinates(record);
}

CQvPoint2 MeasuredPlace(const REGISTERDATA_STC& record)
{
    return {*qv::NumberIn(record.x), *qv::NumberIn(record.y)};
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

class PointMaker
{
public:
    PointMaker(const CGDatabase& database, std::string_view jobNumber) : database_(database), jobNumber_(jobNumber) {}

    // `isWhole` turns false when the code has no field for a value of the record.
    MapObject Make(const REGISTERDATA_STC& record, bool& isWhole) const
    {
        const CGCodeRegister& codes = database_.GetRegister();
        const CODESTC& code = *codes.GetCodeByName(record.code);
        MapObject object(code, MeasuredPlace(record));
        const std::string_view number = codes.GetCodeFieldDef(SystemField::PreviousNumber, &code)
                                            ? SystemField::PreviousNumber
                                            : SystemField::Number;
        isWhole = SetHeight(object, record);
        isWhole &= Set(object, number, record.number);
        return qv::WithJobData(database_, std::move(object), jobNumber_);
    }

    // Whether the point differs from what it has on the map.
    bool Renew(MapObject& object, const REGISTERDATA_STC& record) const
    {
        constexpr double same = 0.0005; // files round
        const bool isMoved = GMVectLen(object.position, MeasuredPlace(record)) > same;
        if (isMoved)
            object.position = MeasuredPlace(record);
        const auto before = HeightsOf(object);
        SetHeight(object, record);
        return isMoved || HeightsOf(object) != before;
    }

    // False when the point has all heights that this sighting of it gives.
    bool AddHeights(MapObject& object, const REGISTERDATA_STC& record) const
    {
        MapObject sighted(*object.code);
        SetHeight(sighted, record);
        bool isAdded = false;
        for (const std::string_view field : SystemField::Heights)
            if (object.ValueOf(field).empty() && !sighted.ValueOf(field).empty())
                isAdded |= Set(object, field, sighted.ValueOf(field));
        return isAdded;
    }

private:
    static std::array<std::string, 3> HeightsOf(const MapObject& object)
    {
        std::array<std::string, 3> heights;
        std::ranges::transform(SystemField::Heights, heights.begin(),
                               [&](std::string_view field) { return std::string(object.ValueOf(field)); });
        return heights;
    }

    bool Set(MapObject& object, std::string_view field, std::string_view value) const
    {
        return SetAttrValue(database_, object, field, value) != SetResult::Refused || value.empty();
    }

    bool SetHeight(MapObject& object, const REGISTERDATA_STC& record) const
    {
        if (!qv::NumberIn(record.h))
            return true;
        const bool isBoth = record.heightSource == RegisterHeight::HAndUpper;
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

// One storing of a list.
class FieldBookPoints
{
public:
    FieldBookPoints(CGDatabase& database, qv::Observations& records, const qv::FieldBookStoring& storing)
        : database_(database), records_(records), storing_(storing), maker_(database, storing.jobNumber)
    {
        for (const REGISTERDATA_STC& record : records)
            if ((record.stored || !record.object.empty()) && qv::HasCoordinates(record))
                Know(record, PointOf(database, record));
    }

    qv::StoredFieldBook Run()
    {
        CGDatabase::Transaction transaction(database_);
        for (std::size_t i = 0; i < records_.size(); ++i)
            if (IsToStore(records_[i]))
                Store(i);
        transaction.Commit();
        return std::move(result_);
    }

private:
    struct Known
    {
        CQvPoint2 place;
        OBJHANDLE object;
    };

    void Know(const REGISTERDATA_STC& record, const MapObject* object)
    {
        if (!record.number.empty())
            points_.try_emplace(qv::PointKey(record.code, record.number),
                                Known{MeasuredPlace(record), object ? object->handle : OBJHANDLE()});
    }

    void Store(std::size_t i)
    {
        const REGISTERDATA_STC& record = records_[i];
        if (const MapObject* object = PointOf(database_, record))
            return Follow(i, *object);
        if (const auto same = points_.find(qv::PointKey(record.code, record.number)); same != points_.end())
            return SeeAgain(i, same->second);
        bool isWhole = true;
        MapObject object = maker_.Make(record, isWhole);
        if (storing_.skipSimilar && qv::FindTwin(database_, object) != qv::PointTwin::None)
            return;
        if (const CQvError error = CheckObjectCoordinates(database_, object); error.IsError()) {
            result_.refused.push_back({i, error});
            return;
        }
        const MapObject* stored = database_.GetLiveObject(database_.AddObject(std::move(object)));
        if (stored)
            records_[i].object = stored->ValueOf(SystemField::Identifier);
        Know(record, stored);
        Stored(i);
        if (!isWhole)
            result_.shortened.push_back(i);
    }

    void Stored(std::size_t i)
    {
        records_[i].stored = true;
        result_.stored.push_back(i);
    }

    // What the point was measured from has been corrected since.
    void Follow(std::size_t i, const MapObject& object)
    {
        MapObject moved = object;
        maker_.Renew(moved, records_[i]);
        CQvError error = CheckObjectCoordinates(database_, moved);
        if (!error.IsError())
            error = database_.CommitObjectChange(std::move(moved));
        if (error.IsError())
            result_.refused.push_back({i, error});
        else
            Stored(i);
    }

    void SeeAgain(std::size_t i, const Known& known)
    {
        const REGISTERDATA_STC& record = records_[i];
        if (const double distance = GMVectLen(known.place, MeasuredPlace(record)); distance > qv::SecondSighting) {
            result_.refused.push_back({i, NumberTaken(distance)});
            return;
        }
        const MapObject* object = database_.GetLiveObject(known.object);
        if (!object)
            return;
        MapObject completed = *object;
        if (!maker_.AddHeights(completed, record))
            return;
        if (const CQvError error = database_.CommitObjectChange(std::move(completed)); error.IsError())
            result_.refused.push_back({i, error});
        else
            result_.completed.push_back(i);
    }

    CGDatabase& database_;
    qv::Observations& records_;
    const qv::FieldBookStoring& storing_;
    PointMaker maker_;
    std::unordered_map<std::string, Known> points_; // of this list, with a number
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
        if (!point)
            record.object.clear();
        MapObject renewed = point ? *point : MapObject();
        record.stored = point && HasCoordinates(record) && !maker.Renew(renewed, record);
    }
}

qv::TwinPoints qv::FindSimilarPoints(const CGDatabase& database, const Observations& records)
{
    std::unordered_set<std::string> own;
    for (const REGISTERDATA_STC& record : records)
        if (!record.number.empty() && (record.stored || !record.object.empty()))
            own.insert(PointKey(record.code, record.number));
    const PointMaker maker(database, {});
    TwinPoints twins;
    for (const REGISTERDATA_STC& record : records) {
        if (!IsToStore(record) || !record.object.empty() || own.contains(PointKey(record.code, record.number)))
            continue;
        bool isWhole = true;
        twins.Add(FindTwin(database, maker.Make(record, isWhole)), record.number.empty() ? record.code : record.number);
    }
    return twins;
}

qv::StoredFieldBook qv::StoreMeasuredPoints(CGDatabase& database, Observations& records,
                                            const FieldBookStoring& storing)
{
    RenewStored(database, records);
    return FieldBookPoints(database, records, storing).Run();
}
