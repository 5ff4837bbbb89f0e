/*
 * Reads from the job what a settlement needs. GetClassifyingCodes turns the kind of settlement
 * into codes with the formats of their keys; GatherSettlement takes these, collects the parcels
 * with their common extent and then, code by code, the objects that classify them. Objects whose
 * geometry fails the check are listed as faulty and take no part. For former parcels,
 * VersionBefore supplies the state before editing, and outline, key and number all come from it.
 */
#include "core/settlement/gathering.h"

#include "core/attributes/objectdescformat.h"
#include "core/attributes/units.h"
#include "core/checks/objectanalysis.h"
#include "core/database/geometry.h"
#include "core/database/objectset.h"
#include "core/settlement/settledlines.h"
#include "qvcommon/geometry/arclines.h"
#include "qvcommon/text/codepage.h"

#include <algorithm>

namespace {

// GatherSettlement recognises the layer of former parcels by this name, so it must remain equal to
// the code in the row for OldParcels.
constexpr std::string_view parcelCode = "GESDZI";

struct KindRow
{
    qv::SettlementKind kind;
    const char* code;
    const char* key;
    const char* missing;
};

// Rows of one kind become layers in the order in which they stand here: for ContoursAndUses GESKKL
// is layer 0 and GESUZY layer 1. If the register lacks GESKKL, GESUZY moves up to layer 0.
constexpr KindRow rows[] = {
    {qv::SettlementKind::LandClasses, "GESKLU", "_KLUcode,' '",
     "Nie znaleziono w rejestrach kodu klasoużytku - GESKLU!"_pl},
    {qv::SettlementKind::ContoursAndUses, "GESKKL", "UZK.n,KLU.n,' '",
     "Nie znaleziono w rejestrach kodu konturu klasyfikacyjnego - GESKKL!"_pl},
    {qv::SettlementKind::ContoursAndUses, "GESUZY", "SPU.n,' '",
     "Nie znaleziono w rejestrach kodu użytku - GESUZY!"_pl},
    {qv::SettlementKind::OldParcels, "GESDZI", "_name,' '", "Nie znaleziono w rejestrach kodu działki - GESDZI!"_pl},
};

// The visible part goes before the primary one, which serves only when nothing is marked as
// visible.
QvPoints3 OutlineOf(const CGDatabase& database, const MapObject& object)
{
    const PartsView parts = object.Parts();
    return VerticesToPolyline(database, parts.visible.empty() ? parts.primary : parts.visible, object.Kind(),
                              qv::MeasuringArcStep, EdgeMode::Axis);
}

bool IsFaulty(const CGDatabase& database, const MapObject& object)
{
    return CheckObjectDefinition(database, object, AnalysisPart::Geometry).error.IsError();
}

// Parcels that were made here are no former ones; those that were removed still are. An edited one lay where its
// version from before lies.
std::vector<OBJHANDLE> FormerParcels(const CGDatabase& database, const CODESTC& code, const CQvRect& around)
{
    std::vector<OBJHANDLE> found;
    for (const OBJHANDLE handle : database.WithRemoved().GetObjectsOfCode(code)) {
        const MapObject& parcel = *database.GetObjectByHandle(handle);
        // The extent of the earlier version decides, so a parcel that was since moved away from
        // here is still found.
        if (!parcel.flags.Has(ObjectFlag::Entered) &&
            database.GetExtent(qv::VersionBefore(database, parcel)).Overlaps(around))
            found.push_back(handle);
    }
    return found;
}

} // namespace

const MapObject& qv::VersionBefore(const CGDatabase& database, const MapObject& object)
{
    // The result is a reference to the object in the database or to the argument, not a copy, and
    // must not outlive it.
    const MapObject* before = database.GetObjectByHandle(object.original);
    return before ? *before : object;
}

qv::ClassifyingCodes qv::GetClassifyingCodes(const CGCodeRegister& codes, SettlementKind kind)
{
    ClassifyingCodes found;
    for (const KindRow& row : rows) {
        if (row.kind != kind)
            continue;
        // Codes that were found are returned even if another is lacking, and only the first
        // message is kept. Whoever needs the full set has to look at `missing`.
        if (const CODESTC* code = codes.GetCodeByName(row.code))
            found.codes.push_back({code, CQvDescriptionFormat(row.key)});
        else if (found.missing.empty())
            found.missing = row.missing;
    }
    return found;
}

