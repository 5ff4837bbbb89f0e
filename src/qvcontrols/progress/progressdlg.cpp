/*
 * Keeps position, range and step of one or two bars in rows_ and derives from them the percentage
 * in the title and the remaining time. SetPos, the labels and the animations pass through
 * ProcessMessageQueue, which turns a wish to stop into cancelled_. That works only while the
 * dialog is visible, because setVisible creates busy_ on showing and drops it on hiding. Without
 * options_.twoBars the lower row has no widgets, and calls for it change nothing in the rows.
 */
#include "qvcontrols/progress/progressdlg.h"

#include <QLabel>
#include <QProgressBar>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

constexpr int pauseOfTimes = 5000;

// 3725 gives 01:02:05; from 100 hours on the first field just grows wider.
QString Duration(long long seconds)
{
    const auto twoDigits = [](long long number) { return QString::number(number).rightJustified(2, u'0'); };
    return twoDigits(seconds / 3600) + u':' + twoDigits(seconds / 60 % 60) + u':' + twoDigits(seconds % 60);
}

} // namespace

CQvProgressDlg::CQvProgressDlg(const QString& title, const Options& options)
    : CQvDialog("progress", title, options.parent), title_(title.isEmpty() ? u"Postęp"_s : title), options_(options)
{
    qv::Form form(this);
    MakeRow(form, Upper);
    if (options_.twoBars)
        MakeRow(form, Lower);
    if (options_.showTimes) {
        form.Row(u"Minęło:"_s, elapsed_ = Make<QLabel>("elapsed"));
        form.Row(u"Pozostało:"_s, remaining_ = Make<QLabel>("remaining"));
    }
    form.Buttons({MakeCancel()});
    setMinimumWidth(fontMetrics().averageCharWidth() * 70);
    ResetStartTime();
    ShowTitle();
}

void CQvProgressDlg::MakeRow(qv::Form& form, Place place)
{
    Row& row = rows_[place];
    row.label = Make<QLabel>(place == Upper ? "upperLabel" : "lowerLabel");
    row.label->setTextFormat(Qt::PlainText);
    row.bar = Make<QProgressBar>(place == Upper ? "upperBar" : "lowerBar");
    row.bar->setRange(row.lower, row.upper);
    row.bar->setValue(0);
    // The percentage stands in the title.
    row.bar->setTextVisible(false);
    row.animation = Make<qv::Animation>(place == Upper ? "upperAnimation" : "lowerAnimation");
    form.Row(row.label);
    form.Row(row.bar);
    form.Row(row.animation);
    ShowBarOrAnimation(row);
}

void CQvProgressDlg::ShowBarOrAnimation(const Row& row)
{
    row.bar->setVisible(!row.animated);
    row.animation->setVisible(row.animated);
}

void CQvProgressDlg::setVisible(bool visible)
{
    CQvDialog::setVisible(visible);
    if (!visible)
        busy_.reset();
    else if (!busy_)
        busy_.emplace(this);
}

// Leaves the position alone, so a caller who starts again sets it, as WorkWindow::BeginStep does.
void CQvProgressDlg::SetRange(int lower, int upper, Place place)
{
    if (IsMissing(place))
        return;
    Row& row = rows_[place];
    row.lower = lower;
    row.upper = upper;
    // Equal bounds would start the endless motion of the bar.
    row.bar->setRange(lower, std::max(upper, lower + 1));
    if (place == Lower)
        return;
    ResetStartTime();
    percentage_ = 0;
    ShowTitle();
}

