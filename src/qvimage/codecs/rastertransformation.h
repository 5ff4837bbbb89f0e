// Takes a folder of placed rasters with all its subfolders into another one. A derived class says what becomes of each
// picture and of its place; the files that tell the place follow.
#pragma once

#include "qvcommon/base/flags.h"
#include "qvimage/codecs/imagehead.h"
#include "qvimage/data/georeference.h"
#include "qvimage/data/rasterimage.h"

#include <filesystem>
#include <functional>
#include <string_view>

enum class TransformFile : std::uint8_t
{
    OnlyPlaced = 1,     // passes over pictures without a file beside them, unless they are TIFF
    CopyFailed = 2,     // a raster that fails is copied as it is
    ParametersOnly = 4, // reads and writes no pictures
};
QV_FLAG_OPERATORS(TransformFile)

class CTransformRasterBase
{
public:
    struct CRasterData
    {
        qv::RasterImage image; // none with ParametersOnly
        IMGGeoreference place;
        // What the raster came with.
        bool hasPqg = false;
        bool hasWorldFile = false;
        bool hasTaf = false;
        bool hasGeoTiff = false;
    };
    struct Counts
    {
        int processed = 0;
        int geoTiffs = 0;
        int worldFiles = 0; // found, or to be written
        int pqgs = 0;
        int tafs = 0;
        int failed = 0;
    };
    // How the work speaks with the user. Without a function it is silent; nobody to ask means that a stop is one.
    struct Talk
    {
        std::function<void(std::string_view line)> log = {};
        std::function<bool()> isStopped = {}; // once for each time that the user wants to stop
        std::function<bool(std::string_view question)> ask = {};
    };

    // Rasters outside the area are left out; an empty one is everywhere. Its x runs north.
    CTransformRasterBase(std::filesystem::path source, std::filesystem::path target, qv::Flags<TransformFile> options,
                         QvPoints3 area, Talk talk);
    virtual ~CTransformRasterBase() = default;

    // A failed raster is logged, counted and passed over. Cancelled when the user stops.
    CQvError ProcessSingleDirectory(const std::filesystem::path& folder);
    CQvError ProcessAll() { return ProcessSingleDirectory(source_); }
    CQvError ConvertSingleRaster(const std::filesystem::path& source, const std::filesystem::path& target);
    const Counts& GetCounts() const { return counts_; }

    // From the lower left corner clockwise.
    static QvPoints3 CalculateRasterPoints(const CRasterData& raster, const qv::RasterSize& size);
    static bool IsParamFileExists(const std::filesystem::path& raster);
    // The file with this extension that lies beside a raster.
    static CQvError CopyParamFile(const std::filesystem::path& source, const std::filesystem::path& target,
                                  const char* extension);
    static void DeleteParamFile(const std::filesystem::path& raster, const char* extension);

protected:
    // Whoever leaves a folder's other rasters out answers with a cancelled error.
    virtual CQvError ProcessRasterImage(CRasterData& raster) = 0;
    // The system of the new coordinates, when it is another one.
    virtual const CQvUcs* GetDstUcs() const { return nullptr; }

private:
    CQvError Convert(const std::filesystem::path& source, const std::filesystem::path& target);
    CQvError SaveParamFiles(const CRasterData& raster, const qv::ImageHead& head, const std::filesystem::path& source,
                            const std::filesystem::path& target) const;
    CQvError Transform(CRasterData& raster, const std::filesystem::path& source, const std::filesystem::path& target);
    bool IsIntersected(const CRasterData& raster, const qv::RasterSize& size) const;
    bool IsStopped() const;
    std::filesystem::path TargetOf(const std::filesystem::path& source) const;
    void Log(std::string_view line) const;

    std::filesystem::path source_;
    std::filesystem::path target_;
    qv::Flags<TransformFile> options_;
    QvPoints3 area_;
    Talk talk_;
    Counts counts_;
};
