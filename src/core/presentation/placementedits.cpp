/*
 * Changes the labels and symbols of one object by rewriting its lists of placements for the
 * current map scale. An edit fetches the live object, copies the list concerned, alters the copy
 * and hands it to CommitPlacements together with the other list unchanged, so nothing is stored
 * before the commit. Label edits share ChangeLabel, which passes a LabelPlacements to the change
 * and then commits it. Symbol edits work on their list directly.
 */
#include "core/presentation/placementedits.h"

#include "core/database/faults.h"
#include "core/presentation/labels.h"
#include "core/presentation/symbols.h"
#include "qvcommon/geometry/angles.h"

#include <algorithm>

namespace {

using SymbolKind = SYMBPLACESTC::Kind;
using LabelFlag = DESCPLACESTC::Flag;

constexpr std::string_view nameLabel = "0.0";
// --- Symbols

bool ChangesSymbol(const SYMBPLACESTC& placement)
{
    // Placements of other kinds survive when a symbol is hidden.
    return placement.kind == SymbolKind::Hidden || placement.kind == SymbolKind::Moved ||
           placement.kind == SymbolKind::MovedSingleVertex;
}

SYMBPLACESTC NewPlacement(const CGDatabase& database, SymbolKind kind, char key)
{
    SYMBPLACESTC placement;
    placement.scaleName = database.Texts().Add(database.GetScaleName());
    placement.kind = kind;
    placement.key = key;
    return placement;
}

// The single-vertex kind needs an object of kind Line or above with exactly one topology vertex, a
// code with the flag, and the last primitive of that code. The primitive is told by its address,
// so pass the one in the code's own list, not a copy.
SymbolKind KindOfTurn(const MapObject& object, const CODEPRIMITIVESTC& primitive)
{
    const bool isShape = object.Kind() >= ObjectKind::Line && object.code->flags.Has(CodeFlag::SingleVertex);
    return isShape && object.TopologyVertices().size() == 1 &&
                   &primitive == &object.code->presentation.primitives.back()
               ? SymbolKind::MovedSingleVertex
               : SymbolKind::Moved;
}

// --- Labels

class LabelPlacements
{
public:
    LabelPlacements(const CGDatabase& database, const MapObject& object, const OBJDESCSTC& label)
        : list_(object.Parts().descriptionPlacements), database_(database), object_(object), label_(label)
    {
    }

    // Looks first for a placement at the label's own position, which tells copies apart, then for
    // one with a default position. Only when both fail is a new one made from the label. The
    // reference lasts until the list grows or shrinks.
    DESCPLACESTC& FindOrAdd()
    {
        const auto find = [this](const CQvPoint2& position) {
            return std::ranges::find_if(list_, [&](const DESCPLACESTC& placement) {
                return IsOfLabel(placement) && placement.position == position;
            });
        };
        auto found = find(label_.position);
        if (found == list_.end())
            found = find({});
        return found == list_.end() ? Add() : *found;
    }

    DESCPLACESTC& Add()
    {
        // Comes before the new placement, as KeepFellows does nothing once it finds one of this
        // definition.
        KeepFellows();
        return list_.emplace_back(Make(label_));
    }

    // With fewer than two placements, one is kept or made and marked as not shown, since without
    // any the code would give the label again. With two or more, the one at exactly the label's
    // position goes; if none lies there, the list stays as it is.
    void Delete()
    {
        if (std::ranges::count_if(list_, [this](const DESCPLACESTC& placement) { return IsOfLabel(placement); }) < 2) {
            FindOrAdd().flags.Set(LabelFlag::Shown, false);
            return;
        }
        const auto copy = std::ranges::find_if(list_, [this](const DESCPLACESTC& placement) {
            return IsOfLabel(placement) && placement.position == label_.position;
        });
        if (copy != list_.end())
            list_.erase(copy);
    }

    // Moves the list out, so call it once, after all changes.
    CQvError Commit(CGDatabase& database)
    {
        return database.CommitPlacements(object_.handle, std::move(list_), object_.Parts().symbolPlacements,
                                         label_.definition->attribute != nameLabel);
    }

private:
    // Placements for any number of the definition count here, while IsOfLabel wants the same
    // number too. Those with a second name do not match.
    bool IsOfDefinition(const DESCPLACESTC& placement) const
    {
        return placement.scaleName == database_.GetScaleName() && placement.secondName.IsEmpty() &&
               qv::FindLabelDefinition(database_, object_, placement.key) == label_.definition;
    }
    bool IsOfLabel(const DESCPLACESTC& placement) const
    {
        return IsOfDefinition(placement) && placement.number == label_.number;
    }

