/*
 * Makes, copies and removes reports kept in a cache folder, where each has a subfolder of its own.
 * NewReportFile prepares the common folder, clears old leftovers and returns a path in a fresh
 * subfolder. CopyReport takes a page elsewhere and redirects the addresses of its pictures.
 * RemoveReport deletes the whole subfolder, after checking that it lies directly in the common
 * one.
 */
#include "qvcommon/report/reportfolder.h"

#include "qvcommon/files/filemessage.h"
#include "qvcommon/files/folders.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/report/output/reportimages.h"

#include <QStandardPaths>
#include <QTemporaryDir>

#include <chrono>

namespace fs = std::filesystem;

namespace {

fs::path FolderOfReports()
{
    const QString cache = QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation);
    return qv::PathFromQt(cache) / "planoris-raporty";
}

// What a window left behind that ended by accident.
void RemoveForgotten(const fs::path& folder)
{
    constexpr auto longEnough = std::chrono::days(7);
    std::error_code ignored;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder, ignored)) {
        // An entry whose time cannot be read is left alone, as its age is unknown.
        const auto written = entry.last_write_time(ignored);
        if (!ignored && fs::file_time_type::clock::now() - written > longEnough)
            fs::remove_all(entry.path(), ignored);
    }
}

} // namespace

qv::Result<fs::path> qv::NewReportFile()
{
    const fs::path reports = FolderOfReports();
    std::error_code error;
    fs::create_directories(reports, error);
    // Replaces the permissions instead of adding to them, so a folder that existed before is
    // closed to others as well.
    if (!error)
        fs::permissions(reports, fs::perms::owner_all, error);
    if (error)
        return FileError(3107, reports, error);
    RemoveForgotten(reports);
    QTemporaryDir folder(PathToQt(reports / "XXXXXX"));
    if (!folder.isValid())
        return FileError(3107, reports, folder.errorString());
    // Otherwise the destructor would delete the folder on return, before the report is written.
    folder.setAutoRemove(false);
    return PathFromQt(folder.filePath("raport.html"));
}

CQvError qv::CopyReport(const fs::path& source, const fs::path& target)
{
    std::error_code error;
    // A report saved onto itself needs no work. A target that does not exist yet counts as
    // different.
    if (fs::equivalent(source, target, error))
        return {};
    std::string page;
    if (CQvError failure = ReadWholeFile(source, page); failure.IsError())
        return failure.SetErrFileAndLine();
    if (const fs::path pictures = CompanionFolder(source); fs::is_directory(pictures, error)) {
        fs::copy(pictures, CompanionFolder(target), fs::copy_options::recursive | fs::copy_options::overwrite_existing,
                 error);
        if (error)
            return FileError(5190, CompanionFolder(target), error);
        // Pictures lie in a folder named after the page, so their addresses change with its name.
        // The leading src=" keeps the same words in ordinary text from being replaced.
        const std::string old = "src=\"" + AddressInPage(source, {}), now = "src=\"" + AddressInPage(target, {});
        for (std::size_t at = 0; (at = page.find(old, at)) != std::string::npos; at += now.size())
            page.replace(at, old.size(), now);
    }
    return WriteWholeFile(target, page).SetErrFileAndLine();
}

CQvError qv::RemoveReport(const fs::path& file)
{
    std::error_code error;
    // Both paths are made canonical, so links and ".." cannot disguise where the folder lies. For
    // reports/abc/raport.html the folder is abc and its parent matches; for reports/raport.html
    // the folder is the common one itself, and the call is refused.
    const fs::path folder = fs::canonical(file.parent_path(), error);
    if (error)
        return FileError(5191, file, error);
    const fs::path reports = fs::canonical(FolderOfReports(), error);
    if (error || folder.parent_path() != reports)
        return FileError(5191, file);
    return QvRemoveDirectory(folder, QvReadOnlyFiles::Remove).SetErrFileAndLine();
}