// Moving the upper bar from 1 to 2 of 10 while the lower is half done takes percentage_ from 15 to
// 10 and then to 20. The title is renewed only when the whole number grows, so it goes from 15
// straight to 20.
int CQvProgressDlg::SetPos(int position, Place place)
{
    Row& row = rows_[place];
    if (IsMissing(place))
        return row.position;
    // Every step of the upper bar starts the lower one afresh.
    if (place == Upper && options_.twoBars && rows_[Lower].Done() > 0)
        SetPos(0, Lower);
    // Stands before the comparison, so that a call with an unchanged position still handles Cancel
    // and repaints.
    ProcessMessageQueue();
    if (position == row.position)
        return position;

    const int previous = std::exchange(row.position, position);
    row.bar->setValue(position);
    // An empty upper range would make ComputePercentage divide by zero.
    if (rows_[Upper].HasRange()) {
        const double before = std::exchange(percentage_, ComputePercentage());
        if (int(percentage_) > int(before))
            ShowTitle();
    }
    return previous;
}

// Upper at 1 of 0 to 4 and lower at 5 of 0 to 10 give 100 * (1 + 0.5) / 4 = 37.5.
double CQvProgressDlg::ComputePercentage() const
{
    const Row& upper = rows_[Upper];
    const Row& lower = rows_[Lower];
    const double partOfStep = options_.twoBars && lower.HasRange() ? lower.Done() / lower.Length() : 0;
    return 100 * (upper.Done() + partOfStep) / upper.Length();
}

int CQvProgressDlg::OffsetPos(int offset, Place place)
{
    return SetPos(rows_[place].position + offset, place);
}

int CQvProgressDlg::SetStep(int step, Place place)
{
    return IsMissing(place) ? rows_[place].step : std::exchange(rows_[place].step, step);
}

int CQvProgressDlg::StepIt(Place place)
{
    return OffsetPos(rows_[place].step, place);
}

void CQvProgressDlg::SetProgressLabel(const QString& text, Place place)
{
    if (!IsMissing(place))
        rows_[place].label->setText(text);
    ProcessMessageQueue();
}

void CQvProgressDlg::SetAnimation(qv::Motion motion, Place place)
{
    if (IsMissing(place))
        return;
    rows_[place].animation->Play(motion);
    ShowAnimation(place);
}

void CQvProgressDlg::SetAnimation(const QString& clip, Place place)
{
    if (IsMissing(place))
        return;
    rows_[place].animation->Play(clip);
    ShowAnimation(place);
}

void CQvProgressDlg::ShowAnimation(Place place)
{
    rows_[place].animated = true;
    ShowBarOrAnimation(rows_[place]);
    ProcessMessageQueue();
}

// Hiding the animation stops its timer. The bar shows the current position at once, because SetPos
// feeds it while it is hidden, too.
void CQvProgressDlg::RestoreProgressBar(Place place)
{
    if (IsMissing(place))
        return;
    rows_[place].animated = false;
    ShowBarOrAnimation(rows_[place]);
    ProcessMessageQueue();
}

void CQvProgressDlg::ProcessMessageQueue()
{
    if (!busy_)
        return;
    // The wish is only ever set here; it lasts until ResetCancelled.
    if (!busy_->KeepGoing())
        cancelled_ = true;
    // After ResetStartTime sinceTimes_ is invalid, so the times appear at the next call and from
    // then on at most every 5 seconds.
    if (options_.showTimes && (!sinceTimes_.isValid() || sinceTimes_.elapsed() >= pauseOfTimes))
        ShowTimes();
}

void CQvProgressDlg::ResetCancelled()
{
    cancelled_ = false;
    if (busy_)
        busy_->Resume();
}

void CQvProgressDlg::ResetStartTime()
{
    sinceStart_.start();
    sinceTimes_.invalidate();
}

void CQvProgressDlg::ShowTitle()
{
    setWindowTitle(u"%1 [%2%]"_s.arg(title_).arg(int(percentage_)));
}

void CQvProgressDlg::ShowTimes()
{
    sinceTimes_.start();
    const long long seconds = sinceStart_.elapsed() / 1000;
    elapsed_->setText(Duration(seconds));
    // 30 seconds for 25 % leave 30 * 75 / 25 = 90, shown as 00:01:30. At 0 % there is nothing to
    // reckon from, and the field stays empty.
    remaining_->setText(percentage_ > 0 ? Duration((long long)(double(seconds) * (100 - percentage_) / percentage_))
                                        : QString());
}
