// The running program: the workplace with all families of windows, and the commands that belong to none of them.
#pragma once

#include "gui/editing/labels/directionpick.h"
#include "gui/editing/labels/labelpicks.h"
#include "gui/editing/labels/mappicks.h"
#include "gui/shell/workplace.h"

class QSessionManager;

class CTesseraApp : public qv::Workplace
{
    Q_OBJECT

public:
    CTesseraApp();
    ~CTesseraApp() override;

    // Shows the window with the named job. Without a name it is a new one, and for who has opened none yet the
    // demonstration job.
    void Start(const std::filesystem::path& jobFile);

    void OpenJob(const std::filesystem::path& path);
    // Asks what becomes of unsaved changes, for the desktop whose session is to end. False: the user wants to stay.
    bool MaySessionEnd();

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    void RegisterFileCommands();
    void ConnectStatus();
    void ConnectDocument();
    void ConnectEnd();
    void EndSession(QSessionManager& session);
    void BeginJob();
    void AskForJob();
    void ImportFile();
    // Nothing: the program ends before the user has answered.
    std::optional<bool> WantsCopy(const qv::LeftCopy& copy);
    void ShowTitle();
    void RememberJob(const std::filesystem::path& path);

    qv::DirectionPick direction_;
    qv::MapPicks picks_;
    qv::LabelPicks labels_;
    bool isEndAnswered_ = false; // he was asked at the end of the session, which another program may still prevent
    bool isEnding_ = false;      // nothing prevented it
};
