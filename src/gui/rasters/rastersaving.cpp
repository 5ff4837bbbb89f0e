/*
 * Asks for a file and a format, writes a raster there together with the files that describe its
 * position, and returns the path, or nothing when the user gives up or an error was shown. The
 * formats offered depend on the depth of the picture, and the proposed name comes from the
 * raster's own. Before anything is written, the user is warned if a position file would also apply
 * to another picture of the same name. When a description is wanted, its window receives the
 * writing of the raster as a callback; otherwise the raster is written directly.
 */
#include "gui/rasters/rastersaving.h"

#include "core/exchange/rasters/oldformats.h"
#include "core/exchange/rasters/pqrfile.h"
#include "core/exchange/rasters/rasterfile.h"
#include "core/rasters/rasterpicture.h"
#include "gui/rasters/saveemaprasterdlg.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/filedialog.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/kit/cursors.h"
#include "qvimage/codecs/imagefiles.h"
#include "qvimage/data/geotiff.h"
#include "qvimage/imagetext.h"

using namespace Qt::StringLiterals;

namespace fs = std::filesystem;

namespace {

// The order matters: SaveRasterAs compares with "> Pqg" to find the formats that can have a PQG
// file beside them, so new ones of that sort belong after it.
enum class SavedAs
{
    Pqr,
    Pqg,
    Pcx,
    Image
};

// The depths are bits per pixel and both limits are included.
struct RasterKind
{
    QvFileType type;
    SavedAs savedAs;
    IMGFileType imageType = IMGFileType::None;
    int leastDepth = 1;
    int mostDepth = 32;
};

std::vector<RasterKind> KindsFor(int depth)
{
    using enum SavedAs;
    std::vector<RasterKind> kinds = {
        {{u"Wpasowane rastry PLANORIS Orvex (PQR)"_s, u"pqr"_s}, Pqr},
        {{u"Raster Mapy Ewidencyjnej (PQG)"_s, u"pqg"_s}, Pqg, {}, 1, 1},
        {{u"Mapa bitowa (BMP)"_s, u"bmp"_s}, Image, IMGFileType::Bmp},
        {{u"Graphics Interchange Format (GIF)"_s, u"gif"_s}, Image, IMGFileType::Gif, 1, 8},
        {{u"Jpeg"_s, u"jpg"_s}, Image, IMGFileType::Jpeg, 4},
        {{u"PC Paintbrush (PCX)"_s, u"pcx"_s}, Pcx, {}, 1, 8},
        {{u"Portable Network Graphics (PNG)"_s, u"png"_s}, Image, IMGFileType::Png},
        {{u"Plik TIFF (CCITT Group 3)"_s, u"tif"_s}, Image, IMGFileType::TiffCcitt3, 1, 1},
        {{u"Plik TIFF (CCITT Group 4)"_s, u"tif"_s}, Image, IMGFileType::TiffCcitt4, 1, 1},
        {{u"Plik TIFF (LZW)"_s, u"tif"_s}, Image, IMGFileType::TiffLzw},
        {{u"Plik TIFF (nieskompresowany)"_s, u"tif"_s}, Image, IMGFileType::TiffPlain},
        {{u"Plik TIFF (RLE)"_s, u"tif"_s}, Image, IMGFileType::TiffRle, 1, 1},
    };
    // One bit per pixel leaves out only JPEG. With 24 bits, PQR, BMP, JPEG, PNG and the LZW and
    // uncompressed TIFF remain.
    std::erase_if(kinds, [&](const RasterKind& kind) { return depth < kind.leastDepth || depth > kind.mostDepth; });
    return kinds;
}

CQvError WritePcx(const fs::path& file, const qv::RasterImage& image)
{
    const auto content = qv::EncodePcx(image);
    const CQvError error = content.IsError() ? content.error : qv::WriteWholeFile(file, content.value);
    // Failures in encoding and in writing end in the same message, which names the file and adds
    // the cause.
    return error.IsError() ? qv::ImageError(qv::imagetext::CannotSave, file, error.GetMessage()) : CQvError();
}

CQvError Write(const RasterKind& kind, const fs::path& file, const RASTERSTC& raster, const qv::RasterImage& image)
{
    switch (kind.savedAs) {
    case SavedAs::Pqr:
        // This format takes the raster itself, with its position; the branches below get only the
        // image, so the position has to go into files beside it.
        if (const CQvError error = qv::WritePqrFile(file, raster); error.IsError())
            return qv::ImageError(qv::imagetext::CannotSave, file, error.GetMessage());
        return {};
    case SavedAs::Pcx:
        return WritePcx(file, image);
    default:
        return IMGSaveImage(file, kind.imageType, image);
    }
}

fs::path ProposedName(const qv::Workplace& place, const RASTERSTC& raster)
{
    const fs::path& usual = place.Document().GetSettings().jobsFolder;
    fs::path name = qv::PathFromText(raster.name);
    // An empty name, or one that ends in a separator, has no file part to propose.
    if (!name.has_filename())
        return usual / "Bez nazwy";
    // Sheets have names like "6.179.21".
    const std::string extension = name.extension().string();
    // An extension is dropped only if it contains a letter: "plan.tif" becomes "plan", but
    // "6.179.21" keeps its ".21". Setting the bit of the space turns ASCII capitals into small
    // letters, so one range is enough.
    if (std::ranges::any_of(extension, [](char letter) { return (letter | ' ') >= 'a' && (letter | ' ') <= 'z'; }))
        name.replace_extension();
    // The user may have typed a description in place of the path.
    std::error_code ignored;
    // A failed check counts as no folder, and the file name is then proposed in the jobs folder.
    return fs::is_directory(name.parent_path(), ignored) ? name : usual / name.filename();
}

// Pictures of one name share the files beside them: "scan.png" would take "scan.tif" along to its new place.
bool MayPlaceNeighbour(const fs::path& file, bool isDescribed, bool withWorldFile, bool updatesOthers)
{
    using enum qv::GeoreferenceFile;
    // A file counts as written if it is asked for now, or if it already exists and this save
    // updates the existing ones.
    const auto isWritten = [&](bool isNew, qv::GeoreferenceFile kind) {
        return isNew || (updatesOthers && qv::HasGeoreferenceFile(file, kind));
    };
    const char* const shared = isWritten(isDescribed, Pqg)     ? ".pqg"
                               : isWritten(withWorldFile, Tfw) ? ".tfw"
                               : isWritten(false, Taf)         ? ".taf"
                                                               : nullptr;
    // Without a position file nothing is shared, so there is nothing to ask.
    if (!shared)
        return true;
    std::error_code ignored;
    // The first other picture found with the same base name decides: the user is asked once, with
    // No as the default. The search ignores case, so "SCAN.TIF" is found for "scan.png" too.
    for (const char* extension : {".bmp", ".gif", ".jpg", ".jpeg", ".pcx", ".png", ".rlc", ".sld", ".tif", ".tiff"})
        if (const fs::path other = qv::FindWithoutCase(fs::path(file).replace_extension(extension));
            other != file && fs::is_regular_file(other, ignored))
            return QvAskYesNo(
                u"Plik '%1' określi też położenie rastra '%2'.\nCzy zapisać?"_s.arg(
                    qv::PathToQt(fs::path(file).replace_extension(shared).filename()), qv::PathToQt(other.filename())),
                QvButton::No);
    return true;
}

} // namespace

