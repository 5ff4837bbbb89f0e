/*
 * Talks to a documentation centre over HTTP: asks for the state of a job, requests changes and
 * fetches them as an archive. Each request goes through Post, which checks the address, asks for
 * consent where needed and adds the fields common to all; the caller then waits for the reply to
 * finish and turns it into an answer. Results come through callbacks from the event loop, refusals
 * included. JSON answers are kept in memory up to a limit, while archives are written to disk as
 * they arrive.
 */
#include "gui/centre/centreclient.h"

#include "core/database/jobbinding.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/qvmd5.h"
#include "qvcommon/files/qvzipbuffer.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/qttext.h"

#include <QFile>
#include <QHostAddress>
#include <QJsonDocument>
#include <QJsonObject>
#include <QNetworkReply>
#include <QTimer>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

constexpr std::chrono::minutes patience(2);
constexpr qint64 longestAnswer = 1 << 20;          // of everything that is no archive
// Has to exceed longestAnswer: the buffer never holds more than this, so with equal limits the
// test for an answer that is too long could not come true.
constexpr qint64 readAhead = 2 * longestAnswer;    // what waits in memory at most
constexpr qsizetype longestMessage = 1000;         // in characters; who has more to say writes a letter
constexpr qint64 largestArchive = qint64(4) << 30; // as the program unpacks at most
// Name of the property by which GiveUp leaves word for TakeFailure.
constexpr const char* isTooLong = "isTooLong";
// Keeps trouble with the connection apart from the centre's own codes: a refused connection, 1 in
// Qt, becomes 1001.
constexpr int troubleOnTheWay = 1000; // added to the library's numbers, which begin at 1

bool IsThisComputer(const QUrl& address)
{
    return address.host() == "localhost"_L1 || QHostAddress(address.host()).isLoopback();
}

bool IsOffline(QNetworkReply::NetworkError error)
{
    return error == QNetworkReply::HostNotFoundError || error == QNetworkReply::TemporaryNetworkFailureError ||
           error == QNetworkReply::NetworkSessionFailedError || error == QNetworkReply::UnknownNetworkError;
}

// What comes from outside must not fill the screen.
std::string Shortened(const QString& text)
{
    const QString words = text.trimmed();
    return FromQt(words.size() > longestMessage ? words.left(longestMessage) + u"..."_s : words);
}

// What is wrong with an answer, or nothing.
template <typename Answer>
bool TakeFailure(const QNetworkReply& reply, Answer& answer)
{
    if (reply.error() == QNetworkReply::NoError)
        return false;
    // Must be asked before the error itself, since GiveUp aborts the reply and Qt would report
    // that merely as a cancelled operation.
    if (reply.property(isTooLong).toBool()) {
        answer.code = troubleOnTheWay;
        answer.message = "Odpowiedź ośrodka jest zbyt długa."_pl;
        return true;
    }
    const bool isOffline = IsOffline(reply.error());
    answer.code = isOffline ? qv::CentreCode::Offline : troubleOnTheWay + static_cast<int>(reply.error());
    answer.message = isOffline ? "Brak połączenia z internetem."_pl : Shortened(reply.errorString());
    return true;
}

// Fills in code and message and returns all the fields for the caller to pick its own from. After
// a failure the object is empty, so those fields take their defaults.
template <typename Answer>
QJsonObject ReadAnswer(QNetworkReply& reply, Answer& answer)
{
    if (TakeFailure(reply, answer))
        return {};
    const QJsonDocument document = QJsonDocument::fromJson(reply.readAll());
    const QJsonValue code = document["code"_L1];
    // Without a numeric code the text is not an answer of the protocol, be it a web page or broken
    // JSON.
    if (!code.isDouble()) {
        answer.code = troubleOnTheWay;
        answer.message = "Niezrozumiała odpowiedź ośrodka."_pl;
        return {};
    }
    // A number that is not whole, such as 1.5, falls back to 1000.
    answer.code = code.toInt(troubleOnTheWay);
    answer.message = Shortened(document["message"_L1].toString());
    return document.object();
}

