// The result of an operation that can fail: success, warning or failure, with texts for the user.
#pragma once

#include <source_location>
#include <string>
#include <string_view>
#include <vector>

class [[nodiscard]] CQvError
{
public:
    static constexpr int CodeFailed = 1;
    // The user stopped the operation; such an error is never shown.
    static constexpr int CodeCancelled = 2;

    CQvError() = default;
    explicit CQvError(std::string_view message, std::string_view explanation = {}, int code = CodeFailed,
                      bool warning = false);
    static CQvError Warning(std::string_view message, std::string_view explanation = {}, int code = CodeFailed);
    static CQvError Cancelled();

    bool IsError() const { return code_ != 0 && !warning_; }
    bool IsWarning() const { return code_ != 0 && warning_; }
    bool IsCancelled() const { return code_ == CodeCancelled && !warning_; }

    int GetCode() const { return code_; }
    const std::string& GetMessage() const { return message_; }
    const std::string& GetExplanation() const { return explanation_; }
    const std::string& GetStack() const { return stack_; }
    // Message, explanation and stack in one text, for logs and reports.
    std::string GetMessageExt() const;
    // The single messages of a merged list of warnings.
    std::vector<std::string> GetMessageArray() const;
    static std::string_view GetMessageSeparator() { return "* "; }

    // Adds the caller's position to the trail of a failure; the trail runs from the inside outward.
    CQvError& SetErrFileAndLine(std::source_location where = std::source_location::current()) &;
    CQvError SetErrFileAndLine(std::source_location where = std::source_location::current()) &&;
    void SetErrStack(std::string_view stack) { stack_ = stack; }

    // Takes over the outcome of a further step: warnings gather in a list, a failure replaces everything.
    void Merge(const CQvError& next);
    // Folds another value into the explanation of this one.
    void AddError2Explanation(const CQvError& other);
    void AddContinueMessage();
    void Reset() { *this = CQvError(); }

private:
    void MergeWarning(const CQvError& warning);

    int code_ = 0;
    bool warning_ = false;
    std::string message_;
    std::string explanation_;
    std::string stack_;
};
