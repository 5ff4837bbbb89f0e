// The running program: the main window, the open job, and the commands that belong to no family of windows.
#pragma once

#include "gui/editing/directionpick.h"
#include "gui/editing/labelpicks.h"
#include "gui/editing/mappicks.h"
#include "gui/map/tesseraview.h"
#include "gui/shell/mainframe.h"
#include "gui/shell/mapbinding.h"
#include "gui/shell/tesseradoc.h"

#include <QObject>

class QSessionManager;

class CTesseraApp : public QObject
{
    Q_OBJECT

public:
    CTesseraApp();
    ~CTesseraApp() override;

    // Shows the window with the named job. Without a name it is a new one, and for who has opened none yet the
    // demonstration job.
    void Start(const std::filesystem::path& jobFile);

    CMainFrame& Frame() { return frame_; }
    CTesseraDoc& Document() { return document_; }
    const CTesseraDoc& Document() const { return document_; }
    CTesseraView& View() { return *view_; }

    void OpenJob(const std::filesystem::path& path);

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    std::unique_ptr<qv::OperationHost> MakeHost(const QString& title);
    void RegisterFileCommands();
    void ConnectStatus();
    void ConnectDocument();
    void ConnectEnd();
    void SecureWork();
    void EndSession(QSessionManager& session);
    void BeginJob();
    void AskForJob();
    void ImportFile();
    void ShowTitle();
    void RememberJob(const std::filesystem::path& path);

    CTesseraDoc document_;
    CMainFrame frame_;
    CTesseraView* view_; // in the frame
    MapBinding binding_;
    qv::DirectionPick direction_;
    qv::MapPicks picks_;
    qv::LabelPicks labels_;
    bool hasSessionEnded_ = false; // as far as the user is concerned
};
