#include "qvimage/codecs/rastertransformation.h"

#include "qvcommon/files/paths.h"
#include "qvcommon/geometry/measures.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvimage/codecs/imagefiles.h"
#include "qvimage/data/findplace.h"
#include "qvimage/data/geotiff.h"
#include "qvimage/imagetext.h"

#include <algorithm>

namespace fs = std::filesystem;

namespace {

constexpr double leastShownArea = 0.01; // square metres
constexpr qv::GeoreferenceFile parameterFiles[] = {qv::GeoreferenceFile::Pqg, qv::GeoreferenceFile::Tfw,
                                                   qv::GeoreferenceFile::Taf};

constexpr int textSameFolder = 8000, textRasterNotWritten = 8001, textTfwNotWritten = 8002, textPqgNotWritten = 8003,
              textTafNotWritten = 8005, textWorkingIn = 8006, textEndWork = 8007, textStopped = 8008;

CQvError PrepareError(int text, const fs::path& path)
{
    return CQvError(qv::Format(qv::ImageText(text), qv::TextFromPath(path))).SetErrFileAndLine();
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

fs::path CTransformRasterBase::TargetOf(const fs::path& source) const
{
    return (target_ / source.lexically_relative(source_)).lexically_normal();
}

CQvError CTransformRasterBase::ProcessSingleDirectory(const fs::path& folder)
{
    std::error_code error;
    if (fs::equivalent(source_, target_, error))
        return CQvError(qv::ImageText(textSameFolder)).SetErrFileAndLine();
    Log(qv::Format(qv::ImageText(textWorkingIn), qv::TextFromPath(folder)));
    std::vector<fs::path> entries;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder, error))
        entries.push_back(entry.path());
    if (error)
        return CQvError(qv::Format(qv::ImageText(textWorkingIn), qv::TextFromPath(folder)), error.message())
            .SetErrFileAndLine();
    std::ranges::sort(entries);
    for (const fs::path& entry : entries) {
        CQvError stopped;
        // The new tree may lie inside the old one.
        if (!fs::is_directory(entry, error))
            stopped = ProcessFile(entry);
        else if (!fs::equivalent(entry, target_, error))
            stopped = ProcessSingleDirectory(entry);
        if (stopped.IsCancelled())
            return stopped;
        if (stopped.IsError())
            Log(stopped.GetMessage());
    }
    return {};
}

CQvError CTransformRasterBase::ProcessFile(const fs::path& file)
{
    if (talk_.isStopped && talk_.isStopped() && (!talk_.ask || talk_.ask(qv::ImageText(textEndWork))))
        return CQvError(qv::ImageText(textStopped), {}, CQvError::CodeCancelled);
    const CQvError failure = ConvertSingleRaster(file, TargetOf(file));
    if (failure.IsError() && !failure.IsCancelled())
        Log(qv::Format("Plik: %s\n%s"_pl, qv::TextFromPath(file), failure.GetMessage()));
    return failure.IsCancelled() ? failure : CQvError();
}

CQvError CTransformRasterBase::ConvertSingleRaster(const fs::path& source, const fs::path& target)
{
    const auto hasFile = [&](qv::GeoreferenceFile kind) { return HasGeoreferenceFile(source, kind); };
    if (!IMGIsImageServed(source) || (options_.Has(TransformFile::OnlyPlaced) && !qv::IsTiffName(source) &&
                                      std::ranges::none_of(parameterFiles, hasFile)))
        return {};
    ++counts_.processed;
    const CQvError failure = Convert(source, target);
    if (!failure.IsError())
        return {};
    ++counts_.failed;
    std::error_code notCopied;
    if (options_.Has(TransformFile::CopyFailed) && !options_.Has(TransformFile::ParametersOnly)) {
        fs::create_directories(target.parent_path(), notCopied);
        fs::copy_file(source, target, fs::copy_options::overwrite_existing, notCopied);
    }
    return notCopied ? PrepareError(textRasterNotWritten, target) : failure;
}

