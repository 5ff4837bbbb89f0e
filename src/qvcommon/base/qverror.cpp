/*
 * Makes, joins and formats the outcomes of operations. A code of 0 is success whatever the other
 * fields hold; warning_ counts only beside another code. Merge gathers warnings in one message
 * text as a list with "* " bullets, which GetMessageArray takes apart again, while failures
 * collect a trail of source positions in stack_.
 */
#include "qvcommon/base/qverror.h"

#include "qvcommon/text/texttable.h"
#include "qvcommon/text/trim.h"

#include <algorithm>

namespace {

constexpr std::string_view sectionLine = "\n---\n";

void EndLine(std::string& text)
{
    if (!text.empty() && text.back() != '\n')
        text += '\n';
}

// The last two components tell the file without giving away where it was built.
std::string_view ShortPath(std::string_view path)
{
    std::size_t cut = path.find_last_of("/\\");
    if (cut == std::string_view::npos || cut == 0)
        return path;
    // This search begins before the last separator, so "/src/base/a.cpp" gives "base/a.cpp"; with
    // only one separator the path stays whole.
    cut = path.find_last_of("/\\", cut - 1);
    return cut == std::string_view::npos ? path : path.substr(cut + 1);
}

} // namespace

CQvError::CQvError(std::string_view message, std::string_view explanation, int code, bool warning)
    : code_(code), warning_(warning), message_(message), explanation_(explanation)
{
}

CQvError CQvError::Warning(std::string_view message, std::string_view explanation, int code)
{
    return CQvError(message, explanation, code, true);
}

CQvError CQvError::Cancelled()
{
    return CQvError({}, {}, CodeCancelled);
}

std::string CQvError::GetMessageExt() const
{
    std::string text = message_;
    for (const std::string& section : {explanation_, stack_})
        if (!section.empty())
            text.append(sectionLine).append(section);
    return text;
}

std::vector<std::string> CQvError::GetMessageArray() const
{
    const std::string bullet = "\n" + std::string(GetMessageSeparator());
    std::vector<std::string> messages;
    for (std::size_t start = 0; start <= message_.size();) {
        const std::size_t end = std::min(message_.find(bullet, start), message_.size());
        std::string piece = message_.substr(start, end - start);
        // No line break stands before the first bullet, so the split leaves it on: "* A\n* B" is
        // cut into "* A" and "B".
        if (start == 0)
            for (std::size_t at; (at = piece.find(GetMessageSeparator())) != std::string::npos;)
                piece.erase(at, GetMessageSeparator().size());
        std::ranges::replace(piece, '\n', ' ');
        if (const std::string_view trimmed = qv::Trim(piece); !trimmed.empty())
            messages.emplace_back(trimmed);
        start = end + bullet.size();
    }
    return messages;
}

CQvError& CQvError::SetErrFileAndLine(std::source_location where) &
{
    // Success and warnings get no trail, so a caller can stamp whatever result it passes on.
    if (IsError())
        stack_.append("File:'")
            .append(ShortPath(where.file_name()))
            .append("' line:")
            .append(std::to_string(where.line()))
            .append(".\n");
    return *this;
}

CQvError CQvError::SetErrFileAndLine(std::source_location where) &&
{
    SetErrFileAndLine(where); // the value has a name here, so this is the other overload
    return std::move(*this);
}

void CQvError::Merge(const CQvError& next)
{
    // A failure on either side makes next the whole result, also when next is a success.
    if (IsError() || next.IsError()) {
        *this = next;
    } else if (next.IsWarning()) {
        MergeWarning(next);
    } else if (code_ == 0) {
        message_ = next.message_;
        explanation_ = next.explanation_;
    }
}

void CQvError::MergeWarning(const CQvError& warning)
{
    if (code_ == 0)
        code_ = warning.code_;
    // "A" and "B" become "* A\n* B", and a further "C" adds only "\n* C", since the list already
    // starts with a bullet. Behind a text that ends in a line break the new message follows as it
    // is.
    if (!message_.empty() && message_.back() != '\n') {
        if (!message_.starts_with(GetMessageSeparator()))
            message_.insert(0, GetMessageSeparator());
        message_ += '\n';
        if (!warning.message_.starts_with(GetMessageSeparator()))
            message_ += GetMessageSeparator();
    }
    message_ += warning.message_;
    EndLine(explanation_);
    explanation_ += warning.explanation_;
    warning_ = true;
}

void CQvError::AddError2Explanation(const CQvError& other)
{
    if (other.code_ == 0)
        return;
    if (code_ == 0) {
        // The parameter is const, so a copy takes the position, which is the one of the call below
        // and not of the caller.
        CQvError stamped = other;
        Merge(stamped.SetErrFileAndLine());
        return;
    }
    // The search keeps a message that is folded in twice from appearing twice.
    if (!message_.empty() && !other.message_.empty() && explanation_.find(other.message_) == std::string::npos) {
        if (!explanation_.empty())
            explanation_ += sectionLine;
        explanation_ += other.message_;
        if (!other.explanation_.empty())
            explanation_.append("\n").append(other.explanation_);
    }
    // A failure folded into a warning makes the whole a failure, still under the code and message
    // of the warning.
    if (warning_)
        warning_ = other.warning_;
}

void CQvError::AddContinueMessage()
{
    const std::string_view question = qv::CommonText(3009);
    if (message_.ends_with(question))
        return;
    EndLine(message_);
    message_ += question;
}
