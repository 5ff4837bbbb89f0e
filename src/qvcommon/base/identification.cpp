/*
 * Checks identification numbers by shape and check digit, and builds the electronic number of a
 * land register from its parts. Shapes are tested first, because the sums index characters and
 * turn them into digits without a test of their own. CheckNKW tells from the place of the first
 * misfit which part is wrong, and GetElNKW turns that answer into a number or an error.
 */
#include "qvcommon/base/identification.h"

#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbershape.h"
#include "qvcommon/text/quoting.h"
#include "qvcommon/text/valuetests.h"

#include <algorithm>
#include <array>

namespace {

// 9 stands for any digit, A for a letter of a court code; every other character for itself.
bool FitsAt(std::string_view text, std::string_view form, std::size_t at)
{
    constexpr std::string_view courtLetters = "ABCDEFGHIJKLMNOPRSTUWYZ";
    switch (form[at]) {
    case '9':
        return qv::IsDigit(text[at]);
    case 'A':
        return courtLetters.find(text[at]) != std::string_view::npos;
    default:
        return text[at] == form[at];
    }
}

// Gives the index of the first character that breaks the form. When none does, that is the shorter
// of the two lengths, so a full match also needs equal sizes, as in Fits.
std::size_t FirstMisfit(std::string_view text, std::string_view form)
{
    std::size_t at = 0;
    while (at < std::min(text.size(), form.size()) && FitsAt(text, form, at))
        ++at;
    return at;
}

bool Fits(std::string_view text, std::string_view form)
{
    return text.size() == form.size() && FirstMisfit(text, form) == form.size();
}

// Needs at least Count digits and ignores what follows, so callers can pass the whole number with
// its check digit.
template <std::size_t Count>
int WeightedSum(std::string_view digits, const std::array<int, Count>& weights)
{
    int sum = 0;
    for (std::size_t i = 0; i < Count; ++i)
        sum += (digits[i] - '0') * weights[i];
    return sum;
}

constexpr std::string_view courtCodeForm = "AA9A";
constexpr std::string_view kwForm = "AA9A/99999999/9";
constexpr std::size_t kwNumberLength = 8;

// Reads the first 13 characters without the slash at index 4. A letter counts as its index in
// values, so every letter that the court code form admits must be there. For "WA1M/00000123/": W
// 31*1 + A 11*3 + 1*7 + M 23*1 + 1*1 + 2*3 + 3*7 = 122, which gives '2'.
char KwCheckDigit(std::string_view number)
{
    constexpr std::string_view values = "0123456789XABCDEFGHIJKLMNOPRSTUWYZ";
    constexpr std::array<std::size_t, 3> weights = {1, 3, 7};
    const std::string counted = std::string(number.substr(0, 4)) + std::string(number.substr(5, kwNumberLength));
    std::size_t sum = 0;
    for (std::size_t i = 0; i < counted.size(); ++i)
        sum += values.find(counted[i]) * weights[i % weights.size()];
    return static_cast<char>('0' + sum % 10);
}

// The default argument is evaluated at the call, so the error carries the line that refused.
CQvError Refused(QvKwFault fault, std::string_view pattern, std::string_view value = {},
                 std::source_location where = std::source_location::current())
{
    return CQvError(qv::Format(pattern, value), {}, fault).SetErrFileAndLine(where);
}

qv::Result<std::string> CompleteKw(std::string_view text, std::string_view courtCode)
{
    if (text.size() > kwNumberLength)
        return Refused(KwWrongRegisterNumber, "Za długi ciąg cyfr w numerze KW (%s)!"_pl, text);
    if (courtCode.size() != courtCodeForm.size())
        return Refused(KwWrongCourtCode, "Nieprawidłowa długość kodu sądu (%s)!"_pl, courtCode);
    if (!Fits(courtCode, courtCodeForm))
        return Refused(KwWrongCourtCode, "Nieprawidłowy format kodu sądu (%s)!"_pl, courtCode);
    if (!IsDigitsOnly(text))
        return Refused(KwWrongRegisterNumber, "Nieprawidłowy ciąg cyfr w numerze KW (%s)!"_pl, text);
    // The subtraction cannot wrap, since longer text was refused above. "123" with "WA1M" becomes
    // "WA1M/00000123/" and then gets the digit 2.
    const std::string digits = std::string(kwNumberLength - text.size(), '0').append(text);
    const std::string number = std::string(courtCode) + '/' + digits + '/';
    return number + KwCheckDigit(number);
}

} // namespace

