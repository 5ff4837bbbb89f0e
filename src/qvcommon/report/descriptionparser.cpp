/*
 * Compiles the text of a description format by recursive descent into items, steps and operands.
 * Run reads the whole text as one list; ReadItems splits it at blanks and commas, and ReadPart
 * picks a reader by the first character of each part. Groups, right sides of comparisons and
 * branches of conditions call ReadItems again with the characters that end them. The readers share
 * the position in the text and the State of their item, and operands enter an item through
 * AddValue. The first mistake stores an error in the program and ends the reading, as each caller
 * passes the false on.
 */
#include "qvcommon/report/descriptionparser.h"

#include "qvcommon/files/filemessage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/texttable.h"
#include "qvcommon/text/trim.h"
#include "qvcommon/text/valuetests.h"

#include <algorithm>

namespace {

// The colon is not among them: it ends a name only where `ends` holds it, as in the first branch
// of a condition.
constexpr std::string_view delimiters = " *,+-/#='()<>!?&|$^";
constexpr int deepestNesting = 64;
constexpr std::size_t longestName = 256;
constexpr int widestNumber = 99;
constexpr int mostDecimals = 30;

enum Text
{
    WrongFormat = 4000,
    WrongCondition = 4001,
    TextArithmetic = 4003,
    WrongName = 4004
};

using Kind = qv::DescriptionOperand::Kind;

// The name must not be empty, since front() is read at once; ReadName refuses empty names before
// it asks.
bool IsNumber(std::string_view name)
{
    const char first = name.front();
    return ((first >= '0' && first <= '9') || first == '.') && qv::ParseReal(name);
}

std::optional<qv::NumberForm> ParseNumberForm(std::string_view text)
{
    const std::size_t point = text.find('.');
    const std::string_view width = text.substr(0, point);
    const std::string_view decimals = point == text.npos ? "6" : text.substr(point + 1);
    qv::NumberForm form;
    // "08" means width 8 filled with zeros, while a lone "0" is just the width 0. Both get six
    // decimals, as they have no point.
    form.zeros = width.size() > 1 && width.starts_with('0');
    // Cut to one above the limit before the cast, so that a huge number cannot wrap and is still
    // refused: 1000 becomes 100, which exceeds 99.
    form.width = static_cast<int>(std::min<long long>(qv::LeadingInteger(width), widestNumber + 1));
    form.decimals = static_cast<int>(std::min<long long>(qv::LeadingInteger(decimals), mostDecimals + 1));
    const bool isWrong = !IsDigitsOnly(width) || !IsDigitsOnly(decimals) || text == ".";
    return isWrong || form.width > widestNumber || form.decimals > mostDecimals ? std::nullopt : std::optional(form);
}

} // namespace

// ReadItems begins a new one after each blank or comma and for each nested list, so neither a form
// nor an operator reaches beyond its item.
struct CQvDescriptionFormat::Parser::State
{
    qv::DescriptionItem item;
    char operation = 0;
    // The form in force when the operator was read; a later `#` form for the right side must not
    // change it.
    std::optional<qv::NumberForm> leftForm;
    bool hasValue = false; // an operator or the end of the item must follow
    std::vector<qv::DescriptionComparison> comparisons;
    char logic = 0;
};

// Counts levels by scope, so that each way out of ReadItems takes its level back. Level 64 is
// still read and level 65 fails, which bounds the recursion on the stack.
class CQvDescriptionFormat::Parser::Nesting
{
public:
    explicit Nesting(int& depth) : depth_(depth) { ++depth_; }
    ~Nesting() { --depth_; }
    bool IsTooDeep() const { return depth_ > deepestNesting; }

private:
    int& depth_;
};

bool CQvDescriptionFormat::Parser::Fail(CQvError error)
{
    program_.error = std::move(error);
    return false;
}

bool CQvDescriptionFormat::Parser::FailFormat()
{
    return Fail(CQvError(qv::CommonText(WrongFormat)).SetErrFileAndLine());
}

void CQvDescriptionFormat::Parser::Run()
{
    // Items closed before a mistake stay in the list. The result can be dropped because the error
    // is in the program.
    ReadItems("", program_.items);
}

