// The progress window of long work that runs on the window's thread. Every call that changes what it shows also lets
// the windows repaint and the Cancel button work; other windows take no input while it is open.
//
//     CQvProgressDlg progress(u"Eksport"_s);
//     progress.show();
//     progress.SetRange(0, count);
//     for (...) {
//         progress.SetPos(i);
//         if (progress.Cancelled())
//             return CQvError::Cancelled();
#pragma once

#include "qvcontrols/dialogs/qvdialog.h"
#include "qvcontrols/kit/busy.h"
#include "qvcontrols/progress/animation.h"

#include <QElapsedTimer>

#include <array>
#include <optional>

class QLabel;
class QProgressBar;

class CQvProgressDlg : public CQvDialog
{
    Q_OBJECT

public:
    enum Place
    {
        Upper,
        Lower
    };

    struct Options
    {
        // The lower bar tells how far one step of the upper bar has come.
        bool twoBars = false;
        bool showTimes = false;
        QWidget* parent = nullptr;
    };

    explicit CQvProgressDlg(const QString& title = {}) : CQvProgressDlg(title, Options()) {}
    CQvProgressDlg(const QString& title, const Options& options);

    // The upper range begins a new operation: the clock and the percentage of the title start afresh.
    void SetRange(int lower, int upper, Place place = Upper);
    // These three return the position or step that was valid before.
    int SetPos(int position, Place place = Upper);
    int OffsetPos(int offset, Place place = Upper);
    int SetStep(int step, Place place = Upper);
    int StepIt(Place place = Upper);
    void SetProgressLabel(const QString& text, Place place = Upper);

    // A moving picture in place of the bar, and back.
    void SetAnimation(qv::Motion motion, Place place = Upper);
    // A clip of the caller's own: a file, or a name in the program's resources.
    void SetAnimation(const QString& clip, Place place = Upper);
    void RestoreProgressBar(Place place = Upper);
    bool IsAnimateInsteadOfProgress(Place place = Upper) const { return rows_[place].animated; }

    // For work that goes on without anything new to show.
    void ProcessMessageQueue();
    bool Cancelled() const { return cancelled_; }
    void ResetCancelled();
    void ResetStartTime();

    // Cancel, Esc and the close box only leave the wish to stop; the work decides.
    void reject() override { cancelled_ = true; }
    void setVisible(bool visible) override;

private:
    struct Row
    {
        QLabel* label = nullptr;
        QProgressBar* bar = nullptr;
        qv::Animation* animation = nullptr;
        int lower = 0;
        int upper = 100;
        int position = 0;
        int step = 1;
        bool animated = false;

        bool HasRange() const { return upper > lower; }
        double Done() const { return double(position) - lower; }
        double Length() const { return double(upper) - lower; }
    };

    void MakeRow(qv::Form& form, Place place);
    void ShowAnimation(Place place);
    void ShowBarOrAnimation(const Row& row);
    bool IsMissing(Place place) const { return place == Lower && !options_.twoBars; }
    double ComputePercentage() const;
    void ShowTitle();
    void ShowTimes();

    QString title_;
    Options options_;
    std::array<Row, 2> rows_;
    QLabel* elapsed_ = nullptr;
    QLabel* remaining_ = nullptr;
    std::optional<qv::Busy> busy_;
    QElapsedTimer sinceStart_;
    QElapsedTimer sinceTimes_;
    double percentage_ = 0;
    bool cancelled_ = false;
};
