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

struct ValuePlace
{
    const FIELDDEFSTC* field = nullptr;
    std::uint32_t occurrence = 0;
};
// Where the object has values, but its code. Repetitions of a group of fields stand together.
std::vector<ValuePlace> CollectValuePlaces(const MapObject& object);
// Repetitions of a group have their number.
std::vector<DetailRow> DescribeObject(const CGDatabase& database, const MapObject& object);