bool CQvIdentificationNumber4Subject::CheckNIP(std::string_view text)
{
    if (!Fits(text, "9999999999") && !Fits(text, "999-999-99-99") && !Fits(text, "999-99-99-999"))
        return false;
    const std::string digits = StrRemoveChar(text, '-');
    // A remainder of 10 equals no digit, so such a number is refused. 123-456-32-18 sums to 118,
    // and 118 % 11 is its last digit, 8.
    return WeightedSum(digits, std::array{6, 5, 7, 2, 3, 4, 5, 6, 7}) % 11 == digits[9] - '0';
}

bool CQvIdentificationNumber4Subject::CheckREGON(std::string_view text)
{
    if ((text.size() != 9 && text.size() != 14) || !IsDigitsOnly(text))
        return false;
    // A long number is the short one of the body with the number of its branch behind it.
    const bool body = WeightedSum(text, std::array{8, 9, 2, 3, 4, 5, 6, 7}) % 11 % 10 == text[8] - '0';
    // The size is tested first, as text[13] exists only in the long form. A remainder of 10 counts
    // as 0 here, unlike in CheckNIP.
    return body && (text.size() == 9 ||
                    WeightedSum(text, std::array{2, 4, 8, 5, 0, 9, 7, 3, 6, 1, 2, 4, 8}) % 11 % 10 == text[13] - '0');
}

bool CQvIdentificationNumber4Subject::CheckPESEL(std::string_view text)
{
    // The check digit joins with weight 1 and must complete a multiple of ten: 12345678903 gives
    // 217 + 3 = 220.
    return Fits(text, "99999999999") &&
           (WeightedSum(text, std::array{1, 3, 7, 9, 1, 3, 7, 9, 1, 3}) + text[10] - '0') % 10 == 0;
}

std::optional<QvPersonGender> CQvIdentificationNumber4Subject::GetPESELGender(std::string_view text)
{
    if (text.size() != 11 || !qv::IsDigit(text[9]))
        return std::nullopt;
    return (text[9] - '0') % 2 != 0 ? PersonMale : PersonFemale;
}

QvKwFault CQvIdentificationNumber4Subject::CheckNKW(std::string_view text)
{
    if (text.size() != kwForm.size())
        return KwWrongLength;
    const std::size_t misfit = FirstMisfit(text, kwForm);
    if (misfit < courtCodeForm.size())
        return KwWrongCourtCode;
    if (misfit < kwForm.size() && kwForm[misfit] == '/')
        return KwSlashMissing;
    if (misfit < kwForm.size() - 1)
        return KwWrongRegisterNumber;
    // A last character that is no digit also arrives here and fails the comparison. All that
    // KwCheckDigit reads has fitted the form by now.
    return text.back() == KwCheckDigit(text) ? KwValid : KwWrongCheckDigit;
}

qv::Result<std::string> CQvIdentificationNumber4Subject::GetElNKW(std::string_view text, std::string_view courtCode)
{
    if (text.empty())
        return CQvError("Brak numeru KW!").SetErrFileAndLine();
    const std::string_view ownCode = text.substr(0, courtCodeForm.size());
    switch (CheckNKW(text)) {
    case KwValid:
        if (!courtCode.empty() && courtCode != ownCode)
            return CQvError(
                       qv::Format(
                           "Elektroniczny numer KW ma nieprawidłowy kod sądu!\nPosiada '%s', a powinien mieć '%s'."_pl,
                           ownCode, courtCode))
                .SetErrFileAndLine();
        return std::string(text);
    // Text of another length is taken for a bare register number, which cannot be completed
    // without a court code.
    case KwWrongLength:
        return CompleteKw(text, courtCode);
    case KwWrongCourtCode:
        return Refused(KwWrongCourtCode, "Nieprawidłowy format kodu sądu (%s) w elektronicznym numerze KW!"_pl,
                       ownCode);
    case KwWrongRegisterNumber:
        return Refused(KwWrongRegisterNumber, "Nieprawidłowy ciąg cyfr (%s) w elektronicznym numerze KW!"_pl, text);
    case KwSlashMissing:
        return Refused(KwSlashMissing, "Nieprawidłowy format elektronicznego numeru KW!"_pl);
    case KwWrongCheckDigit:
        break;
    }
    return Refused(KwWrongCheckDigit, "Nieprawidłowa cyfra kontrolna w numerze KW!"_pl);
}
