/*
 * Turns a text in code page 1250 into the letters of a workbook record, widening it to UTF-16 when
 * a byte lies beyond ASCII.
 */
#include "qvcommon/report/workbook/biffrecords.h"

#include "qvcommon/text/codepage.h"

#include <algorithm>

namespace qv {

BiffText::BiffText(std::string_view text)
    : length_(text.size()), isWide_(std::ranges::any_of(text, [](char c) { return static_cast<signed char>(c) < 0; }))
{
    if (!isWide_) {
        letters_ = text;
        return;
    }
    for (const char character : text) {
        const auto byte = static_cast<unsigned char>(character);
        // The table starts at byte 0x80, which therefore has index 0.
        const char16_t letter = byte < 0x80 ? char16_t(byte) : CodePage1250[byte - 0x80];
        letters_.append(reinterpret_cast<const char*>(&letter), 2);
    }
}

} // namespace qv
