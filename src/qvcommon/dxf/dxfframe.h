// The parts of a drawing that are always the same: variables, tables and dictionaries without which other programs do
// not open it. Each text is a list of pairs, code and value, divided by bars and line ends.
#pragma once

#include <string_view>

namespace qv::dxfframe {

extern const std::string_view HeaderStart;  // the extent of the drawing follows
extern const std::string_view HeaderMiddle; // the next free handle follows
extern const std::string_view HeaderEnd;
extern const std::string_view ViewStart;  // the middle of the view follows
extern const std::string_view ViewMiddle; // its height follows
extern const std::string_view TablesStart;
extern const std::string_view LayerTable;
extern const std::string_view LayerZero;
extern const std::string_view StyleTable;
extern const std::string_view StyleStandard;
extern const std::string_view StyleOfLineShapes;
extern const std::string_view StyleOfMapShapes;
extern const std::string_view TablesBetween; // the records of blocks follow
extern const std::string_view TablesEnd;
extern const std::string_view BlocksStart;
extern const std::string_view EntitiesStart;
extern const std::string_view EntitiesEnd;
extern const std::string_view Objects;

} // namespace qv::dxfframe
