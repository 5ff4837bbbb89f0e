// What the elements of a drawing refer to by name: layers, line types, text styles, blocks and fill patterns.
#pragma once

#include "qvcommon/dxf/dxfentities.h"
#include "qvcommon/text/polish.h"

#include <deque>
#include <span>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

struct CQvDxfLayerTable
{
    std::string name;
    qv::Colour colour;
    std::string lineName = "CONTINUOUS";
    bool isOff = false;
    double lineWidth = 0; // millimetres of paper
};

struct CQvDxfLineType
{
    // A dash, a gap or, with a name, a shape of a shape font.
    struct Element
    {
        double dash = 0; // positive a dash, negative a gap, 0 a dot
        std::string shape;
        std::string shapeFile;
        double scale = 1;
        double rotation = 0; // degrees
        double offsetX = 0;
        double offsetY = 0;
        std::string styleHandle; // of the shape font, while a file is read

        bool IsShape() const { return !shape.empty(); }
        friend bool operator==(const Element&, const Element&) = default;
    };

    std::string name;
    std::string description; // at most 47 characters
    std::vector<Element> pattern;
};

// Elements as texts: "0.5", "-0.25", "[OKRAG,qv.shx,s=2,r=45]". What makes no sense is left out.
std::vector<CQvDxfLineType::Element> ParseDxfLinePattern(std::span<const std::string> texts);
std::vector<std::string> FormatDxfLinePattern(std::span<const CQvDxfLineType::Element> pattern);

struct CQvDxfFontStyle
{
    static constexpr int Proportional = 0x22;
    static constexpr int Italic = 0x1000000;
    static constexpr int Bold = 0x2000000;

    std::string name = "STANDARD";
    std::string fontFile = "Arial.ttf";
    int trueTypeFlags = Proportional;

    bool IsTrueType() const;
};

// Coordinates are relative to the place of an insert: x up and y right while the symbol is not turned.
struct CQvDxfBlock
{
    struct Line
    {
        qv::Colour colour; // InheritedColour: that of the insert
        double width = qv::DxfWidthByLayer;
        std::string lineName = "CONTINUOUS";
        QvPoints2 points; // a single one is a dot
    };
    struct Solid
    {
        qv::Colour colour;
        std::vector<QvPoints2> contours; // closed
    };
    struct Text
    {
        std::string text;
        std::string fontFile;
        std::string styleName;
        qv::Colour colour;
        CQvPoint2 position;
        double height = 0;
        double angle = 0; // from the right downwards, as it is read
        DxfHorJust horizontal = DxfHorJust::Left;
        DxfVertJust vertical = DxfVertJust::Baseline;
        bool isBold = false;
        bool isItalic = false;
        bool isMirrored = false; // drawn in mirror writing
    };

    std::string name;
    std::vector<Line> lines;
    std::vector<Solid> solids;
    std::vector<Text> texts;

    bool IsEmpty() const { return lines.empty() && solids.empty() && texts.empty(); }
};

namespace qv {

// Definitions of one kind in the order in which they came, found by name without regard to case.
template <typename Definition>
class DxfTable
{
public:
    const Definition* Find(std::string_view name) const
    {
        const auto found = places_.find(name);
        return found == places_.end() ? nullptr : &definitions_[found->second];
    }
    Definition* Find(std::string_view name) { return const_cast<Definition*>(std::as_const(*this).Find(name)); }
    // A second one of the same name is passed over. References stay valid.
    Definition& Add(Definition definition)
    {
        const auto [place, isNew] = places_.try_emplace(definition.name, definitions_.size());
        if (isNew)
            definitions_.push_back(std::move(definition));
        return definitions_[place->second];
    }

    std::size_t Size() const { return definitions_.size(); }
    auto begin() const { return definitions_.begin(); }
    auto end() const { return definitions_.end(); }
    auto begin() { return definitions_.begin(); }
    auto end() { return definitions_.end(); }

private:
    std::deque<Definition> definitions_;
    std::unordered_map<std::string, std::size_t, HashNoCase, SameNoCase> places_;
};

struct DxfDefinitions
{
    DxfTable<CQvDxfLayerTable> layers;
    DxfTable<CQvDxfLineType> lineTypes;
    DxfTable<CQvDxfFontStyle> fontStyles;
    DxfTable<CQvDxfBlock> blocks;
    DxfTable<CQvDxfHatchType> hatches;
};

} // namespace qv
