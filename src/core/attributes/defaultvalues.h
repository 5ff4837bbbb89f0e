// What new objects get without being asked: the user's default values, and the job that they were made for.
#pragma once

#include "core/database/gdatabase.h"
#include "qvcommon/report/qvdefaultattributevalue.h"

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <vector>

// What the user chose to keep for new objects: values and nil reasons for each table, by the labels of its fields. They
// outlive the job.
class ChosenDefaults
{
public:
    explicit ChosenDefaults(std::filesystem::path file = UsualFile());
    static std::filesystem::path UsualFile();

    // A missing file means no defaults.
    void Load();
    // Writes what was stored here since loading, and keeps what another running program has written meanwhile.
    CQvError Save();

private:
    friend class DefaultAttrValues;
    struct Key
    {
        std::string table;
        std::string label;
    };

    std::filesystem::path file_;
    CQvDefaultAttributeValue::List values_;
    std::vector<Key> unsaved_;
};

// What new objects of one job begin with. Only the fields that the user chose himself go on in his next job: where a
// point comes from, say, is true for one job, and the code set keeps it without asking anybody.
class DefaultAttrValues
{
public:
    explicit DefaultAttrValues(ChosenDefaults& chosen) : chosen_(chosen) {}

    // Fills those of the named fields that have no value yet.
    void ApplyTo(const CGDatabase& database, MapObject& object, std::span<const std::string> fields) const;
    // Makes the object's values and nil reasons the defaults of the named fields; what it lacks stays as it was.
    void StoreFrom(const CGDatabase& database, const MapObject& object, std::span<const std::string> fields);

private:
    ChosenDefaults& chosen_;
    CQvDefaultAttributeValue::List ofJob_;
};

// "KRG.n" and "KRG.d": the survey work that the object was made or changed for, and how other objects describe it.
void SetJobNumberAttr(const CGDatabase& database, MapObject& object, std::string_view jobNumber);
// Of the open job. Without a number nothing happens.
void StampJobNumber(const CGDatabase& database, MapObject& object);

namespace qv {

// The place and number of the job that an object is made for. Values that are there already stay. `jobNumber` is one
// that the user gave in place of the job's.
MapObject WithJobData(const CGDatabase& database, MapObject object, std::optional<std::string_view> jobNumber = {});

} // namespace qv
