#include "qvcommon/files/qvinifilesection.h"

#include "qvcommon/files/filemessage.h"
#include "qvcommon/files/initext.h"
#include "qvcommon/files/linereader.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/text/trim.h"

#include <algorithm>

namespace {

std::string JoinedLine(std::string_view key, std::string_view value)
{
    return std::string(key).append("=").append(value);
}

std::string_view KeyOf(std::string_view line)
{
    const std::size_t end = line.find('=');
    return end == std::string_view::npos ? std::string_view() : line.substr(0, end);
}

// A line end inside a name or value would start a line, or a section, of its own.
std::string OnOneLine(std::string text)
{
    std::ranges::replace_if(
        text, [](char character) { return character == '\n' || character == '\r'; }, ' ');
    return text;
}

} // namespace

CQvIniFileSection::CQvIniFileSection(std::string_view section, std::filesystem::path file)
    : section_(section), file_(std::move(file))
{
}

std::vector<std::string> CQvIniFileSection::GetPrivateProfileSectionNames(const std::filesystem::path& file)
{
    std::vector<std::string> names;
    std::string text;
    if (!qv::ReadTextFile(file, text).IsError()) {
        const qv::IniText ini(std::move(text));
        for (const auto& section : ini.Sections())
            names.emplace_back(ini.Name(section));
    }
    return names;
}

CQvError CQvIniFileSection::Load(std::string_view newSection)
{
    Rename(newSection);
    lines_.clear();
    std::string text;
    if (std::error_code error; std::filesystem::exists(file_, error))
        if (CQvError unread = qv::ReadTextFile(file_, text); unread.IsError())
            return unread.SetErrFileAndLine();
    const qv::IniText ini(std::move(text));
    const auto* section = ini.Find(section_);
    if (!section)
        return CQvError(qv::FilledText(3203, {qv::TextFromPath(file_), section_})).SetErrFileAndLine();
    qv::LineReader reader(ini.Body(*section));
    for (std::string_view next; reader.Next(next);) {
        const qv::IniLine line(next);
        if (line.text.empty() || line.IsComment())
            continue;
        lines_.push_back(line.hasValue ? JoinedLine(qv::Trim(line.key), qv::Trim(line.value)) : std::string(line.text));
    }
    return {};
}

CQvError CQvIniFileSection::Insert(std::string_view newSection)
{
    Rename(newSection);
    std::string body;
    for (const std::string& line : lines_)
        body.append(OnOneLine(line)).append("\n");
    std::string text;
    if (std::error_code error; std::filesystem::exists(file_, error))
        if (CQvError unread = qv::ReadTextFile(file_, text); unread.IsError())
            return unread.SetErrFileAndLine();
    qv::IniText ini(std::move(text));
    ini.ReplaceBody(OnOneLine(section_), body);
    return qv::WriteTextFile(file_, ini.Text()).SetErrFileAndLine();
}

CQvError CQvIniFileSection::Delete(std::string_view newSection)
{
    Rename(newSection);
    std::string text;
    if (CQvError unread = qv::ReadTextFile(file_, text); unread.IsError())
        return unread.SetErrFileAndLine();
    qv::IniText ini(std::move(text));
    ini.Remove(section_);
    return qv::WriteTextFile(file_, ini.Text()).SetErrFileAndLine();
}

int CQvIniFileSection::AddLine(std::string_view key, std::string_view value)
{
    lines_.push_back(JoinedLine(key, value));
    return GetCount() - 1;
}

int CQvIniFileSection::InsertLine(int index, std::string_view key, std::string_view value)
{
    if (index >= 0 && index <= GetCount())
        lines_.insert(lines_.begin() + index, JoinedLine(key, value));
    return index;
}

void CQvIniFileSection::DeleteLine(int index)
{
    lines_.erase(lines_.begin() + index);
}

int CQvIniFileSection::FindLine(std::string_view key, int after) const
{
    if (!key.empty())
        for (int i = std::max(after, -1) + 1; i < GetCount(); ++i)
            if (KeyOf(GetLine(i)) == key)
                return i;
    return -1;
}

std::string CQvIniFileSection::GetKey(int index) const
{
    return index < 0 || index >= GetCount() ? std::string() : std::string(KeyOf(GetLine(index)));
}

std::string CQvIniFileSection::GetValue(int index) const
{
    const std::size_t equals = index < 0 || index >= GetCount() ? std::string::npos : GetLine(index).find('=');
    return equals == std::string::npos ? std::string() : GetLine(index).substr(equals + 1);
}

void CQvIniFileSection::Rename(std::string_view newSection)
{
    if (!newSection.empty())
        section_ = newSection;
}
