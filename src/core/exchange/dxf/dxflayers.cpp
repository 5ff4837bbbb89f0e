/*
 * Gathers the layers whose names begin with DXF_ into rows, lets the caller change the rows, and
 * carries the changes out in one go. Until Apply runs, the setters touch nothing but the rows, so
 * dropping the object leaves the drawing as it was. Apply deals with the elements first and with
 * the layers after them, and finds the row of an element by its layer's name, without regard to
 * case.
 */
#include "core/exchange/dxf/dxflayers.h"

#include "qvcommon/text/polish.h"

#include <algorithm>
#include <unordered_map>

namespace qv {

namespace {

const CPrimElement& Common(const JobDrawing::Element& element)
{
    // The return type must be spelled out: without it the lambda would return a copy, and the
    // reference would outlive it.
    return std::visit([](const CPrimElement& any) -> const CPrimElement& { return any; }, element);
}

} // namespace

DxfLayers::DxfLayers(const CGDatabase& database)
{
    const JobDrawing& drawing = database.Drawing();
    std::unordered_map<const PrimitiveLayer*, Colour> colours;
    for (const PRIMHANDLE handle : drawing.Elements()) {
        const CPrimElement& element = Common(*drawing.Find(handle));
        // The first element with a colour of its own speaks for the whole layer, as try_emplace
        // ignores later ones: red before blue gives red.
        if (element.colour != InheritedColour)
            colours.try_emplace(element.layer, element.colour);
    }
    for (const auto& layer : drawing.Layers()) {
        if (!layer->name.starts_with(DxfLayerStart))
            continue;
        const auto colour = colours.find(layer.get());
        rows_.push_back({layer->name, layer->visible, colour == colours.end() ? InheritedColour : colour->second});
    }
}

void DxfLayers::SetVisible(Rows rows, bool isVisible)
{
    for (const std::size_t i : rows)
        if (!rows_[i].isRemoved) {
            rows_[i].isVisible = isVisible;
            isChanged_ = true;
        }
}

void DxfLayers::SetColour(Rows rows, Colour colour)
{
    for (const std::size_t i : rows)
        if (!rows_[i].isRemoved) {
            rows_[i].colour = colour;
            rows_[i].hasNewColour = isChanged_ = true;
        }
}

void DxfLayers::ToggleRemoval(Rows rows)
{
    for (const std::size_t i : rows) {
        // A second call brings the row back with the colour and visibility set before, but
        // isChanged_ stays true.
        rows_[i].isRemoved = !rows_[i].isRemoved;
        isChanged_ = true;
    }
}

Colour DxfLayers::CommonColour(Rows rows) const
{
    // Looks at the first row, so it must not run on an empty list; the test for that comes first
    // below.
    const auto differs = [&](std::size_t i) { return rows_[i].colour != rows_[rows.front()].colour; };
    return rows.empty() || std::ranges::any_of(rows, differs) ? Colour{0} : rows_[rows.front()].colour;
}

std::vector<JobDrawing::Element> DxfLayers::Apply(CGDatabase& database) const
{
    JobDrawing& drawing = database.Drawing();
    std::unordered_map<std::string, const Row*, HashNoCase, SameNoCase> byName;
    for (const Row& row : rows_)
        byName.emplace(row.name, &row);
    std::vector<JobDrawing::Element> changed;
    for (const PRIMHANDLE handle : drawing.Elements()) {
        JobDrawing::Element element = *drawing.Find(handle);
        const PrimitiveLayer* layer = Common(element).layer;
        const auto found = layer ? byName.find(layer->name) : byName.end();
        if (found == byName.end())
            continue;
        const Row& row = *found->second;
        // The layer still has its old visibility here, because layers are switched after this
        // loop. Switched earlier, elements that appear or vanish would be missing from the result.
        if (!row.isRemoved && !row.hasNewColour && row.isVisible == layer->visible)
            continue;
        // Copied before the change, so the result holds the elements as they were, removed ones
        // included.
        changed.push_back(element);
        if (row.isRemoved) {
            drawing.Remove(handle);
        } else if (row.hasNewColour) {
            std::visit([&row](CPrimElement& any) { any.colour = row.colour; }, element);
            drawing.Replace(handle, std::move(element));
        }
    }
    for (const Row& row : rows_)
        if (row.isRemoved)
            drawing.RemoveLayer(row.name);
        else
            drawing.SetLayerVisible(row.name, row.isVisible);
    return changed;
}

} // namespace qv
