// Free drawing elements, of the job or of one object, as display items.
#pragma once

#include "core/presentation/displaylist.h"
#include "core/presentation/symbolcopies.h"

#include <optional>

namespace qv {

class PrimitiveItems
{
public:
    // `only` replaces every colour; arrows of directional lines are as large as on paper.
    PrimitiveItems(SymbolCopies& symbols, double groundPerMillimetre, std::optional<Colour> only = {})
        : symbols_(symbols), groundPerMillimetre_(groundPerMillimetre), only_(only)
    {
    }

    void Add(const CPrimPolyline& line, std::vector<DisplayItem>& items) const;
    void Add(const CPrimPoint& point, std::vector<DisplayItem>& items) const;
    void Add(const CPrimBlock& block, std::vector<DisplayItem>& items) const;
    void Add(const CPrimText& text, std::vector<DisplayItem>& items) const;

private:
    Colour ColourOf(const CPrimElement& element) const { return only_.value_or(element.colour); }

    SymbolCopies& symbols_;
    double groundPerMillimetre_;
    std::optional<Colour> only_;
};

} // namespace qv