// Only the start is compared, because parameters may follow the type in the header.
bool IsArchive(const QNetworkReply& reply)
{
    return reply.header(QNetworkRequest::ContentTypeHeader).toString().startsWith("application/zip"_L1);
}

void GiveUp(QNetworkReply& reply)
{
    // Set before the abort, which emits finished at once and so runs the handler that reads this
    // property.
    reply.setProperty(isTooLong, true);
    reply.abort();
}

std::string DateIn(const QString& text)
{
    // As long as "2024-05-06 12:30:00". One character more is passed on at most, and any longer
    // text is refused by its size, so a date with something after it gives an empty string.
    constexpr qsizetype longestDate = 19;
    const CQvDateTime date(FromQt(text.left(longestDate + 1)));
    return text.size() <= longestDate && date.IsValid() && IsPossibleTime(date) ? date.ToText() : std::string();
}

} // namespace

qv::CentreClient::CentreClient(Consent consent, QObject* parent) : QObject(parent), consent_(std::move(consent))
{
    // Two minutes, or 120000 ms, without any data moving; a long download that keeps flowing is
    // not cut off.
    network_.setTransferTimeout(static_cast<int>(std::chrono::milliseconds(patience).count()));
}

qv::CentreClient::~CentreClient()
{
    Cancel();
}

// Returns the running reply, or null if nothing was sent; in that case `refused` gets the reason
// later and the caller must not wait for anything else.
QNetworkReply* qv::CentreClient::Post(const JobAtCentre& job, const QString& question, QJsonObject fields,
                                      const std::function<void(const CentreAnswer&)>& refused)
{
    const QUrl address(ToQt(job.address) + question, QUrl::StrictMode);
    const bool isPossible =
        !address.host().isEmpty() && (address.scheme() == "https"_L1 || address.scheme() == "http"_L1);
    // The order matters: an unusable address is refused without troubling the user for consent,
    // and this computer needs none.
    if (!isPossible || !(IsThisComputer(address) || consent_(address))) {
        const CentreAnswer refusal =
            isPossible
                ? CentreAnswer{CentreCode::Unwanted, {}}
                : CentreAnswer{CentreCode::Failed, "Nie można użyć adresu ośrodka: "_pl + Shortened(ToQt(job.address))};
        // Deferred so that the callback never runs before the caller's own method has returned.
        // With `this` as context it is dropped if the client is destroyed first.
        QTimer::singleShot(0, this, [refused, refusal] { refused(refusal); });
        return nullptr;
    }
    QNetworkRequest request(address);
    request.setHeader(QNetworkRequest::ContentTypeHeader, u"application/json; charset=utf-8"_s);
    // An answer from elsewhere would not be the centre's.
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::SameOriginRedirectPolicy);
    // Written last, so these two win over fields of the same name from the caller.
    fields["protocol"_L1] = 1;
    fields["job"_L1] = ToQt(job.number);
    QNetworkReply* reply = network_.post(request, QJsonDocument(fields).toJson(QJsonDocument::Compact));
    reply->setReadBufferSize(readAhead);
    connect(reply, &QNetworkReply::readyRead, reply, [reply] {
        // Archives are exempt because FetchChanges empties the buffer as they come; other answers
        // stay there until finished.
        if (!IsArchive(*reply) && reply->bytesAvailable() > longestAnswer)
            GiveUp(*reply);
    });
    return reply;
}

void qv::CentreClient::AskState(const JobAtCentre& job, std::function<void(const StateAnswer&)> answered)
{
    // Copies the callback, as the original is moved into the handler of the finished reply below.
    QNetworkReply* reply = Post(job, u"/state"_s, {}, [answered](const CentreAnswer& refusal) {
        answered({refusal, {}});
    });
    if (!reply)
        return;
    connect(reply, &QNetworkReply::finished, this, [reply, answered = std::move(answered)] {
        reply->deleteLater();
        StateAnswer answer;
        const QJsonObject fields = ReadAnswer(*reply, answer);
        // A missing stage becomes -1, to differ from a stage of 0.
        answer.state = {fields["stage"_L1].toInt(-1), fields["state"_L1].toInt(),
                        DateIn(fields["decided"_L1].toString())};
        // With no usable date, a digest of the message marks the decision: the same message gives
        // the same mark, a changed one another.
        if (answer.state.decision.empty() && !answer.message.empty())
            answer.state.decision = CQvMD5::MD5String(answer.message);
        answered(answer);
    });
}

