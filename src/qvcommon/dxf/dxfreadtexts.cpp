// Texts and placed blocks.
#include "qvcommon/dxf/dxfreaders.h"
#include "qvcommon/dxf/dxftexts.h"
#include "qvcommon/dxf/dxfunits.h"
#include "qvcommon/geometry/angles.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>

namespace qv {

namespace {

// Height, style and direction, which all texts write alike.
void ReadTextPart(CQvDxfTextEntity& entity, const DxfPair& pair)
{
    // Unset numbers and heights that are not positive leave the entity as it was. Angles come in
    // degrees and are kept in radians.
    const double number = pair.Real();
    if (pair.code == 40 && number > 0 && IsSet(number))
        entity.height = number;
    else if (pair.code == 50 && IsSet(number))
        entity.rotation = Deg2Rad(number);
    else if (pair.code == 7)
        entity.styleName = DxfName(pair.value);
}

// Counts of 0 or below give one copy and 1000 gives 300, so that a damaged number cannot multiply
// a block without end.
int CopiesIn(const DxfPair& pair)
{
    constexpr int most = 300;
    return std::clamp(pair.Integer(), 1, most);
}

// Checked before a number is cast to an enumeration, so that values outside the known ones leave
// the default in place.
bool IsOneOf(int value, int last)
{
    return value >= 0 && value <= last;
}

} // namespace

// Nothing is returned when the position is missing, but an empty entity when the text is merely
// hidden or has no letters. Callers have to tell the two apart.
std::optional<CQvDxfEntity> ReadTextEntity(const DxfPairs& pairs, bool isAttribute)
{
    CQvDxfTextEntity entity;
    ReadCommonParts(entity, pairs);
    DxfNormal normal;
    CQvPoint3 first, second;
    bool isHidden = false;
    // Stops at the next element, as the pairs of anything that follows would overwrite those of
    // the text.
    for (std::size_t i = 0; i < pairs.Size() && pairs[i].code != 0; ++i) {
        const DxfPair pair = pairs[i];
        if (pair.value.empty() || normal.Read(pair) || ReadPoint(first, pair, 10) || ReadPoint(second, pair, 11))
            continue;
        // Codes differ between the two kinds: in an attribute 73 is the length of the field, so
        // the vertical placing is in 74, and bit 1 of 70 hides it.
        if (pair.code == 1)
            entity.text = PlainDxfText(pair.value, false);
        else if (pair.code == 70 && isAttribute)
            isHidden = (pair.Integer() & 1) != 0;
        else if (pair.code == 72 && IsOneOf(pair.Integer(), 5))
            entity.horizontal = static_cast<DxfHorJust>(pair.Integer());
        else if (pair.code == (isAttribute ? 74 : 73) && IsOneOf(pair.Integer(), 3))
            entity.vertical = static_cast<DxfVertJust>(pair.Integer());
        else
            ReadTextPart(entity, pair);
    }
    if (first.IsNull())
        return std::nullopt;
    if (isHidden || entity.text.empty())
        return CQvDxfEntity();
    const CDxfTransf plane = normal.Transformation();
    const bool hasTwoPoints = entity.horizontal == DxfHorJust::Aligned || entity.horizontal == DxfHorJust::Fit;
    const bool isPlain = entity.horizontal == DxfHorJust::Left && entity.vertical == DxfVertJust::Baseline;
    // The second point is the one that counts once a text is justified: with 72 at 1 and 73 at 2
    // it is the position. Texts stretched between two points start at the first, and so do plain
    // ones and those that lack a second.
    entity.position = plane.Transf(hasTwoPoints || isPlain || second.IsNull() ? first : second);
    if (hasTwoPoints)
        entity.secondPoint = plane.Transf(second);
    // Angle and mirroring are taken over apart from the position, because a turned angle alone
    // cannot express a mirrored plane.
    entity.rotation = plane.TransfAngle(entity.rotation);
    entity.isMirrored = plane.IsMirrored();
    return entity;
}

// Shares the entity with ReadTextEntity, but reads no normal. Height, style and angle go through
// ReadTextPart as well.
std::optional<CQvDxfEntity> ReadMTextEntity(const DxfPairs& pairs)
{
    CQvDxfTextEntity entity;
    ReadCommonParts(entity, pairs);
    CQvPoint3 direction;
    double spacingFactor = 1;
    for (std::size_t i = 0; i < pairs.Size() && pairs[i].code != 0; ++i) {
        const DxfPair pair = pairs[i];
        if (pair.value.empty() || ReadPoint(entity.position, pair, 10))
            continue;
        if (ReadPoint(direction, pair, 11)) {
            // The direction is whole only once its second coordinate, code 21, is there. It writes
            // the same field as group 50, so the later of the two decides.
            if (pair.code == 21 && !direction.IsNull())
                entity.rotation = GMVectAngle({0, 0}, direction);
        } else if (pair.code == 1 || pair.code == 3) {
            // Long texts come in several pieces, of which only the first that yields letters is
            // kept. With three pieces the first sets the text, and the second and third mark it as
            // shortened.
            entity.isShortened = !entity.text.empty();
            if (entity.text.empty())
                entity.text = PlainDxfText(pair.value, true);
        } else if (pair.code == 44 && pair.Real() > 0 && IsSet(pair.Real())) {
            spacingFactor = pair.Real();
        } else if (pair.code == 71) {
            // From the top left to the bottom right.
            const int place = pair.Integer() >= 1 && pair.Integer() <= 9 ? pair.Integer() - 1 : 0;
            // Places 1 to 9 run row by row. For 6, `place` is 5: vertical is 3 - 1 = 2 and
            // horizontal 5 % 3 = 2, the middle row at the right. Numbers outside the range count
            // as top left.
            entity.vertical = static_cast<DxfVertJust>(3 - place / 3);
            entity.horizontal = static_cast<DxfHorJust>(place % 3);
        } else {
            ReadTextPart(entity, pair);
        }
    }
    if (entity.position.IsNull())
        return std::nullopt;
    // Waits for the end of the loop because the height may come after the factor.
    entity.lineSpacing = spacingFactor * DxfLineSpacing * entity.height;
    return entity.text.empty() ? CQvDxfEntity() : CQvDxfEntity(std::move(entity));
}

// Both kinds come out as an insert; a point is one whose name stays empty.
std::optional<CQvDxfEntity> ReadInsertOrPoint(const DxfPairs& pairs)
{
    CQvDxfBlockInsertEntity entity;
    ReadCommonParts(entity, pairs);
    entity.position.z = 0;
    DxfNormal normal;
    double columnDistance = 0, rowDistance = 0;
    // A negative one mirrors the block.
    const auto factor = [](const DxfPair& pair) { return pair.Real() != 0 && IsSet(pair.Real()) ? pair.Real() : 1; };
    for (std::size_t i = 0; i < pairs.Size(); ++i) {
        const DxfPair pair = pairs[i];
        if (pair.value.empty() || normal.Read(pair) || ReadPoint(entity.position, pair, 10))
            continue;
        if (pair.code == 2)
            entity.name = DxfBlockName(pair.value);
        else if (pair.code == 41)
            entity.xFactor = factor(pair);
        else if (pair.code == 42)
            entity.yFactor = factor(pair);
        else if (pair.code == 43)
            entity.heightFactor = factor(pair);
        else if (pair.code == 50 && IsSet(pair.Real()))
            entity.rotation = Deg2Rad(pair.Real());
        else if (pair.code == 70)
            entity.columns = CopiesIn(pair);
        else if (pair.code == 71)
            entity.rows = CopiesIn(pair);
        else if (pair.code == 44 && IsSet(pair.Real()))
            columnDistance = pair.Real();
        else if (pair.code == 45 && IsSet(pair.Real()))
            rowDistance = pair.Real();
    }
    if (entity.position.IsNull())
        return std::nullopt;
    // Steps are computed after the loop, when the rotation is known wherever it stood. Columns
    // follow the turned block and rows go at right angles to them.
    entity.columnStep = GMPolar({0, 0}, entity.rotation, columnDistance);
    entity.rowStep = GMPolar({0, 0}, entity.rotation - Pi / 2, rowDistance);
    // Single points are in the axes of the world, whatever their plane.
    if (const CDxfTransf plane = normal.Transformation(); !entity.name.empty() && !plane.IsIdentity()) {
        entity.position = plane.Transf(entity.position);
        entity.rotation = plane.TransfAngle(entity.rotation);
        entity.columnStep = plane.Transf(CQvPoint3(entity.columnStep));
        entity.rowStep = plane.Transf(CQvPoint3(entity.rowStep));
        // Rotation cannot hold a mirroring, so the sign of one factor does. A block that was
        // already mirrored turns back: -1 becomes 1.
        if (plane.IsMirrored())
            entity.yFactor = -entity.yFactor;
    }
    return entity;
}

} // namespace qv
