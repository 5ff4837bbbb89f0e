// Lets core operations speak with the user: progress with Esc, questions, messages. Short work shows its progress in
// the status bar only.
#pragma once

#include "core/operationhost.h"
#include "gui/shell/statuspanes.h"
#include "qvcontrols/progress/workwindow.h"

#include <QPointer>

#include <functional>

namespace qv {

// Lives as long as one operation.
class DialogHost : public OperationHost
{
public:
    // Lets the surveyor choose between two versions of an object; false when he gives up, which costs the decisions
    // that he has made before in the same operation.
    using VersionChooser = std::function<bool(VersionMerge& merge, std::size_t decisions)>;

    explicit DialogHost(const QString& title, StatusPanes* status = nullptr, VersionChooser chooseVersions = {});
    ~DialogHost() override;

    void BeginStep(std::string_view title) override;
    bool Progress(double percent) override;
    Answer Ask(std::string_view question, Choices choices, Answer defaultAnswer) override;
    Answer AskAbout(const CQvError& error, Choices choices, Answer defaultAnswer, bool& isQuiet) override;
    void ShowMessage(const CQvError& message) override;
    void Log(std::string_view line) override;
    void OfferLog(const std::filesystem::path& log) override;
    bool ChooseVersions(VersionMerge& merge) override;

private:
    WorkWindow window_;
    QPointer<StatusPanes> status_;
    VersionChooser chooseVersions_;
    std::size_t decisions_ = 0;
};

} // namespace qv