std::optional<fs::path> qv::SaveRasterAs(Workplace& place, const RASTERSTC& raster, QWidget* parent)
{
    // A damaged picture is refused before the user has to choose anything.
    const auto [image, damaged] = raster.picture->GetImage();
    if (damaged.IsError()) {
        DisplayError(damaged);
        return std::nullopt;
    }
    const std::vector<RasterKind> kinds = KindsFor(image.Depth());
    // The question holds pointers to these two and the ticks come back through them, so they must
    // live until QvSaveFile returns.
    bool withPqg = true, withWorldFile = false;
    QvFileQuestion question{
        .title = u"Zapisz raster jako"_s, .proposed = ProposedName(place, raster), .parent = parent};
    // The types keep the order of kinds, so the number of the chosen type is also an index into
    // kinds.
    std::ranges::transform(kinds, std::back_inserter(question.types), &RasterKind::type);
    question.optionsTitle = u"Zapisz plik parametrów:"_s;
    // The test looks at the kind and not at its number, because above one bit per pixel PQG is
    // missing from the list and the numbers shift.
    question.options = {
        {u"PQG"_s, &withPqg,
         [&](int type) { return kinds[std::size_t(type)].savedAs > SavedAs::Pqg; }}, // the first two need none
        {u"TFW"_s, &withWorldFile}};
    const auto answer = QvSaveFile(question);
    if (!answer)
        return std::nullopt;

    fs::path file = answer->file;
    const RasterKind& kind = kinds[std::size_t(answer->type)];
    const bool isCadastral = kind.savedAs == SavedAs::Pqg;
    // withPqg starts as true and may still be so when PQR is chosen, hence the separate test for
    // that format.
    const bool isDescribed = isCadastral || (withPqg && kind.savedAs != SavedAs::Pqr);
    // For PQG the chosen name is that of the description and the picture lies beside it:
    // "sheet.pqg" goes with "sheet.tif". Neighbours are looked for by the picture's name.
    const fs::path picture = isCadastral ? fs::path(file).replace_extension(".tif") : file;
    if (!MayPlaceNeighbour(picture, isDescribed, withWorldFile, kind.savedAs != SavedAs::Pqr))
        return std::nullopt;
    if (isDescribed) {
        CSaveEMapRasterDlg names(place, file, raster, isCadastral ? EMapRaster::Whole : EMapRaster::DescriptionOnly,
                                 parent, [&] { return Write(kind, file, raster, image); });
        if (names.exec() != QDialog::Accepted)
            return std::nullopt;
        // For PQG the final name comes from the window, so what follows must use it in place of
        // the first answer.
        file = isCadastral ? names.GetFile() : file;
    }
    const CQvWaitCursor wait;
    // With a description the writing was already handed to the window above, so it is not
    // repeated. From here each step runs only if the one before succeeded, and the first error is
    // the one shown.
    CQvError error = isDescribed ? CQvError() : Write(kind, file, raster, image);
    if (!error.IsError() && withWorldFile)
        error = IMGSaveTFWParameterFile(file, image.Height(), GeoreferenceOf(raster));
    // A fitted raster has its place inside; what lies beside it belongs to another picture.
    if (!error.IsError() && kind.savedAs != SavedAs::Pqr)
        error = SaveRasterGeoreference(raster, image, file, place.Database().GetJob().ucs);
    if (!error.IsError())
        return file;
    DisplayError(error.SetErrFileAndLine());
    return std::nullopt;
}
