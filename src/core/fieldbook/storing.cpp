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

class PointMaker
{
public:
    PointMaker(const CGDatabase& database, std::string_view jobNumber) : database_(database), jobNumber_(jobNumber) {}

    // `isWhole` turns false when the code has no field for a value of the record.
    MapObject Make(const REGISTERDATA_STC& record, bool& isWhole) const
    {
        const CGCodeRegister& codes = database_.GetRegister();
        const CODESTC& code = *codes.GetCodeByName(record.code);
        MapObject object(code, PlaceOf(record));
        const char* number = codes.GetCodeFieldDef("NRI", &code) ? "NRI" : "_number";
        isWhole = SetHeight(object, record);
        isWhole &= Set(object, number, record.number);
        const JobData& job = database_.GetJob();
        Set(object, "_s.Jednostka_ewidencyjna.n", job.cadastralUnit);
        Set(object, "_s.Obręb.n"_pl, job.cadastralPrecinct);
        Set(object, "_s.Arkusz_ewidencyjny.n", job.cadastralSheet);
        SetJobNumberAttr(database_, object, jobNumber_);
        return object;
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

CQvError qv::CheckMeasuredCodes(const CGDatabase& database, const Observations& records)
{
    constexpr int textNoCode = 1122;
    constexpr int textUnknownCode = 1123;
    for (const REGISTERDATA_STC& record : records) {
        if (!IsToStore(record))
            continue;
        if (record.code.empty())
            return CQvError(CoreText(textNoCode), "Zaznacz je na liście i nadaj im kod przyciskiem 'Zmień'."_pl)
                .SetErrFileAndLine();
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
    const PointMaker maker(database, storing.jobNumber);
    CGDatabase::Transaction transaction(database);
    for (std::size_t i = 0; i < records.size(); ++i) {
        REGISTERDATA_STC& record = records[i];
        const std::string key = PointKey(record.code, record.number);
        if (!IsToStore(record) || (!record.number.empty() && points.contains(key)) ||
            (storing.skipSimilar && CheckPointExists(database, PlaceOf(record)).IsError()))
            continue;
        bool isWhole = true;
        MapObject object = maker.Make(record, isWhole);
        if (const CQvError error = CheckObjectCoordinates(database, object); error.IsError()) {
            result.refused.push_back({i, error});
            continue;
        }
        database.AddObject(std::move(object));
        record.stored = true;
        points.insert(key);
        result.stored.push_back(i);
        if (!isWhole)
            result.shortened.push_back(i);
    }
    transaction.Commit();
    return result;
}
