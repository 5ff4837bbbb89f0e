#include "core/editing/versionmerge.h"

#include "core/attributes/attributes.h"
#include "core/editing/objectparts.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/polish.h"

#include <algorithm>

namespace qv {

VersionMerge::VersionMerge(CGDatabase& database, OBJHANDLE current, MapObject received)
    : database_(database), current_(*database.GetObjectByHandle(current)), received_(std::move(received)),
      hasEqualGeometry_(HaveEqualGeometry(current_, received_)),
      attributes_(CompareAttributes(database, current_, received_)),
      relations_(CompareRelations(database, current_, received_)), unknown_(received_)
{
    for (const AttributeDifference& difference : attributes_) {
        // Nothing is given up for an empty value.
        const bool hasOnlyCurrent = difference.current.hasValue && !difference.received.hasValue;
        const Version side = hasOnlyCurrent ? Version::Current : Version::Received;
        sides_.push_back(difference.occurrence == 0 ? side : sides_.back());
    }
    for (const RelationDifference& difference : relations_)
        isKept_.push_back(difference.version == Version::Received);
}

VersionMerge::~VersionMerge()
{
    if (!madePoints_.empty())
        database_.SettleDraftPoints(madePoints_);
}

bool VersionMerge::HasDifferences() const
{
    return current_.code != received_.code || !hasEqualGeometry_ || !attributes_.empty() || !relations_.empty();
}

// --- Choices

void VersionMerge::TakeCode(Version version)
{
    code_ = version;
    if (current_.code->type != received_.code->type)
        geometry_ = version;
    for (std::size_t i = 0; i < relations_.size(); ++i)
        if (!relations_[i].isAllowedByOther)
            isKept_[i] = relations_[i].version == version;
}

void VersionMerge::TakeGeometry(Version version)
{
    if (CanChooseGeometry())
        geometry_ = version;
}

bool VersionMerge::CanTake(std::size_t attribute, Version version) const
{
    const AttributeDifference& difference = attributes_[attribute];
    return difference.Of(version).isDefined && difference.Of(code_).isDefined;
}

std::optional<Version> VersionMerge::TakenFrom(std::size_t attribute) const
{
    const AttributeDifference& difference = attributes_[attribute];
    if (!difference.Of(code_).isDefined)
        return {};
    return difference.Of(OtherVersion(code_)).isDefined ? sides_[attribute] : code_;
}

bool VersionMerge::TakeAttribute(std::size_t attribute, Version version)
{
    if (!CanTake(attribute, version))
        return false;
    const std::string& group = attributes_[attribute].group;
    sides_[attribute] = version;
    for (std::size_t i = 0; !group.empty() && i < attributes_.size(); ++i)
        if (attributes_[i].group == group)
            sides_[i] = version;
    return true;
}

bool VersionMerge::IsAllowed(std::size_t relation) const
{
    return relations_[relation].isAllowedByOther || relations_[relation].version == code_;
}

void VersionMerge::KeepRelation(std::size_t relation, bool keep)
{
    if (!IsAllowed(relation))
        return;
    const RelationDifference& chosen = relations_[relation];
    const HowMany many = chosen.Multiplicity();
    const bool excludesOthers = (many == HowMany::AtMostOne && keep) || many == HowMany::ExactlyOne;
    for (std::size_t i = 0; excludesOthers && i < relations_.size(); ++i)
        if (relations_[i].version != chosen.version && relations_[i].relation.relation == chosen.relation.relation &&
            IsAllowed(i))
            isKept_[i] = !keep;
    isKept_[relation] = keep;
}

bool VersionMerge::Takes(Version version) const
{
    if ((CanChooseCode() && code_ == version) || (!hasEqualGeometry_ && geometry_ == version))
        return true;
    for (std::size_t i = 0; i < attributes_.size(); ++i)
        if (TakenFrom(i) == version)
            return true;
    for (std::size_t i = 0; i < relations_.size(); ++i)
        if (isKept_[i] && relations_[i].version == version)
            return true;
    return !HaveSameUnknownValues(unknown_, Of(OtherVersion(version)));
}

// --- The merged object

void VersionMerge::CopyAttribute(MapObject& target, const AttributeDifference& difference, Version from) const
{
    const auto isSame = [&](const FIELDDEFSTC* field) {
        return field && (difference.group.empty() ? EqualNoCase(field->name, difference.field)
                                                  : field->group == difference.group);
    };
    const MapObject& source = Of(from);
    if (difference.IsStatus()) {
        target.active = source.active;
        return;
    }
    const CGCodeRegister& codes = database_.GetRegister();
    ObjectParts& parts = target.EditParts();
    std::erase_if(parts.attributes, [&](const ATTRVALSTC& value) { return isSame(value.field); });
    std::erase_if(parts.nilReasons, [&](const NILREASONSTC& reason) { return isSame(reason.field); });
    // The codes of the two versions may define the field each for itself.
    for (ATTRVALSTC value : source.Parts().attributes)
        if (isSame(value.field) && (value.field = codes.GetCodeFieldDef(value.field->name, target.code)))
            parts.attributes.push_back(value);
    for (NILREASONSTC reason : source.Parts().nilReasons)
        if (isSame(reason.field) && (reason.field = codes.GetCodeFieldDef(reason.field->name, target.code)) &&
            reason.field->flags.Has(FieldFlag::NilReasons))
            parts.nilReasons.push_back(reason);
}

void VersionMerge::CopyRelations(MapObject& target) const
{
    for (std::size_t i = 0; i < relations_.size(); ++i) {
        const RelationDifference& difference = relations_[i];
        if (isKept_[i] && difference.version != code_)
            target.EditParts().relations.push_back(difference.relation);
        else if (!isKept_[i] && difference.version == code_)
            std::erase(target.EditParts().relations, difference.relation);
    }
}

MapObject VersionMerge::WithChosenGeometry(MapObject merged)
{
    const std::vector<OBJHANDLE> made = database_.CollectDraftPoints(
        [&] { merged = CopyObjectParts(database_, std::move(merged), Of(geometry_), ObjectPart::Geometry); });
    madePoints_.insert(madePoints_.end(), made.begin(), made.end());
    return merged;
}

MapObject VersionMerge::Build()
{
    MapObject merged = Of(code_);
    merged.handle = current_.handle;
    if (geometry_ != code_ && CanChooseGeometry())
        merged = WithChosenGeometry(std::move(merged));
    for (std::size_t i = 0; i < attributes_.size(); ++i) {
        const auto side = TakenFrom(i);
        // The height of a point came with its place.
        if (attributes_[i].occurrence == 0 && side && (*side != code_ || attributes_[i].IsHeight()))
            CopyAttribute(merged, attributes_[i], *side);
    }
    CopyRelations(merged);
    merged = WithUnknownValuesOf(std::move(merged), unknown_);
    // So that the next update tells by these whether the centre has changed the object again.
    for (const std::string_view field : {SystemField::Counter, SystemField::VersionNumber})
        if (const auto value = ObjGetAttrValue(received_, field))
            static_cast<void>(SetAttrValue(database_, merged, field, *value));
    RemoveAttrValue(merged, SystemField::ModificationDate); // gets the present one
    return merged;
}

} // namespace qv
