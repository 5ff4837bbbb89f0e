#include "gui/shell/tesseradoc.h"

#include "core/attributes/objectdescformat.h"
#include "core/database/jobbinding.h"
#include "core/editing/newobject.h"
#include "core/exchange/fileformats.h"
#include "core/exchange/registersearch.h"
#include "gui/shell/autosaver.h"
#include "gui/shell/settingssection.h"
#include "qvcommon/files/errorlog.h"
#include "qvcommon/files/folders.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/settings.h"
#include "qvcommon/text/codepage.h"
#include "qvcontrols/kit/busy.h"

#include <QTemporaryFile>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

CQvError CheckFolder(const std::filesystem::path& folder)
{
    // Rights alone do not tell it everywhere.
    return QTemporaryFile(qv::PathToQt(folder / "XXXXXX")).open()
               ? CQvError()
               : CQvError("W tym folderze nie można zapisywać:\n"_pl + qv::TextFromPath(folder)).SetErrFileAndLine();
}

// Whoever goes on with a part of a job must know that no file holds it.
CQvError OfNamelessPart(const CQvError& error)
{
    CQvError told(error.GetMessage() + "\nOdczytaną część otwarto jako robotę bez nazwy."_pl, error.GetExplanation(),
                  error.GetCode());
    told.SetErrStack(error.GetStack());
    return told;
}

constexpr std::size_t manyPoints = 100'000;

constexpr std::string_view namelessCopy = "NamelessCopy";

// The folder for jobs is another one as soon as a job is opened elsewhere.
std::filesystem::path PlaceOfNamelessCopy()
{
    return qv::PathFromQt(
        QString::fromStdString(qv::Settings().GetText(qv::SettingsSection, namelessCopy).value_or("")));
}

void KeepPlaceOfNamelessCopy(const std::filesystem::path& place)
{
    if (place != PlaceOfNamelessCopy())
        qv::Settings().SetText(qv::SettingsSection, namelessCopy, qv::PathToQt(place).toStdString());
}

std::string WithoutDecimals(std::string_view coordinate)
{
    return std::string(coordinate.substr(0, coordinate.find_last_of(".,")));
}

std::optional<std::string> EntryPrefix(const std::string& last, int erasedDigits)
{
    if (erasedDigits < 0)
        return std::nullopt;
    return last.substr(0, last.size() - std::min(last.size(), static_cast<std::size_t>(erasedDigits)));
}

} // namespace

struct CTesseraDoc::AutoSaver : qv::AutoSaver
{
    bool changedSince = false; // there is work that no copy holds
    // Of the job's file; a copy that is being written keeps it.
    std::shared_ptr<qv::FileSum> jobSum = std::make_shared<qv::FileSum>();
};

CTesseraDoc::CTesseraDoc(Questions questions, QObject* parent)
    : QObject(parent), questions_(std::move(questions)), settings_(DocumentSettings::Load(qv::Settings())),
      autoSaver_(std::make_unique<AutoSaver>())
{
    // Dialogs keep their files there. Whoever cannot write one says so.
    (void)make_path(qv::UserSettingsFolder());
    chosenDefaults_.Load();
    auto codeRegister = std::make_unique<CGCodeRegister>();
    auto database = std::make_unique<CGDatabase>(*codeRegister, SettingsOfDatabase());
    TakeJob(std::move(codeRegister), std::move(database), {});
}

CTesseraDoc::~CTesseraDoc()
{
    if (!job_->isModified || job_->areChangesGivenUp)
        autoSaver_->DropCopy();
    // No window is left to tell of a failure; the file then keeps the former defaults.
    if (const CQvError error = chosenDefaults_.Save(); error.IsError())
        (void)qv::WriteToErrorLogFile(error);
}

DatabaseSettings CTesseraDoc::SettingsOfDatabase() const
{
    DatabaseSettings settings;
    settings.coordinateDecimals = settings_.coordinateDecimals;
    settings.heightDecimals = settings_.heightDecimals;
    settings.checkPrecision = settings_.checkPrecision;
    settings.fullPrecision = settings_.fullPrecisionInExports;
    settings.pointNameHeight = settings_.pointNameHeight;
    return settings;
}

void CTesseraDoc::SetSettings(const DocumentSettings& settings)
{
    qv::Settings store;
    settings.SaveChanges(settings_, store);
    settings_ = settings;
    Database().SetSettings(SettingsOfDatabase());
    emit settingsChanged();
}

// The next question for a file begins there.
void CTesseraDoc::KeepJobsFolder(const std::filesystem::path& file)
{
    if (file.parent_path() == settings_.jobsFolder)
        return;
    DocumentSettings changed = settings_;
    changed.jobsFolder = file.parent_path();
    SetSettings(changed);
}

