/*
 * Checks how the program asks a server about a newer version and what it tells the user. The
 * parser is tested directly on texts. For the rest, Ask runs a small local HTTP server and a
 * CUpdateCheck in one thread, and the wait for `finished` drives both. The texts of the message
 * boxes are the result. A silent check speaks of a newer version but keeps quiet about failures
 * and about having found nothing.
 */
#include "gui/shell/updatecheck.h"
#include "shellfixture.h"

#include <QSignalSpy>
#include <QTcpServer>
#include <QTcpSocket>

using namespace Qt::StringLiterals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

// Answers one request with the text.
std::vector<std::string> Ask(const QByteArray& reply, bool silent)
{
    QTcpServer server;
    server.listen(QHostAddress::LocalHost);
    QObject::connect(&server, &QTcpServer::newConnection, &server, [&] {
        QTcpSocket* socket = server.nextPendingConnection();
        QObject::connect(socket, &QTcpSocket::readyRead, socket, [=] {
            // The reply gives no length, so its end is the closing of the connection.
            socket->write("HTTP/1.1 200 OK\r\nConnection: close\r\n\r\n" + reply);
            socket->disconnectFromHost();
        });
    });
    qv::test::BoxAnswers boxes;
    CUpdateCheck check;
    // The spy must be there before Check, or an early signal would be missed.
    QSignalSpy finished(&check, &CUpdateCheck::finished);
    check.Check(QUrl(u"http://127.0.0.1:%1/wersja"_s.arg(server.serverPort())), silent);
    EXPECT_TRUE(finished.wait(10000));
    return boxes.texts;
}

} // namespace

TEST(UpdateCheck, ReadsOnlyWellFormedReplies)
{
    // The address ends at the first space, so " b" and the line end are cut off.
    const auto reply = qv::ParseUpdateReply("19.3.120,https://example.org/a b\r\n");
    ASSERT_TRUE(reply);
    EXPECT_EQ(reply->version, (qv::ProgramVersion{19, 3, 120}));
    EXPECT_EQ(reply->download, u"https://example.org/a"_s);
    const std::string longNumber = "19.3.12345678,https://example.org";
    const std::string longAddress = "19.3.120,https://" + std::string(260, 'a');
    for (const std::string& text : {std::string(), std::string("<!DOCTYPE html>"), std::string("19.3.120"),
                                    std::string("19.3,https://example.org"), std::string("19.x.1,https://example.org"),
                                    std::string("19.3.120,"), longNumber, longAddress})
        EXPECT_FALSE(qv::ParseUpdateReply(text)) << text;
    EXPECT_LT((qv::ProgramVersion{19, 3, 120}), (qv::ProgramVersion{19, 4, 0}));
}

TEST(UpdateCheck, SpeaksWhenItShould)
{
    const QByteArray newer = "19.4.0,https://example.org/setup";
    EXPECT_THAT(Ask(newer, true), ElementsAre(testing::AllOf(HasSubstr("19.4.0"), HasSubstr("example.org"))));
    EXPECT_THAT(Ask("19.3.0,https://example.org/setup", false), ElementsAre(HasSubstr("Nie jest dostępna")));
    EXPECT_THAT(Ask("19.3.0,https://example.org/setup", true), IsEmpty());
    // The last text begins like a good reply; its 100000 added spaces alone make it useless.
    for (const QByteArray& useless : {QByteArray(), QByteArray("<!DOCTYPE html>"), newer + QByteArray(100000, ' ')}) {
        EXPECT_THAT(Ask(useless, false), ElementsAre(HasSubstr("Nie można pobrać")));
        EXPECT_THAT(Ask(useless, true), IsEmpty());
    }
}

TEST(UpdateCheck, ATextOfTheProgramMayBeTheAddress)
{
    const qv::test::BoxAnswers boxes;
    CUpdateCheck check;
    QSignalSpy finished(&check, &CUpdateCheck::finished);
    check.CheckResUrl(0, false); // no text, and so no address
    // The failure may be reported inside the call, before wait could see it.
    EXPECT_TRUE(!finished.empty() || finished.wait(10000));
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("Nie można pobrać")));
}
