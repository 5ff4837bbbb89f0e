// A documentation centre on this computer, for trying the exchange by hand and for tests. It serves a folder of jobs,
// each in a folder named like its number, with signs that file names lack written as "_":
//
//     mapa.pqv      the centre's map, which is also the file that the surveyor opens as his job; CentreJob changes it
//     state.json    answer to /state, for example {"code":0,"stage":1,"state":7}; without it the job is not known
//     wait.txt      how many times /file answers "not ready" first
//     changes.zip   a ready answer in place of what the map would give, right or wrong
//     date.txt      its time
//
// Every other program may change these files meanwhile: they are read anew for each question.
#pragma once

#include <QDir>
#include <QStringList>
#include <QTcpServer>

#include <functional>
#include <string>

class QJsonObject;
class QTcpSocket;

class StandInCentre
{
public:
    explicit StandInCentre(const QString& folder);

    // On a free port of this computer, or on the given one. False: the port is taken.
    bool Listen(quint16 port = 0);
    QString Address() const;
    // Questions so far, "/state" for example.
    const QStringList& Asked() const { return asked_; }
    // Hears what is sent, object by object: whatever comes again and again shows itself there.
    std::function<void(const std::string& line)> told = [](const std::string&) {};

private:
    void Read(QTcpSocket& connection);
    void Answer(QTcpSocket& connection, const QString& question, const QByteArray& body);
    void CollectChanges(QTcpSocket& connection, const QDir& job, const QJsonObject& question);
    void GiveFile(QTcpSocket& connection, const QDir& job);

    QDir folder_;
    QTcpServer server_;
    QStringList asked_;
};
