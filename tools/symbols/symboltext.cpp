/*
 * Reads the text of symbols into lists of points and enlarges such lists for a scale.
 * ParseSymbolText hands the trimmed lines one by one to a single SymbolTextReader, and the first
 * line that gives a reason ends the reading. The order of lines matters: a symbol line begins a
 * new entry, colour and width lines change what the reader remembers, and each figure line copies
 * these settings into the entry begun last. ScaleSymbols works later, on the finished lists.
 */
#include "symboltext.h"

#include "qvcommon/files/linereader.h"
#include "qvcommon/text/gmround.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/tokenizer.h"
#include "qvcommon/text/trim.h"

#include <cmath>
#include <numbers>

namespace {

// Stands for "width object". It is below zero, so that it differs from a width of 0.
constexpr double objectWidth = -1;

class SymbolTextReader
{
public:
    // The reason when the line is wrong.
    std::string_view ReadLine(std::string_view line)
    {
        // The words are views into the line at hand and must not be used after it, so each call
        // starts afresh.
        words_.clear();
        qv::Tokenizer tokenizer(line);
        // Empty words are dropped, so several spaces in a row count as one.
        while (const auto word = tokenizer.StrTok(' ', true))
            if (!word->empty())
                words_.push_back(*word);
        if (words_.empty() || words_[0].starts_with(';'))
            return {};
        const std::string_view command = words_[0];
        // From here on words_[0] is the first argument, which the methods below rely on.
        words_.erase(words_.begin());
        if (command == "scale")
            return ReadScale();
        if (command == "symbol")
            return BeginSymbol();
        // Only scale and symbol lines may come before the first symbol; the rest would write
        // through a null symbol_.
        if (!symbol_)
            return "no symbol has begun";
        if (command == "colour")
            return ReadColour();
        if (command == "width")
            return ReadWidth();
        return ReadFigure(command);
    }

    SymbolText Take() { return std::move(text_); }

private:
    std::string_view ReadScale()
    {
        if (words_.size() != 2)
            return "a denominator and a factor are needed";
        // A later line for the same denominator replaces the earlier factor. The place of the line
        // in the text doesn't matter, as factors are applied only after the reading.
        text_.factors[static_cast<int>(qv::LeadingInteger(words_[0]))] = qv::LeadingReal(words_[1]);
        return {};
    }

    std::string_view BeginSymbol()
    {
        if (words_.empty())
            return "the name is missing";
        bool common = false;
        turned_ = false;
        // The name is skipped, so "symbol common" makes a scaled symbol called common. The kinds
        // may stand in either order, or both together.
        for (std::size_t i = 1; i < words_.size(); ++i) {
            common |= words_[i] == "common";
            turned_ |= words_[i] == "turned";
            if (words_[i] != "common" && words_[i] != "turned")
                return "unknown kind of symbol";
        }
        std::vector<def_symbol>& list = common ? text_.common : text_.scaled;
        // The pointer stays valid until its list grows, which happens only here, where it is set
        // anew.
        symbol_ = &list.emplace_back();
        symbol_->name = words_[0];
        // Settings don't carry over from the symbol before; each begins with the colour and width
        // of the object.
        colour_ = qv::InheritedColour;
        width_ = objectWidth;
        return {};
    }

    std::string_view ReadColour()
    {
        if (words_.size() == 1 && (words_[0] == "object" || words_[0] == "paper")) {
            colour_ = words_[0] == "object" ? qv::InheritedColour : qv::MaskingColour;
            return {};
        }
        if (words_.size() != 3)
            return "a colour is object, paper, or red, green and blue";
        const auto part = [&](std::size_t i) { return static_cast<std::uint8_t>(qv::LeadingInteger(words_[i])); };
        colour_ = qv::Colour::FromRgb(part(0), part(1), part(2));
        return {};
    }

    std::string_view ReadWidth()
    {
        if (words_.size() != 1)
            return "a width is one number, or object";
        width_ = words_[0] == "object" ? objectWidth : qv::LeadingReal(words_[0]);
        return {};
    }

