// Shows one picture or text file at a time in a window that stays beside the work.
#pragma once

#include <QString>

#include <filesystem>

class QWidget;

class CQvDisplayRasDlg
{
public:
    // Opens the window, or shows the file in the open one.
    static void Start(const std::filesystem::path& file, const QString& title, QWidget* parent = nullptr);
    static void Stop();
};