std::string CTesseraDoc::GetName() const
{
    return job_->path.empty() ? "Bez nazwy" : qv::TextFromPath(job_->path.filename());
}

bool CTesseraDoc::HasCoordinateSystem() const
{
    return Database().GetJob().ucs.IsSet();
}

void CTesseraDoc::TakeJob(std::unique_ptr<CGCodeRegister> codeRegister, std::unique_ptr<CGDatabase> database,
                          const std::filesystem::path& path)
{
    WaitForCopy();
    emit aboutToReplaceJob();
    emit jobLeft();
    autoSaver_->DropCopy();
    const std::unique_ptr<OpenJobState> former = std::exchange(job_, std::make_unique<OpenJobState>(chosenDefaults_));
    job_->codeRegister = std::move(codeRegister);
    job_->database = std::move(database);
    job_->path = path;
    if (former)
        Register().KeepCatalogueChoices(*former->codeRegister);
    Database().SetNamer([this](const MapObject& object) { return FormatObjectName(Database(), object); });
    Database().SetRemovalStamp([this](MapObject object) { return qv::WithOfficeData(Database(), std::move(object)); });
    Database().AddListener([this](const ChangeNotice& notice) {
        if (!notice.onlyDrafts)
            SetDocModified();
        emit objectsChanged(notice);
    });
    autoSaver_->changedSince = false;
    emit jobReplaced();
    emit stateChanged();
    // A million objects take their time to go.
    if (former && former->database->TableSize(ObjectKind::Point) > manyPoints)
        qv::RunBeside([&former] { former->database.reset(); });
}

void CTesseraDoc::WaitForCopy() const
{
    if (autoSaver_->IsWriting())
        qv::RunBeside([this] { autoSaver_->Wait(); });
}

void CTesseraDoc::NewJob()
{
    auto codeRegister = std::make_unique<CGCodeRegister>();
    auto database = std::make_unique<CGDatabase>(*codeRegister, SettingsOfDatabase());
    JobData job;
    job.mapScale = Database().GetJob().mapScale; // jobs that follow each other mostly share it
    database->SetJob(std::move(job));
    TakeJob(std::move(codeRegister), std::move(database), {});
}

CQvError CTesseraDoc::OpenJob(const std::filesystem::path& path)
{
    // A copy goes when its turn comes, so it is no place to save work in.
    return ReadJob(path, qv::IsCopyName(path) ? std::filesystem::path() : path);
}

std::optional<qv::LeftCopy> CTesseraDoc::FindLostWork(const std::filesystem::path& path) const
{
    if (qv::IsCopyName(path))
        return {}; // the user names the very one that he wants
    std::vector<std::filesystem::path> places{path};
    if (path.empty())
        places = {AutoSavePlace(), PlaceOfNamelessCopy()};
    for (const std::filesystem::path& place : places)
        if (!place.empty())
            if (auto copy = qv::FindLeftCopy(path, place))
                return copy;
    return {};
}

std::filesystem::path CTesseraDoc::AutoSavePlace() const
{
    return job_->path.empty() ? settings_.jobsFolder / "Bez nazwy.pqf" : job_->path;
}

CQvError CTesseraDoc::RecoverJob(std::filesystem::path path, const qv::LeftCopy& copy)
{
    qv::HeldFile held(copy.file);
    if (!held)
        return CQvError("Kopię automatyczną otworzył już inny program:\n"_pl + qv::TextFromPath(copy.file))
            .SetErrFileAndLine();
    const bool isJobNewer = copy.IsJobNewer();
    const CQvError error = ReadJob(copy.file, path);
    if (!error.IsError() && job_->path == path) {
        autoSaver_->Adopt({copy.file, std::move(held)});
        if (isJobNewer)
            job_->stamp = {}; // as for every file that somebody else changed, saving asks first
    }
    return error;
}

