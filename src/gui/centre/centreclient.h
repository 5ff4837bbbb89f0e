// Speaks with the documentation centre over HTTP; protocol.md beside this file tells how.
#pragma once

#include "core/centre/centreservice.h"

#include <QNetworkAccessManager>

class QJsonObject;
class QNetworkReply;

namespace qv {

class CentreClient : public QObject, public CentreService
{
    Q_OBJECT

public:
    // Asked before every contact, for a job can come from anybody; this computer needs no consent.
    using Consent = std::function<bool(const QUrl& address)>;
    explicit CentreClient(Consent consent, QObject* parent = nullptr);
    ~CentreClient() override;

    void AskState(const JobAtCentre& job, std::function<void(const StateAnswer&)> answered) override;
    void RequestChanges(const JobAtCentre& job, const ChangesWish& wish,
                        std::function<void(const TaskAnswer&)> answered) override;
    void FetchChanges(const JobAtCentre& job, const std::string& task, const std::filesystem::path& file,
                      std::function<void(const FileAnswer&)> answered) override;
    void Cancel() override;

private:
    // Gives null when the way is refused; `refused` hears the reason.
    QNetworkReply* Post(const JobAtCentre& job, const QString& question, QJsonObject fields,
                        const std::function<void(const CentreAnswer&)>& refused);

    QNetworkAccessManager network_;
    Consent consent_;
};

} // namespace qv
