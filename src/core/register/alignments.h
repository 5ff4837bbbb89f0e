// How a text lies at its place. Files carry the numbers.
#pragma once

namespace qv::alignments {

inline constexpr int ByCode = 0;
inline constexpr int Bottom = 1, Middle = 2, Top = 3, Baseline = 4;
inline constexpr int Left = 1, Centre = 2, Right = 3;

} // namespace qv::alignments
