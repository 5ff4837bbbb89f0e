// Updates a user's INI file from the model that comes with a new version of the program.
#pragma once

#include "qvcommon/files/inimerge.h"
#include "qvcommon/text/polish.h"

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace inimerge {

struct Options
{
    qv::IniMerge usual = qv::IniMerge::Sections;
    std::unordered_map<std::string, qv::IniMerge, qv::HashNoCase, qv::SameNoCase> sections;

    qv::IniMerge ModeOf(std::string_view section) const;
};

// "/s", "/a", "/k" and "/u".
std::optional<qv::IniMerge> FindSwitch(std::string_view text);
// The content of a file with options for single sections; nothing when a line makes no sense.
std::optional<Options> ReadOptions(std::string_view text);

// The sections stand in the order of the model; each that only the user has stays behind the one before it.
std::string Merge(const qv::IniText& own, const qv::IniText& model, const Options& options);

// Installers read these numbers.
enum class ExitCode
{
    Merged = 0,
    WrongArguments = 1,
    NotRead = 2,
    NotWritten = 3,
    HasGroups = 4 // in a section that was to be merged by keys
};

struct Outcome
{
    ExitCode code = ExitCode::Merged;
    std::string message = {};
};

// The user's file, the model, and a switch or the path of a file with options.
Outcome Run(const std::vector<std::filesystem::path>& arguments);

} // namespace inimerge
