// How long or risky work speaks with the user without knowing any window. The program shows dialogs and the
// status bar; tests answer from a script.
#pragma once

#include "qvcommon/base/qverror.h"

#include <filesystem>
#include <string_view>

namespace qv {

class VersionMerge;

enum class Answer
{
    Yes,
    No,
    Cancel
};
enum class Choices
{
    YesNo,
    YesNoCancel,
    OkCancel
};

class OperationHost
{
public:
    virtual ~OperationHost() = default;

    // Names the step that runs now and sets the bar back to 0.
    virtual void BeginStep(std::string_view title) = 0;
    // May be called often; a host keeps it cheap. False when the user wants to stop.
    [[nodiscard]] virtual bool Progress(double percent) = 0;
    virtual Answer Ask(std::string_view question, Choices choices, Answer defaultAnswer) = 0;
    // About one of many errors. `isQuiet` tells that the user wants to see no more of them.
    virtual Answer AskAbout(const CQvError& error, Choices choices, Answer defaultAnswer, bool& /*isQuiet*/)
    {
        return Ask(error.GetMessage(), choices, defaultAnswer);
    }
    virtual void ShowMessage(const CQvError& message) = 0;
    // A line for the log of the operation.
    virtual void Log(std::string_view line) = 0;
    // A file was read, but not without faults: the user may want to see what this text file says of them.
    virtual void OfferLog(const std::filesystem::path& log) = 0;
    // The surveyor changed an object that the centre changed, too: what of both is kept. Where nothing is chosen, the
    // centre's version holds, but for what only he changed. False: he gives the whole operation up.
    [[nodiscard]] virtual bool ChooseVersions(VersionMerge& /*merge*/) { return true; }
};

// Answers every question with its default and shows nothing.
class SilentHost : public OperationHost
{
public:
    void BeginStep(std::string_view) override {}
    bool Progress(double) override { return true; }
    Answer Ask(std::string_view, Choices, Answer defaultAnswer) override { return defaultAnswer; }
    void ShowMessage(const CQvError&) override {}
    void Log(std::string_view) override {}
    void OfferLog(const std::filesystem::path&) override {}
};

} // namespace qv
