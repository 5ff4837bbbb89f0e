// Tells when the window was away from its event loop, how much of that time the program itself took, and where it was.
#pragma once

#include <QTimer>

#include <atomic>
#include <functional>
#include <thread>

class SilenceWatch : public QObject
{
public:
    // `tellAction` names what the user did last.
    explicit SilenceWatch(std::function<QString()> tellAction);

private:
    void Beat();

    std::function<QString()> tellAction_;
    QTimer clock_;
    std::atomic<qint64> lastBeat_;
    qint64 worked_ = 0;
    qint64 queued_ = 0;
    std::jthread watcher_;
};
