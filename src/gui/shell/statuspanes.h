// The status bar: messages with progress, what the map waits for and how, and the position of the pointer.
#pragma once

#include "gui/map/viewcommands.h"
#include "qvcommon/base/qvpoint.h"

#include <QObject>
#include <QString>

class QLabel;
class QProgressBar;
class QStatusBar;

class StatusPanes : public QObject
{
    Q_OBJECT

public:
    explicit StatusPanes(QStatusBar& bar);

    void ShowPosition(const CQvPoint2& position, int decimals);
    // The prompt stands in the place of messages until the next one; an empty one is the usual text.
    void ShowCommand(const QString& prompt, const qv::VIEW_COMMAND* command);

    // Stays until it no longer holds, which an empty text tells.
    void ShowWarning(const QString& text, const QString& reason = {});

    void BeginProgress(const QString& text);
    // Cheap to call for every record: the bar moves by whole percents only.
    void StepProgress(double percent);
    // What the work had to tell stays.
    void EndProgress();

private:
    QStatusBar& bar_;
    QString work_; // what is in progress
    QLabel* prompt_;
    QProgressBar* progress_;
    QLabel* warning_;
    QLabel* mode_;
    QLabel* x_;
    QLabel* y_;
};
