// The one open job: its code register and object database, where it is stored, whether it has unsaved changes,
// and the settings under which it is shown and edited.
//
// A job is opened beside the open one and takes its place only when there is something to show. What a damaged or
// stopped reading left opens without a path, so that saving never puts it over the good file.
#pragma once

#include "core/attributes/defaultvalues.h"
#include "core/database/gdatabase.h"
#include "core/exchange/jobfiles.h"
#include "core/exchange/writecheck.h"
#include "core/operationhost.h"
#include "core/register/coderegister.h"
#include "gui/map/documentsettings.h"
#include "gui/shell/jobcopy.h"
#include "gui/shell/jobmemory.h"
#include "qvcommon/base/qverror.h"

#include <QObject>

#include <filesystem>
#include <functional>
#include <memory>
#include <optional>

class CTesseraDoc : public QObject
{
    Q_OBJECT

public:
    // What the document asks the user for; the program shows dialogs, tests answer from a script.
    struct Questions
    {
        // Speaks with the user during one operation, which the title names.
        std::function<std::unique_ptr<qv::OperationHost>(const QString& title)> host;
        // The path for saving, or an empty one.
        std::function<std::filesystem::path(const std::filesystem::path& proposal)> savePath;
        // Yes: save, No: go on without, Cancel: stay.
        std::function<qv::Answer(const std::string& jobName)> saveChanges;
        // The file was changed since it was opened or saved here. Yes: replace it, No: save under another name.
        std::function<qv::Answer(const std::string& jobName)> replaceChanged;
        qv::CodeSetChooser codeSet;
    };

    explicit CTesseraDoc(Questions questions, QObject* parent = nullptr);
    ~CTesseraDoc() override;

    CGDatabase& Database() { return *job_->database; }
    const CGDatabase& Database() const { return *job_->database; }
    CGCodeRegister& Register() { return *job_->codeRegister; }
    const CGCodeRegister& Register() const { return *job_->codeRegister; }

    const DocumentSettings& GetSettings() const { return settings_; }
    void SetSettings(const DocumentSettings& settings);

    const std::filesystem::path& GetPath() const { return job_->path; }
    std::string GetName() const; // of the file, or "Bez nazwy"
    bool HasCoordinateSystem() const;

    void NewJob();
    CQvError OpenJob(const std::filesystem::path& path);
    // A copy of work on the job, left when a program ended by accident. Without a path it is the job that was never
    // saved.
    std::optional<qv::LeftCopy> FindLostWork(const std::filesystem::path& path) const;
    // Opens the job as the copy has it. The file changes only when the user saves.
    CQvError RecoverJob(std::filesystem::path path, const qv::LeftCopy& copy);
    CQvError Import(const std::filesystem::path& path);
    enum class Checks
    {
        No,
        Yes
    };
    CQvError SaveJob(Checks checks = Checks::Yes);
    CQvError SaveJobAs(Checks checks = Checks::Yes);
    // Offers to save unsaved changes. False: the user wants to stay with this job.
    bool MayClose();

    bool IsModified() const { return job_->isModified; }
    void SetDocModified(bool modified = true);
    // The file beside which automatic copies lie: the job's own, or the one that a job without a file would get.
    std::filesystem::path AutoSavePlace() const;
    // Writes unsaved work beside the job in the background. Does nothing when the last one holds everything.
    void AutoSave();
    // The program may end before the user can answer: returns when the copy holds all unsaved work.
    void SecureWork();
    // The user wants none of the changes since the last saving, and made no other since.
    bool AreChangesGivenUp() const { return job_->areChangesGivenUp; }

    // What an entry of a coordinate begins with: the last one without the final digits, which usually differ.
    // Nothing when the user wants empty fields.
    std::optional<std::string> GetXEntryPrefix() const;
    std::optional<std::string> GetYEntryPrefix() const;
    void SetLastX(std::string_view text);
    void SetLastY(std::string_view text);

    // What new objects get without being asked.
    DefaultAttrValues& DefaultValues() { return job_->defaultValues; }
    // See JobMemory.
    template <typename Kept>
    Kept& OfJob()
    {
        return job_->ofWindows.Of<Kept>();
    }

    CQvError ChangeMapScale(int scaleBit);
    // Another code set for the open job; objects keep their codes by name. Nothing changes on failure.
    CQvError ChangeRegister(std::unique_ptr<CGCodeRegister> codeRegister, int scaleBit);
    // How objects of a code are shown from now on.
    struct CodeLook
    {
        const CODESTC* code;
        CodeSettings settings;
    };
    void ChangeCodeLooks(const std::vector<CodeLook>& looks);
    // The coordinate system and the centre of a job, chosen once.
    void SetFoundation(const CQvUcs& ucs, int officeIndex);

signals:
    void autoSaveFailed(const CQvError& error); // the next call tries again
    void autoSaved();
    void aboutToReplaceJob(); // whatever still edits it gives up now
    void jobLeft();           // nobody may look at its objects any more
    void aboutToSave();       // whoever shows the job may store the view with it
    void jobReplaced();
    void objectsChanged(const ChangeNotice& notice);
    // These elements of the job's drawing came, went or look different; none: so many that they lie everywhere.
    void drawingChanged(const std::vector<JobDrawing::Element>& elements);
    void presentationChanged(); // another scale, code set or visibility: everything looks different
    void codesLookDifferent(const std::vector<const CODESTC*>& codes);
    void settingsChanged();
    void stateChanged();                                 // name or modified
    void jobFileUsed(const std::filesystem::path& path); // opened or saved under this name
    // After opening and importing, also when some objects were refused.
    void fileRead(const qv::ReadingReport& report);
    void fileWritten(std::size_t objects);

private:
    struct AutoSaver;
    // Whatever belongs to the open job. Another job gets a new one, so that nobody has to remember to forget.
    struct OpenJobState
    {
        explicit OpenJobState(ChosenDefaults& chosen) : defaultValues(chosen) {}

        std::unique_ptr<CGCodeRegister> codeRegister;
        std::unique_ptr<CGDatabase> database; // stands on the register
        std::filesystem::path path;
        qv::FileStamp stamp; // of the file as it was read or written here
        bool isModified = false;
        bool areChangesGivenUp = false;
        qv::FileLosses knownLosses; // what the user knows that the job's file lacks
        DefaultAttrValues defaultValues;
        qv::JobMemory ofWindows;
    };

    // By value: a path that the open job holds goes with it.
    CQvError ReadJob(std::filesystem::path file, std::filesystem::path path);
    void TakeJob(std::unique_ptr<CGCodeRegister> codeRegister, std::unique_ptr<CGDatabase> database,
                 const std::filesystem::path& path);
    CQvError SaveTo(const std::filesystem::path& path, Checks checks);
    // Before the job loses what the copy is packed from, or the copy itself. That of a county takes its time.
    void WaitForCopy() const;
    void PresentIn(int scaleBit);
    void KeepJobsFolder(const std::filesystem::path& file);
    DatabaseSettings SettingsOfDatabase() const;

    Questions questions_;
    DocumentSettings settings_;
    ChosenDefaults chosenDefaults_;
    std::string lastX_, lastY_; // whole metres as typed
    std::unique_ptr<OpenJobState> job_;
    std::unique_ptr<AutoSaver> autoSaver_;
};
