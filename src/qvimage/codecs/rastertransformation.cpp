/*
 * Carries a tree of rasters over into a second tree with the same folders, together with the files
 * that tell their places. ProcessSingleDirectory walks the folders and hands each file to
 * ConvertSingleRaster, which counts it and may copy it plainly when Convert fails. Convert finds
 * the place, has Transform load, process and save the picture, and ends with SaveParamFiles. A
 * CRasterData takes image, place and the kinds of description found through these steps. A failed
 * raster is logged and the walk goes on; a cancellation travels upwards.
 */
#include "qvimage/codecs/rastertransformation.h"

#include "qvcommon/files/paths.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvimage/codecs/imagefiles.h"
#include "qvimage/data/findplace.h"
#include "qvimage/data/georeferencefile.h"
#include "qvimage/data/geotiff.h"
#include "qvimage/imagetext.h"

#include <algorithm>

namespace fs = std::filesystem;

namespace {

// A raster that merely touches the wanted area, or overlaps it by a rounding error, is left out;
// 0.01 is a square of ten centimetres.
constexpr double leastShownArea = 0.01; // square metres

// Numbers of messages for ImageText. textWorkingIn serves twice: as a line of progress, and as the
// heading when that folder cannot be listed.
constexpr int textSameFolder = 8000, textRasterNotWritten = 8001, textTfwNotWritten = 8002, textPqgNotWritten = 8003,
              textNotCopied = 8004, textTafNotWritten = 8005, textWorkingIn = 8006, textEndWork = 8007,
              textStopped = 8008;

CQvError PrepareError(int text, const fs::path& path, const fs::path& other = {})
{
    return CQvError(qv::Format(qv::ImageText(text), qv::TextFromPath(path), qv::TextFromPath(other)))
        .SetErrFileAndLine();
}

CQvError Failure(std::string_view text, const fs::path& raster, std::string_view reason = {})
{
    return CQvError(qv::Format(text, qv::TextFromPath(raster)), reason).SetErrFileAndLine();
}

// The copy may be written, also when its source may not. A raster that is changed where it lies needs none.
std::error_code CopyAsPlainFile(const fs::path& source, const fs::path& target)
{
    std::error_code error;
    // Copying a file onto itself would fail, so the same file counts as done. An error here, as
    // when there is no target yet, does not matter, because copy_file sets it anew.
    if (fs::equivalent(source, target, error))
        return {};
    if (fs::copy_file(source, target, fs::copy_options::overwrite_existing, error))
        fs::permissions(target, fs::perms::owner_write, fs::perm_options::add, error);
    return error;
}

void RemoveWhenEmpty(const fs::path& folder)
{
    std::error_code ignored;
    if (fs::is_directory(folder, ignored) && fs::is_empty(folder, ignored))
        fs::remove(folder, ignored);
}

} // namespace

CTransformRasterBase::CTransformRasterBase(fs::path source, fs::path target, qv::Flags<TransformFile> options,
                                           QvPoints3 area, Talk talk)
    : source_(std::move(source)), target_(std::move(target)), options_(options), area_(std::move(area)),
      talk_(std::move(talk))
{
}

void CTransformRasterBase::Log(std::string_view line) const
{
    if (talk_.log)
        talk_.log(line);
}

// With source_ /maps and target_ /new, /maps/a/b.tif becomes /new/a/b.tif.
fs::path CTransformRasterBase::TargetOf(const fs::path& source) const
{
    return (target_ / source.lexically_relative(source_)).lexically_normal();
}

// Gives an error only when both trees are the same, when the folder cannot be listed or when the
// work is cancelled. Failures of single rasters go to the log.
CQvError CTransformRasterBase::ProcessSingleDirectory(const fs::path& folder)
{
    std::error_code error;
    if (fs::equivalent(source_, target_, error))
        return CQvError(qv::ImageText(textSameFolder)).SetErrFileAndLine();
    Log(qv::Format(qv::ImageText(textWorkingIn), qv::TextFromPath(folder)));
    // The list is complete before any raster is converted, because files written into a folder
    // while it is being listed may or may not turn up in the listing.
    std::vector<fs::path> entries;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder, error))
        entries.push_back(entry.path());
    if (error)
        return CQvError(qv::Format(qv::ImageText(textWorkingIn), qv::TextFromPath(folder)), error.message())
            .SetErrFileAndLine();
    std::ranges::sort(entries);
    for (const fs::path& entry : entries) {
        if (fs::is_directory(entry, error)) {
            // The new tree may lie inside the old one.
            const CQvError failure = fs::equivalent(entry, target_, error) ? CQvError() : ProcessSingleDirectory(entry);
            // Convert creates the target folder before it knows whether the raster succeeds, so a
            // folder can be left with nothing in it. It is looked at after its subfolders, which
            // may have been removed by then.
            RemoveWhenEmpty(TargetOf(entry));
            if (failure.IsError())
                Log(failure.GetMessage());
            // Other failures of a subfolder end with the log line; only a cancellation leaves this
            // folder too.
            if (failure.IsCancelled())
                return failure;
            continue;
        }
        // Asked before each file, so a raster that has been begun is finished first.
        if (IsStopped())
            return CQvError(qv::ImageText(textStopped), {}, CQvError::CodeCancelled);
        const CQvError failure = ConvertSingleRaster(entry, TargetOf(entry));
        if (failure.IsError())
            Log(qv::Format("Plik: %s\n%s"_pl, qv::TextFromPath(entry), failure.GetMessage()));
        if (failure.IsCancelled()) {
            // A yes gives up the rest of this folder but returns no error, so the folder above
            // goes on with its next entry. With nobody to ask, the whole work ends.
            const bool goesOn = talk_.ask && talk_.ask("Czy kontynuować transformację w kolejnych katalogach?"_pl);
            return goesOn ? CQvError() : failure;
        }
    }
    return {};
}

