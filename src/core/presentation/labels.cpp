#include "core/presentation/labels.h"

#include "core/attributes/objectdescformat.h"
#include "core/presentation/labelanchors.h"
#include "core/presentation/maptexts.h"
#include "core/register/alignments.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <array>
#include <utility>

namespace qv {

namespace {

constexpr int PerSegment = 15;

using Flag = CODEDESCSTC::Flag;

// What is left of a text is right of it when it is turned round.
int OtherEnd(int horizontalAlignment)
{
    return alignments::Left + alignments::Right - std::clamp(horizontalAlignment, alignments::Left, alignments::Right);
}

class LabelBuilder
{
public:
    LabelBuilder(const CGDatabase& database, const MapObject& object)
        : database_(database), object_(object), anchors_(database, object)
    {
    }

    std::vector<OBJDESCSTC> Build()
    {
        for (const DESCPLACESTC& placement : object_.Parts().descriptionPlacements)
            if (placement.scaleName == database_.GetScaleName() && placement.secondName.IsEmpty())
                AddPlaced(placement);
        for (OBJDESCSTC& label : labels_)
            if (label.position.IsNull())
                PlaceByCode(label);
        const std::size_t placed = labels_.size();
        for (const CODEDESCSTC& definition : object_.code->presentation.descriptions) {
            const auto end = labels_.begin() + static_cast<std::ptrdiff_t>(placed);
            const bool isPlaced = std::any_of(labels_.begin(), end,
                                              [&](const OBJDESCSTC& label) { return label.definition == &definition; });
            if (definition.flags.Has(Flag::ShownNow) && !isPlaced)
                AddByCode(definition);
        }
        return std::move(labels_);
    }

private:
    std::string TextOf(const CODEDESCSTC& definition, double segmentLength) const
    {
        std::string text = FormatObject(database_, object_, definition.format, 0, segmentLength).value;
        if (text.size() > LongestMapText)
            text.resize(LongestMapText);
        return definition.flags.Has(Flag::UpperCase) ? ToUpper(text) : text;
    }

    void AddPlaced(const DESCPLACESTC& placement)
    {
        const CODEDESCSTC* definition = FindLabelDefinition(database_, object_, placement.key);
        if (!definition)
            return;
        OBJDESCSTC label;
        label.definition = definition;
        label.number = placement.number;
        const LabelAlignment alignment = AlignmentFromType(placement.alignment, *definition);
        label.verticalAlignment = alignment.vertical;
        label.horizontalAlignment = alignment.horizontal;
        label.position = placement.position;
        label.angle = IsSet(placement.angle) ? placement.angle : East;
        label.leader = placement.leader;
        label.height = definition->height * (IsSet(placement.heightFactor) ? placement.heightFactor : 1);
        const LabelSegment* segment =
            definition->placement == PerSegment ? anchors_.FindSegment(placement.number) : nullptr;
        label.text = TextOf(*definition, segment ? segment->length : 0);
        label.shown = placement.flags.Has(DESCPLACESTC::Flag::Shown);
        label.automaticAngle = placement.flags.Has(DESCPLACESTC::Flag::AutomaticAngle);
        label.display = placement.flags.Has(DESCPLACESTC::Flag::Display);
        labels_.push_back(std::move(label));
    }

    void AddByCode(const CODEDESCSTC& definition)
    {
        OBJDESCSTC label;
        label.definition = &definition;
        label.verticalAlignment = definition.verticalAlignment;
        label.horizontalAlignment = definition.horizontalAlignment;
        label.angle = East;
        label.height = definition.height;
        label.automaticAngle = definition.offsetMode == 2;
        label.display = definition.flags.Has(Flag::Shown);
        if (definition.placement != PerSegment) {
            label.text = TextOf(definition, 0);
            if (!label.text.empty())
                PlaceByCode(label);
            labels_.push_back(std::move(label));
            return;
        }
        for (const LabelSegment& segment : anchors_.Segments()) {
            OBJDESCSTC& made = labels_.emplace_back(label);
            made.number = segment.index;
            made.text = TextOf(definition, segment.length);
            if (!made.text.empty())
                PlaceByCode(made);
        }
    }

