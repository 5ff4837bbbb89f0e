// Splits delimited texts. Each way of splitting treats quotes, backslashes and the end of the text in its own
// fashion, because files written long ago rely on the differences.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace qv {

// Walks a text that outlives it. Every call gives the next token, or nothing when none is left.
class Tokenizer
{
public:
    explicit Tokenizer(std::string_view text, std::size_t position = 0) : text_(text), position_(position) {}

    // Plain fields: "a," has two, "a" and an empty one, and an empty text has one. A character `end` before the
    // next delimiter closes the text there (a comment, say); 0 stands for none.
    std::optional<std::string_view> StrTok(char delim, bool trim = false, char end = 0);
    // Fields may stand in double quotes, with a quote inside doubled. No empty last field: "a," has one.
    // What stands between a closing quote and the delimiter is dropped; a missing closing quote ends the splitting.
    std::optional<std::string> StrTokQuot(char delim, bool trim = true, char end = 0);
    // A delimiter behind a backslash belongs to its field. No empty last field.
    std::optional<std::string> StrTokEscape(char delim, bool trim = false);
    // Any character of the set ends a field. No empty last field, but an empty text has one.
    std::optional<std::string_view> StrTokenize(std::string_view delimiters);

    // Where the next token begins; beyond the length of the text when none is left.
    std::size_t GetPosition() const { return position_; }

private:
    std::size_t Find(char character, std::size_t from, std::size_t limit) const;
    std::size_t FindClosingQuote(std::size_t openingQuote) const;
    std::string_view TakeUntil(std::size_t tokenEnd, bool trim);
    void GiveUpRest() { position_ = text_.size() + 1; }

    std::string_view text_;
    std::size_t position_;
};

} // namespace qv

// All fields of a line, split by StrTokQuot and trimmed.
std::vector<std::string> ParseStringParams(std::string_view text, char delim = ',');

// The n-th field, counted from 1, trimmed; empty when the text has fewer.
std::string_view GetNumWord(std::string_view text, int n, char delim);
