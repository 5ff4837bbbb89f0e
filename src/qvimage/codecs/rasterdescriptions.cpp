#include "qvimage/codecs/rasterdescriptions.h"

#include "qvcommon/files/paths.h"
#include "qvcommon/geometry/measures.h"
#include "qvimage/codecs/imagefiles.h"
#include "qvimage/data/findplace.h"
#include "qvimage/data/geotiff.h"

#include <QImageReader>

#include <algorithm>
#include <cmath>

namespace fs = std::filesystem;

namespace {

constexpr double leastCommonArea = 0.001; // square metres

std::optional<qv::RasterSize> SizeOf(const fs::path& picture)
{
    if (qv::IsTiffName(picture)) {
        const auto tiff = IMGLoadParameterFromGeoTiffFile(picture);
        return tiff.value.size.rows > 0 ? std::optional(tiff.value.size) : std::nullopt;
    }
    const QSize size = QImageReader(qv::PathToQt(picture)).size();
    return size.isEmpty() ? std::nullopt : std::optional(qv::RasterSize{size.height(), size.width()});
}

int OrientationOf(const qv::TafParameters& taf)
{
    constexpr int plain[] = {1, 8, 3, 6};
    constexpr int mirrored[] = {4, 7, 2, 5};
    return CDBTImageDescription::UsualOrientation * (taf.isMirrored ? mirrored : plain)[taf.quarterTurns];
}

std::optional<CDBTImageDescription> Describe(const fs::path& picture)
{
    const auto size = SizeOf(picture);
    const auto found = size ? qv::FindPlace(picture, *size) : std::nullopt;
    return found ? std::optional(CDBTImageDescription(picture, found->place, *size, OrientationOf(found->turned)))
                 : std::nullopt;
}

struct Accepts
{
    const CDBTImageDescription& raster;

    bool operator()(std::monostate) const { return true; }
    bool operator()(const CQvPoint2& point) const { return raster.isInside(point); }
    bool operator()(const QvPoints3& area) const { return raster.hasIntersect(area); }
};

} // namespace

CDBTImageDescription::CDBTImageDescription(fs::path picture, const IMGGeoreference& place, const qv::RasterSize& size,
                                           int orientation)
    : picture_(std::move(picture)), extent_{place.bottom, place.left, place.bottom + size.rows * place.pixelHeight,
                                            place.left + size.columns * place.pixelWidth},
      orientation_(orientation)
{
}

bool CDBTImageDescription::hasIntersect(const QvPoints3& area) const
{
    const QvPoints3 outline = {{extent_.minX, extent_.minY},
                               {extent_.maxX, extent_.minY},
                               {extent_.maxX, extent_.maxY},
                               {extent_.minX, extent_.maxY},
                               {extent_.minX, extent_.minY}};
    return std::abs(GMPolyIntArea(outline, area)) > leastCommonArea;
}

std::vector<CDBTImageDescription> qv::LoadDescriptions(const fs::path& folder, const RasterFilter& filter)
{
    std::vector<CDBTImageDescription> found;
    std::error_code unreadable;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder, unreadable))
        if (IMGIsImageServed(entry.path()))
            if (auto raster = Describe(entry.path()); raster && std::visit(Accepts{*raster}, filter))
                found.push_back(std::move(*raster));
    std::ranges::sort(found, {}, &CDBTImageDescription::GetPath);
    return found;
}
