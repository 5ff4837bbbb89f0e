// Makes one object of two: the one that the surveyor changed, and the centre's newer version of it.
#pragma once

#include "core/database/unknownvalues.h"
#include "core/editing/versioncomparison.h"
#include "qvcommon/base/result.h"

#include <functional>
#include <optional>
#include <vector>

namespace qv {

// The choices and what becomes of them. At first the received version holds wherever both have something to say.
class VersionMerge
{
public:
    // `received` is no part of the job yet; its vertices and relations name objects that are.
    VersionMerge(CGDatabase& database, OBJHANDLE current, MapObject received);
    VersionMerge(const VersionMerge&) = delete;
    VersionMerge& operator=(const VersionMerge&) = delete;
    ~VersionMerge();

    const MapObject& GetCurrent() const { return current_; }
    const MapObject& GetReceived() const { return received_; }
    bool HasDifferences() const;
    bool HasEqualGeometry() const { return hasEqualGeometry_; }
    const std::vector<AttributeDifference>& GetAttributes() const { return attributes_; }
    const std::vector<RelationDifference>& GetRelations() const { return relations_; }

    bool CanChooseCode() const { return current_.code != received_.code; }
    bool CanChooseGeometry() const { return !hasEqualGeometry_ && current_.code->type == received_.code->type; }
    Version GetCodeVersion() const { return code_; }
    Version GetGeometryVersion() const { return geometry_; }
    void TakeCode(Version version);
    void TakeGeometry(Version version);

    // The version that the merged object has the value from. Nothing: its code has no such field.
    std::optional<Version> TakenFrom(std::size_t attribute) const;
    bool CanTake(std::size_t attribute, Version version) const;
    // The occurrences of a group go together. False: that cannot be.
    bool TakeAttribute(std::size_t attribute, Version version);

    bool IsKept(std::size_t relation) const { return isKept_[relation]; }
    bool IsAllowed(std::size_t relation) const; // by the code that was chosen
    // Where the relation takes one object only, the other version's gives way.
    void KeepRelation(std::size_t relation, bool keep);

    // What the code set does not know is no matter of choice: each side's changes since `common` count. Where both
    // changed the same, that of `newer` does.
    void JoinUnknownValues(const MapObject* common, Version newer)
    {
        unknown_ = WithJoinedUnknownValues(received_, common, Of(newer), Of(OtherVersion(newer)));
    }

    // Something of the version stays that the other one has otherwise.
    bool Takes(Version version) const;

    // Of all objects that both sides changed, this is the one with this number; 0: nobody counts them.
    struct Turn
    {
        std::size_t number = 0;
        std::size_t count = 0;
    };
    void SetTurn(const Turn& turn) { turn_ = turn; }
    const Turn& GetTurn() const { return turn_; }

    // What would be stored. Vertex points that it needs go with this merge unless it was stored.
    MapObject Build();

private:
    const MapObject& Of(Version version) const { return version == Version::Current ? current_ : received_; }
    void CopyAttribute(MapObject& target, const AttributeDifference& difference, Version from) const;
    void CopyRelations(MapObject& target) const;
    MapObject WithChosenGeometry(MapObject merged);

    CGDatabase& database_;
    Turn turn_;
    MapObject current_, received_;
    bool hasEqualGeometry_ = false;
    std::vector<AttributeDifference> attributes_;
    std::vector<Version> sides_; // of the attributes
    std::vector<RelationDifference> relations_;
    std::vector<bool> isKept_;
    MapObject unknown_; // has these values
    Version code_ = Version::Received, geometry_ = Version::Received;
    std::vector<OBJHANDLE> madePoints_;
};

} // namespace qv

// Asks the surveyor for the choices; false when he gives up.
using MergeChooser = std::function<bool(qv::VersionMerge& merge)>;
