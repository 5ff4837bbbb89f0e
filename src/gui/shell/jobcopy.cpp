/*
 * Names, describes, finds and declines the automatic copies of a job. Writing starts with
 * TakeCopyName, which reserves a name, and CopyOrigin::Now with ToNote, which tell whose work the
 * copy holds. After a restart FindLeftCopy reads the notes back, compares them with the job and
 * returns the newest match. DeclineCopy records refused copies in the settings, which FindLeftCopy
 * consults on its next search. Sizes and times of files stand for their state, and checksums are
 * computed only where these leave doubt.
 */
#include "gui/shell/jobcopy.h"

#include "core/exchange/fileformats.h"
#include "core/exchange/jobfiles.h"
#include "gui/shell/settingssection.h"
#include "qvcommon/files/crc32.h"
#include "qvcommon/files/filemessage.h"
#include "qvcommon/files/linereader.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/qvmd5.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/files/settings.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"

#include <QDateTime>
#include <QSysInfo>

#include <algorithm>
#include <array>
#include <cmath>
#include <tuple>

namespace fs = std::filesystem;

namespace {

constexpr std::string_view noteTitle = "Kopia automatyczna";

std::vector<fs::path> CopyNames(const fs::path& place)
{
    // Only the extension differs from the place, and the order of the extensions is the order in
    // which names are tried.
    std::vector<fs::path> names;
    for (const std::string_view extension : qv::AutoSaveExtensions())
        names.push_back(fs::path(place).replace_extension(extension));
    return names;
}

std::string ThisUser()
{
    // The two variables serve different systems. IsOfSomebodyElse compares the whole text, so
    // another format would make the user's own older copies look like somebody else's.
    return (qEnvironmentVariable("USER", qEnvironmentVariable("USERNAME")) + u'@' + QSysInfo::machineHostName())
        .toStdString();
}

std::string Utf8(const fs::path& path)
{
    return qv::PathToQt(path).toStdString();
}

fs::path FromUtf8(std::string_view text)
{
    return qv::PathFromQt(QString::fromUtf8(text.data(), qsizetype(text.size())));
}

constexpr std::string_view declinedCopies = "DeclinedCopies";

// A later copy of the same name is another one.
std::string LineOf(const fs::path& copy)
{
    // Compared as a whole with the stored lines: with a changed format, declined copies would be
    // offered again.
    return Utf8(copy) + '|' + std::to_string(qv::StampOf(copy).time);
}

std::vector<std::string> DeclinedCopies()
{
    const std::string text = qv::Settings().GetText(qv::SettingsSection, declinedCopies).value_or("");
    std::vector<std::string> lines;
    qv::LineReader reader(text);
    // The lines are stored as strings, since the views point into text, which ends with this
    // function.
    for (std::string_view line; reader.Next(line);)
        lines.emplace_back(line);
    return lines;
}

// Whoever copies a folder may give its files new dates: then their content decides.
bool IsJobChanged(const fs::path& job, const qv::CopyOrigin& origin)
{
    constexpr std::int64_t coarsest = 2000; // milliseconds: some disks keep no finer times
    const qv::FileStamp now = qv::StampOf(job), &since = origin.jobState;
    // A missing job counts as unchanged. With equal sizes, a file dated 10000 in the note and
    // 11500 now differs by 1500 and is unchanged; at 13000 the next line decides.
    if (now == qv::FileStamp() || (now.size == since.size && std::abs(now.time - since.time) <= coarsest))
        return false;
    // The order spares work: the whole file is read only when the size is equal and a sum is
    // known. Without a sum, the new date alone means a change.
    return now.size != since.size || origin.jobSum.empty() || CQvMD5::MD5File(job) != origin.jobSum;
}

// Of every job in the folder.
std::vector<fs::path> CopiesIn(const fs::path& folder)
{
    std::vector<fs::path> copies;
    std::error_code unreadable;
    // Increment with an error code does not throw; after an error the copies found so far are
    // returned.
    for (fs::directory_iterator file(folder, unreadable), end; !unreadable && file != end; file.increment(unreadable)) {
        if (qv::IsCopyName(file->path()))
            copies.push_back(file->path());
    }
    return copies;
}

// What a copy without a note can be: it was made beside the program's own kind of file, unless there is none.
qv::CopyOrigin GuessOrigin(const fs::path& copy, const fs::path& job)
{
    const fs::path own = fs::path(job).replace_extension(".pqf");
    std::error_code unreadable;
    const qv::FileStamp made = qv::StampOf(copy);
    qv::CopyOrigin origin{.job = fs::exists(own, unreadable) ? own : job, .time = made.time};
    // A job written after the copy gets no state here, so IsJobChanged later finds it different
    // from the empty one and reports it as newer.
    if (const qv::FileStamp now = qv::StampOf(origin.job); now.time <= made.time)
        origin.jobState = now;
    return origin;
}

// Nothing: the copy is of another job.
using OriginFinder = std::optional<qv::CopyOrigin>(const fs::path& copy, const fs::path& job);

std::optional<qv::CopyOrigin> FindOrigin(const fs::path& copy, const fs::path& job)
{
    // Only file names are compared. A copy without a note beside both praca.pqf and praca.pqv is
    // taken for the work of praca.pqf, so a search for praca.pqv gets nothing.
    qv::CopyOrigin origin = qv::CopyOrigin::FromNote(qv::ReadJobFileNote(copy)).value_or(GuessOrigin(copy, job));
    // Folders get moved, and the same one has other paths on other machines.
    return origin.job.filename() == job.filename() ? std::optional(std::move(origin)) : std::nullopt;
}

// A renamed file keeps its date and size, and none has the former name any more.
std::optional<qv::CopyOrigin> FindOriginOfFormerName(const fs::path& copy, const fs::path& job)
{
    const auto origin = qv::CopyOrigin::FromNote(qv::ReadJobFileNote(copy));
    std::error_code unreadable;
    // As long as a file with the former name exists, at its old path or beside the copy, the copy
    // belongs to that one and not to a renamed job.
    if (!origin || origin->job.empty() || fs::exists(origin->job, unreadable) ||
        fs::exists(copy.parent_path() / origin->job.filename(), unreadable))
        return {};
    // The missing job must be ruled out first, because IsJobChanged calls it unchanged and it
    // would then match.
    const bool isSame = qv::StampOf(job) != qv::FileStamp() && !IsJobChanged(job, *origin);
    return isSame ? origin : std::nullopt;
}

} // namespace

