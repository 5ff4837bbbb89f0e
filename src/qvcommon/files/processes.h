// Other programs: started with a list of arguments, never through a shell, so that no name can become a command.
#pragma once

#include "qvcommon/base/qverror.h"

#include <QStringList>
#include <QUrl>

#include <chrono>
#include <filesystem>
#include <optional>

class QProcess;

enum class QvWait
{
    UntilFinished,
    No
};

// A program without a folder is looked for where the system keeps programs, never in the current folder. When it is
// waited for, an exit code other than 0 and a program that does not end within the limit are failures.
CQvError ExecuteCommand(const std::filesystem::path& program, const QStringList& arguments,
                        QvWait wait = QvWait::UntilFinished,
                        std::optional<std::chrono::milliseconds> limit = std::nullopt);

// Until a program that was started without a window has ended.
void WaitForHeadlessProcess(QProcess& process);
// True when the whole time has passed.
bool Delay(int milliseconds);

// Whether this computer has a way to the internet at all. Nothing is sent.
bool IsInternetAvailable();