bool CTransformRasterBase::IsStopped() const
{
    // With somebody to ask, a stop counts only once it is confirmed; otherwise it counts at once.
    return talk_.isStopped && talk_.isStopped() && (!talk_.ask || talk_.ask(qv::ImageText(textEndWork)));
}

CQvError CTransformRasterBase::ConvertSingleRaster(const fs::path& source, const fs::path& target)
{
    // A TIFF may have its place inside, so it passes without files beside it. Whether it really
    // has one is found out in Convert.
    if (!IMGIsImageServed(source) ||
        (options_.Has(TransformFile::OnlyPlaced) && !qv::IsTiffName(source) && !IsParamFileExists(source)))
        return {};
    ++counts_.processed;
    const CQvError failure = Convert(source, target);
    if (!failure.IsError())
        return {};
    ++counts_.failed;
    // With ParametersOnly no pictures are written, so no plain copy is made either.
    if (!options_.Has(TransformFile::CopyFailed) || options_.Has(TransformFile::ParametersOnly))
        return failure;
    std::error_code ignored;
    // Convert may have failed before it created the folder.
    fs::create_directories(target.parent_path(), ignored);
    const bool isCopied = !CopyAsPlainFile(source, target);
    // The failure is returned even when the copy succeeded, so that it reaches the log. If the
    // copy fails as well, that error takes its place, except for a cancellation, which the caller
    // must still recognise.
    return isCopied || failure.IsCancelled() ? failure : PrepareError(textRasterNotWritten, target);
}

CQvError CTransformRasterBase::Convert(const fs::path& source, const fs::path& target)
{
    using enum qv::GeoreferenceFile;
    const bool isWritten = !options_.Has(TransformFile::ParametersOnly);
    auto head = qv::ReadImageHead(source);
    if (!head)
        return Failure("Brak możliwości odczytu rozmiaru rastra %s"_pl, source);
    // What the source has decides what SaveParamFiles writes: a kind that is missing here is not
    // added, apart from the world file when only parameters are wanted.
    CRasterData raster{.hasPqg = HasGeoreferenceFile(source, Pqg),
                       .hasWorldFile = HasGeoreferenceFile(source, Tfw),
                       .hasTaf = HasGeoreferenceFile(source, Taf),
                       .hasGeoTiff = HasGeoreferenceFile(source, GeoTiff)};
    const auto found = qv::FindPlace(source, head->size);
    counts_.pqgs += raster.hasPqg;
    // With ParametersOnly a world file is written for each placed raster, so a GeoTIFF without one
    // counts here as well as among the GeoTIFFs.
    counts_.worldFiles += raster.hasWorldFile || (found && !isWritten);
    counts_.tafs += raster.hasTaf;
    counts_.geoTiffs += raster.hasGeoTiff;
    if (!found)
        return Failure("Plik %s nie zawiera danych georeferencyjnych"_pl, source);
    raster.place = found->place;
    // Lying outside of the wanted area is no failure: nothing is written, and no error is told.
    if (!IsIntersected(raster, head->size))
        return {};
    std::error_code error;
    fs::create_directories(target.parent_path(), error);
    if (error)
        return PrepareError(textRasterNotWritten, target);
    if (isWritten) {
        if (CQvError failure = Transform(raster, source, target); failure.IsError())
            return failure;
        // Processing gets the raster to change, so size and resolution are taken from the image
        // that was saved. The size has rows first, hence the height before the width.
        head = {.size = {raster.image.Height(), raster.image.Width()},
                .resolutionX = raster.image.ResolutionX(),
                .resolutionY = raster.image.ResolutionY()};
    }
    return SaveParamFiles(raster, *head, source, target);
}

CQvError CTransformRasterBase::Transform(CRasterData& raster, const fs::path& source, const fs::path& target)
{
    auto image = IMGLoadImage(source);
    if (image.IsError())
        return Failure("Błąd ładowania pliku rastra %s"_pl, source, image.error.GetExplanation());
    // A warning does not stop the work; the image is still used.
    if (image.error.IsWarning())
        Log(image.error.GetMessage());
    raster.image = std::move(image.value);
    if (CQvError failure = ProcessRasterImage(raster); failure.IsError())
        return failure.SetErrFileAndLine();
    const CQvError failure = IMGSaveImage(target, IMGGetFileType(target, &raster.image), raster.image);
    // The message names the target, and the reason from the saver goes along as its explanation.
    return failure.IsError()
               ? CQvError(PrepareError(textRasterNotWritten, target).GetMessage(), failure.GetMessageExt())
                     .SetErrFileAndLine()
               : CQvError();
}

