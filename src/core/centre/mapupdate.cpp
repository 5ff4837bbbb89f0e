#include "core/centre/mapupdate.h"

#include "core/database/gdatabase.h"
#include "core/database/jobbinding.h"
#include "core/exchange/centreexport.h"
#include "core/exchange/jobcompanions.h"
#include "core/exchange/sorta/header.h"
#include "core/register/coderegister.h"
#include "core/register/offices.h"
#include "qvcommon/files/folders.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/qvzip.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>
#include <array>

namespace {

constexpr std::size_t longestIdentifier = 32;
constexpr std::size_t longestTask = 63;
constexpr std::uint64_t highestRatio = 200;  // of unpacked to packed; map data reach about 20
constexpr std::size_t longestFileName = 200; // in bytes; no usual disk takes more than 255, and a number may follow

std::string ReadTask(const std::filesystem::path& jobFile)
{
    std::string text;
    if (qv::ReadWholeFile(qv::RequestFileOf(jobFile), text, 4096).IsError())
        return {};
    text = text.substr(0, std::min(text.find_first_of("\r\n"), longestTask));
    const std::size_t first = text.find_first_not_of(' ');
    return first == text.npos ? std::string() : text.substr(first, text.find_last_not_of(' ') - first + 1);
}

void ForgetTask(const std::filesystem::path& jobFile)
{
    std::error_code missing;
    std::filesystem::remove(qv::RequestFileOf(jobFile), missing);
}

std::string ListObjects(const CGDatabase& database)
{
    std::string list;
    database.WithRemoved().ForEachObject(OBJSEL::All, [&](const MapObject& object) {
        const std::string_view identifier = object.ValueOf(SystemField::Identifier),
                               version = object.ValueOf(SystemField::VersionNumber),
                               counter = object.ValueOf(SystemField::Counter);
        if (object.flags.Has(ObjectFlag::Entered) || identifier.empty() || identifier.size() > longestIdentifier ||
            version.empty() || counter.empty())
            return;
        if (!list.empty())
            list += '\n';
        for (const std::string_view piece :
             {identifier, std::string_view(","), version, std::string_view(","), counter})
            list += piece;
    });
    return list;
}

// Nothing for a name that is none, or that a system keeps for a device.
std::string PlainFileName(std::string_view entry)
{
    static constexpr std::array<std::string_view, 4> devices = {"con", "prn", "aux", "nul"};
    const std::string name(entry.substr(entry.find_last_of("/\\:") + 1));
    std::string stem = name.substr(0, name.find('.'));
    std::ranges::transform(stem, stem.begin(), [](char letter) {
        return letter >= 'A' && letter <= 'Z' ? static_cast<char>(letter - 'A' + 'a') : letter;
    });
    const bool isPort = stem.size() == 4 && (stem.starts_with("com") || stem.starts_with("lpt"));
    const bool hasControls = std::ranges::any_of(name, [](unsigned char letter) { return letter < ' '; });
    const bool isTooLong = qv::PathFromText(name).native().size() > longestFileName;
    return stem.empty() || isPort || hasControls || isTooLong || std::ranges::find(devices, stem) != devices.end()
               ? ""
               : name;
}

bool IsUpdateFile(std::string_view name)
{
    constexpr std::string_view ending = ".pqv";
    return name.size() > ending.size() &&
           std::ranges::equal(name.substr(name.size() - ending.size()), ending,
                              [](char a, char b) { return (a >= 'A' && a <= 'Z' ? a - 'A' + 'a' : a) == b; });
}

std::optional<int> FindUpdateFile(CQvZip& zip)
{
    const auto count = zip.GetNoItems();
    for (int i = 0; i < count.value; ++i)
        if (const auto entry = zip.GetZipItemData(i);
            !entry.IsError() && !entry.value.isLink && IsUpdateFile(PlainFileName(entry.value.name)))
            return i;
    return {};
}

std::uint64_t UnpackedSizeLimitOf(const CQvZip::EntryStc& entry)
{
    return std::min(CQvZip::UnpackedSizeLimit, highestRatio * std::max<std::uint64_t>(entry.compressedSize, 1));
}

// The folder took the archive, so all that its disk can lack for the content is room. Anything else is wrong with the
// archive itself, which would only come again.
bool LacksRoom(const std::filesystem::path& archive)
{
    CQvZip zip;
    if (zip.Open(archive).IsError())
        return false;
    const auto item = FindUpdateFile(zip);
    if (!item)
        return false;
    const CQvZip::EntryStc entry = zip.GetZipItemData(*item).value;
    std::error_code unknown;
    const std::filesystem::space_info disk = std::filesystem::space(archive.parent_path(), unknown);
    return !unknown && entry.unpackedSize <= UnpackedSizeLimitOf(entry) && disk.available < entry.unpackedSize;
}

// Each update holds all that is newer than the job, so the last one has had its day.
bool IsEarlierUpdate(const std::filesystem::path& file, const qv::JobAtCentre& job)
{
    std::string text;
    std::error_code unreadable;
    if (!is_regular_file(symlink_status(file, unreadable)) || qv::ReadWholeFile(file, text).IsError())
        return false;
    const qv::Result<qv::SortaHeader> header = qv::ParseSortaHeader(text);
    return !header.IsError() && header.value.Number(qv::SortaKey::IsUpdate, 0) != 0 &&
           header.value.Value(qv::SortaKey::JobNumber) == job.number;
}

std::filesystem::path PlaceFor(const std::filesystem::path& folder, const std::string& name, const qv::JobAtCentre& job)
{
    return qv::FindFreeName(folder / qv::PathFromText(name), [&](const std::filesystem::path& path) {
        std::error_code unreadable; // shows itself when the file is written
        return std::filesystem::exists(std::filesystem::symlink_status(path, unreadable)) &&
               !IsEarlierUpdate(path, job);
    });
}

} // namespace

