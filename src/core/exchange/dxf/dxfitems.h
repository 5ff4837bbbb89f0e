// What the map draws, as elements of a drawing.
#pragma once

#include "core/presentation/displaylist.h"
#include "qvcommon/dxf/dxfdefinitions.h"

#include <deque>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace qv {

// Names for dash patterns, which display items carry as numbers only.
class DxfLineTypes
{
public:
    // Takes the name that the register gives to the pattern of one of the code's lines; `code` may be missing.
    const std::string& NameOf(const std::vector<double>& dashes, const CODESTC* code);
    const CQvDxfLineType* Find(std::string_view name) const { return types_.Find(name); }

private:
    std::map<std::vector<double>, std::string> names_;
    DxfTable<CQvDxfLineType> types_;
};

// Takes the items of one object, or of a frame.
class DxfItemConverter
{
public:
    struct Place
    {
        std::string layer;
        double level = 0;    // low ones are drawn first
        double thinLine = 0; // millimetres for lines that the map draws as thin as it can
        bool isHidden = false;
    };

    DxfItemConverter(std::deque<CQvDxfEntity>& entities, DxfLineTypes& lineTypes, const std::string& font)
        : entities_(entities), lineTypes_(lineTypes), font_(font)
    {
    }

    void Add(const DisplayItem& item, const Place& place, const CODESTC* code = nullptr);
    void Add(const FillItem& fill, const Place& place);

private:
    void AddOne(const StrokeItem& stroke, const Place& place, const CODESTC* code);
    void AddOne(const FillItem& fill, const Place& place, const CODESTC*) { Add(fill, place); }
    void AddOne(const SymbolItem& symbol, const Place& place, const CODESTC*);
    void AddOne(const FigureItem& figure, const Place& place, const CODESTC*);
    void AddOne(const TextItem& text, const Place& place, const CODESTC*);

    std::deque<CQvDxfEntity>& entities_;
    DxfLineTypes& lineTypes_;
    const std::string& font_;
};

} // namespace qv
