/*
 * Runs two outside tools: one joins two PDF files, the other makes reduced copies and first-page
 * pictures of the images in a folder tree. Both jobs check what they were given, prepare the place
 * of the result and hand the arguments to one helper. That helper lets the tool write under a
 * temporary name and moves the result to its real name after success. The first failure ends a job
 * and goes back to the caller as an error.
 */
#include "qvcommon/files/batchjobs.h"

#include "qvcommon/files/folders.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/processes.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/texttable.h"

#include <algorithm>
#include <array>

namespace fs = std::filesystem;
using namespace Qt::StringLiterals;

namespace {

#ifdef _WIN32
constexpr std::string_view programSuffix = ".exe";
#else
constexpr std::string_view programSuffix;
#endif

QString Whole(const fs::path& path)
{
    // A whole path cannot be taken for an option, nor for the name of a format.
    return qv::PathToQt(fs::absolute(path));
}

constexpr std::chrono::minutes patience(5); // a hidden program that waits for an answer would hold the file for ever

// Runs the tool on a new name first: an older result must not pass for the new one.
CQvError Make(const fs::path& tool, QStringList arguments, const fs::path& output)
{
    std::error_code error;
    // The mark goes in front so that the extension stays last: "b.jpg" is made as "~b.jpg", and
    // ImageMagick chooses the output format by the extension. Staying in the same folder keeps the
    // rename on one volume.
    const fs::path unfinished = output.parent_path() / (fs::path("~") += output.filename());
    fs::remove(unfinished, error);
    arguments << Whole(unfinished);
    // A failed run may leave half a file behind, so the temporary name is cleared before the error
    // goes up; the older result is still untouched then.
    if (CQvError failure = ExecuteCommand(tool, arguments, QvWait::UntilFinished, patience); failure.IsError()) {
        fs::remove(unfinished, error);
        return failure.SetErrFileAndLine();
    }
    fs::rename(unfinished, output, error);
    return error ? CQvError(error.message()).SetErrFileAndLine() : CQvError();
}

// The conversion to a small picture, without the name of the result; empty for files that have none.
QStringList ThumbnailArguments(const fs::path& file, int quality)
{
    // In lower case, so that "SCAN.TIF" is treated like "scan.tif".
    const std::string extension = qv::ToLower(qv::TextFromPath(file.extension()));
    const QStringList start = {u"-quality"_s, QString::number(quality)};
    constexpr std::array<std::string_view, 5> pictures = {".jpg", ".jpeg", ".bmp", ".gif", ".png"};
    if (std::ranges::find(pictures, extension) != pictures.end())
        return start + QStringList{Whole(file)};
    // ImageMagick takes a number in brackets behind the name as the page, counted from 0.
    const QString firstPage = Whole(file) + u"[0]"_s;
    if (extension == ".tif" || extension == ".tiff")
        return start + QStringList{u"-compress"_s, u"JPEG"_s, firstPage, u"-resample"_s, u"100"_s};
    // The density stands before the file because it must be known when the page is turned into
    // pixels. Drawing at 144 and halving leaves as many pixels as drawing at 72, but with smoother
    // edges.
    if (extension == ".pdf")
        return start +
               QStringList{u"-density"_s, u"144"_s, firstPage, u"-resize"_s, u"50%"_s, u"-resample"_s, u"100"_s};
    return {};
}

} // namespace

CQvError MergePdfFiles(const fs::path& toolFolder, const fs::path& first, const fs::path& second,
                       const fs::path& output)
{
    std::error_code error;
    if (toolFolder.empty() || output.empty() || !fs::is_regular_file(first, error) ||
        !fs::is_regular_file(second, error))
        return CQvError(qv::CommonText(3226)).SetErrFileAndLine();
    if (CQvError failure = make_path_file(output); failure.IsError())
        return failure.SetErrFileAndLine();
    const fs::path tool = (toolFolder / "pdftk") += programSuffix;
    if (!fs::exists(tool, error))
        return CQvError(qv::CommonText(3227)).SetErrFileAndLine();
    // The list ends with "output" because Make appends the name of the result as the last
    // argument.
    const CQvError failure = Make(tool, {Whole(first), Whole(second), u"cat"_s, u"output"_s}, output);
    return failure.IsError() ? CQvError(qv::CommonText(3228), failure.GetMessageExt()).SetErrFileAndLine() : CQvError();
}

qv::Result<std::vector<fs::path>> ReduceResolutionOfFilesInFolder(const fs::path& programFolder, const fs::path& source,
                                                                  const fs::path& target,
                                                                  const QvImageReduction& reduction)
{
    std::vector<fs::path> made;
    if (source.empty() || target.empty())
        return made;
    const fs::path tool = (programFolder / "ImageMagick" / "convert") += programSuffix;
    // The files finished before the failure go back together with the error.
    const auto failed = [&](const CQvError& reason) {
        return qv::Result<std::vector<fs::path>>(
            made, CQvError(qv::CommonText(3229), reason.GetMessageExt()).SetErrFileAndLine());
    };
    for (const fs::path& file : QvFilesNameInPath(source, true)) {
        // The place below the source is used again below the target: "in/a/b.tif" under "in" gives
        // "a/b.tif".
        const fs::path place = file.lexically_relative(source);
        if (CQvError error = make_path_file(target / place); error.IsError())
            return failed(error);
        if (reduction.resolution > 0) {
            const QStringList arguments = {Whole(file),
                                           u"-depth"_s,
                                           u"8"_s,
                                           u"-alpha"_s,
                                           u"Remove"_s,
                                           u"-resample"_s,
                                           QString::number(reduction.resolution),
                                           u"-compress"_s,
                                           u"JPEG"_s};
            // The suffix follows the whole name, old extension included: "b.tif" with ".jpg"
            // becomes "b.tif.jpg".
            const fs::path output = (target / place) += qv::PathFromText(reduction.suffix);
            if (CQvError error = Make(tool, arguments, output); error.IsError())
                return failed(error);
            // Tells the place without the suffix; thumbnails are not listed.
            made.push_back(place);
        }
        const QStringList arguments = ThumbnailArguments(file, reduction.resolution > 0 ? reduction.resolution : 30);
        // An empty list means a kind of file without a thumbnail, which is passed over and is no
        // error.
        if (reduction.thumbnails && !arguments.isEmpty())
            if (CQvError error = Make(tool, arguments, (target / place) += "-firstpage.jpg"); error.IsError())
                return failed(error);
    }
    return made;
}
