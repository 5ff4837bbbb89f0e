// Takes a folder of placed rasters with all its subfolders into another one. A derived class says what becomes of each
// picture and of its place; the files that tell the place follow.
#pragma once

#include "qvcommon/base/flags.h"
#include "qvimage/data/georeference.h"
#include "qvimage/data/rasterimage.h"

#include <filesystem>
#include <functional>
#include <string_view>

enum class TransformFile : std::uint8_t
{
    OnlyPlaced = 1,     // passes over pictures without a file beside them, unless they are TIFF
    CopyFailed = 2,     // a raster that fails is copied as it is
    ParametersOnly = 4, // writes no pictures
};
QV_FLAG_OPERATORS(TransformFile)

class CTransformRasterBase
{
public:
    struct CRasterData
    {
        qv::RasterImage image;
        IMGGeoreference place;
    };
    struct Counts
    {
        int processed = 0;
        int failed = 0;
    };
    // How the work speaks with the user. Without a function it is silent and goes on.
    struct Talk
    {
        std::function<void(std::string_view line)> log = {};
        std::function<bool()> isStopped = {};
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

protected:
    virtual CQvError ProcessRasterImage(CRasterData& raster) = 0;
    // The system of the new coordinates, when it is another one.
    virtual const CQvUcs* GetDstUcs() const { return nullptr; }

private:
    CQvError Convert(const std::filesystem::path& source, const std::filesystem::path& target);
    CQvError SaveParamFiles(const CRasterData& raster, const std::filesystem::path& source,
                            const std::filesystem::path& target) const;
    bool IsIntersected(const CRasterData& raster) const;
    CQvError ProcessFile(const std::filesystem::path& file);
    std::filesystem::path TargetOf(const std::filesystem::path& source) const;
    void Log(std::string_view line) const;

    std::filesystem::path source_;
    std::filesystem::path target_;
    qv::Flags<TransformFile> options_;
    QvPoints3 area_;
    Talk talk_;
    Counts counts_;
};
