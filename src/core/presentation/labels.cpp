/*
 * Collects the labels of an object from two sources: placements stored with it for the current
 * scale, and definitions of its code that no stored placement has used. Stored ones come first and
 * keep their position, angle and alignment; where the position is unset, the code places them like
 * its own. Placing takes an anchor from the geometry, turns the text upright, corrects side and
 * alignment, and shifts by the offsets. The remaining functions translate keys and alignments
 * between stored placements and definitions, and turn single labels.
 */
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

using Flag = CODEDESCSTC::Flag;
namespace at = alignments;

// What is left of a text is right of it when it is turned round.
int OtherEnd(int horizontalAlignment)
{
    // The sum mirrors the value: left gives right and right gives left. A value out of range is
    // first brought to the nearer end.
    return at::Left + at::Right - std::clamp(horizontalAlignment, at::Left, at::Right);
}

// Good for one call of Build, which gives its labels away.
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
        // Only the stored labels are searched below. The end is fetched anew in each round, since
        // adding labels may move the vector.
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
        // Cut in bytes, before the change to upper case.
        if (text.size() > LongestMapText)
            text.resize(LongestMapText);
        return definition.flags.Has(Flag::UpperCase) ? ToUpper(text) : text;
    }

    void AddPlaced(const DESCPLACESTC& placement)
    {
        const CODEDESCSTC* definition = FindLabelDefinition(database_, object_, placement.key);
        // A placement whose key fits no definition gives no label.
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
        // The factor multiplies the height of the code: 2 with a factor of 1.5 gives 3.
        label.height = definition->height * (IsSet(placement.heightFactor) ? placement.heightFactor : 1);
        // For labels of segments the stored number is the index of the segment. If there is none
        // by now, the label stays and its text is made with the length 0.
        const LabelSegment* segment =
            definition->placement == LabelPlacement::EverySegment ? anchors_.FindSegment(placement.number) : nullptr;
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
        label.automaticAngle = definition.turn == LabelTurn::Level;
        label.display = definition.flags.Has(Flag::Shown);
        if (definition.placement != LabelPlacement::EverySegment) {
            label.text = TextOf(definition, 0);
            // A label without text is still returned, but its position stays unset.
            if (!label.text.empty())
                PlaceByCode(label);
            labels_.push_back(std::move(label));
            return;
        }
        for (const LabelSegment& segment : anchors_.Segments()) {
            // A copy of the common values for each segment. The reference holds only until the
            // next one is added, so the label is finished within the round.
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
        // Without an anchor the label keeps its unset position, its angle and its alignment.
        if (anchor.position.IsNull())
            return;
        double angle = anchor.angle;
        // Before the flip, which has to judge the direction of the text and not that of the line.
        if (definition.turn == LabelTurn::Across)
            angle += Pi / 2;
        const bool isTurned = FlipDescAngle(definition, angle);
        double up = definition.offsetX;
        double along = definition.offsetY;
        // Turning the text reverses its direction, so the distance along it changes its sign to
        // reach the same spot on the ground.
        if (isTurned) {
            label.horizontalAlignment = OtherEnd(label.horizontalAlignment);
            along = -along;
        }
        // A label beside an edge stays on the same side of the area, whichever way the outline runs.
        if (definition.placement == LabelPlacement::MiddleOfFirstSegment &&
            anchors_.Direction() == (isTurned ? 1 : -1)) {
            // Mirrors top and baseline, like the offset. Values below Top are left as they are.
            if (label.verticalAlignment >= alignments::Top)
                label.verticalAlignment = alignments::Top + alignments::Baseline - label.verticalAlignment;
            up = -up;
        }
        label.position = anchor.position;
        switch (definition.turn) {
        case LabelTurn::Level:
            angle = East;
            break;
        case LabelTurn::Upwards:
            angle = 0;
            break;
        case LabelTurn::Along:
        case LabelTurn::AlongNeverFlipped:
        case LabelTurn::Across:
            break;
        // The other turns keep the angle found above but stand on the anchor itself.
        default:
            up = along = 0;
        }
        label.angle = angle;
        // `up` goes square to the text and `along` with it. At East, 2 up and 3 along add 2 to x
        // and 3 to y; at angle 0 they add 3 to x and take 2 from y.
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
    int type = 0;
    int vertical = at::ByCode;
    int horizontal = at::ByCode;
};
// Several numbers mean the same in files; the first one is written.
constexpr std::array<AlignmentType, 20> alignmentTypes = {{
    {0, at::ByCode, at::ByCode},  {1, at::Top, at::Left},       {2, at::Top, at::Centre},
    {3, at::Top, at::Right},      {4, at::Middle, at::Left},    {5, at::Middle, at::Centre},
    {6, at::Middle, at::Right},   {7, at::Bottom, at::Left},    {8, at::Bottom, at::Centre},
    {9, at::Bottom, at::Right},   {10, at::Bottom, at::Left},   {11, at::Bottom, at::Centre},
    {12, at::Bottom, at::Right},  {15, at::ByCode, at::Left},   {16, at::ByCode, at::Centre},
    {17, at::ByCode, at::Right},  {20, at::Top, at::ByCode},    {21, at::Middle, at::ByCode},
    {22, at::Bottom, at::ByCode}, {23, at::Bottom, at::ByCode},
}};

} // namespace

