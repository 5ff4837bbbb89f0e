// The numbers of the texts with which coordinate systems and their map sheets refuse.
#pragma once

namespace qv::ucstexts {

inline constexpr int WrongSheetName = 3010;
inline constexpr int WrongPoint = 3011;
inline constexpr int WrongSystem = 3012;
inline constexpr int NoSheetNames = 3013;
inline constexpr int OutsideSystem = 3014;
inline constexpr int WrongKind = 3042;
inline constexpr int WrongScale = 3043;
inline constexpr int Unknown = 3142;

} // namespace qv::ucstexts
