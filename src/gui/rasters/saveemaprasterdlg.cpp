/*
 * Asks for the identifier and name of a precinct and writes a .pqg description, named after the
 * identifier, into the folder of the given file. A whole raster is first saved as a TIFF with its
 * georeference; otherwise the picture is left to the caller's writePicture, if there is one. Apply
 * settles the empty fields, the file name and the questions about existing files before it writes,
 * and writes the description last, so a failed picture leaves no new description behind.
 */
#include "gui/rasters/saveemaprasterdlg.h"

#include "core/rasters/rasterpicture.h"
#include "gui/shell/workplace.h"
#include "qvcommon/files/filemessage.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/polish.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/kit/cursors.h"
#include "qvimage/codecs/imagefiles.h"
#include "qvimage/data/geotiff.h"

#include <QButtonGroup>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace fs = std::filesystem;

namespace {

// A name typed here must not lead into another folder.
bool IsFileName(std::string_view name)
{
    // An empty name passes, so Apply tests for that first. The letter is taken as unsigned because
    // Polish letters have bytes above 127, which a signed char would put below the space.
    return name.find_first_of("/\\:*?\"<>|") == std::string_view::npos && !name.starts_with('.') &&
           std::ranges::none_of(name, [](unsigned char letter) { return letter < ' '; });
}

} // namespace

CSaveEMapRasterDlg::CSaveEMapRasterDlg(qv::Workplace& place, fs::path file, RASTERSTC raster, EMapRaster kind,
                                       QWidget* parent, std::function<CQvError()> writePicture)
    : CGDialog(WindowNumber::SaveEMapRaster, "cadastralRaster", u"Raster Mapy Ewidencyjnej"_s, parent), place_(place),
      file_(std::move(file)), raster_(std::move(raster)), kind_(kind), writePicture_(std::move(writePicture)),
      identifier_(qv::TextFromPath(file_.stem())), identifierEdit_(Make<QLineEdit>("identifier"))
{
    qv::Form form(this);
    constexpr int longestName = 64;
    form.Row(u"&Identyfikator obrębu:"_s, Fields().Text(identifierEdit_, identifier_, {.maxLength = longestName}));
    form.Row(u"&Nazwa obrębu:"_s, Fields().Text(Make<QLineEdit>("name"), name_, {.maxLength = longestName}));
    qv::Form packing = form.Group(u"Kompresja pliku rastrowego (TIFF):"_s);
    auto* fax = Make<QRadioButton>("ccitt4", u"&CCITT Group 4"_s);
    auto* rle = Make<QRadioButton>("rle", u"&RLE"_s);
    fax->setChecked(kind_ == EMapRaster::Whole);
    // isRle_ starts as false, so a whole raster begins with CCITT Group 4 chosen.
    Fields().Check(rle, isRle_);
    packing.Row(fax);
    packing.Row(rle);
    // The packing matters to WritePicture alone, which runs for a whole raster, so both buttons
    // are disabled through their parent otherwise.
    fax->parentWidget()->setEnabled(kind_ == EMapRaster::Whole);
    form.Buttons({MakeOk(), MakeCancel()});
}

fs::path CSaveEMapRasterDlg::Beside(const char* extension) const
{
    // The extension is appended, not replaced, so that dots in the identifier survive: "12.0001"
    // gives "12.0001.tif", where replace_extension would give "12.tif".
    fs::path file = file_.parent_path() / qv::PathFromText(identifier_);
    return file += extension;
}

fs::path CSaveEMapRasterDlg::GetFile() const
{
    return Beside(".tif");
}

bool CSaveEMapRasterDlg::MayReplace(const fs::path& file)
{
    // With an error code exists does not throw but answers false, so a file that cannot be looked
    // up raises no question.
    std::error_code ignored;
    if (!fs::exists(file, ignored) ||
        QvAskYesNo(u"Istnieje już plik o nazwie:\n%1\nCzy zamienić istniejący plik?"_s.arg(qv::PathToQt(file)),
                   QvButton::No))
        return true;
    // Another identifier gives another file name, so the user is led back to it after a No.
    qv::LeadTo(identifierEdit_);
    return false;
}

CQvError CSaveEMapRasterDlg::WritePicture(const qv::RasterImage& image)
{
    const IMGFileType type = isRle_ ? IMGFileType::TiffRle : IMGFileType::TiffCcitt4;
    if (CQvError error = IMGSaveImage(GetFile(), type, image); error.IsError())
        return error.SetErrFileAndLine();
    return IMGSaveGeoTifFile(GetFile(), image.Height(), qv::GeoreferenceOf(raster_)).SetErrFileAndLine();
}

CQvError CSaveEMapRasterDlg::Apply()
{
    if (identifier_.empty() || name_.empty()) {
        // With both fields empty the identifier comes first. The name field is not kept as a
        // member and is found by its object name.
        qv::LeadTo(identifier_.empty() ? identifierEdit_ : findChild<QLineEdit*>(u"name"_s));
        return CQvError("Nie uzupełniono danych!"_pl);
    }
    if (!IsFileName(identifier_)) {
        qv::LeadTo(identifierEdit_);
        return CQvError("Identyfikator będzie nazwą pliku i nie może zawierać znaków / \\ : * ? \" < > |"_pl);
    }
    const bool isWhole = kind_ == EMapRaster::Whole;
    // For "map.jpg" the identifier "MAP" is no new name, and its .pqg is replaced without a
    // question; "MAP2" would ask first.
    const bool isRenamed = !qv::EqualNoCase(identifier_, qv::TextFromPath(file_.stem()));
    if ((isWhole && !MayReplace(GetFile())) || (isRenamed && !MayReplace(Beside(".pqg"))))
        return CQvError::Cancelled();

    const CQvWaitCursor wait;
    // The picture is read even when it is not written here, because the description needs its
    // height and width.
    const auto [image, damaged] = raster_.picture->GetImage();
    if (damaged.IsError())
        return damaged;
    if (isWhole || writePicture_)
        if (const CQvError error = isWhole ? WritePicture(image) : writePicture_(); error.IsError())
            return error;
    // The header names the picture file when that is in another format; for a whole raster the
    // field stays empty.
    const qv::PqgHeader header{isWhole ? std::string() : qv::TextFromPath(file_.filename()), {}, identifier_, name_};
    return IMGSavePQGParameterFile(Beside(".pqg"), place_.Database().GetJob().ucs, {image.Height(), image.Width()},
                                   qv::GeoreferenceOf(raster_), header)
        .SetErrFileAndLine();
}
