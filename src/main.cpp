#include "gui/shell/mainframe.h"

#include <QApplication>

#include <clocale>

int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    // Qt takes over the locale of the user, whose decimal comma must not reach any file.
    std::setlocale(LC_NUMERIC, "C");

    CMainFrame frame;
    frame.resize(1280, 800);
    frame.show();
    return application.exec();
}
