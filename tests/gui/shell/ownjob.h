// The demonstration job in a folder of its own, with the code sets where it looks for them: what a test saves and
// computes stays there.
#pragma once

#include "qvcommon/files/paths.h"

#include <QTemporaryDir>

#include <filesystem>

namespace qv::test {

struct OwnJob
{
    OwnJob()
    {
        std::filesystem::create_directory(job.parent_path());
        std::filesystem::copy(DataFolder() / "Roboty/Demo.pqf", job);
        std::filesystem::copy(DataFolder() / "System_cfg", data / "System_cfg",
                              std::filesystem::copy_options::recursive);
        std::filesystem::create_directory_symlink(DataFolder() / "Pomoc", data / "Pomoc");
        qputenv("QV_DATA_DIR", folder.path().toLocal8Bit()); // the only code sets that jobs may use unasked
    }
    ~OwnJob() { qunsetenv("QV_DATA_DIR"); }
    OwnJob(const OwnJob&) = delete;
    OwnJob& operator=(const OwnJob&) = delete;

    const QTemporaryDir folder;
    const std::filesystem::path data = PathFromQt(folder.path());
    const std::filesystem::path job = data / "Roboty/Praca.pqf";
};

} // namespace qv::test
