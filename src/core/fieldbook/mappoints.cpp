/*
 * Looks up the map points that a record may stand for, by number and code. The constructor gathers
 * the point codes of the register once, and one private search serves all the public ones, which
 * differ in the codes and the number field they pass. The lists point into the register, so the
 * database and its codes have to outlive the object.
 */
#include "core/fieldbook/mappoints.h"

#include "core/attributes/attributes.h"
#include "core/register/coderegister.h"
#include "core/selection/numberedpoints.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>
#include <iterator>

namespace {

bool IsControlPoint(const CODESTC& code)
{
    constexpr std::string_view controlNetworks = "PRPOG i BDSOG";
    return code.table && code.table->category && code.table->category->name == controlNetworks;
}

} // namespace

qv::MapPoints::MapPoints(const CGDatabase& database) : database_(database)
{
    for (const auto& code : database.GetRegister().GetCodes())
        if (code->type == CodeType::Point) {
            points_.push_back(code.get());
            if (IsControlPoint(*code))
                control_.push_back(code.get());
        }
}

qv::MapPoints::Codes qv::MapPoints::CodesOf(const REGISTERDATA_STC& record) const
{
    if (record.code.empty())
        return control_;
    const CODESTC* code = database_.GetRegister().GetCodeByName(record.code, CodeRight::Insert);
    // An unknown code, or one that is not for points, gives an empty list and so no points, not
    // those of the control network.
    return code && code->type == CodeType::Point ? Codes{code} : Codes();
}

std::vector<qv::MapPoint> qv::MapPoints::Find(const Codes& codes, std::string_view number, bool isRenamed) const
{
    const bool isPreviousUsual = database_.GetRegister().GetHeatPipeMode() == 1;
    // In mode 1 the usual search goes by the previous number and the renamed one by the own; in
    // other modes it is the reverse.
    const NumberField field = isPreviousUsual == isRenamed ? NumberField::Own : NumberField::Previous;
    std::vector<MapPoint> found;
    for (const CODESTC* code : codes)
        for (const OBJHANDLE handle : FindPointsByNumber(database_, *code, number, field)) {
            const MapObject& point = *database_.GetLiveObject(handle);
            PointPlace place{ObjGetAttrValue(point, SystemField::X).value_or(""),
                             ObjGetAttrValue(point, SystemField::Y).value_or(""),
                             ObjGetAttrValue(point, SystemField::Height).value_or("")};
            // Callers rely on a readable x and y; the height may be empty.
            if (NumberIn(place.x) && NumberIn(place.y))
                found.push_back({std::move(place), code});
        }
    return found;
}

std::vector<qv::MapPoint> qv::MapPoints::Find(const REGISTERDATA_STC& record) const
{
    return Find(CodesOf(record), record.number, false);
}

std::vector<qv::MapPoint> qv::MapPoints::FindRenamed(const REGISTERDATA_STC& record) const
{
    return Find(CodesOf(record), record.number, true);
}

std::vector<qv::MapPoint> qv::MapPoints::FindAllKnown(const REGISTERDATA_STC& record) const
{
    std::vector<MapPoint> found = Find(record);
    // Without a code, Find has already searched the control network, and a second search would
    // double its points.
    if (!record.code.empty())
        std::ranges::move(Find(control_, record.number, false), std::back_inserter(found));
    return found;
}

std::vector<qv::MapPoint> qv::MapPoints::FindNamesakes(const REGISTERDATA_STC& record) const
{
    // A point whose own and previous number both match is listed twice.
    std::vector<MapPoint> found = Find(points_, record.number, false);
    std::ranges::move(Find(points_, record.number, true), std::back_inserter(found));
    return found;
}