// Attributes that agree in their first 15 characters share a key, and the search by key takes the
// first of them.
std::string_view PlacementKey(const CODEDESCSTC& definition)
{
    constexpr std::size_t longest = 15;
    return std::string_view(definition.attribute).substr(0, longest);
}

// Asks the register first and then compares shortened keys among the definitions of the object's
// code. The object must have a code. The result may be null and belongs to the register.
const CODEDESCSTC* FindLabelDefinition(const CGDatabase& database, const MapObject& object, std::string_view key)
{
    if (const CODEDESCSTC* definition = database.GetRegister().GetCodeDescDef(key, object.code))
        return definition;
    const std::vector<CODEDESCSTC>& definitions = object.code->presentation.descriptions;
    const auto found = std::ranges::find(definitions, key, [](const CODEDESCSTC& one) { return PlacementKey(one); });
    return found == definitions.end() ? nullptr : &*found;
}

LabelAlignment AlignmentFromType(int type, const CODEDESCSTC& definition)
{
    const auto found = std::ranges::find(alignmentTypes, type, &AlignmentType::type);
    // An unknown number, such as 13, leaves both directions to the definition.
    const AlignmentType entry = found == alignmentTypes.end() ? AlignmentType() : *found;
    return {entry.vertical == at::ByCode ? definition.verticalAlignment : entry.vertical,
            entry.horizontal == at::ByCode ? definition.horizontalAlignment : entry.horizontal};
}

// The reverse of AlignmentFromType. What equals the definition is written as by code and so
// follows it later. With middle and left in the definition, middle and right becomes 17, which
// reads back as the same pair.
int AlignmentToType(const LabelAlignment& alignment, const CODEDESCSTC& definition)
{
    const int vertical = alignment.vertical == definition.verticalAlignment ? at::ByCode : alignment.vertical;
    const int horizontal = alignment.horizontal == definition.horizontalAlignment ? at::ByCode : alignment.horizontal;
    const auto found = std::ranges::find_if(alignmentTypes, [&](const AlignmentType& entry) {
        return entry.vertical == vertical && entry.horizontal == horizontal;
    });
    // A pair that the table lacks is written as 0, and both directions then come from the
    // definition.
    return found == alignmentTypes.end() ? 0 : found->type;
}

// Brings the angle into the half circle from 0 to below Pi, where text is upright: 270 degrees
// becomes 90, and so does -90. It adds or takes half a turn once, which suffices from -Pi to below
// 2 Pi. When it returns true, the caller has to swap the horizontal alignment.
bool FlipDescAngle(const CODEDESCSTC& definition, double& angle)
{
    if (definition.turn == LabelTurn::AlongWithoutOffset || definition.turn == LabelTurn::AlongNeverFlipped ||
        !IsSet(angle) || (angle >= 0 && angle < Pi))
        return false;
    angle += angle < 0 ? Pi : -Pi;
    return true;
}

void TurnLabel(OBJDESCSTC& label, std::optional<double> angle)
{
    label.automaticAngle = !angle;
    label.angle = angle.value_or(East);
    // Back to automatic also means back to the alignment of the code, which drops earlier swaps. A
    // given angle keeps the alignment, except that the ends change places when the text is
    // flipped.
    if (!angle) {
        label.verticalAlignment = label.definition->verticalAlignment;
        label.horizontalAlignment = label.definition->horizontalAlignment;
    } else if (FlipDescAngle(*label.definition, label.angle)) {
        label.horizontalAlignment = OtherEnd(label.horizontalAlignment);
    }
}

std::vector<OBJDESCSTC> BuildDescriptions(const CGDatabase& database, const MapObject& object)
{
    // The builder reads the code without asking, so an object without one must stop here.
    if (!object.code || object.Kind() == ObjectKind::Info || object.code->presentation.descriptions.empty())
        return {};
    return LabelBuilder(database, object).Build();
}

} // namespace qv
