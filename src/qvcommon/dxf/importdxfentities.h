// Only the geometry of a drawing: outlines and lines as chains of points.
#pragma once

#include "qvcommon/base/result.h"
#include "qvcommon/dxf/dxfaxes.h"

#include <filesystem>
#include <vector>

struct DxfChains
{
    std::vector<QvPoints3> closed;
    std::vector<QvPoints3> open;
};

qv::Result<DxfChains> ImportDxfEntities(const std::filesystem::path& file, qv::DxfAxes axes = qv::DxfAxes::Geodetic);
