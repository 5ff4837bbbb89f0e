// What the canvas needs of the map that it shows.
#pragma once

#include "core/presentation/mapcontent.h"

#include <memory>
#include <vector>

namespace qv {

class MapSource
{
public:
    virtual ~MapSource() = default;
    virtual std::vector<DrawnObject> Query(const Extent& window) const = 0; // by rising key
    virtual std::shared_ptr<const DisplayList> GetList(OBJHANDLE object) const = 0;
    virtual std::shared_ptr<const DisplayList> GetDrawing() const = 0; // may be null
    virtual Extent GetWholeExtent() const = 0;
    virtual void SetOptions(const MapOptions& options) = 0;
};

} // namespace qv