qv::CopyOrigin qv::CopyOrigin::Now(const fs::path& job, const FileStamp& jobState)
{
    return {job, jobState, ThisUser(), QDateTime::currentMSecsSinceEpoch()};
}

std::string qv::CopyOrigin::ToNote() const
{
    std::string note;
    // The sum shares the line of the size, so a note has six lines with or without it. FromNote
    // relies on their order.
    const std::string content = std::to_string(jobState.size) + (jobSum.empty() ? "" : " " + jobSum);
    for (const std::string& line :
         {std::string(noteTitle), Utf8(job), std::to_string(jobState.time), content, maker, std::to_string(time)})
        note += line + '\n';
    return note;
}

std::optional<qv::CopyOrigin> qv::CopyOrigin::FromNote(const std::string& note)
{
    std::array<std::string_view, 6> lines;
    LineReader reader(note);
    // A note with fewer than six lines or another title is refused as a whole; an unreadable
    // number further on merely becomes 0.
    if (!std::ranges::all_of(lines, [&](std::string_view& line) { return reader.Next(line); }) || lines[0] != noteTitle)
        return std::nullopt;
    const auto number = [](std::string_view text) { return std::int64_t(ParseInteger(text).value_or(0)); };
    // For "1234 ab" end is 4, and the sum starts at 5. For "1234" find meets no space, end becomes
    // the length 4, and the sum is empty.
    const std::size_t end = std::min(lines[3].find(' '), lines[3].size()); // of the size; a sum may follow
    return CopyOrigin{FromUtf8(lines[1]),
                      {number(lines[2]), std::uint64_t(number(lines[3].substr(0, end)))},
                      std::string(lines[4]),
                      number(lines[5]),
                      std::string(lines[3].substr(std::min(end + 1, lines[3].size())))};
}

std::string qv::FileSum::Of(const fs::path& file, const FileStamp& state)
{
    // Only the last file and state are remembered; asking for another one replaces them.
    if (file != file_ || state != state_) {
        // The state is compared before and after the reading, so a sum is never kept for a file
        // that changed meanwhile. In that case the earlier remembered sum stays.
        std::string sum = StampOf(file) == state ? CQvMD5::MD5File(file) : std::string();
        if (sum.empty() || StampOf(file) != state) // it is being written
            return {};
        std::tie(file_, state_, sum_) = std::tuple(file, state, std::move(sum));
    }
    return sum_;
}

