// What a window shows of an object when the user wants to know more: a row for each attribute value.
#pragma once

#include "core/database/gdatabase.h"

#include <string>
#include <vector>

struct DetailRow
{
    std::string label;
    std::string value;
};

// Repetitions of a group of fields stand together, each with its number.
std::vector<DetailRow> DescribeObject(const CGDatabase& database, const MapObject& object);
