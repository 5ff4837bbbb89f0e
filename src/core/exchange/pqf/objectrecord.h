// One map object in a job file: a head with the counts of its lists, then the attributes and the lists.
#pragma once

#include "core/database/mapobject.h"
#include "core/database/partspacker.h"
#include "core/database/poolcache.h"
#include "core/exchange/pqf/jobstream.h"
#include "core/exchange/unknowndata.h"
#include "core/register/coderegister.h"
#include "qvcommon/base/result.h"

#include <array>
#include <optional>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

namespace qv {

// Names the object that the message is about.
CQvError DamagedObject(const MapObject& object, std::string_view message);

// The bytes of the shortest head of all versions.
inline constexpr std::size_t SmallestObjectRecord = 15;

// Finds where the record at the beginning of `bytes` ends, without looking at its content; 0 for a damaged one.
std::size_t MeasureObjectRecord(ByteReader bytes, int version);

// A value as the file holds it. Only values of lists have a description.
struct StoredValue
{
    std::string_view value;
    std::string_view description;
};

// Makes objects from records; one for each thread.
class ObjectRecordReader
{
public:
    ObjectRecordReader(int version, const ReadNames& names, const CGCodeRegister& codeRegister, TextPool& pool)
        : version_(version), names_(names), register_(codeRegister), pool_(pool)
    {
        for (std::uint16_t i = 0; i < names.Count(); ++i)
            for (std::size_t member = 0; member < members_.size(); ++member)
                if (names[i].View() == MemberNames[member])
                    members_[member] = i;
    }

    // Handles and point numbers are those of the file. An object of a code that the register lacks has its marks only;
    // it can be read again with another one.
    Result<MapObject> Read(ByteReader record, const CODESTC* code = nullptr);
    UnknownCounts TakeUnknown() { return std::move(unknown_); }
    // Values whose name is damaged, so that nothing can be done with them.
    std::size_t CountNameless() const { return nameless_; }
    // Objects of unknown codes that were entered or changed in the job: nobody else has them.
    std::vector<std::string> TakeLostWork() { return std::move(lostWork_); }

private:
    CQvError UnknownCode(JobReader& stream, const struct ObjectHead& head);
    const FIELDDEFSTC* FindField(const CODESTC& code, std::uint16_t name);
    void ReadAttribute(JobReader& stream, MapObject& object);
    void KeepUnknown(const std::string& name, std::uint32_t occurrence, const StoredValue& stored);
    void ReadNilReason(JobReader& stream, const CODESTC& code);
    const RELATIONSTC& FindRelation(std::string_view name) const;
    void ReadLists(JobReader& stream, const CODESTC& code, const struct ObjectHead& head);

    // Attributes that the record keeps as members, also where the code set has no such field.
    static constexpr std::array<std::string_view, 4> MemberNames = {SystemField::Code, SystemField::Status,
                                                                    SystemField::X, SystemField::Y};
    bool ReadMember(MapObject& object, std::uint16_t name, std::string_view value);
    StoredValue AsListed(const FIELDDEFSTC* field, const StoredValue& stored) const;

    std::array<std::uint16_t, 4> members_{NameTable::None, NameTable::None, NameTable::None, NameTable::None};
    int version_;
    const ReadNames& names_;
    const CGCodeRegister& register_;
    TextPool& pool_;
    PoolCache texts_{pool_};
    PartsPacker packer_{texts_.Room()};
    ObjectParts parts_; // of the object that is being read
    // By name; without a value where nobody asked yet.
    using FieldsByName = std::vector<std::optional<const FIELDDEFSTC*>>;
    std::unordered_map<const CODESTC*, FieldsByName> fields_;
    UnknownCounts unknown_;
    std::size_t nameless_ = 0;
    std::vector<std::string> lostWork_;
};

// Files number the objects anew, kind by kind, without the ones that are not written.
class FileNumbering
{
public:
    void Add(OBJHANDLE object);
    // None for an object that is not written.
    OBJHANDLE NumberOf(OBJHANDLE object) const;

private:
    static constexpr std::uint32_t NotWritten = 0xFFFFFFFF;
    std::array<std::vector<std::uint32_t>, 5> indexes_;
    std::array<std::uint32_t, 5> counts_{};
};

void AddNames(NameTable& names, const MapObject& object);
// Fails when the format cannot hold the object.
CQvError WriteObjectRecord(JobWriter& stream, const MapObject& object, const FileNumbering& numbers);

} // namespace qv
