// Shows how far work has come whose length nobody knows beforehand: nothing during the first half second, then
// the progress window. When the user wants to stop, it asks first.
#pragma once

#include "qvcontrols/kit/busy.h"
#include "qvcontrols/progress/progressdlg.h"

#include <QElapsedTimer>

#include <optional>

namespace qv {

class WorkWindow
{
public:
    explicit WorkWindow(const QString& title, QWidget* parent = nullptr,
                        QString stopQuestion = QStringLiteral("Funkcja nie została do końca wykonana. Czy przerwać?"));

    // Names what happens now and sets the bar back to 0.
    void BeginStep(const QString& step);
    // May be called for every object. False when the user really wants to stop, and from then on: what has to end first
    // shows meanwhile that the program lives.
    [[nodiscard]] bool Progress(double percent);

private:
    CQvProgressDlg window_;
    QString stopQuestion_;
    // Keeps other input away until the window opens.
    std::optional<Busy> quiet_;
    QElapsedTimer sinceStart_;
    bool isStopped_ = false;
};

} // namespace qv
