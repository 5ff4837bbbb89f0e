// A query that is read, written and read again must stay the same.
#include "core/operationhost.h"
#include "core/register/coderegister.h"
#include "core/selection/queryrun.h"
#include "qvcommon/files/paths.h"

#include <cstdint>
#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    // The register, the database and its single point are built with the first input and kept for
    // all later ones.
    static const auto codes = [] {
        qv::SilentHost host;
        return std::move(CGCodeRegister::Load(qv::DataFolder() / "System_cfg/Demo/QvOrvex.ini", {}, host).value);
    }();
    static CGDatabase database(*codes);
    static const OBJHANDLE point = database.AddObject(MapObject(*codes->GetCodeByName("GEPPGD"), {1, 2}));

    const std::string input(reinterpret_cast<const char*>(data), size);
    // Each input is tried as a whole query and as the rest of one, so conditions are reached
    // without guessing a table name.
    for (const char* beginning : {"", "SELECT * FROM \"Punkty graniczne\" "}) {
        const qv::Result<QUERYSTC> query = ExecuteSelect(*codes, beginning + input);
        if (query.IsError())
            continue;
        // The input may be spelled differently from what is written, so only the written text has
        // to stay the same.
        const std::string text = QueryGetSelectText(query.value);
        const qv::Result<QUERYSTC> again = ExecuteSelect(*codes, text);
        if (again.IsError() || QueryGetSelectText(again.value) != text)
            std::abort();
        // Equal text is not enough: both queries must also give the same verdict on the point.
        if (ObjectMatchesQuery(database, query.value, *database.GetObjectByHandle(point)) !=
            ObjectMatchesQuery(database, again.value, *database.GetObjectByHandle(point)))
            std::abort();
    }
    return 0;
}
