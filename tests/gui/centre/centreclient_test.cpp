// What comes from outside is believed only as far as the protocol goes.
#include "gui/centre/centreclient.h"
#include "qvcommon/text/codepage.h"

#include <QTcpServer>
#include <QTcpSocket>
#include <QTest>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using qv::CentreCode;
using testing::IsEmpty;

namespace {

// Answers every question with the same bytes, whatever they are.
class Liar
{
public:
    // The request is read and dropped unparsed, so whatever the client asks gets the same answer.
    // With isEndless the connection stays open and filling follows for as long as the client takes
    // it.
    explicit Liar(QByteArray answer, bool isEndless = false)
    {
        QObject::connect(&server_, &QTcpServer::newConnection, [this, answer, isEndless] {
            QTcpSocket* connection = server_.nextPendingConnection();
            const auto send = [this, connection, piece = QByteArray(1 << 16, 'x')] {
                sent += connection->write(piece);
            };
            QObject::connect(connection, &QTcpSocket::readyRead, connection, [=] {
                connection->readAll();
                connection->write(answer);
                if (isEndless)
                    send();
                else
                    connection->disconnectFromHost();
            });
            // Each report of written bytes queues the next piece, so the stream feeds itself once
            // the first piece has started it, and ends with the connection.
            if (isEndless)
                QObject::connect(connection, &QTcpSocket::bytesWritten, connection, send);
        });
        EXPECT_TRUE(server_.listen(QHostAddress::LocalHost));
    }
    // The system picks the port in listen, so the address can be built only afterwards.
    qv::JobAtCentre Job() const { return {"http://127.0.0.1:" + std::to_string(server_.serverPort()), "GK.1", 7}; }

    // Counts the filling alone, 65536 bytes a piece, without the answer that goes before it.
    qint64 sent = 0;

private:
    QTcpServer server_;
};

// Runs the event loop until ask has called back, for at most 20 seconds. On a timeout the
// expectation fails and a default Answer is returned, so the checks that follow still have
// something to read.
template <typename Answer, typename Ask>
Answer Wait(Ask ask)
{
    std::optional<Answer> answer;
    ask([&](const Answer& one) { answer = one; });
    EXPECT_TRUE(QTest::qWaitFor([&] { return answer.has_value(); }, 20000));
    return answer.value_or(Answer());
}

// No Content-Length is given, so the body lasts until the connection closes; that is what lets an
// answer be endless. Each header line in more must bring its own line end.
QByteArray Http(const QByteArray& type, const QByteArray& body, const QByteArray& more = {})
{
    return "HTTP/1.1 200 OK\r\nContent-Type: " + type + "\r\n" + more + "Connection: close\r\n\r\n" + body;
}

bool Agree(const QUrl&)
{
    return true;
}

} // namespace

TEST(CentreClient, StopsAnAnswerWithoutEnd)
{
    Liar centre(Http("application/json", "{\"message\":\""), true);
    qv::CentreClient client(Agree);
    const QTemporaryDir folder;
    const std::filesystem::path file = folder.filePath(u"x.zip"_s).toStdString();
    const auto answer =
        Wait<qv::FileAnswer>([&](auto answered) { client.FetchChanges(centre.Job(), "1", file, std::move(answered)); });
    EXPECT_GT(answer.code, CentreCode::Offline);
    EXPECT_EQ(answer.message, "Odpowiedź ośrodka jest zbyt długa."_pl);
    // 100 MiB is 1600 pieces. The count includes bytes that were written but still lay in a buffer
    // when the client gave up.
    EXPECT_LT(centre.sent, 100 << 20);
    EXPECT_FALSE(std::filesystem::exists(file));
}

TEST(CentreClient, CutsTextsAndTakesOnlyRealDates)
{
    const QByteArray digits(7000, '9');
    const QTemporaryDir folder;
    const std::filesystem::path file = folder.filePath(u"x.zip"_s).toStdString();
    // Digits without end, a well-formed day in the far future and a plain word all give an empty
    // date, yet the package counts as fetched. Its body is only "PK", so Done does not mean a
    // readable archive.
    for (const QByteArray& date : {digits, QByteArray("9999-12-31"), QByteArray("wczoraj")}) {
        Liar centre(Http("application/zip", "PK", "State-Date: " + date + "\r\n"));
        qv::CentreClient client(Agree);
        const auto answer = Wait<qv::FileAnswer>(
            [&](auto answered) { client.FetchChanges(centre.Job(), "1", file, std::move(answered)); });
        EXPECT_EQ(answer.code, CentreCode::Done) << answer.message;
        EXPECT_THAT(answer.date, IsEmpty());
    }
    Liar centre(Http("application/json", "{\"code\":-1,\"message\":\"" + digits + "\"}"));
    qv::CentreClient client(Agree);
    const auto answer =
        Wait<qv::StateAnswer>([&](auto answered) { client.AskState(centre.Job(), std::move(answered)); });
    EXPECT_EQ(answer.code, CentreCode::Failed);
    EXPECT_LT(answer.message.size(), 1100U);
}

TEST(CentreClient, ContactsNobodyWhomTheUserDoesNotWant)
{
    // In a URL the part before @ is a user name, so the user must be shown what follows it. The
    // last two fail with their own code, not as unwanted, and asked stays empty.
    const struct
    {
        const char* address;
        const char* host; // that the user is asked about
        int code;
    } cases[] = {{"https://obcy.invalid/praca", "obcy.invalid", CentreCode::Unwanted},
                 {"http://obcy.invalid", "obcy.invalid", CentreCode::Unwanted},
                 {"https://osrodek.gov.pl@obcy.invalid", "obcy.invalid", CentreCode::Unwanted},
                 {"file:///etc/passwd", "", CentreCode::Failed},
                 {"osrodek", "", CentreCode::Failed}};
    for (const auto& one : cases) {
        QString asked;
        qv::CentreClient client([&](const QUrl& address) {
            asked = address.host();
            return false;
        });
        const auto answer = Wait<qv::StateAnswer>([&](auto answered) {
            client.AskState({one.address, "GK.1", 7}, std::move(answered));
        });
        EXPECT_EQ(answer.code, one.code) << one.address;
        EXPECT_EQ(asked.toStdString(), one.host);
    }
}
