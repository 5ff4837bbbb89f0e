/*
 * Cuts a text into fields by moving one position forward through it. The position stands behind
 * the delimiter of the last field, and a field that reaches the end of the text leaves it beyond
 * the end. StrTok compares with > and so still gives an empty last field, while the other ways
 * stop as soon as the position reaches the length. The two free functions at the end run a
 * tokenizer over a whole line.
 */
#include "qvcommon/text/tokenizer.h"

#include "qvcommon/text/quoting.h"
#include "qvcommon/text/trim.h"

#include <algorithm>

// The searches below never look beyond the next delimiter: a long line without quotes would otherwise be
// read to its end for every field.
std::size_t qv::Tokenizer::Find(char character, std::size_t from, std::size_t limit) const
{
    // Not found is reported as the limit itself, so callers compare with the limit and can cut
    // there without a special case.
    const std::size_t found = text_.substr(0, limit).find(character, from);
    return found == std::string_view::npos ? limit : found;
}

std::string_view qv::Tokenizer::TakeUntil(std::size_t tokenEnd, bool trim)
{
    const std::string_view token = text_.substr(position_, tokenEnd - position_);
    position_ = tokenEnd + 1;
    return trim ? Trim(token) : token;
}

std::optional<std::string_view> qv::Tokenizer::StrTok(char delim, bool trim, char end)
{
    if (position_ > text_.size())
        return std::nullopt;
    const std::size_t delimAt = Find(delim, position_, text_.size());
    const std::size_t endAt = end ? Find(end, position_, delimAt) : delimAt;
    const std::string_view token = TakeUntil(endAt, trim);
    // The token ended at the end character, so the next call must find nothing, even if delimiters
    // follow.
    if (endAt != delimAt)
        GiveUpRest();
    return token;
}

std::optional<std::string> qv::Tokenizer::StrTokQuot(char delim, bool trim, char end)
{
    if (position_ >= text_.size())
        return std::nullopt;
    const std::size_t delimAt = Find(delim, position_, text_.size());
    const std::size_t quoteAt = Find('"', position_, delimAt);
    // An end character before the first quote closes the text, so that quote no longer counts and
    // the field is a plain one.
    const bool ended = end && Find(end, position_, quoteAt) != quoteAt;
    // StrTok has a value here, since the position is still within the text.
    if (quoteAt == delimAt || ended)
        return std::string(*StrTok(delim, trim, end));

    const std::size_t closingQuote = FindClosingQuote(quoteAt);
    // The position stays where it is, so further calls with the same arguments find nothing
    // either.
    if (closingQuote == std::string_view::npos)
        return std::nullopt;
    // Searching from the closing quote skips the delimiters inside the quotes.
    const std::size_t next = Find(delim, closingQuote, text_.size());
    position_ = std::min(next + 1, text_.size());
    return UnQuotStr(text_.substr(quoteAt, closingQuote + 1 - quoteAt));
}

// Doubled quotes belong to the field, so a run of quotes closes it only when their number is odd.
std::size_t qv::Tokenizer::FindClosingQuote(std::size_t openingQuote) const
{
    for (std::size_t run = text_.find('"', openingQuote + 1); run != std::string_view::npos;) {
        // In "a""b" the run of two in the middle is passed over and the single last quote closes
        // the field; in """" the run behind the opening quote has three, and its last one closes.
        const std::size_t runEnd = std::min(text_.find_first_not_of('"', run), text_.size());
        if ((runEnd - run) % 2 != 0)
            return runEnd - 1;
        run = text_.find('"', runEnd);
    }
    return std::string_view::npos;
}

std::optional<std::string> qv::Tokenizer::StrTokEscape(char delim, bool trim)
{
    if (position_ >= text_.size())
        return std::nullopt;
    std::size_t tokenEnd = position_;
    // A backslash that is itself escaped does not protect what follows: two backslashes before a
    // delimiter let it end the field.
    for (bool escaped = false; tokenEnd < text_.size() && (escaped || text_[tokenEnd] != delim); ++tokenEnd)
        escaped = !escaped && text_[tokenEnd] == '\\';
    return UnEscapeDelimiterStr(TakeUntil(tokenEnd, trim), delim);
}

std::optional<std::string_view> qv::Tokenizer::StrTokenize(std::string_view delimiters)
{
    // The 1 lets an empty text through once; after that token the position is 1 and the splitting
    // ends.
    if (position_ >= std::max<std::size_t>(text_.size(), 1))
        return std::nullopt;
    return TakeUntil(std::min(text_.find_first_of(delimiters, position_), text_.size()), false);
}

std::vector<std::string> ParseStringParams(std::string_view text, char delim)
{
    std::vector<std::string> fields;
    qv::Tokenizer tokenizer(text);
    while (std::optional<std::string> field = tokenizer.StrTokQuot(delim))
        fields.push_back(std::move(*field));
    return fields;
}

std::string_view GetNumWord(std::string_view text, int n, char delim)
{
    if (n < 1)
        return {};
    qv::Tokenizer tokenizer(text);
    std::optional<std::string_view> word = tokenizer.StrTok(delim, true);
    while (word && --n > 0)
        word = tokenizer.StrTok(delim, true);
    return word.value_or(std::string_view());
}
