// Lets core operations speak with the user: progress with Esc, questions, messages.
#pragma once

#include "core/operationhost.h"
#include "qvcontrols/progress/workwindow.h"

namespace qv {

// Lives as long as one operation.
class DialogHost : public OperationHost
{
public:
    explicit DialogHost(const QString& title) : window_(title) {}

    void BeginStep(std::string_view title) override;
    bool Progress(double percent) override { return window_.Progress(percent); }
    Answer Ask(std::string_view question, Choices choices, Answer defaultAnswer) override;
    void ShowMessage(const CQvError& message) override;
    void Log(std::string_view line) override;
    void OfferLog(const std::filesystem::path& log) override;

private:
    WorkWindow window_;
};

} // namespace qv
