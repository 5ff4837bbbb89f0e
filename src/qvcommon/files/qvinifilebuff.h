// A whole INI file in memory, walked with a cursor from section to section and from line to line.
//
//     CQvIniFileBuff file(path);
//     if (file.LoadIniFile())
//         while (file.StepIniBuffSections())
//             while (file.StepIniBuffKeyVal())
//                 Use(file.GetSection(), file.GetKey(), file.GetValue());
#pragma once

#include "qvcommon/files/initext.h"

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>

class CQvIniFileBuff
{
public:
    enum MatchMode
    {
        MatchExact,
        MatchNoCase,
        MatchWild // "_" is one character, "%" any run of them
    };
    enum MergeMode
    {
        MergeSections,
        MergeKeys,
        MergeKeysNoEmpty
    };
    enum class Comments
    {
        Skip, // and empty lines
        Keep
    };
    struct CSectionAndKey
    {
        std::string section;
        std::string key;
    };

    explicit CQvIniFileBuff(std::filesystem::path file = {}) : file_(std::move(file)) {}

    // An empty path keeps the current one.
    bool LoadIniFile(const std::filesystem::path& newFile = {});
    bool SaveIniFile(const std::filesystem::path& newFile = {});
    void FreeBuff() { *this = CQvIniFileBuff(); }

    // Behind the last section the cursor returns to the beginning.
    bool StepIniBuffSections();
    // The next line of the section. A comment keeps the key of the line before; a line without "=" has no key.
    bool StepIniBuffKeyVal(Comments comments = Comments::Skip);
    // The same with the whole line as value.
    bool StepIniBuffLine(Comments comments = Comments::Skip);
    bool IsCommentLine() const { return value_.empty() || value_.starts_with(';'); }

    // Repeated calls find the further sections or keys that match.
    bool FindSection(std::string_view name, bool restart, MatchMode mode);
    bool FindKeyVal(std::string_view key, MatchMode mode);

    // Merges a model of a newer version into the text; `dropped` names keys that go although the model lacks them.
    bool MergeIniFile(const std::filesystem::path& model, MergeMode mode, std::span<const CSectionAndKey> dropped = {});
    // The file of the first folder, changed by the user's own below "Users" and by the one of the second folder.
    static void MergeThreeFiles(CQvIniFileBuff& buffer, const std::filesystem::path& name, bool reload,
                                const std::filesystem::path& firstFolder, const std::filesystem::path& secondFolder,
                                MergeMode mode);

    const std::string& GetText() const { return ini_.Text(); }
    const std::string& GetSection() const { return section_; }
    const std::string& GetKey() const { return key_; }
    const std::string& GetValue() const { return value_; }
    // Of the current line, counted from 1.
    std::size_t GetLineNumber() const { return cursor_.line; }

private:
    struct Cursor
    {
        std::size_t position = 0;
        std::size_t line = 0;
    };

    std::optional<std::string_view> ReadNextLine(Comments comments);
    void Rewind();

    std::filesystem::path file_;
    qv::IniText ini_;
    Cursor cursor_;
    Cursor sectionStart_;
    std::string section_;
    std::string key_;
    std::string value_;
};
