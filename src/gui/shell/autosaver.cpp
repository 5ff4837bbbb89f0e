#include "gui/shell/autosaver.h"

#include "core/exchange/fileformats.h"

#include <QtConcurrentRun>

#include <algorithm>

namespace {

const std::span<const std::string_view> extensions = qv::AutoSaveExtensions();

std::filesystem::path CopyName(const std::filesystem::path& jobFile, std::string_view extension)
{
    return std::filesystem::path(jobFile).replace_extension(extension);
}

} // namespace

std::filesystem::path qv::NextAutoSaveName(const std::filesystem::path& jobFile)
{
    std::filesystem::path oldest;
    std::filesystem::file_time_type oldestTime;
    for (const std::string_view extension : extensions) {
        const std::filesystem::path copy = CopyName(jobFile, extension);
        std::error_code isFree; // an unreadable folder shows itself when the copy is written
        const auto time = std::filesystem::last_write_time(copy, isFree);
        if (isFree)
            return copy;
        if ((oldest.empty() || time < oldestTime) && !IsHeld(copy)) {
            oldest = copy;
            oldestTime = time;
        }
    }
    return oldest;
}

bool qv::IsAutoSaveName(const std::filesystem::path& file)
{
    return std::ranges::any_of(
        extensions, [&](std::string_view extension) { return file.extension() == "." + std::string(extension); });
}

std::filesystem::path qv::FindLeftCopy(const std::filesystem::path& jobFile)
{
    std::filesystem::path found;
    std::filesystem::file_time_type newest;
    for (const std::string_view extension : extensions) {
        const std::filesystem::path copy = CopyName(jobFile, extension);
        std::error_code noCopy;
        const auto time = std::filesystem::last_write_time(copy, noCopy);
        if (!noCopy && (found.empty() || time > newest) && !IsHeld(copy)) {
            newest = time;
            found = copy;
        }
    }
    return found;
}

qv::AutoSaver::~AutoSaver()
{
    Wait();
}

void qv::AutoSaver::Write(FilePieces bytes, const std::filesystem::path& jobFile,
                          std::function<void(const CQvError&)> failed)
{
    writing_.waitForFinished();
    if (copy_.empty())
        copy_ = NextAutoSaveName(jobFile);
    writing_ = QtConcurrent::run([this, bytes = std::move(bytes), copy = copy_, failed = std::move(failed)] {
        CQvError written = WriteWholeFile(copy, bytes);
        if (written.IsError())
            failed(written);
        else
            held_ = HeldFile(copy);
        return written;
    });
}

bool qv::AutoSaver::Succeeded() const
{
    return writing_.isValid() && writing_.isFinished() && writing_.resultCount() > 0 && !writing_.result().IsError();
}

void qv::AutoSaver::Adopt(const std::filesystem::path& copy)
{
    copy_ = copy;
    held_ = HeldFile(copy);
}

void qv::AutoSaver::DropCopy()
{
    writing_.waitForFinished();
    held_.Release();
    std::error_code ignored; // a copy that cannot be removed does no harm
    if (!copy_.empty())
        std::filesystem::remove(copy_, ignored);
    copy_.clear();
}
