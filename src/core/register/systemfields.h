// Names of the fields that the program itself keeps or works with, whatever a code set is like.
#pragma once

#include <array>
#include <string_view>

namespace SystemField {

inline constexpr std::string_view Code = "_code";
inline constexpr std::string_view Status = "_status";
inline constexpr std::string_view Identifier = "_identifier";
inline constexpr std::string_view Number = "_number";
inline constexpr std::string_view PreviousNumber = "NRI";

// The centre's versions of an object, and when it was made and changed here.
inline constexpr std::string_view Counter = "_counter";
inline constexpr std::string_view VersionNumber = "_version_number";
inline constexpr std::string_view CreationDate = "_creation_date";
inline constexpr std::string_view ModificationDate = "_modification_date";

inline constexpr std::string_view X = "_X";
inline constexpr std::string_view Y = "_Y";
inline constexpr std::string_view Height = "_H";
inline constexpr std::string_view UpperHeight = "RZG"; // of a manhole's cover
inline constexpr std::string_view LowerHeight = "RZD"; // of its bottom
inline constexpr std::array Heights{Height, UpperHeight, LowerHeight};

// The place in another coordinate system.
inline constexpr std::string_view OtherSystem = "_aux_coord_syst_ID";
inline constexpr std::string_view OtherX = "_aux_X";
inline constexpr std::string_view OtherY = "_aux_Y";
inline constexpr std::string_view OtherHeight = "_aux_H";

// On the map's plane, and on the ellipsoid.
inline constexpr std::string_view Length = "_length";
inline constexpr std::string_view GeodesyLength = "_geodesy_length";
inline constexpr std::string_view Area = "_area";
inline constexpr std::string_view GeodesyArea = "_geodesy_area";

// What queries and descriptions offer beside the fields of a code.
inline constexpr std::string_view Name = "_name";
inline constexpr std::string_view ObjectType = "_object_type";

} // namespace SystemField
