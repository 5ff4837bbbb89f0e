/*
 * Checks an address or a path, then hands it to the desktop; a failure comes back as an error with
 * a text for the user.
 */
#include "qvcontrols/kit/open.h"

#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/qttext.h"

#include <QDesktopServices>
#include <QUrl>

CQvError qv::OpenWebAddress(const QString& address)
{
    const QUrl url(address, QUrl::StrictMode);
    const bool isWeb = url.scheme() == QLatin1StringView("https") || url.scheme() == QLatin1StringView("http");
    if (!url.isValid() || !isWeb || url.host().isEmpty())
        return CQvError("To nie jest adres strony internetowej:\n"_pl + FromQt(address)).SetErrFileAndLine();
    if (!QDesktopServices::openUrl(url))
        return CQvError("Nie można otworzyć przeglądarki. Adres strony:\n"_pl + FromQt(address)).SetErrFileAndLine();
    return {};
}

CQvError qv::OpenLocalFile(const std::filesystem::path& file)
{
    std::error_code error;
    // With the error code nothing is thrown here; a path that cannot be examined counts as
    // missing.
    if (!std::filesystem::exists(file, error))
        return CQvError("Nie ma takiego pliku:\n"_pl + TextFromPath(file)).SetErrFileAndLine();
    // A file URL needs the full path, since the program that opens it may run in another folder.
    if (!QDesktopServices::openUrl(QUrl::fromLocalFile(PathToQt(std::filesystem::absolute(file)))))
        return CQvError("Brak programu do otwarcia pliku:\n"_pl + TextFromPath(file)).SetErrFileAndLine();
    return {};
}
