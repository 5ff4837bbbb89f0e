// Shows one picture or text file at a time in a window that stays beside the work.
#pragma once

#include <QString>

#include <filesystem>

class QWidget;

class CQvDisplayRasDlg
{
public:
    // Opens the window, or shows the file in the open one. With `inItsProgram` the program that the desktop has for the
    // file shows it, and the window closes.
    static void Start(const std::filesystem::path& file, const QString& title, QWidget* parent = nullptr,
                      bool inItsProgram = false);
    static void Stop();
};
