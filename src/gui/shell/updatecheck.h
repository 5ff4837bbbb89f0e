// Asks the address that the machine's administrator configured whether there is a newer version of the place.
// The answer comes from outside: it can offer a web page, and nothing else.
#pragma once

#include "core/register/programtitle.h"

#include <QNetworkAccessManager>
#include <QObject>
#include <QString>
#include <QUrl>

#include <optional>
#include <string_view>

namespace qv {

class Workplace;

struct UpdateSettings
{
    QUrl address; // empty: nobody to ask
    bool check = false;

    static UpdateSettings Load();
    static void SetCheck(bool on);
};

struct UpdateReply
{
    ProgramVersion version;
    QString download;
};
// "19.3.120,https://..."; nothing for any other text.
std::optional<UpdateReply> ParseUpdateReply(std::string_view text);

void RegisterUpdateCheck(qv::Workplace& place);

} // namespace qv

class CUpdateCheck : public QObject
{
    Q_OBJECT

public:
    using QObject::QObject;

    // Returns at once. A silent check speaks only of a newer version.
    void Check(const QUrl& address, bool silent);
    // At an address that is one of the program's numbered texts.
    void CheckResUrl(int number, bool silent);

signals:
    void finished();

private:
    void Answer(const QByteArray& text, bool silent);
    void OfferDownload(const qv::UpdateReply& found);

    QNetworkAccessManager network_;
    bool running_ = false;
};
