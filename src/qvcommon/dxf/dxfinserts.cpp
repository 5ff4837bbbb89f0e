/*
 * Places the contents of a block under an insert. PlaceDxfVector is the step on which the placing
 * of texts builds: it stretches and turns but does not move, so the caller adds the insert's
 * position. Copies splits a grid into single inserts, and DxfBlockName fits names to the permitted
 * length.
 */
#include "qvcommon/dxf/dxfinserts.h"

#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/polish.h"

#include <cstdint>

CQvPoint2 qv::ToSymbol(const CQvPoint2& point)
{
    return {point.y, -point.x};
}

CQvPoint2 qv::PlaceDxfVector(const CQvPoint2& vector, const CQvDxfBlockInsertEntity& insert)
{
    // The factors act along the block's own axes, so they must come before the turn.
    return GMRotatePoint({0, 0}, insert.rotation, {vector.x * insert.xFactor, vector.y * insert.yFactor});
}

std::string qv::DxfBlockName(std::string_view name)
{
    if (name.size() <= LongestDxfName)
        return std::string(name);
    constexpr std::uint32_t start = 2166136261, factor = 16777619, numbers = 100000;
    std::uint32_t number = start;
    // All letters count, in upper case, so long names that differ only behind the cut mostly get
    // different endings. A number of 42 gives "~00042".
    for (const char letter : name)
        number = (number ^ static_cast<unsigned char>(ToUpper(letter))) * factor;
    const std::string ending = Format("~%05i", static_cast<int>(number % numbers));
    return std::string(name.substr(0, LongestDxfName - ending.size())) + ending;
}

std::vector<CQvDxfBlockInsertEntity> CQvDxfBlockInsertEntity::Copies() const
{
    std::vector<CQvDxfBlockInsertEntity> copies;
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) {
            CQvDxfBlockInsertEntity& copy = copies.emplace_back(*this);
            copy.columns = copy.rows = 1;
            // Column 2 of row 1, with steps of (10, 0) and (0, 5), lies (20, 5) from the first
            // copy.
            copy.position.x += column * columnStep.x + row * rowStep.x;
            copy.position.y += column * columnStep.y + row * rowStep.y;
        }
    return copies;
}

CQvDxfTextEntity PlaceDxfText(const CQvDxfBlock::Text& text, const CQvDxfBlockInsertEntity& insert)
{
    // The direction and what is up change apart when the block is stretched.
    const double direction = text.angle + qv::Pi, upwards = direction - qv::Pi / 2;
    const auto place = [&](const CQvPoint2& vector) { return qv::PlaceDxfVector(vector, insert); };
    const CQvPoint2 along = place(qv::ToSymbol(GMPolar({0, 0}, direction, 1)));
    const CQvPoint2 up = place(qv::ToSymbol(GMPolar({0, 0}, upwards, text.height)));
    const CQvPoint2 offset = place(text.position);

    CQvDxfTextEntity placed;
    // Only the common part is taken from the insert; a colour of the text's own then replaces the
    // one that came with it.
    static_cast<CQvDxfGraphEntity&>(placed) = insert;
    if (text.colour != qv::InheritedColour)
        placed.colour = text.colour;
    placed.text = text.text;
    placed.styleName = text.styleName;
    placed.position = CQvPoint3(insert.position.x + offset.x, insert.position.y + offset.y);
    placed.height = GMVectLen({0, 0}, up);
    placed.rotation = GMVectAngle({0, 0}, along);
    placed.horizontal = text.horizontal;
    placed.vertical = text.vertical;
    // One negative factor flips the text, while two only turn it and leave the mark as it was.
    placed.isMirrored = text.isMirrored != (insert.xFactor * insert.yFactor < 0);
    return placed;
}
