/*
 * Shifts points by polynomials in two variables whose coefficients are read from a text file. Load
 * reads the file, and Parse checks the count of numbers, deals them out to ten sets and compares
 * some with known values. Apply picks a set, brings the point to the centre and scale of its frame
 * and adds the value of the polynomials to the target centre. The order of the terms is shared by
 * TermIndex, Evaluate and the file, so it can only change in all three at once.
 */
#include "qvcommon/ucs/corrections1965.h"

#include "qvcommon/files/filemessage.h"
#include "qvcommon/files/linereader.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/numbers.h"

#include <cmath>
#include <optional>

namespace qv {

namespace {

constexpr int textBrokenFile = 9651;

// Source and target are the centres before and after. The scale makes the offsets small, as they
// are raised up to the 16th power: in the first frame an offset of about 315755 becomes 1.
struct Frame
{
    int degree;
    CQvPoint2 source;
    CQvPoint2 target;
    double scale;

    // Counts the pairs of powers whose sum is at most the degree: 17 * 18 / 2 = 153 for degree 16,
    // 91 for degree 12.
    constexpr std::size_t TermCount() const { return static_cast<std::size_t>(degree + 1) * (degree + 2) / 2; }
};

// The last five frames are the first five with source and target exchanged, so set i + 5 leads
// back from set i. Each has its own scale.
constexpr std::array<Frame, 10> frames = {{
    {16, {5517488.50603, 4598889.1111}, {5517488.53158, 4598889.14168}, 3.16701285208058e-06},
    {16, {5796241.28401, 4559496.86327}, {5796241.21486, 4559496.99075}, 3.66728860991941e-06},
    {16, {5970419.49328, 3548547.30784}, {5970419.3611, 3548547.29359}, 3.76506426727652e-06},
    {16, {5619707.60717, 3751470.35185}, {5619707.74836, 3751470.26874}, 3.38504778871894e-06},
    {12, {908669.91787, 244104.09992}, {908670.18005, 244104.06678}, 4.68604484483043e-06},
    {16, {5517488.53158, 4598889.14168}, {5517488.50603, 4598889.1111}, 3.16700906695084e-06},
    {16, {5796241.21486, 4559496.99075}, {5796241.28401, 4559496.86327}, 3.66728281183833e-06},
    {16, {5970419.3611, 3548547.29359}, {5970419.49328, 3548547.30784}, 3.76507921820784e-06},
    {16, {5619707.74836, 3751470.26874}, {5619707.60717, 3751470.35185}, 3.38505646756076e-06},
    {12, {908670.18005, 244104.06678}, {908669.91787, 244104.09992}, 4.6860488749539e-06},
}};

// A few published coefficients of the first and the last set tell a file of another order from a good one.
struct KnownTerm
{
    std::size_t set;
    int xPower;
    int yPower;
    bool ofY;
    double value;
};
constexpr KnownTerm knownTerms[] = {
    {0, 0, 0, false, 0.0193539931273024}, {0, 1, 0, false, 315754.537279187},  {0, 0, 1, false, -1.38993070640004},
    {0, 16, 0, false, -10649.6363336597}, {0, 0, 0, true, 0.358936079010725},  {0, 1, 0, true, 0.168909843307879},
    {0, 0, 1, true, 315754.558771577},    {0, 0, 16, true, -4266.07358481396}, {9, 0, 0, false, -0.230398038123317},
    {9, 1, 0, false, 213399.142272135},   {9, 0, 1, false, 0.226662587128039}, {9, 12, 0, false, 484.483757206335},
    {9, 0, 0, true, -0.0633650327433464}, {9, 1, 0, true, -0.368705856503215}, {9, 0, 1, true, 213398.686655655},
    {9, 0, 12, true, -1582.96629881821},
};

// Terms of lower powers of the first variable stand before.
constexpr std::size_t TermIndex(int degree, int xPower, int yPower)
{
    // Each power of x has one term fewer than the one before. For degree 16, x to the 0 takes
    // places 0 to 16, x to the 1 starts at 17 and x to the 2 at 34 - 1 = 33.
    return static_cast<std::size_t>(xPower * (degree + 1) - xPower * (xPower - 1) / 2 + yPower);
}

std::optional<std::vector<double>> Numbers(std::string_view text)
{
    std::vector<double> numbers;
    LineReader lines(text);
    for (std::string_view line; lines.Next(line);) {
        // The rest of a line behind "#" is a remark.
        line = line.substr(0, line.find('#'));
        while (!line.empty()) {
            const std::size_t begin = line.find_first_not_of(" \t");
            if (begin == std::string_view::npos)
                break;
            const std::size_t end = std::min(line.find_first_of(" \t", begin), line.size());
            const auto number = ParseReal(line.substr(begin, end - begin));
            // One bad word spoils the whole file. NaN has to be refused here, because the
            // comparison with the known terms in Parse would let it pass.
            if (!number || !std::isfinite(*number))
                return {};
            numbers.push_back(*number);
            line.remove_prefix(end);
        }
    }
    return numbers;
}

double Evaluate(const std::vector<double>& terms, int degree, double u, double v)
{
    // Horner's scheme in u whose coefficients are polynomials in v; the terms are walked from the last to the first.
    double sum = 0;
    // There must be exactly as many terms as the degree asks for, since the index counts down to 0
    // without a check. For degree 1 and terms a, b, c the result is a + b * v + c * u.
    std::size_t term = terms.size();
    for (int xPower = degree; xPower >= 0; --xPower) {
        double row = 0;
        for (int yPower = degree - xPower; yPower >= 0; --yPower)
            row = row * v + terms[--term];
        sum = sum * u + row;
    }
    return sum;
}

} // namespace

Result<Corrections1965> Corrections1965::Load(const std::filesystem::path& file)
{
    // A missing file is no error and gives an object without coefficients. A failed query counts
    // as missing too, since this overload does not throw.
    if (std::error_code error; !std::filesystem::exists(file, error))
        return Corrections1965();
    std::string text;
    if (const CQvError error = ReadWholeFile(file, text); error.IsError())
        return error;
    auto corrections = Parse(text);
    // Parse does not know the file, so its error is replaced by one that names it.
    if (corrections.IsError())
        return CQvError(FilledText(textBrokenFile, file)).SetErrFileAndLine();
    return corrections;
}

Result<Corrections1965> Corrections1965::Parse(std::string_view text)
{
    const CQvError broken(FilledText(textBrokenFile, {""}));
    const auto numbers = Numbers(text);
    std::size_t expected = 0;
    // Twice, for x and y: eight sets of 153 terms and two of 91 make 2812 numbers.
    for (const Frame& frame : frames)
        expected += 2 * frame.TermCount();
    if (!numbers || numbers->size() != expected)
        return CQvError(broken).SetErrFileAndLine();

    Corrections1965 corrections;
    auto next = numbers->begin();
    // The file holds the sets in the order of the frames, all terms for x before those for y. The
    // count checked above keeps the iterators within the numbers.
    for (std::size_t i = 0; i < frames.size(); ++i)
        for (std::vector<double>* terms : {&corrections.sets_[i].x, &corrections.sets_[i].y}) {
            const auto end = next + static_cast<std::ptrdiff_t>(frames[i].TermCount());
            terms->assign(next, end);
            next = end;
        }
    for (const KnownTerm& known : knownTerms) {
        const Coefficients& set = corrections.sets_[known.set];
        const std::size_t index = TermIndex(frames[known.set].degree, known.xPower, known.yPower);
        // The tolerance is relative: about 0.0003 for a coefficient of 315754.5.
        if (std::abs((known.ofY ? set.y : set.x)[index] - known.value) > 1e-9 * std::abs(known.value))
            return CQvError(broken).SetErrFileAndLine();
    }
    return corrections;
}

CQvPoint2 Corrections1965::Apply(int zone, int firstSet, const CQvPoint2& point) const
{
    // Such points come back unchanged, without an error, so the caller cannot tell them from
    // corrected ones.
    if (zone < 1 || zone > ZoneCount || !HasCoefficients() || point.IsNull())
        return point;
    // Zones count from 1: zone 2 with a first set of 5 uses set 6. The sum must stay below the ten
    // frames.
    const auto index = static_cast<std::size_t>(firstSet + zone - 1);
    const Frame& frame = frames[index];
    const double u = (point.x - frame.source.x) * frame.scale;
    const double v = (point.y - frame.source.y) * frame.scale;
    // At the source centre u and v are 0, and only the constant terms are added to the target.
    return {frame.target.x + Evaluate(sets_[index].x, frame.degree, u, v),
            frame.target.y + Evaluate(sets_[index].y, frame.degree, u, v)};
}

} // namespace qv
