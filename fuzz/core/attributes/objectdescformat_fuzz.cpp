/*
 * Uses arbitrary bytes first as a description format and then as the value of every field of a
 * street object. The register, the database and the street, which has a relation to an address
 * point, are built once, in that order, and serve all inputs. Attributes are changed on a copy, so
 * the shared street stays as it was. Results are dropped: the calls only have to survive.
 */
#include "core/attributes/attributes.h"
#include "core/attributes/objectdescformat.h"
#include "core/operationhost.h"
#include "qvcommon/files/paths.h"

#include <cstdint>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    static const auto codes = [] {
        qv::SilentHost host;
        return std::move(CGCodeRegister::Load(qv::DataFolder() / "System_cfg/Demo/QvOrvex.ini", {}, host).value);
    }();
    static CGDatabase database(*codes);
    static const MapObject street = [] {
        MapObject object(*codes->GetCodeByName("GELULI"));
        const OBJHANDLE address = database.AddObject(MapObject(*codes->GetCodeByName("GEPADR"), {1, 2}));
        object.EditParts().relations.push_back({codes->GetRelation("Adresy przy ulicy"), address, false});
        return object;
    }();

    const std::string_view text(reinterpret_cast<const char*>(data), size);
    // The length of the input also varies the last argument, so no byte of the text is spent on
    // it.
    static_cast<void>(FormatObject(database, street, CQvDescriptionFormat(text), size % 3));
    MapObject changed = street;
    for (const FIELDDEFSTC& field : street.code->table->fields) {
        // Values set for earlier fields stay in the copy while later ones are tried.
        SetAttrChecked(database, changed, field.name, text);
        static_cast<void>(FormatAttrValue(database, changed, field.name, 0, size % 2));
    }
    return 0;
}
