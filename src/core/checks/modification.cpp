#include "core/checks/modification.h"

#include "core/checks/objectanalysis.h"
#include "core/coretext.h"
#include "core/database/faults.h"
#include "core/register/coderegister.h"
#include "qvcommon/geometry/tolerances.h"
#include "qvcommon/text/format.h"

namespace {

// Its jobs hold protected lines whose shape depends on the points of others.
constexpr int cityOffice = 1;

} // namespace

CQvError CheckPointChange(const CGDatabase& database, const MapObject& editedPoint)
{
    const MapObject* stored = database.GetObjectByHandle(editedPoint.handle);
    if (!stored)
        return {};
    const bool isMoved = std::abs(stored->position.x - editedPoint.position.x) >= qv::SamePlace ||
                         std::abs(stored->position.y - editedPoint.position.y) >= qv::SamePlace;
    if (!isMoved && stored->code == editedPoint.code)
        return {};
    const bool needsRight = isMoved && database.GetRegister().GetOffice() == cityOffice;
    for (const OBJHANDLE handle : database.FindObjectsOnPoint(editedPoint.handle)) {
        const MapObject& user = *database.GetObjectByHandle(handle);
        CQvError error = needsRight ? database.CheckObjectRights(user, CodeRight::Edit) : CQvError();
        if (!error.IsError())
            error = CheckObjectDefinition(database, user, AnalysisPart::Geometry, &editedPoint).error;
        if (error.IsError())
            return CQvError(std::string(qv::CoreText(user.Kind() == ObjectKind::Line ? 1179 : 1180)) + "\n" +
                                error.GetMessage(),
                            {}, error.GetCode());
    }
    return {};
}

CQvError CheckObjectModification(const CGDatabase& database, const MapObject& edited)
{
    if (CQvError error = database.CheckObjectRights(edited, CodeRight::Edit); error.IsError())
        return error;
    const CQvError error = edited.Kind() == ObjectKind::Point ? CheckPointChange(database, edited) : CQvError();
    if (!error.IsError())
        return {};
    return CQvError(qv::FormatInserts(qv::CoreText(1353), edited.code->name, database.GetObjectName(edited)) + "\n" +
                        error.GetMessage(),
                    {}, qv::faults::ObjectIsGone);
}
