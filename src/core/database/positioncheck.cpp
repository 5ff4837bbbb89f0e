/*
 * Checks whether coordinates fit a coordinate system and the working area of the office. Loose
 * points and objects both end in CheckPlace: a point must be set and have a system first, while an
 * object in a job without a system simply passes. An object's error is wrapped as a wrong
 * position. Objects with a point code then go on to their second position, which is kept as text
 * in three fields.
 */
#include "core/database/positioncheck.h"

#include "core/coretext.h"
#include "core/database/faults.h"
#include "core/database/gdatabase.h"
#include "core/register/coderegister.h"
#include "core/register/offices.h"
#include "qvcommon/geometry/inpoly.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"

#include <array>

namespace {

// Missing digits are found at once when the limits are known.
std::string LimitsOf(const CQvUcs& ucs)
{
    const auto metres = [](double value) { return qv::FormatFixed(value, 0); };
    // X is paired with bottom and top and Y with left and right, so X counts northwards here.
    return " W układzie "_pl + std::string(ucs.GetName()) + " X leży od "_pl + metres(ucs.GetBottom()) + " do " +
           metres(ucs.GetTop()) + ", a Y od " + metres(ucs.GetLeft()) + " do " + metres(ucs.GetRight()) + ".";
}

CQvError CheckPlace(const CGDatabase& database, const CQvUcs& ucs, const CQvPoint2& point)
{
    if (const CQvError error = ucs.CheckCoordinates(point); error.IsError())
        return CQvError(error.GetMessage() + LimitsOf(ucs), {}, error.GetCode()).SetErrFileAndLine();
    const qv::OfficeUcs* office = qv::GetOffice(database.GetRegister().GetOffice()).FindUcs(ucs.GetName());
    // The area counts only if the office lists this system by name and the outline has at least
    // four points; otherwise the limits of the system are the whole check.
    const bool hasArea = office && office->workingArea.size() > 3;
    if (hasArea && GMInPoly(office->workingArea, point, 0.001) == GMPosition::Outside)
        return CQvError(qv::CoreText(1231));
    return {};
}

} // namespace

CQvError CheckPointInUcs(const CGDatabase& database, const CQvPoint2& point)
{
    return CheckPointInUcs(database, database.GetJob().ucs, point);
}

CQvError CheckPointInUcs(const CGDatabase& database, const CQvUcs& ucs, const CQvPoint2& point)
{
    if (point.IsNull())
        return CQvError("Nie przekazano punktu do kontroli!"_pl);
    if (!ucs.IsSet())
        return CQvError("Nieprawidłowy układ współrzędnych!"_pl);
    return CheckPlace(database, ucs, point);
}

CQvError CheckObjectCoordinates(const CGDatabase& database, const MapObject& object)
{
    if (object.Kind() != ObjectKind::Point || !database.GetJob().ucs.IsSet())
        return {};
    const bool mayLackPlace = object.code->flags.Has(CodeFlag::NoGeometry);
    // The place is lacking only when both numbers are unset. With one of them set the position is
    // checked, even if the code allows objects without geometry.
    const bool lacksPlace = !qv::IsSet(object.position.x) && !qv::IsSet(object.position.y);
    if (!(mayLackPlace && lacksPlace))
        if (const CQvError error = CheckPlace(database, database.GetJob().ucs, object.position); error.IsError())
            return CQvError(qv::CoreText(1162), error.GetMessage(), qv::faults::WrongPosition);
    return object.code->type == CodeType::Point ? CheckAuxCoordinates(database, object) : CQvError();
}

CQvError CheckAuxCoordinates(const CGDatabase& database, const MapObject& object)
{
    static constexpr std::array<std::string_view, 3> fields = {SystemField::OtherSystem, SystemField::OtherX,
                                                               SystemField::OtherY};
    // A single field that the code lacks, or that is not offered or not editable, ends the check
    // without an error.
    for (const std::string_view name : fields) {
        const FIELDDEFSTC* field = database.GetRegister().GetCodeFieldDef(name, object.code);
        if (!field || field->flags.HasAny(FieldFlag::NotOffered | FieldFlag::NotEditable))
            return {};
    }
    const std::string_view system = object.ValueOf(fields[0]);
    const std::string_view x = object.ValueOf(fields[1]);
    const std::string_view y = object.ValueOf(fields[2]);
    if (x.empty() && y.empty())
        return {};
    const std::optional<CQvUcs> ucs = GetAllowedUcs(system, database.GetRegister().GetOffice());
    // Both numbers are needed: an X of "5500000" with an empty Y is an error in whatever system.
    // The test of ucs must stay before its use, since it may hold no value.
    const bool isRight =
        !x.empty() && !y.empty() && ucs && !ucs->CheckCoordinates({qv::LeadingReal(x), qv::LeadingReal(y)}).IsError();
    return isRight ? CQvError() : CQvError(qv::CoreText(6033), {}, qv::faults::WrongSecondPosition);
}
