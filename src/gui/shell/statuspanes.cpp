/*
 * Fills a status bar with a prompt, a progress bar and panes for a warning, the view mode and the
 * coordinates. The constructor builds the widgets and sets the idle state through the same Show
 * methods that callers use later. Progress runs from BeginProgress through StepProgress to
 * EndProgress, which share the text in work_ so that the end removes no message but their own.
 */
#include "gui/shell/statuspanes.h"

#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"

#include <QFontMetrics>
#include <QLabel>
#include <QProgressBar>
#include <QStatusBar>

using namespace Qt::StringLiterals;

namespace {

QLabel* AddPane(QStatusBar& bar, const char* name, const QString& widestText)
{
    auto* pane = new QLabel(&bar);
    pane->setObjectName(QLatin1StringView(name));
    // Measured in the pane's own font with the longest expected text, so that neighbours do not
    // shift as the content changes. An empty text sets no minimum.
    pane->setMinimumWidth(pane->fontMetrics().horizontalAdvance(widestText));
    bar.addPermanentWidget(pane);
    return pane;
}

QString NameOf(qv::ViewMode mode)
{
    using enum qv::ViewMode;
    switch (mode) {
    case Panning:
    case Pan:
        return u"Przesuń"_s;
    case ZoomWindow:
    case ZoomWindowEnd:
        return u"Zoom okno"_s;
    case PickObject:
        return u"Wybierz pojedynczo"_s;
    case PickObjectsInWindow:
    case PickObjectsWindowEnd:
        return u"Wybierz oknem"_s;
    case FreePoint:
        return u"Wskaż XY"_s;
    case SnapToPoint:
        return u"Punkt"_s;
    case SnapToIntersection:
        return u"Przecięcie"_s;
    case SnapToNearest:
        return u"Bliski"_s;
    case SnapToVertex:
        return u"Koniec"_s;
    case SnapToCentre:
        return u"Centrum"_s;
    case TypedPoint:
        return u"Podaj XY"_s;
    case PickWindow:
    case PickWindowEnd:
        return u"Wskaż okno"_s;
    // Other modes have no name, and ShowCommand then hides the pane.
    default:
        return {};
    }
}

QString Coordinate(const QString& label, double value, int decimals)
{
    // An unset coordinate clears the pane, label included.
    return qv::IsSet(value) ? label + ToQt(qv::FormatFixed(value, decimals)) : QString();
}

// Whoever is asked for objects clicks on one, but the first click may be a corner of a window around them.
QString NextCorner(qv::ViewMode mode)
{
    return mode == qv::ViewMode::PickObjectsInWindow    ? u" pierwszy róg okna"_s
           : mode == qv::ViewMode::PickObjectsWindowEnd ? u" drugi róg okna"_s
                                                        : QString();
}

} // namespace

// Members are initialised in the order of their declaration in the class, and AddPane adds to the
// bar at once, so that order decides how the panes stand.
StatusPanes::StatusPanes(QStatusBar& bar)
    : QObject(&bar), bar_(bar), prompt_(new QLabel(&bar)), progress_(new QProgressBar(&bar)),
      warning_(AddPane(bar, "warning", {})), mode_(AddPane(bar, "mode", u"Wybierz pojedynczo "_s)),
      x_(AddPane(bar, "x", u"x: +00000000.000 "_s)), y_(AddPane(bar, "y", u"y: +00000000.000 "_s))
{
    prompt_->setObjectName("prompt"_L1);
    // Added before the progress bar, whose index 1 counts on the prompt being at 0. The stretch
    // gives the prompt the width that is left over.
    bar.addWidget(prompt_, 1);
    // An empty prompt without a command gives the hint about F1 and hides the mode pane.
    ShowCommand({}, nullptr);
    ShowWarning({});
    progress_->setObjectName("progress"_L1);
    progress_->setMaximumWidth(300);
    progress_->setTextVisible(false);
    bar.insertPermanentWidget(1, progress_); // behind the prompt
    progress_->hide();
}

void StatusPanes::ShowPosition(const CQvPoint2& position, int decimals)
{
    x_->setText(Coordinate(u"x: "_s, position.x, decimals));
    y_->setText(Coordinate(u"y: "_s, position.y, decimals));
}

void StatusPanes::ShowCommand(const QString& prompt, const qv::VIEW_COMMAND* command)
{
    // Prompts that already name Esc or Enter are shown unchanged. Otherwise "Wskaż obiekty" in the
    // mode PickObjectsInWindow becomes "Wskaż obiekty pierwszy róg okna  (Esc kończy)".
    const bool tellsItsEnd = prompt.contains("Esc"_L1) || prompt.contains("Enter"_L1);
    prompt_->setText(prompt.isEmpty()          ? u"Pomoc, naciśnij F1"_s
                     : command && !tellsItsEnd ? prompt + NextCorner(command->mode) + u"  (Esc kończy)"_s
                                               : prompt);
    // A temporary message covers the prompt, so it must go for a new prompt to be seen. When the
    // prompt is empty the message stays, so a command that has ended can leave its result
    // readable.
    if (!prompt.isEmpty())
        bar_.clearMessage(); // what an earlier command had to tell
    const QString mode = command ? NameOf(command->mode) : QString();
    mode_->setText(mode);
    mode_->setVisible(!mode.isEmpty());
}

void StatusPanes::ShowWarning(const QString& text, const QString& reason)
{
    warning_->setText(text);
    warning_->setToolTip(reason);
    warning_->setVisible(!text.isEmpty());
}

void StatusPanes::BeginProgress(const QString& text)
{
    // Kept so that EndProgress can recognise the message as its own.
    work_ = text.isEmpty() ? u"Proszę czekać..."_s : text;
    bar_.showMessage(work_);
    // StepProgress moves forward only, so a new run must start again from 0.
    progress_->setValue(0);
    progress_->show();
}

void StatusPanes::StepProgress(double percent)
{
    const int whole = static_cast<int>(percent);
    // Steps within the same percent change nothing: after 41.2 a call with 41.9 returns here, as
    // both are cut to 41. Smaller values are ignored too, so the bar does not run back.
    if (whole <= progress_->value())
        return;
    progress_->setValue(whole);
    progress_->show();
}

void StatusPanes::EndProgress()
{
    // If something else was reported in the meantime, that message is left for the user to read.
    if (bar_.currentMessage() == work_)
        bar_.clearMessage();
    progress_->hide();
}
