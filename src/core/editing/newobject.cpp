#include "core/editing/newobject.h"

#include "core/attributes/attributes.h"
#include "core/register/coderegister.h"
#include "core/register/offices.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/polish.h"

#include <algorithm>

MapObject qv::WithJobData(const CGDatabase& database, MapObject object)
{
    const JobData& job = database.GetJob();
    for (const auto& [field, value] :
         {std::pair<std::string_view, const std::string&>("_s.Arkusz_ewidencyjny.n", job.cadastralSheet),
          {"_s.Obręb.n"_pl, job.cadastralPrecinct},
          {"_s.Jednostka_ewidencyjna.n", job.cadastralUnit}})
        if (!value.empty() && object.ValueOf(field).empty())
            SetAttrValue(database, object, field, value); // codes without the field refuse it
    if (object.ValueOf("KRG.n").empty())
        StampJobNumber(database, object);
    return object;
}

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
