#include "gui/shell/autosaver.h"

#include "core/exchange/fileformats.h"

#include <QtConcurrentRun>

#include <algorithm>

namespace {

const std::span<const std::string_view> extensions = qv::AutoSaveExtensions();

std::filesystem::path CopyName(const std::filesystem::path& jobFile, std::size_t number)
{
    return std::filesystem::path(jobFile).replace_extension(extensions[number % extensions.size()]);
}

} // namespace

std::filesystem::path qv::NextAutoSaveName(const std::filesystem::path& jobFile)
{
    std::error_code ignored; // an unreadable folder shows itself when the copy is written
    std::size_t free = 0;
    while (free < extensions.size() && std::filesystem::exists(CopyName(jobFile, free), ignored))
        ++free;
    std::filesystem::remove(CopyName(jobFile, free + 1), ignored);
    return CopyName(jobFile, free);
}

bool qv::IsAutoSaveName(const std::filesystem::path& file)
{
    return std::ranges::any_of(
        extensions, [&](std::string_view extension) { return file.extension() == "." + std::string(extension); });
}

std::filesystem::path qv::FindNewerCopy(const std::filesystem::path& jobFile, const std::filesystem::path& known)
{
    std::error_code missing;
    auto newest = std::filesystem::last_write_time(jobFile, missing);
    std::filesystem::path found;
    for (std::size_t i = 0; i < extensions.size() && !missing; ++i) {
        std::error_code noCopy;
        const auto time = std::filesystem::last_write_time(CopyName(jobFile, i), noCopy);
        if (!noCopy && time > newest && CopyName(jobFile, i) != known) {
            newest = time;
            found = CopyName(jobFile, i);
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
    writing_ = QtConcurrent::run([bytes = std::move(bytes), copy = copy_, failed = std::move(failed)] {
        CQvError written = WriteWholeFile(copy, bytes);
        if (written.IsError())
            failed(written);
        return written;
    });
}

bool qv::AutoSaver::Succeeded() const
{
    return writing_.isValid() && writing_.isFinished() && writing_.resultCount() > 0 && !writing_.result().IsError();
}

void qv::AutoSaver::DropCopy()
{
    writing_.waitForFinished();
    std::error_code ignored; // a copy that cannot be removed does no harm
    if (!copy_.empty())
        std::filesystem::remove(copy_, ignored);
    copy_.clear();
}
