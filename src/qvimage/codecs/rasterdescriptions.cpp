/*
 * Finds the placed rasters of a folder and keeps for each its corners and its orientation.
 * ImageContainer goes through the files and has CDBTImageDescription::ReadDescription try one kind
 * of description after another; that reads the place, turns it into corners and asks the filter.
 * What passes is collected in found_ and sorted. Each load empties found_ first, so references
 * from GetDescription do not outlive the next load.
 */
#include "qvimage/codecs/rasterdescriptions.h"

#include "qvcommon/files/paths.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/geometry/vectors.h"
#include "qvimage/codecs/imagefiles.h"
#include "qvimage/codecs/imagehead.h"
#include "qvimage/data/findplace.h"
#include "qvimage/data/georeferencefile.h"

#include <algorithm>
#include <cmath>

namespace fs = std::filesystem;

namespace {

// Neighbouring sheets share an edge, and rounding can make a sliver of it; 0.001 is ten square
// centimetres.
constexpr double leastCommonArea = 0.001; // square metres

// The files beside a picture do not tell of what kind it is.
fs::path PictureOf(const fs::path& file)
{
    if (IMGIsImageServed(file))
        return file;
    std::error_code ignored;
    // The first picture that exists wins, so a .tif is taken before a .png of the same name.
    for (const char* extension : {".tif", ".tiff", ".jpeg", ".jpg", ".png", ".gif", ".bmp"})
        if (fs::path picture = qv::FindBeside(file, extension); fs::is_regular_file(picture, ignored))
            return picture;
    return {};
}

// In these points x runs up and y to the right. With left 500, bottom 200, 100 columns, 50 rows
// and dots of 0.5, the corners are (200, 500), (225, 500), (225, 550) and (200, 550).
std::array<CQvPoint2, 4> CornersOf(const IMGGeoreference& place, const qv::RasterSize& size)
{
    const double top = place.bottom + size.rows * place.pixelHeight;
    const double right = place.left + size.columns * place.pixelWidth;
    return {{{place.bottom, place.left}, {top, place.left}, {top, right}, {place.bottom, right}}};
}

} // namespace

int qv::GetOrientationByMirrorAndRotation(int rotation, int mirror)
{
    // One quarter turn gives 16 * 8 = 128, and a mirrored picture without a turn 16 * 4 = 64. A
    // rotation outside of 0 to 3 counts as none, and a mirror other than 2 as not mirrored.
    constexpr int plain[] = {1, 8, 3, 6};
    constexpr int mirrored[] = {4, 7, 2, 5};
    return 16 * (mirror == 2 ? mirrored : plain)[rotation > 0 && rotation < 4 ? rotation : 0];
}

void CDBTImageDescription::setPathAndName(const fs::path& path, const fs::path& name)
{
    parameters_.path = path;
    parameters_.name = name;
}

std::pair<fs::path, fs::path> CDBTImageDescription::getPathAndName() const
{
    return {parameters_.path, parameters_.name};
}

bool CDBTImageDescription::ReadDescription(const fs::path& folder, const fs::path& file, qv::GeoreferenceFile kind,
                                           const qv::RasterFilter& filter)
{
    // This one has the corners and the name, so that the picture may lie elsewhere.
    const bool isPqg = kind == qv::GeoreferenceFile::Pqg;
    fs::path picture = PictureOf(file);
    if (isPqg && picture.empty())
        if (const auto header = IMGLoadPQGHeader(file); header.value)
            picture = fs::path(file).replace_filename(qv::PathFromText(header.value->fileName));
    // The same 1 by 1 goes into ReadPlace and CornersOf, so the corners come out without the real
    // size, and the picture need not be readable.
    const auto head = isPqg ? std::optional(qv::ImageHead{.size = {1, 1}}) : qv::ReadImageHead(picture);
    const auto found = head ? qv::ReadPlace(isPqg ? file : picture, head->size, kind) : std::nullopt;
    if (!found)
        return false;
    // The filter needs the corners, so a separate object is filled first and replaces this one
    // only when it is wanted.
    CDBTImageDescription read;
    read.parameters_ = {folder, picture.filename(), CornersOf(found->place, head->size)};
    read.orientation_ =
        qv::GetOrientationByMirrorAndRotation(found->turned.quarterTurns, found->turned.isMirrored ? 2 : 0);
    if (!read.IsWanted(filter))
        return false;
    *this = read;
    return true;
}

bool CDBTImageDescription::IsWanted(const qv::RasterFilter& filter) const
{
    // At most one of the two pointers is set; with neither, every raster passes.
    const auto* point = std::get_if<CQvPoint2>(&filter);
    const auto* area = std::get_if<QvPoints3>(&filter);
    return (!point || isInside(*point)) && (!area || hasIntersect(*area));
}

bool CDBTImageDescription::isInside(const CQvPoint2& point) const
{
    const auto& [lowerLeft, upperLeft, upperRight, lowerRight] = parameters_.corners;
    // Edges count as inside, so a point on a common edge finds both neighbours. The test compares
    // with two opposite corners and needs sides parallel to the axes.
    return lowerLeft.x <= point.x && point.x <= upperRight.x && lowerLeft.y <= point.y && point.y <= upperRight.y;
}

bool CDBTImageDescription::hasIntersect(const QvPoints3& area) const
{
    QvPoints3 outline;
    // The first corner comes again at the end to close the outline.
    for (const std::size_t corner : {0, 1, 2, 3, 0})
        outline.emplace_back(parameters_.corners[corner]);
    return std::abs(GMPolyIntArea(outline, area)) > leastCommonArea;
}

double CDBTImageDescription::getRotation() const
{
    return GMVectAngle(parameters_.corners[0], parameters_.corners[1]);
}

int ImageContainer::LoadDescriptions(const fs::path& folder, const qv::RasterFilter& filter)
{
    using enum qv::GeoreferenceFile;
    found_.clear();
    std::error_code unreadable;
    // The order of the kinds is the order of trust. A kind that cannot be read, or whose place the
    // filter turns down, leaves the turn to the next; the first success ends the search. A folder
    // that cannot be listed gives no rasters.
    for (const fs::directory_entry& entry : fs::directory_iterator(folder, unreadable))
        for (const qv::GeoreferenceFile kind : {Pqg, Tfw, Taf, GeoTiff}) {
            CDBTImageDescription raster;
            if (IMGIsImageServed(entry.path()) && (kind == GeoTiff || HasGeoreferenceFile(entry.path(), kind)) &&
                raster.ReadDescription(folder, entry.path(), kind, filter)) {
                found_.push_back(std::move(raster));
                break;
            }
        }
    // The order in which a folder lists its files is unspecified; sorting makes an index mean the
    // same raster on every run.
    std::ranges::sort(found_, {}, &CDBTImageDescription::getPathAndName);
    return GetCount();
}

int ImageContainer::LoadByArea(const fs::path& folder, const QvPoints3& area)
{
    return LoadDescriptions(folder, area.empty() ? qv::RasterFilter() : area);
}

int ImageContainer::LoadByPoint(const fs::path& folder, const CQvPoint2& point)
{
    return LoadDescriptions(folder, point);
}
