// Everything that reads a text from outside: no text may crash it, and what is written must come back.
#include "qvcommon/base/qvdatetime.h"
#include "qvcommon/base/checkvalue.h"
#include "qvcommon/text/fraction.h"
#include "qvcommon/base/identification.h"
#include "qvcommon/text/naturalorder.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/geometry/pointstext.h"
#include "qvcommon/text/quoting.h"
#include "qvcommon/text/rtf.h"
#include "qvcommon/text/scrambling.h"
#include "qvcommon/text/tokenizer.h"
#include "qvcommon/text/valuetests.h"
#include "qvcommon/text/wildcard.h"

#include <cstdio>
#include <cstdlib>
#include <source_location>

namespace {

// The default argument is evaluated at the call, so the message gives the line of the failed
// requirement and not one in here.
void Require(bool condition, std::source_location where = std::source_location::current())
{
    if (condition)
        return;
    std::fprintf(stderr, "the requirement in line %u does not hold\n", static_cast<unsigned>(where.line()));
    std::abort();
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    const std::string_view text(reinterpret_cast<const char*>(data), size);
    // With an odd size the second part is the longer one: 5 bytes give 2 and 3.
    const std::string_view half = text.substr(0, size / 2), rest = text.substr(size / 2);

    std::string line;
    for (const std::string& field : ParseStringParams(text))
        line += QuotStr(field) + ',';
    // The fields were quoted and joined again, each with a comma behind it. Reading them back may
    // not give more fields than the input had bytes, so an empty input must give none.
    Require(ParseStringParams(line).size() <= size);
    Require(UnEscapeDelimiterStr(EscapeDelimiterStr(text, ','), ',') == text);
    Require(qv::RtfToHtml(text).endsWith("</html>"));
    qv::Tokenizer tokenizer(text);
    // Ends only when the tokenizer reports no further token, so one that stopped moving forward
    // would show as a hang.
    while (tokenizer.StrTokEscape(';')) {
    }

    // Swapping the two texts must swap the order, as sorting relies on it.
    Require((CmpNumber(half, rest) < 0) == (CmpNumber(rest, half) > 0));
    // The second half becomes part of the pattern, so the text must hold no wildcards of its own.
    // Then "abcd" has to match "%cd".
    if (text.find_first_of("%_") == std::string_view::npos)
        Require(MatchWildStr(text, "%" + std::string(rest)));
    (void)MatchWildStr(half, rest);

    for (int type = ValueLong; type <= ValueKW; ++type)
        (void)CheckValueStr(text, ValueType(type));
    // Below 300 characters a number without an exponent stays within the range of a double, which
    // ends near 1.8e308.
    if (IsNumberText(text) && size < 300)
        Require(qv::ParseReal(text) || text.find_first_of("eE") != std::string_view::npos); // 1e999 is out of range
    Require(IsNumberText(text) || !CheckValueStr(text, ValueDouble, {.required = true}));
    (void)DateTextToIso(text);
    const CQvDateTime time(text);
    // Null and invalid times are exempt; any other must give the same text after being written and
    // read once more.
    Require(time.IsNull() || !time.IsValid() || CQvDateTime(time.ToText()).ToText() == time.ToText());
    (void)(time - CQvDateTime(2024, 1, 1));
    const QvPoints3 points = String2QvPoints(text);
    // Compares only the number of points, not their coordinates.
    Require(String2QvPoints(QvPoints2String(points)).size() == points.size());

    if (const auto fraction = CQvUlamek::ParseUlamek(text))
        Require(fraction->denominator != 0);
    (void)CQvIdentificationNumber4Subject::GetElNKW(half, rest);
    (void)StrDecrypt(text, 5);
    if (text.find('\0') == std::string_view::npos)
        Require(StrDecrypt(StrEncrypt(text, 7), 7) == text);
    return 0;
}
