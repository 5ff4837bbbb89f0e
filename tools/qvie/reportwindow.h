// The window of one report: read it, print it, save it under another name.
#pragma once

#include "qvcontrols/printing/printjob.h"
#include "reportpage.h"

#include <QMainWindow>

class QActionGroup;
class QMenu;

class ReportWindow : public QMainWindow
{
    Q_OBJECT

public:
    ReportWindow();

    CQvError Open(const std::filesystem::path& file);

private:
    void AddFileMenu();
    void AddTextSizes();
    void AddToolBar();
    void ShowWholeWidth();
    void SaveAs();
    qv::PrintOptions PrintOptions() const;
    void Print();
    void PreviewPrint();

    ReportPage* const page_;
    QMenu* const textSizes_;
    std::filesystem::path file_;
};