CQvError CTransformRasterBase::Convert(const fs::path& source, const fs::path& target)
{
    auto image = IMGLoadImage(source);
    if (image.IsError())
        return image.error;
    if (image.error.IsWarning())
        Log(image.error.GetMessage());
    const auto found = qv::FindPlace(source, {image.value.Height(), image.value.Width()});
    if (!found)
        return CQvError(qv::Format("Plik %s nie zawiera danych georeferencyjnych"_pl, qv::TextFromPath(source)))
            .SetErrFileAndLine();
    CRasterData raster{std::move(image.value), found->place};
    if (!IsIntersected(raster))
        return {};
    std::error_code error;
    fs::create_directories(target.parent_path(), error);
    if (error)
        return PrepareError(textRasterNotWritten, target);
    if (!options_.Has(TransformFile::ParametersOnly)) {
        if (CQvError failure = ProcessRasterImage(raster); failure.IsError())
            return failure.SetErrFileAndLine();
        if (const CQvError failure = IMGSaveImage(target, IMGGetFileType(target, &raster.image), raster.image);
            failure.IsError())
            return CQvError(PrepareError(textRasterNotWritten, target).GetMessage(), failure.GetMessageExt())
                .SetErrFileAndLine();
    }
    return SaveParamFiles(raster, source, target);
}

bool CTransformRasterBase::IsIntersected(const CRasterData& raster) const
{
    if (area_.empty())
        return true;
    const auto& [left, bottom, width, height] = raster.place;
    const double top = bottom + raster.image.Height() * height;
    const double right = left + raster.image.Width() * width;
    const QvPoints3 outline = {{bottom, left}, {top, left}, {top, right}, {bottom, right}, {bottom, left}};
    return std::abs(GMPolyIntArea(outline, area_)) > leastShownArea;
}

CQvError CTransformRasterBase::SaveParamFiles(const CRasterData& raster, const fs::path& source,
                                              const fs::path& target) const
{
    using enum qv::GeoreferenceFile;
    const auto& [image, place] = raster;
    const qv::RasterSize size{image.Height(), image.Width()};
    const bool isWritten = !options_.Has(TransformFile::ParametersOnly);
    if (isWritten && qv::IsTiffName(target))
        if (CQvError failure = IMGSaveGeoTifFile(target, size.rows, place); failure.IsError())
            return failure.SetErrFileAndLine();
    if ((!isWritten || HasGeoreferenceFile(source, Tfw)) && IMGSaveTFWParameterFile(target, size.rows, place).IsError())
        return PrepareError(textTfwNotWritten, target);
    if (const auto header = IMGLoadPQGHeader(source); header.value) {
        // Without another system the old name stays, whatever program gave it.
        std::error_code error;
        const auto copy = fs::path(target).replace_extension(".pqg");
        fs::copy_file(qv::FindWithoutCase(fs::path(source).replace_extension(".pqg")), copy,
                      fs::copy_options::overwrite_existing, error);
        const CQvUcs* ucs = GetDstUcs();
        const bool isMoved = ucs && ucs->IsSet();
        if (error || IMGSavePQGParameterFile(target, isMoved ? *ucs : CQvUcs(), size, place,
                                             isMoved ? header.value : std::nullopt)
                         .IsError())
            return PrepareError(textPqgNotWritten, target);
    }
    if (!HasGeoreferenceFile(source, Taf))
        return {};
    std::error_code error;
    fs::copy_file(qv::FindWithoutCase(fs::path(source).replace_extension(".taf")),
                  fs::path(target).replace_extension(".taf"), fs::copy_options::overwrite_existing, error);
    const auto inches = [](double perMetre) { return perMetre > 0 ? perMetre * qv::MetresInInch : 300; };
    const double resolution = inches(image.ResolutionX());
    const qv::TafPlace taf{{place.bottom, place.left},
                           resolution,
                           inches(image.ResolutionY()),
                           resolution / qv::MetresInInch * place.pixelWidth};
    return error || IMGUpdateTAFParameterFile(target, taf, size).IsError() ? PrepareError(textTafNotWritten, target)
                                                                           : CQvError();
}
