// The values that a field offers: from the register, from the addresses of the job, or those that its objects
// already have.
#pragma once

#include "core/attributes/valuecounts.h"

#include <span>
#include <string>
#include <string_view>
#include <vector>

// Localities and streets, which come from the addresses of the job.
bool IsAddressField(const FIELDDEFSTC& field);

// What the object may choose from, as lists show it; other values of the object narrow the choice.
std::vector<std::string> GetFieldValueList(const CGDatabase& database, const MapObject& object,
                                           const FIELDDEFSTC& field, std::uint32_t occurrence = 0);

// The allowed values of the field and those that live objects have for it, each once, in alphabetical order. Only
// objects of the tables count, when any are given, and only those with all the values of the filters.
std::vector<std::string> CollectFieldValues(const CGDatabase& database, const FIELDDEFSTC& field,
                                            std::span<const TABLESTC* const> tables = {},
                                            std::span<const FieldFilter> filters = {});

// Of the addresses that a file brought, jobs of a centre that knows only one locality keep only that.
void DropForeignAddresses(JobData& job, int officeIndex);
// Files bring addresses street by street. Jobs of a centre that knows only one locality take no others.
void AddCityStreet(JobData& job, int officeIndex, std::string_view city, std::string_view secondText,
                   std::string_view street);

// Whether two conduits meet at their ends: the "FNP" of the object begins with "g" or "r".
bool IsFNPValueGR(const MapObject& object);
// The "FNP" of a conduit; nothing for objects of other classes and codes without the field.
std::optional<std::string_view> GetFNPValue(const CGDatabase& database, const MapObject& object);
