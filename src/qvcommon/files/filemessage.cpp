/*
 * Builds messages about files: a numbered common text filled with the path, and the reason from Qt
 * or the system beside it. Both forms of the error pass on the given source location, so the error
 * points there and not here.
 */
#include "qvcommon/files/filemessage.h"

#include "qvcommon/files/paths.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/qttext.h"

#include <vector>

CQvError qv::FileError(int text, const std::filesystem::path& path, const QString& reason, std::source_location where)
{
    return CQvError(FilledText(text, path), FromQt(reason)).SetErrFileAndLine(where);
}

CQvError qv::FileError(int text, const std::filesystem::path& path, const std::error_code& reason,
                       std::source_location where)
{
    return CQvError(FilledText(text, path), SystemMessage(reason)).SetErrFileAndLine(where);
}

std::string qv::FilledText(int number, std::initializer_list<std::string_view> values)
{
    return FormatInsertValues(CommonText(number), std::vector<FormatValue>(values.begin(), values.end()));
}

std::string qv::FilledText(int number, const std::filesystem::path& path)
{
    // The braces choose the overload for lists; the temporary text lives until that call returns.
    return FilledText(number, {TextFromPath(path)});
}

std::string qv::SystemMessage(const std::error_code& error)
{
    // Qt's texts for the common errors are translated, the system's own are often not.
    return FromQt(qt_error_string(error.value()));
}
