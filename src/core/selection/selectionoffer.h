// What a command lets the user choose among, and the global criteria that narrow the choice.
#pragma once

#include "core/selection/queryrun.h"

#include <optional>

struct SelectionLimits
{
    OBJSEL kind = OBJSEL::All;
    CodeTypes codeTypes;                      // none: all
    std::vector<const TABLESTC*> tables = {}; // empty: all
    std::vector<int> codes = {};              // by number; empty: all
    CodeRights rights = {};                   // of the objects; codes that allow new objects are offered, too
    bool withRemoved = false;                 // for commands that do something with removed objects
};

struct SelectionOffer
{
    std::vector<int> codes;
    // The table of all groups first, unless there is only one to choose.
    std::vector<const TABLESTC*> tables;
    std::vector<const CATEGORYSTC*> categories; // none when all tables belong to one
    bool withRemoved = false;
};

struct SelectionCriteria
{
    bool visibleCodesOnly = false;
    bool changedOnly = false; // new or changed in this program
    std::optional<std::string> modifiedSince = {};
    // One point, a line of two, or an area; objects without a geometry never lie in it.
    std::optional<QvPoints3> region = {};
};

SelectionOffer FindSelectionOffer(const CGCodeRegister& codes, const SelectionLimits& limits);

// The objects that the query finds among what is offered, whatever may be done with them.
std::vector<OBJHANDLE> RunOfferedQuery(const CGDatabase& database, const QUERYSTC& query, const SelectionOffer& offer,
                                       const SelectionCriteria& criteria);

bool LiesInRegion(const CGDatabase& database, const MapObject& object, const QvPoints3& region);