    void PlaceByCode(OBJDESCSTC& label) const
    {
        const CODEDESCSTC& definition = *label.definition;
        const LabelAnchor anchor = anchors_.Find(definition.placement, label.number);
        if (anchor.position.IsNull())
            return;
        double angle = anchor.angle;
        if (definition.offsetMode == 6)
            angle += Pi / 2;
        const bool isTurned = FlipDescAngle(definition, angle);
        double up = definition.offsetX;
        double along = definition.offsetY;
        if (isTurned) {
            label.horizontalAlignment = OtherEnd(label.horizontalAlignment);
            along = -along;
        }
        // A label beside an edge stays on the same side of the area, whichever way the outline runs.
        if (definition.placement == 5 && anchors_.Direction() == (isTurned ? 1 : -1)) {
            if (label.verticalAlignment >= alignments::Top)
                label.verticalAlignment = alignments::Top + alignments::Baseline - label.verticalAlignment;
            up = -up;
        }
        label.position = anchor.position;
        switch (definition.offsetMode) {
        case 2:
            angle = East;
            break;
        case 5:
            angle = 0;
            break;
        case 1:
        case 4:
        case 6:
            break;
        default:
            up = along = 0;
        }
        label.angle = angle;
        label.position.x += up * std::sin(angle) + along * std::cos(angle);
        label.position.y += along * std::sin(angle) - up * std::cos(angle);
    }

    const CGDatabase& database_;
    const MapObject& object_;
    LabelAnchors anchors_;
    std::vector<OBJDESCSTC> labels_;
};

struct AlignmentType
{
    int type;
    int vertical, horizontal; // 0: that of the code
};
// Several numbers mean the same in files; the first one is written.
constexpr std::array<AlignmentType, 20> AlignmentTypes = {{
    {0, 0, 0},  {1, 3, 1},  {2, 3, 2},  {3, 3, 3},  {4, 2, 1},  {5, 2, 2},  {6, 2, 3},
    {7, 1, 1},  {8, 1, 2},  {9, 1, 3},  {10, 1, 1}, {11, 1, 2}, {12, 1, 3}, {15, 0, 1},
    {16, 0, 2}, {17, 0, 3}, {20, 3, 0}, {21, 2, 0}, {22, 1, 0}, {23, 1, 0},
}};

} // namespace

std::string_view PlacementKey(const CODEDESCSTC& definition)
{
    constexpr std::size_t longest = 15;
    return std::string_view(definition.attribute).substr(0, longest);
}

const CODEDESCSTC* FindLabelDefinition(const CGDatabase& database, const MapObject& object, std::string_view key)
{
    if (const CODEDESCSTC* definition = database.GetRegister().GetCodeDescDef(key, object.code))
        return definition;
    const std::vector<CODEDESCSTC>& definitions = object.code->presentation.descriptions;
    const auto found = std::ranges::find(definitions, key, PlacementKey);
    return found == definitions.end() ? nullptr : &*found;
}

LabelAlignment AlignmentFromType(int type, const CODEDESCSTC& definition)
{
    const auto found = std::ranges::find(AlignmentTypes, type, &AlignmentType::type);
    const AlignmentType entry = found == AlignmentTypes.end() ? AlignmentType() : *found;
    return {entry.vertical ? entry.vertical : definition.verticalAlignment,
            entry.horizontal ? entry.horizontal : definition.horizontalAlignment};
}

int AlignmentToType(const LabelAlignment& alignment, const CODEDESCSTC& definition)
{
    const int vertical = alignment.vertical == definition.verticalAlignment ? 0 : alignment.vertical;
    const int horizontal = alignment.horizontal == definition.horizontalAlignment ? 0 : alignment.horizontal;
    const auto found = std::ranges::find_if(AlignmentTypes, [&](const AlignmentType& entry) {
        return entry.vertical == vertical && entry.horizontal == horizontal;
    });
    return found == AlignmentTypes.end() ? 0 : found->type;
}

bool FlipDescAngle(const CODEDESCSTC& definition, double& angle)
{
    if (definition.offsetMode == 3 || definition.offsetMode == 4 || !IsSet(angle) || (angle >= 0 && angle < Pi))
        return false;
    angle += angle < 0 ? Pi : -Pi;
    return true;
}

void TurnLabel(OBJDESCSTC& label, std::optional<double> angle)
{
    label.automaticAngle = !angle;
    label.angle = angle.value_or(East);
    if (!angle) {
        label.verticalAlignment = label.definition->verticalAlignment;
        label.horizontalAlignment = label.definition->horizontalAlignment;
    } else if (FlipDescAngle(*label.definition, label.angle)) {
        label.horizontalAlignment = OtherEnd(label.horizontalAlignment);
    }
}

std::vector<OBJDESCSTC> BuildDescriptions(const CGDatabase& database, const MapObject& object)
{
    if (!object.code || object.Kind() == ObjectKind::Info || object.code->presentation.descriptions.empty())
        return {};
    return LabelBuilder(database, object).Build();
}

} // namespace qv
