/*
 * Asks a configured address for the newest version and offers its download page when that is newer
 * than the installed one. RegisterUpdateCheck ties the check to a command and may start a silent
 * one; Check sends the request, and its reply goes through Answer and ParseUpdateReply to
 * OfferDownload. One request runs at a time. A failed request becomes an empty text, so it ends
 * like a reply that cannot be parsed.
 */
#include "gui/shell/updatecheck.h"

#include "core/coretext.h"
#include "gui/shell/settingssection.h"
#include "gui/shell/workplace.h"
#include "qvcommon/files/settings.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/kit/open.h"

#include <QNetworkReply>
#include <QTimer>

#include <charconv>

using namespace Qt::StringLiterals;

namespace {

// In bytes. Check makes the read buffer one byte larger, so that a longer reply can be told from
// one that just fits.
constexpr qsizetype longestReply = 2047;
constexpr std::size_t longestNumber = 7;
constexpr std::size_t longestAddress = 259;
constexpr std::chrono::seconds patience(15);

// Takes the number up to `end` off the text.
std::optional<int> TakeNumber(std::string_view& text, char end)
{
    const std::size_t length = text.find(end);
    // A missing separator, an empty number and more than seven characters are refused before
    // conversion, so the value fits an int.
    if (length == text.npos || length == 0 || length > longestNumber)
        return std::nullopt;
    int value = 0;
    const auto [rest, error] = std::from_chars(text.data(), text.data() + length, value);
    // from_chars stops at the first character that is no digit, so "12a" is caught by comparing
    // where it stopped. It also accepts a minus sign, hence the test for negative values.
    if (error != std::errc() || rest != text.data() + length || value < 0 || value > 0xFFFF)
        return std::nullopt;
    text.remove_prefix(length + 1);
    return value;
}

QNetworkRequest RequestFor(const QUrl& address)
{
    QNetworkRequest request(address);
    request.setHeader(QNetworkRequest::UserAgentHeader, u"Update search"_s);
    request.setAttribute(QNetworkRequest::CacheLoadControlAttribute, QNetworkRequest::AlwaysNetwork);
    request.setAttribute(QNetworkRequest::CacheSaveControlAttribute, false);
    request.setTransferTimeout(std::chrono::milliseconds(patience).count());
    return request;
}

} // namespace

qv::UpdateSettings qv::UpdateSettings::Load()
{
    const std::string address = Settings(SettingsScope::Machine).GetText("", "CheckForUpdateURL").value_or("");
    // Without a stored choice the check is on exactly when an address is configured.
    const std::int64_t check = Settings().GetNumber(SettingsSection, "CheckForUpdate").value_or(!address.empty());
    return {QUrl(ToQt(address), QUrl::StrictMode), check != 0};
}

void qv::UpdateSettings::SetCheck(bool on)
{
    Settings().SetNumber(SettingsSection, "CheckForUpdate", on);
}

std::optional<qv::UpdateReply> qv::ParseUpdateReply(std::string_view text)
{
    // Each number is taken only after the one before it succeeded, so a set build means that all
    // three are set.
    const auto major = TakeNumber(text, '.');
    const auto minor = major ? TakeNumber(text, '.') : std::nullopt;
    const auto build = minor ? TakeNumber(text, ',') : std::nullopt;
    // The address ends at the first white space, so a line end behind it does no harm; without
    // any, the whole rest is taken.
    const std::string_view address = text.substr(0, text.find_first_of(" \t\r\n"));
    if (!build || address.empty() || address.size() > longestAddress)
        return std::nullopt;
    return UpdateReply{{*major, *minor, *build}, QString::fromLatin1(address.data(), qsizetype(address.size()))};
}

void CUpdateCheck::Check(const QUrl& address, bool silent)
{
    // A call during a running check is dropped, also one that is not silent, and gets no finished
    // signal of its own.
    if (std::exchange(running_, true))
        return;
    QNetworkReply* reply = network_.get(RequestFor(address));
    reply->setReadBufferSize(longestReply + 1);
    connect(reply, &QIODevice::readyRead, reply, [reply] {
        // Aborting makes the reply finish with an error, so the handler below still runs and frees
        // it.
        if (reply->bytesAvailable() > longestReply)
            reply->abort();
    });
    connect(reply, &QNetworkReply::finished, this, [=, this] {
        reply->deleteLater();
        // Cleared before Answer, which may put a question to the user, so that this does not block
        // the next check.
        running_ = false;
        Answer(reply->error() == QNetworkReply::NoError ? reply->readAll() : QByteArray(), silent);
        emit finished();
    });
}

void CUpdateCheck::CheckResUrl(int number, bool silent)
{
    Check(QUrl(ToQt(qv::CoreText(number)), QUrl::StrictMode), silent);
}

void CUpdateCheck::Answer(const QByteArray& text, bool silent)
{
    const auto found = qv::ParseUpdateReply(std::string_view(text.data(), std::size_t(text.size())));
    if (found && found->version > qv::InstalledVersion)
        OfferDownload(*found);
    else if (!silent)
        QvMessageBox(found ? u"Nie jest dostępna nowsza wersja oprogramowania."_s
                           : u"Nie można pobrać informacji o najnowszej wersji oprogramowania."_s);
}

void CUpdateCheck::OfferDownload(const qv::UpdateReply& found)
{
    const QString news = u"Zainstalowana jest wersja %1, a dostępna jest nowsza wersja %2 programu."_s.arg(
        ToQt(qv::InstalledVersion.Text()), ToQt(found.version.Text()));
    // An address that strict parsing refuses has no host; then the news is told without offering a
    // page. Otherwise the question names the host, so the user sees where the download leads.
    const QString host = QUrl(found.download, QUrl::StrictMode).host();
    if (host.isEmpty())
        QvMessageBox(news);
    else if (QvAskYesNo(u"%1\n\nCzy pobrać nową wersję ze strony %2?"_s.arg(news, host), QvButton::Yes))
        DisplayError(qv::OpenWebAddress(found.download));
}

void qv::RegisterUpdateCheck(qv::Workplace& place)
{
    auto* check = new CUpdateCheck(&place);
    const UpdateSettings settings = UpdateSettings::Load();
    // The command reads the address anew at each call, while its availability follows the settings
    // loaded here.
    place.Commands().SetHandler(Command::CheckForUpdate,
                                {[check] { check->Check(UpdateSettings::Load().address, false); },
                                 [settings] { return !settings.address.isEmpty(); }});
    // Waits for the event loop. With `check` as context the call lapses if the object is gone by
    // then.
    if (!settings.address.isEmpty() && settings.check)
        QTimer::singleShot(0, check, [=] { check->Check(settings.address, true); });
}
