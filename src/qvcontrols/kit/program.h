// What the running program tells this library once at its start, and what all dialogs share while it runs.
// The application object owns it, so a second application object (in tests) begins afresh.
#pragma once

#include <QPointer>
#include <QString>
#include <QWidget>

#include <filesystem>
#include <functional>
#include <vector>

enum class QvButton;
struct QvBoxOptions;

namespace qv {

class Busy;

struct ProgramData
{
    // The title of message boxes that have none of their own.
    QString name;
    // The parent of dialogs that are opened while no window is active.
    QPointer<QWidget> mainWindow;
    // Opens the help page of a context number; 0 is the first page.
    std::function<void(int)> openHelp;
    // Error reports are offered only when there is an address; the line tells the program and its version.
    QString supportAddress;
    QString reportLine;
    // Where files are offered that have no other place.
    std::filesystem::path filesFolder;
    // The program that shows reports; without one the user's browser does.
    std::filesystem::path reportViewer;
    // When set, answers message boxes in place of the user.
    std::function<QvButton(const QString&, const QvBoxOptions&)> answerBoxes;

    // How many dialogs and messages have been shown until now; see keyrules.h.
    int openedWindows = 0;

    // The work that runs now, the innermost last.
    std::vector<const Busy*> busy;
    // The dialog that the program itself closes just now; a user could not while work runs.
    QPointer<QWidget> closing;
};

ProgramData& Program();

// The window that a dialog without a given parent belongs to.
QWidget* ParentFor(QWidget* given);

// Makes Qt's own dialogs and calendars Polish; call it once after the application object. False when the
// translation is not installed.
bool InstallPolishTexts();

} // namespace qv

void QvCtrl_SetMainAppData(const QString& name, QWidget* mainWindow);
