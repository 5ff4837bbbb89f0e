// centre FOLDER [PORT]: a stand-in for a documentation centre; standincentre.h tells what the folder holds.
#include "standincentre.h"

#include <QCoreApplication>

#include <cstdio>

int main(int count, char** arguments)
{
    QCoreApplication application(count, arguments);
    const QStringList given = QCoreApplication::arguments();
    if (given.size() < 2 || !QDir(given[1]).exists()) {
        std::fputs("centre FOLDER [PORT]\n", stderr);
        return 2;
    }
    StandInCentre centre(given[1]);
    if (!centre.Listen(given.value(2, QStringLiteral("8085")).toUShort())) {
        std::fputs("The port is taken.\n", stderr);
        return 1;
    }
    std::printf("%s\n", qPrintable(centre.Address()));
    std::fflush(stdout);
    return QCoreApplication::exec();
}
