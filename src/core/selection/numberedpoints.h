// Which point has a number. In a commune each village has its own 115: who looks for one gets all of them, the nearest
// first. Who cannot ask the user takes none when they lie in different places.
#pragma once

#include "core/database/gdatabase.h"

#include <span>
#include <string_view>
#include <vector>

// Points that are called so on the map, or have this number, of one code or of all; the nearest to the place first.
std::vector<OBJHANDLE> FindPointsByName(const CGDatabase& database, std::string_view name,
                                        std::string_view codeName = {}, const CQvPoint2& from = {});

namespace qv {

enum class NumberField
{
    Own,     // "_number"
    Previous // "NRI": what it was called before, or in the field
};

// Present points of the code, in any case of letters.
std::vector<OBJHANDLE> FindPointsByNumber(const CGDatabase& database, const CODESTC& code, std::string_view number,
                                          NumberField field);

// Without a place the oldest one is first.
void SortByDistance(const CGDatabase& database, std::vector<OBJHANDLE>& points, const CQvPoint2& from);

struct MeantPoint
{
    OBJHANDLE point;          // the first of them; none when they lie in different places, too
    bool isAmbiguous = false; // they do
};
// `tolerance`: how far apart two records of one point may lie, metres.
MeantPoint FindMeantPoint(const CGDatabase& database, std::span<const OBJHANDLE> points, double tolerance);

} // namespace qv
