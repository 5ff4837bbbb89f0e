#include "core/checks/freepoints.h"

#include "core/coretext.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>
#include <array>

namespace {

constexpr int freePoint = 12;

constexpr std::array<std::string_view, 7> codesOfBoundaryPoints = {"GEPPGK", "GEPPGW", "GEPPGP", "GEPPGG",
                                                                   "GEPPGJ", "GEPPGO", "GEPPGD"};
constexpr std::string_view parcel = "GESDZI";

constexpr std::array<std::string_view, 2> devices = {"GSPPRB", "USPPRE"};
constexpr std::array<std::string_view, 14> deviceTables = {
    "Urządzenia tech. cieplne"_pl,       "Urządzenia tech. elektroener."_pl,  "Urządzenia tech. gazowe"_pl,
    "Urządzenia tech. kanalizacyjne"_pl, "Urządzenia tech. specjalne"_pl,     "Urządzenia tech. telekom."_pl,
    "Urządzenia tech. wodociągowe"_pl,   "Proj. urządz. tech. cieplne"_pl,    "Proj. urządz. tech. elektroen."_pl,
    "Proj. urządz. tech. gazowe"_pl,     "Proj. urządz. tech. kanalizac."_pl, "Proj. urządz. tech. specjalne"_pl,
    "Proj. urządz. tech. telekom."_pl,   "Proj. urządz. tech. wodociągowe"_pl};

template <std::size_t Count>
bool Holds(const std::array<std::string_view, Count>& names, std::string_view name)
{
    return std::ranges::find(names, name) != names.end();
}

} // namespace

CQvError CheckFreePoint(const CGDatabase& database, const MapObject& object)
{
    if (!object.code || object.code->type != CodeType::Point || !object.active || object.code->vertexCodes.empty())
        return {};
    const CODESTC& code = *object.code;
    const bool isBoundary = Holds(codesOfBoundaryPoints, code.name);
    if (!isBoundary && !Holds(devices, code.name) && !(code.table && Holds(deviceTables, code.table->name)))
        return {};
    const std::vector<OBJHANDLE> users = database.FindObjectsOnPoint(object.handle);
    const bool isUsed = std::ranges::any_of(users, [&](OBJHANDLE handle) {
        const MapObject& user = *database.GetObjectByHandle(handle);
        return !isBoundary || user.code->name == parcel;
    });
    return isUsed ? CQvError() : CQvError::Warning(qv::CoreText(isBoundary ? 4549 : 4532), {}, freePoint);
}