qv::SettlementInput qv::GatherSettlement(const CGDatabase& database, std::span<const OBJHANDLE> parcels,
                                         const std::vector<ClassifyingCode>& codes, int unit,
                                         std::span<const OBJHANDLE> given)
{
    SettlementInput input;
    qv::ObjectSet known;
    CQvRect around;
    for (const OBJHANDLE handle : parcels) {
        const MapObject* object = database.GetLiveObject(handle);
        // The first parcel that is accepted fixes the kind, not the first in the list: if a faulty
        // line comes before a good area, areas are settled.
        const ObjectKind kind = handle.Kind();
        const bool isTaken = input.parcels.empty() ? kind == ObjectKind::Line || kind == ObjectKind::Area
                                                   : kind == input.parcels.front().object.Kind();
        // Objects that are not live, of the other kind or repeated are passed over silently; only
        // faulty ones are reported.
        if (!object || !isTaken || !known.Insert(handle))
            continue;
        if (IsFaulty(database, *object)) {
            input.faulty.push_back(handle);
            continue;
        }
        const Measure size =
            kind == ObjectKind::Line ? GetObjectLength(database, *object) : GetObjectArea(database, *object);
        // The size goes in twice, as measured and less its correction, both in the wanted unit: a
        // value of 105 with a correction of 5 gives 105 and 100 before the conversion.
        input.parcels.push_back({handle, object->code->name, database.GetObjectName(*object),
                                 std::string(object->ValueOf(SystemField::Number)), OutlineOf(database, *object),
                                 ValueFromBaseUnit(unit, size.value),
                                 ValueFromBaseUnit(unit, size.value - size.correction)});
        // Only accepted parcels widen the extent, so faulty ones do not draw in classification
        // from elsewhere.
        around.Include(database.GetExtent(*object));
    }
    // Without parcels there is no extent to search; the faulty ones found so far are still
    // returned.
    if (input.parcels.empty())
        return input;
    // One search serves all layers except former parcels, which need removed objects and earlier
    // versions. It brings areas of any code, and the loop below picks those of its layer.
    const std::vector<OBJHANDLE> near = database.FindInExtent(around, OBJSEL::Areas);
    for (std::size_t layer = 0; layer < codes.size(); ++layer) {
        const bool areFormer = codes[layer].code->name == parcelCode;
        std::vector<OBJHANDLE> classifying = areFormer ? FormerParcels(database, *codes[layer].code, around) : near;
        // Given objects are tried in every layer, and the comparison of codes sorts them out. An
        // object that was also found by the search is stopped by `used`. The handles must belong
        // to existing objects, as they are dereferenced at once.
        classifying.insert(classifying.end(), given.begin(), given.end());
        qv::ObjectSet used;
        for (const OBJHANDLE handle : classifying) {
            const MapObject& present = *database.GetObjectByHandle(handle);
            const MapObject& object = areFormer ? VersionBefore(database, present) : present;
            // For former parcels this is the code of the earlier version, while the handle remains
            // that of the present object.
            if (object.code != codes[layer].code || !used.Insert(handle))
                continue;
            if (IsFaulty(database, object)) {
                input.faulty.push_back(handle);
                continue;
            }
            Result<std::string> key = FormatObject(database, object, codes[layer].key);
            // The count is still 0 at the first failure only, so later errors do not replace the
            // first one.
            if (key.IsError() && input.withoutKey++ == 0)
                input.keyError = key.error;
            // A failed or empty key becomes a blank and the contour still takes part; only
            // failures are counted. Lines are made into thin polygons, so that every classified
            // outline is an area. The layer is the index into `codes`.
            input.classified.push_back({handle, key.IsError() || key.value.empty() ? " " : std::move(key.value),
                                        std::string(object.ValueOf(SystemField::Number)),
                                        object.Kind() == ObjectKind::Line
                                            ? LineToThinPolygon(OutlineOf(database, object))
                                            : OutlineOf(database, object),
                                        layer});
        }
    }
    return input;
}
