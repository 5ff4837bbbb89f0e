#include "core/fieldbook/completion.h"

#include "core/attributes/attributes.h"
#include "core/register/coderegister.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <unordered_map>

namespace {

// The points of the list that have coordinates.
class KnownPoints
{
public:
    explicit KnownPoints(const qv::Observations& records)
    {
        for (std::size_t i = 0; i < records.size(); ++i) {
            const REGISTERDATA_STC& record = records[i];
            if (!qv::HasCoordinates(record))
                continue;
            byCode_.try_emplace(qv::PointKey(record.code, record.number), i);
            const auto [same, isFirst] = byNumber_.try_emplace(qv::PointKey({}, record.number), i);
            if (!isFirst && same->second && !qv::IsSamePoint(records[*same->second], record))
                same->second.reset();
        }
    }

    // Recorders keep no code with a station, but often one with its sighting from the station before.
    std::optional<std::size_t> Find(const REGISTERDATA_STC& record) const
    {
        if (const auto found = byCode_.find(qv::PointKey(record.code, record.number)); found != byCode_.end())
            return found->second;
        const auto found = byNumber_.find(qv::PointKey({}, record.number));
        return record.code.empty() && !record.number.empty() && found != byNumber_.end() ? found->second : std::nullopt;
    }

private:
    std::unordered_map<std::string, std::size_t> byCode_;
    std::unordered_map<std::string, std::optional<std::size_t>> byNumber_; // nothing for one that several points have
};

std::vector<const MapObject*> FindPoints(const CGDatabase& database, const CODESTC& code, std::string_view number)
{
    std::vector<const MapObject*> found;
    if (code.type != CodeType::Point)
        return found;
    const bool byPreviousNumber = database.GetRegister().GetHeatPipeMode() == 1;
    for (const OBJHANDLE handle : database.FindByNumber(code, number, byPreviousNumber))
        if (const MapObject* point = database.GetLiveObject(handle);
            point && point->active && !point->position.IsNull())
            found.push_back(point);
    return found;
}

// Null without a code when several points of the map have the number.
const MapObject* FindPoint(const CGDatabase& database, const REGISTERDATA_STC& record)
{
    const CGCodeRegister& codes = database.GetRegister();
    if (record.number.empty())
        return nullptr;
    std::vector<const MapObject*> found;
    if (!record.code.empty()) {
        if (const CODESTC* code = codes.GetCodeByName(record.code, CodeRight::Insert))
            found = FindPoints(database, *code, record.number);
        return found.empty() ? nullptr : found.front();
    }
    for (const auto& code : codes.GetCodes())
        std::ranges::copy(FindPoints(database, *code, record.number), std::back_inserter(found));
    return found.size() == 1 ? found.front() : nullptr;
}

bool CompleteFromMap(const CGDatabase& database, REGISTERDATA_STC& record)
{
    const MapObject* point = FindPoint(database, record);
    if (!point)
        return false;
    record.x = ObjGetAttrValue(*point, "_X").value_or("");
    record.y = ObjGetAttrValue(*point, "_Y").value_or("");
    if (const auto height = ObjGetAttrValue(*point, "_H"))
        record.h = *height;
    return true;
}

} // namespace

qv::Completion qv::CompleteCoordinates(const CGDatabase& database, Observations& records)
{
    const KnownPoints known(records);
    Completion result;
    for (std::size_t i = 0; i < records.size(); ++i) {
        REGISTERDATA_STC& record = records[i];
        const bool isKnownPoint = record.kind == RegisterKind::Station || record.kind == RegisterKind::Reference;
        if (!isKnownPoint || (!record.x.empty() && !record.y.empty()))
            continue;
        if (const auto found = known.Find(record)) {
            const REGISTERDATA_STC& other = records[*found];
            record.x = other.x;
            record.y = other.y;
            if (NumberIn(other.h))
                record.h = other.h;
            ++result.completed;
        } else if (CompleteFromMap(database, record)) {
            ++result.completed;
        } else {
            result.missing.push_back(i);
        }
    }
    return result;
}
