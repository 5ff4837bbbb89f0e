/*
 * Translates between the numbers and the names of shapes through one fixed table, searched from
 * its start in both directions.
 */
#include "qvcommon/dxf/dxfshapes.h"

#include "qvcommon/text/polish.h"

namespace {

struct Shape
{
    int number;
    std::string_view name;
};

// Numbers and names must each stay unique, as the first match wins. There is no 135, so a number
// cannot serve as an index.
constexpr Shape shapes[] = {
    {130, "LINIA_POPRZ"}, {131, "POL_LINII_POPRZ"}, {132, "POL_LINII_POPRZ1"}, {133, "OKRAG"},
    {134, "SKOS30_LD"},   {136, "SKOS30_LG"},       {137, "SKOS30_PD"},        {138, "SKOS30_PG"},
    {139, "SKOS45_LD"},   {140, "TROJKAT_G"},       {141, "TROJKAT_D"},        {142, "SKOS60_LD"},
    {143, "LUK_G"},       {144, "LUK_D"},           {145, "PROJ_LUK_G"},       {146, "PROJ_LUK_D"},
    {147, "SKOS30_L"},    {148, "SKOS30_P"},
};

} // namespace

std::string_view GetShxShapeName(int number)
{
    for (const Shape& shape : shapes)
        if (shape.number == number)
            return shape.name;
    return {};
}

// Letter case does not matter. TableWriter drops pattern elements for which nothing comes back.
std::optional<int> GetShxShapeNumber(std::string_view name)
{
    for (const Shape& shape : shapes)
        if (qv::EqualNoCase(shape.name, name))
            return shape.number;
    return std::nullopt;
}
