// Names, flags and list entries of map objects.
#pragma once

#include "core/database/textpool.h"
#include "core/register/codes.h"
#include "qvcommon/base/flags.h"
#include "qvcommon/base/hash.h"
#include "qvcommon/base/qvpoint.h"

#include <cstdint>
#include <limits>

enum class ObjectKind : std::uint8_t
{
    None = 0,
    Info = 1,  // no geometry
    Point = 2, // points, texts and the vertex points of lines and areas
    Line = 3,
    Area = 4,
};

constexpr ObjectKind CodeTypeToKind(CodeType type)
{
    switch (type) {
    case CodeType::Info:
        return ObjectKind::Info;
    case CodeType::Point:
    case CodeType::Text:
    case CodeType::Vertex:
        return ObjectKind::Point;
    case CodeType::Line:
        return ObjectKind::Line;
    case CodeType::Area:
        return ObjectKind::Area;
    case CodeType::None:
        break;
    }
    return ObjectKind::None;
}

// Names one record as long as the job is open: its index in the table of its kind, times 16, plus the kind.
class OBJHANDLE
{
public:
    constexpr OBJHANDLE() = default; // no object
    constexpr OBJHANDLE(ObjectKind kind, std::uint32_t index) : value_(index << 4 | static_cast<std::uint32_t>(kind)) {}
    // As files and messages carry it.
    static constexpr OBJHANDLE FromValue(std::uint32_t value)
    {
        OBJHANDLE handle;
        handle.value_ = value;
        return handle;
    }

    constexpr ObjectKind Kind() const { return static_cast<ObjectKind>(value_ & 15); }
    constexpr std::uint32_t Index() const { return value_ >> 4; }
    constexpr std::uint32_t Value() const { return value_; }
    explicit constexpr operator bool() const { return value_ != 0; }
    // Table order: by kind, then by index.
    friend constexpr bool operator==(OBJHANDLE, OBJHANDLE) = default;
    friend constexpr auto operator<=>(OBJHANDLE a, OBJHANDLE b)
    {
        return a.Kind() != b.Kind() ? a.Kind() <=> b.Kind() : a.Index() <=> b.Index();
    }

private:
    std::uint32_t value_ = 0;
};

template <>
struct std::hash<OBJHANDLE>
{
    std::size_t operator()(OBJHANDLE handle) const noexcept { return qv::MixInto(0, handle.Value()) >> 16; }
};

enum class ObjectFlag : std::uint32_t
{
    Erased = 0x1,
    Selected = 0x2,
    Entered = 0x8,      // made in this program, so it has no original version
    EdgeLengths = 0x10, // the map shows the lengths of its edges
    Changed = 0x80,
    ChangedExported = 0x100,
    Accepted = 0x200,        // the centre took the exported change
    RelationChanged = 0x400, // by an edit of another object
    RelationChangedExported = 0x800,
    Original = 0x1000, // a hidden copy from before the first change
    Graphic = 0x2000,  // only labels or symbols were moved
    GraphicExported = 0x4000,
};
QV_FLAG_OPERATORS(ObjectFlag)
using ObjectFlags = qv::Flags<ObjectFlag>;

inline constexpr ObjectFlags AnyChange = ObjectFlag::Changed | ObjectFlag::RelationChanged | ObjectFlag::Graphic;

// One vertex of a line or area: a point of the point table and what begins there.
struct VERTSTC
{
    std::uint32_t point = 0; // index in the point table
    VertexFlags flags;

    friend constexpr bool operator==(const VERTSTC&, const VERTSTC&) = default;
};

// A value of an object. Numbers are in the base unit of the field; occurrences count the repetitions of a group.
struct ATTRVALSTC
{
    const FIELDDEFSTC* field = nullptr;
    qv::PooledText value;
    qv::PooledText description; // only of values chosen from a list
    std::uint32_t occurrence = 0;
};

enum class NILREASON : std::uint8_t
{
    None = 0,
    Inapplicable = 1,
    Missing = 2,
    Template = 3,
    Unknown = 4,
    Withheld = 5,
};

// Why a value or a relation is missing; exactly one of field and relation is set.
struct NILREASONSTC
{
    const FIELDDEFSTC* field = nullptr;
    const RELATIONSTC* relation = nullptr;
    std::uint32_t occurrence = 0;
    NILREASON reason = NILREASON::None;
};

struct OBJRELSTC
{
    const RELATIONSTC* relation = nullptr;
    OBJHANDLE other;
    bool otherIsFirst = false; // this object then is the relation's second one

    friend bool operator==(const OBJRELSTC&, const OBJRELSTC&) = default;
};

// What the user, or a file, changed of one label in one map scale. Unset numbers are qv::NotSet.
struct DESCPLACESTC
{
    enum class Flag : std::uint16_t
    {
        Shown = 0x0001,
        AutomaticAngle = 0x0080,
        Display = 0x0100
    };

    qv::PooledText scaleName;
    qv::PooledText secondName; // entries with one are kept for files, but not used
    qv::PooledText key;        // the attribute name of the code's label
    std::int16_t number = 0;   // the segment, for labels that repeat along a line
    std::int16_t alignment = 0;
    double heightFactor = qv::NotSet;
    CQvPoint2 position;
    double angle = qv::NotSet;
    CQvPoint2 leader; // where a line from the label ends
    qv::Flags<Flag> flags;
};
QV_FLAG_OPERATORS(DESCPLACESTC::Flag)

// What the user, or a file, changed of one symbol in one map scale.
struct SYMBPLACESTC
{
    enum class Kind : std::int32_t
    {
        Hidden = 1,
        DisplayFlag = 3,
        Moved = 4,
        MovedSingleVertex = 7,
        OwnPrimitives = 8, // in this scale the object is drawn from its own primitives
    };

    qv::PooledText scaleName;
    Kind kind = Kind::Moved;
    char key = 0; // tells the code's symbol
    CQvPoint2 position;
    double parameters[5] = {qv::NotSet, qv::NotSet, qv::NotSet, qv::NotSet, qv::NotSet}; // the second is the angle
    std::uint8_t flags = 0; // 1 upright, 2 the value of the display flag
    std::int32_t spare = 0;
};
