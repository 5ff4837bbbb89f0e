// One section of an INI file as a list of lines "key=value", read and written back whole. Dialog settings and
// named configurations live in such sections.
#pragma once

#include "qvcommon/base/qverror.h"

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

class CQvIniFileSection
{
public:
    CQvIniFileSection(std::string_view section, std::filesystem::path file);

    // The names of all sections in the order of the file; none for a missing file.
    static std::vector<std::string> GetPrivateProfileSectionNames(const std::filesystem::path& file);

    // An empty name keeps the current one. Comments are not loaded.
    CQvError Load(std::string_view newSection = {});
    // Replaces what the section holds in the file; creates the section and the file when missing.
    CQvError Insert(std::string_view newSection = {});
    CQvError Delete(std::string_view newSection = {});

    int AddLine(std::string_view key, std::string_view value = {});
    int InsertLine(int index, std::string_view key, std::string_view value = {});
    void DeleteLine(int index);
    const std::string& GetLine(int index) const { return lines_.at(static_cast<std::size_t>(index)); }
    int GetCount() const { return static_cast<int>(lines_.size()); }
    // The first line behind `after` with exactly this key, or -1.
    int FindLine(std::string_view key, int after = -1) const;
    std::string GetKey(int index) const;
    std::string GetValue(int index) const;

    const std::string& GetSectionName() const { return section_; }
    const std::filesystem::path& GetFileName() const { return file_; }
    void ResetContent() { lines_.clear(); }

private:
    void Rename(std::string_view newSection);

    std::string section_;
    std::filesystem::path file_;
    std::vector<std::string> lines_;
};
