// What new objects get without being asked: the user's default values, and the job that they were made for.
#pragma once

#include "core/database/gdatabase.h"
#include "qvcommon/report/qvdefaultattributevalue.h"

#include <filesystem>
#include <span>
#include <string>

// The user's defaults, kept for each table by the labels of its fields.
std::filesystem::path AttributeSettingsFile();
CQvDefaultAttributeValue::List LoadDefaultAttrValues(const std::filesystem::path& file);
CQvError SaveDefaultAttrValues(const std::filesystem::path& file, const CQvDefaultAttributeValue::List& defaults);

// Fills those of the named fields that have no value yet.
void ApplyDefaultAttrValues(const CGDatabase& database, MapObject& object,
                            const CQvDefaultAttributeValue::List& defaults, std::span<const std::string> fields);
// Makes the object's values and nil reasons the defaults of the named fields; what it lacks stays as it was.
void StoreObjectValuesAsDefaults(const CGDatabase& database, const MapObject& object,
                                 CQvDefaultAttributeValue::List& defaults, std::span<const std::string> fields);

// The number of a job in the work register of the centre, with the description that other objects of it carry.
struct JobStamp
{
    std::string number;
    std::string description;
};
// Looks through all objects: make it once for each run of edits.
JobStamp MakeJobStamp(const CGDatabase& database, std::string_view jobNumber);
JobStamp MakeJobStamp(const CGDatabase& database); // of the open job
// Writes "KRG.n" and "KRG.d". Without a number nothing happens.
void StampJobNumber(const CGDatabase& database, MapObject& object, const JobStamp& stamp);
