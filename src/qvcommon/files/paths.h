// Paths that come from data: texts in code page 1250 with backslashes, drive letters and any letter case.
#pragma once

#include <QString>

#include <filesystem>
#include <functional>
#include <string>
#include <string_view>

namespace qv {

// Both kinds of separators are understood.
std::filesystem::path PathFromText(std::string_view text);
// For labels and files; letters that the code page lacks become "?".
std::string TextFromPath(const std::filesystem::path& path);

std::filesystem::path PathFromQt(const QString& path);
QString PathToQt(const std::filesystem::path& path);

// The existing file or folder that differs from `path` at most in letter case. What does not exist keeps its
// given spelling, below the existing part.
std::filesystem::path FindWithoutCase(const std::filesystem::path& path);

// "a.txt", "a (2).txt", "a (3).txt" and so on: the first one that is not taken.
std::filesystem::path FindFreeName(const std::filesystem::path& wanted,
                                   const std::function<bool(const std::filesystem::path&)>& isTaken);

// What a path written in a file means when that file lies in `folder`. A path with a drive that this system
// does not have means the file of that name in `folder`: jobs travel together with the files they name.
std::filesystem::path ResolvePath(std::string_view text, const std::filesystem::path& folder);

// The folder with the code sets (System_cfg) and the demonstration job (Roboty). The environment variable
// QV_DATA_DIR names another one.
std::filesystem::path DataFolder();

} // namespace qv
