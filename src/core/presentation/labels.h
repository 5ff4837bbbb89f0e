// The labels of an object: their texts, and where they stand by the rules of the code or by the user's placements.
#pragma once

#include "core/presentation/objectpresentation.h"

#include <optional>

namespace qv {

std::vector<OBJDESCSTC> BuildDescriptions(const CGDatabase& database, const MapObject& object);

// Turns a text that would be read upside down; true when it did. The place is then at its other end.
bool FlipDescAngle(const CODEDESCSTC& definition, double& angle);

// Without an angle the label is horizontal again, as its code wants it.
void TurnLabel(OBJDESCSTC& label, std::optional<double> angle);

// Placements name the label of a code by the beginning of its attribute. Null when the code has none of that name.
std::string_view PlacementKey(const CODEDESCSTC& definition);
const CODEDESCSTC* FindLabelDefinition(const CGDatabase& database, const MapObject& object, std::string_view key);

struct LabelAlignment
{
    int vertical = 0;
    int horizontal = 0;
};
// A placement holds the alignment as one number, in which 0 is that of the code.
LabelAlignment AlignmentFromType(int type, const CODEDESCSTC& definition);
int AlignmentToType(const LabelAlignment& alignment, const CODEDESCSTC& definition);

} // namespace qv
