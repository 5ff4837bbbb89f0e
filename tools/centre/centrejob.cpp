#include "centrejob.h"

#include "qvcommon/base/qvdatetime.h"
#include "qvcommon/files/crc32.h"
#include "qvcommon/files/qvzip.h"
#include "qvcommon/text/codepage.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

enum : int
{
    VerificationPassed = 1,
    VerificationFailed = 2,
    InVerification = 3,
    ControlFailed = 5,
    NothingHandedIn = 7
};

constexpr const char* filed = "filed.zip"; // the package that is being verified

CQvError WriteSealed(const std::filesystem::path& path, const std::string& text)
{
    qv::ChecksummedFile file(path);
    if (CQvError error = file.Open(); error.IsError())
        return error;
    file.Write(text);
    return file.Commit();
}

CQvError Failure(std::string_view message)
{
    return CQvError(message).SetErrFileAndLine();
}

} // namespace

QString CentreJob::FolderName(QString jobNumber)
{
    static const QRegularExpression unusual(u"[^A-Za-z0-9_.-]|^\\.+"_s);
    return jobNumber.replace(unusual, u"_"_s);
}

CQvError CentreJob::Load(CentreMap& map) const
{
    std::string text;
    if (CQvError error = qv::ReadWholeFile(folder_ / "mapa.pqv", text); error.IsError())
        return error;
    map = CentreMap::FromText(text);
    return {};
}

CQvError CentreJob::Store(const CentreMap& map) const
{
    return WriteSealed(folder_ / "mapa.pqv", map.JobText());
}

CentreJob::State CentreJob::GetState() const
{
    std::string text;
    static_cast<void>(qv::ReadWholeFile(folder_ / "state.json", text)); // there is none at first
    const QJsonObject fields = QJsonDocument::fromJson(QByteArray::fromStdString(text)).object();
    return {fields["stage"_L1].toInt(1), fields["state"_L1].toInt()};
}

CQvError CentreJob::SetState(const State& next, const std::string& message) const
{
    QJsonObject fields{{u"code"_s, 0},
                       {u"stage"_s, next.stage},
                       {u"state"_s, next.state},
                       {u"decided"_s, QString::fromStdString(CQvDateTime::GetCurrentDateTime())}};
    if (!message.empty())
        fields["message"_L1] = QString::fromStdString(message);
    return qv::WriteWholeFile(folder_ / "state.json", QJsonDocument(fields).toJson().toStdString());
}

CQvError CentreJob::Issue(const std::filesystem::path& source, const std::string& address, const std::string& number)
{
    std::string text;
    if (CQvError error = qv::ReadWholeFile(source, text); error.IsError())
        return error;
    std::error_code unwritable; // shows itself when the map is written
    std::filesystem::create_directories(folder_, unwritable);
    CentreMap map = CentreMap::FromText(text);
    map.Bind(address, number);
    if (CQvError error = Store(map); error.IsError())
        return error;
    return SetState({1, NothingHandedIn});
}

CQvError CentreJob::Receive(const std::filesystem::path& package)
{
    const State before = GetState();
    if (before.state == InVerification)
        return Failure("Another package is being verified.");
    std::error_code error;
    std::filesystem::copy_file(package, folder_ / filed, std::filesystem::copy_options::overwrite_existing, error);
    if (error)
        return Failure(error.message());
    // What follows an accepted stage is the next one.
    return SetState({before.stage + (before.state == VerificationPassed ? 1 : 0), InVerification});
}

CQvError CentreJob::Accept(InMap when)
{
    const State before = GetState();
    if (before.state != InVerification)
        return Failure("No package is being verified.");
    const std::filesystem::path package = PlaceForLater();
    std::error_code error;
    std::filesystem::rename(folder_ / filed, package, error);
    if (error)
        return Failure(error.message());
    if (when == InMap::Now)
        if (CQvError failure = Enter(); failure.IsError()) {
            std::filesystem::rename(package, folder_ / filed, error); // a damaged one can be rejected
            return failure;
        }
    return SetState({before.stage, VerificationPassed});
}

std::filesystem::path CentreJob::PlaceForLater() const
{
    for (int i = 1;; ++i)
        if (const auto place = folder_ / ("accepted" + std::to_string(i) + ".zip"); !std::filesystem::exists(place))
            return place;
}

CQvError CentreJob::Enter()
{
    const std::filesystem::path end = PlaceForLater();
    for (int i = 1;; ++i) {
        const std::filesystem::path package = folder_ / ("accepted" + std::to_string(i) + ".zip");
        if (package == end)
            return {};
        if (CQvError error = TakeIntoMap(package); error.IsError())
            return error;
        std::filesystem::remove(package);
    }
}

CQvError CentreJob::Reject(const std::string& reason)
{
    const State before = GetState();
    std::error_code missing;
    std::filesystem::remove(folder_ / filed, missing);
    return SetState({before.stage, before.state == VerificationPassed ? ControlFailed : VerificationFailed}, reason);
}

CQvError CentreJob::TakeIntoMap(const std::filesystem::path& package) const
{
    CentreMap map;
    if (CQvError error = Load(map); error.IsError())
        return error;
    CQvZip zip;
    if (CQvError error = zip.Open(package); error.IsError())
        return error;
    const int count = zip.GetNoItems().value;
    for (int i = 0; i < count; ++i) {
        if (!zip.GetZipItemData(i).value.name.ends_with(".pqv"))
            continue;
        const std::filesystem::path part = folder_ / "package.pqv";
        std::string text;
        if (CQvError error = zip.UnzipItem(i, part); error.IsError())
            return error;
        if (CQvError error = qv::ReadWholeFile(part, text); error.IsError())
            return error;
        if (qv::CheckTextChecksum(text) != qv::ChecksumState::Match)
            return Failure("The package is damaged.");
        map.Accept(text);
    }
    return Store(map);
}

CQvError CentreJob::Edit(const std::function<bool(CentreMap& map)>& edit)
{
    CentreMap map;
    if (CQvError error = Load(map); error.IsError())
        return error;
    return edit(map) ? Store(map) : Failure("There is no such object, or it cannot be changed so.");
}

CentreJob::Changes CentreJob::Collect(std::string_view known, const std::string& since) const
{
    CentreMap map;
    if (const CQvError error = Load(map); error.IsError())
        return {{}, {}};
    // Always later than the job's last update, also within one second.
    const CQvDateTime last(since);
    CQvDateTime now = CQvDateTime().SetCurrentDateTime();
    if (!last.IsNull() && !(last < now))
        now = last + std::chrono::seconds(1);
    Changes changes{.lines = {}, .date = now.ToText()};
    const CentreMap::Update update = map.DifferencesTo(known);
    for (const std::string& identifier : update.objects)
        changes.lines.push_back("sent " + map.Describe(identifier));
    for (const std::string& identifier : update.deleted)
        changes.lines.push_back("deleted " + identifier);
    const std::filesystem::path file = folder_ / "sent.pqv", archive = folder_ / "sent.zip";
    CQvError error = WriteSealed(file, map.UpdateText(update, changes.date));
    CQvZip zip;
    if (!error.IsError())
        error = zip.Create(archive);
    if (!error.IsError())
        error = zip.AddFile("Aktualizacja.pqv", file);
    if (!error.IsError())
        error = zip.Close();
    if (!error.IsError())
        error = qv::WriteWholeFile(folder_ / "sent.txt", changes.date);
    if (error.IsError())
        changes.lines = {"failed: " + error.GetMessage()};
    return changes;
}