    // Takes over the label as it looks now, so that setting one field afterwards leaves the others
    // as they were. A height of 3 under a definition height of 2 gives the factor 1.5; without a
    // positive definition height the factor keeps its default.
    DESCPLACESTC Make(const OBJDESCSTC& label) const
    {
        DESCPLACESTC placement;
        placement.scaleName = database_.Texts().Add(database_.GetScaleName());
        placement.key = database_.Texts().Add(qv::PlacementKey(*label.definition));
        placement.number = static_cast<std::int16_t>(label.number);
        placement.alignment = static_cast<std::int16_t>(
            qv::AlignmentToType({label.verticalAlignment, label.horizontalAlignment}, *label.definition));
        if (label.definition->height > 0)
            placement.heightFactor = label.height / label.definition->height;
        placement.position = label.position;
        placement.angle = label.angle;
        placement.leader = label.leader;
        placement.flags.Set(LabelFlag::Shown, label.shown);
        placement.flags.Set(LabelFlag::AutomaticAngle, label.automaticAngle);
        placement.flags.Set(LabelFlag::Display, label.display);
        return placement;
    }

    // Once there is a placement, the code gives no labels of that kind any more. The other segments of the line keep
    // theirs through placements that leave everything to the code.
    void KeepFellows()
    {
        if (label_.definition->placement != LabelPlacement::EverySegment ||
            std::ranges::any_of(list_, [this](const DESCPLACESTC& placement) { return IsOfDefinition(placement); }))
            return;
        // Built from the stored object, which the edit has not touched yet. With labels numbered
        // 1, 2 and 3 and an edit of 2, placements for 1 and 3 join the list here, and Add then
        // appends the one for 2.
        for (const OBJDESCSTC& fellow : qv::BuildDescriptions(database_, object_)) {
            if (fellow.definition != label_.definition || fellow.number == label_.number)
                continue;
            DESCPLACESTC placement = Make(fellow);
            placement.position.SetNull();
            placement.angle = qv::NotSet;
            placement.alignment = 0;
            list_.push_back(placement);
        }
    }

    std::vector<DESCPLACESTC> list_;
    const CGDatabase& database_;
    const MapObject& object_;
    const OBJDESCSTC& label_;
};

// An object that is gone or a label without a definition ends as ErasedObject before the change
// runs.
template <typename Change>
CQvError ChangeLabel(CGDatabase& database, OBJHANDLE object, const OBJDESCSTC& label, Change change)
{
    const MapObject* stored = database.GetLiveObject(object);
    if (!stored || !label.definition)
        return qv::ErasedObject();
    LabelPlacements placements(database, *stored, label);
    change(placements);
    return placements.Commit(database);
}

} // namespace

CQvError UpdateSymbolPlacement(CGDatabase& database, OBJHANDLE object, const OBJSYMBSTC& symbol)
{
    const MapObject* stored = database.GetLiveObject(object);
    if (!stored || !symbol.primitive)
        return qv::ErasedObject();
    const char key = qv::PlacementKey(*symbol.primitive);
    std::vector<SYMBPLACESTC> placements = stored->Parts().symbolPlacements;
    // Earlier hiding and turning in this scale gives way to the one Hidden placement added below.
    std::erase_if(placements, [&](const SYMBPLACESTC& placement) {
        return ChangesSymbol(placement) && placement.key == key && placement.scaleName == database.GetScaleName();
    });
    placements.push_back(NewPlacement(database, SymbolKind::Hidden, key));
    return database.CommitPlacements(object, stored->Parts().descriptionPlacements, std::move(placements));
}

CQvError SetSymbolAngle(CGDatabase& database, OBJHANDLE object, const OBJSYMBSTC& symbol, std::optional<double> angle)
{
    const MapObject* stored = database.GetLiveObject(object);
    if (!stored || !symbol.primitive)
        return qv::ErasedObject();
    const SymbolKind kind = KindOfTurn(*stored, *symbol.primitive);
    const char key = qv::PlacementKey(*symbol.primitive);
    std::vector<SYMBPLACESTC> placements = stored->Parts().symbolPlacements;
    auto found = std::ranges::find_if(placements, [&](const SYMBPLACESTC& placement) {
        return placement.kind == kind && placement.key == key && placement.scaleName == database.GetScaleName();
    });
    // Inserting at end() appends and gives back a valid iterator to the new placement.
    if (found == placements.end())
        found = placements.insert(found, NewPlacement(database, kind, key));
    found->parameters[1] = angle ? GMNormalizeAngle(*angle) : qv::NotSet;
    // Must be bit 0, for the bool below turns into 1. With flags 5, an angle leaves 4; without
    // one, an upright primitive keeps 5.
    constexpr std::uint8_t upright = 1;
    found->flags = static_cast<std::uint8_t>((found->flags & ~upright) | (!angle && symbol.primitive->upright));
    return database.CommitPlacements(object, stored->Parts().descriptionPlacements, std::move(placements));
}

