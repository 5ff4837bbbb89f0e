/*
 * Answers HTTP questions on this computer from a folder of jobs, one answer for each connection. A
 * request stays in the socket's buffer until its head and body are whole; then "job" in the JSON
 * body picks the folder and the path picks the answer. /changes names only the kind of task, and
 * /file hands over the package itself. The files are read anew for each question, while the list
 * of questions asked lasts as long as the object. Nothing is answered unless a Qt event loop runs.
 */
#include "standincentre.h"

#include "centrejob.h"

#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>
#include <QTcpSocket>

using namespace Qt::StringLiterals;

namespace {

// A file that is missing or cannot be opened gives the same empty result as an empty one; callers
// build their defaults on that.
QByteArray Content(const QDir& folder, const QString& name)
{
    QFile file(folder.filePath(name));
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

// The status is 200 even for "not ready" or "nothing new": the outcome is in the "code" of the
// body. Each header line in `more` must end with its own line break, because the blank line that
// closes the head follows directly.
void Send(QTcpSocket& connection, const QByteArray& type, const QByteArray& body, const QByteArray& more = {})
{
    connection.write("HTTP/1.1 200 OK\r\nContent-Type: " + type + "\r\nContent-Length: " +
                     QByteArray::number(body.size()) + "\r\n" + more + "Connection: close\r\n\r\n" + body);
    // Closes only after the bytes still waiting have been written, so the answer is not cut off.
    connection.disconnectFromHost();
}

void SendJson(QTcpSocket& connection, const QJsonObject& fields)
{
    Send(connection, "application/json", QJsonDocument(fields).toJson(QJsonDocument::Compact));
}

} // namespace

StandInCentre::StandInCentre(const QString& folder) : folder_(folder)
{
    QObject::connect(&server_, &QTcpServer::newConnection, &server_, [this] {
        // One signal may stand for several waiting connections, hence the loop.
        while (QTcpSocket* connection = server_.nextPendingConnection()) {
            QObject::connect(connection, &QTcpSocket::readyRead, connection, [this, connection] { Read(*connection); });
            // The socket is still emitting this signal, so it may be deleted only later, from the
            // event loop.
            QObject::connect(connection, &QTcpSocket::disconnected, connection, &QObject::deleteLater);
        }
    });
}

bool StandInCentre::Listen(quint16 port)
{
    // With port 0 the system picks a free one, which Address() then reports.
    return server_.listen(QHostAddress::LocalHost, port);
}

QString StandInCentre::Address() const
{
    return u"http://127.0.0.1:%1"_s.arg(server_.serverPort());
}

// Looks at what came without taking it, until the question is whole.
void StandInCentre::Read(QTcpSocket& connection)
{
    // Peeking leaves the bytes in place, so the next readyRead sees the request from its start
    // again.
    const QByteArray request = connection.peek(connection.bytesAvailable());
    const qsizetype head = request.indexOf("\r\n\r\n");
    if (head < 0)
        return;
    static const QRegularExpression length(u"\\r\\ncontent-length: *(\\d+)"_s,
                                           QRegularExpression::CaseInsensitiveOption);
    // Without a Content-Length the capture is empty and the size becomes 0: the question is whole
    // as soon as its head is.
    const qsizetype size = length.match(QString::fromLatin1(request.first(head))).captured(1).toLongLong();
    if (request.size() < head + 4 + size)
        return;
    connection.readAll();
    const QString question = QString::fromLatin1(request.split(' ').value(1));
    Answer(connection, question, request.sliced(head + 4, size));
}

void StandInCentre::Answer(QTcpSocket& connection, const QString& question, const QByteArray& body)
{
    asked_.append(question);
    const QJsonObject fields = QJsonDocument::fromJson(body).object();
    const QDir job(folder_.filePath(CentreJob::FolderName(fields["job"_L1].toString())));
    if (question == "/state"_L1) {
        const QByteArray state = Content(job, u"state.json"_s);
        Send(connection, "application/json",
             state.isEmpty() ? QByteArray(R"({"code":0,"stage":-1,"state":0})") : state);
    } else if (question == "/changes"_L1 && job.exists(u"changes.zip"_s)) {
        // Asked before the map, so that a ready package takes its place.
        SendJson(connection, {{u"code"_s, 0}, {u"task"_s, u"changes"_s}});
    } else if (question == "/changes"_L1 && job.exists(u"mapa.pqv"_s)) {
        CollectChanges(connection, job, fields);
    } else if (question == "/file"_L1) {
        GiveFile(connection, job);
    } else {
        // Also the answer to unknown paths and to /changes for a job with neither package nor map;
        // without date.txt the date is empty.
        SendJson(connection, {{u"code"_s, 2}, {u"date"_s, QString::fromLatin1(Content(job, u"date.txt"_s).trimmed())}});
    }
}

void StandInCentre::CollectChanges(QTcpSocket& connection, const QDir& job, const QJsonObject& question)
{
    constexpr char unknownLength[4] = {}; // Qt wants one before a zlib stream
    const QByteArray packed = QByteArray::fromBase64(question["objects"_L1].toString().toLatin1());
    const std::string known = qUncompress(QByteArray(unknownLength, sizeof unknownLength) + packed).toStdString();
    const CentreJob::Changes changes =
        CentreJob(job.path().toStdString()).Collect(known, question["since"_L1].toString().toStdString());
    for (const std::string& line : changes.lines)
        told(line);
    if (changes.lines.empty())
        SendJson(connection, {{u"code"_s, 2}, {u"date"_s, QString::fromStdString(changes.date)}});
    else
        SendJson(connection, {{u"code"_s, 0}, {u"task"_s, u"map"_s}});
}

void StandInCentre::GiveFile(QTcpSocket& connection, const QDir& job)
{
    // Counts down in the file itself: with "2" there, two questions get code 3 and the third gets
    // the package. A missing file counts as 0.
    if (const int waits = Content(job, u"wait.txt"_s).trimmed().toInt(); waits > 0) {
        QFile file(job.filePath(u"wait.txt"_s));
        if (file.open(QIODevice::WriteOnly))
            file.write(QByteArray::number(waits - 1));
        SendJson(connection, {{u"code"_s, 3}});
        return;
    }
    const bool isReady = job.exists(u"changes.zip"_s);
    Send(connection, "application/zip", Content(job, isReady ? u"changes.zip"_s : u"sent.zip"_s),
         "State-Date: " + Content(job, isReady ? u"date.txt"_s : u"sent.txt"_s).trimmed() + "\r\n");
}
