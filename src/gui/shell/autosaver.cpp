#include "gui/shell/autosaver.h"

#include "qvcommon/files/safefile.h"

#include <QtConcurrentRun>

#include <array>

std::filesystem::path qv::NextAutoSaveName(const std::filesystem::path& jobFile)
{
    constexpr std::array extensions = {".az$", ".az1", ".az2", ".az3", ".az4", ".az5", ".az6", ".az7", ".az8", ".az9"};
    const auto name = [&](std::size_t i) {
        return std::filesystem::path(jobFile).replace_extension(extensions[i % extensions.size()]);
    };
    std::error_code ignored; // an unreadable folder shows itself when the copy is written
    std::size_t free = 0;
    while (free < extensions.size() && std::filesystem::exists(name(free), ignored))
        ++free;
    std::filesystem::remove(name(free + 1), ignored);
    return name(free);
}

qv::AutoSaver::~AutoSaver()
{
    DropCopy();
}

void qv::AutoSaver::Write(std::string bytes, const std::filesystem::path& jobFile,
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
