// The records of the code register: what a map standard knows of its objects.
//
// A code has three layers. The catalogue never changes after a load; the settings belong to the user; the
// presentation belongs to one map scale and is replaced as a whole when the scale changes.
#pragma once

#include "core/register/symbol.h"
#include "core/register/systemfields.h"
#include "qvcommon/base/colour.h"
#include "qvcommon/base/flags.h"
#include "qvcommon/report/qvdescriptionformat.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

struct CODESTC;
struct TABLESTC;

enum class CodeType : std::uint8_t
{
    None = 0,
    Point = 1,
    Line = 2,
    Area = 4,
    Info = 8, // no geometry
    Text = 16,
    Vertex = 64, // the plain points that lines and areas share
};
QV_FLAG_OPERATORS(CodeType)
using CodeTypes = qv::Flags<CodeType>;

// What a line or area of a code may look like; other bits are kept as read.
enum class CodeFlag : std::uint32_t
{
    EdgesPrimary = 0x1,
    PlainPrimary = 0x2,
    Arcs = 0x4,
    Gaps = 0x8,
    PrimaryList = 0x20,
    SingleVertex = 0x100,
    EdgesVisible = 0x400,
    PlainVisible = 0x800,
    OneHole = 0x1000,
    OneOuterContour = 0x2000,
    EdgeRules = 0x10000,
    NoGeometry = 0x20000,
    Directional = 0x100000, // drawn from the primary vertex list when that is not empty
    Blanking = 0x40000000,  // drawn below everything else
    FromSystemFile = 0x80000000,
};
QV_FLAG_OPERATORS(CodeFlag)
using CodeFlags = qv::Flags<CodeFlag>;

enum class CodeRight : std::uint32_t
{
    Insert = 0x01000000,
    Edit = 0x02000000,
    Remove = 0x04000000,
    Erase = 0x08000000,
    Further1 = 0x10000000,
    Further2 = 0x20000000,
};
QV_FLAG_OPERATORS(CodeRight)
using CodeRights = qv::Flags<CodeRight>;

enum class FieldType : std::uint8_t
{
    Text = 1,
    List = 2,
    Real = 3,
    Integer = 4,
    Date = 5,
    ParcelNumber = 6,
    DateTime = 7,
    Digits = 8,
    Dictionary = 9, // values come from the addresses or other objects of the job; the name ends in ".n"
};

enum class FieldFlag : std::uint16_t
{
    NotOffered = 0x01,
    Required = 0x02,
    RequiredWithWarning = 0x04,
    NotEditable = 0x08,
    KeptOnClearing = 0x10,
    OfTable = 0x20,
    ListByDescription = 0x40,
    YesNo = 0x80,
    NilReasons = 0x100,
};
QV_FLAG_OPERATORS(FieldFlag)
using FieldFlags = qv::Flags<FieldFlag>;

struct FIELDVALUESTC
{
    std::string value;
    std::optional<std::string> parentValue; // the value applies only while the parent field has this one
    std::string description;
    std::string shortForm;
};

struct FIELDDEFSTC
{
    std::string name;
    std::string parentField;
    int order = 20000;
    FieldType type = FieldType::Text;
    std::vector<FIELDVALUESTC> values;
    FieldFlags flags;
    std::string label;
    std::string group;     // a repeatable group of fields; empty for none
    int groupPosition = 1; // 4: a required field that ends its group
    int unit = 0;
    int decimals = 0;
    int kind = 0; // 1: a parcel identifier
    double minimum = 0;
    double maximum = 0;
    int maximumLength = 0;
    CQvDescriptionFormat displayTemplate;
    bool isUnknown = false; // the set lacks it: see CGCodeRegister::GetUnknownField
};

struct ADDCODESTC
{
    int kind = 0; // 1: the layer of the DXF export
    std::string code;
    std::string description;
};

// Where a label stands as long as nobody moved it.
enum class LabelPlacement : int
{
    LabelPoint = 1,
    SecondLabelPoint = 2, // of a line
    FirstSegment = 3,     // at its start
    LastSegment = 4,      // at its end
    MiddleOfFirstSegment = 5,
    Nowhere = 6,
    EverySegment = 15 // a label for each
};

// How a label is turned there, and which way its offset goes.
enum class LabelTurn : int
{
    Along = 1,
    Level = 2,
    AlongWithoutOffset = 3,
    AlongNeverFlipped = 4, // even if it stands upside down
    Upwards = 5,
    Across = 6
};

// One label of a code. Measures are metres of ground in the current scale.
struct CODEDESCSTC
{
    enum class Flag : std::uint8_t
    {
        Shown = 0x01,
        UpperCase = 0x04,
        ShownByDefault = 0x08,
        ShownNow = 0x80
    };