// Height goes into the first coordinate and width into the second. From 0, 0, with 2 rows, 3
// columns and dots of 10, the corners are (0, 0), (20, 0), (20, 30) and (0, 30).
QvPoints3 CTransformRasterBase::CalculateRasterPoints(const CRasterData& raster, const qv::RasterSize& size)
{
    const auto& [left, bottom, width, height] = raster.place;
    const double top = bottom + size.rows * height;
    const double right = left + size.columns * width;
    return {{bottom, left}, {top, left}, {top, right}, {bottom, right}};
}

bool CTransformRasterBase::IsIntersected(const CRasterData& raster, const qv::RasterSize& size) const
{
    return area_.empty() || std::abs(GMPolyIntArea(CalculateRasterPoints(raster, size), area_)) > leastShownArea;
}

// Looks only for files beside the raster; a place inside a TIFF is not asked for here.
bool CTransformRasterBase::IsParamFileExists(const fs::path& raster)
{
    using enum qv::GeoreferenceFile;
    constexpr qv::GeoreferenceFile kinds[] = {Pqg, Tfw, Taf};
    return std::ranges::any_of(kinds, [&](qv::GeoreferenceFile kind) { return HasGeoreferenceFile(raster, kind); });
}

CQvError CTransformRasterBase::CopyParamFile(const fs::path& source, const fs::path& target, const char* extension)
{
    const fs::path from = qv::FindBeside(source, extension);
    const fs::path to = qv::FindBeside(target, extension);
    return CopyAsPlainFile(from, to) ? PrepareError(textNotCopied, from, to) : CQvError();
}

void CTransformRasterBase::DeleteParamFile(const fs::path& raster, const char* extension)
{
    std::error_code ignored;
    fs::remove(qv::FindBeside(raster, extension), ignored);
}

// The picture's own tags come first, then the world file, .pqg and .taf. The first failure ends
// the sequence, and what was written before it stays.
CQvError CTransformRasterBase::SaveParamFiles(const CRasterData& raster, const qv::ImageHead& head,
                                              const fs::path& source, const fs::path& target) const
{
    const auto& [left, bottom, pixelWidth, pixelHeight] = raster.place;
    const bool isWritten = !options_.Has(TransformFile::ParametersOnly);
    // Tags go into the picture itself, so they are written only when this run has saved one.
    if (isWritten && qv::IsTiffName(target))
        if (CQvError failure = IMGSaveGeoTifFile(target, head.size.rows, raster.place); failure.IsError())
            return failure.SetErrFileAndLine();
    if ((!isWritten || raster.hasWorldFile) &&
        IMGSaveTFWParameterFile(target, head.size.rows, raster.place).IsError()) {
        // A world file may have one of several extensions, so whatever is found beside the target
        // is removed, not just one name.
        for (const fs::path& file : qv::FindWorldFiles(target))
            DeleteParamFile(target, file.extension().string().c_str());
        return PrepareError(textTfwNotWritten, target);
    }
    // A copy that keeps the old place must not stay beside the new raster.
    const auto save = [&](const char* extension, int text, const auto& update) {
        // The copy comes first because the update then works on it at the target. If the copy
        // fails, the update is not tried.
        CQvError failure = CopyParamFile(source, target, extension);
        if (!failure.IsError() && update().IsError())
            failure = PrepareError(text, target);
        if (failure.IsError())
            DeleteParamFile(target, extension);
        return failure;
    };
    CQvError failure;
    if (raster.hasPqg)
        failure = save(".pqg", textPqgNotWritten, [&] {
            // Without another system the old name stays, whatever program gave it.
            const CQvUcs* ucs = GetDstUcs();
            const bool isMoved = ucs && ucs->IsSet();
            return IMGSavePQGParameterFile(target, isMoved ? *ucs : CQvUcs(), head.size, raster.place,
                                           isMoved ? IMGLoadPQGHeader(source).value : std::nullopt);
        });
    if (raster.hasTaf && !failure.IsError())
        failure = save(".taf", textTafNotWritten, [&] {
            // A resolution in dots per metre becomes dots per inch, with 300 when it is unknown:
            // 10000 gives 254.
            const auto inches = [](double perMetre) { return perMetre > 0 ? perMetre * qv::MetresInInch : 300; };
            const double resolution = inches(head.resolutionX);
            // The last number is the scale: dots per metre of paper times metres of ground per
            // dot. At 254 dots per inch and 0.5 metres per dot it is 10000 * 0.5 = 5000.
            return IMGUpdateTAFParameterFile(
                target,
                {{bottom, left}, resolution, inches(head.resolutionY), resolution / qv::MetresInInch * pixelWidth},
                head.size);
        });
    return failure;
}
