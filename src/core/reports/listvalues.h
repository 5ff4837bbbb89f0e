// The cells of a list of objects.
#pragma once

#include "core/reports/listfields.h"

#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <utility>

namespace qv {

class ListValues
{
public:
    ListValues(const CGDatabase& database, std::vector<CReportFld> columns);

    const std::vector<CReportFld>& Columns() const { return columns_; }
    // The field of the object's code, or null.
    const FIELDDEFSTC* FieldOf(std::size_t column, const MapObject& object);
    // `position` counts the objects of the list, `occurrence` the repetitions of a group or the vertices. Nothing:
    // the object has no such occurrence.
    std::optional<std::string> GetCellValue(const MapObject& object, std::size_t column, std::size_t position,
                                            std::uint32_t occurrence);

    // Values met so far in a column with a legend, with their descriptions.
    using Legend = std::vector<std::pair<std::string, std::string>>;
    const Legend& LegendOf(std::size_t column) const { return state_[column].legend; }

private:
    struct State
    {
        std::unordered_map<const CODESTC*, const FIELDDEFSTC*> fields;
        std::unordered_set<std::string> met;
        Legend legend;
    };

    std::string FieldValue(const MapObject& object, const FIELDDEFSTC& field, const CReportFld& column,
                           std::uint32_t occurrence) const;
    std::optional<std::string> VertexValue(const MapObject& object, std::size_t column, std::uint32_t vertex);
    std::string SideLength(std::span<const VERTSTC> vertices, std::uint32_t vertex, int decimals) const;
    void Explain(std::size_t column, const FIELDDEFSTC& field, const std::string& value);

    const CGDatabase& database_;
    const std::vector<CReportFld> columns_;
    std::vector<State> state_;
};

} // namespace qv
