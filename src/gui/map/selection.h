// Which objects the user means by a click or a window on the map.
#pragma once

#include "core/database/gdatabase.h"
#include "gui/map/hittest.h"
#include "gui/map/mapsource.h"

#include <vector>

// Which objects a pick accepts; empty lists accept all.
struct PICKFILTERSTC
{
    unsigned codeTypes = ~0U; // bits of CodeType
    std::vector<const CODESTC*> codes;
    CodeRights rights;

    bool Accepts(const CGDatabase& database, OBJHANDLE object) const;
};

struct CObjSelectData
{
    OBJHANDLE object;
    qv::HitParts parts; // what of the object was hit; only when asked for
};

namespace qv {

struct SelectRequest
{
    Extent rectangle;
    bool isClick = false; // labels and signs go before lines, and lines before what lies around the place
    HitDetail detail = HitDetail::YesOrNo;
    PICKFILTERSTC filter;
};

std::vector<CObjSelectData> SelectInRect(const MapSource& map, const CGDatabase& database, const TextMeasure& measure,
                                         const SelectRequest& request);

} // namespace qv
