// The texts that offices want on the pictures of a report, and pictures in the form that reports can show.
#pragma once

#include "qvcommon/report/imagetools.h"
#include "qvcommon/report/qvimgstamp.h"
#include "qvimage/data/rasterimage.h"

#include <filesystem>

// The picture with the stamp on it. Without a target the source is replaced. TIFF files keep all their pages and their
// place on the map. Texts are drawn, so there must be an application with a screen, or one that pretends.
CQvError IMGStampImgFile(const std::filesystem::path& source, const std::filesystem::path& target,
                         const CQvImgStamp& stamp);
CQvError IMGConvImgFile2PNG(const std::filesystem::path& source, const std::filesystem::path& target);

namespace qv {

// Black letters in a white box.
void DrawStamp(RasterImage& image, const CQvImgStamp& stamp);

class ReportImages : public ImageTools
{
public:
    bool IsServed(const std::filesystem::path& source) override;
    CQvError Stamp(const std::filesystem::path& source, const std::filesystem::path& target,
                   const CQvImgStamp& stamp) override;
    CQvError ConvertToPng(const std::filesystem::path& source, const std::filesystem::path& target) override;
};

} // namespace qv
