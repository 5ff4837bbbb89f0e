/*
 * Passes progress on to a CQvProgressDlg that stays hidden until a call comes after more than 500
 * ms. Until then quiet_ reports the wish to stop, afterwards the dialog does. A confirmed stop is
 * final: Progress still moves the bar but no longer asks.
 */
#include "qvcontrols/progress/workwindow.h"

#include "qvcontrols/dialogs/messagebox.h"

namespace {

constexpr int patience = 500; // milliseconds

} // namespace

qv::WorkWindow::WorkWindow(const QString& title, QWidget* parent, QString stopQuestion)
    : window_(title, {.showTimes = true, .parent = parent}), stopQuestion_(std::move(stopQuestion))
{
    quiet_.emplace();
    sinceStart_.start();
}

void qv::WorkWindow::BeginStep(const QString& step)
{
    window_.SetProgressLabel(step);
    window_.SetRange(0, 100);
    window_.SetPos(0);
}

bool qv::WorkWindow::Progress(double percent)
{
    if (!window_.isVisible() && sinceStart_.elapsed() > patience) {
        // The window makes a Busy of its own when shown, so this one ends first.
        quiet_.reset();
        window_.show();
    }
    window_.SetPos(int(percent));
    const bool stop = window_.Cancelled() || (quiet_ && !quiet_->KeepGoing());
    if (isStopped_ || !stop)
        return !isStopped_;
    isStopped_ = QvAskYesNo(stopQuestion_);
    if (isStopped_)
        return false;
    // Cancelled() stays true until this, and the next call would ask again.
    window_.ResetCancelled();
    if (quiet_)
        quiet_->Resume();
    return true;
}
