#include "core/fieldbook/storing.h"

#include "core/attributes/attributes.h"
#include "core/attributes/defaultvalues.h"
#include "core/checks/duplicates.h"
#include "core/coretext.h"
#include "core/database/positioncheck.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>
#include <unordered_set>

namespace {

bool IsToStore(const REGISTERDATA_STC& record)
{
    return record.kind == RegisterKind::Measured && !record.stored && qv::HasCoordinates(record);
}

CQvPoint2 PlaceOf(const REGISTERDATA_STC& record)
{
    return {*qv::NumberIn(record.x), *qv::NumberIn(record.y)};
}

// Whether the code has the field, and it holds numbers.
bool HasNumberField(const CGDatabase& database, const CODESTC& code, std::string_view name)
{
    const FIELDDEFSTC* field = database.GetRegister().GetCodeFieldDef(name, &code);
    return field && field->type == FieldType::Real;
}

void SetHeight(const CGDatabase& database, MapObject& object, const REGISTERDATA_STC& record)
{
    if (!qv::NumberIn(record.h)) {
        RemoveAttrValue(object, "_H");
        return;
    }
    const bool isUpper =
        (record.heightSource == RegisterHeight::Upper || record.heightSource == RegisterHeight::HAndUpper) &&
        HasNumberField(database, *object.code, "RZG");
    const bool isLower = record.heightSource == RegisterHeight::Lower && HasNumberField(database, *object.code, "RZD");
    if (isUpper)
        SetAttrValue(database, object, "RZG", record.h);
    if (isLower)
        SetAttrValue(database, object, "RZD", record.h);
    if ((!isUpper && !isLower) || record.heightSource == RegisterHeight::HAndUpper)
        SetAttrValue(database, object, "_H", record.h);
}

MapObject ToObject(const CGDatabase& database, const REGISTERDATA_STC& record, std::string_view jobNumber)
{
    const CODESTC& code = *database.GetRegister().GetCodeByName(record.code);
    MapObject object(code, PlaceOf(record));
    SetHeight(database, object, record);
    SetAttrValue(database, object, database.GetRegister().GetCodeFieldDef("NRI", &code) ? "NRI" : "_number",
                 record.number);
    const JobData& job = database.GetJob();
    SetAttrValue(database, object, "_s.Jednostka_ewidencyjna.n", job.cadastralUnit);
    SetAttrValue(database, object, "_s.Obręb.n"_pl, job.cadastralPrecinct);
    SetAttrValue(database, object, "_s.Arkusz_ewidencyjny.n", job.cadastralSheet);
    SetJobNumberAttr(database, object, jobNumber);
    return object;
}

} // namespace

CQvError qv::CheckMeasuredCodes(const CGDatabase& database, const Observations& records)
{
    constexpr int textNoCode = 1122;
    constexpr int textUnknownCode = 1123;
    for (const REGISTERDATA_STC& record : records) {
        if (!IsToStore(record))
            continue;
        if (record.code.empty())
            return CQvError(CoreText(textNoCode)).SetErrFileAndLine();
        const CODESTC* code = database.GetRegister().GetCodeByName(record.code, CodeRight::Insert);
        if (!code || CodeTypeToKind(code->type) != ObjectKind::Point)
            return CQvError(CoreText(textUnknownCode), "'" + record.code + "'").SetErrFileAndLine();
    }
    return {};
}

bool qv::AreThereSimilarPoints(const CGDatabase& database, const Observations& records)
{
    return std::ranges::any_of(records, [&](const REGISTERDATA_STC& record) {
        return IsToStore(record) && CheckPointExists(database, PlaceOf(record)).IsError();
    });
}

qv::StoredFieldBook qv::StoreMeasuredPoints(CGDatabase& database, Observations& records,
                                            const FieldBookStoring& storing)
{
    StoredFieldBook result;
    std::unordered_set<std::string> points;
    for (const REGISTERDATA_STC& record : records)
        if (record.stored && !record.number.empty())
            points.insert(PointKey(record.code, record.number));
    CGDatabase::Transaction transaction(database);
    for (std::size_t i = 0; i < records.size(); ++i) {
        REGISTERDATA_STC& record = records[i];
        const std::string key = PointKey(record.code, record.number);
        if (!IsToStore(record) || (!record.number.empty() && points.contains(key)) ||
            (storing.skipSimilar && CheckPointExists(database, PlaceOf(record)).IsError()))
            continue;
        MapObject object = ToObject(database, record, storing.jobNumber);
        if (const CQvError error = CheckObjectCoordinates(database, object); error.IsError()) {
            result.refused.push_back({i, error});
            continue;
        }
        database.AddObject(std::move(object));
        record.stored = true;
        points.insert(key);
        result.stored.push_back(i);
    }
    transaction.Commit();
    return result;
}
