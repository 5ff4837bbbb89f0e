// Names a raster of the cadastral map of one precinct and writes its description, with the picture or without it.
#pragma once

#include "core/rasters/rasterstc.h"
#include "gui/shell/gdialog.h"

#include <filesystem>
#include <functional>

namespace qv {
class Workplace;
}

enum class EMapRaster : std::uint8_t
{
    Whole,
    DescriptionOnly // of a picture in another format
};

class CSaveEMapRasterDlg : public CGDialog
{
    Q_OBJECT

public:
    // `writePicture` comes before the description, which would else place an old picture that could not be replaced.
    CSaveEMapRasterDlg(qv::Workplace& place, std::filesystem::path file, RASTERSTC raster, EMapRaster kind,
                       QWidget* parent, std::function<CQvError()> writePicture = {});

    // Of the picture, named after the precinct.
    std::filesystem::path GetFile() const;

protected:
    CQvError Apply() override;

private:
    std::filesystem::path Beside(const char* extension) const;
    bool MayReplace(const std::filesystem::path& file);
    CQvError WritePicture(const qv::RasterImage& image);

    qv::Workplace& place_;
    std::filesystem::path file_;
    RASTERSTC raster_;
    EMapRaster kind_;
    std::function<CQvError()> writePicture_;
    std::string identifier_;
    std::string name_;
    bool isRle_ = false;
    QLineEdit* identifierEdit_;
};
