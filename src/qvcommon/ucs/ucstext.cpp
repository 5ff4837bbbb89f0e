/*
 * Fills the placeholders of a numbered text from left to right; surplus parts are dropped and
 * surplus placeholders stay.
 */
#include "qvcommon/ucs/ucstext.h"

#include "qvcommon/text/texttable.h"

namespace qv {

std::string UcsText(int number, std::initializer_list<std::string_view> parts)
{
    std::string text = CommonText(number);
    std::size_t position = 0;
    for (const std::string_view part : parts) {
        position = text.find("%s", position);
        if (position == std::string::npos)
            break;
        text.replace(position, 2, part);
        // Stepping past the inserted part keeps a "%s" inside it from being filled by the next.
        position += part.size();
    }
    return text;
}

} // namespace qv
