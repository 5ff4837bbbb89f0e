/*
 * Formats a numbered text with the path and records the caller's source location, not its own.
 */
#include "qvimage/imagetext.h"

#include "qvcommon/files/paths.h"
#include "qvcommon/text/format.h"

CQvError qv::ImageError(int text, const std::filesystem::path& path, std::string_view reason,
                        std::source_location where)
{
    return CQvError(Format(ImageText(text), TextFromPath(path)), reason).SetErrFileAndLine(where);
}
