// Settings that outlive the program: numbers, texts and bytes by section and name, for the user or for everybody
// on the machine. A value of another type than the one asked for counts as missing.
#pragma once

#include "qvcommon/base/qverror.h"

#include <QSettings>

#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace qv {

enum class SettingsScope
{
    User,
    Machine
};

class Settings
{
public:
    // The environment variable QV_SETTINGS_DIR moves the files of both scopes to another folder.
    explicit Settings(SettingsScope scope = SettingsScope::User);
    explicit Settings(const std::filesystem::path& file);

    std::optional<std::int64_t> GetNumber(std::string_view section, std::string_view name) const;
    std::optional<std::string> GetText(std::string_view section, std::string_view name) const;
    std::optional<std::vector<std::byte>> GetBytes(std::string_view section, std::string_view name) const;

    void SetNumber(std::string_view section, std::string_view name, std::int64_t value);
    void SetText(std::string_view section, std::string_view name, std::string_view value);
    void SetBytes(std::string_view section, std::string_view name, std::span<const std::byte> value);
    void Remove(std::string_view section, std::string_view name);

    // Values reach the disk by themselves; this is for callers who must know whether they did.
    CQvError Save();

private:
    std::unique_ptr<QSettings> store_;
};

// The user's folder for INI files with named configurations.
std::filesystem::path UserSettingsFolder();

} // namespace qv
