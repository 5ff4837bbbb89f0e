#include "qvcommon/files/qvinifilebuff.h"

#include "qvcommon/files/inimerge.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"
#include "qvcommon/text/wildcard.h"

#include <algorithm>

namespace fs = std::filesystem;

namespace {

bool IsMatch(std::string_view wanted, std::string_view name, CQvIniFileBuff::MatchMode mode)
{
    switch (mode) {
    case CQvIniFileBuff::MatchNoCase:
        return qv::EqualNoCase(wanted, name);
    case CQvIniFileBuff::MatchWild:
        return MatchWildStr(name, wanted);
    default:
        return wanted == name;
    }
}

// Everything on the header line belongs to the name but the brackets.
std::string WithoutBrackets(std::string_view header)
{
    std::string name(qv::TrimRight(header, "\n"));
    std::erase_if(name, [](char character) { return character == '[' || character == ']'; });
    return name;
}

bool IsComment(std::string_view line)
{
    return line.empty() || line.starts_with(';');
}

} // namespace

bool CQvIniFileBuff::LoadIniFile(const fs::path& newFile)
{
    if (!newFile.empty())
        file_ = newFile;
    std::string text;
    const bool read = !qv::ReadTextFile(file_, text).IsError();
    ini_ = qv::IniText(std::move(text));
    return read;
}

bool CQvIniFileBuff::SaveIniFile(const fs::path& newFile)
{
    if (!newFile.empty())
        file_ = newFile;
    return !qv::WriteTextFile(file_, ini_.Text()).IsError();
}

void CQvIniFileBuff::Rewind()
{
    cursor_ = sectionStart_ = {};
    section_.clear();
    key_.clear();
    value_.clear();
}

bool CQvIniFileBuff::StepIniBuffSections()
{
    const auto sections = ini_.Sections();
    // An indented header only ends the section above it; so does one without a line end.
    auto next = std::ranges::lower_bound(sections, cursor_.position, {}, &qv::IniText::Section::header);
    while (next != sections.end() && !(ini_.Header(*next).starts_with('[') && ini_.Header(*next).ends_with('\n')))
        ++next;
    Rewind();
    if (next == sections.end())
        return false;
    section_ = WithoutBrackets(ini_.Header(*next));
    cursor_ = sectionStart_ = {next->body, next->linesBefore};
    return true;
}

std::optional<std::string_view> CQvIniFileBuff::ReadNextLine(Comments comments)
{
    const std::string_view text = ini_.Text();
    while (cursor_.position < text.size()) {
        const std::size_t end = std::min(text.find('\n', cursor_.position), text.size());
        const std::string_view line = qv::Trim(text.substr(cursor_.position, end - cursor_.position));
        if (line.starts_with('['))
            break;
        cursor_ = {end + 1, cursor_.line + 1};
        if (comments == Comments::Keep || !IsComment(line))
            return line;
    }
    return {};
}

bool CQvIniFileBuff::StepIniBuffKeyVal(Comments comments)
{
    const auto line = ReadNextLine(comments);
    if (!line)
        return false;
    const std::size_t equals = line->find('=');
    const bool hasKey = equals != 0 && equals != std::string_view::npos && !IsComment(*line);
    if (hasKey || !IsComment(*line))
        key_ = line->substr(0, hasKey ? equals : 0);
    value_ = line->substr(hasKey ? equals + 1 : 0);
    return true;
}

bool CQvIniFileBuff::StepIniBuffLine(Comments comments)
{
    const auto line = ReadNextLine(comments);
    if (!line)
        return false;
    if (!IsComment(*line) && !line->starts_with('='))
        key_ = line->substr(0, line->find('='));
    value_ = *line;
    return true;
}

bool CQvIniFileBuff::FindSection(std::string_view name, bool restart, MatchMode mode)
{
    const Cursor before = cursor_;
    if (restart || section_.empty() || !IsMatch(name, section_, mode))
        Rewind();
    while (StepIniBuffSections())
        if (IsMatch(name, section_, mode))
            return true;
    cursor_ = before;
    return false;
}

bool CQvIniFileBuff::FindKeyVal(std::string_view key, MatchMode mode)
{
    if (section_.empty())
        return false;
    const Cursor before = cursor_;
    if (key_.empty() || !IsMatch(key, key_, mode))
        cursor_ = sectionStart_;
    while (StepIniBuffKeyVal())
        if (IsMatch(key, key_, mode))
            return true;
    cursor_ = before;
    key_.clear();
    value_.clear();
    return false;
}

bool CQvIniFileBuff::MergeIniFile(const fs::path& model, MergeMode mode, std::span<const CSectionAndKey> dropped)
{
    CQvIniFileBuff other(model);
    if (!other.LoadIniFile())
        return false;
    if (other.GetText().empty())
        return true;
    qv::IniMergeRules rules;
    rules.mode = [mode](std::string_view) { return static_cast<qv::IniMerge>(mode); };
    rules.isDropped = [dropped](std::string_view section, std::string_view key) {
        return std::ranges::any_of(
            dropped, [&](const CSectionAndKey& entry) { return entry.section == section && entry.key == key; });
    };
    ini_ = qv::IniText(qv::MergeIniTexts(ini_, other.ini_, rules));
    Rewind();
    return true;
}

void CQvIniFileBuff::MergeThreeFiles(CQvIniFileBuff& buffer, const fs::path& name, bool reload,
                                     const fs::path& firstFolder, const fs::path& secondFolder, MergeMode mode)
{
    buffer.Rewind();
    if (!(reload && !firstFolder.empty()) && !buffer.GetText().empty())
        return;
    buffer.LoadIniFile(firstFolder / name);
    for (const fs::path& change : {firstFolder / "Users" / name, secondFolder / name})
        if (std::error_code error; fs::exists(change, error))
            buffer.MergeIniFile(change, mode);
}
