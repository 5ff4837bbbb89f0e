// Some readers find numbers in the files of other recorders, too: rows of nonsense that look like a field book.
#pragma once

#include "core/fieldbook/fieldbook.h"

namespace qv {

// An error that names the recorder when the file is another one's than the format says.
CQvError RefuseOtherFile(const FieldBookFormat& format, std::string_view text);

} // namespace qv
