/*
 * Tells nested event loops from the program's own by their depth.
 */
#include "qvcontrols/kit/mainloop.h"

#include <QApplication>
#include <QThread>
#include <QVariant>

namespace {

constexpr const char* loopsOfProgram = "loopsOfProgram"; // none in tests, which look for events themselves

} // namespace

int qv::RunProgram()
{
    qApp->setProperty(loopsOfProgram, 1);
    const int result = QApplication::exec();
    qApp->setProperty(loopsOfProgram, {});
    return result;
}

bool qv::IsInnerLoop()
{
    // Before and after RunProgram the property is unset and counts as 0, so any running loop is an
    // inner one.
    return QThread::currentThread()->loopLevel() > qApp->property(loopsOfProgram).toInt();
}
