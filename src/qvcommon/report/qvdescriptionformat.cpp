/*
 * Turns a template into text for one object. The constructor has the format parsed once into a
 * program of items, which copies of the format share and nobody changes afterwards. Each
 * evaluation makes its own Evaluator, which walks the items and calls itself again for groups and
 * conditions, asking the source for field values. Values travel as texts between the steps, even
 * within arithmetic. An error in the format does not stop evaluation: it is kept in the program
 * and reported with the text that could be made.
 */
#include "qvcommon/report/qvdescriptionformat.h"

#include "qvcommon/base/qvdatetime.h"
#include "qvcommon/report/descriptionparser.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/texttable.h"

#include <algorithm>
#include <array>

namespace {

using namespace qv;

constexpr int divisionByZero = 4002;
constexpr int noOccurrence = 3001;

std::string WriteNumber(double value, const std::optional<NumberForm>& form)
{
    if (!form)
        return FormatGeneral(value);
    std::string text = FormatFixed(value, form->decimals);
    const std::size_t width = static_cast<std::size_t>(form->width);
    // Zeros go behind the minus sign, blanks before it: -3.1 with width 6 becomes "-003.1" or "
    // -3.1". A longer number is not cut.
    if (text.size() < width)
        text.insert(form->zeros && text.starts_with('-') ? 1 : 0, width - text.size(), form->zeros ? '0' : ' ');
    return text;
}

// What a value is worth when it is shown in a certain form.
double ReadAs(const std::string& text, const std::optional<NumberForm>& form)
{
    const double value = LeadingReal(text);
    // Rounding first makes a sum agree with the numbers as shown: with one decimal, 1.26 + 1.26 is
    // counted as 1.3 + 1.3 and gives 2.6, not 2.5.
    return form ? LeadingReal(FormatFixed(value, form->decimals)) : value;
}

} // namespace

// Serves a single evaluation, since the error and the found occurrence are never reset. It holds
// only a reference to the source, which must outlive it.
class CQvDescriptionFormat::Evaluator
{
public:
    Evaluator(const DescriptionSource& source, int occurrence) : source_(source), occurrence_(occurrence) {}

    std::string Join(const DescriptionItems& items)
    {
        std::string text;
        bool commas = false;
        for (const DescriptionItem& item : items) {
            // The wish for a decimal comma passes over texts until Finish writes a number, which
            // uses it up. A group has its own flag, as it is joined by its own call.
            commas |= item.beginsCommas;
            std::string value = Compute(item.steps);
            // The failing item adds nothing; the text before it is kept for the caller.
            if (error_.IsError())
                break;
            Finish(item, value, commas);
            text += value;
        }
        return text;
    }

    bool FoundOccurrence() const { return foundOccurrence_; }
    const CQvError& GetError() const { return error_; }

private:
    static void Finish(const DescriptionItem& item, std::string& value, bool& commas)
    {
        // A form alone does not make a number: a value that cannot be read as one stays as it is,
        // unless the item is marked as a number. Literals and empty values are never reformatted.
        if (!item.holdsLiteral && !value.empty() && (item.isNumber || (item.form && ParseReal(value)))) {
            value = WriteNumber(LeadingReal(value), item.form);
            if (commas)
                std::ranges::replace(value, '.', ',');
            commas = false;
        }
        if (item.isUpper)
            value = ToUpper(value);
    }

    std::string Compute(const std::vector<DescriptionStep>& steps)
    {
        std::string value;
        // Strictly from left to right, without precedence: 2+3*4 gives 20.
        for (const DescriptionStep& step : steps) {
            std::string next = GetValue(step.operand);
            // Stopping here keeps the first error, as no later step can calculate and replace it.
            if (error_.IsError())
                return {};
            if (step.operation == 0)
                value = std::move(next);
            else if (step.joinsTexts)
                value += next;
            else
                value = value.empty() || next.empty() ? std::string() : Calculate(value, next, step);
        }
        return value;
    }

    std::string Calculate(const std::string& leftText, const std::string& rightText, const DescriptionStep& step)
    {
        constexpr int intermediateDecimals = 15;
        const double left = ReadAs(leftText, step.leftForm);
        const double right = ReadAs(rightText, step.form);
        // The divisor is tested after rounding, so 0.04 with one decimal counts as zero.
        if (step.operation == '/' && right == 0) {
            error_ = CQvError(CommonText(divisionByZero)).SetErrFileAndLine();
            return {};
        }
        const double result = step.operation == '+'   ? left + right
                              : step.operation == '-' ? left - right
                              : step.operation == '*' ? left * right
                                                      : left / right;
        return FormatFixed(result, step.form ? step.form->decimals : intermediateDecimals);
    }