bool CQvDescriptionFormat::Parser::ReadItems(std::string_view ends, qv::DescriptionItems& items)
{
    const Nesting nesting(depth_);
    if (nesting.IsTooDeep())
        return FailFormat();
    State state;
    const auto close = [&] {
        // Comparisons are still here only if no question mark followed them, which is a mistake.
        // An item without steps is left out, so double blanks add nothing, but a lone `$$` is kept
        // because it acts on a later number.
        const bool isComplete = state.comparisons.empty();
        if (!state.item.steps.empty() || state.item.beginsCommas)
            items.push_back(std::move(state.item));
        state = State();
        return isComplete || FailFormat();
    };
    // A question mark behind a comparison belongs to that one, even where another closes the part.
    const auto isEnd = [&](char c) { return ends.find(c) != ends.npos && (c != '?' || state.comparisons.empty()); };
    while (!AtEnd() && !isEnd(text_[position_])) {
        const char next = text_[position_];
        if (next != ' ' && next != ',') {
            if (!ReadPart(state, ends))
                return false;
            // The reader has already moved the position past its part.
            continue;
        }
        ++position_;
        if (!close())
            return false;
    }
    return close();
}

// Each delimiter but blank and comma has a case here. A new one without a case would reach
// ReadName, give an empty name and fail.
bool CQvDescriptionFormat::Parser::ReadPart(State& state, std::string_view ends)
{
    switch (text_[position_]) {
    case '\'':
        return ReadLiteral(state);
    case '(':
        return ReadGroup(state);
    case ')':
        // The bracket that closes a group stops ReadItems earlier. One that comes here has no
        // opening or cuts off a comparison or condition.
        return FailFormat();
    case '#':
    case '$':
        return ReadNumberForm(state);
    case '^':
        ++position_;
        state.item.isUpper = !state.item.isUpper;
        return true;
    case '&':
    case '|':
        // Waits here for the next comparison, which takes it over: in `a=1&b=2?x:y?` the second
        // one gets the '&'.
        state.logic = text_[position_++];
        return true;
    case '+':
    case '-':
    case '*':
    case '/':
        return ReadOperator(state);
    case '=':
    case '!':
    case '<':
    case '>':
        return ReadComparison(state);
    case '?':
        return ReadCondition(state);
    default:
        return ReadName(state, ends);
    }
}

bool CQvDescriptionFormat::Parser::AddValue(State& state, qv::DescriptionOperand operand)
{
    // Two values need an operator between them, so `'a'b` is refused.
    if (state.hasValue)
        return FailFormat();
    state.hasValue = true;
    // `a+b` joins texts, `a+1` adds because the number has marked the item, and `'x'+1` joins
    // because a literal outweighs that. In `a-'x'` the literal makes it a join, which only '+'
    // allows.
    const bool joinsTexts = state.operation && (state.item.holdsLiteral || !state.item.isNumber);
    if (joinsTexts && state.operation != '+')
        return Fail(CQvError(qv::CommonText(TextArithmetic)).SetErrFileAndLine());
    state.item.steps.push_back({state.operation, joinsTexts, std::move(operand), state.leftForm, state.item.form});
    return true;
}

bool CQvDescriptionFormat::Parser::ReadOperator(State& state)
{
    // In `-a` and `a*-b` nothing stands left of the minus, so an operand of kind Missing takes
    // that place.
    if (!state.hasValue && !AddValue(state, {}))
        return false;
    state.operation = text_[position_++];
    state.leftForm = state.item.form;
    state.hasValue = false;
    if (state.operation != '+')
        state.item.isNumber = true;
    return true;
}

bool CQvDescriptionFormat::Parser::ReadName(State& state, std::string_view ends)
{
    // A name may hold a quoted part, in which delimiters are letters like any other.
    const std::size_t start = position_;
    const auto isEnd = [&](char c) { return delimiters.find(c) != delimiters.npos || ends.find(c) != ends.npos; };
    while (!AtEnd() && (text_[position_] == '\'' || !isEnd(text_[position_]))) {
        if (text_[position_] == '\'') {
            // Jumps to the closing quote, which stays in the name. A backslash does not escape
            // here, unlike in TakeLiteral.
            position_ = text_.find('\'', position_ + 1);
            if (position_ == text_.npos)
                return FailFormat();
        }
        ++position_;
    }
    const std::string_view name = qv::Trim(text_.substr(start, position_ - start));
    if (name.size() > longestName || name.empty())
        return Fail(CQvError(qv::FilledText(WrongName, {name})).SetErrFileAndLine());

    Kind kind = Kind::Field;
    if (IsNumber(name)) {
        kind = Kind::Text;
        state.item.isNumber = true;
    } else if (qv::EqualNoCase(name, "_date"))
        kind = Kind::Date;
    else if (qv::EqualNoCase(name, "_time"))
        kind = Kind::Time;
    else
        program_.names.emplace_back(name);
    return AddValue(state, {kind, std::string(name), {}, {}});
}

