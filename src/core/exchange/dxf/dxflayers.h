// The layers that came with drawings, as a list in which the user changes them all before anything happens.
#pragma once

#include "core/database/gdatabase.h"

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace qv {

inline constexpr std::string_view DxfLayerStart = "DXF_";

class DxfLayers
{
public:
    struct Row
    {
        std::string name; // of the layer in the job
        bool isVisible = true;
        Colour colour = InheritedColour; // none of its elements says one
        bool hasNewColour = false;
        bool isRemoved = false;

        std::string_view ShownName() const { return std::string_view(name).substr(DxfLayerStart.size()); }
    };
    using Rows = std::span<const std::size_t>; // indexes

    explicit DxfLayers(const CGDatabase& database);

    const std::vector<Row>& GetRows() const { return rows_; }
    bool IsChanged() const { return isChanged_; }

    // Rows that are to go take no other change.
    void SetVisible(Rows rows, bool isVisible);
    void SetColour(Rows rows, Colour colour);
    void ToggleRemoval(Rows rows);
    // Black when the rows differ.
    Colour CommonColour(Rows rows) const;

    // Does it all, and gives the elements that came, went or look different.
    std::vector<JobDrawing::Element> Apply(CGDatabase& database) const;

private:
    std::vector<Row> rows_;
    bool isChanged_ = false;
};

} // namespace qv
