#include "gui/program/tesseraapp.h"
#include "qvcommon/files/paths.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/keyrules.h"
#include "qvcontrols/kit/mainloop.h"
#include "qvcontrols/kit/program.h"
#include "qvcontrols/kit/programstyle.h"

#include <QApplication>
#include <QTimer>

#include <clocale>

using namespace Qt::StringLiterals;

int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    QApplication::setApplicationName(u"PLANORIS 7 Orvex"_s);
    // Qt takes over the locale of the user, whose decimal comma must not reach any file.
    std::setlocale(LC_NUMERIC, "C");
    qv::InstallPolishTexts();
    qv::InstallStyle();
    qv::InstallKeyRules();
    qv::ShowErrorsOfLibraries();
    qv::Program().reportViewer = qv::PathFromQt(QApplication::applicationDirPath()) / "qvie";

    CTesseraApp program;
    // Within the event loop, so that whoever ends the program also ends it while opening the job asks something.
    QTimer::singleShot(0, &program, [&program] {
        const QStringList arguments = QApplication::arguments();
        program.Start(arguments.size() > 1 ? qv::PathFromQt(arguments[1]) : std::filesystem::path());
    });
    return qv::RunProgram();
}
