// Brings the rasters of a job under the map. Unpacking a scanned sheet takes seconds, so it happens in the background
// and the map is there first.
#pragma once

#include "core/database/jobdata.h"
#include "gui/map/mapraster.h"
#include "qvcommon/base/result.h"

#include <QFutureWatcher>

#include <memory>
#include <string>
#include <vector>

class CTesseraView;

namespace qv {

struct ShownRaster
{
    RASTERSTC raster;
    std::shared_ptr<const MapRaster> drawn;
};
using ShownRasters = std::vector<ShownRaster>;

// The rasters that are to be seen. One that cannot be shown is left out, with a warning that names it. Pictures that
// are known already are not prepared again.
Result<ShownRasters> UnpackRasters(const std::vector<RASTERSTC>& rasters, const ShownRasters& known = {});

class JobRasters
{
public:
    explicit JobRasters(CTesseraView& view);

    // Cheap when nothing changed since the last call.
    void Show(const std::vector<RASTERSTC>& rasters);

private:
    void Unpacked();
    void Take(ShownRasters shown);
    void TellOnce(const CQvError& leftOut);

    CTesseraView& view_;
    std::vector<RASTERSTC> wanted_;
    ShownRasters shown_;
    std::string told_;
    QFutureWatcher<Result<ShownRasters>> unpacking_;
};

} // namespace qv