CQvError ResetSymbolPlacements(CGDatabase& database, OBJHANDLE object)
{
    const MapObject* stored = database.GetLiveObject(object);
    // No error here: a reset passes over objects that have nothing to reset.
    if (!stored || stored->code->presentation.primitives.empty())
        return {};
    std::vector<SYMBPLACESTC> placements = stored->Parts().symbolPlacements;
    // Placements of every kind go, not just those that ChangesSymbol names.
    const std::size_t gone = std::erase_if(
        placements, [&](const SYMBPLACESTC& placement) { return placement.scaleName == database.GetScaleName(); });
    if (gone == 0) // whoever chose all objects has not changed them all
        return database.CheckObjectRights(*stored, CodeRight::Edit);
    return database.CommitPlacements(object, stored->Parts().descriptionPlacements, std::move(placements));
}

qv::Result<std::size_t> CopyObjectDesc(CGDatabase& database, OBJHANDLE object, const OBJDESCSTC& label,
                                       const CQvPoint2& position)
{
    // The label may belong to what the map derives anew after the change.
    const CODEDESCSTC* definition = label.definition;
    const int number = label.number;
    const CQvPoint2 place = position;
    const CQvError error = ChangeLabel(database, object, label, [&](LabelPlacements& placements) {
        // Fixes the original where it stands; with a placement for the copy alone, the code would
        // no longer give the original. It is a statement of its own because Add may move the list
        // and end the reference.
        placements.FindOrAdd().position = label.position;
        placements.Add().position = place;
    });
    if (error.IsError())
        return error;
    // Built anew from the committed object. The copy is known by its definition, number and exact
    // position; without a match the result is the number of labels.
    const std::vector<OBJDESCSTC> labels = qv::BuildDescriptions(database, *database.GetLiveObject(object));
    const auto copy = std::ranges::find_if(labels, [&](const OBJDESCSTC& made) {
        return made.definition == definition && made.number == number && made.position == place;
    });
    return static_cast<std::size_t>(copy - labels.begin());
}

CQvError SetDescPosition(CGDatabase& database, OBJHANDLE object, const OBJDESCSTC& label, const CQvPoint2& position)
{
    return ChangeLabel(database, object, label,
                       [&](LabelPlacements& placements) { placements.FindOrAdd().position = position; });
}

CQvError SetDescSecondPoint(CGDatabase& database, OBJHANDLE object, const OBJDESCSTC& label, const CQvPoint2& leader)
{
    return ChangeLabel(database, object, label,
                       [&](LabelPlacements& placements) { placements.FindOrAdd().leader = leader; });
}

CQvError SetDescAngle(CGDatabase& database, OBJHANDLE object, const OBJDESCSTC& label, std::optional<double> angle)
{
    return ChangeLabel(database, object, label, [&](LabelPlacements& placements) {
        // Turned as a copy, because FindOrAdd searches by the position of the label as it was
        // given. Angle, alignment and automatic flag are then taken over together, so that they
        // agree.
        OBJDESCSTC turned = label;
        qv::TurnLabel(turned, angle);
        DESCPLACESTC& placement = placements.FindOrAdd();
        placement.angle = turned.angle;
        placement.alignment = static_cast<std::int16_t>(
            qv::AlignmentToType({turned.verticalAlignment, turned.horizontalAlignment}, *label.definition));
        placement.flags.Set(LabelFlag::AutomaticAngle, turned.automaticAngle);
    });
}

CQvError DeleteObjectDesc(CGDatabase& database, OBJHANDLE object, const OBJDESCSTC& label)
{
    return ChangeLabel(database, object, label, [](LabelPlacements& placements) { placements.Delete(); });
}

CQvError ResetDescPlacements(CGDatabase& database, OBJHANDLE object)
{
    const MapObject* stored = database.GetLiveObject(object);
    if (!stored || stored->code->presentation.descriptions.empty())
        return {};
    std::vector<DESCPLACESTC> placements = stored->Parts().descriptionPlacements;
    // Also takes placements with a second name, which the edits of single labels pass over.
    const std::size_t gone = std::erase_if(
        placements, [&](const DESCPLACESTC& placement) { return placement.scaleName == database.GetScaleName(); });
    // With nothing to remove there is no commit, but missing rights are still reported.
    if (gone == 0)
        return database.CheckObjectRights(*stored, CodeRight::Edit);
    return database.CommitPlacements(object, std::move(placements), stored->Parts().symbolPlacements);
}
