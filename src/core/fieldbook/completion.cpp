#include "core/fieldbook/completion.h"

#include "core/attributes/attributes.h"
#include "core/register/coderegister.h"

#include <unordered_map>

namespace {

// Places of the points that the list knows, by code and number.
std::unordered_map<std::string, std::size_t> KnownPoints(const qv::Observations& records)
{
    std::unordered_map<std::string, std::size_t> known;
    for (std::size_t i = 0; i < records.size(); ++i)
        if (qv::HasCoordinates(records[i]))
            known.try_emplace(qv::PointKey(records[i].code, records[i].number), i);
    return known;
}

bool CompleteFromMap(const CGDatabase& database, REGISTERDATA_STC& record)
{
    const CGCodeRegister& codes = database.GetRegister();
    const CODESTC* code = record.code.empty() ? nullptr : codes.GetCodeByName(record.code, CodeRight::Insert);
    if (!code || code->type != CodeType::Point || record.number.empty())
        return false;
    const bool byPreviousNumber = codes.GetHeatPipeMode() == 1;
    for (const OBJHANDLE handle : database.FindByNumber(*code, record.number, byPreviousNumber)) {
        const MapObject* point = database.GetLiveObject(handle);
        if (!point || !point->active || point->position.IsNull())
            continue;
        record.x = ObjGetAttrValue(*point, "_X").value_or("");
        record.y = ObjGetAttrValue(*point, "_Y").value_or("");
        if (const auto height = ObjGetAttrValue(*point, "_H"))
            record.h = *height;
        return true;
    }
    return false;
}

} // namespace

std::size_t qv::CompleteCoordinates(const CGDatabase& database, Observations& records)
{
    const std::unordered_map<std::string, std::size_t> known = KnownPoints(records);
    std::size_t completed = 0;
    for (REGISTERDATA_STC& record : records) {
        const bool isKnownPoint = record.kind == RegisterKind::Station || record.kind == RegisterKind::Reference;
        if (!isKnownPoint || (!record.x.empty() && !record.y.empty()))
            continue;
        if (const auto found = known.find(PointKey(record.code, record.number)); found != known.end()) {
            const REGISTERDATA_STC& other = records[found->second];
            record.x = other.x;
            record.y = other.y;
            if (NumberIn(other.h))
                record.h = other.h;
            ++completed;
        } else {
            completed += CompleteFromMap(database, record);
        }
    }
    return completed;
}
