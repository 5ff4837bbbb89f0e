// Writes one object as the records of a SORTA file.
#pragma once

#include "core/database/gdatabase.h"
#include "core/database/objectset.h"
#include "core/exchange/sorta/fieldnames.h"
#include "core/exchange/sorta/records.h"
#include "core/exchange/unknowndata.h"

#include <string>
#include <vector>

namespace qv {

struct SortaWriting
{
    SortaKind kind = SortaKind::Stq;
    bool fullPrecision = true;          // else coordinates have the decimals of the settings
    const ObjectSet* package = nullptr; // for the centre: see CanBeTiedInPackage
};

// Several threads may write different objects at once.
class SortaObjectWriter
{
public:
    SortaObjectWriter(const CGDatabase& database, const FieldNamesOfCodes& names, const SortaWriting& writing)
        : database_(database), names_(names), writing_(writing),
          atCentre_(writing.package ? UnknownAtCentre(database) : UnknownAtCentre())
    {
    }

    // An error names what the format cannot hold, a warning what older readers would cut.
    CQvError Append(std::string& text, const MapObject& object) const;

private:
    std::string IdentifierOf(const MapObject& object) const;
    double PointSymbolAngle(const MapObject& object) const;
    double Rounded(double coordinate) const;

    void AppendHead(std::string& text, FieldWriter& writer, const MapObject& object) const;
    void AppendVertices(std::string& text, FieldWriter& writer, const MapObject& object) const;
    void AppendList(std::string& text, FieldWriter& writer, PartList<VERTSTC> list, std::uint32_t listBits,
                    bool hasBits) const;
    void AppendAuxiliaryPosition(std::string& text, FieldWriter& writer, const MapObject& object) const;
    void AppendValues(std::string& text, const MapObject& object) const;
    void AppendField(std::string& text, const MapObject& object, const NamedField& named,
                     std::span<const ATTRVALSTC> unknown) const;
    bool TellsUnknown(const MapObject& object) const;
    std::vector<ATTRVALSTC> UnknownToTell(const MapObject& object) const;
    void AppendPlacements(std::string& text, FieldWriter& writer, const PartsView& parts) const;
    void AppendRelations(std::string& text, FieldWriter& writer, const MapObject& object) const;

    const CGDatabase& database_;
    const FieldNamesOfCodes& names_;
    SortaWriting writing_;
    UnknownAtCentre atCentre_; // of a package only
};

// The records M and their details.
void AppendOwnPrimitives(std::string& text, FieldWriter& writer, const CPrimObjContainer& primitives);

} // namespace qv
