// A documentation centre on this computer, for trying the exchange by hand and for tests. It serves a folder of jobs,
// each in a folder named like its number, with signs that file names lack written as "_":
//
//     state.json    answer to /state, for example {"code":0,"stage":1,"state":7}; without it the job is not known
//     changes.zip   the archive that /file gives; without it there are no changes
//     date.txt      time of the state of these changes
//     wait.txt      how many times /file answers "not ready" first
//
// Handed-in packages are the tester's business: he writes the next state.json.
#pragma once

#include <QDir>
#include <QStringList>
#include <QTcpServer>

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

private:
    void Read(QTcpSocket& connection);
    void Answer(QTcpSocket& connection, const QString& question, const QByteArray& body);
    void GiveFile(QTcpSocket& connection, const QDir& job);

    QDir folder_;
    QTcpServer server_;
    QStringList asked_;
};
