// What the objects of a file mean for the job that takes them.
#pragma once

#include "core/database/gdatabase.h"

#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

namespace qv {

// What a format says of an object. Whatever it has no room for stays with the stored one.
struct ExchangeFormat
{
    // Names decide which points serve as vertices: an unnamed vertex never takes a point object.
    bool trustsNames = false;
    bool hasMarks = false; // what the surveyor did to the object since the centre told of it
    bool hasRelations = false;
    bool hasRelationsTwice = false; // at both of their objects
    bool holdsAllPlaces = false;    // of labels and symbols, in every scale
    bool holdsRepetitions = false;  // of values, and the reasons for having none
};
inline constexpr ExchangeFormat BatchFormat;
inline constexpr ExchangeFormat StqFormat{.hasRelations = true, .holdsRepetitions = true};
inline constexpr ExchangeFormat PqvFormat{true, true, true, true, true, true};

enum class ImportRoad : std::uint8_t
{
    NewJob,    // there is nothing yet that the objects could meet
    Plain,     // from anywhere: what comes is the surveyor's own change from then on
    Colleague, // a package of the same job: what the centre knows of it comes along
    Centre,    // its changes since the last update: versions tell what changed, and nothing may be left out
};

struct ImportPolicy
{
    ImportRoad road = ImportRoad::Plain;
    ExchangeFormat format;
    AddMode addMode;
    // The rights of codes hold: the user brings in data, not the centre.
    bool checksRights = false;
    // A faulty object ends the import, and one that the user may not change is left out. Else it is the other way
    // round.
    bool endsAtFaults = false;
    // Relations of a replaced object that lead to these are given anew by the file.
    std::unordered_set<std::string_view> objectsOfSource;
    std::set<std::string> givenUpInSource; // see decisions.h
    // The job has got an update since: what it lacks of the centre's objects the centre has deleted.
    bool isOfOlderMap = false;

    // Marks and vertices are good as they stand in the file.
    bool TakesAsItIs() const { return road == ImportRoad::NewJob ? format.trustsNames : road != ImportRoad::Plain; }
    // What comes differs from what the centre has, also where a colleague changed it.
    bool BringsChanges() const { return !TakesAsItIs() || road == ImportRoad::Colleague; }
};

} // namespace qv
