/*
 * A small window that names the current step of a wait beside a looped sign of motion; its text
 * changes through ShowStep, and its one button is Cancel.
 */
#include "gui/centre/waitforcentre.h"

#include "qvcommon/text/qttext.h"
#include "qvcontrols/progress/animation.h"

#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

qv::WaitForCentre::WaitForCentre(const QString& title, QWidget* parent) : CQvDialog("waitForCentre", title, parent)
{
    qv::Form form(this);
    // Kept as a member because ShowStep replaces this first text.
    step_ = Make<QLabel>("step", u"Oczekiwanie na odpowiedź ośrodka..."_s);
    auto* motion = Make<qv::Animation>("motion");
    motion->Play(qv::Motion::WaitForServer);
    form.Row(step_);
    form.Row(motion);
    form.Buttons({MakeCancel()});
    setAttribute(Qt::WA_ShowWithoutActivating); // the keys belong to the map, where work goes on
}

void qv::WaitForCentre::ShowStep(const std::string& step)
{
    step_->setText(ToQt(step));
}
