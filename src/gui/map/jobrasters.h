// Brings the rasters of a job under the map. Unpacking a scanned sheet takes seconds, so it happens in the background
// and the map is there first.
#pragma once

#include "core/database/jobdata.h"
#include "gui/map/mapraster.h"
#include "qvcommon/base/result.h"

#include <QFutureWatcher>

#include <memory>
#include <vector>

class CTesseraView;

namespace qv {

using MapRasters = std::vector<std::shared_ptr<const MapRaster>>;

// The rasters that are to be seen. One that cannot be shown is left out, with a warning that names it.
Result<MapRasters> UnpackRasters(const std::vector<RASTERSTC>& rasters);

class JobRasters
{
public:
    explicit JobRasters(CTesseraView& view);

    // Cheap when nothing changed since the last call.
    void Show(const std::vector<RASTERSTC>& rasters);

private:
    void Unpacked();

    CTesseraView& view_;
    std::vector<RASTERSTC> shown_;
    QFutureWatcher<Result<MapRasters>> unpacking_;
};

} // namespace qv