void qv::CentreClient::RequestChanges(const JobAtCentre& job, const ChangesWish& wish,
                                      std::function<void(const TaskAnswer&)> answered)
{
    CQvZipBuffer packed;
    if (const CQvError error = packed.Compress(wish.objects); error.IsError()) {
        // Reported through the event loop, as Post does with its refusals.
        QTimer::singleShot(0, this, [answered, reason = error.GetMessage()] {
            answered({{CentreCode::Failed, reason}, {}, {}});
        });
        return;
    }
    // Packed bytes are not valid text for JSON, so they travel as Base64.
    const QByteArray objects = QByteArray::fromStdString(packed.GetResultBuff()).toBase64();
    QNetworkReply* reply = Post(job, u"/changes"_s,
                                {{u"material"_s, job.materialCode},
                                 {u"since"_s, ToQt(wish.since)},
                                 {u"objects"_s, QString::fromLatin1(objects)}},
                                [answered](const CentreAnswer& refusal) {
                                    answered({refusal, {}, {}});
                                });
    if (!reply)
        return;
    connect(reply, &QNetworkReply::finished, this, [reply, answered = std::move(answered)] {
        reply->deleteLater();
        TaskAnswer answer;
        const QJsonObject fields = ReadAnswer(*reply, answer);
        answer.task = FromQt(fields["task"_L1].toString());
        answer.date = DateIn(fields["date"_L1].toString());
        answered(answer);
    });
}

void qv::CentreClient::FetchChanges(const JobAtCentre& job, const std::string& task, const std::filesystem::path& file,
                                    std::function<void(const FileAnswer&)> answered)
{
    QNetworkReply* reply = Post(job, u"/file"_s, {{u"task"_s, ToQt(task)}}, [answered](const CentreAnswer& refusal) {
        answered({refusal, {}});
    });
    if (!reply)
        return;
    // Large archives go to the disk as they come.
    auto* archive = new QFile(PathToQt(file), reply);
    // Moves what has arrived into the file, which is opened only once an archive is there, so a
    // refusal in JSON leaves an existing file untouched. Bytes of any other answer stay in the
    // reply for ReadAnswer.
    const auto keep = [reply, archive] {
        if (!IsArchive(*reply))
            return true;
        const QByteArray bytes = reply->readAll();
        return (archive->isOpen() || archive->open(QIODevice::WriteOnly)) && archive->write(bytes) == bytes.size();
    };
    // A failed write ends the download at once; the size is checked after each portion written.
    connect(reply, &QNetworkReply::readyRead, reply, [reply, archive, keep] {
        if (!keep())
            reply->abort();
        else if (archive->size() > largestArchive)
            GiveUp(*reply);
    });
    connect(reply, &QNetworkReply::finished, this, [=, answered = std::move(answered)] {
        reply->deleteLater();
        FileAnswer answer;
        // Covers refusals in JSON as well as connections that failed before any header came.
        if (!IsArchive(*reply)) {
            answer.date = DateIn(ReadAnswer(*reply, answer)["date"_L1].toString());
        } else if (!keep() || !archive->flush()) {
            // The call of keep just before has fetched the bytes left since the last readyRead; if
            // they cannot be stored, the file's error is the one to tell.
            answer = {{troubleOnTheWay, FromQt(archive->errorString())}, {}};
        } else if (!TakeFailure(*reply, answer)) {
            archive->close();
            answer.code = CentreCode::Done;
            // An archive has no JSON around it, so its date comes in a header.
            answer.date = DateIn(QString::fromLatin1(reply->rawHeader("State-Date")));
        }
        answered(answer);
    });
}

void qv::CentreClient::Cancel()
{
    for (QNetworkReply* reply : network_.findChildren<QNetworkReply*>()) {
        // Disconnecting comes first, for abort emits finished and would still call `answered`. As
        // the handler that would delete the reply is then gone too, deletion is asked for here.
        reply->disconnect();
        reply->abort();
        reply->deleteLater();
    }
}
