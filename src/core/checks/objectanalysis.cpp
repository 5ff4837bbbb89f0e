#include "core/checks/objectanalysis.h"

#include "core/checks/attributerules.h"
#include "core/checks/freepoints.h"
#include "core/checks/geometryrules.h"
#include "core/checks/relationrules.h"
#include "core/coretext.h"
#include "core/database/faults.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/text/format.h"

namespace {

struct PartFinding
{
    AnalysisFinding finding;
    AnalysisParts parts; // that found something
};

PartFinding CheckParts(const CGDatabase& database, const MapObject& object, AnalysisParts parts,
                       const MapObject* editedPoint = nullptr, std::span<const OBJHANDLE> replaced = {})
{
    PartFinding result;
    const auto run = [&](AnalysisPart part, auto check) {
        if (!parts.Has(part) || result.finding.error.IsError())
            return;
        AnalysisFinding found = check();
        if (found.error.GetCode() == 0)
            return;
        result.finding = std::move(found);
        result.parts |= part;
    };
    run(AnalysisPart::Geometry, [&] { return CheckObjectGeometry(database, object, editedPoint, replaced); });
    run(AnalysisPart::Attributes, [&] { return AnalysisFinding{CheckObjectAttributes(database, object)}; });
    run(AnalysisPart::Relations, [&] { return CheckObjectRelations(database, object); });
    run(AnalysisPart::FreePoints, [&] { return AnalysisFinding{CheckFreePoint(database, object)}; });
    return result;
}

const char* NameOfParts(AnalysisParts parts)
{
    if (parts == AnalysisPart::Geometry)
        return qv::CoreText(9340);
    if (parts == AnalysisPart::Attributes)
        return qv::CoreText(9341);
    if (parts == AnalysisPart::Relations)
        return qv::CoreText(9342);
    if (parts == AnalysisPart::FreePoints)
        return qv::CoreText(9343);
    return qv::CoreText(9344);
}

// Says which object is meant.
CQvError WithHead(const CGDatabase& database, const MapObject& object, AnalysisParts parts, const CQvError& finding)
{
    const std::string codeName = object.code ? object.code->name : "???";
    const std::string name = database.GetObjectName(object);
    const int head = finding.IsWarning() ? (name.empty() ? 6074 : 1369) : (name.empty() ? 6034 : 1352);
    return CQvError(qv::FormatInserts(qv::CoreText(head), NameOfParts(parts), codeName, name) + "\n" +
                        finding.GetMessage(),
                    finding.GetExplanation(), finding.GetCode(), finding.IsWarning());
}

} // namespace

AnalysisFinding CheckObjectDefinition(const CGDatabase& database, const MapObject& object, AnalysisParts parts,
                                      const MapObject* editedPoint, std::span<const OBJHANDLE> replaced)
{
    if (object.flags.Has(ObjectFlag::Erased) || (object.handle && !database.GetLiveObject(object.handle)))
        return {WithHead(database, object, {}, CQvError(qv::CoreText(1160), {}, qv::faults::ObjectIsGone))};
    auto [finding, found] = CheckParts(database, object, parts, editedPoint, replaced);
    if (!found.IsEmpty())
        finding.error = WithHead(database, object, found, finding.error);
    return finding;
}

std::optional<std::vector<qv::FaultyObject>> qv::AnalyseObjects(const CGDatabase& database,
                                                                std::span<const OBJHANDLE> objects, AnalysisParts parts,
                                                                const ProgressFunction& progress)
{
    constexpr std::size_t blockSize = 1024;
    std::vector<std::vector<FaultyObject>> found((objects.size() + blockSize - 1) / blockSize);
    const auto check = [&](std::size_t begin, std::size_t end) {
        for (const OBJHANDLE handle : objects.subspan(begin, end - begin)) {
            const MapObject* object = database.GetLiveObject(handle);
            if (!object)
                continue;
            const PartFinding result = CheckParts(database, *object, parts);
            if (!result.parts.IsEmpty())
                found[begin / blockSize].push_back({handle, result.finding.error.IsWarning()});
        }
    };
    if (!ForBlocks(objects.size(), blockSize, check, progress))
        return {};
    std::vector<FaultyObject> all;
    for (const std::vector<FaultyObject>& part : found)
        all.insert(all.end(), part.begin(), part.end());
    return all;
}
