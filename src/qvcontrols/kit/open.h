// Opens things outside the program. Nothing else in the program does, so that an address or a name out of data can
// never start a program.
#pragma once

#include "qvcommon/base/qverror.h"

#include <QString>

#include <filesystem>

namespace qv {

// Only http and https with a host are opened.
CQvError OpenWebAddress(const QString& address);
// Opens an existing document or folder with the program that the user's desktop has for it.
CQvError OpenLocalFile(const std::filesystem::path& file);

} // namespace qv
