/*
 * Holds the lines of one text, each with the text to show and a second form that is compared.
 * Options and indent act at the moment a line is added, so they must be set beforehand and do not
 * touch earlier lines. The search for a matching line looks at the compared forms alone and stops
 * at synchronization markers.
 */
#include "qvcommon/report/comparison/filepartition.h"

#include "qvcommon/files/linereader.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"

#include <algorithm>

namespace {

constexpr std::string_view synchronization = "#SYNC#";

std::string Compared(std::string_view text, qv::Flags<CFilePartition::DiffOption> options)
{
    using Option = CFilePartition::DiffOption;
    // A line of blanks only differs from an empty one.
    if (const std::string_view trimmed = qv::TrimLeft(text, " \t");
        options.Has(Option::PassOverIndentation) && !trimmed.empty())
        text = trimmed;
    // With both options "\tAbc" is compared as "abc", while the shown text keeps its tab and
    // capital.
    return options.Has(Option::PassOverCase) ? qv::ToLower(text) : std::string(text);
}

} // namespace

void CFilePartition::AddString(std::string_view text, LineFormat format)
{
    const std::string indented = std::string(indent_, '\t') + std::string(text);
    lines_.push_back({indented, format, LineStatus::Equal, Compared(indented, options_)});
}

void CFilePartition::AddString(std::string_view text, LineStatus status, LineFormat format)
{
    // Taken as it stands, without indent or options, which suits lines that were already prepared
    // on another partition.
    lines_.push_back({std::string(text), format, status, std::string(text)});
}

void CFilePartition::StartSynchronizeBlock()
{
    // Goes through the overload that adds no tabs: an indented marker would no longer be
    // recognised.
    AddString(synchronization, LineStatus::Equal, LineFormat::Normal);
}

bool CFilePartition::IsSynchronization(const CFileLine& line)
{
    return line.text == synchronization;
}

CQvError CFilePartition::ReadFile(const std::filesystem::path& file, qv::Flags<DiffOption> options)
{
    std::string text;
    if (CQvError error = qv::ReadTextFile(file, text); error.IsError())
        return error.SetErrFileAndLine();
    // Reached only after a successful read, so a failure leaves name, options and lines untouched.
    // The new lines go behind those already there.
    SetName(qv::TextFromPath(file));
    SetOptions(options);
    qv::LineReader reader(text);
    for (std::string_view line; reader.Next(line);)
        AddString(line);
    return {};
}

CFilePartition::Changes CFilePartition::HowManyChanges() const
{
    const auto count = [this](LineStatus status) {
        return int(std::ranges::count(lines_, status, &CFileLine::status));
    };
    return {count(LineStatus::Added), count(LineStatus::Changed), count(LineStatus::Deleted)};
}

CFilePartition::Match CFilePartition::MatchLine(std::size_t line, const CFilePartition& other,
                                                std::size_t& position) const
{
    if (line >= lines_.size())
        return Match::None;
    const std::vector<CFileLine>& others = other.lines_;
    std::size_t found = position;
    // Equality is tested before the marker, so a marker can itself be matched by a marker but not
    // passed by other lines.
    while (found < others.size() && others[found].compared != lines_[line].compared) {
        if (IsSynchronization(others[found]))
            return Match::None;
        ++found;
    }
    if (found >= others.size())
        return Match::None;
    // A distant match is given up if this side's next line occurs before it. With X Y here and P Y
    // Q X there, taking X would skip Y; instead X is paired with P and Y then meets Y.
    if (line + 1 < lines_.size())
        for (std::size_t next = position + 1; next < found && next + 1 < others.size(); ++next)
            if (others[next].compared == lines_[line + 1].compared)
                return Match::Changed;
    // Moved only on success; in the other cases the caller's position stays as it was.
    position = found;
    return Match::Found;
}
