// Messages about files: numbered texts with their places filled in, and failures with the system's reason.
#pragma once

#include "qvcommon/base/qverror.h"

#include <QString>

#include <filesystem>
#include <initializer_list>
#include <source_location>
#include <string>
#include <string_view>
#include <system_error>

namespace qv {

// `text` is the number of a text of the common library with a place for the path.
CQvError FileError(int text, const std::filesystem::path& path, const QString& reason = {},
                   std::source_location where = std::source_location::current());
CQvError FileError(int text, const std::filesystem::path& path, const std::error_code& reason,
                   std::source_location where = std::source_location::current());

// Puts the values at "%1", "%2" ... of a text of the common library.
std::string FilledText(int number, std::initializer_list<std::string_view> values);
std::string FilledText(int number, const std::filesystem::path& path);

std::string SystemMessage(const std::error_code& error);

} // namespace qv
