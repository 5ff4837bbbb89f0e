#include "qvcommon/files/filemessage.h"

#include "qvcommon/files/paths.h"
#include "qvcommon/text/qttext.h"
#include "qvcommon/text/texttable.h"

std::string qv::FilledText(int number, std::initializer_list<std::string_view> values)
{
    const std::string_view pattern = CommonText(number);
    std::string text;
    for (std::size_t i = 0; i < pattern.size(); ++i) {
        const std::size_t place = pattern[i] == '%' && i + 1 < pattern.size() ? std::size_t(pattern[i + 1] - '1') : 9;
        if (place < values.size()) {
            text += values.begin()[place];
            ++i;
        } else {
            text += pattern[i];
        }
    }
    return text;
}

std::string qv::FilledText(int number, const std::filesystem::path& path)
{
    return FilledText(number, {TextFromPath(path)});
}

std::string qv::SystemMessage(const std::error_code& error)
{
    // Qt's texts for the common errors are translated, the system's own are often not.
    return FromQt(qt_error_string(error.value()));
}
