#include "core/editing/newobject.h"

#include "core/attributes/attributes.h"
#include "core/editing/dividedrelations.h"
#include "core/editing/objectparts.h"
#include "core/register/coderegister.h"
#include "core/register/offices.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <array>

namespace {

constexpr std::array<std::string_view, 2> precinctFields = {"_s.Jednostka_ewidencyjna.n", "_s.Obręb.n"_pl};
constexpr std::string_view sheetField = "_s.Arkusz_ewidencyjny.n";

} // namespace

MapObject qv::PreparedNew(const CGDatabase& database, MapObject object, const CAttributeConfigInterface& config,
                          const DefaultAttrValues& defaults)
{
    object = WithJobData(database, std::move(object));
    defaults.ApplyTo(database, object, config.GetKeptFields(*object.code));
    return object;
}

MapObject qv::NextAfter(const MapObject& stored, const CAttributeConfigInterface& config)
{
    const std::vector<std::string> kept = config.GetKeptFields(*stored.code);
    const auto isKept = [&](const FIELDDEFSTC* field) {
        return field &&
               std::ranges::any_of(kept, [&](const std::string& name) { return EqualNoCase(name, field->name); });
    };
    MapObject next(*stored.code);
    ObjectParts& parts = next.EditParts();
    std::ranges::copy_if(stored.Parts().attributes, std::back_inserter(parts.attributes),
                         [&](const ATTRVALSTC& value) { return isKept(value.field); });
    std::ranges::copy_if(stored.Parts().nilReasons, std::back_inserter(parts.nilReasons),
                         [&](const NILREASONSTC& reason) { return isKept(reason.field); });
    return next;
}

MapObject qv::NextPoint(CGDatabase& database, const CODESTC& code, const MapObject& before)
{
    MapObject point(code);
    if (!before.code)
        return point;
    point = CopyObjectParts(database, std::move(point), before,
                            ObjectPart::Values | ObjectPart::Relations | ObjectPart::JobNumber);
    for (const std::string_view field : SystemField::Heights)
        RemoveAttrValue(point, field);
    for (const std::string_view field :
         {SystemField::OtherSystem, SystemField::OtherX, SystemField::OtherY, SystemField::OtherHeight})
        RemoveAttrValue(point, field);
    // The next one may lie in another village.
    for (const std::string_view field : precinctFields)
        RemoveAttrValue(point, field);
    RemoveAttrValue(point, sheetField);
    KeepOwnPartners({}, point);
    return point;
}

MapObject qv::PointSeries::Next(CGDatabase& database, const CODESTC& code) const
{
    MapObject point = NextPoint(database, code, before_);
    if (hasTypedPrecinct_)
        for (const std::string_view field : precinctFields)
            SetAttrValue(database, point, field, before_.ValueOf(field));
    if (hasTypedSheet_)
        SetAttrValue(database, point, sheetField, before_.ValueOf(sheetField));
    return point;
}

void qv::PointSeries::GoOnFrom(const ObjectEdit& record)
{
    before_ = record.Object();
    hasTypedPrecinct_ |= std::ranges::any_of(precinctFields, [&](auto field) { return record.IsTyped(field); });
    hasTypedSheet_ |= record.IsTyped(sheetField);
}

MapObject qv::WithOfficeData(const CGDatabase& database, MapObject object)
{
    constexpr int lastOfOneLocality = 3;
    const int office = database.GetRegister().GetOffice();
    if (office < PortalOffice || office > lastOfOneLocality)
        return object;
    if (office == PortalOffice)
        StampJobNumber(database, object);
    const std::vector<CCityStreetsDictionary>& addresses = database.GetJob().addresses;
    const std::string& city = addresses.empty() ? GetOffice(office).locality : addresses.front().city;
    if (addresses.size() < 2 && !city.empty())
        SetAttrValue(database, object, "MJS.n", city);
    return object;
}
