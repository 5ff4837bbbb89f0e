// A stand-in for a documentation centre. While it serves a folder, the same program does there what officials do:
//
//     centre FOLDER [serve [PORT]]                      answers until it is stopped
//     centre FOLDER issue JOB FILE.pqv [PORT]           makes the centre's map, FOLDER/JOB/mapa.pqv, of a saved job
//     centre FOLDER receive JOB PACKAGE.zip             files it; the next one must wait until this one is answered
//     centre FOLDER accept JOB [later]                  the map gets the package, now or with "enter"
//     centre FOLDER enter JOB
//     centre FOLDER reject JOB [REASON]                 what was filed is gone; what was accepted stays
//     centre FOLDER set JOB OBJECT FIELD VALUE          the centre's own edits
//     centre FOLDER move JOB OBJECT NORTH EAST          by so many metres
//     centre FOLDER delete JOB OBJECT
#include "centrejob.h"
#include "qvcommon/text/qttext.h"
#include "standincentre.h"

#include <QCoreApplication>

#include <cstdio>

namespace {

constexpr const char* usualPort = "8085";

int Serve(const QString& folder, const QString& port)
{
    StandInCentre centre(folder);
    if (!centre.Listen(port.toUShort())) {
        std::fputs("The port is taken.\n", stderr);
        return 1;
    }
    centre.told = [](const std::string& line) {
        std::puts(line.c_str());
        std::fflush(stdout);
    };
    centre.told(centre.Address().toStdString());
    return QCoreApplication::exec();
}

// `given` is what stands behind the number of the job.
std::optional<CQvError> Act(const QString& action, CentreJob job, const QString& number, const QStringList& given)
{
    const auto text = [&](int i) { return FromQt(given.value(i)); };
    if (action == QLatin1String("issue") && !given.isEmpty())
        return job.Issue(given[0].toStdString(),
                         "http://127.0.0.1:" + given.value(1, QLatin1String(usualPort)).toStdString(), FromQt(number));
    if (action == QLatin1String("receive") && !given.isEmpty())
        return job.Receive(given[0].toStdString());
    if (action == QLatin1String("accept"))
        return job.Accept(given.value(0) == QLatin1String("later") ? CentreJob::InMap::Later : CentreJob::InMap::Now);
    if (action == QLatin1String("enter"))
        return job.Enter();
    if (action == QLatin1String("reject"))
        return job.Reject(given.value(0).toStdString());
    if (action == QLatin1String("set") && given.size() == 3)
        return job.Edit([&](CentreMap& map) { return map.SetValue(text(0), text(1), text(2)); });
    if (action == QLatin1String("move") && given.size() == 3)
        return job.Edit(
            [&](CentreMap& map) { return map.MovePoint(text(0), given[1].toDouble(), given[2].toDouble()); });
    if (action == QLatin1String("delete") && !given.isEmpty())
        return job.Edit([&](CentreMap& map) { return map.Delete(text(0)); });
    return {};
}

} // namespace

int main(int count, char** arguments)
{
    QCoreApplication application(count, arguments);
    const QStringList given = QCoreApplication::arguments();
    const QString action = given.value(2, QStringLiteral("serve"));
    if (given.size() > 1 && QDir(given[1]).exists()) {
        if (action == QLatin1String("serve"))
            return Serve(given[1], given.value(3, QLatin1String(usualPort)));
        const QString number = given.value(3);
        const CentreJob job(QDir(given[1]).filePath(CentreJob::FolderName(number)).toStdString());
        if (const auto outcome = number.isEmpty() ? std::nullopt : Act(action, job, number, given.mid(4))) {
            if (outcome->IsError())
                std::fprintf(stderr, "%s\n", qPrintable(ToQt(outcome->GetMessage())));
            return outcome->IsError() ? 1 : 0;
        }
    }
    std::fputs("centre FOLDER [serve [PORT] | issue JOB FILE [PORT] | receive JOB PACKAGE | accept JOB [later] |\n"
               "               enter JOB | reject JOB [REASON] | set JOB OBJECT FIELD VALUE |\n"
               "               move JOB OBJECT NORTH EAST | delete JOB OBJECT]\n",
               stderr);
    return 2;
}