    std::string attribute; // "0.0": the name of the object
    std::string label;
    int horizontalAlignment = 0;
    int verticalAlignment = 0;
    double offsetX = 0;
    double offsetY = 0;
    LabelPlacement placement = LabelPlacement::LabelPoint;
    LabelTurn turn = LabelTurn::Level;
    double height = 1.5;
    qv::Flags<Flag> flags;
    qv::Colour colour = qv::InheritedColour;
    CQvDescriptionFormat format;
};
QV_FLAG_OPERATORS(CODEDESCSTC::Flag)

// Where the symbols of a code stand.
enum class SymbolPlacement : std::uint32_t
{
    LabelPoint = 0x1,
    Start = 0x2,
    End = 0x4,
    EveryVertex = 0x8,
    AlongLine = 0x10,
    BothSides = 0x40,
    LongestSegment = 0x80,
    InnerVertices = 0x200,
    TurnedArea = 0x400,
    Band = 0x800,
    Fill = 0x1000,
};
QV_FLAG_OPERATORS(SymbolPlacement)
using SymbolPlacements = qv::Flags<SymbolPlacement>;

struct FillGrid
{
    double offsetX = 0;
    double offsetY = 0;
    double stepX = 0;
    double stepY = 0;
};

struct CODEPRIMITIVESTC
{
    int key = 0;
    CQvDescriptionFormat symbol; // gives the name
    SymbolPlacements placement;
    bool upright = false;
    bool rotatable = false; // may be turned by hand
    int parameter = 0;
    double spacing = 0; // metres of ground
    int scaling = 0;
    std::uint32_t lineStyle = 0; // for a symbol row, the edges it follows
    std::optional<FillGrid> grid;
};

// One line style of a code.
struct CODELINESTC
{
    const LINEPATTERNDEFSTC* pattern = nullptr; // none: solid, unless the format names one
    CQvDescriptionFormat patternFormat;         // names the pattern for each object
    double offset = 0;                          // metres of ground, to the right of the line
    qv::Colour colour = qv::InheritedColour;
    double width = 0; // millimetres of paper
    std::uint32_t style = 0;
};

struct CodeSettings
{
    CodeRights rights;
    bool visible = true;
    bool descriptionsVisible = true;
    qv::Colour colour;
    CQvDescriptionFormat nameFormat; // empty: objects have no name
};

struct CodePresentation
{
    int drawingOrder = 0;
    std::uint32_t display = 1; // bit 0 clear: an area hides what lies beneath it
    std::vector<CODEDESCSTC> descriptions;
    std::vector<CODEPRIMITIVESTC> primitives;
    std::vector<CODELINESTC> lines;
};

struct CODESTC
{
    // Catalogue
    int number = 0;
    std::string name;
    std::string description;
    std::string space; // objects from the centre change only to codes of the same space
    CodeType type = CodeType::None;
    int codeClass = 0; // 1 end points of networks, 2 conduits, 3 protected, 4 heights
    CodeFlags flags;
    CQvDescriptionFormat colourFormat; // gives a number; -1 or empty: the colour of the code
    double width = 0;                  // millimetres of paper
    const TABLESTC* table = nullptr;
    std::vector<FIELDDEFSTC> fields; // own fields in their order
    std::vector<int> vertexCodes;
    std::vector<ADDCODESTC> additionalCodes;

    CodeSettings settings;
    CodePresentation presentation;
};

struct CATEGORYSTC
{
    std::string name;
    std::string description;
    std::vector<const TABLESTC*> tables;
};

struct TABLESTC
{
    std::string name;
    std::string identifier; // in exchange files; empty only for the table of all groups
    std::string description;
    std::vector<FIELDDEFSTC> fields; // those of the table, and one of each name of its codes
    std::vector<const CODESTC*> codes;
    CodeTypes codeTypes; // of its codes, joined
    int kind = 1;        // 2: objects know their map sheet
    const CATEGORYSTC* category = nullptr;
};

// How many partners a side of a relation takes.
enum class HowMany : std::uint8_t
{
    Any = 1,
    AtMostOne = 2,
    ExactlyOne = 3,
    AtLeastOne = 4
};

struct RELATIONSTC
{
    enum class Flag : std::uint32_t
    {
        FirstExempt = 0x80,
        SecondExempt = 0x100,
        SecondNilReasons = 0x200,
        FirstNilReasons = 0x400
    };

    std::string name;
    std::string secondName;
    std::string thirdName;
    std::string fourthName;
    std::uint32_t bits = 9;
    std::vector<const CODESTC*> firstCodes;
    std::vector<const CODESTC*> secondCodes;
    bool isUnknown = false; // the set lacks it: see CGCodeRegister::GetUnknownRelation

    HowMany FirstSide() const { return static_cast<HowMany>(bits & 7); }
    HowMany SecondSide() const { return static_cast<HowMany>(bits >> 3 & 7); }
    bool Has(Flag flag) const { return (bits & static_cast<std::uint32_t>(flag)) != 0; }
};
