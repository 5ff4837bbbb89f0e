/*
 * Turns RTF into an HTML page that keeps bold, italic, underline, font size, line breaks and tabs.
 * Reader goes through the text once: braces push and pop a stack of groups, a backslash leads to
 * Control, and other characters go to Put. Control hands words with their numbers to Word, which
 * changes the top group or puts out text. Output passes through PutMarkup, which drops it in
 * hidden groups and opens a new span when the style has changed.
 */
#include "qvcommon/text/rtf.h"

#include "qvcommon/text/qttext.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <optional>
#include <vector>

using namespace Qt::StringLiterals;

namespace {

struct Style
{
    bool bold = false, italic = false, underlined = false;
    // RTF gives font sizes in half points, so 24 means 12 pt.
    int halfPoints = 24;

    friend bool operator==(const Style&, const Style&) = default;
};

// What a brace saves and restores. An opening brace copies the whole group, so a group inside a
// hidden one is hidden too.
struct Group
{
    Style style;
    bool isHidden = false;
    int substitutes = 1; // characters behind one given by its number, for older programs
};

bool IsLetter(char character)
{
    return (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z');
}

class Reader
{
public:
    // Keeps only a view, so the text has to outlive the reader.
    explicit Reader(std::string_view rtf) : rest_(rtf) {}

    QString Read()
    {
        while (!rest_.empty()) {
            // The character is taken off before it is handled, so the methods called below find
            // `rest_` just behind it.
            const char next = rest_.front();
            rest_.remove_prefix(1);
            if (next == '{')
                groups_.push_back(groups_.back());
            else if (next == '}')
                CloseGroup();
            else if (next == '\\')
                Control();
            else if (next != '\r' && next != '\n')
                Put(ToQt(std::string_view(&next, 1)));
        }
        return u"<html><body>"_s + page_ + (isOpen_ ? u"</span>"_s : QString()) + u"</body></html>"_s;
    }

private:
    void CloseGroup()
    {
        // The bottom group always stays, so groups_.back() is valid even after surplus closing
        // braces.
        if (groups_.size() > 1)
            groups_.pop_back();
        // Substitutes still to be dropped do not reach beyond the end of their group.
        skipped_ = 0;
    }

    void Control()
    {
        if (rest_.empty())
            return;
        if (!IsLetter(rest_.front())) {
            Sign();
            return;
        }
        const auto end = std::ranges::find_if_not(rest_, IsLetter);
        const std::string_view word = rest_.substr(0, static_cast<std::size_t>(end - rest_.begin()));
        rest_.remove_prefix(word.size());
        std::optional<int> number;
        int value = 0;
        // Digits, with a minus sign if there is one, belong to the word. A number too large for
        // int is still passed over as a whole and counts as 0.
        if (const auto [behind, error] = std::from_chars(rest_.data(), rest_.data() + rest_.size(), value);
            behind != rest_.data()) {
            number = error == std::errc() ? value : 0;
            rest_.remove_prefix(static_cast<std::size_t>(behind - rest_.data()));
        }
        // One space only ends the word and is not text: \b0 x switches bold off and puts out "x".
        if (!rest_.empty() && rest_.front() == ' ')
            rest_.remove_prefix(1);
        Word(word, number);
    }

    void Sign()
    {
        const char sign = rest_.front();
        rest_.remove_prefix(1);
        if (sign == '\'') {
            unsigned code = 0;
            // Takes fewer than two digits at the end of the text. \'b9 gives byte 0xB9, which ToQt
            // turns into "ą".
            const std::string_view digits = rest_.substr(0, 2);
            std::from_chars(digits.data(), digits.data() + digits.size(), code, 16);
            rest_.remove_prefix(digits.size());
            const char character = static_cast<char>(code);
            Put(ToQt(std::string_view(&character, 1)));
        } else if (sign == '*') {
            groups_.back().isHidden = true; // for programs that know what it is
        } else if (sign == '~') {
            Put(QString(QChar::Nbsp));
        } else if (sign == '{' || sign == '}' || sign == '\\') {
            Put(QString(QLatin1Char(sign)));
        }
    }

    void Word(std::string_view word, std::optional<int> number)
    {
        static constexpr std::array<std::string_view, 8> hidden = {"fonttbl", "colortbl", "stylesheet", "info",
                                                                   "pict",    "object",   "header",     "footer"};
        static constexpr std::array<std::pair<std::string_view, char16_t>, 7> signs = {{{"emdash", u'—'},
                                                                                        {"endash", u'–'},
                                                                                        {"lquote", u'‘'},
                                                                                        {"rquote", u'’'},
                                                                                        {"ldblquote", u'“'},
                                                                                        {"rdblquote", u'”'},
                                                                                        {"bullet", u'•'}}};
        Group& group = groups_.back();
        // A switch without a number means on, so \b and \b1 set bold and \b0 clears it.
        const bool isOn = number.value_or(1) != 0;
        if (std::ranges::find(hidden, word) != hidden.end())
            group.isHidden = true;
        else if (word == "par" || word == "line")
            PutMarkup(u"<br>"_s);
        else if (word == "tab")
            Put(QString(4, QChar::Nbsp));
        else if (word == "b")
            group.style.bold = isOn;
        else if (word == "i")
            group.style.italic = isOn;
        else if (word == "ul" || word == "ulnone")
            group.style.underlined = word == "ul" && isOn;
        else if (word == "fs")
            group.style.halfPoints = std::clamp(number.value_or(24), 2, 400);
        else if (word == "plain")
            group.style = {};
        else if (word == "uc")
            group.substitutes = std::clamp(number.value_or(1), 0, 100);
        else if (word == "bin")
            rest_.remove_prefix(std::min(rest_.size(), static_cast<std::size_t>(std::max(number.value_or(0), 0))));
        else if (word == "u") {
            skipped_ = 0;
            Put(QString(QChar(static_cast<char16_t>(number.value_or(0)))));
            skipped_ = group.substitutes;
        } else if (const auto sign = std::ranges::find(signs, word, &decltype(signs)::value_type::first);
                   sign != signs.end())
            Put(QString(QChar(sign->second)));
    }

    // Takes plain text and escapes it for HTML. Each call counts as one character towards the
    // substitutes, whereas markup put out directly is never dropped.
    void Put(const QString& text)
    {
        if (skipped_ > 0)
            --skipped_;
        else
            PutMarkup(text.toHtmlEscaped());
    }

    void PutMarkup(const QString& markup)
    {
        if (groups_.back().isHidden)
            return;
        // Comparing only when something is put out means that style words without text between
        // them leave no empty spans.
        if (const Style& style = groups_.back().style; !isOpen_ || style != shown_) {
            page_ += (isOpen_ ? u"</span>"_s : QString()) +
                     u"<span style=\"font-size:%1pt;font-weight:%2;font-style:%3;text-decoration:%4\">"_s
                         .arg(style.halfPoints / 2.)
                         .arg(style.bold ? u"bold"_s : u"normal"_s, style.italic ? u"italic"_s : u"normal"_s,
                              style.underlined ? u"underline"_s : u"none"_s);
            shown_ = style;
            isOpen_ = true;
        }
        page_ += markup;
    }

    std::string_view rest_;
    // Starts with one group for text outside all braces.
    std::vector<Group> groups_{1};
    QString page_;
    // The style of the open span; it counts only while `isOpen_` is set.
    Style shown_;
    bool isOpen_ = false;
    // How many of the coming characters are substitutes to be dropped.
    int skipped_ = 0;
};

} // namespace

QString qv::RtfToHtml(std::string_view rtf)
{
    return Reader(rtf).Read();
}