qv::MapUpdateJob qv::PrepareMapUpdate(const CGDatabase& database, const std::filesystem::path& file)
{
    const JobData& job = database.GetJob();
    return {file,
            {job.serviceAddress, job.jobIdentifier, job.materialCode},
            {IsPossibleTime(job.lastUpdate) ? job.lastUpdate.ToText() : std::string(), ListObjects(database)},
            database.GetRegister().GetOffice()};
}

bool qv::HasPendingRequest(const std::filesystem::path& jobFile)
{
    return !ReadTask(jobFile).empty();
}

qv::MapUpdate::MapUpdate(CentreService& service, MapUpdateJob job, Way way, Listener listener, MapUpdatePace pace)
    : service_(service), job_(std::move(job)), way_(way), listener_(std::move(listener)), pace_(pace)
{
    timer_.setSingleShot(true);
    timer_.callOnTimeout([this] { Fetch(); });
}

qv::MapUpdate::~MapUpdate()
{
    service_.Cancel();
    std::error_code missing;
    if (!archive_.empty())
        std::filesystem::remove(archive_, missing);
}

void qv::MapUpdate::Start()
{
    if (way_ == Way::WithoutState)
        AskForChanges();
    else
        service_.AskState(job_.centre, [this](const StateAnswer& answer) { StateAnswered(answer); });
}

void qv::MapUpdate::StateAnswered(const StateAnswer& answer)
{
    if (answer.code != CentreCode::Done) {
        Fail(Format("Błąd pobierania stanu i etapu KERGu z %s (%i)."_pl,
                    job_.officeIndex == PortalOffice ? "PRX" : "ODGiK", answer.code),
             answer);
        return;
    }
    listener_.stateKnown(answer);
    const int state = answer.state.state;
    if (way_ == Way::StateOnly)
        End({.kind = MapUpdateOutcome::Kind::StateOnly});
    else if (state == JobState::Unknown)
        End({.error = CQvError(UnknownJobMessage(job_.centre.number, job_.officeIndex))});
    else if (state == JobState::InVerification || state == JobState::InControl || state == JobState::Closed)
        End({.error = CQvError(Format("Nie można uruchomić zadania pobrania pliku różnicowego, gdyż praca geodezyjna "
                                      "w ODGiK ma status '%s'."_pl,
                                      GetKergStateName(state)))});
    else
        AskForChanges();
}