    std::string GetValue(const DescriptionOperand& operand)
    {
        using Kind = DescriptionOperand::Kind;
        switch (operand.kind) {
        case Kind::Missing:
            return {};
        case Kind::Text:
            return operand.text;
        case Kind::Date:
            return CQvDateTime::GetCurrentDate();
        case Kind::Time:
            return CQvDateTime::GetTickCount();
        case Kind::Group:
            return Join(operand.parts[0]);
        case Kind::Condition:
            // Only the chosen branch is evaluated, so fields and errors in the other have no
            // effect. Both parts must exist.
            return Join(operand.parts[Holds(operand.comparisons) ? 0 : 1]);
        case Kind::Field:
            break;
        }
        DescriptionValue value = source_.GetFieldValue(operand.text, occurrence_);
        // One field with this occurrence is enough, wherever it stands, even in a comparison.
        foundOccurrence_ |= value.isOccurrence;
        return std::move(value.text);
    }

    bool Holds(const std::vector<DescriptionComparison>& comparisons)
    {
        bool result = false;
        for (const DescriptionComparison& comparison : comparisons) {
            // Each comparison is computed even when the result is already settled, so its fields
            // count as found and its errors are kept. & and | have equal rank: A|B&C means
            // (A|B)&C. Without comparisons the condition is false.
            const bool next = Compare(comparison);
            if (&comparison == &comparisons.front())
                result = next;
            else if (comparison.logic == '&')
                result = result && next;
            else if (comparison.logic == '|')
                result = result || next;
        }
        return result;
    }

    bool Compare(const DescriptionComparison& comparison)
    {
        const std::string left = Compute(comparison.left);
        const std::string right = Join(comparison.right);
        const char how = comparison.comparison;
        // Texts can only be equal or different; any other operator gives false here.
        if (!comparison.isNumeric)
            return how == '=' ? left == right : how == '!' && left != right;
        const double leftNumber = LeadingReal(left);
        const double rightNumber = LeadingReal(right);
        return how == '='   ? leftNumber == rightNumber
               : how == '!' ? leftNumber != rightNumber
               : how == '<' ? leftNumber < rightNumber
                            : leftNumber > rightNumber;
    }

    const DescriptionSource& source_;
    int occurrence_;
    bool foundOccurrence_ = false;
    CQvError error_;
};

CQvDescriptionFormat::CQvDescriptionFormat(std::string_view format)
{
    if (format.empty())
        return;
    auto program = std::make_shared<Program>();
    program->text = format;
    Parser(format, *program).Run();
    program_ = std::move(program);
}

const std::string& CQvDescriptionFormat::GetText() const
{
    static const std::string none;
    return program_ ? program_->text : none;
}

qv::Result<std::string> CQvDescriptionFormat::Evaluate(const DescriptionSource& source, int occurrence) const
{
    Evaluator evaluator(source, occurrence);
    std::string text = program_ ? evaluator.Join(program_->items) : std::string();
    if (evaluator.GetError().IsError())
        return {std::move(text), evaluator.GetError()};
    // An error during evaluation goes before one in the format, and both go before a missing
    // occurrence.
    if (program_ && program_->error.IsError())
        return {std::move(text), program_->error};
    // Occurrence 0 never fails in this way. From 1 on, a format without fields fails too, so a
    // caller that counts upwards comes to an end.
    if (occurrence > 0 && !evaluator.FoundOccurrence())
        return {std::move(text), CQvError(CommonText(noOccurrence), {}, CodeNoOccurrence).SetErrFileAndLine()};
    return text;
}

CQvError CQvDescriptionFormat::CheckIsFormatOk(const DescriptionSource& source) const
{
    if (!program_)
        return {};
    // A name that the source rejects is reported before an error in the format itself.
    for (const std::string& name : program_->names)
        if (CQvError error = source.CheckFieldName(name); error.IsError())
            return error.SetErrFileAndLine();
    return program_->error;
}

std::string CQvDescriptionFormat::CreateKLUcode(std::string_view first, std::string_view second, std::string_view third)
{
    // These take no second part: "E-R" with "R" and "V" gives "E-RV", while "S" with "R" and "V"
    // gives "S-RV". Equal parts outside this list are written once, so "R", "R" and "V" give "RV".
    static constexpr std::array<std::string_view, 5> complete = {"E-Ls", "E-Lz", "E-Ł"_pl, "E-Ps", "E-R"};
    const bool isComplete = std::ranges::find(complete, first) != complete.end();
    std::string code;
    if (first.empty())
        code = second;
    else if (first != second)
        code = isComplete || second.empty() ? std::string(first) : std::string(first) + "-" + std::string(second);
    else if (!isComplete)
        code = second;
    return code += third;
}