CQvError CTesseraDoc::ReadJob(std::filesystem::path file, std::filesystem::path path)
{
    auto host = questions_.host(u"Otwieranie roboty"_s);
    const qv::FileStamp stamp = qv::StampOf(path); // before reading: whoever writes meanwhile shall be noticed
    // A copy that lies elsewhere stands on the register beside its job.
    const auto codeSet = [&](const qv::CodeSetWish& wish) {
        return file == path || path.empty() || !wish.registerFile.empty()
                   ? questions_.codeSet(wish)
                   : qv::FindRegister(path, wish.missingSet, wish.officeName, questions_.codeSet);
    };
    qv::OpenedJob job = qv::OpenJobFile(file, SettingsOfDatabase(), codeSet, *host);
    if (job.database) {
        TakeJob(std::move(job.codeRegister), std::move(job.database), job.complete ? path : std::filesystem::path());
        job_->stamp = stamp;
        // Nobody looks for jobs where the copies lie that found no room beside theirs.
        if (const std::filesystem::path& own = path.empty() ? file : path;
            own.parent_path() != qv::SecondPlace(own).parent_path())
            KeepJobsFolder(own);
        if (job_->path == file)
            emit jobFileUsed(file);
        else
            SetDocModified(); // no file holds it as it is
        if (!job.complete)
            job.error = OfNamelessPart(job.error);
    }
    job_->areChangesGivenUp = false;
    host.reset(); // its progress is over when others tell the outcome
    emit fileRead(job.report);
    return job.error;
}

CQvError CTesseraDoc::Import(const std::filesystem::path& path)
{
    auto host = questions_.host(u"Import"_s);
    const auto [report, error] = qv::ImportFile(Database(), path, *host);
    host.reset();
    emit fileRead(report);
    return error;
}

CQvError CTesseraDoc::SaveTo(const std::filesystem::path& path, Checks checks)
{
    // Replacing a file needs no right to write into it, so a protected one would go without a word.
    if (qv::IsReadOnly(path))
        return CQvError("Plik jest tylko do odczytu:\n"_pl + qv::TextFromPath(path)).SetErrFileAndLine();
    if (CQvError refused = CheckFolder(path.parent_path()); refused.IsError())
        return refused;
    auto host = questions_.host(u"Zapisywanie roboty"_s);
    // Told once: whoever goes on with such a file knows what it lacks.
    const qv::FileLosses losses = qv::FindLosses(Database(), path);
    const bool isNews = !job_->knownLosses.Cover(losses);
    if (CQvError refused = isNews ? qv::AskAboutLosses(losses, path, *host) : CQvError(); refused.IsError())
        return refused;
    emit aboutToSave();
    qv::SaveOptions options;
    options.checksObjects = checks == Checks::Yes;
    options.keepBackup = settings_.createBackup;
    options.codeRegister = job_->codeRegister.get();
    options.currentFile = job_->path;
    std::size_t written = 0;
    options.written = &written;
    CQvError saved = qv::SaveJobFile(Database(), path, options, *host);
    if (saved.IsError())
        return saved.SetErrFileAndLine();
    if (isNews || !losses.IsAny())
        job_->knownLosses = losses;
    job_->stamp = qv::StampOf(path);
    KeepJobsFolder(path);
    job_->path = path;
    SetDocModified(false);
    WaitForCopy();
    autoSaver_->DropCopy();
    emit stateChanged(); // the name may be new
    emit jobFileUsed(path);
    host.reset();
    emit fileWritten(written);
    return saved;
}

CQvError CTesseraDoc::SaveJob(Checks checks)
{
    std::error_code unreadable;
    const bool isThere = !job_->path.empty() && std::filesystem::exists(job_->path, unreadable);
    if (!isThere || qv::IsReadOnly(job_->path))
        return SaveJobAs(checks);
    if (const CQvError refused = CheckFolder(job_->path.parent_path()); refused.IsError()) {
        questions_.host(u"Zapisywanie roboty"_s)
            ->ShowMessage(CQvError::Warning(refused.GetMessage() + "\nRobotę można zapisać w innym miejscu."_pl));
        return SaveJobAs(checks);
    }
    const qv::Answer answer =
        qv::StampOf(job_->path) == job_->stamp ? qv::Answer::Yes : questions_.replaceChanged(GetName());
    if (answer == qv::Answer::Cancel)
        return CQvError::Cancelled();
    return answer == qv::Answer::Yes ? SaveTo(job_->path, checks) : SaveJobAs(checks);
}

CQvError CTesseraDoc::SaveJobAs(Checks checks)
{
    std::filesystem::path path = questions_.savePath(AutoSavePlace());
    if (path.empty())
        return CQvError::Cancelled();
    if (!qv::FindFileFormat(path).offeredFor.Has(qv::FileUse::SaveJob))
        path += ".pqf"; // "ul.Polna 5" is a good name, and a list of points is no job
    return SaveTo(path, checks);
}

bool CTesseraDoc::MayClose()
{
    job_->areChangesGivenUp = false; // he was asked before, and stayed
    if (!job_->isModified)
        return true;
    switch (questions_.saveChanges(GetName())) {
    case qv::Answer::No:
        job_->areChangesGivenUp = true;
        return true;
    case qv::Answer::Cancel:
        return false;
    case qv::Answer::Yes:
        break;
    }
    const CQvError saved = SaveJob();
    if (saved.GetCode() != 0 && !saved.IsCancelled())
        questions_.host(u"Zapisywanie roboty"_s)->ShowMessage(saved);
    return !saved.IsError();
}