bool qv::LeftCopy::IsJobNewer() const
{
    return IsJobChanged(origin.job, origin);
}

bool qv::LeftCopy::IsOfSomebodyElse() const
{
    // A copy without a maker is not held against anybody.
    return !origin.maker.empty() && origin.maker != ThisUser();
}

std::optional<qv::LeftCopy> qv::FindLeftCopy(const fs::path& job, const fs::path& place)
{
    const std::vector<std::string> declined = DeclinedCopies();
    std::optional<LeftCopy> found;
    const auto search = [&](const std::vector<fs::path>& names, OriginFinder* find) {
        for (const fs::path& name : names) {
            // Left out are missing or empty files, copies that a running program holds, and those
            // the user declined.
            if (StampOf(name).size == 0 || IsHeld(name) || std::ranges::count(declined, LineOf(name)) > 0)
                continue;
            std::optional<CopyOrigin> origin = find(name, job);
            // With equal times the first one found stays, so a copy beside the job goes before one
            // in the second place.
            if (!origin || (found && found->origin.time >= origin->time))
                continue;
            // The note may name a path from before a move; IsJobNewer has to look at the file that
            // was asked for.
            origin->job = job;
            found = {name, std::move(*origin)};
        }
    };
    const std::array places = {place, SecondPlace(place)};
    for (const fs::path& where : places)
        search(CopyNames(where), FindOrigin);
    // Reading the notes of whole folders is left for when no copy has the expected name. A job
    // without a file cannot have been renamed.
    if (!found && !job.empty())
        for (const fs::path& where : places)
            search(CopiesIn(where.parent_path()), FindOriginOfFormerName);
    return found;
}

void qv::DeclineCopy(const fs::path& copy)
{
    constexpr std::size_t mostCopies = 20;
    std::vector<std::string> lines = DeclinedCopies();
    lines.insert(lines.begin(), LineOf(copy));
    // The newest stand first, so a twenty-first entry pushes out the oldest.
    lines.resize(std::min(lines.size(), mostCopies));
    std::string text;
    for (const std::string& line : lines)
        text += line + '\n';
    Settings().SetText(qv::SettingsSection, declinedCopies, text);
}

qv::Result<qv::TakenCopy> qv::TakeCopyName(const fs::path& place)
{
    std::vector<fs::path> names = CopyNames(place);
    for (const fs::path& name : names)
        if (HeldFile held = HeldFile::TakeName(name))
            return TakenCopy{name, std::move(held)};
    // Names without a file have an empty stamp and come to the front, before the oldest copy.
    std::ranges::sort(names, {}, [](const fs::path& name) { return StampOf(name).time; });
    // If a name is still without a file although the first loop could not take it, the folder
    // refuses new files, and no old copy is given up. Otherwise the oldest that can be held is
    // taken.
    if (StampOf(names.front()) != FileStamp()) // otherwise the folder takes nothing
        for (const fs::path& name : names)
            if (HeldFile held(name); held)
                return TakenCopy{name, std::move(held)};
    // Opening a file there is tried only to learn the reason. If that succeeds, the general
    // message is returned.
    const CQvError reason = SafeFile(names.front()).Open();
    return reason.IsError() ? reason : FileError(3213, names.front());
}

fs::path qv::SecondPlace(const fs::path& place)
{
    CCRC32 sum; // jobs of many folders have the same name
    sum.CalculateCRC32(Utf8(place));
    fs::path name = place.stem();
    // The sum covers the whole path with its extension, so praca.pqf and praca.pqv get different
    // names here. It must stay the same between runs, or earlier copies are not found.
    name += '-' + std::to_string(sum.StopCRC32()) + ".pqf";
    return UserSettingsFolder() / "Kopie automatyczne" / name;
}

bool qv::IsCopyName(const fs::path& file)
{
    const std::string ending = ToLower(TextFromPath(file.extension()));
    // The extension comes with its dot, the list has none. The test for empty must stand first,
    // since substr(1) of an empty text throws.
    return !ending.empty() && std::ranges::count(AutoSaveExtensions(), std::string_view(ending).substr(1)) > 0;
}