void qv::MapUpdate::AskForChanges()
{
    const auto temporary = QvGetTmpFileName(job_.file.parent_path(), "", "tmp");
    if (temporary.IsError()) {
        End({.error = temporary.error});
        return;
    }
    archive_ = temporary.value;
    task_ = ReadTask(job_.file);
    if (!task_.empty()) {
        Wait(pace_.resumed);
        return;
    }
    service_.RequestChanges(job_.centre, job_.wish, [this](const TaskAnswer& answer) {
        if (answer.code != CentreCode::Done) {
            Answered(answer, answer.date);
            return;
        }
        task_ = answer.task.substr(0, std::min(answer.task.find_first_of("\r\n"), longestTask));
        if (CQvError error = WriteWholeFile(qv::RequestFileOf(job_.file), task_); error.IsError())
            End({.error = std::move(error)});
        else
            Wait(pace_.usual);
    });
}

void qv::MapUpdate::Wait(std::chrono::milliseconds time)
{
    if (listener_.stepBegun)
        listener_.stepBegun("Oczekiwanie na dane do aktualizacji mapy..."_pl);
    timer_.start(time);
}

void qv::MapUpdate::Fetch()
{
    if (listener_.stepBegun)
        listener_.stepBegun("Pobieranie aktualizacji mapy..."_pl);
    service_.FetchChanges(job_.centre, task_, archive_, [this](const FileAnswer& answer) {
        if (answer.code == CentreCode::NotReady) {
            Wait(pace_.usual);
            return;
        }
        if (answer.code != CentreCode::Done) {
            Answered(answer, answer.date);
            return;
        }
        const auto changes = UnpackChanges(archive_, job_.file.parent_path(), job_.centre);
        if (changes.IsError()) {
            if (!LacksRoom(archive_))
                ForgetTask(job_.file);
            End({.error = changes.error});
            return;
        }
        ForgetTask(job_.file);
        End({.kind = MapUpdateOutcome::Kind::Delivered, .changes = changes.value, .date = answer.date});
    });
}

// Everything but a task or an archive.
void qv::MapUpdate::Answered(const CentreAnswer& answer, const std::string& date)
{
    if (answer.code == CentreCode::NoChanges || answer.code == CentreCode::TimeLimit ||
        answer.code == CentreCode::Failed)
        ForgetTask(job_.file);
    if (answer.code == CentreCode::NoChanges)
        End({.kind = MapUpdateOutcome::Kind::Current, .date = date});
    else if (answer.code == CentreCode::TimeLimit)
        Fail("Przekroczono limit czasu na pobranie pliku różnicowego."_pl, answer);
    else
        Fail(Format("Błąd pobierania aktualizacji mapy z %s (%i)."_pl,
                    job_.officeIndex == PortalOffice ? "PRX" : "ODGiK", answer.code),
             answer);
}

void qv::MapUpdate::Fail(std::string message, const CentreAnswer& answer)
{
    if (answer.code == CentreCode::Offline)
        End({.kind = MapUpdateOutcome::Kind::Offline, .error = CQvError(answer.message)});
    else if (answer.code == CentreCode::Unwanted)
        End({.error = CQvError::Cancelled()});
    else
        End({.error = CQvError(WithReason(std::move(message), answer)).SetErrFileAndLine()});
}

void qv::MapUpdate::End(MapUpdateOutcome outcome)
{
    const auto ended = listener_.ended; // it may delete this
    ended(outcome);
}

qv::Result<std::filesystem::path> qv::UnpackChanges(const std::filesystem::path& archive,
                                                    const std::filesystem::path& folder, const JobAtCentre& job)
{
    CQvZip zip;
    if (CQvError error = zip.Open(archive); error.IsError())
        return error;
    const auto item = FindUpdateFile(zip);
    if (!item)
        return CQvError("Archiwum z ośrodka nie zawiera pliku aktualizacji."_pl).SetErrFileAndLine();
    const auto entry = zip.GetZipItemData(*item).value;
    const std::filesystem::path target = PlaceFor(folder, PlainFileName(entry.name), job);
    if (CQvError error = zip.UnzipItem(*item, target, UnpackedSizeLimitOf(entry)); error.IsError())
        return error;
    return target;
}