void CTesseraDoc::SetDocModified(bool modified)
{
    autoSaver_->changedSince = modified;
    job_->areChangesGivenUp = false;
    if (job_->isModified == modified)
        return;
    job_->isModified = modified;
    emit stateChanged();
}

void CTesseraDoc::AutoSave()
{
    if (!job_->isModified || autoSaver_->IsWriting() || (!autoSaver_->changedSince && autoSaver_->Succeeded()))
        return;
    emit aboutToSave();
    const std::filesystem::path job = AutoSavePlace();
    const auto tellOrigin = [sum = autoSaver_->jobSum, origin = qv::CopyOrigin::Now(job_->path, job_->stamp)] {
        qv::CopyOrigin told = origin;
        told.jobSum = sum->Of(origin.job, origin.jobState);
        return told.ToNote();
    };
    auto pack = qv::PrepareJobFile(Database(), job, tellOrigin);
    autoSaver_->changedSince = false;
    autoSaver_->Write(std::move(pack), job, [this](const CQvError& error) {
        const auto tell = [this, error] {
            autoSaver_->Wait(); // whoever hears of it may try again at once
            if (error.IsError())
                emit autoSaveFailed(error);
            else
                emit autoSaved();
        };
        // Never from within the writing, which may run on this thread when no other is free.
        QMetaObject::invokeMethod(this, tell, Qt::QueuedConnection);
    });
    if (job_->path.empty())
        KeepPlaceOfNamelessCopy(job);
}

void CTesseraDoc::SecureWork()
{
    // In the middle of a change the copy before it is the better one.
    if (job_->areChangesGivenUp || Database().IsInTransaction())
        return;
    WaitForCopy(); // what is being written may lack the last changes
    AutoSave();
    WaitForCopy();
}

CQvError CTesseraDoc::ChangeMapScale(int scaleBit)
{
    if (CQvError error = Register().SetMapScale(scaleBit, settings_.pointNameHeight); error.IsError())
        return error.SetErrFileAndLine();
    PresentIn(scaleBit);
    return {};
}

CQvError CTesseraDoc::ChangeRegister(std::unique_ptr<CGCodeRegister> codeRegister, int scaleBit)
{
    if (CQvError error = codeRegister->SetMapScale(scaleBit, settings_.pointNameHeight); error.IsError())
        return error.SetErrFileAndLine();
    WaitForCopy();
    if (CQvError error = Database().SetRegister(*codeRegister); error.IsError())
        return error.SetErrFileAndLine();
    // Whoever shows the map stands on the old register until it is told.
    const auto previous = std::exchange(job_->codeRegister, std::move(codeRegister));
    Register().KeepCatalogueChoices(*previous);
    PresentIn(scaleBit);
    return {};
}

void CTesseraDoc::ChangeCodeLooks(const std::vector<CodeLook>& looks)
{
    std::vector<const CODESTC*> codes;
    for (const CodeLook& look : looks)
        if (CodeSettings* settings = Register().GetSettings(look.code)) {
            const CodeRights rights = settings->rights;
            *settings = look.settings;
            settings->rights = rights;
            Register().ApplyDescriptionVisibility(look.code);
            codes.push_back(look.code);
        }
    if (!codes.empty())
        emit codesLookDifferent(codes);
}

void CTesseraDoc::PresentIn(int scaleBit)
{
    if (Database().GetJob().mapScale != scaleBit) {
        JobData job = Database().GetJob();
        job.mapScale = scaleBit;
        Database().SetJob(std::move(job));
    }
    emit presentationChanged();
}

void CTesseraDoc::SetFoundation(const CQvUcs& ucs, int officeIndex)
{
    Register().SetOffice(officeIndex);
    JobData job = Database().GetJob();
    job.ucs = ucs;
    job.printStamp = UsualPrintStamp(officeIndex);
    Database().SetJob(std::move(job));
    emit stateChanged(); // the title names the centre
}

std::optional<std::string> CTesseraDoc::GetXEntryPrefix() const
{
    return EntryPrefix(lastX_, settings_.erasedDigitsX);
}

std::optional<std::string> CTesseraDoc::GetYEntryPrefix() const
{
    return EntryPrefix(lastY_, settings_.erasedDigitsY);
}

void CTesseraDoc::SetLastX(std::string_view text)
{
    lastX_ = WithoutDecimals(text);
}

void CTesseraDoc::SetLastY(std::string_view text)
{
    lastY_ = WithoutDecimals(text);
}
