/*
 * Keeps the pictures of a report under numbers and, on saving, puts them in a folder beside the
 * page: stamped, converted to PNG or simply copied. Add settles where a picture goes below that
 * folder, and CopyBeside notes the place again, as the extension may change. Address is made from
 * that place, so the copying has to come first.
 */
#include "qvcommon/report/output/reportimages.h"

#include "qvcommon/files/filemessage.h"
#include "qvcommon/files/folders.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/report/imagetools.h"
#include "qvcommon/text/polish.h"

#include <QUrl>

#include <algorithm>
#include <array>

namespace fs = std::filesystem;

namespace qv {

namespace {

bool HasExtension(const fs::path& name, std::string_view extension)
{
    return EqualNoCase(name.extension().string(), extension);
}

bool IsTiff(const fs::path& name)
{
    return HasExtension(name, ".tif") || HasExtension(name, ".tiff");
}

// A name out of data must not lead out of the report's own folder.
fs::path PlaceFor(std::string_view name)
{
    // Normalising first resolves harmless steps back: "a/../b.png" becomes "b.png". If ".." is
    // still left, or the path is absolute, only the file name is used.
    const fs::path place = PathFromText(name).lexically_normal();
    const bool staysInside = place.is_relative() && std::ranges::find(place, fs::path("..")) == place.end();
    return staysInside ? place : place.filename();
}

} // namespace

bool IsReportImage(std::string_view name)
{
    constexpr std::array<std::string_view, 7> shown = {".jpg", ".jpeg", ".gif", ".png", ".bmp", ".tif", ".tiff"};
    const fs::path path = PathFromText(name);
    return std::ranges::any_of(shown, [&](std::string_view extension) { return HasExtension(path, extension); });
}

fs::path CompanionFolder(const fs::path& report)
{
    return report.parent_path() / (report.stem() += "_pliki");
}

std::string AddressInPage(const fs::path& report, const fs::path& place)
{
    // The slash is exempt from the encoding, so subfolders stay separate, while a blank becomes
    // %20.
    return QUrl::toPercentEncoding(PathToQt(CompanionFolder(report).filename() / place), "/").toStdString();
}

std::size_t CompanionImages::Add(ReportImage image)
{
    // Taken before the image is moved away in the next line.
    fs::path place = PlaceFor(image.name);
    images_.push_back({std::move(image), std::move(place)});
    return images_.size() - 1;
}

CQvError CompanionImages::Copy(Item& item, const fs::path& folder, const CQvReport::Saving& saving)
{
    const fs::path& source = item.image.source;
    ImageTools* const tools = saving.imageTools;
    const bool convert = tools && IsTiff(item.place);
    fs::path target = folder / item.place;
    if (convert)
        target.replace_extension(".png");
    // Stamping goes before converting: a TIFF that is stamped already has a target ending in
    // ".png", so it needs no second step.
    if (tools && saving.stamp && tools->IsServed(source)) {
        if (CQvError error = tools->Stamp(source, target, *saving.stamp); error.IsError())
            return error;
    } else if (convert) {
        if (CQvError error = tools->ConvertToPng(source, target); error.IsError())
            return error;
    } else {
        std::error_code failure;
        fs::copy_file(source, target, fs::copy_options::overwrite_existing, failure);
        if (failure)
            return FileError(5190, source, failure);
    }
    // Reached only on success; after a failure the item keeps its former place.
    item.place = target.lexically_relative(folder);
    return {};
}

CQvError CompanionImages::CopyBeside(const fs::path& report, const CQvReport::Saving& saving)
{
    const fs::path folder = CompanionFolder(report);
    CQvError outcome;
    for (Item& item : images_) {
        if (CQvError error = make_path_file(folder / item.place); error.IsError())
            return error.SetErrFileAndLine();
        if (const CQvError error = Copy(item, folder, saving); error.IsError())
            outcome.Merge(CQvError::Warning(error.GetMessage(), error.GetExplanation()));
    }
    return outcome;
}

std::string CompanionImages::Address(std::size_t number, const fs::path& report) const
{
    // The number is not checked and must come from Add.
    return AddressInPage(report, images_[number].place);
}

} // namespace qv
