// Where an object that was changed here differs from the centre's newer version of it.
#pragma once

#include "core/database/gdatabase.h"

#include <cstdint>
#include <string>
#include <vector>

namespace qv {

enum class Version : std::uint8_t
{
    Current,
    Received,
};

constexpr Version OtherVersion(Version version)
{
    return version == Version::Current ? Version::Received : Version::Current;
}

struct AttributeDifference
{
    struct Side
    {
        bool isDefined = false; // the code of this version has the field
        bool hasValue = false;  // or a reason for having none
        std::string text;       // as lists show it
    };

    std::string field; // of a group the first one
    std::string label;
    std::string group; // empty for a field that does not repeat
    std::uint32_t occurrence = 0;
    Side current, received;

    const Side& Of(Version version) const { return version == Version::Current ? current : received; }
    Side& Of(Version version) { return version == Version::Current ? current : received; }
    bool IsStatus() const;
    bool IsHeight() const;
};

struct RelationDifference
{
    OBJRELSTC relation;
    Version version = Version::Received; // the only one that has it
    bool isAllowedByOther = true;        // by the code of the other version
    std::string code;                    // of the related object; empty when that is gone
    std::string name;
    bool isRemoved = false; // the related object

    // How many objects the relation takes on this side.
    HowMany Multiplicity() const;
};

// Fields in the order of the register, heights of points among them. A group that differs in one occurrence is listed
// with all of them.
std::vector<AttributeDifference> CompareAttributes(const CGDatabase& database, const MapObject& current,
                                                   const MapObject& received, double heightTolerance = 0);
// By the name of the relation, those of the current version first.
std::vector<RelationDifference> CompareRelations(const CGDatabase& database, const MapObject& current,
                                                 const MapObject& received);
// The same place, or the same points with the same marks.
bool HaveEqualGeometry(const MapObject& current, const MapObject& received);

} // namespace qv
