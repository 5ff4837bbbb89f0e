// Points of a network and points of the map.
#pragma once

#include "core/database/gdatabase.h"
#include "core/network/observations.h"

#include <optional>
#include <string>
#include <vector>

namespace qv {

// Which attribute tells the number of a point of the map.
enum class PointNumber
{
    OtherOrOwn, // "NRI" for codes that have it
    Own         // "_number"
};

// The object as a fixed point; nothing when it has no number.
std::optional<CONSTPNT_STC> FixedPointOf(const CGDatabase& database, const MapObject& object, PointNumber number);

struct PlaceOnMap
{
    std::optional<CQvPoint2> place;
    bool isAmbiguous = false; // points of that code and number lie in different places
};
PlaceOnMap FindPointOnMap(const CGDatabase& database, std::string_view code, std::string_view number, PointNumber kind);

// A code under which points may be entered.
bool IsPointCode(const CGDatabase& database, std::string_view code);

struct PointToStore
{
    std::string code;
    std::string number;
    CQvPoint2 position;
    double error = NotSet; // of the position, metres
};

struct StoredPoints
{
    std::vector<std::string> stored;  // their numbers
    std::vector<std::string> skipped; // the map has points there already
    struct Refusal
    {
        std::string number;
        CQvError error;
    };
    std::vector<Refusal> refused;
};

// Whether the map has a point already in the place of one of them.
bool HasSimilarPoints(const CGDatabase& database, const std::vector<PointToStore>& points);

struct PointStoring
{
    std::string jobNumber = {};
    bool skipSimilar = false; // leave out those where the map has a point
};
// As one change of the job. The accuracy becomes the class "BLP" whose range holds it.
StoredPoints StorePoints(CGDatabase& database, const std::vector<PointToStore>& points, const PointStoring& storing);

} // namespace qv
