// The drawing of the job: free elements that belong to no object (imported drawings, frames, construction
// lines), with their layers, blocks and line patterns.
//
// What an element points to belongs to the drawing too: definitions of the register go with the map scale.
#pragma once

#include "core/register/alignments.h"
#include "core/register/symbol.h"
#include "qvcommon/base/colour.h"
#include "qvcommon/base/qvpoint.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace qv {

// Marks only help the eye: nobody saves a job because of them, or misses them in a file.
inline constexpr std::string_view MarkLayer = "Zaznaczenie";
inline constexpr std::string_view SheetFrameLayer = "Ramka sekcyjna";

} // namespace qv

struct PrimitiveLayer
{
    std::string name;
    bool visible = true;
};

struct CPrimElement
{
    qv::Colour colour;
    const PrimitiveLayer* layer = nullptr;
};

struct CPrimPolyline : CPrimElement
{
    enum class Kind : std::uint8_t
    {
        Straight = 1,
        Directional = 2, // with arrows
        Smooth = 3
    };

    QvPoints3 points;
    Kind kind = Kind::Straight;
    double width = -1; // millimetres of paper; negative: pixels
    const LINEPATTERNDEFSTC* pattern = nullptr;
};

struct CPrimText : CPrimElement
{
    std::string text; // at most 63 characters
    CQvPoint2 position;
    double height = 1.5;
    double angle = 0;
    int verticalAlignment = qv::alignments::Baseline;
    int horizontalAlignment = qv::alignments::Left;
};

struct CPrimPoint : CPrimElement
{
    int style = 0;
    CQvPoint2 position;
};

struct CPrimBlock : CPrimElement
{
    int style = 0;
    CQvPoint2 position;
    const def_symbol* block = nullptr;
    int style2 = 0;
    double angle = 0;
    double scaleX = 1;
    double scaleY = 1;
};

// Names one element as long as it lives: its index, times 16, plus its kind; 0 is none.
class PRIMHANDLE
{
public:
    enum class Kind : std::uint8_t
    {
        None = 0,
        Polyline = 1,
        Text = 2,
        Point = 3,
        Block = 4
    };

    constexpr PRIMHANDLE() = default;
    constexpr PRIMHANDLE(Kind kind, std::uint32_t index) : value_(index << 4 | static_cast<std::uint32_t>(kind)) {}
    constexpr Kind GetKind() const { return static_cast<Kind>(value_ & 15); }
    constexpr std::uint32_t Index() const { return value_ >> 4; }
    explicit constexpr operator bool() const { return value_ != 0; }
    friend constexpr auto operator<=>(PRIMHANDLE, PRIMHANDLE) = default;

private:
    std::uint32_t value_ = 0;
};

class JobDrawing
{
public:
    using Element = std::variant<CPrimPolyline, CPrimText, CPrimPoint, CPrimBlock>;

    JobDrawing();
    ~JobDrawing();

    // Takes the lowest freed place of the kind.
    PRIMHANDLE Add(Element element);
    void Remove(PRIMHANDLE handle);
    const Element* Find(PRIMHANDLE handle) const;
    bool Replace(PRIMHANDLE handle, Element element);
    // Every live element in table order: polylines, texts, points, blocks.
    std::vector<PRIMHANDLE> Elements() const;
    // Grows with every change, so that the map knows when to draw anew.
    std::uint64_t Revision() const;
    // The elements that changed since then, some more than once. Nothing when any may look different.
    std::optional<std::vector<PRIMHANDLE>> ChangesSince(std::uint64_t revision) const;

    // Names are compared without case. Adding a known name changes nothing and gives null. A longer name of a layer is
    // cut: job files keep no more of it.
    static constexpr std::size_t LongestLayerName = 47;
    const PrimitiveLayer* FindOrAddLayer(std::string_view name);
    bool SetLayerVisible(std::string_view name, bool visible);
    // Only when nothing lies on it.
    bool RemoveLayer(std::string_view name);
    const def_symbol* AddBlockDef(def_symbol block);
    const def_symbol* FindBlockDef(std::string_view name) const;
    const LINEPATTERNDEFSTC* AddLinePattern(LINEPATTERNDEFSTC pattern);
    const LINEPATTERNDEFSTC* FindLinePattern(std::string_view name) const;
    std::span<const std::unique_ptr<PrimitiveLayer>> Layers() const;
    std::vector<const def_symbol*> BlockDefs() const;           // by name
    std::vector<const LINEPATTERNDEFSTC*> LinePatterns() const; // by name

    // For the transactions of the database: changes of elements are kept from StartRecording until StopRecording,
    // and TakeBack undoes those made since the given place. Layers, blocks and patterns stay.
    std::size_t StartRecording();
    void TakeBack(std::size_t place);
    void StopRecording();

private:
    struct Content;
    std::unique_ptr<Content> content_;
};
