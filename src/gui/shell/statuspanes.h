// The status bar: messages with progress, the mode of the map, and the position of the pointer.
#pragma once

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
    // What the map waits for; an empty text hides the pane.
    void ShowMode(const QString& mode);

    void BeginProgress(const QString& text);
    // Cheap to call for every record: the bar moves by whole percents only.
    void StepProgress(double percent);
    void EndProgress();

private:
    QStatusBar& bar_;
    QProgressBar* progress_;
    QLabel* mode_;
    QLabel* x_;
    QLabel* y_;
};
