#include "core/fieldbook/storing.h"

#include "core/attributes/attributes.h"
#include "core/attributes/defaultvalues.h"
#include "core/checks/duplicates.h"
#include "core/coretext.h"
#include "core/database/positioncheck.h"
#include "core/fieldbook/places.h"
#include "core/register/coderegister.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>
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
        const char* number = codes.GetCodeFieldDef("NRI", &code) ? "NRI" : "_number";
        isWhole = SetHeight(object, record);
        isWhole &= Set(object, number, record.number);
        return qv::WithJobData(database_, std::move(object), jobNumber_);
    }

private:
    bool Set(MapObject& object, std::string_view field, std::string_view value) const
    {
        return SetAttrValue(database_, object, field, value) != SetResult::Refused || value.empty();
    }

    bool SetHeight(MapObject& object, const REGISTERDATA_STC& record) const
    {
        if (!qv::NumberIn(record.h))
            return true;
        const bool isBoth = record.heightSource == RegisterHeight::HAndUpper;
        const bool isUpper =
            (isBoth || record.heightSource == RegisterHeight::Upper) && HasNumberField(database_, *object.code, "RZG");
        const bool isLower =
            record.heightSource == RegisterHeight::Lower && HasNumberField(database_, *object.code, "RZD");
        bool isSet = isUpper && Set(object, "RZG", record.h);
        isSet |= isLower && Set(object, "RZD", record.h);
        if (isBoth || (!isUpper && !isLower))
            isSet |= Set(object, "_H", record.h);
        return isSet;
    }

    const CGDatabase& database_;
    std::string_view jobNumber_;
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

std::vector<std::string> qv::FindSimilarPoints(const CGDatabase& database, const Observations& records)
{
    std::vector<std::string> found;
    for (const REGISTERDATA_STC& record : records)
        if (IsToStore(record) && CheckPointExists(database, MeasuredPlace(record)).IsError())
            found.push_back(record.number.empty() ? record.code : record.number);
    return found;
}

qv::StoredFieldBook qv::StoreMeasuredPoints(CGDatabase& database, Observations& records,
                                            const FieldBookStoring& storing)
{
    StoredFieldBook result;
    std::unordered_map<std::string, CQvPoint2> points; // stored ones that have a number
    for (const REGISTERDATA_STC& record : records)
        if (record.stored && !record.number.empty() && HasCoordinates(record))
            points.try_emplace(PointKey(record.code, record.number), MeasuredPlace(record));
    const PointMaker maker(database, storing.jobNumber);
    CGDatabase::Transaction transaction(database);
    for (std::size_t i = 0; i < records.size(); ++i) {
        REGISTERDATA_STC& record = records[i];
        if (!IsToStore(record) || (storing.skipSimilar && CheckPointExists(database, MeasuredPlace(record)).IsError()))
            continue;
        const std::string key = PointKey(record.code, record.number);
        if (const auto same = points.find(key); same != points.end()) {
            if (const double distance = GMVectLen(same->second, MeasuredPlace(record)); distance > SecondSighting)
                result.refused.push_back({i, NumberTaken(distance)});
            continue;
        }
        bool isWhole = true;
        MapObject object = maker.Make(record, isWhole);
        if (const CQvError error = CheckObjectCoordinates(database, object); error.IsError()) {
            result.refused.push_back({i, error});
            continue;
        }
        database.AddObject(std::move(object));
        record.stored = true;
        if (!record.number.empty())
            points.try_emplace(key, MeasuredPlace(record));
        result.stored.push_back(i);
        if (!isWhole)
            result.shortened.push_back(i);
    }
    transaction.Commit();
    return result;
}
