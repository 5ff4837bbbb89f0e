// Numbers of persons and bodies that carry a check digit: NIP, REGON, PESEL and the numbers of land registers (KW).
#pragma once

#include "qvcommon/base/result.h"

#include <optional>
#include <string>
#include <string_view>

enum QvPersonGender
{
    PersonMale = 1,
    PersonFemale = 2
};

// What is wrong with the number of a land register, as error code.
enum QvKwFault
{
    KwValid = 0,
    KwWrongLength = 39,
    KwWrongCourtCode = 40,
    KwWrongRegisterNumber = 41,
    KwSlashMissing = 42,
    KwWrongCheckDigit = 43,
};

struct CQvIdentificationNumber4Subject
{
    // Ten digits, bare or in one of the two usual forms with hyphens.
    static bool CheckNIP(std::string_view text);
    // 9 or 14 digits.
    static bool CheckREGON(std::string_view text);
    // The date of birth inside is not tested.
    static bool CheckPESEL(std::string_view text);
    // Looks at nothing but the length and the digit that tells.
    static std::optional<QvPersonGender> GetPESELGender(std::string_view text);
    // The electronic form, "WA1M/00000123/2".
    static QvKwFault CheckNKW(std::string_view text);
    // Gives the electronic form of a number that is already in it, or of a bare register number and its court's code.
    static qv::Result<std::string> GetElNKW(std::string_view text, std::string_view courtCode = {});
};
