/*
 * Writes measured heights into the fields of a map point and compares those of two sightings.
 * Cover and bottom form separate groups, so one is never held against the other. SetMeasuredHeight
 * chooses the fields by what the surveyor measured and by what the code offers. CompareHeights
 * changes nothing, while AddMissingHeights fills only groups in which the point has no height yet.
 */
#include "core/fieldbook/pointheights.h"

#include "core/attributes/attributes.h"
#include "core/fieldbook/contradictions.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <cmath>
#include <span>

namespace {

constexpr std::string_view coverHeights[] = {SystemField::Height, SystemField::UpperHeight};
constexpr std::string_view bottomHeights[] = {SystemField::LowerHeight};
constexpr std::span<const std::string_view> separateHeights[] = {coverHeights, bottomHeights};

bool HasNumberField(const CGDatabase& database, const CODESTC& code, std::string_view name)
{
    const FIELDDEFSTC* field = database.GetRegister().GetCodeFieldDef(name, &code);
    return field && field->type == FieldType::Real;
}

// The order of the fields decides: in the cover group the point's own height comes before the
// upper one.
std::optional<double> FirstHeight(const MapObject& point, std::span<const std::string_view> fields)
{
    for (const std::string_view field : fields)
        if (const auto height = qv::NumberIn(point.ValueOf(field)))
            return height;
    return {};
}

bool SetHeight(const CGDatabase& database, MapObject& point, std::string_view field, std::string_view height)
{
    return SetAttrValue(database, point, field, height) != SetResult::Refused;
}

} // namespace

bool qv::MayHaveBottom(const CGDatabase& database, const CODESTC& code)
{
    return HasNumberField(database, code, SystemField::LowerHeight);
}

bool qv::SetMeasuredHeight(const CGDatabase& database, MapObject& point, const REGISTERDATA_STC& record)
{
    // Without a readable height there is nothing to write, which counts as success.
    if (!NumberIn(record.h))
        return true;
    const bool isBoth = record.heightSource == RegisterHeight::HAndUpper;
    // The code of the point must be set, as it is dereferenced here.
    const bool isUpper = (isBoth || record.heightSource == RegisterHeight::Upper) &&
                         HasNumberField(database, *point.code, SystemField::UpperHeight);
    const bool isLower = record.heightSource == RegisterHeight::Lower && MayHaveBottom(database, *point.code);
    bool isSet = isUpper && SetHeight(database, point, SystemField::UpperHeight, record.h);
    // With |= the call on the right side does not depend on isSet, and one field that takes the
    // height is enough for success.
    isSet |= isLower && SetHeight(database, point, SystemField::LowerHeight, record.h);
    // Also the way out for a code without the special field: an upper height then goes to the
    // point's own height.
    if (isBoth || (!isUpper && !isLower))
        isSet |= SetHeight(database, point, SystemField::Height, record.h);
    return isSet;
}

CQvError qv::CompareHeights(const CGDatabase& database, const MapObject& point, const MapObject& sighted)
{
    for (const auto fields : separateHeights) {
        const auto there = FirstHeight(point, fields), other = FirstHeight(sighted, fields);
        // A height missing on either side contradicts nothing.
        if (!there || !other || std::abs(*there - *other) <= DoubtfulHeight)
            continue;
        // The group is recognised by the address of its array, not by its contents.
        const bool mayBeBottom = fields.data() == coverHeights && MayHaveBottom(database, *point.code);
        // The lower of two heights may be the bottom. With 101.00 there and 99.00 measured, the
        // new one may belong in the lower field; with 99.00 there and 101.00 measured, the old one
        // may be the bottom.
        const char* wayOut = !mayBeBottom ? "Popraw numer albo usuń ten wiersz."_pl
                             : *other < *there
                                 ? "Jeżeli to dno, zapisz je do 'Rzędnej dolnej' (przycisk 'Zmień')."_pl
                                 : "Jeżeli to pokrywa, popraw obie wysokości na mapie i usuń ten wiersz."_pl;
        return CQvError(Format("Ten punkt ma już wysokość %.2lf m, a zmierzono %.2lf m. %s"_pl, *there, *other, wayOut))
            .SetErrFileAndLine();
    }
    return {};
}

bool qv::AddMissingHeights(const CGDatabase& database, MapObject& point, const MapObject& sighted)
{
    bool isAdded = false;
    for (const auto fields : separateHeights)
        if (!FirstHeight(point, fields))
            for (const std::string_view field : fields)
                if (const std::string_view height = sighted.ValueOf(field); !height.empty())
                    isAdded |= SetHeight(database, point, field, height);
    return isAdded;
}