std::optional<std::string> CQvDescriptionFormat::Parser::TakeLiteral()
{
    std::string literal;
    for (++position_; !AtEnd(); ++position_) {
        const char character = text_[position_];
        const char next = position_ + 1 < text_.size() ? text_[position_ + 1] : 0;
        if (character == '\'') {
            ++position_;
            return literal;
        }
        // Only `\\` and `\'` lose their backslash; before other characters it is kept. So
        // `'it\'s'` gives "it's".
        if (character == '\\' && (next == '\\' || next == '\''))
            ++position_;
        literal += text_[position_];
    }
    return std::nullopt;
}

bool CQvDescriptionFormat::Parser::ReadLiteral(State& state)
{
    std::optional<std::string> literal = TakeLiteral();
    if (!literal)
        return FailFormat();
    ++literals_;
    state.item.isNumber = false;
    state.item.holdsLiteral = true;
    return AddValue(state, {Kind::Text, std::move(*literal), {}, {}});
}

bool CQvDescriptionFormat::Parser::ReadGroup(State& state)
{
    qv::DescriptionOperand group{Kind::Group, {}, std::vector<qv::DescriptionItems>(1), {}};
    // The count only grows, so a difference after the group shows a literal at any depth in it,
    // and the outer item then counts as text.
    const int literalsBefore = literals_;
    ++position_;
    if (!ReadItems(")", group.parts[0]))
        return false;
    // ReadItems also succeeds at the end of the text, so this tells whether the bracket was there.
    if (AtEnd())
        return FailFormat();
    ++position_;
    if (literals_ != literalsBefore)
        state.item.isNumber = false;
    return AddValue(state, std::move(group));
}

bool CQvDescriptionFormat::Parser::ReadNumberForm(State& state)
{
    const std::size_t start = position_ + 1;
    const std::size_t end = text_.find_first_of("#$", start);
    if (end == text_.npos)
        return FailFormat();
    // An empty form such as `##` marks the item as a number and keeps the form it had.
    if (end > start) {
        state.item.form = ParseNumberForm(text_.substr(start, end - start));
        if (!state.item.form)
            return FailFormat();
    }
    state.item.isNumber = true;
    state.item.beginsCommas |= text_[position_] == '$';
    position_ = end + 1;
    return true;
}

bool CQvDescriptionFormat::Parser::ReadComparison(State& state)
{
    qv::DescriptionComparison comparison;
    // What the item has gathered so far becomes the left side.
    comparison.left = std::move(state.item.steps);
    comparison.comparison = text_[position_++];
    comparison.logic = state.logic;
    comparison.isNumeric = !AtEnd() && text_[position_] == '#';
    if (comparison.isNumeric)
        ++position_;
    if (!ReadItems("?&|", comparison.right))
        return false;
    if (AtEnd() || comparison.right.empty())
        return FailFormat();
    state.comparisons.push_back(std::move(comparison));
    // The next value begins anew. Were hasValue left true, AddValue would refuse it.
    state.item.steps.clear();
    state.item.isNumber = false;
    state.operation = 0;
    state.leftForm.reset();
    state.hasValue = false;
    return true;
}

bool CQvDescriptionFormat::Parser::ReadCondition(State& state)
{
    if (state.comparisons.empty())
        return Fail(CQvError(qv::CommonText(WrongCondition)).SetErrFileAndLine());
    qv::DescriptionOperand condition{
        Kind::Condition, {}, std::vector<qv::DescriptionItems>(2), std::move(state.comparisons)};
    // None may remain, or the end of the item would take them for a comparison without a
    // condition.
    state.comparisons.clear();
    state.logic = 0;
    for (const auto& [part, end] : {std::pair(0, ":"), std::pair(1, "?")}) {
        // Steps over the '?' and then the ':'. In `a=1?x:y?` the branches are `x` and `y`, and the
        // last '?' is passed behind the loop.
        ++position_;
        if (!ReadItems(end, condition.parts[static_cast<std::size_t>(part)]))
            return false;
        if (AtEnd())
            return FailFormat();
    }
    ++position_;
    state.item.isNumber = false;
    state.item.isUpper = false;
    return AddValue(state, std::move(condition));
}