    std::string_view ReadFigure(std::string_view command)
    {
        if (command == "line") {
            std::vector<QvPoints2> parts = ReadContours();
            // One contour without places is what a bare "line" gives, and a slash gives two
            // contours; both are refused.
            if (parts.size() != 1 || parts[0].empty())
                return "a line needs places";
            symbol_->lines.push_back({colour_, width_, std::move(parts[0])});
            return {};
        }
        if (command == "area") {
            std::vector<QvPoints2> contours = ReadContours();
            for (const QvPoints2& contour : contours)
                if (contour.size() < 3)
                    return "a contour needs three places";
            symbol_->solids.push_back({colour_, std::move(contours)});
            return {};
        }
        const std::size_t numbers = words_.size();
        // The remaining figures all start with a centre and a radius, so these are checked before
        // the command itself is looked at.
        const std::optional<CQvPoint2> centre = numbers ? ReadPlace(words_[0]) : std::nullopt;
        if (!centre || numbers < 2)
            return "unknown word, or no centre and radius";
        const auto number = [&](std::size_t i) { return qv::LeadingReal(words_[i]); };
        if (command == "circle")
            symbol_->lines.push_back({colour_, width_, Arc(*centre, number(1), 0, 360)});
        else if (command == "arc" && numbers == 4)
            symbol_->lines.push_back({colour_, width_, Arc(*centre, number(1), number(2), number(3))});
        else if (command == "disc") {
            // Both radii go into one solid as two contours, since a second solid would be filled
            // over the first rather than cut out of it.
            symbol_->solids.push_back({colour_, {Arc(*centre, number(1), 0, 360)}});
            if (numbers == 3)
                symbol_->solids.back().contours.push_back(Arc(*centre, number(2), 0, 360));
        } else
            return "unknown word";
        return {};
    }

    static std::optional<CQvPoint2> ReadPlace(std::string_view word)
    {
        const std::size_t comma = word.find(',');
        const auto right = qv::ParseReal(word.substr(0, comma));
        const auto up = comma == word.npos ? std::nullopt : qv::ParseReal(word.substr(comma + 1));
        if (!right || !up)
            return std::nullopt;
        // The text gives right before up, but the first coordinate of a point is up: "2,0.5"
        // becomes x 0.5 and y 2.
        return CQvPoint2{*up, *right};
    }

    // An empty result stands for a mistake.
    std::vector<QvPoints2> ReadContours() const
    {
        std::vector<QvPoints2> contours(1);
        for (const std::string_view word : words_) {
            if (word == "/") {
                // A slash opens a contour even at the end of the line, where it leaves an empty
                // one that line and area both refuse.
                contours.emplace_back();
                continue;
            }
            const std::optional<CQvPoint2> place = ReadPlace(word);
            if (!place)
                return {};
            // In a turned symbol "2,0.5" ends up as x 2 and y -0.5: 2 along the line and 0.5 to
            // the left of it.
            contours.back().push_back(Placed(*place));
        }
        return contours;
    }

    // The first axis of a turned symbol follows its line, the second one points to the right of it.
    CQvPoint2 Placed(const CQvPoint2& place) const { return turned_ ? CQvPoint2{place.y, -place.x} : place; }

    QvPoints2 Arc(const CQvPoint2& centre, double radius, double from, double to) const
    {
        constexpr double step = 15;
        constexpr double degree = std::numbers::pi / 180;
        // Rounding up keeps each step at 15 degrees or less: a half circle has 12 steps and 13
        // points, and 100 degrees take 7 steps of about 14.3. At least one step is made, as equal
        // angles would otherwise divide by zero.
        const int count = std::max(1, static_cast<int>(std::ceil(std::abs(to - from) / step)));
        QvPoints2 points;
        for (int i = 0; i <= count; ++i) {
            const double angle = (from + (to - from) * i / count) * degree;
            // The sine goes to x, which is up, so 0 degrees lies to the right and 90 above the
            // centre. The centre comes unturned from ReadPlace, so that centre and radius are
            // turned together, and only once.
            points.push_back(Placed({centre.x + radius * std::sin(angle), centre.y + radius * std::cos(angle)}));
        }
        return points;
    }

    SymbolText text_;
    std::vector<std::string_view> words_;
    def_symbol* symbol_ = nullptr;
    bool turned_ = false;
    qv::Colour colour_;
    double width_ = objectWidth;
};

} // namespace

qv::Result<SymbolText> ParseSymbolText(std::string_view text)
{
    SymbolTextReader reader;
    qv::LineReader lines(text);
    // Trimming lets lines be indented.
    for (std::string_view line; lines.Next(line);)
        if (const std::string_view problem = reader.ReadLine(qv::Trim(line)); !problem.empty())
            return CQvError("line " + std::to_string(lines.LineNumber()) + ": " + std::string(problem));
    return reader.Take();
}

std::vector<def_symbol> ScaleSymbols(const std::vector<def_symbol>& symbols, double groundPerMillimetre)
{
    // The copy keeps the caller's symbols in millimetres, because MakeFiles enlarges the same list
    // once for each scale. Only places are enlarged; a width of 0.18 stays 0.18 at every scale.
    std::vector<def_symbol> scaled = symbols;
    // Rounded, so that the files come out the same on every machine.
    const auto enlarge = [&](QvPoints2& points) {
        for (CQvPoint2& point : points)
            point = {GMRound(point.x * groundPerMillimetre, -5), GMRound(point.y * groundPerMillimetre, -5)};
    };
    for (def_symbol& symbol : scaled) {
        for (def_symbolline& line : symbol.lines)
            enlarge(line.points);
        for (def_symbolsolid& solid : symbol.solids)
            for (QvPoints2& contour : solid.contours)
                enlarge(contour);
    }
    return scaled;
}
